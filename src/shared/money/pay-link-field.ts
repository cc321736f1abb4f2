import type { TemplateResult } from 'lit-html'
import type { JobRecord } from '../business/records/job.ts'
import { linkField } from '../ui/fields/link-field.ts'
import { buildPayLink } from './payable-invoice.ts'

/** The link to the page on which the customer pays; null while there is none. */
export function payLinkField(job: JobRecord, id: string): TemplateResult | null {
  const link = buildPayLink(job)
  if (!link) return null
  return linkField({
    id,
    label: 'Share payment link',
    link,
    copied: 'Payment link copied',
    shareAs: { title: `Invoice #${job.jobNumber}`, text: 'Here is your payment link:' },
  })
}
