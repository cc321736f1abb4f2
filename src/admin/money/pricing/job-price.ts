/*
 * Draws the price block of a job: a notice about discounts it lacks, the rows of totals, and the
 * buttons that change them. `drawJobPrice` hides rows by permission and status, while
 * `collectedPrice` shows them unfiltered for collecting a payment; both pass their own way of
 * writing amounts to `price`. Which buttons appear depends on the person's rights and the job's
 * state. The actions behind them mostly live in `adjustments.ts`, which is fetched on the first
 * press.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { staffTotals } from '../../../shared/business/job-view.ts'
import { fmt, fmtChange } from '../../../shared/business/money.ts'
import { canDo, isOwnerOrManager } from '../../../shared/business/person.ts'
import { currentPrefs } from '../../../shared/business/preferences.ts'
import type { JobRecord } from '../../../shared/business/records/job.ts'
import { screens } from '../../../shared/business/screens.ts'
import { surplus } from '../../../shared/rules/money/job-balance.ts'
import type { TotalRow } from '../../../shared/rules/money/job-totals.ts'
import { formatMoney } from '../../../shared/rules/values/locale.ts'
import type { MenuItem } from '../../../shared/ui/layers/menu.ts'
import { menuButton } from '../../../shared/ui/layers/menu-button.ts'
import { noticeBar } from '../../../shared/ui/layers/notice.ts'
import { onDemand } from '../../../shared/ui/layers/on-demand.ts'
import { totalsBlock } from '../../../shared/ui/lists/totals.ts'
import { busyClick } from '../../../shared/ui/page/busy.ts'
import { icon } from '../../../shared/ui/page/icons.ts'
import type { Adjustment } from './adjustments.ts'
import { missingDiscounts } from './customer-discounts.ts'

/** A job's price from its subtotal to what is due, and everything that changes it. */

export const adjustments = onDemand(() => import('./adjustments.ts'))

/** People who may not see payments are not told what is paid and due, and on a cancelled job nothing is. */
export function drawJobPrice(job: JobRecord): TemplateResult {
  // Hiding works by row kind. With the right to see payments, a cancelled job still shows what was
  // paid and loses only the due row.
  const seesPayments = canDo('payments', 'view')
  const isCancelled = job.status === 'Cancelled'
  const rows = staffTotals(job).filter(
    ({ kind }) => (seesPayments || !['paid', 'due'].includes(kind)) && !(isCancelled && kind === 'due'),
  )
  return html`<div class="stack-3">${discountNotice(job)} ${price(job, rows, (amount, kind) => amountOf(job, amount, kind))}</div>`
}

/**
 * Sums that stand for themselves, written without the sign of a change. `collectedPrice` writes
 * these with `formatMoney` and leaves the other rows to `amountOf`.
 */
const SUMS = ['total', 'paid', 'due']

/** In Collect Payment: whoever collects has to know how much, also where amounts are hidden. */
export const collectedPrice = (job: JobRecord) => html`<div class="stack-3">
  ${price(job, staffTotals(job), (amount, kind) => (SUMS.includes(kind) ? formatMoney(amount) : amountOf(job, amount, kind)))}
</div>`

/**
 * The `fmt` parameter hides the imported `fmt` inside this template, so amounts here are written
 * the way the caller chose.
 */
const price = (job: JobRecord, rows: TotalRow[], fmt: (amount: number, kind: string) => unknown) => html`
  ${totalsBlock(rows, {
    fmt: (amount, { kind }) => fmt(amount, kind),
    action: (row) => removeButton(job, row as TotalRow),
  })}
  ${surplusButton(job)} ${adjustButton(job)}
`

/** The rows between the subtotal and the total are added or taken off. */
function amountOf({ priceOverride }: JobRecord, amount: number, kind: string): TemplateResult {
  // Subtotal and sums must be sorted out first, because whatever passes this line is written as a
  // change.
  if (kind === 'subtotal' || SUMS.includes(kind)) return fmt(amount)
  if (kind !== 'adjustment' || !priceOverride) return fmtChange(amount)
  // An overridden price shows what it replaced: with an original total of 200 and a change of -20,
  // the 200 is struck through and the -20 follows. Screen readers get "Total before" in place of
  // the strike.
  return html`<span class="sr-only">Total before </span><s>${fmt(priceOverride.originalTotal)}</s> ${fmtChange(amount)}`
}

function removeButton(job: JobRecord, row: TotalRow): TemplateResult | typeof nothing {
  // A row without an id has no stored line that could be removed.
  if (!row.id || !mayRemove(job, row)) return nothing
  const remove = async () => (await adjustments())?.removeLine(job.id, row)
  return html`<button type="button" class="btn btn-icon" aria-label="Remove ${row.label}" @click=${remove}>
    ${icon('x', 'sm')}
  </button>`
}

/**
 * A discount takes an owner or manager and must be found among the job's own discounts. Other rows
 * need only the right to update jobs.
 */
function mayRemove({ discounts }: JobRecord, { kind, id }: TotalRow): boolean {
  if (kind !== 'discount') return canDo('jobs', 'update')
  // What was refunded can't be charged again.
  return isOwnerOrManager() && discounts.some((line) => line.id === id && line.kind !== 'refund')
}

function discountNotice(job: JobRecord): TemplateResult | typeof nothing {
  // The list is also empty while the customer's automatic discounts are not known yet, so the
  // notice may appear only on a later draw.
  const missing = missingDiscounts(job)
  if (!missing.length) return nothing
  const apply = busyClick(async () => (await adjustments())?.applyAvailable(job.id))
  return noticeBar({
    icon: 'discount',
    text: html`<b>Customer has a discount available</b> · ${missing.join(', ')}`,
    action: { label: 'Apply', onPress: apply },
  })
}

function surplusButton(job: JobRecord): TemplateResult | typeof nothing {
  const amount = surplus(job)
  // The overpayment becomes credit of a customer, so a job without one gets no button even if too
  // much was paid.
  if (!amount || !job.customerId || !canDo('payments', 'update')) return nothing
  const move = busyClick(async () => (await adjustments())?.moveSurplus(job.id))
  return html`<button type="button" class="btn btn-block" @click=${move}>
    ${icon('receipt')}<span>Move ${fmt(amount)} overpayment to credit</span>
  </button>`
}

function adjustButton(job: JobRecord): TemplateResult | typeof nothing {
  const items = menuItems(job)
  // Someone without a single permitted adjustment gets no button rather than an empty menu.
  if (!items.length) return nothing
  return menuButton({ className: 'btn-block', content: html`${icon('plus')}Apply adjustment`, items })
}

/**
 * Each entry has its own condition. Credit and referral also need a customer on the job, and a
 * coupon is open both to those who collect payments and to owners and managers.
 */
function menuItems({ id, customerId }: JobRecord): MenuItem[] {
  const mayPrice = canDo('jobs', 'update')
  const mayCollect = canDo('payments', 'create')
  // Either screen may be absent, and its entry is then left out. Held in constants, they stay
  // narrowed to a function inside the later callbacks.
  const { openCollectPayment, pickCustomer } = screens
  // Returns the handler for one adjustment; the module is loaded when the entry is picked, not
  // when the menu is drawn.
  const open = (key: Adjustment) => async () => (await adjustments())?.openAdjustment[key](id)
  const items: (MenuItem | false | null | undefined | '')[] = [
    mayPrice && { label: 'Tax rate', icon: 'tag', onPick: open('tax') },
    mayPrice && { label: 'Fee', icon: 'plus', onPick: open('fee') },
    isOwnerOrManager() && { label: 'Discount', icon: 'discount', onPick: open('discount') },
    (mayCollect || isOwnerOrManager()) && { label: 'Coupon', icon: 'tag', onPick: open('coupon') },
    mayCollect &&
      openCollectPayment && { label: 'eGift card', icon: 'gift', onPick: () => openCollectPayment(id, 'Gift card') },
    mayCollect && customerId && { label: 'Credit', icon: 'receipt', onPick: open('credit') },
    mayPrice &&
      customerId &&
      pickCustomer &&
      currentPrefs.referral.enabled && { label: 'Referral', icon: 'users', onPick: open('referral') },
  ]
  // Conditions that failed leave false, undefined, null or an empty string in the list. Null needs
  // its own test because `typeof null` is 'object'.
  return items.filter((item) => typeof item === 'object' && item !== null)
}
