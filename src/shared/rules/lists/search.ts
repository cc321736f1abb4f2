import { type PhoneOwner, phoneLines } from '../customers/phones.ts'
import { statusLabel } from '../jobs/job-status.ts'
import { MONTHS } from '../time/days.ts'
import { joined } from '../values/text.ts'
import { foldedFields, foldedQuery, phoneDigitsOf, phonePart, searchTexts } from './list-shared.ts'

/** Finds customers and jobs by what a person types, over everything that the console holds in memory. */

export interface SearchCustomer {
  key?: string | null
  name?: string | null
  email?: string | null
  phone?: string | null
  /** Where it is at hand: whoever calls may have another number than the first. */
  record?: PhoneOwner
}

export interface SearchJob {
  jobNumber?: string | null
  name?: string | null
  service?: string | null
  customer?: { name?: string | null } | null
  date?: Date | null
  status?: string | null
}

export interface SearchResult {
  kind: 'customer' | 'job'
  key: string
  title: string
  subtitle: string
  /** 2 for a match at the start of a word, 1 inside one. */
  score: number
}

/** Each field begins on a line of its own. */
const lines = (...fields: unknown[]) => `\n${foldedFields(...fields)}`

function scoreOf(text: string, query: string): number {
  if (!text.includes(query)) return 0
  return text.includes(`\n${query}`) || text.includes(` ${query}`) ? 2 : 1
}

function customerResult(customer: SearchCustomer, score: number): SearchResult {
  const { name, email, phone, key } = customer
  return {
    kind: 'customer',
    key: key || email || name || '',
    title: name || email || '',
    subtitle: joined([phone, email]),
    score,
  }
}

function dayText(date: Date | null | undefined): string {
  if (!date || Number.isNaN(date.getTime())) return ''
  return `${MONTHS[date.getMonth()]?.slice(0, 3)} ${date.getDate()}`
}

function jobResult(job: SearchJob, score: number): SearchResult {
  const number = String(job.jobNumber ?? '')
  return {
    kind: 'job',
    key: number,
    title: `#${number} · ${job.name || (job.service ?? '')}`,
    subtitle: joined([job.customer?.name, dayText(job.date), job.status && statusLabel(job.status)]),
    score,
  }
}

/** What is to be done before what was done: the next job first, then those without a day, then the past from its end. */
export function comingFirst<J extends { date?: Date | null }>(jobs: readonly J[], today: Date): J[] {
  const now = today.getTime()
  const behindAll = Number.MAX_SAFE_INTEGER / 2
  const place = (date: Date | null | undefined) => {
    const ahead = date ? date.getTime() - now : behindAll
    return ahead < 0 ? behindAll - ahead : ahead
  }
  return jobs
    .map((job) => ({ job, at: place(job.date) }))
    .sort((a, b) => a.at - b.at)
    .map(({ job }) => job)
}

type Search = (query: string, limit?: number) => SearchResult[]

export const searchAdmin = (
  query: string,
  customers?: readonly SearchCustomer[] | null,
  jobs?: readonly SearchJob[] | null,
  limit?: number,
) => adminSearch(customers ?? [], jobs ?? [])(query, limit)

/**
 * Searches the same records many times. The best results come first: word starts before other matches, and customers
 * before jobs.
 */
export function adminSearch(customers: readonly SearchCustomer[], jobs: readonly SearchJob[]): Search {
  const customerText = searchTexts(customers, ({ name, email }) => lines(name, email))
  const phone = searchTexts(customers, ({ phone, record }) => phoneDigitsOf(record ? phoneLines(record) : phone))
  const jobText = searchTexts(jobs, ({ jobNumber, name, service, customer }) =>
    lines(jobNumber, name, service, customer?.name),
  )

  return (query, limit = 20) => {
    const wanted = foldedQuery(query)
    if (wanted.length < 2) return []
    const number = phonePart(query)
    const isCalled = (at: number) => number !== '' && phone(at).includes(number)

    const customerScores = customers.map((_, at) => (isCalled(at) ? 2 : scoreOf(customerText(at), wanted)))
    const jobScores = jobs.map((_, at) => scoreOf(jobText(at), wanted))
    const results: SearchResult[] = []
    for (const level of [2, 1]) {
      const first = <T>(records: readonly T[], scores: number[]) =>
        records.filter((_, at) => scores[at] === level).slice(0, limit)
      results.push(...first(customers, customerScores).map((customer) => customerResult(customer, level)))
      results.push(...first(jobs, jobScores).map((job) => jobResult(job, level)))
    }
    return results.slice(0, limit)
  }
}
