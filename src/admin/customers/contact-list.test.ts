import { describe, expect, it } from 'vitest'
import { type Contact, changedContacts, clean, isUnnamed, newContact } from './contact-list.ts'

const person = (id: string, more: Partial<Contact> = {}): Contact => ({
  ...{ id, name: id, role: null, phone: null, email: null, is_main: false, no_texts: false },
  ...more,
})
const main = (id: string, more: Partial<Contact> = {}) => person(id, { is_main: true, ...more })

it('stores trimmed texts, forgets untouched cards and hands a dropped main role on', () => {
  const edited = [
    main('a', { name: ' ' }),
    person('b', { name: ' Joy  Tran ', role: ' ', phone: ' 555 ' }),
    newContact(),
  ]
  expect(clean(edited)).toEqual([main('b', { name: 'Joy  Tran', phone: '555' })])
  expect(clean([person('a'), main('b'), main('c')]).map(({ is_main }) => is_main)).toEqual([false, true, false])
})

it.each<[string, Contact, boolean]>([
  ['an untouched new card', newContact(), false],
  ['a new one with a phone only', { ...newContact(), phone: '555' }, true],
  ['a known one whose name was cleared', person('a', { name: '  ' }), true],
  ['a named one', person('a'), false],
])('%s', (_, contact, isMissing) => expect(isUnnamed(contact)).toBe(isMissing))

describe('what is stored after an edit', () => {
  const opened = [main('a'), person('b'), person('c')]

  it('is nothing when nobody changed anything here, whatever happened elsewhere', () => {
    expect(changedContacts(opened, opened, [...opened, newContact()])).toBeNull()
    expect(changedContacts([main('b', { phone: '1' }), person('new')], opened, opened)).toBeNull()
  })

  it('keeps what somebody else added, changed or removed meanwhile', () => {
    const stored = [main('a', { phone: '1' }), person('b'), person('new')]
    const edited = [main('a', { email: 'a@x.com' }), person('c'), person('d')]
    expect(changedContacts(stored, opened, edited)).toEqual([
      main('a', { phone: '1', email: 'a@x.com' }),
      person('new'),
      person('d'),
    ])
  })

  it('has the main contact that was chosen here', () => {
    const stored = [person('a'), person('b'), main('c')]
    expect(changedContacts(stored, opened, [person('a'), main('b'), person('c')])).toEqual([
      person('a'),
      main('b'),
      person('c'),
    ])
    expect(changedContacts(stored, opened, [main('a', { role: 'Owner' }), person('b'), person('c')])).toEqual([
      person('a', { role: 'Owner' }),
      person('b'),
      main('c'),
    ])
  })
})
