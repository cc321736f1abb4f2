/*
 * Lists a customer's jobs with four dropdown filters and shows them a page at a time. The chosen
 * filters and the current length live in the module's `choice`, so they outlast redraws and must
 * be reset with `showAllJobs` when another customer opens. A pick or a request for more goes
 * through `change`, which updates `choice` and reports the change to the store. `history` then
 * filters and cuts the list afresh when it is drawn.
 */
import { html, type TemplateResult } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import { jobPlaceText } from '../../../shared/business/job-view.ts'
import { jobService } from '../../../shared/business/package-names.ts'
import { missingNotice } from '../../../shared/business/part-missing.ts'
import type { JobRecord } from '../../../shared/business/records/job.ts'
import { changed } from '../../../shared/business/store.ts'
import { statusLabel } from '../../../shared/rules/jobs/job-status.ts'
import { asDropdown } from '../../../shared/ui/fields/dropdown.ts'
import { showMore } from '../../../shared/ui/lists/show-more.ts'
import { jobCards, noJobs } from './jobs.ts'
import type { Profile } from './state.ts'

/** All jobs of the customer, narrowed by what they had in common. */

const FILTERS = {
  status: { label: 'Status', textsOf: (job: JobRecord) => [statusLabel(job.status)] },
  vehicle: { label: 'Vehicle', textsOf: ({ vehicleNames }: JobRecord) => (vehicleNames.length ? vehicleNames : ['—']) },
  address: { label: 'Address', textsOf: (job: JobRecord) => [jobPlaceText(job)] },
  service: { label: 'Service Type', textsOf: (job: JobRecord) => [jobService(job)] },
}
type Filter = keyof typeof FILTERS
/**
 * Sets both the order of the dropdowns on the page and the filters that each job is checked
 * against.
 */
const KEYS = Object.keys(FILTERS) as Filter[]

const PAGE = 12
/**
 * An empty string means no filter; it is also the value of the "All" option.
 */
const ALL = { status: '', vehicle: '', address: '', service: '' }
const choice = { ...ALL, length: PAGE }

export function showAllJobs(): void {
  Object.assign(choice, ALL, { length: PAGE })
}

export function history({ jobs, leave }: Profile): TemplateResult {
  // A job must pass all four filters, and an unset one lets it through. Since `textsOf` returns a
  // list, a job with two vehicles is found under either name, and one without vehicles under "—".
  const found = jobs.filter((job) =>
    KEYS.every((key) => !choice[key] || FILTERS[key].textsOf(job).includes(choice[key])),
  )
  const shown = found.slice(0, choice.length)
  return html`<div class="stack-4">
    <div class="pf-filters">${KEYS.map((key) => filter(key, jobs))}</div>
    ${missingNotice('jobs')}
    ${shown.length ? jobCards(shown, leave) : noJobs(jobs.length > 0)}
    ${showMore({
      shown: shown.length,
      total: found.length,
      things: 'jobs',
      byScrolling: true,
      onMore: () => change({ length: choice.length + PAGE }),
    })}
  </div>`
}

/**
 * The order of the sources matters. Picking a filter sends no `length`, so the list falls back to
 * 12; asking for more sends one that overrides it, so 12 becomes 24 and the filters stay.
 */
function change(to: Partial<typeof choice>): void {
  Object.assign(choice, { length: PAGE }, to)
  changed()
}

/**
 * Options come from all jobs, not from those left by the other filters, and the set removes
 * duplicates. `live` compares with the actual state of the option in the page, so a selection made
 * by the user is still corrected when it differs from `choice`.
 */
function filter(key: Filter, jobs: readonly JobRecord[]): TemplateResult {
  const { label, textsOf } = FILTERS[key]
  // A choice stays on offer, also when a change took away its last job.
  const texts = new Set([choice[key], ...jobs.flatMap(textsOf)].filter(Boolean))
  return html`<div class="fld">
    <label for="pf-filter-${key}">${label}</label>
    <select id="pf-filter-${key}" @change=${(event: Event) => change({ [key]: (event.target as HTMLSelectElement).value })} ${asDropdown()}>
      <option value="" .selected=${live(!choice[key])}>All</option>
      ${[...texts].map((text) => html`<option value=${text} .selected=${live(text === choice[key])}>${text}</option>`)}
    </select>
  </div>`
}
