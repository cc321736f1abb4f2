/** Lays what happens at the same time side by side, as calendars with a time axis do. */

export interface Span<T> {
  entry: T
  /** The first row. */
  from: number
  /** The row after the last one. */
  to: number
}

export interface Placed<T> extends Span<T> {
  lane: number
  /** How many lanes the entries that meet here share. */
  lanes: number
}

export interface Crowd<T> {
  from: number
  to: number
  /** What found no room of its own. */
  entries: T[]
  lanes: number
}

/**
 * Entries that touch each other share the width. More than `most` lanes would leave slivers that nobody can read: then
 * the last lane is a crowd that stands for the rest.
 */
export function layLanes<T>(spans: readonly Span<T>[], most: number): { placed: Placed<T>[]; crowds: Crowd<T>[] } {
  const placed: Placed<T>[] = []
  const crowds: Crowd<T>[] = []
  const inOrder = [...spans].sort((a, b) => a.from - b.from || b.to - a.to)

  let group: Placed<T>[] = []
  let ends: number[] = []
  const closeGroup = () => {
    const lanes = Math.min(ends.length, most)
    const fitting = group.filter(({ lane }) => ends.length <= most || lane < most - 1)
    for (const entry of fitting) placed.push({ ...entry, lanes })
    const rest = group.filter((entry) => !fitting.includes(entry))
    if (rest.length) {
      const from = Math.min(...rest.map((entry) => entry.from))
      const to = Math.max(...rest.map((entry) => entry.to))
      crowds.push({ from, to, entries: rest.map(({ entry }) => entry), lanes })
    }
    group = []
    ends = []
  }

  for (const span of inOrder) {
    if (ends.every((end) => end <= span.from)) closeGroup()
    const free = ends.findIndex((end) => end <= span.from)
    const lane = free < 0 ? ends.length : free
    ends[lane] = span.to
    group.push({ ...span, lane, lanes: 0 })
  }
  closeGroup()
  return { placed, crowds }
}
