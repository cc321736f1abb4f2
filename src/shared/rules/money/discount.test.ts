/*
 * Pins how discount codes, values, e-mail domains, rule dates and line labels are read and
 * written, mostly in tables whose rows pair an input with its expected result. Days are passed in
 * as text, so no case depends on the clock. Number separators are shared state in the locale
 * module: one test changes them, and the hook below resets them.
 */
import { afterEach, expect, it } from 'vitest'
import { discountRows } from '../invoices/estimates.ts'
import { set } from '../values/locale.ts'
import { amountOptions } from './collect.ts'
import * as TovrenaDiscount from './discount.ts'
import { valueText } from './fees.ts'
import { taxToCome } from './tax.ts'

afterEach(() => set())

// Blanks go, even inside the code, and letters are raised before the pattern is tried, so ' sum
// mer-26 ' counts as 9 characters. A code of 3 or 21 characters or with an underscore is still
// returned normalized; only the validity check refuses it.
it.each([
  [' sum mer-26 ', 'SUMMER-26', true],
  ['abc', 'ABC', false],
  ['A'.repeat(21), 'A'.repeat(21), false],
  ['SAVE_10', 'SAVE_10', false],
  [null, '', false],
])('code %o is read as %o, valid: %o', (typed, code, valid) => {
  expect(TovrenaDiscount.normalizeCode(typed)).toBe(code)
  expect(TovrenaDiscount.isValidCode(typed)).toBe(valid)
})

// A missing kind takes the dollar branch and a missing value counts as 0.
it.each([
  [{ kind: 'percent', value: '12.50' }, '12.5% off'],
  [{ kind: 'fixed', value: 7.5 }, '$7.50 off'],
  [{ kind: 'fixed', value: 1250 }, '$1,250.00 off'],
  [{}, '$0.00 off'],
])('%o reads %s', (discount, text) => expect(TovrenaDiscount.formatValue(discount)).toBe(text))

it('writes percents in the format of the business, wherever they stand', () => {
  set({ thousands: '.', decimal: ',' })
  // The stored text has a decimal point whatever the display format is, so '7.500' must come out
  // as 7,5 and not as thousands.
  const [line] = discountRows({ price: 100, fleet_discount_percent: '7.500' })
  const [deposit] = amountOptions({ total: 100 }, { deposit_percentage: 12.5 })
  expect([
    TovrenaDiscount.formatValue({ kind: 'percent', value: 12.5 }),
    valueText('percent', 2.5),
    taxToCome({ enabled: true, rate: 8.875 }),
    line?.label,
    deposit?.label,
  ]).toEqual(['12,5% off', '2,5%', ' plus 8,875% tax', 'Fleet discount (7,5%)', 'Deposit (12,5%)'])
})

it('reads domains out of whatever was typed', () => {
  expect(TovrenaDiscount.parseDomains('Acme.com, @b.co;jo@x@fleet.io\nacme.com nodot a.b2')).toEqual([
    'acme.com',
    'b.co',
    'fleet.io',
  ])
  expect(TovrenaDiscount.parseDomains('')).toEqual([])
})

const today = '2026-06-15'
// The code's own switch is checked first, then the rule, then the uses: 3 of 3 uses still reads
// Expired when the rule ended yesterday. Both end days are inclusive.
it.each([
  ['Active', {}, { valid_from: today, valid_until: today }, 99],
  ['Expired', { max_uses: 3 }, { valid_until: '2026-06-14' }, 3],
  ['Scheduled', {}, { valid_from: '2026-06-16' }, 0],
  ['Inactive', {}, { is_active: false, valid_until: '2026-06-14' }, 0],
  ['Inactive', {}, null, 0],
  ['Inactive', { is_active: false }, { valid_until: '2026-06-14' }, 0],
  ['Used up', { max_uses: 3 }, {}, 3],
  ['Active', { max_uses: 3 }, {}, 2],
])('%s: code %o of rule %o with %i uses', (status, code, rule, uses) =>
  expect(TovrenaDiscount.codeStatus(code, rule, uses, today)).toBe(status),
)

// An unknown kind reports only itself, as no range applies to its value of -1. 'a.com, A.com'
// fails because two typed entries shrink to one domain.
it.each([
  [{ valid_from: today, valid_until: today, domains: 'a.com, b.com' }, []],
  [{ value: 0.5 }, ['value']],
  [{ value: '100.01' }, ['value']],
  [{ kind: 'fixed', value: '' }, ['value']],
  [{ kind: 'fixed', value: 'x' }, ['value']],
  [{ kind: 'free', value: -1 }, ['kind']],
  [{ name: 'n'.repeat(61), valid_from: today, valid_until: '2026-06-14' }, ['name', 'valid_until']],
  [{ domains: 'a.com, A.com' }, ['domains']],
  [{ domains: 'a.com, b' }, ['domains']],
])('a rule with %o fails on %o', (change, fields) => {
  // The base form sits on the upper limits, 60 characters and 100 percent, so every row also
  // proves that these pass.
  const { ok, errors } = TovrenaDiscount.validateRule({ name: 'n'.repeat(60), kind: 'percent', value: 100, ...change })
  // Keys keep the order in which they were added, so a row must list its fields in the order of
  // the checks in validateRule.
  expect(Object.keys(errors)).toEqual(fields)
  expect(ok).toBe(fields.length === 0)
})

it('labels a line by where it came from', () => {
  const label = (source: string, who?: string) => TovrenaDiscount.lineLabel({ source, name: 'Fleet' }, who)
  expect([label('auto', 'Jo'), label('code'), label('manual'), label('manual', 'Jo')]).toEqual([
    'Automatic · Fleet',
    'Code Fleet',
    'Manual · Fleet',
    'Manual · Fleet (by Jo)',
  ])
})
