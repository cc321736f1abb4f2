import { html, nothing, type TemplateResult } from 'lit-html'
import { formatListDate } from '../../../shared/business/formats.ts'
import { fmt } from '../../../shared/business/money.ts'
import type { JobRecord } from '../../../shared/business/records/job.ts'
import { type InvoiceState, label } from '../../../shared/rules/invoice-state.ts'
import { getPaymentStatus } from '../../../shared/rules/job-balance.ts'
import { invoiceStateOf } from '../../../shared/rules/job-invoice.ts'

const TONE: Record<InvoiceState, string> = {
  draft: 'badge-neutral',
  sent: 'badge-confirmed',
  past_due: 'badge-danger',
  paid: 'badge-ok',
  refunded: 'badge-warn',
}
const PAID_TONE = {
  Unpaid: 'badge-neutral',
  'Deposit Paid': 'badge-warn',
  'Paid in Full': 'badge-ok',
  Refunded: 'badge-warn',
}

/** The money that came in, and the invoices that asked for it. */
export function paymentsCard(job: JobRecord): TemplateResult {
  const status = getPaymentStatus(job)
  return html`<section class="card jp-card" aria-label="Payments">
    <h3 class="card-title">Payments <span class="badge ${PAID_TONE[status]}">${status}</span></h3>
    ${
      job.payments.length
        ? job.payments.map((payment) =>
            entry(
              payment.label,
              [formatListDate(payment.date), payment.method].filter(Boolean).join(' · '),
              fmt(payment.amount),
            ),
          )
        : html`<p class="jp-quiet">No payments recorded yet.</p>`
    }
    ${job.invoiceHistory.length ? html`<h4 class="jp-group">Invoices</h4>` : nothing}
    ${job.invoiceHistory.map((invoice) => {
      const state = invoiceStateOf(job, invoice)
      return entry(
        invoice.number || 'Invoice',
        [formatListDate(invoice.issueDate), invoice.dueDate && `due ${formatListDate(invoice.dueDate)}`]
          .filter(Boolean)
          .join(' · '),
        html`<span class="badge ${TONE[state]}">${label(state)}</span>`,
      )
    })}
  </section>`
}

function entry(name: string, about: string, end: TemplateResult): TemplateResult {
  return html`<div class="jp-row">
    <div class="row-main"><div class="row-title">${name}</div><div class="row-sub">${about}</div></div>
    ${end}
  </div>`
}
