/**
 * Lists such as a customer's addresses or a company's contacts have exactly one marked entry (the default, the main
 * one). Of several marks the first stands; without any, the first entry is marked.
 */
export function withOneMarked<K extends string, T extends { [key in K]?: unknown }>(
  entries: readonly T[],
  mark: K,
  wanted?: number,
): T[] {
  const first =
    wanted ??
    Math.max(
      0,
      entries.findIndex((entry) => Boolean(entry[mark])),
    )
  return entries.map((entry, index) => ({ ...entry, [mark]: index === first }))
}
