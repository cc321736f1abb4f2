/*
 * Draws the week around the calendar's selected day as a table, with a row per person, a column
 * per shown day and the jobs as buttons in the cells. Each draw reads the staff, jobs and
 * preferences afresh; between draws only the chosen person is kept here. The selected day is
 * shared with the calendar: it picks the week, and starting a new job from an empty cell writes
 * it.
 */
import './schedule.css'
import { html, nothing, render, type TemplateResult } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import { formatShortDate } from '../../shared/business/formats.ts'
import { employeeColor, employeeFace, isOn, jobTime, peopleOn } from '../../shared/business/job-view.ts'
import { canDo } from '../../shared/business/person.ts'
import { currentPrefs } from '../../shared/business/preferences.ts'
import { type EmployeeRecord, employeeFullName } from '../../shared/business/records/employee.ts'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { screens } from '../../shared/business/screens.ts'
import { activeEmployees, JOBS } from '../../shared/business/store.ts'
import { datePlusDays, dayNumber, dayOfDate, WEEKDAYS } from '../../shared/rules/time/days.ts'
import { weekStartDate } from '../../shared/rules/time/week.ts'
import { asDropdown } from '../../shared/ui/fields/dropdown.ts'
import { avatar } from '../../shared/ui/lists/avatar.ts'
import { emptyState } from '../../shared/ui/lists/empty-state.ts'
import { icon } from '../../shared/ui/page/icons.ts'
import { pageHead } from '../../shared/ui/page/page-head.ts'
import { state as calendar } from '../calendar/state.ts'
import { redraw, type View } from '../core/views.ts'

/** Who works which jobs in the week of the calendar's selected day. */
export const scheduleView: View = {
  follows: null,
  draw: (host) => render(view(), host),
  // The scroll measures element offsets, so it waits for the next frame instead of running in the
  // middle of the opening.
  opened: () => requestAnimationFrame(scrollToToday),
}

/** The one person to show, empty for everyone. */
let chosen = ''

function view(): TemplateResult {
  const everyone = activeEmployees()
  // Somebody who left the team is no longer a choice.
  if (!everyone.some(({ id }) => id === chosen)) chosen = ''
  // After the check above a chosen id belongs to somebody in the list, so this is empty only when
  // there are no active employees at all.
  const people = chosen ? everyone.filter(({ id }) => id === chosen) : everyone
  const first = weekStartDate(calendar.selectedDate, currentPrefs.cal.week_start)
  const week = Array.from({ length: 7 }, (_, i) => datePlusDays(first, i))
  // Days are compared by number because two Date objects for the same day are never equal and may
  // hold different times. Both ends count: the last one is the first day plus 6.
  const [from, to] = [dayNumber(first), dayNumber(week.at(-1)!)]
  const jobs = JOBS.filter(({ date }) => dayNumber(date) >= from && dayNumber(date) <= to)
  // Taken from everybody's jobs, not just the chosen person's, so the columns stay the same when
  // the filter changes.
  const busy = new Set(jobs.filter(isOnItsDay).map(({ date }) => dayNumber(date)))
  // A day off gets a column only when a job takes place on it. With work days 1 to 5, a job on
  // Saturday gives six columns, while a cancelled one there leaves five.
  const days = week.filter((day) => currentPrefs.cal.work_days.includes(day.getDay()) || busy.has(dayNumber(day)))
  // Names the first and last column shown, so a week without weekend columns ends on its Friday
  // here.
  const range = `${formatShortDate(days[0]!)} – ${formatShortDate(days.at(-1)!)}`
  return html`${pageHead({
    title: html`Week of <span id="schedule-week-range-label">${range}</span>`,
    keepTitle: true,
    actions: html`<div class="toolbar">${filter(everyone)}</div>`,
  })}
    <div class="sg-scroll" tabindex="0" role="region" aria-label="Team schedule">
      <table id="schedule-grid" class="sg" style="--days: ${days.length}">
        <thead>
          <tr>
            <td></td>
            ${days.map(dayHead)}
          </tr>
        </thead>
        <tbody>
          ${people.length ? rows(people, days, jobs) : html`<tr><td colspan=${days.length + 1}>${emptyState({ icon: 'team', title: 'No employees to show.' })}</td></tr>`}
        </tbody>
      </table>
    </div>`
}

function filter(everyone: EmployeeRecord[]): TemplateResult {
  const choose = (event: Event) => {
    // Has to be set before the redraw, which reads it to pick the rows.
    chosen = (event.target as HTMLSelectElement).value
    redraw()
  }
  // A pick changes the options in the page without lit knowing. live() compares with the page
  // itself, so a choice that was reset to everyone shows up in the list, too.
  return html`<div class="fld">
    <label for="schedule-employee-filter">Filter by Employee</label>
    <select id="schedule-employee-filter" @change=${choose} ${asDropdown()}>
      <option value="" .selected=${live(!chosen)}>All Employees</option>
      ${everyone.map(
        (person) =>
          html`<option value=${person.id} .selected=${live(chosen === person.id)}>${employeeFullName(person)}</option>`,
      )}
    </select>
  </div>`
}

function dayHead(day: Date): TemplateResult {
  return html`<th scope="col" class=${dayNumber(day) === dayNumber(new Date()) ? 'is-today' : ''}>
    <span>${WEEKDAYS[day.getDay()]!.slice(0, 3)}</span> <strong>${day.getDate()}</strong>
  </th>`
}

/** On a phone only two days fit, and most look for today. */
function scrollToToday(): void {
  const today = document.querySelector<HTMLElement>('.sg thead .is-today')
  const first = document.querySelector<HTMLElement>('.sg thead th')
  // Taking off the first day's offset puts today where the first day stands unscrolled: with the
  // first day at 120 and today at 360, it scrolls by 240. In a week without today nothing moves.
  if (today && first) today.closest('.sg-scroll')!.scrollLeft = today.offsetLeft - first.offsetLeft
}

/**
 * Decides both whether a day off gets a column and whether a job counts as unassigned.
 */
const isOnItsDay = (job: JobRecord) => !job.undated && job.status !== 'Cancelled'

function rows(people: EmployeeRecord[], days: Date[], jobs: JobRecord[]): TemplateResult[] {
  // Jobs without people would appear in no row below. They get their own row on top, which is left
  // out while one person is chosen.
  const nobodys = jobs.filter((job) => isOnItsDay(job) && !peopleOn(job).length)
  return [
    ...(nobodys.length && !chosen ? [line('Unassigned', 'var(--field-line)', nobodys, days)] : []),
    ...people.map((person) => {
      // Each row picks its own jobs, so one with several people can stand in several rows.
      const own = jobs.filter((job) => isOn(job, person.id))
      const name = html`${avatar(employeeFace(person))}${employeeFullName(person)}`
      return line(name, employeeColor(person), own, days, (day) => emptyCell(person, day))
    }),
  ]
}

/**
 * Builds one row. Without the last argument an empty cell stays blank, as in the unassigned row,
 * where there is nobody to start a job for.
 */
function line(
  name: TemplateResult | string,
  tone: string,
  own: JobRecord[],
  days: Date[],
  empty: (day: Date) => unknown = () => nothing,
): TemplateResult {
  return html`<tr style="--tone: ${tone}">
    <th scope="row"><span class="sg-person">${name}</span></th>
    ${days.map((day) => {
      const jobs = own.filter(({ date }) => dayNumber(date) === dayNumber(day))
      return html`<td>${jobs.length ? jobs.map(chip) : empty(day)}</td>`
    })}
  </tr>`
}

function chip(job: JobRecord): TemplateResult {
  // The screen that opens a job may not be there; then the click does nothing.
  return html`<button type="button" class="sg-job" data-job-id=${job.id} @click=${() => screens.openJob?.(job.id)}>
    <strong>${jobTime(job)}</strong><span class="sr-only"> — </span>${job.customer.name}
  </button>`
}

function emptyCell(person: EmployeeRecord, day: Date): TemplateResult | typeof nothing {
  // Kept in a constant so that the check below still holds when the click comes later.
  const { openNewJob } = screens
  if (!openNewJob || !canDo('jobs', 'create')) return nothing
  const start = () => {
    // The day lies in the week on show, so the schedule stays on the same week at its next draw.
    calendar.selectedDate = day
    openNewJob({ date: dayOfDate(day), assigned: [person.id] })
  }
  // The button holds just an icon, so its label has to carry both person and day.
  const name = `New job for ${employeeFullName(person)} on ${WEEKDAYS[day.getDay()]}, ${formatShortDate(day)}`
  return html`<button type="button" class="sg-free" aria-label=${name} @click=${start}>${icon('plus', 'sm')}</button>`
}
