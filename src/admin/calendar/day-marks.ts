import { html, type TemplateResult } from 'lit-html'
import { currentPrefs } from '../../shared/business/preferences.ts'
import { dayNumber, WEEKDAYS } from '../../shared/rules/time/days.ts'
import { weekOrder } from '../../shared/rules/time/week.ts'
import { state } from './state.ts'

/** How all views mark today, the selected day and days off. */

/** The weekday names in the order of the business's week. */
export function weekdayHeads(short: (name: string) => string): TemplateResult[] {
  const { week_start, work_days } = currentPrefs.cal
  return weekOrder(week_start).map(
    (day) => html`<span class="cal-weekday ${work_days.includes(day) ? '' : 'is-off'}">${short(WEEKDAYS[day]!)}</span>`,
  )
}

export const sameDay = (a: Date, b: Date) => dayNumber(a) === dayNumber(b)
export const isWorkDay = (date: Date) => currentPrefs.cal.work_days.includes(date.getDay())

export function dayClass(day: Date, today: Date): string {
  const marks = [
    sameDay(day, today) && 'is-today',
    sameDay(day, state.selectedDate) && 'is-selected',
    !isWorkDay(day) && 'is-off',
  ]
  return marks.filter(Boolean).join(' ')
}
