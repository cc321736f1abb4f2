/*
 * Matches typed text against the jobs in the store and turns the hits into entries that open their
 * job.
 */
import { jobTitle } from '../shared/business/job-view.ts'
import { JOBS } from '../shared/business/store.ts'
import { foldedFields, recordFinder } from '../shared/rules/lists/list-shared.ts'
import type { SearchResult } from '../shared/shell/options.ts'
import { formatShortDate, startLabel } from './format.ts'
import { screens } from './screens.ts'

const MOST_FOUND = 20

/** The jobs of the coming days that hold what was typed. */
export function searchVisible(typed: string): SearchResult[] {
  const finder = recordFinder(
    JOBS,
    (job) => foldedFields(job.jobNumber, job.customer.name, job.address, jobTitle(job)),
    (job) => job.customer.phone,
  )
  const isFound = finder(typed)
  // The finder knows a job by its position in JOBS, so this must filter that same list: reordering
  // it first would pair the answers with other jobs.
  return JOBS.filter((_, at) => isFound(at))
    .slice(0, MOST_FOUND)
    .map((job) => ({
      kind: 'job',
      title: `#${job.jobNumber} · ${job.customer.name}`,
      subtitle: [!job.undated && formatShortDate(job.date), startLabel(job), jobTitle(job)].filter(Boolean).join(' · '),
      open: () => screens.openJob?.(job.id),
    }))
}
