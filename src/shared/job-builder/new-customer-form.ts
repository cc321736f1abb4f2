import type { CustomerRecord } from '../business/records/customer.ts'
import { CUSTOMERS } from '../business/store.ts'
import type { NewRow } from '../platform/database.ts'
import { hasPhone } from '../rules/customers/phones.ts'
import { firstName, lastName } from '../rules/jobs/job.ts'
import { formatPhoneUS } from '../rules/values/phone.ts'
import { mailFault } from '../rules/values/text.ts'

/** The few things to ask of a customer who is on the phone. */
export interface NewCustomerForm {
  type: 'person' | 'business'
  first: string
  last: string
  business: string
  address: string
  phone: string
  email: string
}

/** What was searched for in vain is the start of the new record. */
export function startCustomer(search: string): NewCustomerForm {
  const form: NewCustomerForm = { type: 'person', first: '', last: '', business: '', address: '', phone: '', email: '' }
  const text = search.trim()
  if (/\d{3}/.test(text)) return { ...form, phone: text }
  if (text.indexOf('@') > 0) return { ...form, email: text }
  return { ...form, first: firstName(text), last: lastName(text) }
}

export function customerProblems({ type, first, business, email }: NewCustomerForm): Record<string, string> {
  const wrong = { 'jb-nc-email': mailFault(email) }
  if (first.trim() || (type === 'business' && business.trim())) return wrong
  return {
    ...wrong,
    ...(type === 'person' ? { 'jb-nc-first': 'Add a first name.' } : { 'jb-nc-business': 'Add the name.' }),
  }
}

/** Who already has the phone number or the mail address: offered in place of a second record, which may still be saved. */
export function duplicateOf({ phone, email }: NewCustomerForm): { customer: CustomerRecord; by: string } | null {
  const mail = email.trim().toLowerCase()
  const customer = CUSTOMERS.find(
    (each) => hasPhone(each, phone) || (mail && each.email?.trim().toLowerCase() === mail),
  )
  return customer ? { customer, by: hasPhone(customer, phone) ? 'phone' : 'email' } : null
}

export function customerColumns(form: NewCustomerForm): NewRow<'customers'> {
  const name = [form.first, form.last]
    .map((part) => part.trim())
    .filter(Boolean)
    .join(' ')
  const company = form.type === 'business' ? form.business.trim() : ''
  return {
    full_name: company || name,
    last_name: form.last.trim() || null,
    customer_type: form.type,
    business_name: company || null,
    phone: formatPhoneUS(form.phone) || null,
    email: form.email.trim() || null,
    address: form.address.trim() || null,
  }
}
