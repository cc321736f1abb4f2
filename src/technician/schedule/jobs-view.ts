/*
 * Draws the list of jobs and events behind two tabs, under a heading for each day. The chosen tab
 * is kept in this module: `show` sets it and reports a change, and `draw` reads it to pick the
 * entries through `ofTab`.
 */
import { html, render } from 'lit-html'
import { changed, EVENTS, JOBS } from '../../shared/business/store.ts'
import { unseen } from '../../shared/business/unseen.ts'
import type { View } from '../../shared/shell/views.ts'
import { emptyState } from '../../shared/ui/lists/empty-state.ts'
import { stepped } from '../../shared/ui/lists/stepped.ts'
import { tabs } from '../../shared/ui/lists/tabs.ts'
import { DAYS_AHEAD, deviceToday, lastDay } from '../day.ts'
import { formatLongDate } from '../format.ts'
import { scheduleCards } from './cards.ts'
import { byDay, type JobsTab, ofTab } from './order.ts'

const TABS = [
  { value: 'upcoming', label: 'Upcoming' },
  { value: 'completed', label: 'Completed' },
] as const

let tab: JobsTab = 'upcoming'

/** The person's jobs and events of the coming days. */
export const jobsView: View = {
  follows: null,
  draw(host) {
    const entries = ofTab(tab, JOBS, EVENTS, deviceToday(), lastDay())
    // `byDay` puts what began before today under today's heading. If `unseen` has something to
    // say, that takes the place of the sentence about no jobs.
    render(
      html`<h1 class="sr-only">Jobs</h1>
        ${tabs({ id: 'alljobs-subtabs', label: 'Jobs', tabs: TABS, value: tab, panel: 'alljobs-list', onPick: show })}
        <div id="alljobs-list" class="stack-3" ${stepped('Jobs and events')}>
          ${
            entries.length
              ? byDay(entries, deviceToday()).map(
                  ({ date, entries }) =>
                    html`<h2 class="sc-day">${dayName(date)}</h2>
                      ${scheduleCards(entries, { showDate: true })}`,
                )
              : emptyState({ icon: 'jobs', title: unseen('jobs') || `No ${tab} jobs in the next ${DAYS_AHEAD} days.` })
          }
        </div>`,
      host,
    )
  },
}

/**
 * Two `Date` objects are never equal by themselves, so their times are compared. This needs both
 * to be the same moment of the day.
 */
const dayName = (date: Date) => (date.getTime() === deviceToday().getTime() ? 'Today' : formatLongDate(date))

function show(chosen: JobsTab): void {
  tab = chosen
  changed()
}
