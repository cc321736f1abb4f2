/**
 * Who a job is done with and who receives its messages. A person is written to directly; a company with contacts is
 * reached through them and never through its own phone and e-mail.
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
  /** Null for a person and for a company without contacts. */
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

/** A job whose contact was removed since falls back to the main contact. */
export function jobContact<C extends Contact>(
  job: ContactJob | null | undefined,
  customer: ContactCustomer | null | undefined,
  contacts: List<C>,
): C | null {
  if (customer?.customer_type !== 'business') return null
  const wanted = job?.contact_id || job?.contactId
  const named = wanted ? present(contacts).find((contact) => contact.id === wanted) : undefined
  return named ?? mainContact(contacts)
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
    phones: distinct(people.filter((person) => !person.no_texts).map((person) => person.phone)),
    contactId: contact.id ?? null,
  }
}

function present<T>(list: List<T>): T[] {
  return (list ?? []).filter((entry): entry is T => entry != null)
}

function trimmed(text: Text): string {
  return String(text ?? '').trim()
}

function distinct(texts: readonly Text[]): string[] {
  return [...new Set(texts.map(trimmed))].filter(Boolean)
}
