/**
 * For questions whose answers may arrive in another order than they were asked:
 *
 *     const search = latest()
 *     const isCurrent = search()
 *     const rows = await find(text)
 *     if (!isCurrent()) return
 */
export function latest(): () => () => boolean {
  let newest = 0
  return () => {
    const question = ++newest
    return () => question === newest
  }
}
