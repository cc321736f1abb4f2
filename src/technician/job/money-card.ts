/*
 * Draws the financial summary of a job: payment status, totals, a note on an overridden price, and
 * buttons for invoice and refund. The rights of the person decide which rows of the totals are
 * left, and actionsOf together with the installed screens decides which buttons appear.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { PAYMENT_TONES } from '../../shared/money/payment-tones.ts'
import { getPaymentStatus, isOnlyDeposit } from '../../shared/rules/money/job-balance.ts'
import { totalRows } from '../../shared/rules/money/job-totals.ts'
import { badge } from '../../shared/ui/lists/badge.ts'
import { card } from '../../shared/ui/lists/card.ts'
import { type TotalRow, totalsBlock } from '../../shared/ui/lists/totals.ts'
import { formatCurrency } from '../format.ts'
import { rights } from '../rights.ts'
import { screens } from '../screens.ts'
import { actionsOf } from './action-bar.ts'

export function moneyCard(job: JobRecord): TemplateResult {
  const status = getPaymentStatus(job)
  // The note reads “Overridden — ” and the reason, or just “Overridden” when the reason is empty.
  const { priceOverride: override } = job
  return card(
    {
      title: 'Financial Summary',
      actions: html`<span id="dj-payment-status-badge">${badge(status, PAYMENT_TONES[status])}</span>`,
    },
    html`${totalsBlock(moneyRows(job), { fmt: (amount) => html`<span class="money">${formatCurrency(amount)}</span>` })}
    ${override ? html`<p class="row-sub">${['Overridden', override.reason].filter(Boolean).join(' — ')}</p>` : nothing}
    ${buttons(job)}`,
  )
}

function buttons(job: JobRecord): TemplateResult | typeof nothing {
  const can = actionsOf(job)
  const { openSendInvoice, openRefund } = screens
  // Holds the opener itself when the action is allowed and its screen is installed, and something
  // falsy otherwise, so it serves both as the test and as the function to call.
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

/**
 * The kinds of row that stay for people without the right to see financials.
 */
const SUMS = ['total', 'paid', 'due']

/** Everybody sees what the customer still owes; how the price came about is for those who may see prices. */
function moneyRows(job: JobRecord): TotalRow[] {
  // Replaces the labels of these two kinds; other rows keep the label they came with.
  const labels: Record<string, string> = { paid: isOnlyDeposit(job) ? 'Deposit Paid' : 'Paid', due: 'Balance Due' }
  return totalRows(job)
    .filter(({ kind }) => rights().viewFinancials || SUMS.includes(kind))
    .map((row) => ({ ...row, label: labels[row.kind] ?? row.label }))
}
