/*
 * Draws the first section of a customer's profile: stage, notices, money tiles, cards and the
 * latest jobs. All figures are derived from the profile's customer and jobs at each drawing;
 * nothing is kept here. Figures that depend on the full set of jobs go through `onceAllIsThere`,
 * since some jobs may not have arrived. Most blocks are drawn inside `part`, each with a function
 * of its own.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { formatListDate, formatShortDate } from '../../../shared/business/formats.ts'
import { fmt } from '../../../shared/business/money.ts'
import { jobService } from '../../../shared/business/package-names.ts'
import { missingNotice, onceAllIsThere } from '../../../shared/business/part-missing.ts'
import { withTrueDates } from '../../../shared/business/records/job.ts'
import { deviceToday } from '../../../shared/business/today.ts'
import { formatVehicleLine } from '../../../shared/rules/customers/customer-profile.ts'
import { customerFigures, profileOf } from '../../../shared/rules/customers/profile-of.ts'
import { customerMoney } from '../../../shared/rules/jobs/job.ts'
import { spentSince } from '../../../shared/rules/lists/lists.ts'
import { balanceDue } from '../../../shared/rules/money/job-balance.ts'
import { card } from '../../../shared/ui/lists/card.ts'
import { part } from '../../../shared/ui/lists/part.ts'
import { row, rows } from '../../../shared/ui/lists/row.ts'
import { stats } from '../../../shared/ui/lists/stat.ts'
import { ownJobsNotice } from '../../core/own-jobs.ts'
import { profileCards } from '../../core/slots/profile-cards.ts'
import { companyCard, householdCard } from './company.ts'
import { contactCard } from './contact.ts'
import { jobCards, noJobs } from './jobs.ts'
import { stageBar } from './stage.ts'
import type { Profile } from './state.ts'

/**
 * Both the number of cards and the threshold for the "See all" button.
 */
const RECENT = 3

export function overview(profile: Profile): TemplateResult {
  const { customer } = profile
  // The array sets the order on the page. `companyCard` and `householdCard` take a customer
  // instead of a profile, hence their wrappers; the two exclude each other, so both can stand in
  // the list without a check here. The cards from `profileCards` also receive just the customer
  // and come before the recent jobs.
  return html`<div class="stack-4">
    ${stageBar(profile)} ${missingNotice('jobs')} ${ownJobsNotice()}
    ${[tiles, () => companyCard(customer), contactCard, () => householdCard(customer), glance].map((draw) => part(() => draw(profile)))}
    ${profileCards.map((draw) => part(() => draw(customer)))} ${part(() => recentJobs(profile))}
  </div>`
}

function tiles({ customer, jobs }: Profile): TemplateResult {
  const createdAt = new Date(customer.created_at)
  // The jobs pass through `withTrueDates` for this sum alone, as it depends on dates; the count
  // and the balance below use the jobs as they are.
  const { amount, since } = spentSince({ id: customer.id, createdAt }, withTrueDates(jobs))
  const { jobs: count, due } = customerMoney(jobs, balanceDue)
  // Whatever `customerMoney` leaves out of its count is shown as cancelled. With 10 jobs and a
  // count of 8 the note reads "and 2 cancelled"; with no difference there is no note.
  const cancelled = jobs.length - count
  // A balance of exactly 0 has the tone "ok"; anything above it warns.
  return stats(
    [
      { label: 'Spent', value: onceAllIsThere(fmt(amount)), note: since && `since ${formatListDate(since)}` },
      {
        label: 'Jobs',
        value: onceAllIsThere(count),
        note: cancelled > 0 && onceAllIsThere(html`and ${cancelled} cancelled`),
      },
      { label: 'Balance due', value: onceAllIsThere(fmt(due)), tone: due > 0 ? 'warn' : 'ok' },
    ],
    'pf-tiles',
  )
}

function glance({ customer, jobs }: Profile): TemplateResult {
  // Today's date is passed in, so the calculation takes the day from the device and not from a
  // clock of its own.
  const { averageTicket, lastService, favoriteService } = customerFigures(jobs, deviceToday(), jobService)
  const { addresses, vehicles } = profileOf(customer, jobs)
  // Undefined when the customer has no default address; the row then shows a dash.
  const address = addresses.find(({ isDefault }) => isDefault)
  const vehicle = vehicles.find(({ isDefault }) => isDefault)
  // For values computed from jobs, which are uncertain until all of them are there. Empty ones
  // become a dash first.
  const figure = (title: string, end: unknown) => row({ title, end: onceAllIsThere(end || '—') })
  // For addresses and vehicles, shown at once without waiting for the jobs.
  const fact = (title: string, end: string | undefined) => row({ title, end: end || '—' })
  return card(
    { title: 'At a glance', level: 3 },
    rows([
      figure('Avg ticket', fmt(averageTicket)),
      figure('Last service', lastService && formatShortDate(lastService)),
      figure('Favorite service', favoriteService),
      fact('Default address', address?.entry.text),
      fact('Default vehicle', vehicle && formatVehicleLine(vehicle.row, customer.vehicles)),
    ]),
  )
}

/**
 * Relies on the jobs being sorted newest first, so the first three are the latest. "See all"
 * appears from the fourth job on and switches to the history section within the same page. An
 * empty list is passed on without the filter flag, as nothing is narrowed here.
 */
function recentJobs({ jobs, leave, goTo }: Profile): TemplateResult {
  return html`<section aria-labelledby="pf-recent">
    <header class="card-head">
      <h3 class="card-title" id="pf-recent">Recent jobs</h3>
      ${
        jobs.length > RECENT
          ? html`<button type="button" class="btn btn-text" @click=${() => goTo('history')}>See all</button>`
          : nothing
      }
    </header>
    ${jobs.length ? jobCards(jobs.slice(0, RECENT), leave) : noJobs()}
  </section>`
}
