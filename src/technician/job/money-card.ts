import { html, nothing, type TemplateResult } from 'lit-html'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { amountOwed, getPaymentStatus, isOnlyDeposit, totalPaid } from '../../shared/rules/money/job-balance.ts'
import { num } from '../../shared/rules/values/cents.ts'
import { card } from '../../shared/ui/lists/card.ts'
import { type TotalRow, totalsBlock } from '../../shared/ui/lists/totals.ts'
import { formatCurrency } from '../format.ts'
import { rights } from '../rights.ts'
import { screens } from '../screens.ts'
import { actionsOf } from './action-bar.ts'

/** In the colours of job statuses. */
const LOOK = { Unpaid: 'confirmed', Refunded: 'confirmed', 'Deposit Paid': 'inprogress', 'Paid in Full': 'completed' }

/** Everybody sees what the customer still owes; fees and tax are for those who may see prices. */
export function moneyCard(job: JobRecord): TemplateResult {
  const status = getPaymentStatus(job)
  const { priceOverride: override } = job
  const badge = html`<span class="badge badge-${LOOK[status]}" id="dj-payment-status-badge">${status}</span>`
  return card(
    { title: 'Financial Summary', actions: badge },
    html`${totalsBlock(moneyRows(job), { fmt: (amount) => html`<span class="money">${formatCurrency(amount)}</span>` })}
    ${override ? html`<p class="row-sub">${['Overridden', override.reason].filter(Boolean).join(' — ')}</p>` : nothing}
    ${buttons(job)}`,
  )
}

function buttons(job: JobRecord): TemplateResult | typeof nothing {
  const can = actionsOf(job)
  const { openSendInvoice, openRefund } = screens
  const sends = can.sendInvoice && openSendInvoice
  const refunds = can.refund && openRefund
  if (!sends && !refunds) return nothing
  return html`<div class="dj-pair">
    ${sends ? button('dj-send-invoice-btn', 'Send Invoice', () => sends(job.id)) : nothing}
    ${refunds ? button('dj-refund-btn', 'Refund', () => refunds(job.id)) : nothing}
  </div>`
}

const button = (id: string, label: string, open: () => void) =>
  html`<button type="button" class="btn" id=${id} @click=${open}>${label}</button>`

function moneyRows(job: JobRecord): TotalRow[] {
  const charges = rights().viewFinancials ? job.charges.filter(({ kind, amount }) => kind !== 'tax' || num(amount)) : []
  const ordered = [...charges].sort((a, b) => Number(a.kind === 'tax') - Number(b.kind === 'tax'))
  return [
    ...ordered.map(({ id, kind, name, value, amount }) => ({
      kind,
      id,
      label: kind === 'tax' ? `Tax ${num(value)}%` : name,
      amount: num(amount),
    })),
    { kind: 'total', label: 'Total', amount: job.total },
    { kind: 'paid', label: isOnlyDeposit(job) ? 'Deposit Paid' : 'Paid', amount: totalPaid(job) },
    { kind: 'due', label: 'Balance Due', amount: amountOwed(job) },
  ]
}
