/*
 * Checks the sums of clocked time, the order of role groups and the jobs per week against fixed
 * dates. The current moment is passed in, so no result depends on the day of the run.
 */
import { expect, it } from 'vitest'
import type { EmployeeRecord } from '../../../shared/business/records/employee.ts'
import { byRole, hoursRule, jobsPerWeek, periodsOf } from './figures.ts'

const at = (text: string) => new Date(text)
/**
 * Builds a row as it is stored, with UTC times; without an end the shift is open. The start
 * doubles as the id.
 */
const shift = (clock_in: string, clock_out?: string) => ({
  id: clock_in,
  employee_id: 'ana',
  clock_in: at(clock_in).toISOString(),
  clock_out: clock_out ? at(clock_out).toISOString() : null,
})

it('counts a shift whole where it began, and an open one until now', () => {
  // Thursday; the week began in September.
  const today = at('2026-10-01T00:00')
  const shifts = [
    shift('2026-09-27T09:00', '2026-09-27T11:00'),
    shift('2026-09-30T22:00', '2026-10-01T02:30'),
    shift('2026-10-01T08:00'),
  ]
  const hours = (weekStart: string) =>
    hoursRule(shifts, periodsOf(today, weekStart), at('2026-10-01T09:15').getTime())('ana')
  // From Sunday the 27th: 120 + 270 + 75 minutes make 465. The night shift began in September, so
  // October has only the 75 of the open one.
  expect(hours('sun')).toEqual({ week: 465, month: 75, since: shifts[2]!.clock_in })
  // From Monday the 28th the first shift drops out: 270 + 75.
  expect(hours('mon').week).toBe(345)
})

it('counts no shift that somebody still has to look at, nor one that was never ended', () => {
  const now = at('2026-10-01T09:15')
  const shifts = [
    shift('2026-09-28T08:00'),
    { ...shift('2026-09-30T08:00', '2026-10-01T07:00'), estimated: true },
    { ...shift('2026-09-29T08:00', '2026-09-29T10:00'), estimated: true, approved_at: now.toISOString() },
  ]
  // Only the approved estimate counts, with its 120 minutes. The shift left open since the 28th is
  // in doubt, so it doesn't set since either.
  expect(hoursRule(shifts, periodsOf(now, 'sun'), now.getTime())('ana')).toEqual({ week: 120, month: 0, since: null })
})

it('lists the usual roles first, then others, each by name', () => {
  const person = (role: string, firstName: string) => ({ role, firstName, lastName: '' }) as EmployeeRecord
  const people = [
    person('Helper', 'Al'),
    person('Technician', 'Zoe'),
    person('Contractor', 'Bo'),
    person('Owner', 'Cy'),
  ]
  // The accent matters: by plain character codes, élan would come after Zoe.
  const groups = byRole([...people, person('Technician', 'élan')]).map(
    ([role, members]) => `${role}: ${members.map(({ firstName }) => firstName)}`,
  )
  expect(groups).toEqual(['Owner: Cy', 'Technician: élan,Zoe', 'Contractor: Bo', 'Helper: Al'])
})

it.each([
  ['2026-10-01', 3, '3.0'],
  ['2026-09-10', 3, '1.0'],
  ['unknown', 2, '2.0'],
])('a person since %s with %i jobs does %s a week', (since, jobs, expected) => {
  // No full week counts as one, 21 days as three, and an unreadable date as one. Rounding absorbs
  // the hours between UTC and local midnight.
  expect(jobsPerWeek(jobs, at(since), at('2026-10-01T00:00'))).toBe(expected)
})
