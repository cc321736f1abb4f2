import { html, nothing, type TemplateResult } from 'lit-html'
import { formatListDate } from '../../../shared/business/formats.ts'
import { fmt } from '../../../shared/business/money.ts'
import { canDo } from '../../../shared/business/person.ts'
import type { InvoiceEntry } from '../../../shared/business/records/invoice.ts'
import type { JobRecord } from '../../../shared/business/records/job.ts'
import type { PaymentEntry } from '../../../shared/business/records/payment.ts'
import { screens } from '../../../shared/business/screens.ts'
import { type InvoiceState, label } from '../../../shared/rules/invoice-state.ts'
import { balanceDue, getPaymentStatus, totalPaid } from '../../../shared/rules/job-balance.ts'
import { invoiceStateOf } from '../../../shared/rules/job-invoice.ts'
import { badge, type Tone } from '../../../shared/ui/badge.ts'
import { card } from '../../../shared/ui/card.ts'
import { row, rows } from '../../../shared/ui/row.ts'
import { stats } from '../../../shared/ui/stat.ts'
import { PAYMENT_TONES } from '../../core/payment-tones.ts'
import { mayResendReceipt } from '../job-menu.ts'
import { pastDueReminders } from './reminders.ts'

const TONE: Record<InvoiceState, Tone> = {
  draft: 'neutral',
  sent: 'info',
  past_due: 'danger',
  paid: 'ok',
  refunded: 'warn',
}

/** The money that came in, and the invoices that asked for it. */
export function paymentsCard(job: JobRecord): TemplateResult | typeof nothing {
  if (!canDo('payments', 'view')) return nothing
  const status = getPaymentStatus(job)
  const isPastDue = invoiceStateOf(job) === 'past_due'
  const due = balanceDue(job)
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
      { label: 'Balance', value: fmt(due), tone: due > 0 ? 'warn' : 'ok' },
    ])}
    ${pastDueReminders(job)}
    <h4 class="jp-group">Payment history</h4>
    ${
      job.payments.length
        ? rows([...job.payments.map(payment), row({ title: 'Remaining Balance', end: fmt(due) })], 'Payment history')
        : html`<p class="jp-quiet">No payments recorded yet.</p>`
    }
    ${
      job.invoiceHistory.length
        ? html`<h4 class="jp-group">Invoices</h4>${rows(
            job.invoiceHistory.map((entry) => invoice(job, entry)),
            'Invoices',
          )}`
        : nothing
    }
    ${buttons(job)}`,
  )
}

function payment({ label, date, method, amount }: PaymentEntry): TemplateResult {
  return row({
    title: label,
    sub: [formatListDate(date), method].filter(Boolean).join(' · '),
    end: fmt(amount),
  })
}

function invoice(job: JobRecord, entry: InvoiceEntry): TemplateResult {
  const state = invoiceStateOf(job, entry)
  const due = entry.dueDate && `due ${formatListDate(entry.dueDate)}`
  return row({
    title: entry.number || 'Invoice',
    sub: [formatListDate(entry.issueDate), due].filter(Boolean).join(' · '),
    end: badge(label(state), TONE[state]),
  })
}

function buttons(job: JobRecord): TemplateResult | typeof nothing {
  const { openCollectPayment, openInvoice, openReceipt } = screens
  const offered = [
    openCollectPayment && canDo('payments', 'create') && button('Record Payment', () => openCollectPayment(job.id)),
    openInvoice && button('View Invoice', () => openInvoice(job.id)),
    mayResendReceipt(job) && button('Resend Receipt', () => openReceipt?.(job.id)),
  ].filter(Boolean)
  return offered.length ? html`<div class="jp-buttons">${offered}</div>` : nothing
}

const button = (label: string, onPress: () => void) =>
  html`<button type="button" class="btn" @click=${onPress}>${label}</button>`
