import { jobActivityAction } from '../rules/activity.ts'
import { db } from './backend.ts'
import { currentRole, myEmployee } from './person.ts'
import { employeeFullName } from './records/employee.ts'
import type { JobRecord } from './records/job.ts'

const MAX_MESSAGE = 500

interface Target {
  id?: string | null
  ref?: string | null
}

/**
 * Writes one line of the business's log. Logging never delays or fails what the person is doing. With an id the line is
 * written once, whoever else learns of the same thing.
 */
export function logActivity(entity: string, action: string, target: Target | null, message: string, id?: string): void {
  const me = myEmployee()
  const row = {
    // A repeated request writes no second line.
    id: id ?? crypto.randomUUID(),
    actor_name: (me && employeeFullName(me)) || null,
    actor_email: me?.email || null,
    entity,
    action,
    entity_id: target?.id ?? null,
    entity_ref: target?.ref ?? null,
    message: message.slice(0, MAX_MESSAGE),
  }
  db.from('activity_log')
    .insert(row)
    .then(
      ({ error }) => error && console.warn('[Activity] not saved:', error),
      (error) => console.warn('[Activity] not saved:', error),
    )
}

/** Notes what was done to a job, on the job itself and in the business's log. */
export function logJobActivity(
  job: Pick<JobRecord, 'id' | 'jobNumber' | 'service' | 'auditLog'>,
  message: string,
  id?: string,
): void {
  job.auditLog ??= []
  job.auditLog.push({ message, user: currentRole() || 'Admin', date: new Date() })
  const about = [`Job #${job.jobNumber}`, job.service].filter(Boolean).join(' · ')
  const target = { id: job.id, ref: `#${job.jobNumber}` }
  logActivity('job', jobActivityAction(message), target, `${about} — ${message}`, id)
}
