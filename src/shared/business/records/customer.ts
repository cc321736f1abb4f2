import type { Row } from '../../platform/database.ts'
import { byCreation } from '../../rules/values/text.ts'

export type CustomerRow = Row<'customers'> & {
  vehicles: Row<'vehicles'>[]
  customer_contacts: Row<'customer_contacts'>[]
}

/** A customer with everything that belongs to them alone. */
export type CustomerRecord = Row<'customers'> & {
  vehicles: Row<'vehicles'>[]
  /** Of a company: the people there, the main one first. */
  contacts: Row<'customer_contacts'>[]
}

export const CUSTOMER_COLUMNS = '*,vehicles(*),customer_contacts(*)'

export function customerFromRow({ customer_contacts, ...row }: CustomerRow): CustomerRecord {
  const contacts = [...customer_contacts].sort((a, b) => Number(b.is_main) - Number(a.is_main) || a.sort - b.sort)
  // The database hands them over in another order after each change.
  const vehicles = [...row.vehicles].sort(byCreation)
  return { ...row, vehicles, contacts }
}
