/*
 * Signs a person in by password and hands back a Supabase client that acts as them, or throws if
 * refused. The session isn't persisted, so several clients can be different people at once within
 * one process.
 */
import { createClient, type SupabaseClient } from '@supabase/supabase-js'
import { PASSWORD } from '../backend/seed/ids.ts'
import { PUBLIC_KEY } from '../backend/server/tokens.ts'
import './own-socket.ts'

export const ownerClient = (origin: string) => clientOf(origin, 'owner')

/** One of the demo business's people, or of another business's, on another device. */
export async function clientOf(origin: string, person: string, business = 'demo'): Promise<SupabaseClient> {
  const client = createClient(origin, PUBLIC_KEY, {
    auth: { persistSession: false },
    global: { headers: { 'x-tovrena-business': business } },
  })
  const { error } = await client.auth.signInWithPassword({ email: `${person}@example.com`, password: PASSWORD })
  if (error) throw error
  return client
}
