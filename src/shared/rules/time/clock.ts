/** Clock times travel as 12-hour labels ("8:00 AM"); the rules count in minutes since midnight. */

const LABEL = /^(\d{1,2}):(\d{2})\s*(AM|PM)$/i
const DAY_MINUTES = 1440

/** There are few labels, and lists of jobs read them thousands of times. */
const known = new Map<string, number | null>()

/** Minutes since midnight of a label, or null when it cannot be read. */
export function minutesOf(label: unknown): number | null {
  if (typeof label !== 'string') return null
  let minutes = known.get(label)
  if (minutes === undefined) {
    minutes = readLabel(label)
    known.set(label, minutes)
  }
  return minutes
}

function readLabel(label: string): number | null {
  const match = LABEL.exec(label.trim())
  if (!match) return null
  const afternoon = match[3]?.toUpperCase() === 'PM' ? 12 : 0
  return ((Number(match[1]) % 12) + afternoon) * 60 + Number(match[2])
}

/** The label of any minute count, wrapped into one day in either direction. */
export function labelOf(minutes: number): string {
  const inDay = ((minutes % DAY_MINUTES) + DAY_MINUTES) % DAY_MINUTES
  const hour = Math.floor(inDay / 60)
  return `${hour % 12 || 12}:${pad2(inDay % 60)} ${hour < 12 ? 'AM' : 'PM'}`
}

/** As time fields hold it: "17:05". */
export const fieldTime = (minutes: number) => `${pad2(Math.floor(minutes / 60))}:${pad2(minutes % 60)}`

/** "7.5h" */
export const hoursOf = (minutes: number) => `${Number((minutes / 60).toFixed(2))}h`

export function pad2(n: number): string {
  return String(n).padStart(2, '0')
}
