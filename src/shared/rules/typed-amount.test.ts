/*
 * Checks how typed amounts become whole hundredths in different business formats, and how
 * hundredths are shown again.
 */
import { afterEach, expect, it } from 'vitest'
import { set } from './locale.ts'
import { hundredthsText, typedHundredths } from './typed-amount.ts'

// The format outlives a test, and typedHundredths reads it on its own.
afterEach(() => set())

const EUROPEAN = { thousands: '.', decimal: ',' } as const
const SPACED = { thousands: ' ', decimal: ',' } as const

// 1.234 means 1234 where the point groups, but is unreadable where it is the decimal sign.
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
  ['8.25 %', {}, 825],
  // What can't be told apart, or is no amount
  ['1.234', {}, Number.NaN],
  ['1,234', EUROPEAN, Number.NaN],
  ['12,34,567', {}, Number.NaN],
  ['1,234,56', {}, Number.NaN],
  ['1.2.3', {}, Number.NaN],
  ['12a', {}, Number.NaN],
  ['.', {}, Number.NaN],
  ['99999999999999999', {}, Number.NaN],
])('reads %j in %j as %j', (text, formats, hundredths) => {
  set(formats)
  // toBe compares with Object.is, so NaN matches NaN and stays apart from null.
  expect(typedHundredths(text)).toBe(hundredths)
})

it('shows what it reads', () => {
  set(EUROPEAN)
  expect(hundredthsText(123450)).toBe('1.234,50')
  // 825 needs two decimals, 850 divides by 10 and keeps one, 800 divides by 100 and keeps none.
  expect([825, 850, 800].map((percent) => hundredthsText(percent, 'percent'))).toEqual(['8,25', '8,5', '8'])
  expect(hundredthsText(Number.NaN)).toBe('')
})
