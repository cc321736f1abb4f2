import { showToast } from './toast.ts'

type Load<Code> = () => Promise<Code>

const all: Load<unknown>[] = []

/** Code that the first load leaves out. When it cannot be fetched, the person is told and gets nothing. */
export function onDemand<Code>(load: Load<Code>): Load<Code | undefined> {
  all.push(load)
  return async () => {
    try {
      return await load()
    } catch (error) {
      console.error('[Console] code did not load', error)
      showToast('This page could not be opened. Check your connection and try again.', 'error')
      return undefined
    }
  }
}

/**
 * Once the console is up: at the next customer's there may be no network. One after the other, because starting all of
 * it at once keeps a phone from answering.
 */
export async function fetchAhead(): Promise<void> {
  for (const load of all) {
    await load().catch(() => undefined)
    await new Promise((resume) => setTimeout(resume))
  }
}
