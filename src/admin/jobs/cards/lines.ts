import { html, nothing, type TemplateResult } from 'lit-html'
import { fmt, fmtSale } from '../../../shared/business/money.ts'
import type { JobLine, JobRecord } from '../../../shared/business/records/job.ts'
import { findCustomer } from '../../../shared/business/store.ts'
import { num, round2 } from '../../../shared/rules/cents.ts'
import { lineLabel } from '../../../shared/rules/discount.ts'
import { type JobMoneySummary, lineItems } from '../../../shared/rules/job.ts'
import { groupByVehicle, saleRegular } from '../../../shared/rules/job-items.ts'
import { card } from '../../../shared/ui/card.ts'
import { type TotalRow, totalsBlock } from '../../../shared/ui/totals.ts'

/** What is done and what it costs. */
export function linesCard(job: JobRecord): TemplateResult {
  const money = lineItems(job)
  return card(
    { title: 'Line items', level: 3 },
    html`${job.items.length ? groups(job) : money.rows.map((row) => line(row.name, fmt(row.total)))} ${totals(job, money)}`,
  )
}

function groups(job: JobRecord): TemplateResult[] {
  const known = findCustomer(job.customerId)?.vehicles ?? []
  const found = groupByVehicle(job.items, [...job.vehicleRows, ...known])
  return found.map(
    ({ vehicle, items }) => html`
      ${found.length > 1 ? html`<h4 class="jp-group">${vehicle?.label ?? 'No vehicle'}</h4>` : nothing}
      ${items.map((item) => line(item.name, fmt(round2(item.qty * num(item.unit_price))), unitPrice(item)))}
    `,
  )
}

/** Said only where the line's total does not tell it. */
function unitPrice(item: JobLine): TemplateResult | typeof nothing {
  const regular = saleRegular(item)
  if (item.qty === 1 && regular === null) return nothing
  return html`<span class="row-sub">
    ${item.qty === 1 ? nothing : html`${item.qty} × `}
    ${regular === null ? fmt(item.unit_price) : fmtSale(regular, item.unit_price)}
  </span>`
}

const line = (name: string, amount: TemplateResult, detail: TemplateResult | typeof nothing = nothing) =>
  html`<div class="jp-line"><span class="row-main">${name}${detail}</span>${amount}</div>`

function totals(job: JobRecord, money: JobMoneySummary): TemplateResult {
  const { override } = money
  const adjusted = ['Price adjusted', override?.reason].filter(Boolean).join(' — ')
  return totalsBlock(
    [
      { kind: 'subtotal', label: 'Subtotal', amount: money.subtotal },
      ...money.discounts.map((discount) => {
        const who = discount.createdBy.includes('@') ? discount.createdBy.split('@')[0] : ''
        return { kind: 'discount', label: lineLabel(discount, who), amount: -discount.amount }
      }),
      ...job.charges.map(({ name, amount }) => ({ kind: 'fee', label: name, amount })),
      ...(override ? [{ kind: 'adjusted', label: adjusted, amount: override.original }] : []),
      { kind: 'total', label: 'Total', amount: money.total },
      { kind: 'paid', label: 'Paid', amount: money.paid },
      { kind: 'due', label: 'Amount due', amount: money.due },
    ],
    { fmt: amountOf },
  )
}

/** An adjusted price stands struck through beside the total that holds. */
function amountOf(amount: number, { kind }: TotalRow): TemplateResult {
  if (kind === 'adjusted') return html`<s>${fmt(amount)}</s>`
  return amount < 0 ? html`−${fmt(-amount)}` : fmt(amount)
}
