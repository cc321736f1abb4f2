/*
 * Draws a customer's jobs as cards and the message that takes their place when there are none.
 * Opening a card closes the profile through `leave` before the job screen is called. The overview
 * and the job history share both functions, so a change here shows in either section.
 */
import { html, type TemplateResult } from 'lit-html'
import { minutesRule } from '../../../shared/business/job-view.ts'
import { isPartMissing } from '../../../shared/business/part-missing.ts'
import type { JobRecord } from '../../../shared/business/records/job.ts'
import { screens } from '../../../shared/business/screens.ts'
import { unseen } from '../../../shared/business/unseen.ts'
import { each } from '../../../shared/ui/lists/each.ts'
import { emptyState } from '../../../shared/ui/lists/empty-state.ts'
import { stepped } from '../../../shared/ui/lists/stepped.ts'
import { jobCard } from '../../core/lists/job-card.ts'
import type { Profile } from './state.ts'

export function jobCards(jobs: readonly JobRecord[], leave: Profile['leave']): TemplateResult {
  // Fetched once and handed to all cards of this drawing.
  const minutesOf = minutesRule()
  const onOpen = ({ id }: JobRecord) => leave(() => screens.openJob?.(id))
  return html`<div class="pf-jobs" ${stepped('Jobs')}>${each(jobs, (job) => jobCard(job, { showDate: true, minutesOf, onOpen }))}</div>`
}

/** They may be among those that are on their way. */
export function noJobs(isNarrowed = false): TemplateResult {
  // An empty template instead of a message, because "no jobs" can't be claimed while part of the
  // data is missing.
  if (isPartMissing()) return html``
  // The filter message goes first; otherwise the text of `unseen`, if it gives one, replaces the
  // general sentence.
  const title = isNarrowed ? 'No jobs match these filters.' : unseen('jobs') || 'No jobs yet for this customer.'
  return emptyState({ icon: 'jobs', title, isNarrowed })
}
