import './request-card.css'
import { html, nothing, type TemplateResult } from 'lit-html'
import { fmtTime, formatShortDate } from '../../shared/business/formats.ts'
import { jobPlace } from '../../shared/business/job-view.ts'
import { fmt } from '../../shared/business/money.ts'
import type { BookingRequest } from '../../shared/business/records/booking.ts'
import { legacyName, packageLabel } from '../../shared/rules/catalog.ts'
import { convert, dismiss, isUnderWay } from './actions.ts'

/** A customer's online request, to be turned into a job or dropped. */
export function requestCard(request: BookingRequest): TemplateResult {
  const busy = isUnderWay(request)
  const time = fmtTime(request.serviceTime)
  return html`<article class="card bk-card" data-booking-id=${request.id} aria-label="Request from ${request.fullName}">
    <h3 class="card-title">${request.fullName}</h3>
    <dl class="bk-facts">
      ${request.phone ? fact('Phone', request.phone) : nothing}
      ${fact('Service', request.package ? packageLabel(request.package) : legacyName(request.category))}
      ${fact('Date', [formatShortDate(request.serviceDate), time].filter(Boolean).join(' · '))}
      ${request.locationType === 'shop' ? fact('Shop', jobPlace(request).name) : nothing}
      ${fact('Deposit', deposit(request))}
    </dl>
    ${request.answers.length ? answers(request) : nothing}
    <div class="bk-buttons">
      <button
        type="button"
        class="btn btn-primary booking-convert-btn"
        aria-busy=${busy ? 'true' : nothing}
        @click=${() => convert(request)}
      >
        ${request.jobId ? 'Finish converting' : 'Convert to Job'}
      </button>
      ${
        request.jobId
          ? nothing
          : html`<button
              type="button"
              class="btn btn-danger-text booking-dismiss-btn"
              aria-disabled=${busy ? 'true' : nothing}
              @click=${() => dismiss(request)}
            >
              Dismiss
            </button>`
      }
    </div>
  </article>`
}

const fact = (name: string, value: unknown) => html`<div><dt>${name}</dt><dd>${value}</dd></div>`

function deposit(request: BookingRequest): TemplateResult | string {
  if (!request.squarePaymentId && !request.giftRedemptionId) return 'Not paid'
  return html`${fmt(request.deposit)}${
    request.giftRedemptionId ? html` <small>(${fmt(request.giftAmount)} gift card)</small>` : nothing
  }`
}

const answers = ({ answers }: BookingRequest) => html`<details class="bk-answers">
  <summary>${answers.length === 1 ? '1 answer' : `${answers.length} answers`}</summary>
  <dl>${answers.map(({ q, a }) => fact(q, a))}</dl>
</details>`
