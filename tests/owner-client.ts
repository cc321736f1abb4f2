import { createClient, type SupabaseClient } from '@supabase/supabase-js'
import { PUBLIC_KEY } from '../backend/server/tokens.ts'
import { PASSWORD } from './fixtures.ts'

/** The demo business's Owner on another device: changes and reads rows past the page under test. */
export async function ownerClient(baseURL: string | undefined): Promise<SupabaseClient> {
  const client = createClient(baseURL!, PUBLIC_KEY, {
    auth: { persistSession: false },
    global: { headers: { 'x-tovrena-business': 'demo' } },
  })
  const { error } = await client.auth.signInWithPassword({ email: 'owner@example.com', password: PASSWORD })
  if (error) throw error
  return client
}
