import { createClient, navigatorLock, type SupabaseClient } from '@supabase/supabase-js'
import { backEndFetch } from './back-end-fetch.ts'
import type { Database } from './database.ts'
import { deviceStore } from './device-store.ts'
import { accessToken, hasPerson, send } from './page-person.ts'
import { type StoredSession, storedAt } from './session-end.ts'
import { BACKEND_URL, PUBLIC_KEY } from './settings.ts'

export type Db = SupabaseClient<Database>

/** The client library's own name for the stored session. Other pages of the site know it by that name too. */
const sessionKey = () => `sb-${new URL(BACKEND_URL).hostname.split('.')[0]}-auth-token`

/**
 * The page's one client. The business header says which of the person's businesses its requests speak for; the
 * sign-in page, which belongs to no business, sends none.
 */
export function connect(businessId?: string): Db {
  const db: Db = createClient<Database>(BACKEND_URL, PUBLIC_KEY, {
    auth: { storageKey: sessionKey(), storage, lock: lockToRenew },
    // People read at once that there is no connection, and what they wait for is asked for again by whoever shows it.
    db: { retry: false },
    global: { headers: businessId ? { 'x-tovrena-business': businessId } : {}, fetch: send },
    // While the session can't be renewed, the client would listen in nobody's name, and hear nothing.
    realtime: { accessToken: () => accessToken(db) },
  })
  return db
}

/** A session that this device doesn't keep, with the client that holds it. */
export async function signInElsewhere(credentials: { email: string; password: string }) {
  const { auth } = createClient(BACKEND_URL, PUBLIC_KEY, {
    auth: { persistSession: false, autoRefreshToken: false, storageKey: `${sessionKey()}-once` },
    global: { fetch: backEndFetch },
  })
  const { data, error } = await auth.signInWithPassword(credentials)
  if (error) throw error
  return { auth, session: data.session }
}

/** The client renews a session in its last minute and a half. */
const RENEWED_S = 120

/**
 * Keeps two tabs from renewing the session at once. The client asks for the lock before every single request; while there is
 * nothing to renew it gets it without asking the browser, which takes a phone as long as the request.
 */
const lockToRenew: typeof navigatorLock = (name, timeout, use) => {
  const { expires_at: end = 0 } = storedSession() ?? {}
  const isToRenew = end - RENEWED_S < Date.now() / 1000
  // Pages without a secure connection have no locks.
  return isToRenew && globalThis.navigator?.locks ? navigatorLock(name, timeout, use) : use()
}

/**
 * Without a network the client would try for half a minute to renew an ended session, before each request. So the session
 * lasts while there is none, and requests fail at once. `send` renews it where the device is wrong about the network.
 */
function storedSession(): StoredSession | null {
  const session = storedAt(sessionKey())
  const isOffline = globalThis.navigator?.onLine === false
  return session && isOffline && hasPerson()
    ? { ...session, expires_at: Math.round(Date.now() / 1000) + 2 * RENEWED_S }
    : session
}

const storage = {
  getItem: (key: string) => (key === sessionKey() ? JSON.stringify(storedSession()) : deviceStore.get(key)),
  setItem: (key: string, value: string) => deviceStore.set(key, value),
  removeItem: (key: string) => deviceStore.remove(key),
}

/** Whose session this device holds. It may have ended, and only the client can renew it. */
export function storedAddress(): string | undefined {
  return storedSession()?.user?.email
}

/** Signs out on this device alone; the client keeps its session when the server does not answer. */
export function forgetSession(): void {
  deviceStore.remove(sessionKey())
}
