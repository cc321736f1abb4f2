import { pause } from '../../platform/pause.ts'
import { offerToLoad, versionOfHost } from './new-version.ts'
import { showToast } from './toast.ts'

type Load<Code> = () => Promise<Code>

const all: Load<unknown>[] = []

const tellFailure = () => showToast('This page could not be opened. Check your connection and try again.', 'error')

/** Code that the first load leaves out. When it cannot be fetched, the person is told and gets nothing. */
export function onDemand<Code>(load: Load<Code>, tell: () => void = tellFailure): Load<Code | undefined> {
  const fetch = inBackground(load)
  return async () => {
    const code = await fetch()
    if (code) return code
    const version = await versionOfHost()
    // The network is back. Only some browsers ask again for a file that failed once.
    const late = version === 'own' ? await fetch() : undefined
    if (late) return late
    if (version === 'none') tell()
    else void offerToLoad(version)
    return undefined
  }
}

/** The same for work that nobody waits for, so that nobody has to hear when it cannot be done. */
export function inBackground<Code>(load: Load<Code>): Load<Code | undefined> {
  all.push(load)
  return () =>
    load().catch((error) => {
      console.error('[Console] code did not load', error)
      return undefined
    })
}

const PAUSE_MS = 10_000

/** Safari and Firefox never ask again for a file that failed, so that without a signal none may be asked for. */
async function untilHostAnswers(): Promise<void> {
  while ((await versionOfHost()) === 'none') await new Promise((resolve) => setTimeout(resolve, PAUSE_MS))
}

/** How many are fetched at once: enough for a slow line, few enough to begin one by one. */
const LANES = 3

/**
 * Once the app is up: at the next customer's there may be no network. Pauses between them let the person go on, because
 * starting all of it in one go keeps a phone from answering.
 */
export async function fetchAhead(): Promise<void> {
  const waiting = [...all]
  const lane = async () => {
    for (let load = waiting.shift(); load; load = waiting.shift()) {
      await pause()
      await load().catch(async () => {
        await untilHostAnswers()
        await load().catch(() => undefined)
      })
    }
  }
  await Promise.all(Array.from({ length: LANES }, lane))
}
