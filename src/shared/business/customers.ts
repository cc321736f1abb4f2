import type { NewRow, Row, RowChange } from '../platform/database.ts'
import { changedRows, overOthers, readIn, rowsOf, writeChanges } from '../platform/rows.ts'
import { phoneLines } from '../rules/customers/phones.ts'
import { foldedFields, phonePart, recordFinder } from '../rules/lists/list-shared.ts'
import { type LogLine, logLine, telling } from './activity-log.ts'
import { db } from './backend.ts'
import { tick } from './collections.ts'
import { refillFromCustomers } from './jobs.ts'
import { insertOnce } from './new-rows.ts'
import { canDo } from './person.ts'
import { currentPrefs } from './preferences.ts'
import { CUSTOMER_COLUMNS, type CustomerRecord, type CustomerRow, customerFromRow } from './records/customer.ts'
import { ShownAhead } from './shown-ahead.ts'
import { CUSTOMERS, changed, findCustomer, JOBS, oncePerChange, records } from './store.ts'
import { isStored } from './stored.ts'
import { Writes } from './writes.ts'

/**
 * Reading and writing customers with their vehicles and contacts. All of it is written through one queue a customer, and
 * what a change leaves out stays as the database has it.
 */

type Named = Partial<Pick<CustomerRecord, 'full_name' | 'business_name'>>

export const customerName = (customer?: Named) => customer?.full_name || customer?.business_name || 'Customer'

export const mayEditCustomer = (id: string) =>
  canDo('customers', 'update') || (canDo('jobs', 'update') && JOBS.some(({ customerId }) => customerId === id))

const MOST_FOUND = 6
const byName = new Intl.Collator()

/** All customers by name, with what they are searched by. */
const searched = oncePerChange(() => {
  const customers = [...CUSTOMERS].sort((a, b) => byName.compare(customerName(a), customerName(b)))
  return {
    customers,
    finder: recordFinder(
      customers,
      (customer) => foldedFields(customerName(customer), customer.business_name, customer.email),
      phoneLines,
    ),
  }
})

/** Customers by a part of a name, an e-mail address or a phone number, in the order of their names; all for no text. */
export function findCustomers(search: string, most = MOST_FOUND, fewestDigits?: number): CustomerRecord[] {
  const { customers, finder } = searched()
  const isFound = finder(search, phonePart(search, fewestDigits))
  return customers.filter((_, at) => isFound(at)).slice(0, most)
}

/** Reads customers anew. Those that are gone leave the page. */
export async function readCustomers(ids: readonly string[]): Promise<CustomerRecord[]> {
  const asked = tick()
  const rows = await readIn(ids, (group) => db.from('customers').select(CUSTOMER_COLUMNS).in('id', group))
  // The embedded rows make the client's own types too deep to follow.
  const read = (rows as unknown as CustomerRow[]).map(customerFromRow)
  const customers = records.customers.takeOf(ids, read, asked)
  refillFromCustomers(customers)
  changed()
  return customers
}

export async function readCustomer(id: string): Promise<CustomerRecord> {
  const [customer] = await readCustomers([id])
  if (!customer) throw new Error('This customer does not exist any more, or you may not see them.')
  return customer
}

/** Reads those of these customers that the page does not have. */
export async function readMissingCustomers(ids: readonly string[]): Promise<void> {
  const missing = ids.filter((id) => !findCustomer(id))
  if (missing.length) await readCustomers(missing)
}

const writes = new Writes(records.customers, readCustomer)

/** A new customer, whose id was made where the form was opened. What they are sent is as the business wants it at first. */
export async function addCustomer(row: NewRow<'customers'> & { id: string }): Promise<CustomerRecord> {
  const { default_reminders: receive_reminders, default_offers: receive_offers } = currentPrefs.customer
  const name = customerName(row)
  const line = logLine('customer', 'created', { id: row.id, ref: name }, `Customer ${name} created`)
  const insert = db.from('customers').insert({ receive_reminders, receive_offers, ...row })
  const isNew = await insertOnce(telling(insert, line))
  // Something may have been corrected in the form since the answer got lost.
  if (!isNew) await changedRows(db.from('customers').update(row).eq('id', row.id).select('id'))
  return readCustomer(row.id)
}

type Columns = RowChange<'customers'>

/**
 * Changes a customer and answers whether there was anything to change. What depends on the stored row, such as an entry
 * of a list, is worked out when its turn comes, from the row as it is then. Plain columns are shown at once and go back
 * when they are refused. `line` is what the log says of it.
 */
export async function changeCustomer(
  id: string,
  change: Columns | ((customer: CustomerRecord) => Columns),
  line?: LogLine,
): Promise<boolean> {
  let sent: Columns | undefined
  const update = async (wanted: Columns, over?: Pick<CustomerRecord, 'version'>) => {
    sent = wanted
    if (!Object.keys(wanted).length) return false
    const write = telling(db.from('customers').update({ ...wanted, ...over }), line)
    await changedRows(write.eq('id', id).select('id'))
    return true
  }
  const find = () => sent && isStored('customers', id, sent)
  if (typeof change === 'function')
    return writeOver(id, (stored) => update(change(stored), { version: stored.version }), find)
  const write = (nowStored?: () => void) =>
    writes.run(
      id,
      async () => {
        const isChanged = await update(change)
        nowStored?.()
        return isChanged
      },
      find,
    )
  const customer = findCustomer(id)
  return customer ? ahead.whileWriting(customer, change as Partial<CustomerRecord>, write) : write()
}

/** For what builds on the row as the database has it. */
const writeOver = (
  id: string,
  write: (stored: CustomerRecord) => Promise<boolean>,
  find: () => Promise<true | undefined> | undefined,
): Promise<boolean> => writes.run(id, () => overOthers(async () => write(await storedCustomer(id))), find)

const ahead = new ShownAhead<CustomerRecord>((customer, fields) => {
  Object.assign(customer, fields)
  refillFromCustomers([customer])
  changed()
})

type Contact = Partial<Row<'customer_contacts'>>

/** The people of a company, the whole list of them; nothing changes nothing. Answers whether there was a change. */
export function saveContacts(
  id: string,
  change: (customer: CustomerRecord) => readonly Contact[] | undefined,
  line?: LogLine,
): Promise<boolean> {
  let sent: readonly Contact[] | undefined
  const write = async (customer: CustomerRecord) => {
    sent = change(customer)
    if (!sent || isEqualList(sent, customer.contacts)) return false
    const list = { p_customer: id, p_contacts: sent as Contact[], p_version: customer.version }
    await telling(db.rpc('customer_contacts_save', list), line).throwOnError()
    return true
  }
  const find = async () => (sent && isEqualList(sent, (await storedCustomer(id)).contacts)) || undefined
  return writeOver(id, write, find)
}

/** The main one stands first once it is stored. */
const isEqualList = (wanted: readonly Contact[], stored: readonly Contact[]) =>
  wanted.length === stored.length &&
  wanted.every((contact) => {
    const before = stored.find(({ id }) => id === contact.id)
    return Object.entries(contact).every(([name, value]) => before?.[name as keyof Contact] === value)
  })

/** A new vehicle, whose id was made where the form was opened. `line` is what the log says of it. */
export function addVehicle(
  customerId: string,
  id: string,
  row: RowChange<'vehicles'>,
  line?: LogLine,
): Promise<unknown> {
  const insert = db.from('vehicles').insert({ ...row, id, customer_id: customerId })
  const write = async () => {
    const isNew = await insertOnce(telling(insert, line))
    // Something may have been corrected in the form since the answer got lost.
    if (!isNew) await storeVehicle(customerId, id, row)
    else if (row.is_default) await clearOtherDefaults(customerId, id)
    return true
  }
  return writes.run(customerId, write, () => finishVehicle(customerId, id, row))
}

type VehicleColumns = RowChange<'vehicles'>

/** What depends on the stored row is worked out when its turn comes. */
export function changeVehicle(
  customerId: string,
  id: string,
  change: VehicleColumns | ((vehicle: Row<'vehicles'>) => VehicleColumns),
  line?: LogLine,
): Promise<unknown> {
  let sent: VehicleColumns | undefined
  const overStored = async (work: (vehicle: Row<'vehicles'>) => VehicleColumns) => {
    const stored = (await storedCustomer(customerId)).vehicles.find((vehicle) => vehicle.id === id)
    if (!stored) throw new Error('This vehicle does not exist any more.')
    return work(stored)
  }
  const write = async () => {
    sent = typeof change === 'function' ? await overStored(change) : change
    await storeVehicle(customerId, id, sent, line)
    return true
  }
  return writes.run(customerId, write, () => sent && finishVehicle(customerId, id, sent))
}

async function storeVehicle(customerId: string, id: string, columns: VehicleColumns, line?: LogLine): Promise<void> {
  await writeChanges(columns, (changed) => telling(db.from('vehicles').update(changed), line).eq('id', id).select('id'))
  if (columns.is_default) await clearOtherDefaults(customerId, id)
}

/** For when no answer came: what is stored may still lack its second half. */
async function finishVehicle(customerId: string, id: string, columns: VehicleColumns): Promise<true | undefined> {
  const isThere = await isStored('vehicles', id, columns)
  if (isThere && columns.is_default) await clearOtherDefaults(customerId, id)
  return isThere
}

/** After the new default has its mark, so that a failure in between leaves no customer without one. */
async function clearOtherDefaults(customerId: string, id: string): Promise<void> {
  const others = db.from('vehicles').update({ is_default: false }).eq('customer_id', customerId).neq('id', id)
  await others.is('is_default', true).throwOnError()
}

export async function deleteVehicle(customerId: string, id: string): Promise<void> {
  const isGone = async () =>
    (await storedCustomer(customerId)).vehicles.every((vehicle) => vehicle.id !== id) || undefined
  const write = async () => {
    const deleted = rowsOf(await db.from('vehicles').delete().eq('id', id).select('id'))
    // A repeated request finds it gone already.
    if (!deleted.length && !(await isGone())) throw new Error('You may not delete this vehicle.')
    return true
  }
  await writes.run(customerId, write, isGone)
}

/** The row as the database has it, for a change that builds on it. */
async function storedCustomer(id: string): Promise<CustomerRecord> {
  const rows = rowsOf(await db.from('customers').select(CUSTOMER_COLUMNS).eq('id', id)) as unknown as CustomerRow[]
  if (!rows[0]) throw new Error('This customer does not exist any more, or you may not see them.')
  return customerFromRow(rows[0])
}
