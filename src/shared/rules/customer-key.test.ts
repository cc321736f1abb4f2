/*
 * Checks the text key that names a customer, the way back from it to a database id, and how phones
 * and addresses are shown.
 */
import { expect, it } from 'vitest'
import { custKey, customerIdForKey, formatAddressLine, formatPhoneUS, jobKey, rowKey } from './customer-key.ts'

it('names a customer by e-mail as stored, else by id, else by a temporary key', () => {
  expect([
    custKey({ email: 'Jo@x.test', supabaseId: '1' }),
    custKey({ email: '', supabaseId: '1', tmpKey: 'new:5' }),
    custKey({ supabaseId: null, tmpKey: 'new:5' }),
    jobKey({ customerId: '1', customer: { email: null } }),
    jobKey({ customer: null }),
    rowKey({ id: '1', email: 'a@x.test' }),
  ]).toEqual(['Jo@x.test', 'id:1', 'new:5', 'id:1', '', 'a@x.test'])
})

// An "id:" key holds its own answer and needs no source. Other keys are compared exactly, so a
// capital letter finds nothing.
it.each([
  ['', null],
  ['id:abc', 'abc'],
  ['row@x.test', 'r'],
  ['job@x.test', 'j'],
  ['alone@x.test', 's'],
  ['Row@x.test', null],
])('finds the database id behind %o', (key, id) => {
  const sources = {
    rows: new Map([['row@x.test', { id: 'r' }]]),
    jobs: [{ customer: { email: 'job@x.test' } }, { customerId: 'j', customer: { email: 'job@x.test' } }],
    customers: [{ email: 'alone@x.test', supabaseId: 's' }],
  }
  expect(customerIdForKey(key, sources)).toBe(id)
})

// A plus sign without a 1 after it marks a foreign number, even with ten digits. Letters or a
// wrong length also leave the text as typed.
it.each([
  ['15550100199', '(555) 010-0199'],
  [' +1 555.010.0199 ', '(555) 010-0199'],
  ['+44 555 010 0199', '+44 555 010 0199'],
  ['+5550100199', '+5550100199'],
  ['555 010 0199 ext', '555 010 0199 ext'],
  ['555010019', '555010019'],
  [null, ''],
])('shows the phone %o as %o', (phone, shown) => expect(formatPhoneUS(phone)).toBe(shown))

it('joins the parts of an address that exist', () => {
  expect(formatAddressLine({ street: '1 Main St', city: '', state: 'GA', zip: '30303' })).toBe('1 Main St, GA, 30303')
})
