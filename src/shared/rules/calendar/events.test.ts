/*
 * Checks how a calendar event goes from form to stored row and back: default times, validation,
 * the payload, and which dates of a series a save may reach. The `form` helper builds a valid new
 * event that cases change field by field, and `row` is a stored weekly series that `formOf` turns
 * into a form. Comparing such an edited form with its row decides whether a repeat rule is sent,
 * and that in turn limits the scopes offered. The calls go through the module that gathers the
 * event rules, so its exports are exercised as well.
 */
import { describe, expect, it } from 'vitest'
import * as TovrenaEvents from './events.ts'

/**
 * The gaps matter: 9:15 AM, which the stored row uses, is not among the options.
 */
const halfHours = ['7:00 AM', '9:00 AM', '9:30 AM', '10:00 AM', '6:30 PM']
/**
 * The spaces around the title are there to be trimmed in the payload.
 */
const form = (more: Partial<TovrenaEvents.EventForm> = {}) => ({
  ...TovrenaEvents.newForm(halfHours, '2026-03-04'),
  title: ' Team lunch ',
  ...more,
})
/**
 * `ends` follows from `until`, so an end without a date has to be set by overriding the result.
 */
const repeat = (freq: TovrenaEvents.Frequency | 'none', weekdays: number[] = [], until = '') => ({
  freq,
  weekdays,
  ends: until ? ('on' as const) : ('never' as const),
  until,
})
const row: TovrenaEvents.EventRow = {
  id: 'e1',
  title: 'Team lunch',
  event_date: '2026-03-04',
  event_time: '9:15 AM',
  end_time: '10:00 AM',
  series_id: 's1',
  repeat_rule: { freq: 'weekly', interval: 1, weekdays: [1, 5], until: null },
}

it.each([
  ['Time Off', 'time-off', true],
  ['Closed', 'closed', true],
  ['Meeting', 'meeting', false],
  ['Party', 'other', false],
  [null, 'other', false],
])('type %o is styled %s and blocks bookings: %o', (type, slug, blocks) => {
  expect([TovrenaEvents.typeSlug(type), TovrenaEvents.defaultBlocks(type)]).toEqual([slug, blocks])
})

// The start is the first option from 9:00 AM on, or else the earliest; the end is the first at
// least 60 minutes later, or else the last. So 9:30 AM is skipped after 9:00 AM, and a single
// option serves as both. Without options 9:00 AM is used.
it.each([
  [halfHours, '9:00 AM', '10:00 AM'],
  [['8:00 AM', '7:00 AM'], '7:00 AM', '8:00 AM'],
  [['4:00 PM'], '4:00 PM', '4:00 PM'],
  [[], '9:00 AM', '9:00 AM'],
])('of the times %o a new event takes %s to %s', (options, time, endTime) => {
  expect(TovrenaEvents.defaultTimes(options)).toEqual({ time, endTime })
})

describe('what is sent', () => {
  it('for a new event has neither an id nor a rule', () => {
    // A place is given although the event does not block bookings, so `block_place` must come out
    // as null. Tags are trimmed before duplicates are dropped, which makes ' a ' the same as 'a'.
    const payload = TovrenaEvents.buildPayload(form({ tags: ['a', ' a ', 'b', ''], place: 'field', notes: ' ' }))
    expect(payload).toEqual({
      title: 'Team lunch',
      event_type: 'Meeting',
      tags: ['a', 'b'],
      event_date: '2026-03-04',
      end_date: '2026-03-04',
      event_time: '9:00 AM',
      end_time: '10:00 AM',
      all_day: false,
      notes: null,
      employee_ids: [],
      is_private: false,
      blocks_booking: false,
      block_place: null,
    })
  })
  it('names a customer for a consultation only, and a vehicle only with its customer', () => {
    const chosen = { customerId: 'c1', vehicleId: null, allDay: true }
    expect(TovrenaEvents.buildPayload(form({ type: 'Consultation', ...chosen }))).toMatchObject({
      customer_id: 'c1',
      vehicle_id: null,
      event_time: null,
      end_time: null,
    })
    // For other types the key is absent altogether, not null, even though the form still holds a
    // customer.
    expect(TovrenaEvents.buildPayload(form(chosen))).not.toHaveProperty('customer_id')
  })
  // An undefined rule means none is sent and the series keeps its own, while null is sent to stop
  // the repeating. Weekdays are compared in sorted order, so [5, 1] equals the stored [1, 5], and
  // a monthly rule drops them. A new rule takes away the scope 'one'.
  it.each([
    ['an unchanged rule in another order', repeat('weekly', [5, 1]), undefined, ['one', 'following', 'all']],
    ['no more repeating', repeat('none'), null, ['following', 'all']],
    [
      'another end',
      repeat('weekly', [1, 5], '2026-06-01'),
      { freq: 'weekly', interval: 1, weekdays: [1, 5], until: '2026-06-01' },
      ['following', 'all'],
    ],
    [
      'another frequency',
      repeat('monthly', [1, 5]),
      { freq: 'monthly', interval: 1, until: null },
      ['following', 'all'],
    ],
  ])('for a series with %s', (_, changed, rule, scopes) => {
    const edited = { ...TovrenaEvents.formOf(row, halfHours), repeat: changed }
    expect(TovrenaEvents.buildPayload(edited, row).repeat_rule).toEqual(rule)
    expect(TovrenaEvents.saveScopes(TovrenaEvents.ruleChanged(edited, row))).toEqual(scopes)
  })
  it('for a correction reaches all dates that a lost save may have changed', () => {
    // The result starts at the wider of two limits: 'following' for a new rule, and the scope an
    // earlier save may have reached.
    expect(TovrenaEvents.saveScopes(false, 'following')).toEqual(['following', 'all'])
    expect(TovrenaEvents.saveScopes(true, 'all')).toEqual(['all'])
  })
  it('for a moved event leaves its length to whoever changes that', () => {
    const untouched = TovrenaEvents.formOf(row, halfHours)
    const moved = { ...untouched, date: '2026-03-09', endDate: '2026-03-09' }
    // Start and end move together, so `days` stays 0 and `event_date` is the only column that
    // differs.
    const { event_date, ...others } = TovrenaEvents.eventColumns(moved)
    expect(event_date).toBe('2026-03-09')
    expect(TovrenaEvents.eventColumns(untouched)).toMatchObject(others)
  })
  it('keeps what a stored row holds', () => {
    const stored = { ...row, event_type: 'Party', blocks_booking: true, block_place: 'shop1', employee_ids: ['p1'] }
    const untouched = TovrenaEvents.formOf(stored, halfHours)
    // 'Party' reads as 'Other', which does not block by default, so the stored block counts as set
    // by hand. The time stays 9:15 AM although no option offers it.
    expect(untouched).toMatchObject({ type: 'Other', blockTouched: true, time: '9:15 AM', endDate: '2026-03-04' })
    expect(TovrenaEvents.buildPayload(untouched, stored)).toMatchObject({ block_place: 'shop1', employee_ids: ['p1'] })
  })
})

// With an unreadable start date the end date is not checked, so only 'date' is reported. An end
// time before the start time is wrong even when the event ends a day later, because the same hours
// apply on each day. Equal times pass.
it.each([
  [{}, []],
  [{ title: ' ' }, ['title']],
  [{ date: '', endDate: '' }, ['date']],
  [{ date: '2026-02-30' }, ['date']],
  [{ endDate: '2026-03-03' }, ['endDate']],
  [{ endDate: 'soon' }, ['endDate']],
  [{ time: '10:00 AM', endTime: '9:00 AM', endDate: '2026-03-05' }, ['endTime']],
  [{ time: '', allDay: true }, []],
  [{ time: '9:00 AM', endTime: '9:00 AM' }, []],
  [{ repeat: repeat('weekly') }, ['repeatDays']],
  [{ repeat: repeat('daily', [], '2026-03-03') }, ['until']],
  [{ repeat: { ...repeat('daily'), ends: 'on' as const } }, ['until']],
])('the form with %o is wrong in %o', (more, fields) => {
  expect(Object.keys(TovrenaEvents.validate(form(more)))).toEqual(fields)
})

// An event without a start time reads 'All Day' even if it is not marked so, and equal times are
// shown once.
it.each([
  [{ time: '8:00 AM', endTime: '4:00 PM' }, '8:00 AM – 4:00 PM'],
  [{ time: '8:00 AM', endTime: '8:00 AM' }, '8:00 AM'],
  [{ time: '8:00 AM', allDay: true }, 'All Day'],
  [{}, 'All Day'],
])('the time of %o reads %o', (event, text) => {
  expect(TovrenaEvents.eventTimeLabel({ date: new Date(), ...event })).toBe(text)
})
