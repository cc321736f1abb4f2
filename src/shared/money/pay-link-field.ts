import type { TemplateResult } from 'lit-html'
import type { JobRecord } from '../business/records/job.ts'
import { linkField } from '../ui/fields/link-field.ts'
import { buildPayLink } from './payable-invoice.ts'

/** The link to the page on which the customer pays the job's newest invoice; null before that was sent. */
export function payLinkField(job: JobRecord, id: string): TemplateResult | null {
  // Nobody pays for a cancelled job.
  const link = job.status === 'Cancelled' ? '' : buildPayLink(job)
  if (!link) return null
  return linkField({
    id,
    label: 'Share payment link',
    link,
    copied: 'Payment link copied',
    shareAs: { title: `Invoice #${job.jobNumber}`, text: 'Here is your payment link:' },
  })
}
