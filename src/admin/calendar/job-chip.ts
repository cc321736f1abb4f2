import { html, type TemplateResult } from 'lit-html'
import { formatListDate } from '../../shared/business/formats.ts'
import { employeeColor, jobPeople, jobTime, jobTitle } from '../../shared/business/job-view.ts'
import { employeeFullName, employeeInitials } from '../../shared/business/records/employee.ts'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { screens } from '../../shared/business/screens.ts'
import { statusLabel, statusSlug } from '../../shared/rules/jobs/job-status.ts'
import { joined } from '../../shared/rules/values/text.ts'

export const firstName = (job: JobRecord) => job.customer.name.trim().split(/\s+/)[0] ?? ''

export interface ChipOptions {
  className?: string
  /** The style that puts it in its place. */
  place?: string
  /** For entries whose place does not tell it. */
  time?: string
}

/** A job where there is room for a few words: filled with its status, edged with the colour of who does it. */
export function jobChip(job: JobRecord, options: ChipOptions & { note?: string } = {}): TemplateResult {
  const { className = '', place = '', time, note } = options
  const slug = statusSlug(job.status)
  const [person] = jobPeople(job)
  const name = fullName(job)
  const initials = person ? `${employeeInitials(person)} ` : ''
  return html`<button
    type="button"
    class="cal-chip cal-job badge-${slug} ${job.undated ? 'is-undated' : ''} ${className}"
    data-job-id=${job.id}
    data-status=${slug}
    style="${place}; --person: ${person ? employeeColor(person) : 'var(--field-line)'}"
    aria-label=${name}
    title=${name}
    @click=${() => screens.openJob?.(job.id)}
  >
    <span>${time ? `${time} ` : html`${initials}<span class="cal-number">#${job.jobNumber} </span>`}${firstName(job)}</span>
    <small>${note} ${jobTitle(job)}</small>
  </button>`
}

/** What the few words leave out. */
function fullName(job: JobRecord): string {
  const people = jobPeople(job).map(employeeFullName).join(', ') || 'Unassigned'
  const day = !job.undated && formatListDate(job.date)
  return joined(
    [`#${job.jobNumber} ${job.customer.name}`, jobTitle(job), day, jobTime(job), statusLabel(job.status), people],
    ', ',
  )
}
