/*
 * Checks the form's rules at their limits and the columns it writes, with a fixed day in place of
 * today so that the results don't depend on when the tests run.
 */
import { expect, test } from 'vitest'
import { columnsOf, errorsOf, type GiftCardForm } from './form-state.ts'

const customer = { id: 'c1', full_name: 'Nora Whitfield', business_name: null, email: 'nora@example.com', phone: null }
const form: GiftCardForm = { customer, name: 'Gift card', cents: 5000, theme: 'none', expires: '', isOnline: false }
const TODAY = '2027-03-10'

// Each case changes one valid form. The expected value is the list of failing fields, so an
// additional error fails the case too. Both 100 and 1,000,000 cents are still allowed, as is a
// card that expires today.
test.each([
  ['as it should be', { expires: TODAY }, ''],
  ['no customer', { customer: null }, 'gc-customer'],
  ['sold online without one', { customer: null, isOnline: true }, ''],
  ['no name', { name: ' ' }, 'gc-name'],
  ['the smallest', { cents: 100 }, ''],
  ['too small', { cents: 99 }, 'gc-amount'],
  ['the largest', { cents: 1_000_000 }, ''],
  ['too large', { cents: 1_000_001 }, 'gc-amount'],
  ['no amount', { cents: Number.NaN }, 'gc-amount'],
  ['over already', { expires: '2027-03-09' }, 'gc-expires'],
])('%s', (_, change, wrong) => {
  const errors = Object.entries(errorsOf({ ...form, ...change }, TODAY)).filter(([, message]) => message)
  expect(errors.map(([id]) => id).join()).toBe(wrong)
})

test('a card that was bought as a present keeps whom it is for and never ends', () => {
  // toEqual also fails on additional columns, which proves that recipient and expiration are left
  // out.
  expect(columnsOf({ ...form, isOnline: true })).toEqual({ customer_id: 'c1', name: 'Gift card', theme: 'none' })
  expect(columnsOf(form)).toMatchObject({ recipient_name: 'Nora Whitfield', recipient_email: 'nora@example.com' })
})
