import { statusLabel } from '../../shared/rules/job-status.ts'
import { fmtTime } from '../core/formats.ts'
import { jobTitle } from '../core/job-card.ts'
import { employeeColor, jobPeople } from '../core/job-view.ts'
import { employeeFullName, employeeInitials } from '../core/records/employee.ts'
import type { JobRecord } from '../core/records/job.ts'

/** A job where there is room for a few words only. */

export const firstName = (job: JobRecord) => job.customer.name.trim().split(/\s+/)[0] ?? ''

export function chipText(job: JobRecord): string {
  const [person] = jobPeople(job)
  return [person && employeeInitials(person), `#${job.jobNumber}`, firstName(job)].filter(Boolean).join(' ')
}

/** The edge of a chip is the colour of the person who does the job. */
export function chipEdge(job: JobRecord): string {
  const [person] = jobPeople(job)
  return person ? `--person: ${employeeColor(person)}` : ''
}

/** What the few words leave out. */
export function chipName(job: JobRecord): string {
  const people = jobPeople(job).map(employeeFullName).join(', ') || 'Unassigned'
  const time = job.allDay ? 'All day' : fmtTime(job.time)
  return [`#${job.jobNumber} ${job.customer.name}`, jobTitle(job), time, statusLabel(job.status), people].join(', ')
}
