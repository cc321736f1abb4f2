/** Stretches of time as [start, end] pairs; the unit is the caller's. */
export type Interval = readonly [start: number, end: number]

/** The union as separate pairs in order; a pair that ends before it starts covers nothing. */
export function merge(intervals: readonly Interval[]): Interval[] {
  const merged: [number, number][] = []
  for (const [start, end] of intervals.filter(([from, to]) => to > from).sort((a, b) => a[0] - b[0])) {
    const last = merged.at(-1)
    if (last && start <= last[1]) last[1] = Math.max(last[1], end)
    else merged.push([start, end])
  }
  return merged
}

/** What the cuts leave of each interval. The cuts must cover something: take them from `merge`. */
export function subtract(intervals: readonly Interval[], cuts: readonly Interval[]): Interval[] {
  let pieces = [...intervals]
  for (const [from, to] of cuts) {
    pieces = pieces.flatMap(([start, end]): Interval[] => {
      if (to <= start || from >= end) return [[start, end]]
      const left: Interval[] = []
      if (from > start) left.push([start, from])
      if (to < end) left.push([to, end])
      return left
    })
  }
  return pieces
}

export function span(intervals: readonly Interval[]): number {
  return intervals.reduce((sum, [start, end]) => sum + end - start, 0)
}
