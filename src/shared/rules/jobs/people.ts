import type { Day } from '../time/days.ts'
import { isFinished } from './job-status.ts'

/** Who is on a job: those who are assigned to it and were still in the team on its day. */

export interface JobOfDay {
  status?: string | null
  /** Null for a quote without a day. */
  day: Day | null
}

/** On their last day people have done what is finished; the rest of it is for others. */
export function wasInTeam(leftOn: Day | null, { status, day }: JobOfDay): boolean {
  if (!leftOn) return true
  if (!day) return false
  return isFinished(status) ? day <= leftOn : day < leftOn
}
