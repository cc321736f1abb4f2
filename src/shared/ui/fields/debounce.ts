export interface Debounced<A extends unknown[]> {
  (...args: A): void
  /** Forgets the call that is still waiting. */
  cancel(): void
}

/** Runs once things have been quiet for the given time, with the newest arguments. */
export function debounce<A extends unknown[]>(run: (...args: A) => void, ms: number): Debounced<A> {
  let timer: ReturnType<typeof setTimeout> | undefined
  const debounced = (...args: A) => {
    clearTimeout(timer)
    timer = setTimeout(run, ms, ...args)
  }
  return Object.assign(debounced, { cancel: () => clearTimeout(timer) })
}
