import type { Db } from './client.ts'
import { deviceStore } from './device-store.ts'

/** Which of their businesses the person has open. The back end is told, for questions that name none. */

/** The business opened last on this device. */
export const LAST_KEY = 'tovrena.lastBusiness'

const RESEND_AFTER_MS = 60_000
const sent = new WeakMap<Db, string>()
let watch: { db: Db; id: string; at: number } | null = null

/** For people with several businesses: with one, the back end knows. */
export function recordOpenBusiness(db: Db, id: string): void {
  deviceStore.set(LAST_KEY, id)
  if (watch?.db !== db || watch.id !== id) {
    if (!watch) document.addEventListener('visibilitychange', resendWhenBack)
    watch = { db, id, at: Date.now() }
  }
  if (sent.get(db) === id) return
  sent.set(db, id)
  void send()
}

function resendWhenBack(): void {
  if (!document.hidden && watch && Date.now() - watch.at >= RESEND_AFTER_MS) void send()
}

async function send(): Promise<void> {
  if (!watch) return
  watch.at = Date.now()
  const { error } = await watch.db.rpc('set_active_business', { p_business: watch.id })
  if (error) console.warn('[business-switch] could not record the open business:', error.message)
}
