/*
 * Opens a sheet that sends the customer an invoice for the whole amount still owed on a job. The
 * texts are edited in one `texts` object, while the amount is worked out from the store whenever
 * it is asked for. `redraw` keeps the sheet, the save button's label and whether it can be pressed
 * in step with both.
 */
import { html, nothing } from 'lit-html'
import { refreshJob } from '../../../shared/business/jobs.ts'
import { findJob, onChange } from '../../../shared/business/store.ts'
import { checkSame } from '../../../shared/money/collecting.ts'
import { InvoiceForm } from '../../../shared/money/invoice-form.ts'
import { invoiceTextFields, usualTexts } from '../../../shared/money/invoice-texts.ts'
import { amountOwed } from '../../../shared/rules/money/job-balance.ts'
import { formatMoney } from '../../../shared/rules/values/locale.ts'
import { noticeBar } from '../../../shared/ui/layers/notice.ts'
import { showToast } from '../../../shared/ui/layers/toast.ts'
import { row } from '../../../shared/ui/lists/row.ts'
import * as TovrenaEditSheet from '../../../shared/ui/sheet/edit-sheet.ts'

/** Asks the customer for all that is still due on a job. */
export function openSendInvoice(jobId: string): void {
  if (!findJob(jobId)) return
  const texts = usualTexts(jobId)
  // A function and not a number: if 30 of 100 is paid while the sheet is open, the next call gives
  // 70.
  const amount = () => amountOwed(findJob(jobId) ?? {})
  const form = new InvoiceForm({
    jobId,
    invoice: () => ({ ...texts, amount: amount() }),
    // `redraw` is declared further down, so the arrow puts off reading it until the form calls.
    redraw: () => redraw(),
    check: () => checkSame(jobId, () => String(amount())),
  })

  const sheet = TovrenaEditSheet.open({
    title: 'Send Invoice',
    saveLabel: form.submitLabel,
    busyLabel: 'Sending…',
    body: () => {
      const job = findJob(jobId)
      const about = job && [`#${job.jobNumber}`, job.customer.name, job.name].filter(Boolean).join(' — ')
      return html`
        ${row({
          label: 'Job',
          title: about ?? 'This job is not on this page any more.',
          end: html`<span class="row-label">Amount Due</span><strong>${formatMoney(amount())}</strong>`,
        })}
        ${amount() > 0 ? nothing : noticeBar({ text: 'Nothing is due on this job.' })}
        ${form.draw()}
        ${invoiceTextFields(texts, () => redraw())}
      `
    },
    validate: form.validate,
    onSave: async () => {
      const message = await form.submit()
      // Without a message there is no success to tell: the sheet is marked clean and the save
      // answers `false`.
      if (message) return showToast(message, 'success')
      sheet.markClean()
      return false
    },
    onClose: () => stopFollowing(),
  })
  const redraw = () => {
    sheet.redraw()
    sheet.setSaveLabel(form.submitLabel)
    sheet.setSaveDisabled(amount() <= 0)
  }
  // The customer may pay while this is open.
  const stopFollowing = onChange(redraw)
  // Run once by hand, because `open` was not told whether saving is possible. With nothing due,
  // the button would otherwise stay as it is until the next change.
  redraw()
  // Somebody else may have collected meanwhile.
  refreshJob(jobId)
}
