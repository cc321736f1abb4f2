import type { Db } from './client.ts'
import { deviceStore } from './device-store.ts'

/**
 * Which of their businesses the person has open. Realtime channels carry no business header, so the back end is told, and
 * told again when the person comes back to this page from another one.
 */

/** The business opened last on this device. */
export const LAST_KEY = 'tovrena.lastBusiness'

const RESEND_AFTER_MS = 60_000
const sent = new WeakMap<Db, string>()
let watch: { db: Db; id: string; at: number } | null = null
let telling: Promise<void> = Promise.resolve()

/** Settled once the server has heard of it. */
export const whenServerKnows = () => telling

/** For people with several businesses: with one, the back end knows. */
export function recordOpenBusiness(db: Db, id: string): void {
  deviceStore.set(LAST_KEY, id)
  if (watch?.db !== db || watch.id !== id) {
    if (!watch) document.addEventListener('visibilitychange', resendWhenBack)
    watch = { db, id, at: Date.now() }
  }
  if (sent.get(db) === id) return
  sent.set(db, id)
  telling = send()
}

function resendWhenBack(): void {
  if (document.hidden || !watch) return
  const isOtherOpen = deviceStore.get(LAST_KEY) !== watch.id
  if (isOtherOpen) deviceStore.set(LAST_KEY, watch.id)
  if (isOtherOpen || Date.now() - watch.at >= RESEND_AFTER_MS) telling = send()
}

async function send(): Promise<void> {
  if (!watch) return
  watch.at = Date.now()
  const { error } = await watch.db.rpc('set_active_business', { p_business: watch.id })
  if (error) console.warn('[business-switch] could not record the open business:', error.message)
}
