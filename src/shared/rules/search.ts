/*
 * Matches one query against customers and jobs, scores each match and turns the hits into rows of
 * one shape for a results list. searchAdmin folds the query once, and scoreOf folds each stored
 * text before comparing, so both sides must go through the same fold. Hits are kept as records
 * with their scores until they are put in order, and only then become results. comingFirst stands
 * apart: it orders jobs by date and takes no part in the search.
 */
import { MONTHS } from './days.ts'
import { statusLabel } from './job-status.ts'
import { digits, fold } from './text.ts'

/** Finds customers and jobs by what a person types, over everything that the console holds in memory. */

export interface SearchCustomer {
  key?: string | null
  name?: string | null
  email?: string | null
  phone?: string | null
}

export interface SearchJob {
  jobNumber?: string | null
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

/**
 * Expects query to be folded already and wordStart to be the same text with a space before it. For
 * "ann", "Ann Lee" and "Mary Ann" give 2, "Joanna" gives 1, and an empty or absent text gives 0.
 */
function scoreOf(text: string | null | undefined, query: string, wordStart: string): number {
  if (!text) return 0
  const folded = fold(text)
  if (folded.startsWith(query) || folded.includes(wordStart)) return 2
  return folded.includes(query) ? 1 : 0
}

const joined = (parts: (string | null | undefined)[]) => parts.filter(Boolean).join(' · ')

function customerResult(customer: SearchCustomer, score: number): SearchResult {
  const { name, email, phone, key } = customer
  // Falls through empty strings as well as null, so a customer without a name is titled by email,
  // and one without a key is identified by email or name.
  return {
    kind: 'customer',
    key: key || email || name || '',
    title: name || email || '',
    subtitle: joined([phone, email]),
    score,
  }
}

function dayText(date: Date | null | undefined): string {
  // An invalid Date is still truthy, so its time has to be checked too; joined then drops the
  // empty text.
  if (!date || Number.isNaN(date.getTime())) return ''
  return `${MONTHS[date.getMonth()]?.slice(0, 3)} ${date.getDate()}`
}

function jobResult(job: SearchJob, score: number): SearchResult {
  const number = String(job.jobNumber ?? '')
  return {
    kind: 'job',
    key: number,
    title: `#${number} · ${job.service ?? ''}`,
    subtitle: joined([job.customer?.name, dayText(job.date), job.status && statusLabel(job.status)]),
    score,
  }
}

/** What is to be done before what was done: the next job first, then those without a day, then the past from its end. */
export function comingFirst<J extends { date?: Date | null }>(jobs: readonly J[], today: Date): J[] {
  const now = today.getTime()
  // Splits the number line: upcoming jobs lie below it by their distance from today, undated ones
  // exactly on it, past ones above it by their age. With days as units, tomorrow is 1, no date is
  // M, yesterday M + 1 and last week M + 7.
  const behindAll = Number.MAX_SAFE_INTEGER / 2
  const place = (date: Date | null | undefined) => {
    const ahead = date ? date.getTime() - now : behindAll
    return ahead < 0 ? behindAll - ahead : ahead
  }
  // The first map builds a new array, so sorting leaves the caller's list as it was; jobs with
  // equal places keep their order.
  return jobs
    .map((job) => ({ job, at: place(job.date) }))
    .sort((a, b) => a.at - b.at)
    .map(({ job }) => job)
}

/** The best results first: word starts before other matches, and customers before jobs. */
export function searchAdmin(
  query: string,
  customers?: readonly SearchCustomer[] | null,
  jobs?: readonly SearchJob[] | null,
  limit = 20,
): SearchResult[] {
  const wanted = fold(query)
  if (wanted.length < 2) return []
  const wordStart = ` ${wanted}`
  const wantedDigits = digits(query)
  // With fewer than three digits a query would match nearly every phone number.
  const byPhone = wantedDigits.length >= 3

  const foundCustomers: { record: SearchCustomer; score: number }[] = []
  for (const record of customers ?? []) {
    let score = Math.max(scoreOf(record.name, wanted, wordStart), scoreOf(record.email, wanted, wordStart))
    // A phone match counts as much as a word start, wherever in the number the digits stand.
    if (byPhone && score < 2 && digits(record.phone).includes(wantedDigits)) score = 2
    if (score > 0) foundCustomers.push({ record, score })
  }
  const foundJobs: { record: SearchJob; score: number }[] = []
  for (const record of jobs ?? []) {
    const score = Math.max(
      scoreOf(record.jobNumber, wanted, wordStart),
      scoreOf(record.service, wanted, wordStart),
      scoreOf(record.customer?.name, wanted, wordStart),
    )
    if (score > 0) foundJobs.push({ record, score })
  }

  const results: SearchResult[] = []
  // One pass for each score. Within a pass, records keep the order in which they were given, and
  // the final cut at the limit drops inner matches of jobs first.
  for (const level of [2, 1]) {
    for (const { record, score } of foundCustomers) if (score === level) results.push(customerResult(record, score))
    for (const { record, score } of foundJobs) if (score === level) results.push(jobResult(record, score))
  }
  return results.slice(0, limit)
}
