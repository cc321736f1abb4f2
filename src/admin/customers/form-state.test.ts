import { describe, expect, it } from 'vitest'
import type { CustomerRecord } from '../../shared/business/records/customer.ts'
import { changedColumns, formOf, isEmailTaken, newColumns } from './form-state.ts'

const customer = (row: Partial<CustomerRecord>) =>
  ({ id: 'c1', customer_type: 'person', full_name: '', vehicles: [], contacts: [], ...row }) as CustomerRecord

const company = customer({
  customer_type: 'business',
  full_name: 'Bayline',
  business_name: 'Bayline',
  payment_terms: 'net_30',
  fleet_discount_percent: 12.5,
})

it.each([
  ['Nora Whitfield', 'Whitfield', 'Nora', 'Whitfield'],
  ['Nora Whitfield', null, 'Nora Whitfield', ''],
  ['Nora W', 'Whitfield', 'Nora W', 'Whitfield'],
])('%s with the last name %s', (full_name, last_name, first, last) => {
  expect(formOf(customer({ full_name, last_name }))).toMatchObject({ first, last })
})

it('a new customer has the first entry of each list in its own column', () => {
  const form = formOf()
  Object.assign(form, { first: ' Nora ', last: 'Whitfield', ein: '12-3' })
  Object.assign(form.entries.phone[0]!, { text: '7325550121', label: 'Work' })
  const picked = { place_id: 'p', lat: 1, lng: 2 }
  Object.assign(form.entries.address[0]!, { text: '1 Main St', place: picked })
  expect(newColumns(form)).toEqual({
    ...{ customer_type: 'person', full_name: 'Nora Whitfield', last_name: 'Whitfield', business_name: null },
    ...{ phone: '(732) 555-0121', phones: [{ label: 'Work', number: '(732) 555-0121' }] },
    ...{ address: '1 Main St', addresses: [{ label: 'Home', address: '1 Main St', ...picked }] },
  })
})

it.each([
  [null, null],
  [-5, 0],
  [150, 100],
  [7.25, 7.25],
])('a fleet discount of %s is stored as %s', (fleet, fleet_discount_percent) => {
  const form = Object.assign(formOf(company), { fleet })
  expect(newColumns(form)).toMatchObject({ fleet_discount_percent })
})

describe('an edit writes only what was changed in the form', () => {
  it('nothing when nothing was, however oddly it is stored', () => {
    const stored = customer({ full_name: 'Nora W', last_name: 'Whitfield', phone: '732 555 0121', email: 'n@x.com' })
    expect(changedColumns(formOf(stored), stored, stored)).toEqual({})
    expect(changedColumns(formOf(company), company, company)).toEqual({})
  })

  it('and leaves the details of a company that becomes a person', () => {
    const form = Object.assign(formOf(company), { type: 'person', first: 'Bay' })
    expect(changedColumns(form, company, company)).toEqual({
      ...{ customer_type: 'person', full_name: 'Bay', business_name: null },
    })
  })

  it('beside what the profile changed meanwhile', () => {
    const home = { label: 'Home', address: '1 Main St', notes: 'Gate 4', isDefault: true, place_id: 'p' }
    const opened = customer({ full_name: 'Nora', address: '1 Main St', addresses: [home] })
    const dock = { label: 'Dock', address: 'Slip 14' }
    const now = { ...opened, addresses: [{ ...home, notes: 'Gate 5' }, dock] }
    const form = formOf(opened)
    Object.assign(form.entries.address[0]!, { text: '1 Main St, Unit 2', place: null })
    expect(changedColumns(form, opened, now)).toEqual({
      address: '1 Main St, Unit 2',
      addresses: [{ label: 'Home', address: '1 Main St, Unit 2', notes: 'Gate 5', isDefault: true }, dock],
    })
  })
})

it.each([
  ['a new customer', undefined, 'nora@x.com', true],
  ['a new customer whose address differs in case', undefined, 'Nora@x.com', false],
  ['an edited one', customer({ email: 'old@x.com' }), 'Nora@x.com', true],
  ['one who shares the address already', customer({ email: 'nora@x.com' }), 'nora@x.com', false],
])('%s', (_, opened, text, isTaken) => {
  const form = formOf()
  form.entries.email[0]!.text = text
  expect(isEmailTaken(form, opened, [{ id: 'other', email: 'nora@x.com' }])).toBe(isTaken)
})
