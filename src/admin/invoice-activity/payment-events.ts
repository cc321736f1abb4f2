import { loadJob } from '../../shared/business/jobs.ts'
import { fmtText } from '../../shared/business/money.ts'
import type { Row } from '../../shared/platform/database.ts'
import { num } from '../../shared/rules/values/cents.ts'
import { objectOf } from '../../shared/rules/values/stored.ts'
import { showToast } from '../../shared/ui/layers/toast.ts'
import { adminDataReady } from '../core/deep-links.ts'
import { loadAllData } from '../core/loader.ts'
import { paymentEvents } from './link-activity.ts'

/** What a customer just did with the link to their invoice. */
export async function handleIncomingPaymentEvent({
  job_id,
  event_type,
  metadata,
}: Row<'payment_events'>): Promise<void> {
  paymentEvents.outdate(job_id)
  if (event_type === 'link_opened') showToast('👁 Customer opened the payment link', 'success')
  if (event_type !== 'payment_completed') return
  showToast(paymentText(metadata), 'success')
  await adminDataReady
  // Without the payment the job would still ask for the money, so that the person is told when it can't be read.
  await loadJob(job_id).catch(loadAllData)
}

function paymentText(metadata: unknown): string {
  const { amount, card_brand, card_last4 } = objectOf(metadata)
  const card = card_brand && card_last4 ? `${card_brand} ****${card_last4}` : 'card'
  return `💳 Payment received — ${num(amount) ? fmtText(amount) : ''} · ${card}`
}
