import { cleanTags, defaultBlocks, type EventForm, type EventType, sortedTimes } from '../rules/calendar/events.ts'
import { minutesOf } from '../rules/time/clock.ts'
import { type Day, isDay, weekdayOf } from '../rules/time/days.ts'

/** What one entry in the event editor changes in the rest of the form. */

export function setType(form: EventForm, type: EventType): void {
  form.type = type
  if (!form.blockTouched) form.blocks = defaultBlocks(type)
}

/** From here on the type no longer decides it. */
export function setBlocks(form: EventForm, blocks: boolean): void {
  form.blocks = blocks
  form.blockTouched = true
}

export function setStartDate(form: EventForm, day: Day): void {
  if (form.endDate === form.date || form.endDate < day) form.endDate = day
  form.date = day
  if (!form.weekdaysTouched && isDay(day)) form.repeat.weekdays = [weekdayOf(day)]
}

/** Keeps the event's length, as far as the list of times reaches. */
export function setStartTime(form: EventForm, time: string, options: readonly string[]): void {
  const [from, to, start] = [form.time, form.endTime, time].map(minutesOf)
  form.time = time
  if (from == null || to == null || start == null || to < from) return
  const end = start + to - from
  form.endTime = sortedTimes(options).find((option) => (minutesOf(option) ?? 0) >= end) ?? form.endTime
}

export function setFrequency(form: EventForm, freq: EventForm['repeat']['freq']): void {
  form.repeat.freq = freq
  if (freq === 'weekly' && !form.repeat.weekdays.length && isDay(form.date)) {
    form.repeat.weekdays = [weekdayOf(form.date)]
  }
}

export function toggleWeekday(form: EventForm, weekday: number): void {
  const { weekdays } = form.repeat
  form.weekdaysTouched = true
  form.repeat.weekdays = weekdays.includes(weekday)
    ? weekdays.filter((other) => other !== weekday)
    : [...weekdays, weekday]
}

/** Turns what stands in the tag field into tags. */
export function addTypedTags(form: EventForm): void {
  form.tags = cleanTags([...form.tags, ...form.tagDraft.split(',')])
  form.tagDraft = ''
}

/** The times to choose from. A stored one between them joins the list at its place. */
export function timesWith(options: readonly string[], current: string): string[] {
  return sortedTimes(current && !options.includes(current) ? [...options, current] : options)
}
