import type { Row } from '../../shared/platform/database.ts'

type Stored = Pick<Row<'proposals'>, 'status' | 'accepted_at' | 'converted_to_job_id'>

/**
 * How a person can change an estimate now. What its customer approved online is an agreement, which nobody changes.
 * Decided in the database, too: the rules for rows of proposals in backend/schema/tables/50-jobs.sql.
 */
export function actionsFor(
  { status, accepted_at, converted_to_job_id }: Stored,
  { mayChange, mayConvert, maySend }: { mayChange: boolean; mayConvert: boolean; maySend: boolean },
): Record<'edit' | 'convert' | 'send', boolean> {
  const isOpen = !accepted_at
  return {
    edit: isOpen && mayChange,
    // An accepted one without a job is a conversion that broke off, from before it was one step.
    convert: isOpen && mayConvert && !converted_to_job_id,
    send: isOpen && maySend && status !== 'Accepted' && status !== 'Declined',
  }
}
