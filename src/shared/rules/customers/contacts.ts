import { phoneKey } from '../values/phone.ts'

/**
 * Who a job is done with and who receives its messages. A person is written to directly, unless somebody else of their
 * household booked the job; a company with contacts is reached through them and never through its own phone and e-mail.
 */

type Text = string | null | undefined
type List<T> = readonly (T | null | undefined)[] | null | undefined

export interface Contact {
  id?: Text
  customer_id?: Text
  name?: Text
  phone?: Text
  email?: Text
  is_main?: boolean | null
  no_texts?: boolean | null
}

/** A jobs row or a job record of a page; where both forms are present the row's counts. */
export interface ContactJob {
  contact_id?: Text
  contactId?: Text
  notify_contact_ids?: readonly string[] | null
  notifyContactIds?: readonly string[] | null
}

export interface ContactCustomer {
  customer_type?: Text
  full_name?: Text
  name?: Text
  email?: Text
  phone?: Text
}

export interface MessageRecipients {
  name: string
  emails: string[]
  phones: string[]
  /** Null where the customer is reached directly. */
  contactId: string | null
}

export const TERMS = {
  due_on_receipt: 'Due on receipt',
  net_15: 'Net 15',
  net_30: 'Net 30',
} as const

const DAYS: Readonly<Record<string, number>> = { due_on_receipt: 0, net_15: 15, net_30: 30 }

/** How long an invoice leaves its customer: a company the days of its terms, everybody else a week. */
export function daysToPay(customer?: { customer_type?: Text; payment_terms?: Text } | null): number {
  const terms = customer?.customer_type === 'business' ? customer.payment_terms : null
  return DAYS[terms ?? ''] ?? 7
}

export function termsLabel(code: unknown): string {
  return typeof code === 'string' && Object.hasOwn(TERMS, code) ? TERMS[code as keyof typeof TERMS] : ''
}

export function contactsOf<C extends Contact>(contacts: List<C>, customerId: Text): C[] {
  return present(contacts).filter((contact) => contact.customer_id === customerId)
}

export function mainContact<C extends Contact>(contacts: List<C>): C | null {
  const all = present(contacts)
  return all.find((contact) => contact.is_main) ?? all[0] ?? null
}

/** Whom the customer's jobs reach unless they name somebody; null for the customer itself. */
export const usualContact = <C extends Contact>(customer: ContactCustomer | null | undefined, contacts: List<C>) =>
  customer?.customer_type === 'business' ? mainContact(contacts) : null

/** A job whose contact was removed since reaches whom the customer's other jobs reach. */
export function jobContact<C extends Contact>(
  job: ContactJob | null | undefined,
  customer: ContactCustomer | null | undefined,
  contacts: List<C>,
): C | null {
  const wanted = job?.contact_id || job?.contactId
  const named = wanted ? present(contacts).find((contact) => contact.id === wanted) : undefined
  return named ?? usualContact(customer, contacts)
}

export function recipients<C extends Contact>(
  job: ContactJob | null | undefined,
  customer: ContactCustomer | null | undefined,
  contacts: List<C>,
): MessageRecipients {
  const contact = jobContact(job, customer, contacts)
  if (!contact) {
    return {
      name: trimmed(customer?.full_name || customer?.name),
      emails: distinct([customer?.email]),
      phones: distinct([customer?.phone]),
      contactId: null,
    }
  }
  const alsoIds = job?.notify_contact_ids ?? job?.notifyContactIds ?? []
  const also = alsoIds.map((id) => present(contacts).find((entry) => entry.id === id))
  const people: Contact[] = [contact, ...present(also)]
  return {
    name: trimmed(contact.name),
    emails: distinct(people.map((person) => person.email)),
    phones: distinct(
      people.filter((person) => !person.no_texts).map((person) => person.phone),
      phoneKey,
    ),
    contactId: contact.id ?? null,
  }
}

function present<T>(list: List<T>): T[] {
  return (list ?? []).filter((entry): entry is T => entry != null)
}

function trimmed(text: Text): string {
  return String(text ?? '').trim()
}

/** `keyOf` tells what is the same in other words. */
function distinct(texts: readonly Text[], keyOf: (text: string) => string | null = () => null): string[] {
  const found = new Map<string, string>()
  for (const text of texts.map(trimmed)) {
    const key = keyOf(text) ?? text
    if (text && !found.has(key)) found.set(key, text)
  }
  return [...found.values()]
}
