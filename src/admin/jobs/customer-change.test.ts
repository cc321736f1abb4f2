/*
 * Checks what is written and told when a job gets another customer, contact or place, and what the
 * editor says will happen to the rest of the job. Most cases compare three things: the job as
 * stored, the form as opened and the form as edited. The customers and the shop are put into the
 * store first, because the code looks them up by id.
 */
import { describe, expect, it } from 'vitest'
import type { CustomerRecord } from '../../shared/business/records/customer.ts'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { records } from '../../shared/business/store.ts'
import type { Row } from '../../shared/platform/database.ts'
import { chooseCustomer, customerChange, customerProblem, type JobCustomerForm, whatMoves } from './customer-change.ts'

/**
 * The address is made from the id, "Ann" living at "Ann St", so an expected address shows whose it
 * is.
 */
const customer = (id: string, more: Partial<CustomerRecord> = {}) =>
  ({
    id,
    full_name: `${id} Smith`,
    customer_type: 'person',
    address: `${id} St`,
    contacts: [],
    ...more,
  }) as CustomerRecord
/**
 * The main contact comes second, so a test that gets `c2` shows that the first one was not simply
 * taken.
 */
const contacts = [
  { id: 'c1', name: 'Joy' },
  { id: 'c2', name: 'Carla', is_main: true },
] as CustomerRecord['contacts']
const company = customer('Bay', { customer_type: 'business', contacts })
const ann = customer('Ann')

// Done before the tests run, as the lines they expect, such as the name of the shop, are read from
// the store.
records.customers.take([company, ann])
records.shops.take([{ id: 's1', name: 'Main Street' } as Row<'shops'>])

/**
 * The stored job names no address while the form shows "Ann St": an address that is the customer's
 * own is not stored with the job.
 */
const job = {
  ...{ customerId: 'Ann', contactId: null, serviceAddress: null, locationType: 'shop' as const, shopId: 's0' },
}
const before: JobCustomerForm = {
  ...{ customerId: 'Ann', contactId: null, address: 'Ann St', locationType: 'shop', shopId: 's0' },
}
/**
 * Only the fields that a case edits are named; the others stay as opened.
 */
const at = (change: Partial<JobCustomerForm>) => customerChange(job, before, { ...before, ...change })

it('writes what differs, and tells it', () => {
  expect(at({})).toBeNull()
  expect(at({ shopId: 's1' })).toEqual({ columns: { shop_id: 's1' }, line: 'Moved to the shop Main Street' })
  const toField = { location_type: 'field', shop_id: null }
  // The spaces around the address do not make it another one. It is still Ann's own, so
  // `service_address` is not among the columns.
  expect(at({ locationType: 'field', address: ' Ann St ' })).toEqual({
    columns: toField,
    line: "Moved to the customer's location",
  })
  expect(at({ locationType: 'field', address: 'The park' })?.columns).toEqual({
    ...toField,
    service_address: 'The park',
  })
})

it("takes another customer's address and main contact", () => {
  const atPark = { address: 'The park', locationType: 'field' as const, shopId: null }
  const state = { ...before, ...atPark }
  const stored = { ...job, ...atPark, serviceAddress: 'The park' }
  const after = { ...state }
  // Replaces the address and contact in the form too: "The park" gives way to "Bay St", which is
  // Bay's own and so is written as null.
  chooseCustomer(after, company)
  expect(customerChange(stored, state, after)).toEqual({
    columns: { customer_id: 'Bay', contact_id: 'c2', service_address: null, notify_contact_ids: [] },
    line: 'Customer changed to Bay Smith',
  })
  // Starts from the job as the first change left it, so only the contact differs, and the list of
  // those notified is not touched.
  const other = { ...after, contactId: 'c1' }
  const moved = { ...stored, customerId: 'Bay', contactId: 'c2', serviceAddress: null }
  expect(customerChange(moved, after, other)).toEqual({
    columns: { contact_id: 'c1' },
    line: 'Contact changed to Joy',
  })

  // The place of a job that had nobody yet is all that is known of it.
  const nobody = { ...state, customerId: null }
  // Bo has no address. Had the job had a customer before, the address would have been emptied
  // instead.
  chooseCustomer(nobody, customer('Bo', { address: null }))
  expect(nobody.address).toBe('The park')
})

// Opened, the form looks the same whether "Ann St" is stored or implied. Comparing only the two
// forms would miss the stored text, and Ann's address would stay on Bay's job.
it('leaves no address behind that was stored though it was that of the customer', () => {
  const atAnn = { address: 'Ann St', locationType: 'field' as const, shopId: null }
  const stored = { ...job, ...atAnn, serviceAddress: 'Ann St' }
  const opened = { ...before, ...atAnn }
  const other = { ...opened }
  chooseCustomer(other, company)
  expect(customerChange(stored, opened, other)?.columns).toMatchObject({ customer_id: 'Bay', service_address: null })
  const atShop = { ...opened, locationType: 'shop' as const, shopId: 's1' }
  expect(customerChange(stored, opened, atShop)?.columns).toMatchObject({ shop_id: 's1', service_address: null })
  // The stored address alone is no reason to write: without an edit the result is null.
  expect(customerChange(stored, opened, { ...opened })).toBeNull()
})

// Null stands for the person themselves, and the id of a contact for somebody who booked for them.
it('reaches a person, or whoever booked for them', () => {
  const jane = { id: 'jane', name: 'Jane Smith' } as CustomerRecord['contacts'][number]
  records.customers.take([customer('Cy', { contacts: [jane] })])
  const atCy = { ...before, customerId: 'Cy', contactId: 'jane', address: 'Cy St' }
  const stored = { ...job, customerId: 'Cy', contactId: 'jane' }
  // What is changed beside it leaves it alone.
  expect(customerChange(stored, atCy, { ...atCy, shopId: 's1' })?.columns).toEqual({ shop_id: 's1' })
  // With no contact to name, the line falls back on the customer's full name.
  expect(customerChange(stored, atCy, { ...atCy, contactId: null })).toEqual({
    columns: { contact_id: null },
    line: 'Contact changed to Cy Smith',
  })
  // Ann has no contacts, so Jane must not stay behind as the contact of a job that is now Ann's.
  const moved = { ...atCy }
  chooseCustomer(moved, ann)
  expect(moved.contactId).toBeNull()
})

it('refuses a shop that is not chosen', () => {
  expect(customerProblem(before)).toBe('')
  expect(customerProblem({ ...before, shopId: null })).toBe('Choose a shop.')
})

describe('says what a move does', () => {
  const car = { id: 'car', display_name: 'Kia Rio' } as Row<'vehicles'>
  const van = { id: 'van', display_name: 'Ford Transit' } as Row<'vehicles'>
  // A finished job with one vehicle and nothing paid, discounted or invoiced gives only the
  // sentence on services. Each case adds what brings out another one.
  const moved = {
    id: 'j1',
    status: 'Completed',
    customerId: 'Ann',
    vehicleIds: ['v1'],
    discounts: [],
    payments: [],
    invoiceHistory: [],
  }
  // It is `agreed` that makes this discount the customer's own; the source "manual" alone would
  // not.
  const own = { source: 'manual', agreed: true } as JobRecord['discounts'][number]
  // The label matters: a payment labelled "Tip" would not count as paid.
  const paid = { label: 'Deposit', amount: 20 } as JobRecord['payments'][number]
  const sent = { publicToken: 'abc' } as JobRecord['invoiceHistory'][number]
  const without = 'The services move along, without the former customer’s vehicles.'

  // The "paid" case has an own discount as well, to show that a payment keeps the price and
  // silences the sentence on discounts.
  it.each<[string, Partial<JobRecord>, Row<'vehicles'>[], string[]]>([
    ['its vehicle becomes the only one', {}, [car], ['The services move along, for this customer’s Kia Rio.']],
    ['nobody knows which vehicle', {}, [car, van], [without]],
    ['nobody knows for which of two', { vehicleIds: ['v1', 'v2'] }, [car], [without]],
    ['own discounts', { discounts: [own] }, [], [without, expect.stringMatching(/^Discounts that only/)]],
    ['paid', { discounts: [own], payments: [paid] }, [], [without, expect.stringMatching(/^What was paid stays/)]],
    ['still to come', { status: 'Confirmed' }, [], [without, expect.stringMatching(/^Reminders go to/)]],
    ['invoiced', { invoiceHistory: [sent] }, [], [without, expect.stringMatching(/link ends/)]],
  ])('%s', (_, more, vehicles, expected) => {
    // Stored anew for each case, as the vehicles are read from the customer found in the store.
    records.customers.take([customer('Di', { vehicles })])
    expect(whatMoves({ ...moved, ...more }, { ...before, customerId: 'Di' })).toEqual(expected)
  })

  it('nothing while it stays, or where there was nobody', () => {
    // The form still names Ann, who has the job already.
    expect(whatMoves(moved, before)).toEqual([])
    expect(whatMoves({ ...moved, customerId: null }, before)).toEqual([])
  })
})
