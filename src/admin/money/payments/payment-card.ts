/*
 * Draws one job of the payments list as a card: its badges, customer and vehicle, what it costs,
 * what is paid and what is left, and, when open, buttons for what can be done. The card keeps no
 * state. The caller says whether it is open, and a press on the title only reports the job's id
 * through `onToggle`. The buttons lead to the openers in `screens`.
 */
import '../../core/lists/job-card.css'
import { html, nothing, type TemplateResult } from 'lit-html'
import { formatListDate } from '../../../shared/business/formats.ts'
import { jobTitle, jobVehiclesInShort } from '../../../shared/business/job-view.ts'
import { fmt } from '../../../shared/business/money.ts'
import { canDo, mayDo } from '../../../shared/business/person.ts'
import { screens } from '../../../shared/business/screens.ts'
import { PAYMENT_TONES } from '../../../shared/money/payment-tones.ts'
import { balanceDue, totalPaid } from '../../../shared/rules/money/job-balance.ts'
import { badge } from '../../../shared/ui/lists/badge.ts'
import { busyClick } from '../../../shared/ui/page/busy.ts'
import { icon } from '../../../shared/ui/page/icons.ts'
import type { PaymentRow } from './payment-rows.ts'

interface CardOptions {
  isOpen: boolean
  onToggle: (jobId: string) => void
}

/** A job's money in the payments list. A tap shows what can be done with it. */
export function paymentCard(row: PaymentRow, { isOpen, onToggle }: CardOptions): TemplateResult {
  const { job, status, pastDue, last, hasPayments, methods } = row
  const due = balanceDue(job)
  const { name } = job.customer
  const vehicle = jobVehiclesInShort(job)
  // Without methods the second part is an empty string, which is filtered out before joining, so
  // "No payments yet" stands without a dot after it.
  const facts = [hasPayments ? `Last paid ${formatListDate(last)}` : 'No payments yet', methods.join(', ')]
  // The dot between customer and vehicle is drawn only when both are there. `bdi` keeps a name
  // written from right to left from reordering what follows it. A cancelled job shows a word in
  // place of its balance, whatever `due` comes to.
  return html`<article class="jc badge-${PAYMENT_TONES[status]}" data-job-id=${job.id}>
    <div class="jc-line">
      <button
        type="button"
        class="jc-title"
        aria-label="#${job.jobNumber} ${jobTitle(job)}, ${name}"
        aria-expanded=${isOpen}
        @click=${() => onToggle(job.id)}
      >
        <span class="jc-number">#${job.jobNumber}</span> ${jobTitle(job)}
      </button>
      <span class="pay-badges">
        ${pastDue ? badge('Past due', 'danger') : nothing} ${badge(status, PAYMENT_TONES[status])}
      </span>
    </div>
    <div class="jc-line">
      <span class="jc-customer"><bdi>${name}</bdi>${name && vehicle && ' · '}${vehicle}</span>
    </div>
    <dl class="figures pay-money">
      ${amount('Total', job.total)} ${amount('Paid', totalPaid(job))} ${job.status === 'Cancelled' ? CANCELLED : amount('Balance', due, due > 0)}
    </dl>
    <div class="jc-line jc-facts">
      <span>${facts.filter(Boolean).join(' · ')}</span>
      ${icon(isOpen ? 'chevu' : 'chev', 'sm')}
    </div>
    ${isOpen ? actions(job.id) : nothing}
  </article>`
}

/**
 * Only a balance above 0 is marked as due; 12 is, 0 is not. `nothing` leaves the class attribute
 * out altogether.
 */
const amount = (label: string, value: number, isDue = false) =>
  html`<div class=${isDue ? 'is-due' : nothing}><dt>${label}</dt><dd>${fmt(value)}</dd></div>`

/** Nobody is asked for what is left of its price. */
const CANCELLED = html`<div><dt>Balance</dt><dd>Cancelled</dd></div>`

function actions(id: string): TemplateResult {
  const { openInvoice, openCollectPayment, openSendInvoice, openRefund } = screens
  const mayUpdate = canDo('payments', 'update')
  // `open` is falsy when the person lacks the right or when no opener is installed, so one test
  // hides the button for both. The arrow returns what the opener returns, which lets `busyClick`
  // have its promise.
  const button = (label: string, open: ((id: string) => void) | false | undefined, className = '') =>
    open
      ? html`<button type="button" class="btn ${className}" @click=${busyClick(() => open(id))}>${label}</button>`
      : nothing
  return html`<div class="pay-actions">
    ${button('View Invoice', openInvoice)} ${button('Record Payment', canDo('payments', 'create') && openCollectPayment)}
    ${button('Send Invoice', mayDo('sendInvoice') && openSendInvoice)} ${button('Refund', mayUpdate && openRefund, 'btn-danger-text')}
  </div>`
}
