/*
 * Pins down how edited contacts are made ready for storage, and when a contact counts as lacking a
 * name.
 */
import { expect, it } from 'vitest'
import { type Contact, cleanContacts, isUnnamed, newContact } from './contact-list.ts'

const person = (id: string, more: Partial<Contact> = {}): Contact => ({
  ...{ id, name: id, role: '', phone: '', email: '', no_texts: false },
  ...more,
})
const stored = { role: null, phone: null, email: null, no_texts: false }

it('stores trimmed texts, forgets untouched cards and hands a dropped main role on', () => {
  const contacts = [
    person('a', { name: ' ' }),
    person('b', { name: ' Joy  Tran ', role: ' ', phone: ' 555 ' }),
    newContact(),
  ]
  // 'a' has a blank name and drops out, so its main role falls to the first contact left, 'b'.
  // Only the ends of a text are trimmed, which is why the double space inside the name stays.
  expect(cleanContacts({ contacts, mainId: 'a' })).toEqual([
    { ...stored, id: 'b', name: 'Joy  Tran', phone: '555', is_main: true },
  ])
})

it.each<[string, Contact, boolean]>([
  ['an untouched new card', newContact(), false],
  ['a new one with a phone only', { ...newContact(), phone: '555' }, true],
  ['a known one whose name was cleared', person('a', { name: '  ' }), true],
  ['a named one', person('a'), false],
])('%s', (_, contact, isMissing) => expect(isUnnamed(contact)).toBe(isMissing))
