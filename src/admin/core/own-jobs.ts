import { html, nothing, type TemplateResult } from 'lit-html'
import { isPartMissing } from '../../shared/business/part-missing.ts'
import { canDo, seesAllJobs } from '../../shared/business/person.ts'
import {
  customerStage,
  type ListedCustomer,
  STAGES,
  type Stage,
  type StagedJob,
} from '../../shared/rules/lists/lists.ts'
import { noticeBar } from '../../shared/ui/layers/notice.ts'

/** What can't be told to somebody who sees only their own jobs, and how the pages say so. */

const OWN = "You can't see every job, so only your own are counted here."
const NONE = "You can't see jobs, so none are counted here."

export function ownJobsNotice(): TemplateResult | typeof nothing {
  if (seesAllJobs()) return nothing
  return html`<div class="missing-notice">
    ${noticeBar({ tone: 'warn', text: canDo('jobs', 'view') ? OWN : NONE })}
  </div>`
}

/** A customer's stage, or nothing where it follows from jobs that aren't here. */
export function knownStage(customer: ListedCustomer, jobs: readonly StagedJob[]): Stage | null {
  const stage = customerStage(customer, jobs)
  // One completed job is enough, whatever the others are.
  const isKnown = customer.stage || stage === 'existing' || (seesAllJobs() && !isPartMissing())
  return isKnown ? stage : null
}

/** The stages that customers can be chosen by. "Contacted" is only ever set by hand. */
export const knownStages = (): readonly Stage[] => (seesAllJobs() ? STAGES : ['contacted'])
