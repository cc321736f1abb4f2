/*
 * Opens an edit sheet that sends an invoice for a job's whole open balance, with an optional
 * title, comment and due day. The fields write into one texts object, while the amount is computed
 * from the store at each use, so InvoiceForm gets the current figure together with the texts.
 * InvoiceForm brings its own part of the body, the validation, the submit and the button's label.
 * A store change or a picked day redraws the sheet and renews the label and the disabled state.
 */
import { html, nothing } from 'lit-html'
import { findJob, onChange } from '../../shared/business/store.ts'
import { addDays, type Day } from '../../shared/rules/days.ts'
import { balanceDue } from '../../shared/rules/job-balance.ts'
import { formatMoney } from '../../shared/rules/locale.ts'
import * as TovrenaTZ from '../../shared/rules/tz.ts'
import { datePicker } from '../../shared/ui/date-time-fields.ts'
import * as TovrenaEditSheet from '../../shared/ui/edit-sheet.ts'
import { labelled } from '../../shared/ui/labelled.ts'
import { noticeBar } from '../../shared/ui/notice.ts'
import { row } from '../../shared/ui/row.ts'
import { showToast } from '../../shared/ui/toast.ts'
import { InvoiceForm } from './invoice-form.ts'

const DAYS_TO_PAY = 7
const COMMENT =
  'The service has been completed. You may proceed with payment at your earliest convenience. Thank you for your business!'

/** Asks the customer for all that is still due on a job. */
export function openSendInvoice(jobId: string): void {
  if (!findJob(jobId)) return
  // The due day starts 7 days after today: the 10th when today is the 3rd.
  const texts = { title: '', comment: COMMENT, dueBy: addDays(TovrenaTZ.today(), DAYS_TO_PAY) as Day }
  // The job is looked up at each call, since the store may hold a newer one by then. A job that
  // has gone counts as an empty object.
  const amount = () => balanceDue(findJob(jobId) ?? {})
  // redraw is wrapped in an arrow function because the constant is assigned further down; naming
  // it directly would throw here.
  const form = new InvoiceForm({ jobId, invoice: () => ({ ...texts, amount: amount() }), redraw: () => redraw() })
  const text = (key: 'title' | 'comment') => ({
    id: `inv-${key}`,
    optional: true,
    value: texts[key],
    onInput: (value: string) => {
      texts[key] = value
    },
  })

  const sheet = TovrenaEditSheet.open({
    title: 'Send Invoice',
    saveLabel: form.submitLabel,
    busyLabel: 'Sending…',
    body: () => {
      const job = findJob(jobId)
      // Empty parts drop out, so a job without a service reads as its number and the customer's
      // name.
      const about = job && [`#${job.jobNumber}`, job.customer.name, job.service].filter(Boolean).join(' — ')
      return html`
        ${row({
          label: 'Job',
          title: about ?? 'This job is not on this page any more.',
          end: html`<span class="row-label">Amount Due</span><strong>${formatMoney(amount())}</strong>`,
        })}
        ${amount() > 0 ? nothing : noticeBar({ text: 'Nothing is due on this job.' })}
        ${form.draw()}
        ${TovrenaEditSheet.field({
          ...text('title'),
          label: 'Title',
          attrs: { maxlength: 200, placeholder: 'e.g. Invoice for Full Detail', autocomplete: 'off' },
        })}
        ${TovrenaEditSheet.field({ ...text('comment'), label: 'Comment', tag: 'textarea', attrs: { maxlength: 2000 } })}
        ${labelled(
          { id: 'inv-due', label: 'Due By', optional: true },
          datePicker({
            id: 'inv-due',
            value: texts.dueBy,
            onPick: (day) => {
              texts.dueBy = day
              redraw()
            },
          }),
        )}
      `
    },
    validate: form.validate,
    onSave: async () => {
      // Only null makes the save answer false; an empty text would show no toast but still count
      // as sent.
      const message = await form.submit()
      if (message) showToast(message, 'success')
      else sheet.markClean()
      return message !== null
    },
    // Ends the subscription, which would otherwise go on redrawing a closed sheet. It is wrapped
    // because stopFollowing is assigned after the sheet opens.
    onClose: () => stopFollowing(),
  })
  const redraw = () => {
    sheet.redraw()
    sheet.setSaveLabel(form.submitLabel)
    sheet.setSaveDisabled(amount() <= 0)
  }
  // The customer may pay while this is open.
  const stopFollowing = onChange(redraw)
  // Sets the disabled state for the first time, as the options given to open don't contain it.
  redraw()
}
