import { normalizeStatus, STATUSES } from '../jobs/job-status.ts'
import { minutesOf } from '../time/clock.ts'
import {
  chip,
  count,
  type DateLike,
  foldedFields,
  type ListOptions,
  OLDEST,
  phonePart,
  recordFinder,
  sorted,
  type Text,
} from './list-shared.ts'

/** The jobs list. */

export interface ListedJob {
  status?: Text
  date?: DateLike
  /** A clock label such as "8:00 AM". */
  time?: Text
  jobNumber?: string | number | null
  customer?: { name?: Text; phone?: Text } | null
  name?: Text
  service?: Text
  address?: Text
}

export const filterJobs = <J extends ListedJob>(jobs: readonly J[], options?: ListOptions) => jobFinder(jobs)(options)

/** Filters the same jobs many times. */
export function jobFinder<J extends ListedJob>(list: readonly J[]): (options?: ListOptions) => J[] {
  const jobs = [...list]
  const finder = recordFinder(
    jobs,
    ({ jobNumber, customer, name, service, address }) =>
      foldedFields(jobNumber, customer?.name, name, service, address),
    ({ customer }) => customer?.phone,
  )
  return (options = {}) => {
    const status = chip(options.status)
    const isFound = finder(options.query, phoneOf(options.query))
    return jobs.filter((job, at) => (!status || normalizeStatus(job.status) === status) && isFound(at))
  }
}

/** The digits of a text that can be a phone number or its end; shorter ones are job numbers. */
const phoneOf = (query: Text) => (/\p{L}/u.test(query ?? '') ? '' : phonePart(query, 4))

export function countByStatus(jobs: readonly Pick<ListedJob, 'status'>[]) {
  return count(jobs, STATUSES, (job) => normalizeStatus(job.status))
}

type Planned = Pick<ListedJob, 'date' | 'time'>

/** An unreadable time counts as midnight. Dates are days: with so few minutes in a day, these order its jobs alone. */
const startOf = ({ date, time }: Planned) => (date ? date.getTime() + (minutesOf(time) ?? 0) : OLDEST)

export const sortJobs = <J extends Planned>(jobs: readonly J[], direction?: Text): J[] =>
  sorted(jobs, direction, startOf)
