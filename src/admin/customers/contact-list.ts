import type { Row } from '../../shared/platform/database.ts'
import { mainContact } from '../../shared/rules/contacts.ts'

/** The people of a company while somebody edits them. */

export type Contact = Pick<
  Row<'customer_contacts'>,
  'id' | 'name' | 'role' | 'phone' | 'email' | 'is_main' | 'no_texts'
> & {
  /** Added here; one that was left empty is forgotten. */
  isNew?: boolean
}

const TEXTS = ['name', 'role', 'phone', 'email'] as const

export function newContact(): Contact {
  const empty = { name: '', role: '', phone: '', email: '' }
  return { id: crypto.randomUUID(), ...empty, is_main: false, no_texts: false, isNew: true }
}

/** Of several main contacts the first one stays; without any, the first contact becomes it. */
export function keepOneMain(contacts: readonly Contact[]): void {
  setMain(contacts, mainContact(contacts)?.id)
}

export function setMain(contacts: readonly Contact[], id: string | undefined): void {
  for (const contact of contacts) contact.is_main = contact.id === id
}

/** Has something to keep, but no name to call it by. */
export function isUnnamed(contact: Contact): boolean {
  return !contact.name.trim() && (!contact.isNew || TEXTS.some((key) => contact[key]?.trim()))
}

/** As they are stored. */
export function clean(contacts: readonly Contact[]): Contact[] {
  const kept = contacts
    .filter(({ name }) => name.trim())
    .map(({ id, name, role, phone, email, is_main, no_texts }) => ({
      id,
      name: name.trim(),
      role: role?.trim() || null,
      phone: phone?.trim() || null,
      email: email?.trim() || null,
      is_main,
      no_texts,
    }))
  keepOneMain(kept)
  return kept
}

/**
 * The list to store: what was changed in the form, applied to what is stored by now. Null when that changes nothing.
 */
export function changedContacts(
  stored: readonly Contact[],
  opened: readonly Contact[],
  edited: readonly Contact[],
): Contact[] | null {
  const now = clean(stored)
  const before = clean(opened)
  const wanted = clean(edited)
  const kept = now.flatMap((contact) => {
    const old = find(before, contact)
    const own = find(wanted, contact)
    if (!own) return old ? [] : [contact]
    return [{ ...contact, ...difference(old, own) }]
  })
  // One that somebody else removed comes back only if it was changed here.
  const added = wanted.filter((contact) => {
    const old = find(before, contact)
    return !find(now, contact) && (!old || Object.keys(difference(old, contact)).length > 0)
  })
  const after = [...kept, ...added]
  const main = mainContact(wanted)?.id
  if (main !== mainContact(before)?.id && after.some(({ id }) => id === main)) setMain(after, main)
  else keepOneMain(after)
  return JSON.stringify(after) === JSON.stringify(now) ? null : after
}

const find = (contacts: readonly Contact[], { id }: Contact) => contacts.find((contact) => contact.id === id)

function difference(old: Contact | undefined, { is_main, ...contact }: Contact): Partial<Contact> {
  const changed = Object.entries(contact).filter(([key, value]) => value !== old?.[key as keyof Contact])
  return Object.fromEntries(changed)
}
