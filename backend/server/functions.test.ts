/*
 * Calls the functions of a running test server over HTTP and checks its refusals, its answer to a
 * crash and the switches that make a request go wrong. One server serves all tests, so it has to
 * outlive the crash in the first.
 */
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { type TestServer, testServer } from './test-server.ts'
import { PUBLIC_KEY } from './tokens.ts'

// A plain TypeError, not a Refusal, with a text that must not reach the answer.
vi.mock('../functions/discounts.ts', () => ({
  default: async () => {
    throw new TypeError('a mistake in the code, with the secret sq0-123')
  },
}))

let server: TestServer
beforeAll(async () => {
  server = await testServer('empty')
})
afterAll(() => server.close())

/**
 * The options are spread last and replace a default whole: "headers: {}" takes the authorization
 * away.
 */
const call = (name: string, options: RequestInit = {}) =>
  fetch(`${server.origin}/functions/v1/${name}`, {
    method: 'POST',
    headers: { authorization: `Bearer ${PUBLIC_KEY}` },
    body: '{}',
    ...options,
  })

it('a crash answers with an error that tells nothing, and the server goes on', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  const answer = await call('discounts')
  expect(answer.status).toBe(500)
  expect(await answer.json()).toEqual({ error: 'Something went wrong on the server.' })
  expect(log).toHaveBeenCalledOnce()
  log.mockRestore()
  expect((await server.signIn('owner')).auth).toBeDefined()
})

// "call" is a file of the folder and passes the name pattern, but its default export is no
// function. "constructor" would be found on a plain object; the lookup is in a Map.
it.each([
  ['no sign-in or public key', 'discounts', { headers: {} }, 401],
  ['a token of somebody else', 'discounts', { headers: { authorization: 'Bearer x.y.z' } }, 401],
  ['an unknown name', 'no-such', {}, 404],
  ['a module that is no function', 'call', {}, 404],
  ['a path', '..%2Fserver%2Fauth', {}, 404],
  ['a name that every object has', 'constructor', {}, 404],
  ['a body that is not JSON', 'send-email', { body: 'x' }, 400],
])('%s is refused', async (_, name, options, status) => {
  const answer = await call(name, options)
  expect(answer.status).toBe(status)
  expect(await answer.json()).toEqual({ error: expect.any(String) })
})

it('a test switch can cut the connection before the answer', async () => {
  await server.control('switches', { 'fn:send-email': 'empty' })
  expect(await (await call('send-email')).json()).toEqual({})
  // fetch rejects when the connection breaks, not for an error status, so this tells a cut from a
  // refusal.
  await server.control('switches', { 'rest:employees': 'lost' })
  await expect(fetch(`${server.origin}/rest/v1/employees`, { headers: { apikey: PUBLIC_KEY } })).rejects.toThrow()
})
