import { labelOf, minutesOf } from '../time/clock.ts'
import { addDays, type Day, dayOfDate, daysBetween, isDay, weekdayOf } from '../time/days.ts'
import { defaultBlocks, type EventType, eventType } from './event-types.ts'

/**
 * A calendar event while it is edited: its form, the checks, and what is sent to be stored.
 * The database lays out the dates of a repeat: backend/schema/procedures/event-series.sql.
 */

export type Frequency = 'daily' | 'weekly' | 'monthly'

export interface RepeatRule {
  freq: Frequency
  interval?: number
  /** Weekly rules only; 0 is Sunday. */
  weekdays?: number[] | null
  until?: Day | null
}

/** A row of `events`; a repeating event has one for each of its dates. */
export interface EventRow {
  id: string
  title?: string | null
  event_type?: string | null
  tags?: string[] | null
  event_date: Day
  end_date?: Day | null
  event_time?: string | null
  end_time?: string | null
  all_day?: boolean | null
  notes?: string | null
  employee_ids?: string[] | null
  is_private?: boolean | null
  blocks_booking?: boolean | null
  block_place?: string | null
  customer_id?: string | null
  vehicle_id?: string | null
  repeat_rule?: RepeatRule | null
  series_id?: string | null
}

export interface EventForm {
  type: EventType
  title: string
  tags: string[]
  allDay: boolean
  date: Day
  endDate: Day
  time: string
  endTime: string
  repeat: { freq: Frequency | 'none'; weekdays: number[]; ends: 'never' | 'on'; until: Day }
  employeeIds: string[]
  customerId: string | null
  vehicleId: string | null
  isPrivate: boolean
  blocks: boolean
  /** Where the block applies: empty for everywhere, `field`, or a shop's id. */
  place: string
  notes: string
  /** Typing that is still under way, and what was set by hand; none of it is a change to save. */
  blockTouched: boolean
  weekdaysTouched: boolean
  tagDraft: string
  custQuery: string
}

export function cleanTags(tags: readonly string[] | null | undefined): string[] {
  return [...new Set((tags ?? []).map((tag) => tag.trim()).filter(Boolean))]
}

export function sortedTimes(options: readonly string[]): string[] {
  return [...options].sort((a, b) => (minutesOf(a) ?? 0) - (minutesOf(b) ?? 0))
}

const NINE = 540

export function defaultTimes(options: readonly string[]): { time: string; endTime: string } {
  const sorted = sortedTimes(options)
  const from = (minutes: number) => sorted.find((option) => (minutesOf(option) ?? 0) >= minutes)
  const time = from(NINE) ?? sorted[0] ?? labelOf(NINE)
  return { time, endTime: from((minutesOf(time) ?? NINE) + 60) ?? sorted.at(-1) ?? time }
}

const weekdayOr = (day: Day, today: Day) => weekdayOf(isDay(day) ? day : today)

export function newForm(timeOptions: readonly string[], date?: Day | null, today = dayOfDate(new Date())): EventForm {
  const day = date || today
  return {
    type: 'Meeting',
    title: '',
    tags: [],
    allDay: false,
    date: day,
    endDate: day,
    ...defaultTimes(timeOptions),
    repeat: { freq: 'none', weekdays: [weekdayOr(day, today)], ends: 'never', until: '' },
    employeeIds: [],
    customerId: null,
    vehicleId: null,
    isPrivate: false,
    blocks: false,
    place: '',
    notes: '',
    blockTouched: false,
    weekdaysTouched: false,
    tagDraft: '',
    custQuery: '',
  }
}

export function formOf(row: EventRow, timeOptions: readonly string[], today = dayOfDate(new Date())): EventForm {
  const fresh = newForm(timeOptions, row.event_date, today)
  const rule = row.repeat_rule
  const blocks = Boolean(row.blocks_booking)
  const type = eventType(row.event_type)
  return {
    ...fresh,
    type,
    title: row.title ?? '',
    tags: cleanTags(row.tags),
    allDay: Boolean(row.all_day),
    endDate: row.end_date || row.event_date,
    time: row.event_time || fresh.time,
    endTime: row.end_time || row.event_time || fresh.endTime,
    repeat: {
      freq: rule?.freq ?? 'none',
      weekdays: rule?.weekdays?.length ? [...rule.weekdays] : fresh.repeat.weekdays,
      ends: rule?.until ? 'on' : 'never',
      until: rule?.until ?? '',
    },
    employeeIds: [...(row.employee_ids ?? [])],
    customerId: row.customer_id ?? null,
    vehicleId: row.vehicle_id ?? null,
    isPrivate: Boolean(row.is_private),
    blocks,
    place: row.block_place ?? '',
    notes: row.notes ?? '',
    blockTouched: blocks !== defaultBlocks(type),
    weekdaysTouched: rule?.freq === 'weekly',
  }
}

const ascending = (weekdays: readonly number[]) => [...new Set(weekdays)].sort((a, b) => a - b)

export function repeatRule(form: EventForm): RepeatRule | null {
  const { freq, weekdays, ends, until } = form.repeat
  if (freq === 'none') return null
  return {
    freq,
    interval: 1,
    ...(freq === 'weekly' && { weekdays: ascending(weekdays) }),
    until: (ends === 'on' && until) || null,
  }
}

function sameRule(a: RepeatRule | null, b: RepeatRule | null): boolean {
  if (!a || !b) return !a && !b
  const days = (rule: RepeatRule) => (rule.freq === 'weekly' ? ascending(rule.weekdays ?? []).join() : '')
  return a.freq === b.freq && (a.until || null) === (b.until || null) && days(a) === days(b)
}

export function ruleChanged(form: EventForm, row?: EventRow | null): boolean {
  return !sameRule(repeatRule(form), row?.repeat_rule ?? null)
}

/** Whether a save takes dates from a series, because it repeats no more or not as long. Other rules only move them. */
export function endsEarlier(form: EventForm, row?: EventRow | null): boolean {
  if (!row?.series_id || !row.repeat_rule) return false
  const { until: before } = row.repeat_rule
  const rule = repeatRule(form)
  return !rule || Boolean(rule.until && (!before || rule.until < before))
}

export type EventErrors = Partial<Record<'title' | 'date' | 'endDate' | 'endTime' | 'repeatDays' | 'until', string>>

/** One message for each wrong field. An event over several days covers the same hours on each of them. */
export function validate(form: EventForm): EventErrors {
  const { date, endDate, repeat } = form
  const errors: EventErrors = {}
  if (!form.title.trim()) errors.title = 'Enter a title.'
  if (!isDay(date)) errors.date = 'Pick a start date.'
  if (isDay(date) && endDate && (!isDay(endDate) || endDate < date))
    errors.endDate = 'End date must be on or after the start date.'
  if (!form.allDay) {
    const start = minutesOf(form.time)
    const end = minutesOf(form.endTime)
    if (start === null || end === null) errors.endTime = 'Pick a start and end time.'
    else if (end < start) errors.endTime = 'End time must be on or after the start time.'
  }
  if (repeat.freq === 'weekly' && !repeat.weekdays.length) errors.repeatDays = 'Pick at least one day.'
  if (repeat.freq !== 'none' && repeat.ends === 'on' && (!isDay(repeat.until) || repeat.until < date)) {
    errors.until = 'Pick an end date on or after the start date.'
  }
  return errors
}

/** The event as `event_save` takes it. Without `repeat_rule` a stored event keeps the rule of its series. */
export function buildPayload(form: EventForm, row?: EventRow | null) {
  const rule = repeatRule(form)
  const sendsRule = row ? ruleChanged(form, row) : rule !== null
  return {
    ...(row && { id: row.id }),
    title: form.title.trim(),
    event_type: eventType(form.type),
    tags: cleanTags(form.tags),
    event_date: form.date,
    end_date: form.endDate || form.date,
    event_time: (!form.allDay && form.time) || null,
    end_time: (!form.allDay && form.endTime) || null,
    all_day: form.allDay,
    notes: form.notes.trim() || null,
    employee_ids: [...form.employeeIds],
    is_private: form.isPrivate,
    blocks_booking: form.blocks,
    block_place: (form.blocks && form.place) || null,
    ...(form.type === 'Consultation' && {
      customer_id: form.customerId || null,
      vehicle_id: (form.customerId && form.vehicleId) || null,
    }),
    ...(sendsRule && { repeat_rule: rule }),
  }
}

/**
 * What an edit of a stored event may change, as `event_save` takes it. The length goes by itself, so that it stays when
 * somebody else moves the event; people and tags are added and removed.
 */
export function eventColumns(form: EventForm) {
  const { repeat_rule: _, tags: __, employee_ids: ___, end_date, ...columns } = buildPayload(form)
  const { until = null, ...repeats } = repeatRule(form) ?? {}
  return {
    ...columns,
    days: daysBetween(form.date, end_date),
    repeats: 'freq' in repeats ? repeats : null,
    repeat_until: until,
  }
}

/** An end that somebody chose keeps the event's length when others move its start. */
export const movedEnd = ({ date, endDate }: EventForm, start: Day) =>
  isDay(date) && isDay(endDate) && isDay(start) ? addDays(start, daysBetween(date, endDate)) : endDate

/** What means something only together, by the names of the form and by those of `eventColumns`. */
export const TOGETHER = [
  ['type', 'customerId', 'vehicleId'],
  ['event_type', 'customer_id', 'vehicle_id'],
  ['allDay', 'time', 'endTime'],
  ['all_day', 'event_time', 'end_time'],
  ['blocks', 'place'],
  ['blocks_booking', 'block_place'],
] as const

export type Scope = 'one' | 'following' | 'all'

/** Which dates of a series a change may reach, and what deleting them says. */
export const SCOPES: readonly { value: Scope; label: string; deleteMessage: string }[] = [
  { value: 'one', label: 'Only this event', deleteMessage: 'This can’t be undone.' },
  {
    value: 'following',
    label: 'This and following',
    deleteMessage: 'This event and the ones after it will be deleted. This can’t be undone.',
  },
  {
    value: 'all',
    label: 'All events',
    deleteMessage: 'Every event in this series will be deleted. This can’t be undone.',
  },
]

export function needsScope(row?: Pick<EventRow, 'series_id'> | null): boolean {
  return Boolean(row?.series_id)
}

/**
 * A new repeat rule cannot be meant for a single date. Nor can a correction be meant for fewer dates than an earlier save
 * that may have reached them.
 */
export function saveScopes(hasNewRule: boolean, reached: Scope = 'one'): Scope[] {
  const scopes = SCOPES.map(({ value }) => value)
  return scopes.slice(Math.max(hasNewRule ? 1 : 0, scopes.indexOf(reached)))
}
