import type { JobRecord } from '../../../shared/business/records/job.ts'
import type { Row, RowChange } from '../../../shared/platform/database.ts'

/** The fields of the sheet "Edit Customer", and what a change of them means for each table. */

export interface CustomerForm {
  /** Of a company all of the name. */
  first: string
  last: string
  phone: string
  email: string
  address: string
  year: string
  make: string
  model: string
  color: string
  notes: string
}

type EditedJob = Pick<JobRecord, 'customer' | 'customerType' | 'address' | 'notes' | 'locationType'>

export function customerFormOf(
  { customer, customerType, address, notes }: EditedJob,
  vehicle?: Partial<Row<'vehicles'>>,
): CustomerForm {
  const [first = '', ...others] = customer.name.trim().split(/\s+/)
  const isCompany = customerType === 'business'
  return {
    first: isCompany ? customer.name.trim() : first,
    last: isCompany ? '' : others.join(' '),
    phone: customer.phone.trim(),
    email: customer.email.trim(),
    address: address.trim(),
    year: vehicle?.year?.trim() ?? '',
    make: vehicle?.make?.trim() ?? '',
    model: vehicle?.model?.trim() ?? '',
    color: vehicle?.color?.trim() ?? '',
    notes: notes.trim(),
  }
}

export const nameOf = ({ first, last }: CustomerForm) => [first, last].filter(Boolean).join(' ')

/** Companies may be reached through their contacts alone, and a job at a shop has no address of its own. */
export function missingFields(form: CustomerForm, { customerType, locationType }: EditedJob): Record<string, string> {
  const isCompany = customerType === 'business'
  const required = {
    'ec-first': nameOf(form),
    ...(!isCompany && { 'ec-phone': form.phone, 'ec-email': form.email }),
    ...(locationType !== 'shop' && { 'ec-address': form.address }),
  }
  const message = 'Please complete all required fields.'
  return Object.fromEntries(Object.entries(required).map(([id, text]) => [id, text ? '' : message]))
}

const differ = (a: CustomerForm, b: CustomerForm, keys: readonly (keyof CustomerForm)[]) =>
  keys.filter((key) => a[key] !== b[key])

export function customerColumns(
  opened: CustomerForm,
  form: CustomerForm,
  isCompany: boolean,
): RowChange<'customers'> | null {
  const changed = differ(opened, form, ['first', 'last', 'phone', 'email'])
  if (!changed.length) return null
  const isRenamed = nameOf(opened) !== nameOf(form)
  return {
    ...(isRenamed && { full_name: nameOf(form), ...(!isCompany && { last_name: form.last || null }) }),
    ...(changed.includes('phone') && { phone: form.phone || null }),
    ...(changed.includes('email') && { email: form.email || null }),
  }
}

export function vehicleColumns(opened: CustomerForm, form: CustomerForm): RowChange<'vehicles'> | null {
  const changed = differ(opened, form, ['year', 'make', 'model', 'color'])
  if (!changed.length) return null
  const columns: RowChange<'vehicles'> = Object.fromEntries(changed.map((key) => [key, form[key] || null]))
  const isOther = changed.some((key) => key !== 'color')
  // A name typed as one text, and the trim, belong to the vehicle as it was.
  return isOther ? { ...columns, display_name: null, trim: null } : columns
}

export function jobColumns(
  opened: CustomerForm,
  form: CustomerForm,
  customerAddress: string | null | undefined,
): RowChange<'jobs'> | null {
  const changed = differ(opened, form, ['address', 'notes'])
  if (!changed.length) return null
  return {
    // Without one the job follows its customer's address.
    ...(changed.includes('address') && {
      service_address: form.address === customerAddress?.trim() ? null : form.address,
    }),
    ...(changed.includes('notes') && { notes: form.notes || null }),
  }
}
