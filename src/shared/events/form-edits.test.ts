/*
 * Runs the functions of form-edits on a new form and checks what one entry does to the fields that
 * depend on it. Each case builds its own form, since the functions change the form they are given
 * and two cases sharing one would affect each other. Later calls in a case build on what earlier
 * ones left.
 */
import { expect, it } from 'vitest'
import { type EventForm, newForm } from '../rules/calendar/events.ts'
import { timeSlots } from '../rules/settings/prefs.ts'
import * as edits from './form-edits.ts'

/**
 * Half-hour steps from 7 in the morning to 7 in the evening; no slot reaches 7:30 PM.
 */
const HALF_HOURS = timeSlots({ start: '07:00', end: '19:00', step: 30 })
// A Tuesday, 9 to 10.
const form = (more: Partial<EventForm> = {}): EventForm => ({ ...newForm(HALF_HOURS, '2026-03-03'), ...more })

// Row one: the end equals the old start, so it moves along. Row two: a later end stays. Row three:
// 4 March would lie before the new start, so it becomes the 5th, a Thursday, weekday 4.
it.each([
  ['2026-03-03', '2026-03-05', '2026-03-05'],
  ['2026-03-10', '2026-03-05', '2026-03-10'],
  ['2026-03-04', '2026-03-05', '2026-03-05'],
])('an event until %s that now starts on %s ends on %s', (endDate, day, expected) => {
  const event = form({ endDate })
  edits.setStartDate(event, day)
  expect(event).toMatchObject({ date: day, endDate: expected, repeat: { weekdays: [4] } })
})

// 9 March is a Monday, so 1 replaces the Tuesday's 2. Toggling 5 marks the weekdays as chosen, and
// the next date leaves them alone.
it('repeats on the weekday of its date until somebody chooses others', () => {
  const event = form()
  edits.setFrequency(event, 'weekly')
  edits.setStartDate(event, '2026-03-09')
  expect(event.repeat.weekdays).toEqual([1])
  edits.toggleWeekday(event, 5)
  edits.setStartDate(event, '2026-03-10')
  expect(event.repeat.weekdays).toEqual([1, 5])
})

// Ninety minutes from 11:00 AM end at 12:30 PM. From 6:00 PM they would end at 7:30 PM, which no
// slot reaches, so the end keeps its value.
it('keeps the length when the start moves, as far as the times reach', () => {
  const event = form({ endTime: '10:30 AM' })
  edits.setStartTime(event, '11:00 AM', HALF_HOURS)
  expect(event.endTime).toBe('12:30 PM')
  edits.setStartTime(event, '6:00 PM', HALF_HOURS)
  expect(event).toMatchObject({ time: '6:00 PM', endTime: '12:30 PM' })
})

// The type sets the flag only until setBlocks is called, even when the value chosen there is
// false.
it('blocks bookings by its type until somebody decides otherwise', () => {
  const event = form()
  edits.setType(event, 'Closed')
  expect(event.blocks).toBe(true)
  edits.setBlocks(event, false)
  edits.setType(event, 'Time Off')
  expect(event.blocks).toBe(false)
})

// Changing the frequency leaves the weekdays alone, and going back to weekly fills in the date's
// own only if the list is empty.
it('remembers the chosen weekdays while the event repeats in another way', () => {
  const event = form()
  edits.setFrequency(event, 'weekly')
  edits.toggleWeekday(event, 5)
  edits.setFrequency(event, 'daily')
  edits.setFrequency(event, 'weekly')
  expect(event.repeat.weekdays).toEqual([2, 5])
})

// Index 3 of the slots is 8:30 AM, and the added time takes index 5.
it('offers a stored time between the calendar’s own', () => {
  expect(edits.timesWith(HALF_HOURS, '9:15 AM').slice(3, 7)).toEqual(['8:30 AM', '9:00 AM', '9:15 AM', '9:30 AM'])
})
