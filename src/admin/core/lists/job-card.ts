import './job-card.css'
import { html, type TemplateResult } from 'lit-html'
import { fmtTime, formatListDate } from '../../../shared/business/formats.ts'
import {
  employeeFace,
  hasTime,
  jobLastDay,
  jobMinutes,
  jobPeople,
  jobPlace,
  jobTime,
  jobTitle,
} from '../../../shared/business/job-view.ts'
import { fmt } from '../../../shared/business/money.ts'
import type { JobRecord } from '../../../shared/business/records/job.ts'
import { screens } from '../../../shared/business/screens.ts'
import { addMinutesToTime } from '../../../shared/rules/catalog/job-duration.ts'
import { cityFromAddress } from '../../../shared/rules/customers/address-line.ts'
import * as TovrenaDropoff from '../../../shared/rules/jobs/dropoff.ts'
import { statusSlug } from '../../../shared/rules/jobs/job-status.ts'
import { cardAmount } from '../../../shared/rules/money/job-balance.ts'
import { avatars } from '../../../shared/ui/lists/avatar.ts'
import { statusButton } from './status-badge.ts'

export interface JobCardOptions {
  /** For lists whose jobs are of many days. */
  showDate?: boolean
  /** How amounts are written where other rules than the usual ones hide them. */
  money?: (amount: number) => TemplateResult
  /** For drawing many cards: see `minutesRule`. */
  minutesOf?: (job: JobRecord) => number | null
  /** For cards on a page that the job page would open below. */
  onOpen?: (job: JobRecord) => void
}

/** A job in a list. A tap opens the job; on the status badge it offers the statuses. */
export function jobCard(job: JobRecord, options: JobCardOptions = {}): TemplateResult {
  const slug = statusSlug(job.status)
  const { onOpen = ({ id }) => screens.openJob?.(id) } = options
  // Words alone: signs before them are many more things to lay out in a long list.
  const facts = [when(job, options), TovrenaDropoff.chip(job, fmtTime), place(job)]
  return html`<article class="jc badge-${slug}" data-job-id=${job.id} data-status=${slug}>
    <div class="jc-line">
      <button
        type="button"
        class="jc-title"
        aria-label="#${job.jobNumber} ${jobTitle(job)}, ${job.customer.name}"
        @click=${() => onOpen(job)}
      >
        <span class="jc-number">#${job.jobNumber}</span> ${jobTitle(job)}
      </button>
      <span class="status-display">${statusButton(job)}</span>
    </div>
    <div class="jc-line">
      <span class="jc-customer">${job.customer.name}</span>
      <span class="jc-amount">${amount(job, options.money ?? fmt)}</span>
    </div>
    <div class="jc-line jc-facts">
      <span>${facts.filter(Boolean).join(' · ')}</span>
      ${avatars(jobPeople(job).map(employeeFace))}
    </div>
  </article>`
}

function amount(job: JobRecord, money: (amount: number) => TemplateResult): TemplateResult | string {
  const { kind, amount } = cardAmount(job)
  if (kind === 'paid') return 'Paid'
  return kind === 'due' ? html`${money(amount)} due` : money(amount)
}

function when(job: JobRecord, { showDate, minutesOf = jobMinutes }: JobCardOptions): string {
  const minutes = minutesOf(job)
  const end = hasTime(job) ? addMinutesToTime(job.time, minutes) : null
  const lastDay = jobLastDay(job, minutes)
  const until = [lastDay && formatListDate(lastDay), end && fmtTime(end)].filter(Boolean).join(', ')
  const time = until ? `${jobTime(job)} – ${until}` : jobTime(job)
  return showDate && !job.undated ? `${formatListDate(job.date)} · ${time}` : time
}

function place(job: JobRecord): string {
  const { kind, name, address } = jobPlace(job)
  return kind === 'shop' ? (name ?? '') : cityFromAddress(address)
}
