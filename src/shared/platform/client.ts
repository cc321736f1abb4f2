import { createClient, type SupabaseClient } from '@supabase/supabase-js'
import type { Database } from './database.ts'
import { BACKEND_URL, PUBLIC_KEY } from './settings.ts'

export type Db = SupabaseClient<Database>

/**
 * The page's one client. The business header says which of the person's businesses its requests speak for; the
 * sign-in page, which belongs to no business, sends none.
 */
export function connect(businessId?: string): Db {
  return createClient<Database>(BACKEND_URL, PUBLIC_KEY, {
    global: { headers: businessId ? { 'x-tovrena-business': businessId } : {} },
  })
}
