import './totals.css'
import { html, nothing, type TemplateResult } from 'lit-html'
import { ref } from 'lit-html/directives/ref.js'
import { formatMoney } from '../../rules/values/locale.ts'
import { debounce } from '../fields/debounce.ts'
import { announce } from '../layers/announce.ts'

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
  /** For forms: the total is said when it has changed. */
  tells?: boolean
}

const money = (amount: number) => html`<span class="money">${formatMoney(amount)}</span>`

/** What a job, an estimate or an invoice comes to. */
export function totalsBlock(
  rows: readonly TotalRow[],
  { fmt = money, action, tells }: TotalsOptions = {},
): TemplateResult {
  return html`<dl class="totals" ${tells ? tellTotal() : nothing}>
    ${rows.map(
      (row) => html`<div class=${classOf(row)}>
        <dt>${row.label} ${action?.(row) ?? nothing}</dt>
        <dd>${fmt(row.amount, row)}</dd>
      </div>`,
    )}
  </dl>`
}

const known = new WeakMap<Element, string>()
/** While somebody types, only the last one counts. */
const tellSoon = debounce(announce, 800)

const tellTotal = () =>
  ref((block) => {
    // The rows are drawn after this.
    if (block) queueMicrotask(() => follow(block))
  })

function follow(block: Element): void {
  const total = block.querySelector('.totals-total')?.textContent.replace(/\s+/g, ' ').trim() ?? ''
  const before = known.get(block)
  known.set(block, total)
  const isHidden = document.body.classList.contains('hide-money')
  if (before !== undefined && before !== total && !isHidden) tellSoon(total)
}

function classOf({ kind, amount }: TotalRow): string {
  if (kind !== 'due') return `totals-${kind}`
  return amount > 0 ? 'totals-due totals-owed' : 'totals-due totals-clear'
}
