/*
 * Pins down the text that a person reads of their pay: which weeks are listed, how a sheet's lines
 * read and when a report came in. Two small helpers make the input, a dollar formatter and a
 * report with defaults that a test overrides where it matters. The expected texts are spelled out
 * in full, so a change of wording or order fails here.
 */
import { expect, it } from 'vitest'
import { type PayReport, payLines, payWeeks, reportedText, timeLines } from './pay-weeks.ts'

const money = (amount: number) => `$${amount.toFixed(2)}`

const report = (week_start: string, more: Partial<PayReport> = {}): PayReport => ({
  week_start,
  data: {},
  version: 1,
  reported_at: '2026-11-02T14:05:00Z',
  ...more,
})

it('lists this week and last week beside the reported ones', () => {
  const reports = [report('2026-11-02', { data: { week_end: '2026-11-08' } }), report('2026-10-12')]
  // A Sunday: its week began six days earlier.
  const shown = payWeeks(reports, '2026-11-08').map((week) => [week.range, week.name, Boolean(week.report)])
  expect(shown).toEqual([
    ['Nov 2 – Nov 8', 'This week', true],
    ['Oct 26 – Nov 1', 'Last week', false],
    ['Oct 12 – Oct 18', '', true],
  ])
})

it('reads as the sheet was reported', () => {
  const sheet = {
    shift_minutes: 510,
    lunch_minutes: 30,
    jobs: 2,
    hourly: {
      amount: 158,
      parts: [
        { rate: 25, minutes: 120 },
        { rate: null, minutes: 20 },
        { rate: 18, minutes: 0 },
      ],
    },
    tips: 0,
  }
  // The part with 0 minutes drops out, and 20 minutes read as 0.33h. A missing commission is a
  // dash, while tips of 0 are a real $0.00.
  expect(payLines(sheet, money).map(({ value, note }) => [value, note])).toEqual([
    ['$158.00', '2h × $25.00 · 0.33h × not set'],
    ['—', undefined],
    ['—', undefined],
    ['$0.00', undefined],
  ])
  expect(timeLines(sheet, money).map(({ value, note }) => [value, note])).toEqual([
    ['8h 30m', 'incl. 30m lunch'],
    ['0m', undefined],
    ['0m', undefined],
    ['2', undefined],
  ])
  expect(timeLines({ revenue: null }, money).at(-1)).toMatchObject({ label: 'Revenue', value: '—' })
  // 59.6 minutes round to 60 and so read as a full hour; a negative length counts as 0.
  expect([480, 59.6, -5].map((shift_minutes) => timeLines({ shift_minutes }, money)[0]?.value)).toEqual([
    '8h',
    '1h',
    '0m',
  ])
})

it('tells when it was reported, on the clock of the business', () => {
  // 14:05 UTC is 9:05 in New York, as daylight saving time ended the day before.
  expect(reportedText(report('2026-10-26'), 'America/New_York')).toBe('Reported Mon, Nov 2, 9:05 AM')
  expect(reportedText(report('2026-10-26', { version: 2 }), 'America/Los_Angeles')).toBe(
    'Reported Mon, Nov 2, 6:05 AM · updated after a correction',
  )
})
