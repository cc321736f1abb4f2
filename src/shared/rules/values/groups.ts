/** Records without a key stand in no group. */
export function grouped<T, K extends string | number = string>(
  records: readonly T[],
  keyOf: (record: T) => K | null | undefined,
): Map<K, T[]> {
  const groups = new Map<K, T[]>()
  for (const record of records) {
    const key = keyOf(record)
    if (key === null || key === undefined || key === '') continue
    const group = groups.get(key)
    if (group) group.push(record)
    else groups.set(key, [record])
  }
  return groups
}

/** Sorts by a text that many records share, at a fraction of comparing each; equal records keep their order. */
export function sortedByText<T>(records: readonly T[], keyOf: (record: T) => string): T[] {
  const groups = grouped(records, keyOf)
  return [...groups.keys()].sort().flatMap((key) => groups.get(key) ?? [])
}
