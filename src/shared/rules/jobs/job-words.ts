import { packageLabel } from '../catalog/catalog-names.ts'
import { type KnownVehicle, vehicleNamer } from '../vehicles/told-apart.ts'
import { label } from '../vehicles/vehicle-info.ts'
import { isFinished } from './job-status.ts'

/**
 * What a job is called, when it begins and which vehicles it is about: alike in lists, mails, texts and documents.
 * A title that staff gave it is theirs: customers read `nameForCustomer`.
 * The log's lines of the server call it so, too: `app.job_name` in backend/schema/procedures/job-activity.sql.
 */

type Text = string | null | undefined

export interface CalledJob {
  title?: Text
  /** It stood on the job's estimate. */
  title_agreed?: boolean | null
  package?: Text
  category?: Text
}

/** The title that it was given, else what was ordered: "Full Detail +2 more". Empty for a job that has neither yet. */
export function jobName(job: CalledJob, lines: readonly { kind: string; name: string }[]): string {
  const title = (job.title ?? '').trim()
  if (title) return title
  const main = lines.find(({ kind }) => kind === 'service') ?? lines[0]
  const name = packageLabel(main?.name || job.package || job.category || '')
  return lines.length > 1 ? `${name} +${lines.length - 1} more` : name
}

/** A title that staff gave it is for them alone: "Redo, complained". */
export const nameForCustomer: typeof jobName = (job, lines) =>
  jobName(job.title_agreed ? job : { ...job, title: null }, lines)

/** People read at least three digits, wherever the number stands: "004". */
export const jobNumberText = (number: number | string | null | undefined): string =>
  number ? String(number).padStart(3, '0') : ''

interface StartingJob {
  undated: boolean
  allDay: boolean
  time: string
}

export const ALL_DAY = 'All day'

/** Records carry a time that nobody agreed where there is none, only to have a place in lists. */
export function startText({ undated, allDay, time }: StartingJob, format: (time: string) => string): string {
  if (undated) return 'Not scheduled yet'
  return allDay ? ALL_DAY : format(time)
}

export interface JobOfVehicles {
  status: Text
  vehicleIds: readonly string[]
  /** Its first vehicle was deleted after the job was finished. */
  firstIsGone: boolean
  /** As it is stored with the job: the name of its first vehicle. */
  vehicle: Text
  /** They name vehicles that were deleted. */
  lines: readonly { vehicle?: Text }[]
}

/** Each vehicle of a job, told apart from the others of its customer. */
export function vehiclesOfJob(job: JobOfVehicles, known: readonly KnownVehicle[]): string[] {
  const { status, vehicle: stored, vehicleIds, lines } = job
  const found = vehicleIds.flatMap((id) => known.find((vehicle) => vehicle.id === id) ?? [])
  const gone = new Set(lines.flatMap(({ vehicle }) => vehicle || []))
  const names = found.map(vehicleNamer(known))
  const [first = ''] = names
  const called = label(found[0])
  // On a finished job the stored name is the record of what was worked on, whatever the vehicle is called by now.
  if (stored && isFinished(status) && !gone.size && first && stored !== called) {
    if (job.firstIsGone) names.unshift(stored)
    // The plate belongs to the first one; those that were deleted stand behind it.
    else names[0] = stored.replace(/(?=, )|$/, () => first.slice(called.length))
  }
  if (!names.length && !gone.size) return stored ? [stored] : []
  return [...names, ...gone]
}

const NAMELESS = label(null)

/** In one text; empty where none of them has a name. */
export const vehiclesText = (names: readonly string[], between = ', ') =>
  names.some((name) => name !== NAMELESS) ? names.join(between) : ''

/** For the one line that a list has. */
export const vehiclesInShort = ([first = '', ...others]: readonly string[]) =>
  others.length ? `${first} +${others.length} more` : vehiclesText([first])
