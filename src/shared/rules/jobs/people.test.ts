/*
 * Checks membership around a last day of 24 November: open work of that day or later falls to
 * others, open work of the day before stays, and a quote without a day does not count.
 */
import { expect, it } from 'vitest'
import { wasInTeam } from './people.ts'

it.each([
  ['still in the team', null, 'Confirmed', '2026-12-01', true],
  ['a job of later', '2026-11-24', 'Confirmed', '2026-11-25', false],
  ['one that others have done since', '2026-11-24', 'Completed', '2026-11-25', false],
  ['what was left of the last day', '2026-11-24', 'In Progress', '2026-11-24', false],
  ['what was done on the last day', '2026-11-24', 'Completed', '2026-11-24', true],
  ['a job that nobody has closed yet', '2026-11-24', 'Confirmed', '2026-11-23', true],
  ['a quote without a day', '2026-11-24', 'Quote', null, false],
])('%s', (_, leftOn, status, day, isOn) => expect(wasInTeam(leftOn, { status, day })).toBe(isOn))
