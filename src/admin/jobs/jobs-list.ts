import './jobs-list.css'
import { html, nothing, render, type TemplateResult } from 'lit-html'
import { minutesRule } from '../../shared/business/job-view.ts'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { isRestMissing, onceAllIsThere, restNotice } from '../../shared/business/rest.ts'
import { findCustomer, JOBS } from '../../shared/business/store.ts'
import { deviceStore } from '../../shared/platform/device-store.ts'
import { STATUSES, statusLabel } from '../../shared/rules/job-status.ts'
import { countByStatus, customerJobs, filterJobs, sortJobs } from '../../shared/rules/lists.ts'
import { debounce } from '../../shared/ui/debounce.ts'
import { emptyState } from '../../shared/ui/empty-state.ts'
import { filters } from '../../shared/ui/filters.ts'
import { noticeBar } from '../../shared/ui/notice.ts'
import { pageHead } from '../../shared/ui/page-head.ts'
import { searchField } from '../../shared/ui/search-field.ts'
import { showMore } from '../../shared/ui/show-more.ts'
import { alertsOf } from '../core/alerts.ts'
import { jobCard } from '../core/job-card.ts'
import { type Direction, sortButton, storedFilter } from '../core/list-controls.ts'
import { redraw, switchView, type View } from '../core/views.ts'

/** Every job that the person may see, and the booking requests that wait for an answer. */
export const jobsView: View = {
  draw: (host) => render(view(), host),
  opened: () => {
    list.length = PAGE
  },
}

const FILTERS = ['all', ...STATUSES, 'bookings'] as const
type Filter = (typeof FILTERS)[number]

const FILTER_KEY = 'tovrena.jobs.filter'
/** Cards drawn at first, about a screen of them, and whenever somebody comes to their end. */
const PAGE = 18

const list = { customerId: '', query: '', direction: 'desc' as Direction, length: PAGE }

/** The choice stays on the device. */
const jobsFilter = () => storedFilter<Filter>(FILTER_KEY, FILTERS)

/** A changed list is read from its top. */
function change(choice: Partial<typeof list>): void {
  Object.assign(list, { length: PAGE }, choice)
  redraw()
}

function setJobsFilter(filter: Filter): void {
  deviceStore.set(FILTER_KEY, filter)
  change({})
}

/** Shows the jobs of one customer. */
export async function openJobsOf(customerId: string): Promise<void> {
  deviceStore.set(FILTER_KEY, 'all')
  Object.assign(list, { customerId, query: '' })
  await switchView('jobs')
}

function view(): TemplateResult {
  const jobs = baseList()
  const filter = jobsFilter()
  const tools = html`${searchField({
    id: 'jobs-search',
    label: 'Search jobs',
    placeholder: 'Search jobs, customers, cities',
    value: list.query,
    onInput: search,
  })}
  ${sortButton('jobs-sort', list.direction, (direction) => change({ direction }))} ${chips(jobs, filter)}`
  return html`${pageHead({ title: 'All Jobs', filters: tools })}
    ${list.customerId ? customerBanner() : nothing} ${filter === 'bookings' ? requests() : html`${restNotice('jobs')} ${cards(jobs, filter)}`}`
}

const redrawSoon = debounce(redraw, 120)

function search(text: string): void {
  list.query = text
  list.length = PAGE
  redrawSoon()
}

function baseList(): readonly JobRecord[] {
  if (!list.customerId) return JOBS
  return customerJobs({ id: list.customerId, email: findCustomer(list.customerId)?.email }, JOBS)
}

function customerBanner(): TemplateResult {
  const customer = findCustomer(list.customerId)
  return html`<div id="jobs-filter-banner" class="jl-banner">
    ${noticeBar({
      icon: 'user',
      text: html`Showing jobs for
        <strong id="jobs-filter-name">${customer?.full_name || customer?.business_name}</strong>`,
      action: { label: 'Clear filter', onPress: () => change({ customerId: '' }) },
    })}
  </div>`
}

function chips(jobs: readonly JobRecord[], chosen: Filter): TemplateResult {
  const counts = countByStatus(jobs)
  const bookings = alertsOf('booking-requests')
  return filters<Filter>({
    label: 'Filter jobs',
    value: chosen,
    onPick: setJobsFilter,
    filters: [
      { value: 'all', label: 'All', count: onceAllIsThere(counts.all) },
      ...STATUSES.map((status) => ({
        value: status,
        label: statusLabel(status),
        count: onceAllIsThere(counts[status]),
      })),
      ...(bookings ? [{ value: 'bookings' as const, label: 'Online bookings', count: bookings.ids().length }] : []),
    ],
  })
}

function requests(): TemplateResult {
  const found = alertsOf('booking-requests')?.cards() ?? []
  return found.length ? html`<div class="jl-requests">${found}</div>` : empty('No new booking requests')
}

function cards(jobs: readonly JobRecord[], status: Filter): TemplateResult {
  const found = sortJobs(filterJobs(jobs, { status, query: list.query }), list.direction)
  if (!found.length) {
    // It may be among those that are on their way.
    if (isRestMissing()) return html``
    return empty(JOBS.length ? 'No jobs match this filter' : 'No jobs yet — tap + ADD to create one')
  }
  const minutesOf = minutesRule()
  const shown = Math.min(found.length, list.length)
  return html`<div class="jc-grid" id="jobs-list">
      ${found.slice(0, shown).map((job) => jobCard(job, { showDate: true, minutesOf }))}
    </div>
    ${showMore({
      shown,
      total: found.length,
      things: 'jobs',
      byScrolling: true,
      onMore: () => change({ length: list.length + PAGE }),
    })}`
}

const empty = (title: string) => emptyState({ id: 'jobs-empty', icon: 'jobs', title })
