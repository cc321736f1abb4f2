import type { nothing, TemplateResult } from 'lit-html'
import type { JobRecord } from '../../../shared/business/records/job.ts'

/**
 * The cards of the job page. Areas add theirs when they are installed; each is drawn anew whenever the working set
 * changed and answers `nothing` for a job that it has nothing to say about.
 */
export interface JobCard {
  /** From the top of the page down. On wide screens the cards from `SIDE` on stand in the second column. */
  order: number
  /** `leave` closes the page, for what opens in its place. */
  draw(job: JobRecord, leave: () => void): TemplateResult | typeof nothing
  /** The page leaves the job, for another one or altogether. An editor that the card holds ends here. */
  left?(): void
}

export const SIDE = 50

export const jobCards: JobCard[] = []

export function provideJobCard(card: JobCard): void {
  jobCards.push(card)
  jobCards.sort((a, b) => a.order - b.order)
}
