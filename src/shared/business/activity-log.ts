import { jobActivityAction } from '../rules/jobs/activity.ts'
import { newId } from '../rules/values/new-id.ts'
import { cut } from '../rules/values/text.ts'
import { db } from './backend.ts'
import { currentRole } from './person.ts'
import type { JobRecord } from './records/job.ts'
import { changed } from './store.ts'

/** Writes the business's log. Who reads it, and that no line changes: backend/schema/tables/80-activity-devices.sql. */

const MAX_MESSAGE = 500

interface Target {
  id?: string | null
  ref?: string | null
}

/** A line of the business's log. Under its id it is written once. */
export interface LogLine {
  id: string
  entity: string
  action: string
  entity_id: string | null
  entity_ref: string | null
  message: string
}

type LoggedJob = Pick<JobRecord, 'id' | 'jobNumber' | 'name' | 'auditLog'>

export const logLine = (
  entity: string,
  action: string,
  target: Target | null,
  message: string,
  id = newId(),
): LogLine => ({
  id,
  entity,
  action,
  entity_id: target?.id ?? null,
  entity_ref: target?.ref ?? null,
  message: cut(message, MAX_MESSAGE),
})

/** What was done to a job, named as the log names jobs. */
export const jobLine = (job: LoggedJob, message: string, id?: string): LogLine =>
  logLine('job', jobActivityAction(message), refOf(job), aboutJob(job, message), id)

/** Headers take no other letters. */
const inAscii = (text: string) =>
  text.replace(/[^ -~]/g, (letter) => `\\u${letter.charCodeAt(0).toString(16).padStart(4, '0')}`)

/**
 * Sends a change together with its lines for the log. The database stores all of it or nothing, and no line for what
 * changes nothing: so they stand there once, whatever becomes of the answer.
 */
export function telling<Change extends { setHeader(name: string, value: string): Change }>(
  change: Change,
  ...lines: (LogLine | null | undefined | false)[]
): Change {
  const told = lines.filter(Boolean)
  return told.length ? change.setHeader('x-tovrena-told', inAscii(JSON.stringify(told))) : change
}

/**
 * Writes one line of the business's log, for what is no change of a row. Logging never delays or fails what the person is
 * doing. With an id the line is written once, whoever else learns of the same thing.
 */
export function logActivity(entity: string, action: string, target: Target | null, message: string, id?: string): void {
  write(logLine(entity, action, target, message, id))
}

/** The database adds who it was. */
function write(line: LogLine): void {
  db.from('activity_log')
    .insert(line)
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
  write(jobLine(job, message, id))
}

const refOf = ({ id, jobNumber }: LoggedJob) => ({ id, ref: `#${jobNumber}` })
/** The first dash ends what the line says of its job. */
const aboutJob = ({ jobNumber, name }: LoggedJob, message: string) =>
  `${[`Job #${jobNumber}`, name.replaceAll('—', '-')].filter(Boolean).join(' · ')} — ${message}`
