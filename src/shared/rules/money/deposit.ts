import { num, roundDecimal } from '../values/cents.ts'

/** What customers pay ahead: a part of the job's price that the business sets. */

/**
 * Only where none is stored. New businesses start with the default of `deposit_percentage` in
 * backend/schema/tables/10-settings.sql; `app.payment_type` in backend/schema/procedures/job-payments.sql knows it, too.
 */
const DEFAULT_DEPOSIT_PERCENT = 25

export function depositPercent(settings: { deposit_percentage?: unknown } | null | undefined): number {
  const set = settings?.deposit_percentage
  const percent = set === null || set === undefined || set === '' ? Number.NaN : Number(set)
  return Number.isFinite(percent) && percent >= 0 ? percent : DEFAULT_DEPOSIT_PERCENT
}

export function expectedDepositAmount(
  job: { total?: unknown },
  settings: { deposit_percentage?: unknown } | null | undefined,
): number {
  return roundDecimal((num(job.total) * depositPercent(settings)) / 100)
}
