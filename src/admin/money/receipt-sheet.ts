/*
 * Opens an edit sheet that lists a job's payments and mails the receipt of the chosen one to an
 * editable address. The sheet appears at once with a loading note while load() reads the choices,
 * preselects the first and redraws. The address, the list, the choice and the note are variables
 * of this one call: the body reads them afresh at each draw, and picking a row changes the choice
 * and redraws.
 */
import { html, type TemplateResult } from 'lit-html'
import { formatListDate } from '../../shared/business/formats.ts'
import { jobEmail } from '../../shared/business/job-view.ts'
import { changed, findJob } from '../../shared/business/store.ts'
import { mailError, mailField } from '../../shared/money/mail-field.ts'
import { jobOf } from '../../shared/money/money-calls.ts'
import { mailReceipt, readReceiptChoices } from '../../shared/money/receipts.ts'
import { rowIds } from '../../shared/money/write.ts'
import { dateOfDay, isDay } from '../../shared/rules/days.ts'
import { formatMoney } from '../../shared/rules/locale.ts'
import type { ReceiptChoice } from '../../shared/rules/receipt-choice.ts'
import * as TovrenaEditSheet from '../../shared/ui/edit-sheet.ts'
import { row, rows } from '../../shared/ui/row.ts'
import { showToast } from '../../shared/ui/toast.ts'

/** Mails the receipt of one payment of a job. */
export function openReceipt(jobId: string): void {
  const job = findJob(jobId)
  if (!job) return
  let email = jobEmail(job)
  let payments: ReceiptChoice[] | null = null
  let chosen: ReceiptChoice | undefined
  let note = 'Loading payments…'
  // Made once per sheet, so repeated presses ask the same source for an id, keyed by the chosen
  // payment.
  const ids = rowIds()

  const sheet = TovrenaEditSheet.open({
    title: 'Resend Receipt',
    saveLabel: 'Resend Receipt',
    busyLabel: 'Sending...',
    // An edited address or another pick doesn't count as unsaved work here.
    isDirty: () => false,
    body: () => html`
      <div class="fld">
        <h3 class="fld-label">Select Payment to Resend</h3>
        ${payments?.length ? rows(payments.map(choice), 'Select Payment to Resend') : html`<p role="status">${note}</p>`}
      </div>
      ${mailField({
        id: 'rc-email',
        label: 'Send To',
        aboutMoney: true,
        value: email,
        onInput: (value) => {
          email = value
        },
      })}
    `,
    validate: () => ({ 'rc-email': mailError(email, 'An email is required.') }),
    onSave: async () => {
      if (!chosen) return false
      await mailReceipt(jobOf(jobId), { id: ids({ by: chosen.id }), email, payment: chosen })
      changed()
      showToast(`Receipt sent to ${email.trim()}`, 'success')
    },
  })
  sheet.setSaveDisabled(true)
  void load()

  async function load(): Promise<void> {
    try {
      payments = await readReceiptChoices(jobId)
      chosen = payments[0]
      note = 'No payments found for this job.'
    } catch (error) {
      console.error('[Resend Receipt] Failed to load payments:', error)
      note = 'Could not load payments.'
    }
    // An empty list and a failed read both leave nothing chosen, so the button stays disabled and
    // the note tells which it was.
    sheet.setSaveDisabled(!chosen)
    sheet.redraw()
  }

  function choice(payment: ReceiptChoice): TemplateResult {
    const { method, amount, date, reference, asCredit } = payment
    // The sign goes before the formatted absolute amount: -25 gives a minus sign and then the
    // formatted 25. For store credit the amount is negated instead, so -40 is shown as 40.
    const paid = `${method} — ${amount < 0 ? '−' : ''}${formatMoney(Math.abs(amount))}`
    return row({
      title: asCredit ? `Moved to store credit — ${formatMoney(-amount)}` : paid,
      sub: [formatListDate(dateOf(date)), reference].filter(Boolean).join(' · '),
      current: payment === chosen,
      onPick: () => {
        chosen = payment
        sheet.redraw()
      },
    })
  }
}

/**
 * A bare date given to the Date constructor counts as midnight UTC, which is still the day before
 * in zones west of it. Calendar days therefore go through dateOfDay first.
 */
const dateOf = (text: string) => (isDay(text) && dateOfDay(text)) || new Date(text)
