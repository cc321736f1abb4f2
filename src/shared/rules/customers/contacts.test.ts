/*
 * Checks who receives a job's messages, how contacts are looked up, and what payment terms mean.
 * The recipient cases share one company and three contacts, whose stray spaces, shared mail
 * address and `no_texts` mark exercise trimming, merging and filtering. The two tables at the end
 * cover the label of a terms code and the days it gives.
 */
import { describe, expect, it } from 'vitest'
import { contactsOf, daysToPay, jobContact, mainContact, recipients, termsLabel } from './contacts.ts'

const company = { customer_type: 'business', full_name: ' Acme ', email: 'office@acme.test', phone: '555 0100' }
const ann = { id: 'a', customer_id: 'c1', name: 'Ann', email: ' ann@acme.test ', phone: '1', is_main: false }
const ben = { id: 'b', customer_id: 'c1', name: ' Ben ', email: 'ben@acme.test', phone: '2', is_main: true }
const cat = { id: 'c', customer_id: 'c1', name: 'Cat', email: 'ann@acme.test', phone: '3', no_texts: true }
/**
 * The null stands for a gap in a loaded list, which must be skipped and not read as a contact.
 */
const contacts = [ann, null, ben, cat]

describe('recipients of a job', () => {
  // In the last case Cat is named first and again among those to notify. Her mail equals Ann's
  // once trimmed, so two addresses remain, and her phone '3' is left out because of `no_texts`.
  it.each([
    [
      'a person is reached directly',
      { contact_id: 'gone' },
      { name: ' Jo ', email: 'jo@x.test', phone: ' ' },
      { name: 'Jo', emails: ['jo@x.test'], phones: [], contactId: null },
    ],
    [
      'whoever booked with the address of a person is reached instead',
      { contact_id: 'a' },
      { name: 'Jo', email: 'jo@x.test', phone: '9' },
      { name: 'Ann', emails: ['ann@acme.test'], phones: ['1'], contactId: 'a' },
    ],
    [
      'the main contact when the job names none',
      {},
      company,
      { name: 'Ben', emails: ['ben@acme.test'], phones: ['2'], contactId: 'b' },
    ],
    [
      'the main contact when the named one was removed',
      { contactId: 'gone', notifyContactIds: ['gone'] },
      company,
      { name: 'Ben', emails: ['ben@acme.test'], phones: ['2'], contactId: 'b' },
    ],
    [
      'the row form wins, repeats are listed once, no-texts contacts get e-mail only',
      { contact_id: 'c', contactId: 'b', notify_contact_ids: ['c', 'a', 'b'] },
      company,
      { name: 'Cat', emails: ['ann@acme.test', 'ben@acme.test'], phones: ['1', '2'], contactId: 'c' },
    ],
  ])('%s', (_, job, customer, expected) => expect(recipients(job, customer, contacts)).toEqual(expected))

  it('texts a number that two of them have once', () => {
    // One number in two notations: the repeat is recognised by its key, and the first spelling is
    // the one kept.
    const people = ['732-555-0141', '+1 (732) 555-0141'].map((phone, at) => ({ id: `${at}`, name: 'Jo', phone }))
    expect(recipients({ contact_id: '0', notify_contact_ids: ['1'] }, company, people).phones).toEqual(['732-555-0141'])
  })

  it('reaches a company without contacts as a person', () => {
    const expected = { name: 'Acme', emails: ['office@acme.test'], phones: ['555 0100'], contactId: null }
    expect(recipients({}, company, [])).toEqual(expected)
    expect(recipients(null, null, null)).toEqual({ name: '', emails: [], phones: [], contactId: null })
  })
})

it('finds contacts by customer and the main one among them', () => {
  expect(contactsOf([...contacts, { id: 'x', customer_id: 'c2' }], 'c1')).toEqual([ann, ben, cat])
  // Neither of the two is marked as main, so the first one counts.
  expect(mainContact([ann, cat])).toBe(ann)
  expect(jobContact({}, company, [])).toBeNull()
})

// 'constructor' is a name that plain objects inherit, so only the table's own keys may count as
// codes.
it.each([
  ['net_15', 'Net 15'],
  ['net_99', ''],
  ['constructor', ''],
  [null, ''],
])('labels the terms %o as %o', (code, label) => expect(termsLabel(code)).toBe(label))

// The 0 of due_on_receipt must survive as a real value; only a missing entry falls back to 7. A
// person gets 7 whatever terms are stored.
it.each([
  ['business', 'due_on_receipt', 0],
  ['business', 'net_30', 30],
  ['business', null, 7],
  ['person', 'net_30', 7],
])('gives a %s with %s %i days to pay', (customer_type, payment_terms, days) =>
  expect(daysToPay({ customer_type, payment_terms })).toBe(days),
)
