/*
 * Connects the clock of the person's own hours to its display. The clock calls renderAdminClock to
 * be drawn, and the buttons drawn there call toggle and toggleLunch on that same clock.
 */
import { db } from '../../shared/business/backend.ts'
import { formatClock } from '../../shared/business/formats.ts'
import { myEmployee } from '../../shared/business/person.ts'
import { currentPrefs } from '../../shared/business/preferences.ts'
import { OwnClock } from '../../shared/clock/own-clock.ts'
import { sinceText } from '../../shared/clock/since.ts'
import { plannedStart, recordTripBack } from '../../shared/clock/trip-back.ts'
import { adminDataReady } from '../core/deep-links.ts'
import { showClock } from '../core/own-status.ts'

/** Owners and Managers clock their own hours in the side menu and in the phone's drawer. */
export const adminClock = new OwnClock({
  db,
  // Asked for through a function, because the person may not be known yet when this module is
  // loaded.
  employeeId: () => myEmployee()?.id,
  draw: renderAdminClock,
  leftBehindText:
    'Your last shift had no clock-out, so it was closed as an estimate for review in Timesheets. You are now clocked in.',
  // Clocking out does not wait for the trip back to be noted.
  onClockOut: (began) => void recordTripBack(plannedStart, adminDataReady, began),
})

export function renderAdminClock(): void {
  // A since of null means not clocked in, and it is passed on as null instead of a text; lunch
  // works the same way.
  const { isKnown, since, lunchSince, busy, lunchBusy } = adminClock
  showClock({
    hidden: !currentPrefs.team.track_hours || !myEmployee(),
    unknown: !isKnown,
    on: since !== null,
    since: since && sinceText(since, formatClock(since)),
    busy,
    lunch: {
      on: lunchSince !== null,
      since: lunchSince && sinceText(lunchSince, formatClock(lunchSince)),
      busy: lunchBusy,
    },
    onToggle: () => void adminClock.toggle(),
    onLunch: () => void adminClock.toggleLunch(),
  })
}
