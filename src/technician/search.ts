import { jobTitle } from '../shared/business/job-view.ts'
import { JOBS } from '../shared/business/store.ts'
import type { SearchResult } from '../shared/shell/options.ts'
import { formatShortDate } from './format.ts'
import { startLabel } from './schedule/order.ts'
import { screens } from './screens.ts'

const MOST_FOUND = 20

/** The jobs of the coming days that hold what was typed. */
export function searchVisible(typed: string): SearchResult[] {
  const wanted = typed.toLowerCase()
  return JOBS.filter((job) =>
    [job.jobNumber, job.customer.name, job.customer.phone, job.address, jobTitle(job)]
      .join(' ')
      .toLowerCase()
      .includes(wanted),
  )
    .slice(0, MOST_FOUND)
    .map((job) => ({
      kind: 'job',
      title: `#${job.jobNumber} · ${job.customer.name}`,
      subtitle: [formatShortDate(job.date), startLabel(job), jobTitle(job)].filter(Boolean).join(' · '),
      open: () => screens.openJob?.(job.id),
    }))
}
