/*
 * Shows one person on a full page with three tabs: totals, the jobs of a week and the usual pay
 * with clocked hours. Opening sets the module's shared state (who is shown, which tab, the pay
 * fields) and then starts the page, whose draw function reads that state afresh each time. It
 * looks up the person, picks their jobs once and hands both to the function of the current tab.
 * Buttons that lead elsewhere close the profile first.
 */
import { unseen } from '../../../shared/business/unseen.ts'
import './people.css'
import { html, nothing, type TemplateResult } from 'lit-html'
import { formatShortDate } from '../../../shared/business/formats.ts'
import { type FullPage, type FullPageContent, openFullPage } from '../../../shared/business/full-page.ts'
import { employeeFace, isOn, jobPlaceText, jobTime, jobTitle } from '../../../shared/business/job-view.ts'
import { fmt } from '../../../shared/business/money.ts'
import { missingNotice, onceAllIsThere } from '../../../shared/business/part-missing.ts'
import { canDo, isOwnerRole } from '../../../shared/business/person.ts'
import { currentPrefs } from '../../../shared/business/preferences.ts'
import { type EmployeeRecord, employeeFullName } from '../../../shared/business/records/employee.ts'
import type { JobRecord } from '../../../shared/business/records/job.ts'
import { screens } from '../../../shared/business/screens.ts'
import { findEmployee, JOBS } from '../../../shared/business/store.ts'
import { deviceToday } from '../../../shared/business/today.ts'
import { hm } from '../../../shared/rules/pay/miles.ts'
import { datePlusDays, dayNumber } from '../../../shared/rules/time/days.ts'
import { weekStartDate } from '../../../shared/rules/time/week.ts'
import { avatar } from '../../../shared/ui/lists/avatar.ts'
import { badge } from '../../../shared/ui/lists/badge.ts'
import { emptyState } from '../../../shared/ui/lists/empty-state.ts'
import { row, rows } from '../../../shared/ui/lists/row.ts'
import { stats } from '../../../shared/ui/lists/stat.ts'
import { tabs } from '../../../shared/ui/lists/tabs.ts'
import { state as calendar } from '../../calendar/state.ts'
import { statusBadge } from '../../core/lists/status-badge.ts'
import { isOpenable, switchView } from '../../core/views.ts'
import { editPerson } from './editor.ts'
import { contactLine, jobsOfWeek, jobsPerWeek } from './figures.ts'
import { invitationNotice } from './invitation.ts'
import { PayFields } from './pay-fields.ts'
import { hoursNow, readPayOf } from './reads.ts'

/** One person: how much they work, their jobs in a week and their usual pay. */

type Tab = 'overview' | 'schedule' | 'pay'

/**
 * Read by draw() at each redraw. It is changed in place, so the page needs no new draw function
 * when another person or tab is chosen.
 */
const shown: { id: string; tab: Tab } = { id: '', tab: 'overview' }
let page: FullPage | null = null
let payFields: PayFields

/**
 * An unknown id opens nothing. The shown person and the pay fields must be set before the page
 * starts, since drawing uses both. New pay fields for each opening keep unsaved input of one
 * person from turning up with another.
 */
export function openPerson(id: string): void {
  if (!findEmployee(id)) return
  Object.assign(shown, { id, tab: 'overview' })
  payFields = new PayFields(id)
  // Not awaited, so the page opens at once with the pay known so far. When the read fails, that
  // pay stays; if there was none, the pay inputs remain disabled.
  readPayOf(id).catch((error) => console.warn('[Team] pay not read anew:', error))
  // While a profile is open, its page is used again for the next person. onClose sets it back to
  // null, and the opening after that builds a new one.
  page ??= openFullPage({
    className: 'pp-profile',
    titleId: 'pp-title',
    closeLabel: 'Close profile',
    draw,
    onClose: () => {
      page = null
    },
  })
  page.begin()
}

/**
 * Closes the profile before the next step runs, so a sheet, job or view is not opened from a page
 * that is still there. Closing also clears the page through onClose.
 */
function leave(next: () => unknown): void {
  page?.close()
  next()
}

/**
 * The three functions are declared further down, which works because function declarations are
 * hoisted. The Record type makes the compiler ask for an entry when a tab is added.
 */
const DRAW: Record<Tab, (person: EmployeeRecord, jobs: JobRecord[]) => unknown> = { overview, schedule, pay }

function draw(): FullPageContent {
  const person = findEmployee(shown.id)
  // The person can vanish from the store while the page is open. The heading keeps the id
  // 'pp-title', because the page was told to take its title from there.
  if (!person) return { head: html`<h2 class="fp-title" id="pp-title">Employee</h2>`, body: nothing }
  const jobs = JOBS.filter((job) => isOn(job, person.id))
  return {
    head: html`<div class="pp-who">
        ${avatar({ ...employeeFace(person), size: 'lg' })}
        <div>
          <h2 class="fp-title" id="pp-title">${employeeFullName(person)}</h2>
          <p class="pp-badges">${badge(person.role)} ${person.active ? nothing : badge('Disabled')}</p>
          <p class="row-sub">${contactLine(person)}</p>
        </div>
      </div>
      <div class="fp-below">
        ${tabs<Tab>({
          label: 'Profile',
          tabs: [
            { value: 'overview', label: 'Overview' },
            { value: 'schedule', label: 'Schedule' },
            { value: 'pay', label: 'Pay' },
          ],
          value: shown.tab,
          panel: 'pp-panel',
          onPick: (tab) => {
            shown.tab = tab
            page?.redraw()
          },
        })}
      </div>`,
    body: html`<div id="pp-panel" class="stack-4 pp-panel" role="tabpanel">${DRAW[shown.tab](person, jobs)}</div>`,
  }
}

/**
 * Adds up the full total of each job the person is on, whatever its date or status. Totals of 300
 * and 200 give 500, and no jobs give 0. Nothing is shared out: a job with two people counts in
 * full on both profiles.
 */
function overview(person: EmployeeRecord, jobs: JobRecord[]): TemplateResult {
  const revenue = jobs.reduce((sum, { total }) => sum + total, 0)
  return html`${invitationNotice(person)} ${missingNotice('jobs')}
    ${stats([
      { label: 'Total Jobs', value: onceAllIsThere(jobs.length) },
      { label: 'Total Revenue', value: onceAllIsThere(fmt(revenue)) },
      { label: 'Avg Jobs/Week', value: onceAllIsThere(jobsPerWeek(jobs.length, person.createdDate, deviceToday())) },
    ])}
    ${
      isOwnerRole()
        ? html`<button type="button" class="btn" @click=${() => leave(() => editPerson(person))}>Edit</button>`
        : nothing
    }`
}

function schedule(person: EmployeeRecord, jobs: JobRecord[]): TemplateResult {
  // The week follows the date selected in the calendar, not today, so moving the calendar changes
  // what this tab lists and its heading.
  const first = weekStartDate(calendar.selectedDate, currentPrefs.cal.week_start)
  // Sorted by day alone. Jobs on the same day keep the order they had, because the sort is stable.
  const week = jobsOfWeek(jobs, first).sort((a, b) => dayNumber(a.date) - dayNumber(b.date))
  const { openNewJob } = screens
  // Six days are added, not seven, since the heading names the last day of the week: one that
  // starts on the 3rd ends on the 9th.
  return html`<h3>Week of ${formatShortDate(first)} – ${formatShortDate(datePlusDays(first, 6))}</h3>
    ${missingNotice('jobs')}
    ${week.length ? rows(week.map(jobRow)) : emptyState({ icon: 'jobs', title: unseen('jobs') || 'No jobs assigned this week.' })}
    ${
      openNewJob && person.active && canDo('jobs', 'create')
        ? html`<button type="button" class="btn" @click=${() => leave(() => openNewJob({ assigned: [person.id] }))}>
            Assign New Job
          </button>`
        : nothing
    }`
}

function jobRow(job: JobRecord): TemplateResult {
  // The function is looked up at each draw and may be absent; the row then has no button. Holding
  // it in a constant lets the click handler use it without checking again.
  const { openJob } = screens
  const place = job.locationType === 'shop' ? 'Shop' : 'Address'
  return row({
    group: jobTitle(job),
    label: `${formatShortDate(job.date)} · ${jobTime(job)}`,
    title: html`${jobTitle(job)} ${statusBadge(job.status)}`,
    sub: html`Customer: ${job.customer.name}<br />${place}: ${jobPlaceText(job) || '—'}`,
    actions: openJob
      ? html`<button type="button" class="btn btn-text" @click=${() => leave(() => openJob(job.id))}>View Job</button>`
      : nothing,
  })
}

function pay({ id }: EmployeeRecord): TemplateResult {
  // Stays undefined until the shifts were read, and clocked() then shows a dash. Zero minutes is a
  // real figure and goes through hm(), so "unknown" and "none" look different.
  const hours = hoursNow()?.(id)
  const clocked = (minutes: number | undefined) => (minutes === undefined ? '—' : hm(minutes))
  return html`${payFields.draw()}
    ${rows([
      row({ title: 'Hours Logged This Week', end: clocked(hours?.week) }),
      row({ title: 'Hours Logged This Month', end: clocked(hours?.month) }),
      isOpenable('timesheets')
        ? row({
            title: 'Commission, tips and pay by week',
            actions: html`<button
              type="button"
              class="btn btn-text"
              @click=${() => leave(() => switchView('timesheets'))}
            >
              Open Timesheets
            </button>`,
          })
        : nothing,
    ])}`
}
