/**
 * What an edit writes: only what the person changed, so that changes somebody else made meanwhile stay. What was sent once
 * is sent again, because nobody knows how much of a failed save was stored.
 */
export function changesSince<Columns extends object>(
  stored: object,
  /** Columns that mean something only with each other, such as a value and its unit. */
  together: readonly (readonly string[])[] = [],
): (now: Columns) => Partial<Columns> {
  const before = new Map(Object.entries(stored))
  const sent = new Set<string>()
  return (now) => {
    const entries = Object.entries(now)
    for (const [column, value] of entries) {
      if (JSON.stringify(value) === JSON.stringify(before.get(column))) continue
      for (const one of together.find((group) => group.includes(column)) ?? [column]) sent.add(one)
    }
    return Object.fromEntries(entries.filter(([column]) => sent.has(column))) as Partial<Columns>
  }
}

/** The same for a list. */
export function listChangesSince(stored: readonly string[]): (now: readonly string[]) => {
  added: string[]
  removed: string[]
} {
  const sent = new Set<string>()
  return (now) => {
    for (const entry of [...stored, ...now]) if (stored.includes(entry) !== now.includes(entry)) sent.add(entry)
    const changed = [...sent]
    return {
      added: changed.filter((entry) => now.includes(entry)),
      removed: changed.filter((entry) => !now.includes(entry)),
    }
  }
}
