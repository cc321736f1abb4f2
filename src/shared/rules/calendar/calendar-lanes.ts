/** Lays what happens at the same time side by side, as calendars with a time axis do. */

export interface Span {
  /** The first row. */
  from: number
  /** The row after the last one. */
  to: number
}

export type Placed<S extends Span> = S & {
  lane: number
  /** How many lanes share the width where this entry and its neighbours meet. */
  lanes: number
}

export function layLanes<S extends Span>(spans: readonly S[]): Placed<S>[] {
  const placed: Placed<S>[] = []
  /** Entries that touch each other, directly or through others, and where the last one of each lane ends. */
  let group: Placed<S>[] = []
  let ends: number[] = []
  for (const span of [...spans].sort((a, b) => a.from - b.from || b.to - a.to)) {
    if (ends.every((end) => end <= span.from)) {
      group = []
      ends = []
    }
    const free = ends.findIndex((end) => end <= span.from)
    const lane = free < 0 ? ends.length : free
    ends[lane] = span.to
    const entry = { ...span, lane, lanes: ends.length }
    group.push(entry)
    placed.push(entry)
    for (const neighbour of group) neighbour.lanes = ends.length
  }
  return placed
}
