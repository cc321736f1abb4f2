/**
 * Shows a button as busy while the work runs. A second press meanwhile does nothing. Failures go to the caller.
 */
export async function whileBusy<T>(button: HTMLElement, work: () => Promise<T>): Promise<T | undefined> {
  if (button.ariaBusy === 'true') return undefined
  button.ariaBusy = 'true'
  try {
    return await work()
  } finally {
    button.ariaBusy = null
  }
}

/** For `@click`: the pressed button is busy while the work runs. */
export const busyClick = (work: () => unknown) => (event: Event) =>
  whileBusy(event.currentTarget as HTMLElement, async () => work())
