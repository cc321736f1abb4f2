/*
 * Checks the pure functions behind the new customer form: how a search fills it, what is missing,
 * what gets stored, and who counts as a duplicate. Only the last test needs the customer store,
 * which it fills itself.
 */
import { expect, test } from 'vitest'
import type { CustomerRecord } from '../business/records/customer.ts'
import { records } from '../business/store.ts'
import { customerColumns, customerProblems, duplicateOf, startCustomer } from './new-customer-form.ts'

test.each([
  ['Ada  King Byron', { first: 'Ada', last: 'King Byron' }],
  ['(732) 555-0100', { phone: '(732) 555-0100' }],
  ['ada@example.com', { email: 'ada@example.com' }],
])('a search for %j starts the new customer', (search, found) => {
  // The empty defaults make sure that a search fills no other field than its own.
  expect(startCustomer(search)).toMatchObject({ first: '', last: '', phone: '', email: '', ...found })
})

test('a person needs a first name, whatever was typed for a company', () => {
  const form = { ...startCustomer(''), business: 'Bayline' }
  expect(customerProblems(form)).toHaveProperty('jb-nc-first')
  // The messages are joined because the mail key is present even when nothing is wrong with the
  // address.
  expect(Object.values(customerProblems({ ...form, type: 'business' })).join('')).toBe('')
  expect(customerColumns({ ...form, first: ' Ada ' })).toMatchObject({ full_name: 'Ada', business_name: null })
  expect(customerColumns({ ...form, type: 'business', first: 'Ada' })).toMatchObject({
    full_name: 'Bayline',
    business_name: 'Bayline',
  })
})

test.each([
  [{ phone: '732.555.0100' }, 'phone'],
  [{ phone: '732555010' }, undefined],
  [{ phone: '(732) 555-0102' }, 'phone'],
  [{ phone: '+47 91 23 45 67' }, undefined],
  [{ phone: '732-555-0103' }, 'phone'],
  [{ email: ' ADA@example.com' }, 'email'],
  [{}, undefined],
])('%j is found with another customer by %s', (typed, by) => {
  // The Norwegian number has the same ten digits as (479) 123-4567, yet must not match it. Nine
  // digits don't match either, and an empty form finds nobody.
  const phones = [{ number: '+1 (732) 555-0100' }, { number: '732 555 0102' }, { number: '(479) 123-4567' }]
  const contacts = [{ phone: '(732) 555-0103' }]
  const ada: unknown = { id: 'ada', phone: '+1 (732) 555-0100', phones, email: 'ada@example.com', contacts }
  records.customers.take([ada as CustomerRecord])
  expect(duplicateOf({ ...startCustomer(''), ...typed })?.by).toBe(by)
})
