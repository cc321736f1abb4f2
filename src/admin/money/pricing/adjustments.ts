import { fmtText } from '../../../shared/business/money.ts'
import { screens } from '../../../shared/business/screens.ts'
import { findJob } from '../../../shared/business/store.ts'
import { openCode } from '../../../shared/money/code-sheet.ts'
import { moveSurplusToCredit, returnCredit } from '../../../shared/money/money-calls.ts'
import {
  applyCustomerDiscounts,
  removeDiscount,
  removeFee,
  setReferrer,
  setTax,
} from '../../../shared/money/price-calls.ts'
import { rowIds } from '../../../shared/money/write.ts'
import { messageOf } from '../../../shared/platform/rows.ts'
import { overpaid } from '../../../shared/rules/money/asked.ts'
import type { TotalRow } from '../../../shared/rules/money/job-totals.ts'
import { showToast } from '../../../shared/ui/layers/toast.ts'
import * as TovrenaEditSheet from '../../../shared/ui/sheet/edit-sheet.ts'
import { openFee, openTax } from './charge-sheets.ts'
import { openUseCredit } from './credit-sheets.ts'
import { openDiscount } from './discount-sheets.ts'
import { creditOf } from './store-credit.ts'

/** Everything that changes what a job costs: the sheets, and what takes no more than a press. */

export { openAddCredit } from './credit-sheets.ts'

export const openAdjustment = {
  tax: openTax,
  fee: openFee,
  discount: openDiscount,
  coupon: openCode,
  credit: openUseCredit,
  referral: chooseReferrer,
}

export type Adjustment = keyof typeof openAdjustment

/** Tells what was done, or why it was not. */
async function tell(jobId: string, work: () => Promise<string>): Promise<void> {
  try {
    showToast(await work(), 'success')
  } catch (error) {
    showToast(messageOf(error), 'error')
  }
  // For the card on the customer's profile, whatever became of the answer.
  const customerId = findJob(jobId)?.customerId
  if (customerId) creditOf.outdate(customerId)
}

async function chooseReferrer(jobId: string): Promise<void> {
  const customerId = await screens.pickCustomer?.()
  if (!customerId) return
  await tell(jobId, async () => {
    await setReferrer(jobId, customerId)
    return 'Referral saved'
  })
  creditOf.outdate(customerId)
}

export const applyAvailable = (jobId: string) =>
  tell(jobId, async () => {
    if (await applyCustomerDiscounts(jobId)) return 'Discount applied'
    throw new Error('No discount was added: the job was paid on meanwhile, or it has them already.')
  })

export async function removeLine(jobId: string, { kind, id, label }: TotalRow): Promise<void> {
  if (kind === 'tax') return removeTax(jobId)
  const [remove, thing] = kind === 'fee' ? [removeFee, 'Fee'] : [removeDiscount, 'Discount']
  let reason = ''
  TovrenaEditSheet.open({
    title: `Remove “${label}”?`,
    saveLabel: 'Remove',
    busyLabel: 'Removing…',
    initialFocus: '#jpr-reason',
    isDirty: () => false,
    body: TovrenaEditSheet.field({
      id: 'jpr-reason',
      label: kind === 'fee' ? 'Why are you removing this fee?' : 'Reason',
      optional: true,
      attrs: { maxlength: 200, autocomplete: 'off' },
      onInput: (typed) => {
        reason = typed
      },
    }),
    onSave: async () => {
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
    await setTax(jobId, null)
    return 'Tax removed'
  })
}

/** Until an answer came, a further press means the same move. */
let moves = rowIds()

export async function moveSurplus(jobId: string): Promise<void> {
  const sure = await TovrenaEditSheet.confirm({
    title: 'Keep what was paid above the total as this customer’s store credit?',
    message: 'Don’t also refund it to the card.',
    confirmLabel: 'Move to credit',
  })
  const job = findJob(jobId)
  if (!sure || !job) return
  await tell(jobId, async () => {
    const moved = await moveSurplusToCredit(jobId, { id: moves({ amount: overpaid(job), by: jobId }) })
    moves = rowIds()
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
    await returnCredit(jobId, paymentId)
    return 'Returned to store credit'
  })
}
