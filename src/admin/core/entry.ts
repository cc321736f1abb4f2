import { pause } from '../../shared/platform/pause.ts'

/** What areas start once somebody has signed in, such as their realtime feeds. */
const waiting: (() => void)[] = []

export function whenEntered(start: () => void): void {
  waiting.push(start)
}

/** One by one, because the person is waiting for the first screen meanwhile. */
export async function tellEntered(): Promise<void> {
  for (const start of waiting.splice(0)) {
    await pause()
    try {
      start()
    } catch (error) {
      // One area that cannot start must not keep the person out of the others.
      console.error('[Console] an area did not start', error)
    }
  }
}
