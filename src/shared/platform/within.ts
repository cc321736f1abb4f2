/** For help that nothing may wait for: null when the answer fails or takes longer than allowed. */
export async function within<T>(limitMs: number, ask: () => Promise<T>): Promise<T | null> {
  try {
    return await answerIn(limitMs, ask())
  } catch {
    return null
  }
}

/** With a weak signal a request may hang for minutes: after the limit it fails like one without a network. */
export async function answerIn<T>(limitMs: number, answer: Promise<T>): Promise<T> {
  let timer: ReturnType<typeof setTimeout> | undefined
  const silence = new Promise<never>((_, reject) => {
    timer = setTimeout(reject, limitMs, new Error('The request timed out.'))
  })
  try {
    return await Promise.race([answer, silence])
  } finally {
    clearTimeout(timer)
  }
}
