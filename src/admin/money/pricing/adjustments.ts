/*
 * Starts the changes to a job's price and to the store credit tied to it. Changes with no sheet of
 * their own go through tell, which runs the work, shows the text it returns or the error it
 * throws, and then marks the customer's credit as outdated. Removing a fee or discount opens a
 * sheet that asks for a reason, while tax, surplus and returned payments ask for a plain
 * confirmation first. The larger forms are gathered in a map, so that callers can open them by
 * name.
 */
import { fmtText } from '../../../shared/business/money.ts'
import { screens } from '../../../shared/business/screens.ts'
import { findJob } from '../../../shared/business/store.ts'
import { openCode } from '../../../shared/money/code-sheet.ts'
import { moveSurplusToCredit, returnCredit } from '../../../shared/money/money-calls.ts'
import { openMoneySheet } from '../../../shared/money/money-sheet.ts'
import {
  applyCustomerDiscounts,
  removeDiscount,
  removeFee,
  setReferrer,
  setTax,
} from '../../../shared/money/price-calls.ts'
import { moveMoney } from '../../../shared/money/write.ts'
import { failureText } from '../../../shared/platform/rows.ts'
import type { TotalRow } from '../../../shared/rules/money/job-totals.ts'
import { newId } from '../../../shared/rules/values/new-id.ts'
import { showToast } from '../../../shared/ui/layers/toast.ts'
import * as TovrenaEditSheet from '../../../shared/ui/sheet/edit-sheet.ts'
import { openFee, openTax } from './charge-sheets.ts'
import { creditOf } from './credit-of.ts'
import { openUseCredit } from './credit-sheets.ts'
import { openDiscount } from './discount-sheets.ts'

/** Everything that changes what a job costs: the sheets, and what takes no more than a press. */

export { openAddCredit } from './credit-sheets.ts'

/**
 * chooseReferrer can be used here ahead of its definition because function declarations are
 * hoisted.
 */
export const openAdjustment = {
  tax: openTax,
  fee: openFee,
  discount: openDiscount,
  coupon: openCode,
  credit: openUseCredit,
  referral: chooseReferrer,
}

/**
 * Follows the keys of the map, so a new entry there is accepted as a name without a change here.
 */
export type Adjustment = keyof typeof openAdjustment

/** Does what takes no dialog, until it is known how it ended, and tells that. */
async function tell(jobId: string, work: () => Promise<string>): Promise<void> {
  try {
    // The work's own result is the success message, so work that achieved nothing has to throw to
    // avoid being reported as done.
    showToast(await moveMoney(jobId, work, { title: '', setError: showToast }), 'success')
  } catch (error) {
    showToast(failureText('', error), 'error')
  }
  // For the card on the customer's profile, whatever became of the answer.
  const customerId = findJob(jobId)?.customerId
  // The job is looked up after the work and not before. Without a customer there is no credit to
  // mark.
  if (customerId) creditOf.outdate(customerId)
}

async function chooseReferrer(jobId: string): Promise<void> {
  const customerId = await screens.pickCustomer?.()
  // Covers both a picker that was left without a choice and one that isn't installed.
  if (!customerId) return
  await tell(jobId, async () => {
    await setReferrer(jobId, customerId)
    return 'Referral saved'
  })
  // The referrer is somebody other than the job's own customer, whom tell has dealt with, and
  // their credit may have changed as well.
  creditOf.outdate(customerId)
}

export function applyAvailable(jobId: string): Promise<void> {
  // Made outside the work, so that running it again would send the same id and not a new one.
  const id = newId()
  // Looks the job up in the store on every call, so the second count sees discounts that arrived
  // during the work. Going from 2 to 3 counts as applied; 2 and still 2 throws, and the message
  // below is shown as an error.
  const count = () => findJob(jobId)?.discounts.length ?? 0
  const before = count()
  return tell(jobId, async () => {
    await applyCustomerDiscounts(jobId, { id })
    if (count() > before) return 'Discount applied'
    throw new Error('No discount was added: the job was paid on meanwhile, or it has them already.')
  })
}

export async function removeLine(jobId: string, { kind, id, label }: TotalRow): Promise<void> {
  // Tax is a single setting without a reason to ask for, so it takes a confirmation and returns
  // before the sheet. Any kind other than tax and fee is treated as a discount from here on.
  if (kind === 'tax') return removeTax(jobId)
  const [remove, thing] = kind === 'fee' ? [removeFee, 'Fee'] : [removeDiscount, 'Discount']
  let reason = ''
  openMoneySheet(jobId, {
    title: `Remove “${label}”?`,
    saveLabel: 'Remove',
    busyLabel: 'Removing…',
    initialFocus: '#jpr-reason',
    // A typed reason doesn't count as unsaved work, so closing the sheet loses nothing that
    // matters.
    isDirty: () => false,
    body: TovrenaEditSheet.field({
      id: 'jpr-reason',
      label: kind === 'fee' ? 'Why are you removing this fee?' : 'Reason',
      optional: true,
      attrs: { maxlength: 200, autocomplete: 'off' },
      // Kept in the closure and not drawn again; saving reads the latest text and trims it.
      onInput: (typed) => {
        reason = typed
      },
    }),
    onSave: async () => {
      // A fee or discount row has to carry its id, which tax rows may lack. The toast waits for
      // the removal, so a failure never shows it.
      await remove(jobId, id!, reason.trim())
      showToast(`${thing} removed`, 'success')
    },
  })
}

async function removeTax(jobId: string): Promise<void> {
  const sure = await TovrenaEditSheet.confirm({
    title: 'Remove tax from this job?',
    confirmLabel: 'Remove tax',
    danger: true,
  })
  if (!sure) return
  await tell(jobId, async () => {
    // null takes the tax off the job, as opposed to setting some rate.
    await setTax(jobId, null)
    return 'Tax removed'
  })
}

export async function moveSurplus(jobId: string): Promise<void> {
  const sure = await TovrenaEditSheet.confirm({
    title: 'Keep what was paid above the total as this customer’s store credit?',
    message: 'Don’t also refund it to the card.',
    confirmLabel: 'Move to credit',
  })
  if (!sure) return
  // One id per confirmed move, made before the work begins.
  const id = newId()
  await tell(jobId, async () => {
    const moved = await moveSurplusToCredit(jobId, { id })
    // The surplus may have gone while the question was open. Throwing makes tell show this as an
    // error, where a return would announce a move of nothing.
    if (!moved) throw new Error('Nothing is overpaid on this job any more.')
    return `${fmtText(moved)} moved to store credit`
  })
}

export async function returnToCredit(jobId: string, paymentId: string): Promise<void> {
  const sure = await TovrenaEditSheet.confirm({
    title: 'Return this payment to the customer’s store credit?',
    message: 'The job then asks for this amount again.',
    confirmLabel: 'Return it',
  })
  if (!sure) return
  await tell(jobId, async () => {
    // Needs no new id, as the payment being returned already identifies the request.
    await returnCredit(jobId, paymentId)
    return 'Returned to store credit'
  })
}
