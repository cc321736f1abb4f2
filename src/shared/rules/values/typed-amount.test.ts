/*
 * Checks how typed amounts, percents and hourly rates are read into numbers and shown again, under
 * several formats. The formats are shared state in `locale.ts`, so a test sets them before it
 * reads.
 */
import { afterEach, expect, it } from 'vitest'
import { set } from './locale.ts'
import { centsText, percentText, typedCents, typedPercent, typedRate } from './typed-amount.ts'

// Back to the defaults, or the percent rows, which set no formats, would depend on the test
// before.
afterEach(() => set())

const EUROPEAN = { thousands: '.', decimal: ',' } as const
const SPACED = { thousands: ' ', decimal: ',' } as const

// At most two digits may follow a decimal sign, so the "." of "1.234" could only group thousands.
// By default it is the decimal sign, which never groups: NaN. With `EUROPEAN` it does group,
// giving 123400 cents.
it.each([
  ['', {}, null],
  ['  ', {}, null],
  ['12', {}, 1200],
  ['$1,234.50', {}, 123450],
  ['1234.5', {}, 123450],
  ['.5', {}, 50],
  ['12.', {}, 1200],
  ['-5.25', {}, -525],
  ['8.29', {}, 829],
  // A keypad with the other decimal sign
  ['12,50', {}, 1250],
  ['12.50', EUROPEAN, 1250],
  ['1.234', EUROPEAN, 123400],
  ['1.234,5', EUROPEAN, 123450],
  ['1\u00a0234,50', SPACED, 123450],
  // What can't be told apart, or is no amount
  ['1.234', {}, Number.NaN],
  ['1,234', EUROPEAN, Number.NaN],
  ['12,34,567', {}, Number.NaN],
  ['1,234,56', {}, Number.NaN],
  ['1.2.3', {}, Number.NaN],
  ['12a', {}, Number.NaN],
  ['.', {}, Number.NaN],
  // Five dollars are not 5 %.
  ['5%', {}, Number.NaN],
  ['9999999999.99', {}, 999999999999],
  ['10000000000', {}, Number.NaN],
])('reads %j in %j as %j', (text, formats, cents) => {
  set(formats)
  // `toBe` takes NaN as equal to NaN, so unreadable texts can stand in the table.
  expect(typedCents(text)).toBe(cents)
})

it.each([
  ['8.875 %', 8.875],
  ['8,25', 8.25],
  ['', null],
  ['8.8751', Number.NaN],
  ['$5', Number.NaN],
])('reads the percent of %j', (text, percent) => {
  expect(typedPercent(text)).toBe(percent)
})

// Three or more digits after the business's own decimal sign are rounded to cents. In "1,012" the
// comma isn't that sign, so it is read as an ordinary amount: 1012 dollars.
it.each([
  ['12.345', {}, 1235],
  ['12,3449', EUROPEAN, 1234],
  ['$1,012.345', {}, 101235],
  ['1.012,345', EUROPEAN, 101235],
  ['1,012', {}, 101200],
  ['12.5', {}, 1250],
  ['-12.345', {}, Number.NaN],
  ['12.345', EUROPEAN, 1234500],
  // So that its form can say that it is too big
  ['999999999999', {}, 99999999999900],
])('reads the hourly rate of %j in %j as %j', (text, formats, cents) => {
  set(formats)
  expect(typedRate(text)).toBe(cents)
})

it('shows what it reads', () => {
  set(EUROPEAN)
  expect(centsText(123450)).toBe('1.234,50')
  expect([8.875, 8.5, 8].map(percentText)).toEqual(['8,875', '8,5', '8'])
  expect(centsText(Number.NaN)).toBe('')
})
