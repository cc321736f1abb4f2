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

/** Once the console is up: at the next customer's there may be no network. */
export async function fetchAhead(): Promise<void> {
  await Promise.allSettled(all.map((load) => load()))
}
