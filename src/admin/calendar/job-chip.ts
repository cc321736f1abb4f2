import { html, type TemplateResult } from 'lit-html'
import { employeeColor, jobPeople, jobTime, jobTitle } from '../../shared/business/job-view.ts'
import { employeeFullName, employeeInitials } from '../../shared/business/records/employee.ts'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { screens } from '../../shared/business/screens.ts'
import { statusLabel, statusSlug } from '../../shared/rules/job-status.ts'

export const firstName = (job: JobRecord) => job.customer.name.trim().split(/\s+/)[0] ?? ''

/** A job where there is room for a few words: filled with its status, edged with the colour of who does it. */
export function jobChip(job: JobRecord, className = '', place = '', note = ''): TemplateResult {
  const slug = statusSlug(job.status)
  const [person] = jobPeople(job)
  const name = fullName(job)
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
    <span>${person ? `${employeeInitials(person)} ` : ''}<span class="cal-number">#${job.jobNumber} </span>${firstName(job)}</span>
    <small>${note} ${jobTitle(job)}</small>
  </button>`
}

/** What the few words leave out. */
function fullName(job: JobRecord): string {
  const people = jobPeople(job).map(employeeFullName).join(', ') || 'Unassigned'
  return [`#${job.jobNumber} ${job.customer.name}`, jobTitle(job), jobTime(job), statusLabel(job.status), people].join(
    ', ',
  )
}
