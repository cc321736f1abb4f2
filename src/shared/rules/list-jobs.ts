import { minutesOf } from './clock.ts'
import { dayNumber } from './days.ts'
import { normalizeStatus, STATUSES } from './job-status.ts'
import { chip, count, type DateLike, type ListOptions, OLDEST, search, sorted, type Text } from './list-shared.ts'
import { digits } from './text.ts'

/** The jobs list. */

const DAY_MINUTES = 1440

export interface ListedJob {
  status?: Text
  date?: DateLike
  /** A clock label such as "8:00 AM". */
  time?: Text
  jobNumber?: string | number | null
  customer?: { name?: Text; phone?: Text } | null
  service?: Text
  address?: Text
}

export function filterJobs<J extends ListedJob>(jobs: readonly J[], options: ListOptions = {}): J[] {
  const status = chip(options.status)
  const found = search(options.query)
  const phone = phoneOf(options.query)
  return jobs.filter(
    (job) =>
      (!status || normalizeStatus(job.status) === status) &&
      (found(job.jobNumber, job.customer?.name, job.service, job.address) ||
        (phone && digits(job.customer?.phone).includes(phone))),
  )
}

/** The digits of a text that can be a phone number or its end; shorter ones are job numbers. */
function phoneOf(query: Text): string {
  const found = digits(query)
  return found.length >= 4 && !/\p{L}/u.test(query ?? '') ? found : ''
}

export function countByStatus(jobs: readonly Pick<ListedJob, 'status'>[]) {
  return count(jobs, STATUSES, (job) => normalizeStatus(job.status))
}

/** An unreadable time counts as midnight. */
export function sortJobs<J extends Pick<ListedJob, 'date' | 'time'>>(jobs: readonly J[], direction?: Text): J[] {
  return sorted(jobs, direction, (job) =>
    job.date ? dayNumber(job.date) * DAY_MINUTES + (minutesOf(job.time) ?? 0) : OLDEST,
  )
}
