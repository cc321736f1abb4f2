/*
 * Holds one clock for the person and turns its state into what the drawer shows. A clock-out also
 * starts the record of the trip back, which gets lastMoment to place jobs in time.
 */
import { db } from '../shared/business/backend.ts'
import { myEmployee } from '../shared/business/person.ts'
import { currentPrefs } from '../shared/business/preferences.ts'
import type { JobRecord } from '../shared/business/records/job.ts'
import { changed } from '../shared/business/store.ts'
import { OwnClock } from '../shared/clock/own-clock.ts'
import { sinceText } from '../shared/clock/since.ts'
import { recordTripBack } from '../shared/clock/trip-back.ts'
import { minutesOf } from '../shared/rules/time/clock.ts'
import type { ShellClock } from '../shared/shell/options.ts'
import { formatTime, hoursLabel } from './format.ts'
import { dataReady } from './load.ts'

/** The person's own clock: the chip on Today and the drawer show it. */
export const clock = new OwnClock({
  db,
  // Asked anew at each call, since the clock is built as soon as the module loads and myEmployee()
  // may still be empty then.
  employeeId: () => myEmployee()?.id,
  draw: changed,
  leftBehindText:
    'Your last shift had no clock-out, so it was closed as an estimate for your manager to review. You are now clocked in.',
  onClockOut: (began) => void recordTripBack(lastMoment, dataReady, began),
})

/** What was recorded counts before the plan. */
function lastMoment({ endTime, startTime, date, time }: JobRecord): number {
  // The end wins over the start, and the plan counts only without both: a job planned for 9:30
  // gives its date plus 570 × 60,000 ms. A time that minutesOf can't read counts as the start of
  // the date.
  const recorded = endTime ?? startTime
  return recorded ? Date.parse(recorded) : date.getTime() + (minutesOf(time) ?? 0) * 60_000
}

export function drawerClock(): ShellClock {
  const { isKnown, since, busy } = clock
  const worked = clock.workedToday()
  return {
    hidden: !currentPrefs.team.track_hours,
    unknown: !isKnown,
    on: since !== null,
    since: since && sinceText(since, formatTime(since)),
    today: worked ? hoursLabel(worked) : null,
    busy,
    onToggle: () => void clock.toggle(),
  }
}
