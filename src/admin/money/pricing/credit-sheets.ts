/*
 * Opens the two sheets that move store credit: one spends a customer's credit on a job, the other
 * gives a customer more. Both keep the typed amount in cents, refuse anything that is not above
 * zero, and divide by 100 just before the call. After a successful change they call
 * `creditOf.outdate`, so that the kept balance and entries are not shown as they were. Spending
 * opens its sheet at once and reads the balance afterwards, which is why its content has several
 * states.
 */
import { html, type TemplateResult } from 'lit-html'
import { fmtText } from '../../../shared/business/money.ts'
import { findJob } from '../../../shared/business/store.ts'
import { addCredit, creditBalance, useCredit } from '../../../shared/money/money-calls.ts'
import { openMoneySheet } from '../../../shared/money/money-sheet.ts'
import { messageOf } from '../../../shared/platform/rows.ts'
import { balanceDue } from '../../../shared/rules/money/job-balance.ts'
import { toCents } from '../../../shared/rules/values/cents.ts'
import { formatMoney } from '../../../shared/rules/values/locale.ts'
import { newId } from '../../../shared/rules/values/new-id.ts'
import { moneyField, type Typed } from '../../../shared/ui/fields/amount-fields.ts'
import { showToast } from '../../../shared/ui/layers/toast.ts'
import { placeholderRows } from '../../../shared/ui/lists/placeholder.ts'
import * as TovrenaEditSheet from '../../../shared/ui/sheet/edit-sheet.ts'
import { creditOf } from './credit-of.ts'

const amountProblem = (cents: Typed) => (cents !== null && cents > 0 ? '' : 'Enter an amount.')

/** Pays on a job from its customer's store credit. */
export async function openUseCredit(jobId: string): Promise<void> {
  // Credit belongs to a customer, so a job without one opens no sheet.
  const customerId = findJob(jobId)?.customerId
  if (!customerId) return
  // Made once per opening, so pressing save again after a failure sends the same id and not a
  // second one.
  const id = newId()
  // Null means the balance is not read yet, which `content` tells apart from a balance of 0.
  let balance: number | null = null
  let failure = ''
  let cents: Typed = null
  const sheet = openMoneySheet(jobId, {
    title: 'Use store credit',
    saveLabel: 'Use credit',
    busyLabel: 'Using credit…',
    isDirty: () => false,
    body: () => content(),
    validate: () => ({ 'jpr-credit': amountProblem(cents) }),
    onSave: async () => {
      // 2550 cents go out as 25.5.
      const amount = Number(cents) / 100
      const used = await useCredit(jobId, { id, amount })
      sheet.redraw()
      // A result of 0 counts as a failure. The amount still due decides the wording: if something
      // is due the credit must have run out, otherwise there was nothing to pay.
      if (!used) throw new Error(due() ? 'This customer has no credit left.' : 'Nothing is due on this job.')
      creditOf.outdate(customerId)
      showToast(`${formatMoney(used)} of credit used`, 'success')
    },
  })
  // Saving stays off until a balance above zero is known. If reading it fails, the line that turns
  // it on is skipped and it remains off.
  sheet.setSaveDisabled(true)
  try {
    balance = await creditBalance(customerId)
    // Suggests as much as can be used: with 40 of credit and 25.50 due the field starts at 2550
    // cents, with 10 of credit at 1000.
    cents = toCents(Math.min(balance, due()))
    sheet.setSaveDisabled(balance <= 0)
  } catch (error) {
    failure = messageOf(error)
  }
  sheet.redraw()

  // Looks the job up on every call, so the amount follows the store while the sheet is open.
  function due(): number {
    const job = findJob(jobId)
    return job ? balanceDue(job) : 0
  }

  function content(): TemplateResult {
    // The failure has to be tested first: the balance is still null then, and the loading rows
    // would stay for good.
    if (failure) return html`<p>The customer’s credit could not be read: ${failure}</p>`
    if (balance === null) return placeholderRows('Loading store credit…')
    if (balance <= 0) return html`<p>This customer has no credit. Add it from their profile.</p>`
    return html`
      <p>Available <b>${formatMoney(balance)}</b></p>
      ${moneyField({
        id: 'jpr-credit',
        label: 'Amount to use',
        cents,
        help: `Amount due on this job: ${formatMoney(due())}`,
        onInput: (typed) => {
          cents = typed
        },
      })}
    `
  }
}

/** Gives a customer credit for later jobs. */
export function openAddCredit(customerId: string): void {
  // Shared by every attempt to save from this sheet, as in `openUseCredit`.
  const id = newId()
  const form = { cents: null as Typed, reason: '' }
  openMoneySheet(customerId, {
    title: 'Add store credit',
    saveLabel: 'Add credit',
    busyLabel: 'Adding…',
    initialFocus: '#jpr-credit',
    body: html`
      ${moneyField({
        id: 'jpr-credit',
        label: 'Amount',
        cents: form.cents,
        placeholder: '25.00',
        onInput: (cents) => {
          form.cents = cents
        },
      })}
      ${TovrenaEditSheet.field({
        id: 'jpr-reason',
        label: 'Reason',
        attrs: { maxlength: 200, placeholder: 'Cancellation 11/20, courtesy for a scratch…', autocomplete: 'off' },
        onInput: (reason) => {
          form.reason = reason
        },
      })}
    `,
    // The reason is measured without outer spaces, so " ok " counts as two characters and is
    // refused.
    validate: () => ({
      'jpr-credit': amountProblem(form.cents),
      'jpr-reason': form.reason.trim().length < 3 ? 'Say why (a few words).' : '',
    }),
    onSave: async () => {
      const amount = Number(form.cents) / 100
      await addCredit(customerId, { id, amount, reason: form.reason })
      creditOf.outdate(customerId)
      showToast(`${fmtText(amount)} credit added`, 'success')
    },
  })
}
