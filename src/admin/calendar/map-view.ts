/*
 * Draws the jobs of the map period as numbered pins, with a row for each job beneath the map.
 * renderMapView replaces the shared host element, job list and occasion, paints at once with the
 * coordinates already known, then starts the search for the rest. The search loads the map
 * library, asks for one job's place at a time and paints after each reply, so pins appear one by
 * one. Drawing runs through paint, which reads the shared variables, so they have to be set before
 * it is called.
 */
import { unseen } from '../../shared/business/unseen.ts'
import './map-view.css'
import { html, nothing, render, type TemplateResult } from 'lit-html'
import { hasTime, jobPlace, jobTime } from '../../shared/business/job-view.ts'
import { currentPrefs } from '../../shared/business/preferences.ts'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { screens } from '../../shared/business/screens.ts'
import { APP_CONFIG } from '../../shared/platform/config.ts'
import { loadMaps } from '../../shared/platform/maps.ts'
import { oneAtATime } from '../../shared/platform/one-at-a-time.ts'
import { calendarPeriod } from '../../shared/rules/calendar/calendar-period.ts'
import { cityFromAddress, formatAddressLine } from '../../shared/rules/customers/address-line.ts'
import { statusSlug } from '../../shared/rules/jobs/job-status.ts'
import { minutesOf } from '../../shared/rules/time/clock.ts'
import { dayNumber, WEEKDAYS } from '../../shared/rules/time/days.ts'
import { emptyState } from '../../shared/ui/lists/empty-state.ts'
import { statusBadge } from '../core/lists/status-badge.ts'
import { findJobPoint, findPoint, forgetFailures, isToBeFound, jobPoint } from './job-coordinates.ts'
import { type Pin, PinMap } from './pin-map.ts'
import { state } from './state.ts'
import { calVisibleJobs } from './visible-jobs.ts'

/** The week's jobs on a map, numbered by time of day, with a list of all of them below. */

/** After so many questions without an answer the service is left alone until somebody comes back to the map. */
const MOST_SILENT = 3
/** It answers nothing to those who ask too fast. */
const PAUSE_MS = 1000

/**
 * Keys are what statusSlug returns. Values stay bare variable names, because rows wrap them in
 * var() while pins look them up with getPropertyValue.
 */
const TONES: Record<string, string> = {
  quote: '--st-quote',
  confirmed: '--st-scheduled',
  inprogress: '--st-progress',
  completed: '--st-completed',
  cancelled: '--st-canceled',
}

let area: HTMLElement
let jobs: JobRecord[] = []
/** Changes with everything that makes the map move to its pins. */
let occasion = ''
/**
 * Part of the occasion, so coming back to the same days and filters still gives a new occasion,
 * and a settled map moves to its pins once more.
 */
let openings = 0
let map: PinMap | null = null
let unavailable = false
let tapped: string | null = null

/** Called when the person comes to the map from another view. */
export function resetFailures(): void {
  forgetFailures()
  openings += 1
  tapped = null
}

export function renderMapView(host: HTMLElement): void {
  const { start, end } = calendarPeriod('map', state, currentPrefs.cal.week_start)
  area = host
  jobs = byClock(calVisibleJobs(start, end))
  // Choosing another person or week changes this string and frees the map to move. A redraw in
  // which only the jobs changed keeps it, so a settled map stays put.
  occasion = JSON.stringify([openings, dayNumber(start), dayNumber(end), state.calAssigned, state.calHide])
  paint()
  void findPlaces()
}

document.addEventListener('tovrena:theme', () => paint())
document.addEventListener('tovrena:maps-refused', () => {
  map = null
  unavailable = true
  paint()
})

/** Goes on with the newest drawing's jobs while it runs. */
const findPlaces = oneAtATime(async () => {
  try {
    const maps = await loadMaps()
    unavailable = !maps
    // The canvas has to be visible again before a map is made in it, as an earlier refusal may
    // have hidden it.
    paint()
    if (!maps) return
    map ??= new PinMap(maps, area.querySelector<HTMLElement>('.cm-canvas')!)
    // The paint above had no map yet on the first run; this one puts the places already known on
    // it.
    paint()
    let silent = 0
    // Only unanswered questions in a row count. With no, no, yes, no, no, no the counter runs 1,
    // 2, 0, 1, 2, 3 and the loop ends after the sixth. nextJob reads the shared list each time, so
    // a redraw during the search changes what is asked next.
    for (let job = nextJob(); job && silent < MOST_SILENT; job = nextJob()) {
      const isAnswered = await findJobPoint(job)
      silent = isAnswered ? 0 : silent + 1
      paint()
      if (!isAnswered) await new Promise((resolve) => setTimeout(resolve, PAUSE_MS))
    }
    if (!jobs.some(jobPoint)) await showTown()
    // Settling waits for the end of the search, so that the map can keep widening to each new pin
    // until then.
    map?.settle()
  } catch (error) {
    console.error('[calendar-map] geocoding failed', error)
  }
})

const isOnScreen = () => area.isConnected && !area.closest('[hidden]')
const nextJob = () => (isOnScreen() ? jobs.find(isToBeFound) : undefined)

async function showTown(): Promise<void> {
  // This state is the one in the postal address and hides the calendar's state inside the
  // function.
  const { address, city, state, zip } = (APP_CONFIG.settings ?? {}) as Record<string, string | null>
  // An address that already names its city is taken as it stands; otherwise the line is put
  // together from its parts.
  const whole = city && address?.includes(city) ? address : formatAddressLine({ street: address, city, state, zip })
  const point = await findPoint(whole)
  if (point) map?.showTown(point)
}

/** Jobs of all days in one order; those without a time come last. */
function byClock(list: readonly JobRecord[]): JobRecord[] {
  const minutes = (job: JobRecord) => (hasTime(job) ? minutesOf(job.time) : null) ?? Number.POSITIVE_INFINITY
  return list
    .map((job) => ({ job, at: minutes(job) }))
    .sort((a, b) => (a.at === b.at ? 0 : a.at - b.at))
    .map(({ job }) => job)
}

function paint(): void {
  // A theme change can arrive before the map view was ever drawn.
  if (!area) return
  let last = 0
  // Only jobs with a known point use up a number: of three jobs with the second not located, the
  // numbers are 1, null, 2. Later numbers move up when its place is found.
  const numbers = new Map(jobs.map((job) => [job, jobPoint(job) ? ++last : null]))
  render(view(numbers), area)
  if (!map) return
  try {
    map.show(
      jobs.flatMap((job) => pinOf(job, numbers.get(job) ?? null) ?? []),
      occasion,
    )
  } catch (error) {
    console.error('[calendar-map] paint failed', error)
    // Dropping the map lets the next search make a new one, while the list is drawn again with the
    // notice above it.
    map = null
    unavailable = true
    render(view(numbers), area)
  }
}

const toneOf = (job: JobRecord) => TONES[statusSlug(job.status)] ?? '--st-scheduled'

function pinOf(job: JobRecord, number: number | null): Pin | null {
  const point = jobPoint(job)
  if (!point || number === null) return null
  return { point, number, title: `${when(job)} · ${job.customer.name}`, tone: toneOf(job), onTap: () => mark(job) }
}

/** Shows which row belongs to a pin. */
function mark(job: JobRecord): void {
  // Must be set before the paint, since the row gets the class that is looked for below only while
  // drawing.
  tapped = job.id
  paint()
  area.querySelector('.cm-row.is-on')?.scrollIntoView({ block: 'nearest' })
}

function view(numbers: ReadonlyMap<JobRecord, number | null>): TemplateResult {
  // The canvas is hidden and not taken out, because the map lives inside that element across
  // redraws.
  return html`<div class="cm-map">
      <div class="cm-canvas" ?hidden=${unavailable}></div>
      ${unavailable ? html`<div role="status">${emptyState({ icon: 'map', title: 'Map unavailable' })}</div>` : nothing}
    </div>
    <div class="lists-grid cm-list">
      ${jobs.length ? jobs.map((job) => row(job, numbers.get(job) ?? null)) : emptyState({ icon: 'jobs', title: unseen('jobs') || 'No jobs in this period.' })}
    </div>`
}

function row(job: JobRecord, number: number | null): TemplateResult {
  return html`<button
    type="button"
    class="row cm-row ${job.id === tapped ? 'is-on' : ''}"
    data-job-id=${job.id}
    @click=${() => screens.openJob?.(job.id)}
  >
    <span class="cm-number ${number === null ? 'is-missing' : ''}" style="--tone: var(${toneOf(job)})">${number}</span>
    <span class="row-main cm-about">${[when(job), job.customer.name, where(job, number !== null)].join(' · ')}</span>
    ${statusBadge(job.status)}
  </button>`
}

/** The list holds a whole week, so the time alone would not say when. */
function when(job: JobRecord): string {
  return job.undated ? jobTime(job) : `${WEEKDAYS[job.date.getDay()]!.slice(0, 3)} ${jobTime(job)}`
}

/**
 * A located job is named by its place or, failing that, by its city; one without a pin says so in
 * words.
 */
function where(job: JobRecord, located: boolean): string {
  const { name, address } = jobPlace(job)
  if (located) return name || cityFromAddress(address)
  return name ? `${name} (no address)` : 'No location'
}
