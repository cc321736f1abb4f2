/*
 * Builds the panels around the people's cards from one loaded week: jobs still in progress, the
 * company's takings, pay that is not set, and the average time of services. Those with nothing to
 * tell return nothing and leave no empty card; the company's card is always there. They only read
 * the loaded week, but the panel of unset pay also works on the state shared with week.ts: its
 * button opens a person's card, draws again and then looks for the shift in the new page.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { fmtPay } from '../../../shared/business/money.ts'
import { packageNames } from '../../../shared/business/package-names.ts'
import { screens } from '../../../shared/business/screens.ts'
import { CATALOG_SERVICES } from '../../../shared/business/store.ts'
import { jobNumberText } from '../../../shared/rules/jobs/job-words.ts'
import { dayOf } from '../../../shared/rules/pay/hours.ts'
import { hm } from '../../../shared/rules/pay/miles.ts'
import { moneyJob } from '../../../shared/rules/pay/pay-jobs.ts'
import type { NotSetItem } from '../../../shared/rules/pay/pay-not-set.ts'
import { known } from '../../../shared/rules/pay/pay-rows.ts'
import { serviceDurations } from '../../../shared/rules/pay/service-time.ts'
import { memberName, notSetName, type TimesheetCard } from '../../../shared/rules/pay/timesheet-card.ts'
import { type Day, shortDayLabel } from '../../../shared/rules/time/days.ts'
import { roundDecimal } from '../../../shared/rules/values/cents.ts'
import { card } from '../../../shared/ui/lists/card.ts'
import { dataTable } from '../../../shared/ui/lists/data-table.ts'
import { row, rows } from '../../../shared/ui/lists/row.ts'
import { showMore } from '../../../shared/ui/lists/show-more.ts'
import { redraw } from '../../core/views.ts'
import { clock } from './format.ts'
import { showMoreOf, state } from './week.ts'
import type { LoadedWeek } from './week-rows.ts'

/** What stands around the people's cards: what needs a decision, and the company's week. */

type Part = TemplateResult | typeof nothing

/** Leads to the Pay card of a job. */
function jobButton(label: string, jobId: string): Part {
  // The screen that opens jobs is looked up at each draw. Where none is registered there is no
  // button, rather than one that does nothing.
  const { openJob } = screens
  if (!openJob) return nothing
  return html`<button type="button" class="btn btn-text" @click=${() => openJob(jobId, 'pay')}>${label}</button>`
}

export function stillInProgress({ alerts }: LoadedWeek): Part {
  if (!alerts.length) return nothing
  return card(
    {
      id: 'ts-alerts',
      title: 'Still In Progress',
      sub: 'Move the job out of In Progress and correct the times on its Pay section.',
    },
    rows(
      alerts.map(({ job_id, jobs, created_at }) => {
        // Where nobody recorded the start it is the plan, which may lie ahead.
        const start = jobs?.start_time
        // The recorded start counts only if it lies before the alert. With an alert from 2:00 PM,
        // a start at 9:00 AM is shown, while one at 4:00 PM gives way to 2:00 PM. A missing start
        // gives way, too.
        const since = start && Date.parse(start) < Date.parse(created_at) ? start : created_at
        const name = `Job #${jobNumberText(jobs?.job_number)}`
        return row({
          lead: 'clock',
          title: name,
          sub: `is still In Progress · started ${shortDayLabel(dayOf(since))}, ${clock(since)}`,
          actions: jobButton('Open job', job_id),
          group: name,
        })
      }),
    ),
  )
}

/**
 * Serves jobs and tips alike: total is taken where there is one, otherwise amount. A value that
 * known() can't tell adds 0, so 10, 2.5 and an unknown one make 12.5. Rounding comes once, after
 * the adding, so that it can't pile up.
 */
const sum = (amounts: readonly { total?: unknown; amount?: unknown }[]) =>
  roundDecimal(amounts.reduce((all, { total, amount }) => all + (known((total ?? amount) as string) ?? 0), 0))

export function company({ week, jobs, tips }: LoadedWeek, showsRevenue: boolean): TemplateResult {
  // Revenue and tips both rest on this one choice of jobs. A tip whose job is not among them stays
  // out, even though it was loaded with the week.
  const done = jobs.filter(moneyJob)
  const ids = new Set(done.map(({ id }) => id))
  const given = sum(tips.filter(({ job_id }) => ids.has(job_id ?? '')))
  const tipsLine = html`<p class="ts-tips">
    Tips this week <strong>${fmtPay(given)}</strong> <span class="row-sub">Kept apart from revenue</span>
  </p>`
  // The tips stay visible to those who may not see revenue; only the figures by day and week are
  // withheld.
  if (!showsRevenue) return card({ id: 'ts-company', label: 'Company' }, tipsLine)
  // Only the first ten characters are compared, the date itself, so a value that carries a time
  // after it still finds its day.
  const on = (day: Day) => done.filter(({ service_date }) => service_date?.slice(0, 10) === day)
  const tile = (label: string, value: number) => html`<div><dt>${label}</dt><dd>${fmtPay(value)}</dd></div>`
  // A tile is labelled with the first three letters of the weekday and the day as a number, which
  // drops the zero: "03" becomes "Mon 3". The week's tile adds up the jobs themselves, not the
  // seven tiles, so a job whose date fits none of the days still counts there.
  return card(
    { id: 'ts-company', title: 'Revenue without tips' },
    html`<dl class="figures ts-figures ts-days">
        ${week.days.map((day) => tile(`${shortDayLabel(day).slice(0, 3)} ${Number(day.slice(8))}`, sum(on(day))))}
        ${tile('Week', sum(done))}
      </dl>
      ${tipsLine}`,
  )
}

/**
 * The title counts all items while the list shows the first state.shown.notSet of them. An item
 * with a job leads to that job. One with only a day leads to the shift, which needs the person's
 * card, so a former team member's gets no button.
 */
export function notSetPanel(loaded: LoadedWeek, cards: readonly TimesheetCard[], items: readonly NotSetItem[]): Part {
  if (!items.length) return nothing
  const numbers = new Map(loaded.jobs.map((job) => [job.id, job.job_number]))
  return card(
    { id: 'ts-notset', title: `Pay not set · ${items.length}` },
    html`${rows(
      items.slice(0, state.shown.notSet).map((item) => {
        const person = cards.find(({ e }) => e.id === item.employee_id)?.e
        const name = notSetName(item, numbers.get(item.job_id ?? ''))
        return row({
          title: person ? memberName(person) : 'Former team member',
          sub:
            item.type === 'rate'
              ? `${name} · set it on the shift (Edit). New shifts take it from Employees → Pay`
              : name,
          group: name,
          actions: item.job_id
            ? jobButton(item.type === 'work' ? 'Check the times' : 'Set on the job', item.job_id)
            : item.entry_day && person
              ? html`<button type="button" class="btn btn-text" @click=${() => showShift(loaded, cards, item)}>Review shift</button>`
              : undefined,
        })
      }),
    )}
    ${showMore({
      shown: Math.min(items.length, state.shown.notSet),
      total: items.length,
      things: 'entries',
      onMore: () => showMoreOf('notSet'),
    })}`,
  )
}

/** Expands the person's card and brings the shift that waits for somebody's look into view. */
function showShift(
  { entries }: LoadedWeek,
  cards: readonly TimesheetCard[],
  { type, employee_id, entry_day }: NotSetItem,
): void {
  // Both changes to the state have to come before the redraw, or the shift would not be in the
  // page when it is looked for.
  state.open.add(employee_id)
  // Lengthens the list just enough: with 30 cards shown, a person at index 34 makes it 35. It
  // never gets shorter, and somebody who is not found gives 0 and changes nothing.
  state.shown.cards = Math.max(state.shown.cards, cards.findIndex(({ e }) => e.id === employee_id) + 1)
  redraw()
  // The card names the entries that wait, by id: those without a clock-out, or those with an
  // estimated one. The day then picks the right one among several.
  const hours = cards.find(({ e }) => e.id === employee_id)?.h
  const waiting = type === 'clock_out' ? hours?.missing : hours?.estimated
  const shift = entries.find(({ id, clock_in }) => waiting?.includes(id) && dayOf(clock_in) === entry_day)
  // Goes from the exact to the general: the shift, then the person's day, then the person. Without
  // a shift the first id ends in "undefined" and matches no element.
  const target =
    document.getElementById(`ts-s-${shift?.id}`) ??
    document.getElementById(`ts-e-${employee_id}-${entry_day}`) ??
    document.getElementById(`ts-d-${employee_id}`)
  if (!target) return
  target.scrollIntoView({ block: 'center' })
  // Focus would scroll by itself and could undo the centering, hence preventScroll.
  target.focus({ preventScroll: true })
  target.classList.add('ts-flash')
  // The class has to go again, or a second press on the same item would not start the flash anew.
  setTimeout(() => target.classList.remove('ts-flash'), 1600)
}

/**
 * page.ts keeps the result until the loaded week or the number of catalog services changes.
 * Whatever else this comes to depend on has to join the guard there, or the table will show old
 * values.
 */
export function serviceTime({ sessions, jobs, items }: LoadedWeek): Part {
  const services = serviceDurations(sessions, jobs, items)
  if (!services.length) return nothing
  return card(
    {
      id: 'ts-services',
      title: 'Service time',
      sub: "Real time on finished jobs this week, from the team's work sessions.",
    },
    dataTable({
      label: 'Service time',
      rows: services,
      keyOf: ({ service_id }) => service_id,
      columns: [
        {
          label: 'Service',
          // One service has a price, and a time, for each type of vehicle.
          cell: ({ service_id, name }) => {
            const type = CATALOG_SERVICES.find(({ id }) => id === service_id)?.vehicle_type
            return html`${packageNames()({ serviceId: service_id, package: name })} ${type ? html`<span class="row-sub">${type}</span>` : nothing}`
          },
        },
        { label: 'Jobs', isFigure: true, cell: ({ jobs }) => jobs },
        { label: 'Real average', isFigure: true, cell: ({ avgMinutes }) => hm(avgMinutes) },
        {
          label: 'Set duration',
          isFigure: true,
          // Only null means that nobody set a duration; a 0 is shown as a time.
          cell: ({ configuredMinutes }) => (configuredMinutes === null ? 'Not set' : hm(configuredMinutes)),
        },
      ],
    }),
  )
}
