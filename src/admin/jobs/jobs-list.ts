/*
 * Draws the list of jobs with its search, sorting, status chips and, under one of the chips, the
 * online booking requests. `list` holds the customer, the query and the direction, `filter` the
 * chosen chip; `view` reads both at each drawing. Jobs are sorted and counted first, then narrowed
 * by status and query, and only the first of them are drawn. `openJobsOf` sets the same state from
 * outside before it switches to this view.
 */
import { unseen } from '../../shared/business/unseen.ts'
import './jobs-list.css'
import { html, nothing, render, type TemplateResult } from 'lit-html'
import { minutesRule } from '../../shared/business/job-view.ts'
import { isPartMissing, missingNotice, onceAllIsThere } from '../../shared/business/part-missing.ts'
import { canDo } from '../../shared/business/person.ts'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { screens } from '../../shared/business/screens.ts'
import { findCustomer, JOBS, oncePerChange } from '../../shared/business/store.ts'
import { STATUSES, statusLabel } from '../../shared/rules/jobs/job-status.ts'
import { countByStatus, customerJobs, jobFinder, sortJobs } from '../../shared/rules/lists/lists.ts'
import { searchField } from '../../shared/ui/fields/search-field.ts'
import { noticeBar } from '../../shared/ui/layers/notice.ts'
import { each } from '../../shared/ui/lists/each.ts'
import { type EmptyStateOptions, emptyState } from '../../shared/ui/lists/empty-state.ts'
import { stepped } from '../../shared/ui/lists/stepped.ts'
import { pageHead } from '../../shared/ui/page/page-head.ts'
import { jobCard } from '../core/lists/job-card.ts'
import { ListChoice } from '../core/lists/list-choice.ts'
import { type Direction, sortButton } from '../core/lists/list-controls.ts'
import { ListFilter } from '../core/lists/list-filter.ts'
import { alertsOf } from '../core/slots/alerts.ts'
import { switchView, type View } from '../core/views.ts'

/** Every job that the person may see, and the booking requests that wait for an answer. */
export const jobsView: View = {
  follows: null,
  draw: (host) => render(view(), host),
  opened: () => list.toTop(),
  drawsAhead: true,
}

const list = new ListChoice(24, { customerId: '', query: '', direction: 'desc' as Direction })
/**
 * `bookings` is no job status; it shares the row of chips but brings its own count and its own
 * cards.
 */
const filter = new ListFilter(list, {
  label: 'Filter jobs',
  values: [...STATUSES, 'bookings'],
  nameOf: (value) => (value === 'bookings' ? 'Online bookings' : statusLabel(value)),
  storedAs: 'tovrena.jobs.filter',
})

/** Shows the jobs of one customer. */
export async function openJobsOf(customerId: string): Promise<void> {
  // An earlier chip or search could hide jobs of this customer, so both are cleared; the direction
  // stays. The state is set before the switch, so that the view opens already narrowed.
  filter.now = 'all'
  Object.assign(list.now, { customerId, query: '' })
  await switchView('jobs')
}

function view(): TemplateResult {
  const { customerId, query, direction } = list.now
  // The jobs of one customer are sorted and counted at each drawing, while the full list comes
  // from `allJobs`, which keeps one result for each direction until the store changes.
  const { choose, counts } = customerId ? inOrder(jobsOf(customerId), direction) : allJobs[direction]()
  // The counts are taken before the search is applied, so the numbers on the chips do not move
  // while somebody types.
  const countOf = (status: typeof filter.now) =>
    status === 'bookings' ? requests()?.ids().length : onceAllIsThere(counts[status])
  const tools = html`${searchField({
    id: 'jobs-search',
    label: 'Search jobs',
    placeholder: 'Search jobs, customers, cities',
    value: query,
    onInput: list.search,
  })}
  ${sortButton('jobs-sort', direction, (direction) => list.change({ direction }))} ${filter.chips(countOf)}`
  // Booking requests take the place of the job cards and do not pass through `choose`, so neither
  // the query nor the customer narrows them.
  return html`${pageHead({ title: 'All Jobs', filters: tools })}
    ${customerId ? customerBanner() : nothing} ${filter.now === 'bookings' ? requestCards() : html`${missingNotice('jobs')} ${cards(choose({ status: filter.now, query }))}`}`
}

/**
 * `choose` searches a list that is already sorted, so a keystroke costs no new sorting.
 */
const inOrder = (jobs: readonly JobRecord[], direction: Direction) => ({
  choose: jobFinder(sortJobs(jobs, direction)),
  counts: countByStatus(jobs),
})
/** Sorted once after a change, not at every keystroke. */
const allJobs = {
  desc: oncePerChange(() => inOrder(JOBS, 'desc')),
  asc: oncePerChange(() => inOrder(JOBS, 'asc')),
}
/**
 * The email goes along with the id; for a customer who is not in the store it is undefined.
 */
const jobsOf = (id: string) => customerJobs({ id, email: findCustomer(id)?.email }, JOBS)

function customerBanner(): TemplateResult {
  const customer = findCustomer(list.now.customerId)
  // Clearing removes only the customer; the query, the chip and the direction stay.
  return html`<div id="jobs-filter-banner" class="jl-banner">
    ${noticeBar({
      icon: 'user',
      text: html`Showing jobs for
        <strong id="jobs-filter-name">${customer?.full_name || customer?.business_name}</strong>`,
      action: { label: 'Clear filter', onPress: () => list.change({ customerId: '' }) },
    })}
  </div>`
}

/**
 * This is undefined when nothing supplies booking requests, so the callers use `?.` and then show
 * no count and no cards.
 */
const requests = () => alertsOf('booking-requests')

function requestCards(): TemplateResult {
  const found = requests()?.cards() ?? []
  return found.length
    ? html`<div class="stack-2 jl-requests">${found}</div>`
    : empty({ title: 'No new booking requests', isNarrowed: true })
}

function cards(found: readonly JobRecord[]): TemplateResult {
  if (!found.length) {
    // It may be among those that are on their way.
    if (isPartMissing()) return html``
    // The store has jobs, so it is the filter or the search that leaves none. Only an empty store
    // gets the text for a first start, with a button if the person may create jobs and there is a
    // screen for it.
    if (JOBS.length) return empty({ title: 'No jobs match this filter', isNarrowed: true })
    const create = canDo('jobs', 'create') && screens.openNewJob
    return empty({
      title: unseen('jobs') || 'No jobs yet',
      button: create ? { label: 'New job', icon: 'plus', onPress: () => create() } : undefined,
    })
  }
  // Fetched once for each drawing and shared by all its cards.
  const minutesOf = minutesRule()
  // `first` picks the cards to draw now, while `more` is given the full number found.
  return html`<div class="card-grid" id="jobs-list" ${stepped('Jobs')}>
      ${each(list.first(found), (job) => jobCard(job, { showDate: true, minutesOf }))}
    </div>
    ${list.more(found.length, 'jobs')}`
}

/**
 * The id and the icon are the same for each empty state of this list.
 */
const empty = (options: Omit<EmptyStateOptions, 'id' | 'icon'>) =>
  emptyState({ id: 'jobs-empty', icon: 'jobs', ...options })
