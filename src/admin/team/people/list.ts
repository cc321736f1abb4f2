/*
 * Draws the team page: counters, notices about missing figures and invitations, and a card for
 * each person, grouped by role. Opening the page starts readTeamFigures, and so does a change of
 * the followed kinds or a press on Try again; each drawing then takes what has been read through
 * hoursNow and payOf. People and jobs come from the shared store, so cards can appear before their
 * figures, with dashes in place of them. Adding, editing, activating and profiles are handed to
 * the modules next to it.
 */
import './people.css'
import { html, nothing, render, type TemplateResult } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { formatClock } from '../../../shared/business/formats.ts'
import { employeeFace, isOn } from '../../../shared/business/job-view.ts'
import { fmtPay } from '../../../shared/business/money.ts'
import { isOwnerRole } from '../../../shared/business/person.ts'
import { currentPrefs } from '../../../shared/business/preferences.ts'
import { type EmployeeRecord, employeeFullName } from '../../../shared/business/records/employee.ts'
import { EMPLOYEES, JOBS } from '../../../shared/business/store.ts'
import { deviceToday } from '../../../shared/business/today.ts'
import { failureText } from '../../../shared/platform/rows.ts'
import { hm } from '../../../shared/rules/pay/miles.ts'
import { weekStartDate } from '../../../shared/rules/time/week.ts'
import { percentText } from '../../../shared/rules/values/typed-amount.ts'
import { noticeBar } from '../../../shared/ui/layers/notice.ts'
import { showToast } from '../../../shared/ui/layers/toast.ts'
import { avatar } from '../../../shared/ui/lists/avatar.ts'
import { badge } from '../../../shared/ui/lists/badge.ts'
import { emptyState } from '../../../shared/ui/lists/empty-state.ts'
import { filters } from '../../../shared/ui/lists/filters.ts'
import { stats } from '../../../shared/ui/lists/stat.ts'
import { stepped } from '../../../shared/ui/lists/stepped.ts'
import { busyClick } from '../../../shared/ui/page/busy.ts'
import { icon } from '../../../shared/ui/page/icons.ts'
import { pageHead } from '../../../shared/ui/page/page-head.ts'
import { isOpenable, redraw, switchView, type View } from '../../core/views.ts'
import { editPerson } from './editor.ts'
import { byRole, contactLine, type Hours, jobsOfWeek } from './figures.ts'
import { invitationNotice } from './invitation.ts'
import { openPerson } from './profile.ts'
import { hoursNow, payOf, readTeamFigures, someFiguresMissing } from './reads.ts'
import { activate } from './writes.ts'

/** The people of the business, with what they clocked and who is working now. */
export const peopleView: View = {
  draw: (host) => render(view(), host),
  // Not waited for: the page is drawn at once and the figures follow.
  opened: () => void readTeamFigures(),
  follows: { kinds: ['employees', 'shifts'], readAgain: readTeamFigures },
}

/**
 * Lives outside the view and is not reset on leaving, so the choice is still there on coming back.
 */
let shown: 'active' | 'inactive' = 'active'

/**
 * Headings for the usual roles. Any other role is its own heading, so a Helper stands under
 * "Helper".
 */
const GROUPS: Record<string, string> = { Owner: 'Owners', Manager: 'Managers', Technician: 'Technicians' }

function view(): TemplateResult {
  // A function that gives a person's hours, or null as long as there are none to give. It is taken
  // once, so that counters and cards of one drawing agree.
  const hours = hoursNow()
  const people = EMPLOYEES.filter(({ active }) => active === (shown === 'active'))
  // The whole week around today on this device, days still to come included, beginning on the
  // weekday set in the preferences.
  const week = jobsOfWeek(JOBS, weekStartDate(deviceToday(), currentPrefs.cal.week_start))
  // A job with two people on it counts on both of their cards.
  const jobsOf = ({ id }: EmployeeRecord) => week.filter((job) => isOn(job, id)).length
  return html`${pageHead({
    title: 'Employees',
    actions: isOwnerRole()
      ? html`<button type="button" class="btn" @click=${() => editPerson()}>${icon('plus')}Add Employee</button>`
      : nothing,
    filters: filters({
      label: 'Which people',
      filters: [
        { value: 'active', label: 'Enabled' },
        { value: 'inactive', label: 'Disabled' },
      ],
      value: shown,
      onPick: (value) => {
        shown = value
        redraw()
      },
    }),
  })}
    <div class="stack-4">
      ${someFiguresMissing() ? missing() : nothing} ${EMPLOYEES.map(invitationNotice)} ${counters(hours)}
      ${byRole(people).map(
        ([role, members]) => html`<section class="stack-4 pp-group" aria-label=${GROUPS[role] ?? role}>
          <h2>${GROUPS[role] ?? role} <span class="page-count">${members.length}</span></h2>
          <div class="card-grid" ${stepped('People')}>
            ${repeat(
              members,
              ({ id }) => id,
              (person) => personCard(person, hours?.(person.id), jobsOf(person)),
            )}
          </div>
        </section>`,
      )}
      ${people.length ? nothing : emptyState({ icon: 'team', title: shown === 'active' ? 'No enabled employees.' : 'No disabled employees.' })}
    </div>`
}

/**
 * The same text serves whichever reading failed, and the button reads all the figures again.
 */
const missing = () =>
  noticeBar({
    tone: 'warn',
    text: 'People, pay or hours could not be loaded.',
    action: { label: 'Try again', onPress: readTeamFigures },
  })

function counters(hours: ((id: string) => Hours) | null): TemplateResult {
  // Only active people count for the clock and the hours, whichever filter is chosen, while the
  // total of employees includes the disabled ones.
  const working = EMPLOYEES.filter(({ active }) => active).map(({ id }) => hours?.(id))
  // Adds whole minutes, already rounded for each person, so the sum matches the cards: 465 and 120
  // make 585.
  const thisWeek = working.reduce((sum, own) => sum + (own?.week ?? 0), 0)
  // A dash says that the hours are not known, which is not the same as 0. The last counter appears
  // only for somebody who can open Timesheets.
  return stats([
    { label: 'Total Employees', value: EMPLOYEES.length },
    { label: 'On the clock', value: hours ? working.filter((own) => own?.since).length : '—' },
    { label: 'Total Hours This Week', value: hours ? hm(thisWeek) : '—' },
    ...(isOpenable('timesheets') ? [{ label: 'Commission and pay this week', value: timesheets() }] : []),
  ])
}

const timesheets = () =>
  html`<button type="button" class="btn btn-text" @click=${() => switchView('timesheets')}>Open Timesheets</button>`

/**
 * Hours are undefined while nothing has been read, and then show as a dash. Somebody without
 * shifts has hours of 0 instead.
 */
function personCard(person: EmployeeRecord, hours: Hours | undefined, jobs: number): TemplateResult {
  const name = employeeFullName(person)
  const pay = payOf(person.id)
  // Both become null if there is no pay record or the value in it is not set; the next line keeps
  // the two cases apart.
  const { hourly_rate: rate = null, commission_pct: percent = null } = pay ?? {}
  // "N/A" means that the pay is known and this part of it is not set; the dash means that no pay
  // could be had. A rate of 0 is neither and shows as an amount.
  const unknown = pay ? 'N/A' : '—'
  return html`<article class="card pp-card" aria-label=${name}>
    <header>
      ${avatar({ ...employeeFace(person), size: 'lg' })}
      <div>
        <h3>${name}</h3>
        <p class="pp-badges">${badge(person.role)} ${onTheClock(hours)}</p>
        <p class="row-sub">${contactLine(person)}</p>
      </div>
    </header>
    <dl class="figures">
      ${figure('Hourly Rate', rate === null ? unknown : html`${fmtPay(rate)}/hr`)}
      ${figure('Commission', percent === null ? unknown : `${percentText(percent)}%`)}
      ${figure('Jobs This Week', jobs)} ${figure('Hours This Week', hours ? hm(hours.week) : '—')}
    </dl>
    <footer class="buttons">
      <button type="button" class="btn" aria-label="View profile of ${name}" @click=${() => openPerson(person.id)}>View profile</button>
      ${isOwnerRole() ? ownerButtons(person) : nothing}
    </footer>
  </article>`
}

const figure = (label: string, value: unknown) => html`<div><dt>${label}</dt><dd>${value}</dd></div>`

/**
 * Draws a badge only for an open shift that is not in doubt, since hoursRule sets since for no
 * other. The time it began is in the title.
 */
function onTheClock(hours: Hours | undefined) {
  if (!hours?.since) return nothing
  const since = `Clocked in at ${formatClock(new Date(hours.since))}`
  return html`<span title=${since}>${badge(html`${icon('clock', 'sm')}On the clock`, 'ok')}</span>`
}

/**
 * Everybody on the page can be edited, but only disabled people get the button to activate.
 */
function ownerButtons(person: EmployeeRecord): TemplateResult {
  const press = busyClick(async () => {
    try {
      showToast(await activate(person), 'success')
    } catch (error) {
      // Looked up after the failure, not before: if the person is active by then, the activation
      // itself was stored and only the mail failed.
      const what = person.active ? 'is active again, but the invite email was not sent:' : 'was not activated.'
      showToast(failureText(`${employeeFullName(person)} ${what}`, error), 'error')
    }
  })
  return html`<button type="button" class="btn" aria-label="Edit ${employeeFullName(person)}" @click=${() => editPerson(person)}>
      Edit
    </button>
    ${person.active ? nothing : html`<button type="button" class="btn" aria-label="Activate ${employeeFullName(person)}" @click=${press}>Activate</button>`}`
}
