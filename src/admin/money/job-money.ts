import type { TemplateResult } from 'lit-html'
import { staffTotals } from '../../shared/business/job-view.ts'
import { fmt } from '../../shared/business/money.ts'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { formatMoney } from '../../shared/rules/locale.ts'
import { totalsBlock } from '../../shared/ui/totals.ts'

const ALWAYS_SEEN = ['total', 'paid', 'due']

/** What the job comes to. Whoever collects has to know how much, also where amounts are hidden. */
export function jobMoney(job: JobRecord): TemplateResult {
  return totalsBlock(staffTotals(job), {
    fmt: (amount, { kind }) => (ALWAYS_SEEN.includes(kind) ? formatMoney(amount) : fmt(amount)),
  })
}
