import { fmtTime } from '../../shared/business/formats.ts'
import { slotFinder } from '../../shared/rules/settings/prefs-calendar.ts'
import { minutesOf } from '../../shared/rules/time/clock.ts'
import { dayOfDate } from '../../shared/rules/time/days.ts'
import * as TovrenaTZ from '../../shared/rules/time/tz.ts'

/** Where a moment of the day lies among the slots, counted in rows; null outside the calendar's hours. */
function rowAt(slots: readonly string[], minutes: number): number | null {
  const first = minutesOf(slots[0]) ?? 0
  const step = slots.length > 1 ? (minutesOf(slots[1]) ?? 0) - first : 60
  const row = (minutes - first) / step
  return row >= 0 && row < slots.length ? row : null
}

/** The same for the present moment at the business, on its day alone. */
export const rowOfNow = (slots: readonly string[], day: Date) =>
  dayOfDate(day) === TovrenaTZ.businessDay() ? rowAt(slots, TovrenaTZ.now().minutes) : null

/** The time of what begins outside the calendar's hours: it stands at their edge, where nothing else tells when it is. */
export function timeOutside(slots: readonly string[], time: string | null | undefined): string {
  const minutes = minutesOf(time)
  return time && minutes !== null && rowAt(slots, minutes) === null ? fmtTime(time) : ''
}

/** The rows that a job takes: from the slot its time falls in until it ends, or to the end of the day. */
export function rowsOfJob(slots: readonly string[]) {
  const slotOf = slotFinder(slots)
  const starts = slots.map((slot) => minutesOf(slot) ?? 0)
  return (time: string, minutes: number | null): { from: number; to: number } => {
    const from = slots.indexOf(slotOf(time) ?? '')
    const end = (minutesOf(time) ?? 0) + (minutes ?? 0)
    const next = starts.findIndex((start, row) => row > from && start >= end)
    return { from, to: next < 0 ? slots.length : next }
  }
}
