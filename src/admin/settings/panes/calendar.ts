/*
 * Sets how the team's calendar looks: the views offered, the one it opens in, hidden revenue, the
 * start of the week, work days and hours. The draft is what mergeCalendar makes of calendar_prefs,
 * and it is written back whole into that column. Filters and selects speak in texts, so day
 * numbers and the time step are turned into texts for them and back into numbers before they reach
 * the draft. The hours sit one level deeper than the rest and are patched by a helper of their
 * own.
 */
import { html, type TemplateResult } from 'lit-html'
import {
  type CalendarHours,
  type CalendarPrefs,
  type CalendarView,
  mergeCalendar,
  VIEWS,
  validateCalendar,
} from '../../../shared/rules/settings/prefs-calendar.ts'
import { labelOf, pad2 } from '../../../shared/rules/time/clock.ts'
import { WEEKDAYS } from '../../../shared/rules/time/days.ts'
import { weekOrder } from '../../../shared/rules/time/week.ts'
import { formatTime } from '../../../shared/rules/values/locale.ts'
import { card } from '../../../shared/ui/lists/card.ts'
import { filters } from '../../../shared/ui/lists/filters.ts'
import { field } from '../../../shared/ui/sheet/edit-sheet/fields.ts'
import type { Form, Pane } from '../../core/slots/panes.ts'
import { choice, switches, toggled } from '../fields.ts'

/** How the calendar looks for the whole team. */
export const calendarPane: Pane<CalendarPrefs> = {
  saveLabel: 'Save Calendar',
  read: (row) => mergeCalendar(row.calendar_prefs),
  // Judges the draft as a whole and joins the problems into one text, so they are not tied to a
  // single input.
  check: (draft) => ({ '': validateCalendar(draft).join(' ') }),
  // The copy is shallow: hours, views and work_days are still the draft's own objects.
  columns: (draft) => ({ calendar_prefs: { ...draft } }),
  draw,
}

/**
 * The Record type makes the type check fail when CalendarView gains a view that has no name here.
 */
const VIEW_NAMES: Record<CalendarView, string> = {
  agenda: 'Agenda',
  week: 'Week',
  month: 'Month',
  day: 'Day',
  map: 'Map',
}

/**
 * Minutes since midnight from 0 to 1410, so the last choice is 23:30 and the end of the day at
 * 24:00 is not offered.
 */
const HALF_HOURS = Array.from({ length: 48 }, (_, at) => at * 30)

function draw(form: Form<CalendarPrefs>): TemplateResult {
  const { draft, set } = form
  // Gives set a complete hours object, so choosing a new start carries the present end and step
  // along.
  const hours = (change: Partial<CalendarHours>) => set({ hours: { ...draft.hours, ...change } })
  // Pairs the value kept in the draft with the text shown. For 510 minutes the value is 08:30,
  // from 510 / 60 rounded down and 510 % 60, with both parts padded to two digits. The text shown
  // comes from formatTime and does not affect what is saved.
  const times = HALF_HOURS.map(
    (minutes) => [`${pad2(Math.floor(minutes / 60))}:${pad2(minutes % 60)}`, formatTime(labelOf(minutes))] as const,
  )
  // The work day filters follow weekOrder, so a new start of the week reorders them at once while
  // the day numbers in the draft stay the same.
  return html`${card(
    { title: 'Views' },
    html`<div class="fld">
        <span class="fld-label" aria-hidden="true">Views shown</span>
        ${filters({
          id: 'calp-views',
          label: 'Views shown',
          filters: VIEWS.map((value) => ({ value, label: VIEW_NAMES[value] })),
          value: draft.views,
          onPick: (view) => set({ views: toggled(VIEWS, draft.views, view) }),
        })}
      </div>
      ${field({
        id: 'calp-default',
        label: 'Opens in',
        value: draft.default_view,
        options: VIEWS.map((view) => [view, VIEW_NAMES[view]]),
        onInput: (view) => set({ default_view: view as CalendarView }),
      })}
      ${switches(form, 'calp', [['hide_revenue', 'Hide revenue in the calendar (for everyone)']])}`,
  )}
  ${card(
    { title: 'Days and hours' },
    html`${choice({
      label: 'Week starts on',
      value: draft.week_start,
      segments: [
        { value: 'mon', label: 'Monday' },
        { value: 'sun', label: 'Sunday' },
      ],
      onPick: (week_start) => set({ week_start }),
    })}
      <div class="fld">
        <span class="fld-label" aria-hidden="true">Work days</span>
        ${filters({
          id: 'calp-days',
          label: 'Work days',
          filters: weekOrder(draft.week_start).map((day) => ({
            value: String(day),
            label: WEEKDAYS[day]!.slice(0, 3),
          })),
          value: draft.work_days.map(String),
          onPick: (day) => set({ work_days: toggled([0, 1, 2, 3, 4, 5, 6], draft.work_days, Number(day)) }),
        })}
      </div>
      <div class="pane-pair">
        ${field({
          id: 'calp-start',
          label: 'Day starts',
          value: draft.hours.start,
          options: times,
          onInput: (start) => hours({ start }),
        })}
        ${field({
          id: 'calp-end',
          label: 'Day ends',
          value: draft.hours.end,
          options: times,
          onInput: (end) => hours({ end }),
        })}
        ${field({
          id: 'calp-step',
          label: 'Time step',
          value: draft.hours.step,
          options: [
            ['15', '15 minutes'],
            ['30', '30 minutes'],
            ['60', '1 hour'],
          ],
          onInput: (step) => hours({ step: Number(step) }),
        })}
      </div>`,
  )}`
}
