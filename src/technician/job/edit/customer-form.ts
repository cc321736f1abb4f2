import type { CustomerRecord } from '../../../shared/business/records/customer.ts'
import type { JobRecord } from '../../../shared/business/records/job.ts'
import type { Row, RowChange } from '../../../shared/platform/database.ts'
import { changedBook } from '../../../shared/rules/customers/address-book.ts'
import { nameParts } from '../../../shared/rules/customers/name-parts.ts'
import { phonesOf } from '../../../shared/rules/customers/phones.ts'
import { phoneKey } from '../../../shared/rules/values/phone.ts'

/** The sheet "Edit Customer" shows parts of three records. What it shows of each, and what that means for its table. */

const textOf = (text: string | null | undefined) => text?.trim() ?? ''
const isCompany = (customer?: Partial<CustomerRecord>) => customer?.customer_type === 'business'

/** The number that a job shows, where it is the customer's, but not the main one. */
export const furtherPhone = (customer: Partial<CustomerRecord> | undefined, jobPhone: string) =>
  customer && phonesOf(customer).indexOf(phoneKey(jobPhone) ?? '') > 0 ? jobPhone : ''

/** Of a company `first` is all of the name. */
export function personOf(customer?: Partial<CustomerRecord>, jobPhone = '') {
  const name = isCompany(customer) ? { first: textOf(customer?.full_name), last: '' } : nameParts(customer ?? {})
  const phone = furtherPhone(customer, jobPhone) || textOf(customer?.phone)
  return { ...name, phone, email: textOf(customer?.email) }
}

type PersonForm = ReturnType<typeof personOf>

export const nameOf = ({ first, last }: PersonForm) => [first.trim(), last.trim()].filter(Boolean).join(' ')

export const personColumns = (form: PersonForm, customer?: Partial<CustomerRecord>) => ({
  full_name: nameOf(form),
  ...(!isCompany(customer) && { last_name: form.last.trim() || null }),
  phone: form.phone.trim() || null,
  email: form.email.trim() || null,
})

/** A further number is corrected where it stands, and the main one stays. `was` has what it was called so far. */
export function withFurtherPhone(
  { phone, ...others }: RowChange<'customers'>,
  stored: CustomerRecord,
  was: readonly string[],
): RowChange<'customers'> {
  if (phone === undefined) return others
  const book = changedBook('phone', stored, { was, to: phone ? { text: phone } : null })
  return { ...others, ...(book as RowChange<'customers'>) }
}

export const vehicleOf = (vehicle?: Partial<Row<'vehicles'>>) => ({
  year: textOf(vehicle?.year),
  make: textOf(vehicle?.make),
  model: textOf(vehicle?.model),
  color: textOf(vehicle?.color),
})

/** The trim belongs to the vehicle as it was found. One with a typed name goes on having one. */
export function vehicleColumns(form: ReturnType<typeof vehicleOf>, found?: Partial<Row<'vehicles'>>) {
  const before = vehicleOf(found)
  const isSame = (['year', 'make', 'model'] as const).every((key) => form[key].trim() === before[key])
  const [year, make, model] = [form.year, form.make, form.model].map((text) => text.trim())
  const typed = [year, make, model].filter(Boolean).join(' ')
  return {
    year: year || null,
    make: make || null,
    model: model || null,
    color: form.color.trim() || null,
    display_name: (found?.display_name && (isSame ? found.display_name : typed)) || null,
    trim: (isSame && found?.trim) || null,
  }
}

export const visitOf = ({ address, notes }: Pick<JobRecord, 'address' | 'notes'>) => ({
  address: textOf(address),
  notes: textOf(notes),
})

/** Without an address of its own the job follows its customer's. `found` is the one that it had. */
export function visitColumns(
  { address, notes }: ReturnType<typeof visitOf>,
  customer?: Pick<CustomerRecord, 'address'>,
  found?: string | null,
) {
  const own = address.trim()
  const follows = own === textOf(customer?.address) && own !== textOf(found)
  return { service_address: (!follows && own) || null, notes: notes.trim() || null }
}

/**
 * Companies may be reached through their contacts alone, and a job at a shop has no address of its own. Without a customer
 * nobody is asked for one.
 */
export function missingFields(
  person: PersonForm | undefined,
  { address }: { address: string },
  { customerType, locationType }: Pick<JobRecord, 'customerType' | 'locationType'>,
): Record<string, string> {
  const required = {
    ...(person && { 'ec-first': nameOf(person) }),
    ...(person && customerType !== 'business' && { 'ec-phone': person.phone, 'ec-email': person.email }),
    ...(locationType !== 'shop' && { 'ec-address': address }),
  }
  const message = 'Please complete all required fields.'
  return Object.fromEntries(Object.entries(required).map(([id, text]) => [id, text.trim() ? '' : message]))
}
