/** For help that nothing may wait for: null when the answer fails or takes longer than allowed. */
export async function within<T>(limitMs: number, ask: () => Promise<T>): Promise<T | null> {
  let timer: ReturnType<typeof setTimeout> | undefined
  const silence = new Promise<null>((resolve) => {
    timer = setTimeout(resolve, limitMs, null)
  })
  try {
    return await Promise.race([ask(), silence])
  } catch {
    return null
  } finally {
    clearTimeout(timer)
  }
}
