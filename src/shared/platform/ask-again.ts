import { isRefusal } from './refusals.ts'

const PAUSE_MS = 10_000

const waiting = new Set<() => unknown>()
let timer: ReturnType<typeof setTimeout> | undefined

/**
 * For what could not be read: asks once more when the network is back, or after a while, as a weak signal comes back
 * without a word. Where the back end said no for good, nobody asks again. However often it is named until then, `ask` is
 * called once; it sees for itself whether anybody still wants to know.
 */
export function askAgain(error: unknown, ask: () => unknown): void {
  if (isRefusal(error)) return
  waiting.add(ask)
  timer ??= setTimeout(askNow, PAUSE_MS)
}

function askNow(): void {
  clearTimeout(timer)
  timer = undefined
  const asked = [...waiting]
  waiting.clear()
  for (const ask of asked) ask()
}

// Units run without a page.
globalThis.addEventListener?.('online', askNow)
