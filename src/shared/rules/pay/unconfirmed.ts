import { dayOf } from '../time/tz.ts'

/**
 * What nobody confirmed isn't paid: an end that the system had to guess waits for somebody's look, and what nobody ended
 * counts until now only as long as it may still go on. The database guesses: backend/schema/procedures/guesses.sql.
 */

/** A longer shift still counts, but somebody should check it. One left open for longer, over midnight, was left behind. */
export const LONG_SHIFT_HOURS = 16

/** A shift, or work on a job, whose end is a guess that nobody has looked at yet. */
export const awaitsApproval = (time: { estimated?: boolean | null; approved_at?: string | null }) =>
  Boolean(time.estimated && !time.approved_at)

export interface ClockedTime {
  clock_in?: string | null
  clock_out?: string | null
  /** Closed by the system after a forgotten clock-out. */
  auto_closed?: boolean | null
  estimated?: boolean | null
  approved_at?: string | null
}

/** Why a shift counts no hours until somebody corrects or approves it; null for one that counts. */
export function doubtAbout(shift: ClockedTime, now: string): 'missing' | 'estimated' | null {
  if (shift.auto_closed) return 'missing'
  if (awaitsApproval(shift)) return 'estimated'
  return !shift.clock_out && isLeftBehind(shift.clock_in, now) ? 'missing' : null
}

/** The same as `app.is_left_behind`. */
const isLeftBehind = (start: string | null | undefined, now: string) =>
  Date.parse(now) - Date.parse(start ?? '') > LONG_SHIFT_HOURS * 3_600_000 && dayOf(start) < dayOf(now)
