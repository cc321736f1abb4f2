import './totals.css'
import { html, nothing, type TemplateResult } from 'lit-html'
import { formatMoney } from '../../rules/values/locale.ts'

/** One line between the subtotal and what is due. The amount is signed: a discount is negative. */
export interface TotalRow {
  /** `total` and `due` stand out; other kinds look alike. */
  kind: string
  /** The record behind the line, such as a discount that can be removed. */
  id?: string
  label: string
  amount: number
}

export interface TotalsOptions {
  /** Amounts that not everybody may see are drawn by the caller's function. */
  fmt?: (amount: number, row: TotalRow) => unknown
  /** Stands behind the label, such as a button that removes the line. */
  action?: (row: TotalRow) => unknown
}

const money = (amount: number) => html`<span class="money">${formatMoney(amount)}</span>`

/** What a job, an estimate or an invoice comes to. */
export function totalsBlock(rows: readonly TotalRow[], { fmt = money, action }: TotalsOptions = {}): TemplateResult {
  return html`<dl class="totals">
    ${rows.map(
      (row) => html`<div class=${classOf(row)}>
        <dt>${row.label} ${action?.(row) ?? nothing}</dt>
        <dd>${fmt(row.amount, row)}</dd>
      </div>`,
    )}
  </dl>`
}

function classOf({ kind, amount }: TotalRow): string {
  if (kind !== 'due') return `totals-${kind}`
  return amount > 0 ? 'totals-due totals-owed' : 'totals-due totals-clear'
}
