/*
 * Supplies the title, comment and due day that go with an invoice: `usualTexts` makes the starting
 * values and `invoiceTextFields` draws fields that edit them. The fields write into the very
 * object they are given, so the caller has to keep that one object between draws and read it when
 * sending.
 */
import { html, type TemplateResult } from 'lit-html'
import { findCustomer, findJob } from '../business/store.ts'
import { dueDay } from '../rules/invoices/due-day.ts'
import type { Day } from '../rules/time/days.ts'
import * as TovrenaTZ from '../rules/time/tz.ts'
import { datePicker } from '../ui/fields/date-time-fields.ts'
import { labelled } from '../ui/fields/labelled.ts'
import { field } from '../ui/sheet/edit-sheet.ts'

/** What the customer reads with an invoice. */
export interface InvoiceTexts {
  title: string
  comment: string
  dueBy: Day
}

export function usualTexts(jobId: string): InvoiceTexts {
  // A job that isn't found gets the general comment; only the status "Completed" puts the sentence
  // about finished work in front.
  const job = findJob(jobId)
  const comment = 'You may proceed with payment at your earliest convenience. Thank you for your business!'
  return {
    title: '',
    comment: job?.status === 'Completed' ? `The service has been completed. ${comment}` : comment,
    dueBy: dueDay(findCustomer(job?.customerId), TovrenaTZ.businessDay()),
  }
}

/** Keeps what is typed in `texts`. */
export function invoiceTextFields(texts: InvoiceTexts, redraw: () => void): TemplateResult {
  const text = (key: 'title' | 'comment') => ({
    id: `inv-${key}`,
    optional: true,
    value: texts[key],
    // Typing changes the object without a redraw, while picking a day asks for one.
    onInput: (value: string) => {
      texts[key] = value
    },
  })
  return html`
    ${field({
      ...text('title'),
      label: 'Title',
      attrs: { maxlength: 200, placeholder: 'e.g. Invoice for Full Detail', autocomplete: 'off' },
    })}
    ${field({ ...text('comment'), label: 'Comment', tag: 'textarea', attrs: { maxlength: 2000, rows: 4 } })}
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
}
