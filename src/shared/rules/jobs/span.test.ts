/*
 * Checks that a picked start and end move together, and when the pair counts as wrong. Either
 * moment may be incomplete, which is no problem in itself.
 */
import { expect, it } from 'vitest'
import { spanProblem, withStart } from './span.ts'

const at = (date: string, time = '') => ({ date, time })

it('keeps its length when the start moves, over midnight too', () => {
  // The span lasts 210 minutes over midnight, so from 8:00 AM it ends at 11:30 AM.
  const span = { start: at('2026-03-07', '10:00 PM'), end: at('2026-03-08', '1:30 AM') }
  expect(withStart(span, at('2026-03-09', '8:00 AM')).end).toEqual(at('2026-03-09', '11:30 AM'))
})

it('fills the day of an end that is not set yet, and leaves any other', () => {
  expect(withStart({ start: at(''), end: at('') }, at('2026-03-09')).end).toEqual(at('2026-03-09'))
  // This end lies 1440 minutes before its start, so there is no length to keep and it stays as
  // picked.
  const backwards = { start: at('2026-03-09', '9:00 AM'), end: at('2026-03-08', '9:00 AM') }
  expect(withStart(backwards, at('2026-03-07', '9:00 AM')).end).toEqual(backwards.end)
})

it('has to end after its start', () => {
  expect(spanProblem({ start: at('2026-03-09', '9:00 AM'), end: at('2026-03-09', '9:00 AM') })).not.toBe('')
  expect(spanProblem({ start: at('2026-03-09', '9:00 AM'), end: at('2026-03-10', '8:00 AM') })).toBe('')
  expect(spanProblem({ start: at('2026-03-09', '9:00 AM'), end: at('') })).toBe('')
})
