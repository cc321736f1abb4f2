import { html, nothing, type TemplateResult } from 'lit-html'
import { fmt, fmtSale } from '../../../shared/business/money.ts'
import type { JobLine, JobRecord } from '../../../shared/business/records/job.ts'
import { findCustomer } from '../../../shared/business/store.ts'
import { num, round2 } from '../../../shared/rules/cents.ts'
import { lineLabel } from '../../../shared/rules/discount.ts'
import { type JobMoneySummary, lineItems } from '../../../shared/rules/job.ts'
import { groupByVehicle, saleRegular } from '../../../shared/rules/job-items.ts'

/** What is done and what it costs. */
export function linesCard(job: JobRecord): TemplateResult {
  const money = lineItems(job)
  return html`<section class="card jp-card" aria-label="Line items">
    <h3 class="card-title">Line items</h3>
    ${job.items.length ? groups(job) : money.rows.map((row) => line(row.name, fmt(row.total)))}
    ${totals(job, money)}
  </section>`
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

function line(
  name: string,
  amount: TemplateResult,
  detail: TemplateResult | typeof nothing = nothing,
  kind = '',
): TemplateResult {
  return html`<div class="jp-line ${kind}"><span class="row-main">${name}${detail}</span>${amount}</div>`
}

function totals(job: JobRecord, money: JobMoneySummary): TemplateResult {
  const { override } = money
  const adjusted = ['Price adjusted', override?.reason].filter(Boolean).join(' — ')
  return html`<div class="jp-totals">
    ${line('Subtotal', fmt(money.subtotal))}
    ${money.discounts.map((discount) => {
      const who = discount.createdBy.includes('@') ? discount.createdBy.split('@')[0] : ''
      return line(lineLabel(discount, who), html`<span>−${fmt(discount.amount)}</span>`)
    })}
    ${job.charges.map((charge) => line(charge.name, fmt(charge.amount)))}
    ${override ? line(adjusted, html`<s>${fmt(override.original)}</s>`) : nothing}
    ${line('Total', fmt(money.total), nothing, 'jp-total')}
    ${line('Paid', fmt(money.paid))}
    ${line('Amount due', fmt(money.due), nothing, money.due > 0 ? 'jp-owed' : 'jp-clear')}
  </div>`
}
