import { html, nothing, type TemplateResult } from 'lit-html'
import { db } from '../../../shared/business/backend.ts'
import { formatShortDate } from '../../../shared/business/formats.ts'
import { isManagerRole } from '../../../shared/business/person.ts'
import type { JobRecord } from '../../../shared/business/records/job.ts'
import { changed } from '../../../shared/business/store.ts'
import { rowsOf } from '../../../shared/platform/rows.ts'
import { dateOfDay } from '../../../shared/rules/days.ts'
import { type InvoiceReminder, summary } from '../../../shared/rules/past-due.ts'
import * as TovrenaTZ from '../../../shared/rules/tz.ts'
import { icon } from '../../../shared/ui/icons.ts'

const KEPT_MS = 60_000

interface Read {
  /** The invoices that this was read for. */
  of: string
  at: number
  rows: (InvoiceReminder & { invoice_id: string })[]
}

const read = new WeakMap<JobRecord, Read>()

/** When the customer was reminded of an unpaid invoice, for Owners and Managers. */
export function pastDueReminders(job: JobRecord): TemplateResult | typeof nothing {
  const invoices = job.invoiceHistory.flatMap(({ id, number }) => (id ? [{ id, number }] : []))
  if (!invoices.length || !isManagerRole()) return nothing
  const of = invoices.map(({ id }) => id).join()
  const known = read.get(job)
  if (!known || known.of !== of || Date.now() - known.at > KEPT_MS) void readReminders(job, of)

  const lines = invoices.flatMap(({ id, number }) => {
    const text = summary(
      known?.rows.filter((row) => row.invoice_id === id),
      reminderDate,
    )
    return text ? [{ number, text }] : []
  })
  return html`${lines.map(
    ({ number, text }) =>
      html`<p class="jp-reminder">${icon('bell', 'sm')}<span>${lines.length > 1 && number ? `${number}: ` : ''}${text}</span></p>`,
  )}`
}

/** On the business's calendar, wherever the console is. */
function reminderDate(instant: string): string {
  const date = dateOfDay(TovrenaTZ.today(TovrenaTZ.current(), Date.parse(instant)))
  return date ? formatShortDate(date) : ''
}

async function readReminders(job: JobRecord, of: string): Promise<void> {
  const asked: Read = { of, at: Date.now(), rows: read.get(job)?.rows ?? [] }
  read.set(job, asked)
  try {
    asked.rows = rowsOf(
      await db
        .from('invoice_reminders')
        .select('invoice_id,n,channel,status,detail,created_at')
        .in('invoice_id', of.split(','))
        .order('n'),
    )
    changed()
  } catch (error) {
    console.warn('[Reminders]', error)
  }
}
