import { db } from '../../../shared/business/backend.ts'
import { canDo, isOwnerOrManager } from '../../../shared/business/person.ts'
import type { JobRecord } from '../../../shared/business/records/job.ts'
import { rowsOf } from '../../../shared/platform/rows.ts'
import { coversJob, formatValue } from '../../../shared/rules/money/discount.ts'
import { KeptAnswers } from '../../core/kept-answers.ts'

/** The automatic discounts of each customer. */

export const readAutoDiscounts = async (customerId: string) =>
  rowsOf(await db.rpc('customer_auto_discounts', { p_customer: customerId }))

export const autoDiscounts = new KeptAnswers(readAutoDiscounts, ['discounts'])

/** Those that the job lacks, for who may apply them. Once money came in, no further one joins. */
export function missingDiscounts(job: JobRecord): string[] {
  const mayApply = isOwnerOrManager() && canDo('customers', 'view')
  if (!job.customerId || job.payments.length || !mayApply) return []
  return (autoDiscounts.of(job.customerId) ?? [])
    .filter(({ id }) => job.discounts.every(({ discount_id }) => discount_id !== id))
    .filter((rule) => coversJob(rule, job))
    .map((rule) => `${rule.name} (${formatValue(rule)})`)
}
