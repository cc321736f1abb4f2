/*
 * Checks both directions of a customer's book: how a row's own column and its stored list merge
 * into entries, and which columns one change makes worth writing. Every case starts from the
 * shared `row`, sometimes with columns replaced or a smaller row in its place. An empty object as
 * the result of a change means there is nothing to write. The table at the end covers splitting a
 * one-line US address into its parts.
 */
import { describe, expect, it } from 'vitest'
import { type BookRow, changedBook, defaultAddress, type EntryChange, entriesOf } from './address-book.ts'
import { parseAddressLine } from './address-line.ts'

const home = { label: 'Home', address: '1 Main St', notes: 'Gate 5', place_id: 'p1', lat: 40.1, lng: -74.2 }
const work = { label: 'Work', address: '2 Elm St, Salem', street: '2 Elm St', city: 'Salem', isDefault: true }
/**
 * The own address column names Home while the default mark sits on Work, so being first and being
 * the default can be told apart. The own phone is the Mobile number in another notation, and the
 * mail exists in its own column only.
 */
const row: BookRow = {
  address: '1 Main St',
  addresses: [home, work],
  phone: '(555) 010-0101',
  phones: [
    { label: 'Mobile', number: '555-010-0101' },
    { label: 'Work', number: '(555) 010-0102' },
  ],
  email: 'ann@x.test',
  emails: [],
}
const texts = (kind: 'address' | 'phone' | 'email', more: BookRow = {}) =>
  entriesOf(kind, { ...row, ...more }).map(({ text, label }) => [label, text].join(' ').trim())

describe('reading', () => {
  // An own column missing from the list acts differently by kind: '9 New Rd' joins in front
  // without a label, while '555 010 0199' replaces the first number and keeps its label Mobile.
  it.each([
    ['address', {}, ['Home 1 Main St', 'Work 2 Elm St, Salem']],
    ['address', { address: '9 New Rd' }, ['9 New Rd', 'Home 1 Main St', 'Work 2 Elm St, Salem']],
    ['address', { address: '2 Elm St, Salem' }, ['Work 2 Elm St, Salem', 'Home 1 Main St']],
    ['phone', {}, ['Mobile 555-010-0101', 'Work (555) 010-0102']],
    ['phone', { phone: '555 010 0199' }, ['Mobile 555 010 0199', 'Work (555) 010-0102']],
    ['phone', { phone: null }, ['Mobile 555-010-0101', 'Work (555) 010-0102']],
    ['email', {}, ['ann@x.test']],
    ['email', { email: '', emails: [{ email: ' ' }, null, 'x'] }, []],
  ] as const)('%s entries with %o', (kind, more, expected) => expect(texts(kind, more)).toEqual(expected))

  it('takes the marked address for the default, else the first', () => {
    expect(defaultAddress(entriesOf('address', row))?.text).toBe('2 Elm St, Salem')
    expect(defaultAddress(entriesOf('address', { addresses: [home] }))?.text).toBe('1 Main St')
  })
})

describe('writing', () => {
  const written = (change: EntryChange) => changedBook('address', row, change)

  // The new entry is found through `to.text`, as `was` is empty, and so merges into the stored one
  // instead of being appended. The blank one is appended, but dropped again when the columns are
  // built.
  it.each([
    ['the same text and label', { was: ['1 Main St'], to: { text: ' 1 Main St ', label: 'Home' } }],
    ['a new entry that is there', { was: [], to: { text: '1 Main St' } }],
    ['the removal of one that is gone', { was: ['3 Oak St'], to: null }],
    ['a blank new entry', { was: [], to: { text: ' ' } }],
    ['marking the marked one', { was: ['2 Elm St, Salem'], to: { isDefault: true } }],
  ])('writes nothing for %s', (_, change) => expect(written(change)).toEqual({}))

  it('keeps what belongs to an address with its text', () => {
    expect(written({ was: ['1 Main St'], to: { label: 'Cabin' } })).toEqual({
      address: '1 Main St',
      addresses: [{ ...home, label: 'Cabin' }, work],
    })
    // A new text clears place_id, lat and lng to undefined, which `toEqual` treats as missing;
    // label and notes are kept.
    expect(written({ was: ['1 Main St'], to: { text: '1 Main Street' } })).toEqual({
      address: '1 Main Street',
      addresses: [{ label: 'Home', address: '1 Main Street', notes: 'Gate 5' }, work],
    })
    // Place data that comes along with the new text survives, because the change is spread after
    // the clearing.
    const picked = { text: '7 Bay Ave', place_id: 'p7', lat: 41, lng: -75 }
    expect(written({ was: ['1 Main St'], to: picked }).addresses).toEqual([
      { label: 'Home', address: '7 Bay Ave', notes: 'Gate 5', place_id: 'p7', lat: 41, lng: -75 },
      work,
    ])
  })

  it('finds an entry under the text of an earlier try, whose answer got lost', () => {
    // The first text is not in the row, so the search goes on to '1 Maim St' and finds index 0.
    const change = { was: ['1 Main St', '1 Maim St'], to: { text: '1 Main St' } }
    const now = { address: '1 Maim St', addresses: [{ ...home, address: '1 Maim St' }, work] }
    expect(changedBook('address', now, change)).toMatchObject({
      address: '1 Main St',
      addresses: [{ notes: 'Gate 5' }, work],
    })
  })

  it('moves the default mark and no entry', () => {
    expect(written({ was: ['1 Main St'], to: { isDefault: true } })).toEqual({
      address: '1 Main St',
      addresses: [
        { ...home, isDefault: true },
        { ...work, isDefault: false },
      ],
    })
  })

  it('makes one of two entries that get the same text', () => {
    // The earlier entry's filled values win and the later one supplies the rest: label and notes
    // come from Home; street, city and the default mark from Work.
    expect(written({ was: ['1 Main St'], to: { text: '2 Elm St, Salem' } }).addresses).toEqual([
      {
        label: 'Home',
        address: '2 Elm St, Salem',
        notes: 'Gate 5',
        street: '2 Elm St',
        city: 'Salem',
        isDefault: true,
      },
    ])
  })

  it('empties the own column with the list', () => {
    expect(changedBook('email', row, { was: ['ann@x.test'], to: null })).toEqual({ emails: [], email: null })
  })
})

it.each([
  ['12 Bay Ave,  Salem, or. 97301-1234, United States.', ['12 Bay Ave', 'Salem', 'OR', '97301-1234']],
  ['12 Bay Ave, Salem, OR, 97301', ['12 Bay Ave', 'Salem', 'OR', '97301']],
  ['12 Bay Ave, Salem, OR', ['12 Bay Ave', 'Salem', 'OR', '']],
  ['Bay Ave, Salem, OR 97301', null],
  ['12 Bay Ave, Salem 2, OR 97301', null],
  ['12 Bay Ave, Apt 4, Salem, OR 97301', null],
  ['12 Bay Ave, Salem, XX 97301', null],
  [null, null],
])('splits %o into %o', (line, parts) => {
  // Compares by position, so it relies on the order street, city, state, zip in the returned
  // object; null passes through as it is.
  const split = parseAddressLine(line)
  expect(split && Object.values(split)).toEqual(parts)
})
