/*
 * Draws the week of timesheets: the head with its week bar and buttons, the notes, and below them
 * the people's cards, a placeholder or a failure. It keeps no data of its own. What to draw comes
 * from week.ts, and a press leads back there or to report.ts. Opening the view starts refresh(),
 * and a timer draws again every minute while the view is active and the document is visible,
 * because open shifts change the figures without any new data.
 */
import './timesheets.css'
import { html, nothing, render, type TemplateResult } from 'lit-html'
import { guard } from 'lit-html/directives/guard.js'
import { repeat } from 'lit-html/directives/repeat.js'
import { seesAllJobs } from '../../../shared/business/person.ts'
import { currentPrefs } from '../../../shared/business/preferences.ts'
import { CATALOG_SERVICES } from '../../../shared/business/store.ts'
import { weekOf } from '../../../shared/rules/pay/hours.ts'
import { addDays } from '../../../shared/rules/time/days.ts'
import { noticeBar } from '../../../shared/ui/layers/notice.ts'
import { emptyState } from '../../../shared/ui/lists/empty-state.ts'
import { placeholderRows } from '../../../shared/ui/lists/placeholder.ts'
import { showMore } from '../../../shared/ui/lists/show-more.ts'
import { stepped } from '../../../shared/ui/lists/stepped.ts'
import { busyClick } from '../../../shared/ui/page/busy.ts'
import { icon } from '../../../shared/ui/page/icons.ts'
import { pageHead } from '../../../shared/ui/page/page-head.ts'
import { activeView, redraw, type View } from '../../core/views.ts'
import { timesheetCard } from './card-view.ts'
import { weekLabel } from './format.ts'
import { company, notSetPanel, serviceTime, stillInProgress } from './panels.ts'
import { canSeeRevenue, exportCsv, reportAll } from './report.ts'
import { drawnCards, isShown, refresh, showMoreOf, shownWeek, showWeek, state, thisWeek } from './week.ts'

/** What each person did in a week and is owed for it. */
export const timesheetsView: View = {
  // lit-html compares with what it drew into the same host before and touches only the parts that
  // differ, so drawing the whole page every minute is cheap and keeps focus.
  draw: (host) => render(view(), host),
  opened: () => void refresh(),
  follows: { kinds: ['jobs', 'shifts', 'trips', 'employees', 'pay_reports'], readAgain: () => refresh() },
}

// People on the clock earn all the time, and what is reported must be what stands here.
setInterval(() => activeView() === 'timesheets' && !document.hidden && redraw(), 60_000)

/**
 * Somebody who can't see every job gets the warning in place of the report and export buttons, as
 * their totals would be too low to hand on.
 */
function view(): TemplateResult {
  return html`${pageHead({
    title: 'Timesheets',
    actions: seesAllJobs() ? actions() : nothing,
    filters: weekBar(),
  })}
    <p class="muted small if-any ts-help">
      Hours and what each person is owed for the week (Monday–Sunday). Blank pay is "Not set" and stays out of the total.
      Information only — pay your team as usual.
    </p>
    <p class="muted small if-any ts-help" id="ts-note">
      ${currentPrefs.team.track_hours ? nothing : 'Hours are not being tracked (Preferences → Team). Past hours are still shown.'}
    </p>
    ${
      seesAllJobs()
        ? nothing
        : noticeBar({
            tone: 'warn',
            text: "You can't see every job, so pay is not complete here. Somebody who sees all jobs can report and export it.",
          })
    }
    ${isShown() ? week() : html`<div id="ts-list">${state.failed ? failure() : placeholderRows('Loading…')}</div>`}`
}

/**
 * Both buttons wait until the week is shown, since reportAll() and exportCsv() start from the
 * loaded week and do nothing without one.
 */
function actions(): TemplateResult {
  return html`<button type="button" class="btn" id="ts-report-all" ?disabled=${!isShown()} @click=${busyClick(reportAll)}>
      Report all
    </button>
    <button type="button" class="btn" id="ts-csv" ?disabled=${!isShown()} @click=${busyClick(exportCsv)}>
      ${icon('download')} Export CSV
    </button>`
}

function weekBar(): TemplateResult {
  const week = shownWeek()
  // Steps from the week that was drawn, not from today: with a start on the 24th, go(-7) asks for
  // the week of the 17th and go(7) for that of the 1st when the month has 30 days.
  const go = (days: number) => () => showWeek(weekOf(addDays(week.start, days)))
  return html`<div class="ts-week">
    <button type="button" class="btn btn-icon" id="ts-prev" aria-label="Previous week" @click=${go(-7)}>
      ${icon('chevl')}
    </button>
    <strong id="ts-week-label" aria-live="polite">${weekLabel(week)}</strong>
    <button type="button" class="btn btn-icon" id="ts-next" aria-label="Next week" @click=${go(7)}>
      ${icon('chevr')}
    </button>
    <button
      type="button"
      class="btn btn-text"
      id="ts-this-week"
      data-now=${week.start === thisWeek().start}
      @click=${() => showWeek(thisWeek())}
    >
      This week
    </button>
  </div>`
}

/**
 * The button asks for the week that failed, so a retry does not throw the person back to the
 * current one.
 */
const failure = () =>
  emptyState({
    icon: 'warn',
    title: 'Could not load the timesheet. Try again.',
    button: { label: 'Try again', onPress: () => showWeek(shownWeek()) },
  })

function week(): TemplateResult {
  // The assertion holds only because view() calls this after isShown() said yes. Another caller
  // has to check that first.
  const loaded = state.loaded!
  // These are the cards of the whole team. Only the list below is cut to state.shown.cards; the
  // panel gets all of them, since an item may belong to somebody whose card is not drawn yet.
  const { cards, notSet } = drawnCards(loaded)
  const showsRevenue = canSeeRevenue()
  // Going through a large team's work takes longer than the rest of a redraw.
  const services = guard([loaded, CATALOG_SERVICES.length], () => serviceTime(loaded))
  // The list is keyed by employee id, so a card's elements move along with their person when the
  // order changes, instead of being filled with somebody else's figures.
  return html`<div id="ts-top">
      ${stillInProgress(loaded)} ${company(loaded, showsRevenue)} ${notSetPanel(loaded, cards, notSet)}
    </div>
    <ul id="ts-list" ${stepped()}>
      ${repeat(
        cards.slice(0, state.shown.cards),
        (card) => card.e.id,
        (card) => timesheetCard(card, showsRevenue),
      )}
    </ul>
    ${
      cards.length
        ? showMore({
            shown: Math.min(cards.length, state.shown.cards),
            total: cards.length,
            things: 'people',
            byScrolling: true,
            onMore: () => showMoreOf('cards'),
          })
        : emptyState({ icon: 'team', title: 'No active employees.' })
    }
    <div id="ts-bottom">${services}</div>`
}
