/*
 * Tells under a job's payments when its invoices were followed by reminders. `pastDueReminders`
 * asks `reminders` for the rows of the job's invoices, and `summary` turns those of each invoice
 * into one text, with days written by `reminderDate`. An invoice without such a text gets no line.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { db } from '../../../shared/business/backend.ts'
import { formatShortDate } from '../../../shared/business/formats.ts'
import { isOwnerOrManager } from '../../../shared/business/person.ts'
import type { JobRecord } from '../../../shared/business/records/job.ts'
import { rowsOf } from '../../../shared/platform/rows.ts'
import { summary } from '../../../shared/rules/invoices/past-due-reminders.ts'
import { dateOfDay } from '../../../shared/rules/time/days.ts'
import * as TovrenaTZ from '../../../shared/rules/time/tz.ts'
import { icon } from '../../../shared/ui/page/icons.ts'
import { KeptAnswers } from '../../core/kept-answers.ts'

const reminders = new KeptAnswers(
  async (_job, invoices) => {
    // All of the job's invoices are asked for in one query; the rows are split by invoice later.
    const rows = db.from('invoice_reminders').select('invoice_id,n,channel,status,detail,created_at')
    return rowsOf(await rows.in('invoice_id', invoices).order('n'))
  },
  ['invoices'],
)

/** When the customer was reminded of an unpaid invoice, for Owners and Managers. */
export function pastDueReminders(job: JobRecord): TemplateResult | typeof nothing {
  // Entries without an id are dropped, as reminders are found by invoice id.
  const invoices = job.invoiceHistory.flatMap(({ id, number }) => (id ? [{ id, number }] : []))
  if (!invoices.length || !isOwnerOrManager()) return nothing
  const ids = invoices.map(({ id }) => id)
  // As long as there is no answer, this counts as no reminders.
  const known = reminders.of(job.id, ids) ?? []
  const lines = invoices.flatMap(({ id, number }) => {
    const text = summary(
      known.filter((row) => row.invoice_id === id),
      reminderDate,
    )
    return text ? [{ number, text }] : []
  })
  // The number is shown only if several lines are. Of two invoices with one reminded, the single
  // line goes without.
  return html`${lines.map(
    ({ number, text }) =>
      html`<p class="muted small jp-reminder">${icon('bell', 'sm')}<span>${lines.length > 1 && number ? `${number}: ` : ''}${text}</span></p>`,
  )}`
}

/** On the business's calendar, wherever the console is. */
function reminderDate(instant: string): string {
  // An instant at 02:00 UTC is still the evening before for a business in New York, so the day is
  // taken there first.
  const date = dateOfDay(TovrenaTZ.businessDay(TovrenaTZ.current(), Date.parse(instant)))
  return date ? formatShortDate(date) : ''
}
