import { html, nothing } from 'lit-html'
import { jobEmail } from '../../shared/business/job-view.ts'
import { findJob, onChange } from '../../shared/business/store.ts'
import { jobOf } from '../../shared/money/money-calls.ts'
import { sendPayableInvoice } from '../../shared/money/payable-invoice.ts'
import { rowIds } from '../../shared/money/write.ts'
import { datePlusDays, dayOfDate } from '../../shared/rules/days.ts'
import { balanceDue } from '../../shared/rules/job-balance.ts'
import { datePicker } from '../../shared/ui/date-time-fields.ts'
import * as TovrenaEditSheet from '../../shared/ui/edit-sheet.ts'
import { labelled } from '../../shared/ui/labelled.ts'
import { noticeBar } from '../../shared/ui/notice.ts'
import { row } from '../../shared/ui/row.ts'
import { showToast } from '../../shared/ui/toast.ts'
import { today } from '../day.ts'
import { formatCurrency } from '../format.ts'
import { hold } from '../load.ts'

const DAYS_TO_PAY = 7
const COMMENT =
  'The service has been completed. You may proceed with payment at your earliest convenience. Thank you for your business!'

/** Mails the customer an invoice for all that is still due on a job. */
export function openSendInvoice(jobId: string): void {
  if (!findJob(jobId)) return
  const letGo = hold(jobId)
  const ids = rowIds()
  const texts = { title: '', comment: COMMENT, dueBy: dayOfDate(datePlusDays(today(), DAYS_TO_PAY)) }
  const due = () => balanceDue(findJob(jobId) ?? {})
  const address = () => {
    const job = findJob(jobId)
    return job ? jobEmail(job).trim() : ''
  }
  const text = (key: 'title' | 'comment') => ({
    id: `si-${key}`,
    optional: true,
    value: texts[key],
    onInput: (value: string) => {
      texts[key] = value
    },
  })

  const sheet = TovrenaEditSheet.open({
    title: 'Send Invoice',
    saveLabel: 'Send Invoice',
    busyLabel: 'Sending...',
    body: () => html`
      ${row({ label: 'Amount Due', title: formatCurrency(due()) })}
      ${due() > 0 ? nothing : noticeBar({ text: 'Nothing is due.' })}
      ${address() ? nothing : noticeBar({ tone: 'warn', text: 'No email on file — cannot send.' })}
      ${TovrenaEditSheet.field({
        ...text('title'),
        label: 'Title',
        attrs: { maxlength: 200, placeholder: 'e.g. Invoice for Full Detail', autocomplete: 'off' },
      })}
      ${TovrenaEditSheet.field({ ...text('comment'), label: 'Comment', tag: 'textarea', attrs: { maxlength: 2000 } })}
      ${labelled(
        { id: 'si-due', label: 'Due By', optional: true },
        datePicker({
          id: 'si-due',
          value: texts.dueBy,
          onPick: (day) => {
            texts.dueBy = day
            redraw()
          },
        }),
      )}
      ${row({ label: 'Send Via', title: 'Email', sub: address(), end: 'SMS: Coming soon' })}
    `,
    onSave: async () => {
      const invoice = { ...texts, amount: due() }
      const email = address()
      const { number } = await sendPayableInvoice(jobOf(jobId), { ...invoice, id: ids(invoice), email })
      showToast(`Invoice ${number} sent to ${email}`, 'success')
    },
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
  redraw()
}
