/*
 * Shows a job's invoice in a sheet, with buttons to print or share it, send it, mark it as sent or
 * resend a receipt. The sheet holds on to the job's id only: body and foot look the job up at each
 * drawing, and each store change draws them again. The preview and the shared file use the same
 * markup, made by `pageOf`.
 */
import './invoice-viewer.css'
import { html, nothing, type TemplateResult } from 'lit-html'
import { formatListDate } from '../../../shared/business/formats.ts'
import { refreshJob } from '../../../shared/business/jobs.ts'
import { mayNotSeePrices } from '../../../shared/business/money.ts'
import { canDo, mayDo } from '../../../shared/business/person.ts'
import type { JobRecord } from '../../../shared/business/records/job.ts'
import { screens } from '../../../shared/business/screens.ts'
import { findJob, onChange } from '../../../shared/business/store.ts'
import { wire } from '../../../shared/money/invoice-doc.ts'
import { adminInvoiceModel } from '../../../shared/money/invoice-of-job.ts'
import { invoicePage } from '../../../shared/money/invoice-page.ts'
import { markAsSent } from '../../../shared/money/payable-invoice.ts'
import { isNative } from '../../../shared/platform/native.ts'
import { failureText } from '../../../shared/platform/rows.ts'
import { saveFile } from '../../../shared/platform/save-file.ts'
import { documentOf } from '../../../shared/rules/invoices/invoices-of-job.ts'
import { amountOwed } from '../../../shared/rules/money/job-balance.ts'
import { showToast } from '../../../shared/ui/layers/toast.ts'
import { busyClick } from '../../../shared/ui/page/busy.ts'
import { type IconName, icon } from '../../../shared/ui/page/icons.ts'
import { documentPreview, printPreview } from '../../../shared/ui/pictures/document-preview.ts'
import * as TovrenaEditSheet from '../../../shared/ui/sheet/edit-sheet.ts'

const PAGE = 'invoice-page'
/** A whole sheet of paper would be too small to read. */
const isNarrow = matchMedia('(max-width: 40em)')

/** The job's invoice as its customer gets it, and what can be done with it. */
export function openInvoice(jobId: string): void {
  if (!findJob(jobId)) return
  const sheet = TovrenaEditSheet.open({
    title: 'Invoice',
    className: 'inv-view',
    isDirty: () => false,
    body: () => {
      const job = findJob(jobId)
      return job ? paper(job) : html`<p>This job is not on this page any more.</p>`
    },
    // The arrow around `sheet.close()` is needed: `sheet` has no value yet while `open` is still
    // running.
    foot: () => {
      const job = findJob(jobId)
      return job ? buttons(job, () => sheet.close()) : html``
    },
    // Without this, store changes would go on redrawing a closed sheet. `stopFollowing` gets its
    // value only after `open` has returned, so it is read at closing and not before.
    onClose: () => stopFollowing(),
  })
  // Subscribed before the job is refreshed, so that a change which that brings is not missed.
  const stopFollowing = onChange(() => sheet.redraw())
  // Somebody else may have collected meanwhile.
  refreshJob(jobId)
}

function paper(job: JobRecord): TemplateResult {
  const page = pageOf(job)
  // A job without a document, or whose document has no number, goes by its job number. Sharing
  // makes a file name of it: "Job #12" becomes "Job-12.html", since each run of other characters
  // turns into one hyphen.
  const title = documentOf(job)?.number || `Job #${job.jobNumber}`
  return html`<div class="buttons inv-tools">${isNative ? shareButton(title, page) : printButtons}</div>
    ${documentPreview({ id: PAGE, title: `Invoice ${title}`, markup: page, paper: !isNarrow.matches, onLoad: wire })}`
}

/**
 * The flags are set before the markup is made, so the preview, the print and the shared file come
 * from the same restricted model. Spreading keeps the other `hide` settings and leaves the first
 * model as it was.
 */
function pageOf(job: JobRecord): string {
  const model = adminInvoiceModel(job)
  return invoicePage(mayNotSeePrices() ? { ...model, hide: { ...model.hide, pricing: true, due: true } } : model)
}

const tool = (label: string, name: IconName, press: () => unknown) =>
  html`<button type="button" class="btn" @click=${busyClick(press)}>${icon(name, 'sm')}${label}</button>`

// The print dialog saves as PDF, too; people look for it under either name.
const printButtons = html`${tool('Print Invoice', 'receipt', () => printPreview(PAGE))}
${tool('Download as PDF', 'download', () => printPreview(PAGE))}`

/** The phone shell can't print; the apps that it shares with can. */
const shareButton = (title: string, page: string) =>
  tool('Share Invoice', 'send', () =>
    saveFile(`${title.replace(/\W+/g, '-')}.html`, page, 'text/html').catch((error) => {
      console.error('[Invoice] not shared:', error)
      showToast('The invoice could not be shared.', 'error')
    }),
  )

function buttons(job: JobRecord, close: () => void): TemplateResult {
  const { openSendInvoice, openReceipt } = screens
  // Without a document both are undefined, and neither the date nor "Mark as Sent" is drawn.
  const { id, sentAt } = documentOf(job) ?? {}
  const mayResend = canDo('payments', 'create') || canDo('payments', 'update')
  // Closes this sheet first, so that the next one does not open on top of it.
  const lead = (open: (jobId: string) => void) => () => {
    close()
    open(job.id)
  }
  // "Mark as Sent" needs a document without a `sentAt`, so it goes once there is a date. "Send
  // Invoice" does not ask for that date: with 40 still owed an invoice can be sent again, and with
  // 0 owed the button is gone.
  return html`
    ${sentAt ? html`<p class="line muted small inv-sent">${icon('check', 'sm')}Sent on ${formatListDate(new Date(sentAt))}</p>` : nothing}
    ${id && !sentAt && canDo('payments', 'update') ? tool('Mark as Sent', 'check', () => mark(job.id, id)) : nothing}
    ${mayResend && openReceipt && job.payments.length ? tool('Resend Receipt', 'receipt', lead(openReceipt)) : nothing}
    ${
      mayDo('sendInvoice') && openSendInvoice && amountOwed(job) > 0
        ? html`<button type="button" class="btn btn-primary" @click=${lead(openSendInvoice)}>Send Invoice</button>`
        : nothing
    }
  `
}

/**
 * Failures end here as a toast, so the press does not reject. The sheet is not redrawn from here;
 * that is left to the store's changes.
 */
async function mark(jobId: string, invoiceId: string): Promise<void> {
  try {
    await markAsSent(jobId, invoiceId)
    showToast('Invoice marked as sent', 'success')
  } catch (error) {
    showToast(failureText('', error), 'error')
  }
}
