/*
 * Checks how a customer row becomes the fields of a form and how the form becomes columns again.
 * The first tests call formOf and columnsOf alone. The middle ones go through editOf, which
 * follows an open form while the stored row changes underneath, so each compares three things: the
 * row as opened, the form as typed and the row as it is at saving. The last ones check when a mail
 * address counts as another customer's.
 */
import { describe, expect, it } from 'vitest'
import type { CustomerRecord } from '../../shared/business/records/customer.ts'
import { Changes } from '../../shared/rules/values/changes-since.ts'
import { EntryIds } from './entry-ids.ts'
import { columnsOf, EDIT, formOf, isEmailTaken, KINDS, newEntry } from './form-state.ts'

const customer = (row: Partial<CustomerRecord>) =>
  ({ id: 'c1', customer_type: 'person', full_name: '', vehicles: [], contacts: [], ...row }) as CustomerRecord

/**
 * Set against the plain person of the builder, this row carries payment terms and a discount,
 * which tell whether a change of type leaves the company's details alone.
 */
const company = customer({
  customer_type: 'business',
  full_name: 'Bayline',
  business_name: 'Bayline',
  payment_terms: 'net_30',
  fleet_discount_percent: 12.5,
})

// The last name is cut off the full name only where the full name ends with it; otherwise both
// fields keep what is stored, so "Nora W" with "Whitfield" loses nothing.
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
  Object.assign(form.phone[0]!, { text: '7325550121', label: 'Work' })
  const picked = { place_id: 'p', lat: 1, lng: 2 }
  Object.assign(form.address[0]!, { text: '1 Main St', picked })
  // The EIN typed above is missing here because the form is still a person's. The blank email row
  // gives null and an empty list, not an entry without text.
  expect(columnsOf(form)).toEqual({
    ...{ customer_type: 'person', full_name: 'Nora Whitfield', last_name: 'Whitfield', business_name: null },
    ...{ phone: '(732) 555-0121', phones: [{ label: 'Work', number: '(732) 555-0121' }] },
    ...{ address: '1 Main St', addresses: [{ label: 'Home', address: '1 Main St', ...picked }] },
    ...{ email: null, emails: [] },
  })
})

/** A form as it is followed while it is open. */
function editOf(opened: CustomerRecord) {
  // One set of ids serves the opened form and each later reading, so that an entry read again can
  // be matched with its row in the form.
  const ids = new EntryIds()
  const edit = new Changes(formOf(opened, ids), EDIT)
  return {
    form: edit.form,
    // Works in the order the real form needs: take in the present row, remember which texts the
    // rows now have, then ask for the columns.
    save(now: CustomerRecord) {
      edit.take(formOf(now, ids))
      for (const kind of KINDS) for (const row of edit.form[kind]) ids.remember(kind, row)
      return edit.columns()
    },
  }
}

describe('an edit writes only what was changed in the form', () => {
  const home = { label: 'Home', address: '1 Main St', notes: 'Gate 4', isDefault: true, place_id: 'p' }
  const mobile = { label: 'Mobile', number: '(732) 555-0121' }
  const work = { label: null, number: '732.555.0122' }
  const nora = customer({ full_name: 'Nora', address: '1 Main St', addresses: [home], phones: [mobile, work] })

  it('nothing when nothing was, however oddly it is stored', () => {
    const stored = customer({ full_name: 'Nora W', last_name: 'Whitfield', phone: '732 555 0121', email: 'n@x.com' })
    expect(editOf(stored).save(stored)).toEqual({})
    expect(editOf(company).save(company)).toEqual({})
  })

  // The payment terms and the discount are not set to null but left out, so they stay stored. The
  // last name is null before and after and is therefore no change.
  it('and leaves the details of a company that becomes a person', () => {
    const edit = editOf(company)
    Object.assign(edit.form, { type: 'person', first: 'Bay' })
    expect(edit.save(company)).toEqual({ customer_type: 'person', full_name: 'Bay', business_name: null })
  })

  it('beside what others changed of the same entries and added meanwhile', () => {
    const edit = editOf(nora)
    Object.assign(edit.form.address[0]!, { text: '1 Main St, Unit 2' })
    edit.form.phone[1]!.label = 'Work'
    edit.form.phone.push({ ...newEntry('phone'), text: '7325550199' })
    const dock = { label: 'Dock', address: 'Slip 14' }
    const other = { label: 'Other', number: '(732) 555-0188' }
    const phones = [mobile, { ...work, number: '732.555.0123' }, other]
    // The typed address drops its place_id but takes over the new notes. The second phone joins
    // the label typed here with the number changed elsewhere, and the number added here comes
    // after the one somebody else added.
    expect(edit.save({ ...nora, addresses: [{ ...home, notes: 'Gate 5' }, dock], phones })).toEqual({
      address: '1 Main St, Unit 2',
      addresses: [{ label: 'Home', address: '1 Main St, Unit 2', notes: 'Gate 5', isDefault: true }, dock],
      phone: mobile.number,
      phones: [mobile, { label: 'Work', number: '732.555.0123' }, other, { label: 'Mobile', number: '(732) 555-0199' }],
    })
  })

  it('beside the first entry that somebody else made meanwhile', () => {
    const walt = customer({ full_name: 'Walt' })
    const edit = editOf(walt)
    edit.form.phone[0]!.text = '7325550199'
    const own = { label: 'Mobile', number: '(732) 555-0199' }
    // The opened form had one blank phone row. What is typed there must become an entry of its own
    // behind the new first one and not overwrite it.
    expect(edit.save({ ...walt, phone: mobile.number, phones: [mobile] })).toMatchObject({ phones: [mobile, own] })
    // The answer got lost, and the number was no good idea.
    edit.form.phone = edit.form.phone.filter(({ text }) => text === mobile.number)
    // Here the first save did arrive. Since its row is gone from the form, the stored number must
    // go too and not pass for somebody else's.
    expect(edit.save({ ...walt, phone: mobile.number, phones: [mobile, own] })).toMatchObject({ phones: [mobile] })
  })

  it('and puts right what a lost save may have stored', () => {
    const edit = editOf(nora)
    edit.form.phone[0]!.text = '1'
    edit.form.phone.push({ ...newEntry('phone'), text: '2' })
    const stored = { ...nora, ...edit.save(nora) }
    edit.form.phone[0]!.text = mobile.number
    edit.form.phone[2]!.text = '3'
    const phones = [mobile, work, { label: 'Mobile', number: '3' }]
    // The first number is back to what it was when opened, yet "1" is stored by now. Comparing
    // with the opened row alone would leave it there, and "2" would stay beside "3".
    expect(edit.save(stored as CustomerRecord)).toMatchObject({ phone: mobile.number, phones })
    // The same form over a row that the first save never reached must lead to the same phones.
    expect(edit.save(nora)).toMatchObject({ phones })
  })

  it('and puts nobody in the place of a main contact whom somebody else chose', () => {
    const person = (id: string, is_main = false) => ({
      id,
      name: id,
      role: null,
      phone: null,
      email: null,
      is_main,
      no_texts: false,
    })
    const bay = { ...company, contacts: [person('a', true), person('b')] } as unknown as CustomerRecord
    const edit = editOf(bay)
    edit.form.contacts[0]!.role = 'Owner'
    const now = { ...bay, contacts: [person('b', true), person('a'), person('c')] } as unknown as CustomerRecord
    // Only the role of "a" was changed here, so it is all that is written over the present list:
    // "b" stays main and first, and "c" is kept.
    expect(edit.save(now).contacts).toEqual([person('b', true), { ...person('a'), role: 'Owner' }, person('c')])
  })
})

// A new customer is compared letter by letter, an edited one without regard to case. An address
// the opened customer already has is never reported.
it.each([
  ['a new customer', undefined, 'nora@x.com', true],
  ['a new customer whose address differs in case', undefined, 'Nora@x.com', false],
  ['an edited one', customer({ email: 'old@x.com' }), 'Nora@x.com', true],
  ['one who shares the address already', customer({ email: 'nora@x.com' }), 'nora@x.com', false],
])('%s', (_, opened, text, isTaken) => {
  const form = formOf()
  form.email[0]!.text = text
  expect(isEmailTaken(form, opened, [{ id: 'other', email: 'nora@x.com' }])).toBe(isTaken)
})
