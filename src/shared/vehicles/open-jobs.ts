import { formatShortDate } from '../business/formats.ts'
import type { JobRecord } from '../business/records/job.ts'
import { JOBS } from '../business/store.ts'
import { isFinished } from '../rules/jobs/job-status.ts'

const MOST_NAMED = 5

/** What the question before deleting a vehicle says: open jobs lose it, finished ones keep its name. */
export function deleteText(vehicleId: string): string {
  const jobs = JOBS.filter(({ status, vehicleIds }) => !isFinished(status) && vehicleIds.includes(vehicleId))
  const named = jobs
    .sort((a, b) => a.date.getTime() - b.date.getTime())
    .slice(0, MOST_NAMED)
    .map(nameOf)
  if (jobs.length > named.length) named.push(`${jobs.length - named.length} more`)
  const open = named.length ? `It is taken off these open jobs: ${named.join(', ')}. ` : ''
  return `${open}This can't be undone.`
}

/** Stays on one line. */
const nameOf = ({ jobNumber, undated, date }: JobRecord) =>
  `#${jobNumber} (${undated ? 'no date yet' : formatShortDate(date)})`.replaceAll(' ', '\u00a0')
