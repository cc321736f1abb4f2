/*
 * Shows what a job costs, what was paid and what is still owed, with the history of payments and
 * the buttons that go with them. `paymentsCard` works out the figures from the job and draws each
 * entry through `payment` and the actions through `buttons`. Dialogs are opened through `screens`,
 * and an action that depends on one is left out where that screen is not there. Permissions are
 * asked at each drawing: one to see the card at all, others for single actions.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { formatListDate } from '../../../shared/business/formats.ts'
import { fmt, fmtChange } from '../../../shared/business/money.ts'
import { canDo } from '../../../shared/business/person.ts'
import type { JobRecord } from '../../../shared/business/records/job.ts'
import type { PaymentEntry } from '../../../shared/business/records/payment.ts'
import { screens } from '../../../shared/business/screens.ts'
import { PAYMENT_TONES } from '../../../shared/money/payment-tones.ts'
import { receiptIconButton } from '../../../shared/money/receipt-button.ts'
import { invoiceStateOf } from '../../../shared/rules/invoices/job-invoice.ts'
import { balanceDue, getPaymentStatus, totalPaid } from '../../../shared/rules/money/job-balance.ts'
import { badge } from '../../../shared/ui/lists/badge.ts'
import { card } from '../../../shared/ui/lists/card.ts'
import { row, rows } from '../../../shared/ui/lists/row.ts'
import { stats } from '../../../shared/ui/lists/stat.ts'
import { busyClick } from '../../../shared/ui/page/busy.ts'
import { icon } from '../../../shared/ui/page/icons.ts'
import { mayResendReceipt } from '../job-menu.ts'
import { pastDueReminders } from './reminders.ts'

/** The money that came in. */
export function paymentsCard(job: JobRecord): TemplateResult | typeof nothing {
  if (!canDo('payments', 'view')) return nothing
  const status = getPaymentStatus(job)
  // A past due invoice takes the place of the payment status in the badge, so a job that is partly
  // paid and past due shows only "Past due".
  const isPastDue = invoiceStateOf(job) === 'past_due'
  // Anything above zero is toned as a warning, such as 40 still owed; zero or less is toned as
  // fine.
  const due = balanceDue(job)
  // A cancelled job shows the word in place of a balance and gets no remaining row, so that nobody
  // is asked for money on it. Its payments stay listed.
  const isCancelled = job.status === 'Cancelled'
  return card(
    {
      id: 'jd-payments',
      title: 'Payments',
      level: 3,
      actions: isPastDue ? badge('Past due', 'danger') : badge(status, PAYMENT_TONES[status]),
    },
    html`${stats([
      { label: 'Total', value: fmt(job.total) },
      { label: 'Paid', value: fmt(totalPaid(job)) },
      isCancelled
        ? { label: 'Balance', value: 'Cancelled' }
        : { label: 'Balance', value: fmt(due), tone: due > 0 ? 'warn' : 'ok' },
    ])}
    ${pastDueReminders(job)}
    <h4 class="jp-group">Payment history</h4>
    ${
      job.payments.length
        ? rows(
            [
              ...job.payments.map((entry) => payment(job.id, entry)),
              ...(isCancelled ? [] : [row({ title: 'Remaining Balance', end: fmt(due) })]),
            ],
            'Payment history',
          )
        : html`<p class="muted">No payments recorded yet.</p>`
    }
    ${buttons(job)}`,
  )
}

function payment(jobId: string, { id, label, date, method, amount }: PaymentEntry): TemplateResult {
  const { returnCredit } = screens
  // Both the method and the label have to say "Credit". A payment by another method, or one with
  // another label, gets no button for returning it.
  const isCredit = method === 'Credit' && label === 'Credit'
  // The screen comes first in this chain, so the press handler below can call `returnCredit`
  // without asking again.
  const mayReturn = returnCredit && isCredit && canDo('payments', 'update')
  return row({
    title: label,
    sub: [formatListDate(date), method].filter(Boolean).join(' · '),
    end: amount < 0 ? fmtChange(amount) : fmt(amount),
    actions: html`${mayReturn ? creditButton(() => returnCredit(jobId, id)) : nothing}
    ${receiptIconButton({ paymentId: id })}`,
    group: `${label} ${formatListDate(date)}`,
  })
}

const creditButton = (onPress: () => void) => html`<button
  type="button"
  class="btn btn-icon"
  aria-label="Return to store credit"
  title="Return to store credit"
  @click=${onPress}
>
  ${icon('back')}
</button>`

/**
 * Each entry is either a button or something falsy, and the filter leaves the buttons. Recording a
 * payment also needs the right to create one; viewing the invoice needs only its screen.
 */
function buttons(job: JobRecord): TemplateResult | typeof nothing {
  const { openCollectPayment, openInvoice, openReceipt } = screens
  const offered = [
    openCollectPayment && canDo('payments', 'create') && button('Record Payment', () => openCollectPayment(job.id)),
    openInvoice && button('View Invoice', () => openInvoice(job.id)),
    mayResendReceipt(job) && button('Resend Receipt', () => openReceipt?.(job.id)),
  ].filter(Boolean)
  // With nothing to offer, the wrapper is left out too, so no empty row takes up space.
  return offered.length ? html`<div class="buttons jp-buttons">${offered}</div>` : nothing
}

/** Where the dialog takes its time to load, a second press opens no second one. */
const button = (label: string, open: () => unknown) =>
  html`<button type="button" class="btn" @click=${busyClick(open)}>${label}</button>`
