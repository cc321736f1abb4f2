/*
 * Puts the payment link field into a card of its own, and draws nothing for a job that
 * payLinkField gives no field for.
 */
import { nothing, type TemplateResult } from 'lit-html'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { payLinkField } from '../../shared/money/pay-link-field.ts'
import { card } from '../../shared/ui/lists/card.ts'

export function payLinkCard(job: JobRecord): TemplateResult | typeof nothing {
  const field = payLinkField(job, 'dj-share-payment-input')
  return field ? card({ id: 'dj-share-payment-section', label: 'Share payment link' }, field) : nothing
}
