import { db } from '../../shared/business/backend.ts'
import { loadJob } from '../../shared/business/jobs.ts'
import { changed, findJob } from '../../shared/business/store.ts'
import type { Row } from '../../shared/platform/database.ts'
import { num } from '../../shared/rules/cents.ts'
import { formatMoney } from '../../shared/rules/locale.ts'
import { objectOf } from '../../shared/rules/stored.ts'
import { showToast } from '../../shared/ui/toast.ts'
import { adminDataReady } from '../core/deep-links.ts'
import { loadAllData } from '../core/loader.ts'
import { paymentEvents } from './link-activity.ts'

type PaymentEvent = Row<'payment_events'>

/** What a customer just did with the link to their invoice. */
export async function handleIncomingPaymentEvent(event: PaymentEvent): Promise<void> {
  const job = findJob(event.job_id)
  if (job) paymentEvents.outdate(job)
  if (event.event_type === 'link_opened') {
    noteOpening(event)
    showToast('👁 Customer opened the payment link', 'success')
  } else if (event.event_type === 'payment_completed') {
    showToast(paymentText(event.metadata), 'success')
    // The first load may have asked for the payments before this one was made.
    await adminDataReady
    // Without the payment the job would still ask for the money; the full load tells when it fails too.
    await loadJob(event.job_id).catch(loadAllData)
  }
}

const LATEST = 100

/** Reads the jobs again that lack one of the latest payments. */
export async function readMissedPayments(): Promise<void> {
  await adminDataReady
  const { data, error } = await db
    .from('payments')
    .select('id,job_id')
    .order('created_at', { ascending: false })
    .order('id')
    .limit(LATEST)
  if (error) return console.error('[Supabase] Failed to load payments:', error)
  const lacksIt = ({ id, job_id }: (typeof data)[number]) =>
    findJob(job_id)?.payments.every((payment) => payment.id !== id)
  const behind = new Set(data.filter(lacksIt).map(({ job_id }) => job_id))
  await Promise.all([...behind].map(loadJob)).catch(loadAllData)
}

function noteOpening({ job_id, invoice_id, occurred_at }: PaymentEvent): void {
  const job = findJob(job_id)
  const invoice = job?.invoiceHistory.find(({ id }) => id === invoice_id) ?? job?.invoice
  if (!invoice) return
  invoice.linkOpenCount += 1
  invoice.linkOpenedAt = occurred_at
  changed()
}

function paymentText(metadata: unknown): string {
  const { amount, card_brand, card_last4 } = objectOf(metadata)
  const card = card_brand && card_last4 ? `${card_brand} ****${card_last4}` : 'card'
  return `💳 Payment received — ${num(amount) ? formatMoney(amount) : ''} · ${card}`
}
