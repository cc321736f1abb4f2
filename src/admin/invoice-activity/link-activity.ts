/*
 * Draws the card of a job's invoices, with the link to share on top and one collapsible group for
 * each invoice below it. What a group tells comes from two sources: the invoice itself says when
 * it was sent and its link opened, and the stored payment events, grouped into attempts, say what
 * happened on the pay page. The events are kept in a shared store by job, which the handler of
 * incoming events marks as outdated so that they are read again. Until they are there, the card is
 * drawn from the invoices alone.
 */
import './link-activity.css'
import { html, nothing, type TemplateResult } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { db } from '../../shared/business/backend.ts'
import { formatEventTime, formatListDate } from '../../shared/business/formats.ts'
import { fmt } from '../../shared/business/money.ts'
import { canDo } from '../../shared/business/person.ts'
import type { InvoiceEntry } from '../../shared/business/records/invoice.ts'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { payLinkField } from '../../shared/money/pay-link-field.ts'
import { receiptButton } from '../../shared/money/receipt-button.ts'
import { rowsOf } from '../../shared/platform/rows.ts'
import { type InvoiceState, label } from '../../shared/rules/invoices/invoice-state.ts'
import { invoiceToPay } from '../../shared/rules/invoices/invoices-of-job.ts'
import { invoiceStateOf } from '../../shared/rules/invoices/job-invoice.ts'
import { groupPaymentAttempts, type PaymentEvent, type PaymentStep } from '../../shared/rules/money/payment-attempts.ts'
import { textOf } from '../../shared/rules/values/stored.ts'
import { badge, type Tone } from '../../shared/ui/lists/badge.ts'
import { card } from '../../shared/ui/lists/card.ts'
import { collapsible } from '../../shared/ui/lists/collapsible.ts'
import { type TimelineEntry, timeline } from '../../shared/ui/lists/timeline.ts'
import { icon } from '../../shared/ui/page/icons.ts'
import { KeptAnswers } from '../core/kept-answers.ts'

/**
 * Typed over the whole of InvoiceState, so a state added there doesn't compile until it has a tone
 * here.
 */
const TONE: Record<InvoiceState, Tone> = {
  draft: 'neutral',
  sent: 'info',
  past_due: 'danger',
  paid: 'ok',
  refunded: 'warn',
}

/** What customers did on the pay page. */
export const paymentEvents = new KeptAnswers(async (_job, invoices) => {
  const rows = db.from('payment_events').select('invoice_id,event_type,occurred_at,metadata')
  // Events of the same moment are told apart by their id, so that their order stays the same from
  // one reading to the next.
  return rowsOf(await rows.in('invoice_id', invoices).order('occurred_at').order('id'))
})

/** The invoices that asked for a job's money, and what became of them. */
export function invoicesCard(job: JobRecord): TemplateResult | typeof nothing {
  const { invoiceHistory: invoices } = job
  // Stands before the events are asked for, so that nothing is read for somebody who may not view
  // payments.
  if (!invoices.length || !canDo('payments', 'view')) return nothing
  // An invoice without an id is dropped from the question, not from the card: ids 7, null and 9
  // ask for 7 and 9, and three groups are drawn.
  const ids = invoices.flatMap(({ id }) => id ?? [])
  const events = paymentEvents.of(job.id, ids) ?? []
  return card(
    { id: 'jd-invoices', title: 'Invoices', level: 3 },
    html`${shareBox(job)}
      <div role="group" aria-label="Link activity">
        ${repeat(
          invoices,
          ({ id }) => id,
          (invoice, at) =>
            invoiceGroup(
              job,
              invoice,
              events.filter((event) => event.invoice_id === invoice.id),
              at === 0,
            ),
        )}
      </div>`,
  )
}

/**
 * Without a link field there is no box at all, so the line on openings never stands alone.
 */
function shareBox(job: JobRecord): TemplateResult | typeof nothing {
  const field = payLinkField(job, 'jd-pay-link')
  if (!field) return nothing
  // With no invoice to pay, both defaults apply and the line reads "Link not opened yet".
  const { linkOpenedAt = null, linkOpenCount = 0 } = invoiceToPay(job) ?? {}
  // A count of 3 reads "3 times"; 1 reads "once", and so does 0 when a time of opening is stored.
  const times = linkOpenCount > 1 ? `${linkOpenCount} times` : 'once'
  return html`${field}
    <p class="line muted small la-opened" role="status">
      ${
        linkOpenedAt
          ? html`${icon('eye', 'sm')}Opened ${times} · last: ${formatEventTime(linkOpenedAt)}`
          : html`${icon('clock', 'sm')}Link not opened yet`
      }
    </p>`
}

/**
 * Only the first invoice of the history starts open. A group without entries says that nothing was
 * sent. The receipt button needs the invoice's own token, but the payments it asks for are those
 * of the whole job.
 */
function invoiceGroup(
  job: JobRecord,
  invoice: InvoiceEntry,
  events: readonly PaymentEvent[],
  open: boolean,
): TemplateResult {
  const state = invoiceStateOf(job, invoice)
  const { number, finalAmount, publicToken } = invoice
  // Only null hides the amount; a zero is still shown.
  const amount = finalAmount === null ? nothing : html` — ${fmt(finalAmount)}`
  // The order is fixed, not sorted by time: sent, opened, then the payment steps. The opening
  // carries the time of the last one, which may be later than a payment listed below it.
  const entries = [...sent(invoice), ...groupPaymentAttempts(events).map(stepEntry)]
  return collapsible(
    { label: html`${number || 'Invoice'}${amount}`, end: badge(label(state), TONE[state]), open },
    html`${entries.length ? timeline(`Activity of ${number || 'the invoice'}`, entries) : html`<p class="muted small">Not sent to the customer.</p>`}
    ${publicToken && job.payments.length ? html`<div class="la-receipt">${receiptButton({ token: publicToken })}</div>` : nothing}`,
  )
}

/**
 * Gives no, one or two entries, each only if its time is stored. A link opened 3 times reads "Link
 * opened ×3", and one opened once has no number.
 */
function sent({ sentAt, title, dueDate, linkOpenedAt, linkOpenCount }: InvoiceEntry): TimelineEntry[] {
  const due = dueDate && `due ${formatListDate(dueDate)}`
  const times = linkOpenCount > 1 ? ` ×${linkOpenCount}` : ''
  return [
    ...(sentAt ? [{ icon: 'send', content: 'Invoice sent', note: noteOf([title, due], sentAt) } as const] : []),
    ...(linkOpenedAt
      ? [{ icon: 'eye', content: `Link opened${times}`, note: `last: ${formatEventTime(linkOpenedAt)}` } as const]
      : []),
  ]
}

/**
 * Leaves out null and empty texts before joining, so no stray dots appear; the time comes last.
 */
const noteOf = (texts: (string | null)[], at: string) => [...texts, formatEventTime(at)].filter(Boolean).join(' · ')

/**
 * There is no fallback: a kind added to the payment steps needs its own case here.
 */
function stepEntry({ kind, at, metadata }: PaymentStep): TimelineEntry {
  // An empty reason is handled by each case: a failed attempt says "Unknown error", while a failed
  // payment shows just its time.
  const reason = textOf(metadata.error_message)
  switch (kind) {
    case 'failed_attempt':
      return {
        icon: 'x',
        tone: 'danger',
        content: collapsible({ label: 'Failed attempt' }, reason || 'Unknown error'),
        note: formatEventTime(at),
      }
    case 'payment_failed':
      return { icon: 'x', tone: 'danger', content: 'Payment attempt failed', note: noteOf([reason], at) }
    case 'payment_started':
      return { icon: 'clock', tone: 'warn', content: 'Payment started', note: formatEventTime(at) }
    case 'payment_completed':
      return { icon: 'check', tone: 'ok', content: received(metadata), note: noteOf([cardName(metadata)], at) }
  }
}

/**
 * Asks for undefined and null by name, as a plain truth test would hide an amount of 0 too.
 */
const received = ({ amount }: PaymentStep['metadata']) =>
  html`Payment received${amount === undefined || amount === null ? nothing : html` — ${fmt(amount)}`}`

/**
 * Needs both parts: "visa" and "4242" give "visa ****4242", and with either missing it is just
 * "Card".
 */
const cardName = ({ card_brand, card_last4 }: PaymentStep['metadata']) =>
  card_brand && card_last4 ? `${card_brand} ****${card_last4}` : 'Card'
