/*
 * Starts a complete backend inside the test process and hands out Supabase clients that talk to it
 * over real HTTP. The listener is bound first, because the backend and the clients need an origin
 * with the actual port; callers get the server only once the backend is ready. Whoever starts one
 * must call `close` at the end.
 */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { createClient, type SupabaseClient } from '@supabase/supabase-js'
import { PASSWORD } from '../seed/ids.ts'
import type { SeedKind } from '../seed/index.ts'
import { serve } from './serve.ts'
import { createBackend } from './server.ts'
import { PUBLIC_KEY } from './tokens.ts'

/** The stock client library, as a page of this business would make it. */
export type Client = SupabaseClient

export interface TestServer {
  origin: string
  /** A client without a session. */
  client(business?: string): Client
  /** Signs in `<name>@example.com`. */
  signIn(name: string, business?: string): Promise<Client>
  control(call: string, body?: object): Promise<Response>
  close(): Promise<void>
}

/** A server of its own on a free port, with everything in memory. */
export async function testServer(seed: SeedKind = 'test'): Promise<TestServer> {
  const http = createServer()
  // Port 0 lets the system pick a free one, so servers can run side by side; the port can be read
  // only after listening.
  await new Promise<void>((listening) => http.listen(0, '127.0.0.1', listening))
  const origin = `http://127.0.0.1:${(http.address() as AddressInfo).port}`
  const backend = createBackend({ seed, origin: () => origin })
  serve(http, backend, (_, res) => res.writeHead(404).end())
  await backend.ready

  const client = (business?: string) =>
    createClient(origin, PUBLIC_KEY, {
      auth: { persistSession: false, autoRefreshToken: false },
      global: { headers: business ? { 'x-tovrena-business': business } : {} },
    })
  return {
    origin,
    client,
    // Each call makes a new client, so several people can be signed in at once without replacing
    // each other's session.
    async signIn(name, business) {
      const signedIn = client(business)
      const { error } = await signedIn.auth.signInWithPassword({ email: `${name}@example.com`, password: PASSWORD })
      if (error) throw error
      return signedIn
    },
    // An error status does not reject here, so a caller that cares has to look at the response.
    control: (call, body = {}) => fetch(`${origin}/local/v1/${call}`, { method: 'POST', body: JSON.stringify(body) }),
    async close() {
      http.close()
      // `close` alone only refuses new connections; open ones are cut before the backend beneath
      // them goes.
      http.closeAllConnections()
      await backend.close()
    },
  }
}
