import { html, type TemplateResult } from 'lit-html'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { num, round2 } from '../../shared/rules/cents.ts'
import { balanceDue, getPaymentStatus } from '../../shared/rules/job-balance.ts'
import { card } from '../../shared/ui/card.ts'
import { type TotalRow, totalsBlock } from '../../shared/ui/totals.ts'
import { formatCurrency } from '../format.ts'
import { rights } from '../rights.ts'

/** In the colours of job statuses. */
const LOOK = { Unpaid: 'confirmed', Refunded: 'confirmed', 'Deposit Paid': 'inprogress', 'Paid in Full': 'completed' }

/** Everybody sees what the customer still owes; fees and tax are for those who may see prices. */
export function moneyCard(job: JobRecord): TemplateResult {
  const status = getPaymentStatus(job)
  return card(
    { title: 'Financial Summary', actions: html`<span class="badge badge-${LOOK[status]}">${status}</span>` },
    totalsBlock(moneyRows(job), { fmt: (amount) => html`<span class="num">${formatCurrency(amount)}</span>` }),
  )
}

export function moneyRows(job: JobRecord): TotalRow[] {
  const charges = rights().viewFinancials ? job.charges.filter(({ kind, amount }) => kind !== 'tax' || num(amount)) : []
  const ordered = [...charges].sort((a, b) => Number(a.kind === 'tax') - Number(b.kind === 'tax'))
  const deposits = job.payments.filter(({ label }) => label === 'Deposit')
  return [
    ...ordered.map(({ id, kind, name, value, amount }) => ({
      kind,
      id,
      label: kind === 'tax' ? `Tax ${num(value)}%` : name,
      amount: num(amount),
    })),
    { kind: 'total', label: 'Total', amount: job.total },
    { kind: 'paid', label: 'Deposit Paid', amount: round2(deposits.reduce((sum, { amount }) => sum + amount, 0)) },
    { kind: 'due', label: 'Balance Due', amount: balanceDue(job) },
  ]
}
