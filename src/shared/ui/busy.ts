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
