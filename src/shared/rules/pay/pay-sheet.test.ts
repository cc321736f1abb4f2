/*
 * Pins down what leaves the timesheets: the weekly pay sheet made from a card, the comparison of a
 * stored sheet with a card, and the CSV. One card serves most tests, with single fields overridden
 * where a case needs it.
 */
import { expect, it } from 'vitest'
import * as TovrenaPay from './pay.ts'
import { isAsReported } from './pay-sheet.ts'

/**
 * Mixes the awkward cases: driving and job minutes are absent and become 0, a commission of 0
 * stays 0, and a sale amount of 5 that doesn't apply becomes null. The hourly part with 0 minutes
 * is left out, and 12.345 rounds to 12.35.
 */
const card = {
  week: TovrenaPay.weekOf('2026-11-24'),
  shiftMin: 2430,
  lunchMin: 150,
  jobs: 6,
  revenue: 980.005,
  hourly: { amount: 12.345, notSet: true },
  hourlyParts: [
    { rate: 18, minutes: 0 },
    { rate: null, minutes: 30 },
  ],
  commission: { amount: 0 },
  sale: { amount: 5, na: true },
  tips: null,
  total: { amount: 12.35 },
  notSetNames: ['Normal hourly rate not set'],
}

it('freezes a card into a pay sheet', () => {
  const sheet = TovrenaPay.reportSnapshot(card, true)
  expect(Object.entries(sheet)).toEqual([
    ['week_start', '2026-11-23'],
    ['week_end', '2026-11-29'],
    ['shift_minutes', 2430],
    ['lunch_minutes', 150],
    ['driving_minutes', 0],
    ['job_minutes', 0],
    ['jobs', 6],
    ['revenue', 980.01],
    ['hourly', { amount: 12.35, parts: [{ rate: null, minutes: 30 }] }],
    ['commission', 0],
    ['sale_commission', null],
    ['tips', null],
    ['total', 12.35],
    ['not_set', ['Normal hourly rate not set']],
  ])
  expect(TovrenaPay.reportSnapshot({ ...card, commOn: false }, true).commission).toBeNull()
  // The key must be absent, not null: isAsReported reads from its presence whether the sheet was
  // made with revenue.
  expect(TovrenaPay.reportSnapshot(card, false)).not.toHaveProperty('revenue')
})

it('compares sheets by content, whatever the order of their keys', () => {
  const sheet = TovrenaPay.reportSnapshot(card, true)
  // Turns the order of the top-level keys around, as a store might return them.
  const stored = Object.fromEntries(Object.entries(structuredClone(sheet)).reverse())
  expect(TovrenaPay.sameReport(sheet, stored)).toBe(true)
  expect(TovrenaPay.sameReport(sheet, TovrenaPay.reportSnapshot(card, false))).toBe(false)
  // Text and number differ, the order within a list counts, and two absent sheets are not the same
  // report.
  expect(TovrenaPay.sameReport(sheet, { ...sheet, jobs: '6' })).toBe(false)
  expect(TovrenaPay.sameReport({ a: [1, 2] }, { a: [2, 1] })).toBe(false)
  expect(TovrenaPay.sameReport(null, null)).toBe(false)
})

// Leading zeros are dropped from the card's names before comparing, so #004 matches "Job #4" while
// #005 becomes #5 and doesn't.
it('a sheet of the version that wrote "Job #4" tells the same pay', () => {
  const unset = { ...card, notSetNames: ['Job #004 · Tip not set'] }
  const sheet = { ...TovrenaPay.reportSnapshot(unset, true), not_set: ['Job #4 · Tip not set'] }
  expect(isAsReported(sheet, unset)).toBe(true)
  expect(isAsReported(sheet, { ...card, notSetNames: ['Job #005 · Tip not set'] })).toBe(false)
})

it('a right to see revenue that was given or taken since changes no reported pay', () => {
  for (const canSeeRevenue of [true, false]) {
    const sheet = TovrenaPay.reportSnapshot(card, canSeeRevenue)
    expect(isAsReported(sheet, card)).toBe(true)
    expect(isAsReported(sheet, { ...card, total: { amount: 13 } })).toBe(false)
  }
})

it('writes the timesheet CSV', () => {
  const row = {
    name: '=Lee, Ann',
    shiftMinutes: 2430,
    lunchMinutes: 150,
    drivingMinutes: 95,
    jobMinutes: 1800,
    jobs: 6,
    revenue: 980,
    hourlyPay: 612.5,
    commission: null,
    saleCommission: 20,
    tips: -5,
    total: 678,
    notSet: ['a', 'b'],
  }
  // The leading = gets an apostrophe so that a spreadsheet reads the name as text, and the comma
  // forces the quotes. 95 minutes are 1.58 hours, an unknown commission stays empty, and the list
  // of open items is written as its count.
  expect(TovrenaPay.csv([row])).toBe(
    'Employee,Shift hours,Lunch,Driving,Job hours,Jobs,Revenue,Hourly pay,Commission,Sale commission,Tips,Total,Not set\n' +
      '"\'=Lee, Ann",40.50,2.50,1.58,30.00,6,980.00,612.50,,20.00,-5.00,678.00,2',
  )
  expect(TovrenaPay.csv([{ name: 'Bob' }], { revenue: false })).toBe(
    'Employee,Shift hours,Lunch,Driving,Job hours,Jobs,Hourly pay,Commission,Sale commission,Tips,Total,Not set\n' +
      'Bob,,,,,,,,,,,',
  )
})
