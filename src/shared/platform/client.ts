import { createClient, type SupabaseClient } from '@supabase/supabase-js'
import type { Database } from './database.ts'
import { deviceStore } from './device-store.ts'
import { send } from './page-person.ts'
import { BACKEND_URL, PUBLIC_KEY } from './settings.ts'

export type Db = SupabaseClient<Database>

/** The client library's own name for the stored session. Other pages of the site know it by that name too. */
const sessionKey = () => `sb-${new URL(BACKEND_URL).hostname.split('.')[0]}-auth-token`

/**
 * The page's one client. The business header says which of the person's businesses its requests speak for; the
 * sign-in page, which belongs to no business, sends none.
 */
export function connect(businessId?: string): Db {
  return createClient<Database>(BACKEND_URL, PUBLIC_KEY, {
    auth: { storageKey: sessionKey() },
    global: { headers: businessId ? { 'x-tovrena-business': businessId } : {}, fetch: send },
  })
}

/** Whose session this device holds. It may have ended, and only the client can renew it. */
export function storedAddress(): string | undefined {
  return (deviceStore.getJson(sessionKey()) as { user?: { email?: string } } | null)?.user?.email
}

/** Signs out on this device alone; the client keeps its session when the server does not answer. */
export function forgetSession(): void {
  deviceStore.remove(sessionKey())
}
