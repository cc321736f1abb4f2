import { html, nothing, type TemplateResult } from 'lit-html'
import { formatListDate } from '../../../shared/business/formats.ts'
import { fmt } from '../../../shared/business/money.ts'
import type { JobRecord } from '../../../shared/business/records/job.ts'
import { type InvoiceState, label } from '../../../shared/rules/invoice-state.ts'
import { getPaymentStatus } from '../../../shared/rules/job-balance.ts'
import { invoiceStateOf } from '../../../shared/rules/job-invoice.ts'
import { badge, type Tone } from '../../../shared/ui/badge.ts'
import { card } from '../../../shared/ui/card.ts'
import { row, rows } from '../../../shared/ui/row.ts'

const TONE: Record<InvoiceState, Tone> = {
  draft: 'neutral',
  sent: 'info',
  past_due: 'danger',
  paid: 'ok',
  refunded: 'warn',
}
const PAID_TONE = { Unpaid: 'neutral', 'Deposit Paid': 'warn', 'Paid in Full': 'ok', Refunded: 'warn' } as const

/** The money that came in, and the invoices that asked for it. */
export function paymentsCard(job: JobRecord): TemplateResult {
  const status = getPaymentStatus(job)
  const payments = job.payments.map(({ label, date, method, amount }) =>
    row({ title: label, sub: [formatListDate(date), method].filter(Boolean).join(' · '), end: fmt(amount) }),
  )
  const invoices = job.invoiceHistory.map((invoice) => {
    const state = invoiceStateOf(job, invoice)
    const due = invoice.dueDate && `due ${formatListDate(invoice.dueDate)}`
    return row({
      title: invoice.number || 'Invoice',
      sub: [formatListDate(invoice.issueDate), due].filter(Boolean).join(' · '),
      end: badge(label(state), TONE[state]),
    })
  })
  return card(
    { title: 'Payments', level: 3, actions: badge(status, PAID_TONE[status]) },
    html`${payments.length ? rows(payments) : html`<p class="jp-quiet">No payments recorded yet.</p>`}
    ${invoices.length ? html`<h4 class="jp-group">Invoices</h4>${rows(invoices)}` : nothing}`,
  )
}
