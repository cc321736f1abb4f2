import './request-card.css'
import { html, nothing, type TemplateResult } from 'lit-html'
import { keyed } from 'lit-html/directives/keyed.js'
import { fmtTime, formatShortDate } from '../../shared/business/formats.ts'
import { jobPlace } from '../../shared/business/job-view.ts'
import { fmt } from '../../shared/business/money.ts'
import { catalogOfLines, packageNames } from '../../shared/business/package-names.ts'
import { canDo, mayDo } from '../../shared/business/person.ts'
import { currentPrefs } from '../../shared/business/preferences.ts'
import type { BookingRequest } from '../../shared/business/records/booking.ts'
import { customerOfRequest } from '../../shared/business/requests.ts'
import { isResting } from '../../shared/business/rest.ts'
import { changed } from '../../shared/business/store.ts'
import { deviceToday } from '../../shared/business/today.ts'
import { legacyName } from '../../shared/rules/catalog/catalog-names.ts'
import { taxToCome } from '../../shared/rules/money/tax.ts'
import { dayOfDate } from '../../shared/rules/time/days.ts'
import { badge } from '../../shared/ui/lists/badge.ts'
import { icon } from '../../shared/ui/page/icons.ts'
import { convert, dismiss, isUnderWay } from './actions.ts'
import { bookedLines, priceFarAbove } from './booked-lines.ts'
import { hasPassed } from './new-day.ts'

/** The requests whose details are unfolded, wherever they are listed. */
const unfolded = new Set<string>()

/** A customer's online request in one line, to be turned into a job or dropped. A tap on it unfolds the details. */
export function requestCard(request: BookingRequest): TemplateResult {
  const open = unfolded.has(request.id)
  const card = html`<article class="bk-card" data-booking-id=${request.id} aria-label="Request from ${request.fullName}">
    ${line(request, open)} ${buttons(request)} ${open ? details(request) : nothing}
  </article>`
  // The next request must not take over the button that the keyboard is on.
  return html`${keyed(request.id, card)}`
}

function line(request: BookingRequest, open: boolean): TemplateResult {
  const turn = () => {
    if (!unfolded.delete(request.id)) unfolded.add(request.id)
    changed()
  }
  return html`<button type="button" class="bk-line" data-of=${request.id} aria-expanded=${open} @click=${turn}>
    ${icon(open ? 'chevu' : 'chev', 'sm')}
    <strong class="cut">${request.fullName}</strong>
    <span class="cut muted small">${priceToday(request) === null ? nothing : badge('Low price', 'warn')} ${service(request)}</span>
    <span class="cut muted small">${hasPassed(request) ? badge('Day has passed', 'warn') : nothing} ${day(request)}</span>
    <span class="cut muted small">${isPaid(request) ? html`${fmt(request.deposit)}<span class="bk-word"> deposit</span>` : 'Not paid'}</span>
  </button>`
}

const service = (request: BookingRequest) => (request.package ? packageNames()(request) : legacyName(request.category))

const day = ({ serviceDate, serviceTime }: BookingRequest) =>
  [formatShortDate(serviceDate), fmtTime(serviceTime)].filter(Boolean).join(' · ')

const isPaid = (request: BookingRequest) => Boolean(request.squarePaymentId || request.giftRedemptionId)

/** Whoever converts the request takes its price over. */
const priceToday = (request: BookingRequest) => priceFarAbove(request, catalogOfLines(), dayOfDate(deviceToday()))

/** A returning customer keeps their record, and a conversion that broke off has made one. */
function mayConvert(request: BookingRequest): boolean {
  const isKnown = request.jobId || customerOfRequest(request)
  return mayDo(isKnown ? 'convertRequest' : 'convertRequestOfNewCustomer')
}

function buttons(request: BookingRequest): TemplateResult {
  const busy = isUnderWay(request)
  // Its first step was just taken, at the same place.
  const rests = Boolean(request.jobId) && isResting()
  return html`<div class="bk-buttons">
    ${
      mayConvert(request)
        ? html`<button
            type="button"
            class="btn booking-convert-btn"
            data-of=${request.id}
            aria-busy=${busy ? 'true' : nothing}
            aria-disabled=${rests ? 'true' : nothing}
            @click=${() => rests || convert(request)}
          >
            ${request.jobId ? 'Finish converting' : 'Convert to Job'}
          </button>`
        : nothing
    }
    ${
      request.jobId || (isPaid(request) && !canDo('payments', 'update'))
        ? nothing
        : html`<button
            type="button"
            class="btn btn-danger-text booking-dismiss-btn"
            data-of=${request.id}
            aria-disabled=${busy ? 'true' : nothing}
            @click=${() => dismiss(request)}
          >
            Dismiss
          </button>`
    }
  </div>`
}

function details(request: BookingRequest): TemplateResult {
  const price = priceToday(request)
  const addons = request.addons.flatMap(({ name }) => name || [])
  return html`<dl class="bk-details">
    ${fact('Phone', request.phone)} ${fact('Email', request.email)} ${fact('Service', service(request))}
    ${fact('Add-ons', addons.join(', '))} ${fact('Date', day(request))}
    ${request.locationType === 'shop' ? fact('Shop', jobPlace(request).name) : fact('Address', request.address)}
    ${fact('Vehicle', request.vehicle || request.vehicleType)} ${fact('Total', total(request))}
    ${fact('Discount code', request.discountCode)}
    ${fact('Service booked for', price !== null && fmt(request.subtotal))}
    ${fact('It costs today', price !== null && fmt(price))} ${fact('Deposit', deposit(request))}
    ${request.answers.map(({ q, a }) => fact(q, a))}
  </dl>`
}

const fact = (name: string, value: unknown) => (value ? html`<div><dt>${name}</dt><dd>${value}</dd></div>` : nothing)

function total(request: BookingRequest): TemplateResult {
  const lines = bookedLines(request, catalogOfLines())
  return html`${fmt(request.total)}${taxToCome(currentPrefs.tax, lines)}`
}

function deposit(request: BookingRequest): TemplateResult | string {
  if (!isPaid(request)) return 'Not paid'
  return html`${fmt(request.deposit)}${
    request.giftRedemptionId ? html` <small>(${fmt(request.giftAmount)} gift card)</small>` : nothing
  }`
}
