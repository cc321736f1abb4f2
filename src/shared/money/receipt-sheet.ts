/*
 * Opens a sheet that mails the receipt of a payment, either one handed in or one picked from a
 * list. The list is read after the sheet is open. `email`, `payments`, `chosen` and `note` are
 * shared by the closures: `load` and the rows change them and redraw, and saving mails whatever is
 * chosen by then.
 */
import { html, type TemplateResult } from 'lit-html'
import { formatListDate } from '../business/formats.ts'
import { jobEmail } from '../business/job-view.ts'
import { changed, findJob } from '../business/store.ts'
import type { ReceiptChoice } from '../rules/money/receipt-choice.ts'
import { dateOfDay, isDay } from '../rules/time/days.ts'
import { formatMoney } from '../rules/values/locale.ts'
import { showToast } from '../ui/layers/toast.ts'
import { row, rows } from '../ui/lists/row.ts'
import * as TovrenaEditSheet from '../ui/sheet/edit-sheet.ts'
import { mailError, mailField } from './mail-field.ts'
import { jobOf } from './money-calls.ts'
import { mailReceipt, readReceiptChoices } from './receipts.ts'

/** Mails the receipt of one payment of a job: of the given one, which was just taken, or of one that the person chooses. */
export function openReceipt(jobId: string, taken?: ReceiptChoice): void {
  const job = findJob(jobId)
  if (!job) return
  let email = jobEmail(job)
  let payments = taken ? [taken] : null
  let chosen = taken
  let note = 'Loading payments…'
  const [title, about] = taken ? ['Send Receipt', 'Payment'] : ['Resend Receipt', 'Select Payment to Resend']

  const sheet = TovrenaEditSheet.open({
    title,
    saveLabel: title,
    busyLabel: 'Sending...',
    isDirty: () => false,
    body: () => html`
      <div class="fld">
        <h3 class="fld-label">${about}</h3>
        ${payments?.length ? rows(payments.map(choice), about) : html`<p role="status">${note}</p>`}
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
      // The job is looked up again at this point, because it may have changed while the sheet was
      // open.
      await mailReceipt(jobOf(jobId), email, chosen)
      changed()
      showToast(`Receipt sent to ${email.trim()}`, 'success')
    },
  })
  if (taken) return
  // There is nothing to send until `load` has settled. It allows saving only if it found a
  // payment.
  sheet.setSaveDisabled(true)
  void load()

  async function load(): Promise<void> {
    try {
      payments = await readReceiptChoices(jobId)
      // The first payment is preselected. An empty list leaves this undefined, so saving stays
      // blocked and the note shows in place of rows.
      chosen = payments[0]
      note = 'No payments found for this job.'
    } catch (error) {
      console.error('[Resend Receipt] Failed to load payments:', error)
      note = 'Could not load payments.'
    }
    sheet.setSaveDisabled(!chosen)
    sheet.redraw()
  }

  function choice(payment: ReceiptChoice): TemplateResult {
    const { method, amount, date, reference, asCredit, tip } = payment
    // The sign is set by hand before the absolute amount: -25 gives a minus and then the money for
    // 25. A tip of 0 adds nothing.
    const paid = `${method} — ${amount < 0 ? '−' : ''}${formatMoney(Math.abs(amount))}${tip ? ` and ${formatMoney(tip)} tip` : ''}`
    return row({
      title: asCredit ? `Moved to store credit — ${formatMoney(-amount)}` : paid,
      sub: [formatListDate(dateOf(date)), reference].filter(Boolean).join(' · '),
      ...(!taken && {
        current: payment === chosen,
        // The current row is found by identity, so `chosen` has to be an object out of `payments`,
        // not a copy.
        onPick: () => {
          chosen = payment
          sheet.redraw()
        },
      }),
    })
  }
}

/**
 * `new Date` reads a bare ISO day as midnight UTC, which is still the day before in zones west of
 * it. Days therefore go through `dateOfDay`, and only other texts are parsed directly.
 */
const dateOf = (text: string) => (isDay(text) && dateOfDay(text)) || new Date(text)
