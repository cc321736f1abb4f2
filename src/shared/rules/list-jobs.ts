import { minutesOf } from './clock.ts'
import { normalizeStatus, STATUSES } from './job-status.ts'
import {
  chip,
  count,
  type DateLike,
  firstSorted,
  type ListOptions,
  OLDEST,
  search,
  sorted,
  type Text,
} from './list-shared.ts'
import { digits } from './text.ts'

/** The jobs list. */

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
  if (!status && !options.query) return [...jobs]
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

type Planned = Pick<ListedJob, 'date' | 'time'>

/** An unreadable time counts as midnight. Dates are days: with so few minutes in a day, these order its jobs alone. */
const startOf = ({ date, time }: Planned) => (date ? date.getTime() + (minutesOf(time) ?? 0) : OLDEST)

export const sortJobs = <J extends Planned>(jobs: readonly J[], direction?: Text): J[] =>
  sorted(jobs, direction, startOf)

export const firstJobs = <J extends Planned>(jobs: readonly J[], most: number, direction?: Text): J[] =>
  firstSorted(jobs, most, direction, startOf)
