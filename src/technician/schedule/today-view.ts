/*
 * Draws the start page of the day: greeting, time clock, three counts and today's cards. Counts
 * and cards come from one call of `ofToday`, so they speak of the same jobs, though events appear
 * among the cards only. The clock's buttons change nothing here themselves; they call `clock`,
 * whose state is read afresh at each draw.
 */
import { unseen } from '../../shared/business/unseen.ts'
import { rights } from '../rights.ts'
import './today-view.css'
import { html, nothing, render, type TemplateResult } from 'lit-html'
import { myEmployee } from '../../shared/business/person.ts'
import { currentPrefs } from '../../shared/business/preferences.ts'
import { EVENTS, JOBS } from '../../shared/business/store.ts'
import { seemsForgotten, sinceText } from '../../shared/clock/since.ts'
import { firstName } from '../../shared/rules/jobs/job.ts'
import type { View } from '../../shared/shell/views.ts'
import { emptyState } from '../../shared/ui/lists/empty-state.ts'
import { stepped } from '../../shared/ui/lists/stepped.ts'
import { icon } from '../../shared/ui/page/icons.ts'
import { clock } from '../clock.ts'
import { deviceToday, greetingForNow } from '../day.ts'
import { formatLongDate, formatTime } from '../format.ts'
import { scheduleCards } from './cards.ts'
import { ofToday } from './order.ts'

/** What the person does today, and their time clock. */
export const todayView: View = {
  follows: null,
  draw(host) {
    const day = ofToday(JOBS, EVENTS, deviceToday())
    // Date and time in the header come from this one moment, so they can't fall on two sides of
    // midnight.
    const now = new Date()
    render(
      html`<header class="td-head">
          <h1>${greetingForNow()}, ${firstName(myEmployee()?.firstName)}</h1>
          <p id="app-time" class="muted">${formatLongDate(now)} · ${formatTime(now)}</p>
        </header>
        ${clockChip()}
        <dl class="td-counts">
          ${count('sum-jobs-today', 'Jobs Today', day.jobs)} ${count('sum-completed', 'Completed', day.completed)}
          ${count('sum-remaining', 'Remaining', day.remaining)}
        </dl>
        <h2 class="td-title">Today's schedule</h2>
        <div id="today-jobs-list" class="stack-3" ${stepped("Today's schedule")}>
          ${
            day.entries.length
              ? scheduleCards(day.entries)
              : emptyState({ icon: 'calcheck', title: unseen('jobs') || 'No jobs scheduled for today.' })
          }
        </div>`,
      host,
    )
  },
}

/**
 * A dash stands for a number the person may not see; a real zero is shown as 0.
 */
const count = (id: string, label: string, value: number) =>
  html`<div>
    <dt>${label}</dt>
    <dd id=${id}>${rights().viewJobs ? value : '—'}</dd>
  </div>`

/**
 * Gives nothing where the business doesn't track hours. The lunch button is there only during a
 * shift.
 */
function clockChip(): TemplateResult | typeof nothing {
  if (!currentPrefs.team.track_hours) return nothing
  const { isKnown, since, lunchSince, busy, lunchBusy } = clock
  const isLeftOpen = since !== null && seemsForgotten(since)
  // The first match wins: a shift that seems forgotten hides a lunch, and a lunch hides the plain
  // shift. With a shift since 8:00 AM and lunch since noon it names the lunch, as long as the
  // shift doesn't seem forgotten. Only without a shift does it matter whether the clock's state is
  // known yet.
  const state = isLeftOpen
    ? `Shift still open since ${sinceText(since, formatTime(since))}`
    : lunchSince
      ? `On lunch since ${formatTime(lunchSince)}`
      : since
        ? `On the clock since ${formatTime(since)}`
        : isKnown
          ? 'Off the clock — tap to clock in'
          : 'Checking your clock…'
  // Asks in the same order as the text above, so that colour and words agree.
  const look = isLeftOpen ? 'tone-warn' : lunchSince ? 'tone-lunch' : since ? 'tone-ok' : ''
  return html`<div class="flow td-clock">
    <button
      type="button"
      id="clock-chip"
      class="btn td-chip ${look}"
      aria-busy=${busy ? 'true' : nothing}
      aria-disabled=${isKnown ? nothing : 'true'}
      @click=${() => clock.toggle()}
    >
      ${icon('clock')}<span>${state}</span>
    </button>
    ${
      since
        ? html`<button
            type="button"
            id="lunch-btn"
            class="btn"
            aria-disabled=${busy || lunchBusy}
            @click=${() => clock.toggleLunch()}
          >
            ${lunchSince ? 'End lunch' : 'Start lunch'}
          </button>`
        : nothing
    }
  </div>`
}
