/** What areas start once somebody has signed in, such as their realtime feeds. */
const waiting: (() => void)[] = []

export function whenEntered(start: () => void): void {
  waiting.push(start)
}

export function tellEntered(): void {
  for (const start of waiting.splice(0)) {
    try {
      start()
    } catch (error) {
      // One area that cannot start must not keep the person out of the others.
      console.error('[Console] an area did not start', error)
    }
  }
}
