import type { Row } from '../../shared/platform/database.ts'
import { mainContact } from '../../shared/rules/customers/contacts.ts'
import { newId } from '../../shared/rules/values/new-id.ts'

/** The people of a company while somebody edits them. */

export type Contact = Pick<Row<'customer_contacts'>, 'id' | 'name' | 'no_texts'> & {
  role: string
  phone: string
  email: string
  /** Added here; one that was left empty is forgotten. */
  isNew?: boolean
}

export interface ContactsForm {
  contacts: Contact[]
  /** The id of one of them; the first one stands in for somebody who is gone. */
  mainId: string
}

const TEXTS = ['name', 'role', 'phone', 'email'] as const

export const newContact = (): Contact => ({
  ...{ id: newId(), name: '', role: '', phone: '', email: '', no_texts: false },
  isNew: true,
})

export const contactsForm = (stored: readonly Row<'customer_contacts'>[] = []): ContactsForm => ({
  contacts: stored.map(({ id, name, role, phone, email, no_texts }) => ({
    ...{ id, name, no_texts },
    ...{ role: role ?? '', phone: phone ?? '', email: email ?? '' },
  })),
  mainId: mainContact(stored)?.id ?? '',
})

export const mainOf = <C extends { id: string }>(contacts: readonly C[], mainId: string): C | undefined =>
  contacts.find(({ id }) => id === mainId) ?? contacts[0]

/** Has something to keep, but no name to call it by. */
export function isUnnamed(contact: Contact): boolean {
  return !contact.name.trim() && (!contact.isNew || TEXTS.some((key) => contact[key].trim()))
}

/** As they are stored. */
export function cleanContacts({ contacts, mainId }: ContactsForm) {
  const named = contacts.filter(({ name }) => name.trim())
  const main = mainOf(named, mainId)
  return named.map(({ id, name, role, phone, email, no_texts }) => ({
    id,
    name: name.trim(),
    role: role.trim() || null,
    phone: phone.trim() || null,
    email: email.trim() || null,
    is_main: id === main?.id,
    no_texts,
  }))
}
