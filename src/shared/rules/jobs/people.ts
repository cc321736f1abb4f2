import type { Day } from '../time/days.ts'

/**
 * Who is on a job: those who are assigned to it and were still in the team on its day. Of a job on the page, `peopleOn` in
 * src/shared/business/job-view.ts tells them.
 */

export interface JobOfDay {
  status?: string | null
  /** Null for a quote without a day. */
  day: Day | null
}

interface Assigned<Id> {
  assigned_employee_ids: Id[] | null
  /** Alone on jobs from before several people could be on one. */
  assigned_to: string | null
}

export const assignedIds = <Id>({ assigned_employee_ids: ids, assigned_to: one }: Assigned<Id>): (Id | string)[] =>
  ids?.length ? ids : one ? [one] : []

/**
 * What is still to be done on somebody's last day, or after it, is for others. Who is on a job that is done was settled
 * then, in the database: `app.settle_people` in backend/schema/procedures/earned-pay.sql.
 */
export function wasInTeam(leftOn: Day | null, { status, day }: JobOfDay): boolean {
  if (!leftOn || status === 'Completed') return true
  return day !== null && day < leftOn
}
