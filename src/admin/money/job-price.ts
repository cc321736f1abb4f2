/*
 * Draws a job's price as a table, with the notice and buttons that change it. `totalRows` gives
 * the rows, `amountOf` formats their amounts, and `removeButton` adds a cross where the person may
 * take a line off. Presses load the `adjustments` module and hand it the job's id; the menu's
 * eGift card entry goes to Collect Payment instead. Parts that the person's rights or the job rule
 * out are drawn as `nothing`.
 */
import './job-price.css'
import { html, nothing, type TemplateResult } from 'lit-html'
import { fmt, fmtChange } from '../../shared/business/money.ts'
import { canDo, isManagerRole } from '../../shared/business/person.ts'
import { currentPrefs } from '../../shared/business/preferences.ts'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { screens } from '../../shared/business/screens.ts'
import { surplus } from '../../shared/rules/job-balance.ts'
import { type TotalRow, totalRows } from '../../shared/rules/job-totals.ts'
import { whileBusy } from '../../shared/ui/busy.ts'
import { icon } from '../../shared/ui/icons.ts'
import type { MenuItem } from '../../shared/ui/menu.ts'
import { menuButton } from '../../shared/ui/menu-button.ts'
import { noticeBar } from '../../shared/ui/notice.ts'
import { onDemand } from '../../shared/ui/on-demand.ts'
import { totalsBlock } from '../../shared/ui/totals.ts'
import type { Adjustment } from './adjustments.ts'
import { missingDiscounts } from './customer-discounts.ts'

/** A job's price from its subtotal to what is due, and everything that changes it. */

export const adjustments = onDemand(() => import('./adjustments.ts'))

export const drawJobPrice = (job: JobRecord) => html`<div class="jpr">
  ${discountNotice(job)}
  ${totalsBlock(shownRows(job), {
    fmt: (amount, row) => amountOf(job, amount, row.kind),
    action: (row) => removeButton(job, row as TotalRow),
  })}
  ${surplusButton(job)} ${adjustButton(job)}
</div>`

/** People who may not see payments are not told what is paid and due: to them everything would look unpaid. */
function shownRows(job: JobRecord): TotalRow[] {
  const { show_zero, enabled } = currentPrefs.tax
  // The person's rights play no part in working out the rows. Paid and due are only left out
  // afterwards, so the total is the same for everybody.
  const rows = totalRows(job, { forStaff: true, showZeroTax: show_zero, taxEnabled: enabled })
  return canDo('payments', 'view') ? rows : rows.filter(({ kind }) => !['paid', 'due'].includes(kind))
}

/** What the job comes to; the rows between are added or taken off. */
const SUMS = ['subtotal', 'total', 'paid', 'due']

/**
 * Sums are shown as plain amounts, the other rows as changes. When the price was overridden, the
 * adjustment also shows the total from before: with an `originalTotal` of 120 and an amount of
 * -20, a struck-through 120 and then the change of -20. The hidden words tell screen readers what
 * the struck figure is.
 */
function amountOf({ priceOverride }: JobRecord, amount: number, kind: string): TemplateResult {
  if (SUMS.includes(kind)) return fmt(amount)
  if (kind !== 'adjustment' || !priceOverride) return fmtChange(amount)
  return html`<span class="sr-only">Total before </span><s>${fmt(priceOverride.originalTotal)}</s> ${fmtChange(amount)}`
}

function removeButton(job: JobRecord, row: TotalRow): TemplateResult | typeof nothing {
  // A row without an `id` gets no button, whatever the person may do.
  if (!row.id || !mayRemove(job, row)) return nothing
  const remove = async () => (await adjustments())?.removeLine(job.id, row)
  return html`<button type="button" class="btn btn-icon" aria-label="Remove ${row.label}" @click=${remove}>
    ${icon('x', 'sm')}
  </button>`
}

/**
 * Discounts need a manager, the other kinds only the right to update jobs. A discount must also be
 * found among the job's own, so a row whose `id` matches none of them can't be removed.
 */
function mayRemove({ discounts }: JobRecord, { kind, id }: TotalRow): boolean {
  if (kind !== 'discount') return canDo('jobs', 'update')
  // What was refunded can't be charged again.
  return isManagerRole() && discounts.some((line) => line.id === id && line.kind !== 'refund')
}

function discountNotice(job: JobRecord): TemplateResult | typeof nothing {
  const missing = missingDiscounts(job)
  if (!missing.length) return nothing
  // `currentTarget` is read before anything is awaited, because the browser clears it once the
  // event has been handled.
  const apply = (event: Event) =>
    whileBusy(event.currentTarget as HTMLElement, async () => (await adjustments())?.applyAvailable(job.id))
  return noticeBar({
    icon: 'discount',
    text: html`<b>Customer has a discount available</b> · ${missing.join(', ')}`,
    action: { label: 'Apply', onPress: apply },
  })
}

/**
 * The amount is only for the label. `moveSurplus` gets the job's id and not the number drawn here.
 * A job without a customer has nobody to hold the credit, so it gets no button.
 */
function surplusButton(job: JobRecord): TemplateResult | typeof nothing {
  const amount = surplus(job)
  if (!amount || !job.customerId || !canDo('payments', 'update')) return nothing
  const move = (event: Event) =>
    whileBusy(event.currentTarget as HTMLElement, async () => (await adjustments())?.moveSurplus(job.id))
  return html`<button type="button" class="btn btn-block" @click=${move}>
    ${icon('receipt')}<span>Move ${fmt(amount)} overpayment to credit</span>
  </button>`
}

function adjustButton(job: JobRecord): TemplateResult | typeof nothing {
  const items = menuItems(job)
  // A menu without entries would open on nothing, so its button is left out too.
  if (!items.length) return nothing
  return menuButton({ className: 'btn-block', content: html`${icon('plus')}Apply adjustment`, items })
}

/**
 * Each entry has its own conditions. Somebody who may only create payments gets, on a job without
 * a customer, the coupon and, if `openCollectPayment` is there, the eGift card. Credit and
 * referral need a customer.
 */
function menuItems({ id, customerId }: JobRecord): MenuItem[] {
  const mayPrice = canDo('jobs', 'update')
  const mayCollect = canDo('payments', 'create')
  const { openCollectPayment, pickCustomer } = screens
  // Makes the handler for one entry; the module is asked for when the entry is picked, not when
  // the menu is drawn.
  const open = (key: Adjustment) => async () => (await adjustments())?.openAdjustment[key](id)
  const items: (MenuItem | false | null | undefined | '')[] = [
    mayPrice && { label: 'Tax rate', icon: 'tag', onPick: open('tax') },
    mayPrice && { label: 'Fee', icon: 'plus', onPick: open('fee') },
    isManagerRole() && { label: 'Discount', icon: 'discount', onPick: open('discount') },
    (mayCollect || isManagerRole()) && { label: 'Coupon', icon: 'tag', onPick: open('coupon') },
    mayCollect &&
      openCollectPayment && { label: 'eGift card', icon: 'gift', onPick: () => openCollectPayment(id, 'Gift card') },
    mayCollect && customerId && { label: 'Credit', icon: 'receipt', onPick: open('credit') },
    mayPrice &&
      customerId &&
      pickCustomer &&
      currentPrefs.referral.enabled && { label: 'Referral', icon: 'users', onPick: open('referral') },
  ]
  // A condition that fails leaves its own value in the list: false, null, undefined or an empty
  // string. `typeof null` is 'object' as well, hence the second test.
  return items.filter((item) => typeof item === 'object' && item !== null)
}
