/*
 * Sends real HTTP requests to a test server to pin down who may use the control calls and which
 * malformed values are answered with 400. One server with the 'empty' seed starts before the tests
 * and closes after them. The address check is also called directly with made-up socket addresses,
 * since a test on one machine can't pose as another one.
 */
import { request } from 'node:http'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { isThisMachine } from './control.ts'
import { type TestServer, testServer } from './test-server.ts'

let server: TestServer
beforeAll(async () => {
  server = await testServer('empty')
})
afterAll(() => server.close())

/** `fetch` would not send these headers. */
function statusWith(headers: Record<string, string>): Promise<number | undefined> {
  return new Promise((resolve, reject) =>
    request(`${server.origin}/local/v1/outbox`, { headers }, (answer) => {
      // The body is drained unread, because a response that nobody consumes would hold its
      // connection open.
      answer.resume()
      resolve(answer.statusCode)
    })
      .on('error', reject)
      .end(),
  )
}

// The refused rows differ in which condition they break: port 3000 is not the Host's 5173, 'null'
// doesn't parse as a URL, and in the last row Origin and Host agree, so the name alone is the
// reason.
it.each([
  [200, 'a program on this machine', {}],
  [200, 'a page of this server', { Host: 'localhost:5173', Origin: 'http://localhost:5173' }],
  [200, 'an address typed in', { 'Sec-Fetch-Site': 'none' }],
  [403, "another site's page", { Origin: 'https://example.com' }],
  [403, 'a page of another local server', { Host: 'localhost:5173', Origin: 'http://localhost:3000' }],
  [403, 'a sandboxed page', { Origin: 'null' }],
  [403, 'a link or picture on another site', { 'Sec-Fetch-Site': 'cross-site' }],
  [403, 'a name that was pointed at this machine', { Host: 'example.com', Origin: 'http://example.com' }],
])('control calls answer %i to %s', async (status, _, headers) => {
  expect(await statusWith(headers)).toBe(status)
})

// Outside loopback, equal addresses at both ends mean this machine. Two missing addresses are
// equal too, yet must count as foreign.
it.each([
  [true, '127.0.0.1', '127.0.0.1'],
  [true, '::ffff:127.0.0.1', '::ffff:127.0.0.1'],
  [true, '::1', '::1'],
  [true, '192.168.1.5', '192.168.1.5'],
  [false, '192.168.1.7', '192.168.1.5'],
  [false, '::ffff:192.168.1.7', '::ffff:192.168.1.5'],
  [false, undefined, undefined],
])('it is %s that a call from %s to %s comes from this machine', (own, remoteAddress, localAddress) => {
  expect(isThisMachine({ remoteAddress, localAddress })).toBe(own)
})

// PostgreSQL text can't hold a NUL character, and February has no 31st. The last row has no body,
// so it goes out as a GET.
it.each([
  ['/auth/v1/token?grant_type=password', { email: 'a\0b', password: 'x' }],
  ['/local/v1/booking', { businessId: 'demo', full_name: 'Ann', service_date: '2026-02-31' }],
  ['/local/v1/booking', { businessId: 'demo', full_name: 'Ann\0' }],
  ['/storage/v1/object/public/job-photos/a%00.jpg', undefined],
])('%s takes an impossible value for a bad request', async (path, body) => {
  const answer = await fetch(server.origin + path, body && { method: 'POST', body: JSON.stringify(body) })
  expect(answer.status).toBe(400)
})
