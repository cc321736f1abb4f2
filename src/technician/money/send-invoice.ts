/*
 * Opens a sheet that mails an invoice for the amount owed. The job is held from opening to
 * closing, and amount and address are looked up at each use, so a change in the store shows at the
 * next redraw. That redraw also decides whether the invoice can be sent.
 */
import { html, nothing } from 'lit-html'
import { jobEmail } from '../../shared/business/job-view.ts'
import { findJob, onChange } from '../../shared/business/store.ts'
import { checkSame } from '../../shared/money/collecting.ts'
import { invoiceTextFields, usualTexts } from '../../shared/money/invoice-texts.ts'
import { jobOf } from '../../shared/money/money-calls.ts'
import { invoiceSender } from '../../shared/money/payable-invoice.ts'
import { amountOwed } from '../../shared/rules/money/job-balance.ts'
import { noticeBar } from '../../shared/ui/layers/notice.ts'
import { showToast } from '../../shared/ui/layers/toast.ts'
import { row, rows } from '../../shared/ui/lists/row.ts'
import * as TovrenaEditSheet from '../../shared/ui/sheet/edit-sheet.ts'
import { formatCurrency } from '../format.ts'
import { hold } from '../load.ts'

/** Mails the customer an invoice for all that is still due on a job. */
export function openSendInvoice(jobId: string): void {
  if (!findJob(jobId)) return
  const letGo = hold(jobId)
  const send = invoiceSender()
  const texts = usualTexts(jobId)
  // A job that has left the store is counted as an empty record.
  const due = () => amountOwed(findJob(jobId) ?? {})
  const address = () => {
    const job = findJob(jobId)
    return job ? jobEmail(job).trim() : ''
  }

  const sheet = TovrenaEditSheet.open({
    title: 'Send Invoice',
    saveLabel: 'Send Invoice',
    busyLabel: 'Sending...',
    body: () => html`
      ${rows(row({ label: 'Amount Due', title: formatCurrency(due()) }))}
      ${due() > 0 ? nothing : noticeBar({ text: 'Nothing is due.' })}
      ${address() ? nothing : noticeBar({ tone: 'warn', text: 'No email on file — cannot send.' })}
      ${invoiceTextFields(texts, () => redraw())}
      ${rows(row({ label: 'Send Via Email', title: address() || '—', sub: 'SMS: Coming soon' }))}
    `,
    onSave: async () => {
      // Amount and address are fixed before the first await, so what is sent is what stood there
      // at the press.
      const invoice = { ...texts, amount: due() }
      const email = address()
      // Its result is not used, so only a rejection keeps the invoice from being sent.
      await checkSame(jobId, () => String(due()))
      const { number } = await send(jobOf(jobId), { ...invoice, email })
      showToast(`Invoice ${number} sent to ${email}`, 'success')
    },
    // Ends both things begun at opening: the store listener and the hold on the job.
    onClose: () => {
      stopFollowing()
      letGo()
    },
  })
  const redraw = () => {
    sheet.redraw()
    sheet.setSaveDisabled(due() <= 0 || !address())
  }
  // The customer may pay while this is open.
  const stopFollowing = onChange(redraw)
  // Sets the save button for the first time, since open() is not told whether sending is possible.
  redraw()
}
