import { jobActivityAction } from '../rules/jobs/activity.ts'
import { newId } from '../rules/values/new-id.ts'
import { cut } from '../rules/values/text.ts'
import { db } from './backend.ts'
import { currentRole, myEmployee } from './person.ts'
import { employeeFullName } from './records/employee.ts'
import type { JobRecord } from './records/job.ts'
import { changed } from './store.ts'

const MAX_MESSAGE = 500

interface Target {
  id?: string | null
  ref?: string | null
}

type LoggedJob = Pick<JobRecord, 'id' | 'jobNumber' | 'service' | 'auditLog'>

function lineOf(entity: string, action: string, target: Target | null, message: string, id?: string) {
  const me = myEmployee()
  return {
    // A repeated request writes no second line.
    id: id ?? newId(),
    actor_name: (me && employeeFullName(me)) || null,
    actor_email: me?.email || null,
    entity,
    action,
    entity_id: target?.id ?? null,
    entity_ref: target?.ref ?? null,
    message: cut(message, MAX_MESSAGE),
  }
}

/**
 * Writes one line of the business's log. Logging never delays or fails what the person is doing. With an id the line is
 * written once, whoever else learns of the same thing.
 */
export function logActivity(entity: string, action: string, target: Target | null, message: string, id?: string): void {
  db.from('activity_log')
    .insert(lineOf(entity, action, target, message, id))
    .then(
      ({ error }) => error && console.warn('[Activity] not saved:', error),
      (error) => console.warn('[Activity] not saved:', error),
    )
}

/** Notes what was done to a job, on the job itself and in the business's log. */
export function logJobActivity(job: LoggedJob, message: string, id?: string): void {
  job.auditLog ??= []
  job.auditLog.push({ message, user: currentRole() || 'Admin', date: new Date() })
  changed()
  logActivity('job', jobActivityAction(message), refOf(job), aboutJob(job, message), id)
}

const refOf = ({ id, jobNumber }: LoggedJob) => ({ id, ref: `#${jobNumber}` })
const aboutJob = ({ jobNumber, service }: LoggedJob, message: string) =>
  `${[`Job #${jobNumber}`, service].filter(Boolean).join(' · ')} — ${message}`
