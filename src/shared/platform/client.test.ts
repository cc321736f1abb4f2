import { expect, it, vi } from 'vitest'

it('says for which business it asks, but not to the service for sessions, which refuses unknown headers', async () => {
  vi.stubEnv('VITE_BACKEND_URL', 'https://example.com/')
  const asked: Record<string, string | null> = {}
  vi.stubGlobal('fetch', async (address: string | URL, init: RequestInit) => {
    asked[new URL(address).pathname] = new Headers(init.headers).get('x-tovrena-business')
    return Response.json({})
  })
  const db = (await import('./client.ts')).connect('demo')
  await db.auth.signInWithPassword({ email: 'owner@example.com', password: 'x' })
  await db.from('shops').select('id')
  expect(asked).toEqual({ '/auth/v1/token': null, '/rest/v1/shops': 'demo' })
})
