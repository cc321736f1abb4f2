/*
 * Turns a pay figure into the text of a cell, so that pay nobody has set never reads as zero.
 */
import { html } from 'lit-html'
import { fmtPay } from '../../../shared/business/money.ts'
import type { Figure } from '../../../shared/rules/pay/timesheet-card.ts'

const NOT_SET = html`<em>Not set</em>`

/** "$250.00 + not set" */
export function amountOf({ amount, notSet, na }: Figure): unknown {
  if (na) return '—'
  if (amount === null) return NOT_SET
  return notSet ? html`${fmtPay(amount)} <em>+ not set</em>` : fmtPay(amount)
}
