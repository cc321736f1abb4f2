import type { CustomerRecord } from '../../shared/business/records/customer.ts'
import type { Row } from '../../shared/platform/database.ts'
import { packageLabel } from '../../shared/rules/catalog/catalog.ts'
import { addressOf } from '../../shared/rules/customers/address-book.ts'
import { jobContact } from '../../shared/rules/customers/contacts.ts'
import { type EstimateLine, includedTotal, items, QUANTITY, quantity } from '../../shared/rules/invoices/estimates.ts'
import { type CatalogPick, newItem } from '../../shared/rules/jobs/job-items.ts'
import { addDays, type Day } from '../../shared/rules/time/days.ts'
import { num, toCents } from '../../shared/rules/values/cents.ts'
import type { Changes } from '../../shared/rules/values/changes-since.ts'
import { priceProblem, wholeProblem } from '../../shared/rules/values/limits.ts'
import { newId } from '../../shared/rules/values/new-id.ts'
import { listOf } from '../../shared/rules/values/stored.ts'
import { cut, joined, mailFault } from '../../shared/rules/values/text.ts'
import { typeToday } from '../../shared/rules/vehicles/priced-type.ts'
import { vehicleNamer } from '../../shared/rules/vehicles/told-apart.ts'
import type { Typed } from '../../shared/ui/fields/amount-fields.ts'

/** What an estimate is written from, and the row that it becomes. */

export interface EstimateForm {
  /** A new estimate gets its id here, so that a save that is tried again finds what the first try may have stored. */
  id: string
  customerId: string | null
  name: string
  phone: string
  email: string
  /** As the customer reads it: a chosen vehicle's label, or typed text. */
  vehicle: string
  vehicleId: string | null
  /** The size that decides what services cost. */
  vehicleType: string
  /** Of a company: whom the estimate goes to, and what its agreement takes off in percent. */
  contactId: string | null
  discountPercent: number
  /** Null as long as the services decide where the job is done. */
  place: 'field' | 'shop' | null
  shopId: string
  address: string
  /** The customer's own: the job goes on following it. */
  ownAddress: string
  title: string
  lines: FormLine[]
  validUntil: string
  notes: string
}

/** The quantity is what stands in its field. */
export type FormLine = Omit<EstimateLine, 'price' | 'qty'> & { cents: Typed; qty: string }

export interface EstimateCatalog {
  services: readonly Row<'business_services'>[]
  addons: readonly Row<'business_addons'>[]
}

const MOST_LINES = 40

/** Empty for estimates that don't expire. */
export const usualUntil = (today: Day, { valid_days }: { valid_days: number }) =>
  valid_days > 0 ? addDays(today, valid_days) : ''

export function emptyForm(today: Day, prefs: { valid_days: number; comment: string }): EstimateForm {
  return {
    id: newId(),
    customerId: null,
    name: '',
    phone: '',
    email: '',
    vehicle: '',
    vehicleId: null,
    vehicleType: '',
    contactId: null,
    discountPercent: 0,
    place: null,
    shopId: '',
    address: '',
    ownAddress: '',
    title: '',
    lines: [],
    validUntil: usualUntil(today, prefs),
    notes: prefs.comment,
  }
}

export function formOf(row: Row<'proposals'>, customer?: CustomerRecord): EstimateForm {
  const vehicle = customer?.vehicles.find(({ id }) => id === row.vehicle_id)
  const ownAddress = customer ? addressOf(customer) : ''
  const lines = items(row).map(({ price, qty, ...line }) => ({ ...line, qty: String(qty), cents: toCents(price) }))
  for (const line of lines) if (line.id === 'legacy') line.id = newLineId(row.id)
  return {
    id: row.id,
    customerId: row.customer_id,
    name: row.customer_name,
    phone: row.customer_phone ?? '',
    email: row.customer_email ?? '',
    vehicle: row.vehicle ?? '',
    vehicleId: row.vehicle_id,
    // Older estimates don't say it.
    vehicleType: typeToday(row.vehicle_type ?? vehicle?.vehicle_type),
    contactId: row.contact_id,
    discountPercent: num(row.fleet_discount_percent),
    place: row.location_type,
    shopId: row.shop_id ?? '',
    address: row.service_address ?? ownAddress,
    ownAddress,
    title: row.title ?? '',
    lines,
    validUntil: row.valid_until ?? '',
    notes: row.notes ?? '',
  }
}

const newLineId = (id: string = newId()) => `i${id.slice(-8)}`

export function addCustomLine(form: EstimateForm): FormLine {
  const line = {
    id: newLineId(),
    name: '',
    description: '',
    qty: '1',
    cents: null,
    optional: false,
    regular_price: null,
  }
  form.lines.push(line)
  return line
}

/** The price is taken once; later changes of the catalog leave the estimate alone. */
export function addCatalogLine(form: EstimateForm, pick: CatalogPick, catalog: EstimateCatalog, day?: Day): FormLine {
  const item = newItem(catalog, pick, { vehicle_type: form.vehicleType }, day)
  const service = catalog.services.find(({ id }) => id === item.service_id)
  const addon = catalog.addons.find(({ id }) => id === item.addon_id)
  // An add-on whose price varies starts at the one it has.
  const price = item.unit_price ?? addon?.price ?? null
  const line: FormLine = {
    ...addCustomLine(form),
    name: packageLabel(item.name),
    description: listOf(service?.included_items).join(', '),
    cents: price === null ? null : toCents(price),
    regular_price: item.regular_price,
    taxable: (service ?? addon)?.taxable !== false,
    ...(item.service_id && { service_id: item.service_id }),
    ...(item.addon_id && { addon_id: item.addon_id }),
  }
  form.lines[form.lines.length - 1] = line
  return line
}

/** What is priced by size, at the prices for another one; what has none for it, or is priced for it already, stays. */
export function pricesFor(
  lines: readonly FormLine[],
  vehicleType: string,
  catalog: EstimateCatalog,
  day?: Day,
): Pick<FormLine, 'id' | 'service_id' | 'cents' | 'regular_price'>[] {
  return lines.flatMap(({ id, service_id: serviceId }) => {
    if (!serviceId || !vehicleType) return []
    const item = newItem(catalog, { kind: 'service', serviceId }, { vehicle_type: vehicleType }, day)
    const { service_id, unit_price, regular_price } = item
    if (!service_id || service_id === serviceId || unit_price === null) return []
    return { id, service_id, cents: toCents(unit_price), regular_price }
  })
}

export function chooseCustomer(form: EstimateForm, customer: CustomerRecord): void {
  if (form.customerId !== customer.id) form.discountPercent = 0
  form.customerId = customer.id
  form.ownAddress = addressOf(customer)
  form.address = form.ownAddress
  chooseContact(form, customer, null)
  for (const line of form.lines) {
    if (!customer.vehicles.some(({ id }) => id === line.vehicle_id)) chooseVehicleOf(line)
  }
  if (!customer.vehicles.some(({ id }) => id === form.vehicleId)) leaveVehicle(form)
  const [only, ...others] = customer.vehicles
  if (only && !others.length) chooseVehicle(form, only)
}

/** A company is reached through its people, if it names any. */
export function chooseContact(form: EstimateForm, customer: CustomerRecord, id: string | null): void {
  const contact = jobContact({ contact_id: id }, customer, customer.contacts)
  form.name = customer.full_name || customer.business_name || form.name
  form.contactId = contact?.id ?? null
  form.phone = (contact ?? customer).phone ?? ''
  form.email = (contact ?? customer).email ?? ''
}

/** Who types another name than the company's writes to that person, who may be none of its contacts yet. */
export function followName(form: EstimateForm, { full_name, business_name, contacts }: CustomerRecord): void {
  const typed = form.name.trim()
  if (typed === full_name || typed === business_name) return
  form.contactId = contacts.find(({ name }) => name === typed)?.id ?? null
}

/** What somebody typed stays: it may be the next customer's vehicle. A chosen one is the former customer's. */
function leaveVehicle(form: EstimateForm): void {
  if (form.vehicleId) Object.assign(form, { vehicleId: null, vehicle: '', vehicleType: '' })
}

/** A line may be for another of the customer's vehicles than the estimate. */
export function chooseVehicleOf(line: FormLine, vehicle?: Row<'vehicles'>, all?: Vehicles): void {
  line.vehicle_id = vehicle?.id
  line.vehicle = vehicle && vehicleText(vehicle, all)
}

export function chooseVehicle(form: EstimateForm, vehicle: Row<'vehicles'>, all?: Vehicles): void {
  if (form.vehicleId !== vehicle.id) leaveVehicle(form)
  form.vehicleId = vehicle.id
  form.vehicle = vehicleText(vehicle, all)
  form.vehicleType = typeToday(vehicle.vehicle_type) || form.vehicleType
  for (const line of form.lines) if (line.vehicle_id === vehicle.id) chooseVehicleOf(line)
}

type Vehicles = readonly Row<'vehicles'>[]

/** Told apart among `all` of its customer. */
export const vehicleText = (vehicle: Row<'vehicles'>, all: Vehicles = []): string =>
  joined([vehicleNamer(all)(vehicle), vehicle.color])

/** What decides where the job is done. Items of one's own say nothing about it, and extras may never be chosen. */
export const placingLines = ({ lines }: EstimateForm) =>
  lines.flatMap(({ service_id, optional }) => (service_id && !optional ? { kind: 'service', service_id } : []))

/** What is wrong, by the id of the field that says so. */
export function errorsOf(
  { name, email, lines }: EstimateForm,
  seesPrices: boolean,
  stored?: Row<'proposals'>,
): Record<string, string> {
  const errors: Record<string, string> = {
    'est-name': name.trim() ? '' : "Enter the customer's name.",
    'est-email': mailFault(email, stored?.customer_email),
    'est-add': linesError(lines),
  }
  for (const { id, name, qty, cents, service_id, addon_id } of lines) {
    errors[`est-${id}`] = name.trim() ? '' : 'Every item needs a name.'
    errors[`est-${id}-qty`] = wholeProblem(qty, QUANTITY)
    errors[`est-${id}-price`] = priceProblem(cents)
    if (cents !== null) continue
    // Whoever can't see prices would offer it for nothing without knowing.
    if (!seesPrices) errors[`est-${id}`] = 'This has no price yet. Ask somebody who may set prices.'
    // The catalog has none for this size; only an item of one's own may be free without saying so.
    else if (service_id || addon_id) errors[`est-${id}-price`] = 'Set a price.'
  }
  return errors
}

function linesError(lines: readonly FormLine[]): string {
  if (!lines.length) return 'Add at least one item.'
  if (lines.every(({ optional }) => optional)) return 'At least one item must be included (not optional).'
  return lines.length > MOST_LINES ? `At most ${MOST_LINES} items.` : ''
}

/** What can't be a price counts as none until it is put right. */
const priceOf = ({ cents }: Pick<FormLine, 'cents'>) => (priceProblem(cents) ? 0 : num(cents) / 100)

/** The columns that the form fills in. */
export function columnsOf(form: EstimateForm) {
  const lines = form.lines.map(storedLine)
  const title = form.title.trim()
  const address = form.address.trim()
  const included = lines.filter(({ optional }) => !optional).map(({ name }) => name)
  return {
    customer_id: form.customerId,
    customer_name: form.name.trim(),
    customer_phone: form.phone.trim() || null,
    customer_email: form.email.trim() || null,
    vehicle: form.vehicle.trim() || null,
    vehicle_id: form.vehicleId,
    vehicle_type: form.vehicleType || null,
    contact_id: form.contactId,
    fleet_discount_percent: form.discountPercent,
    location_type: form.place,
    shop_id: form.shopId || null,
    service_address: address === form.ownAddress.trim() ? null : address || null,
    title: title || null,
    items: lines,
    valid_until: form.validUntil || null,
    notes: form.notes.trim() || null,
    service_description: cut(title || included.join(' + '), 300),
    price: includedTotal({ items: lines, fleet_discount_percent: form.discountPercent }),
  }
}

function storedLine({ cents, qty, regular_price, ...line }: FormLine) {
  const price = priceOf({ cents })
  return {
    ...line,
    name: line.name.trim(),
    description: line.description.trim() || null,
    qty: quantity(qty),
    price,
    ...(regular_price !== null && regular_price > price && { regular_price }),
  }
}

type Columns = ReturnType<typeof columnsOf>

/** How an edit is followed. */
export const EDIT = {
  columns: columnsOf,
  lines: ['lines'],
  together: [
    ['vehicle', 'vehicleId'],
    ['vehicle', 'vehicle_id'],
  ],
  aside: ['ownAddress'],
} as const

/** What to write over the row as it is now. An estimate from before lines existed gets a real one. */
export function changesOver(
  edit: Changes<EstimateForm, Columns>,
  row: Row<'proposals'>,
  customer?: CustomerRecord,
): Partial<Columns> {
  edit.take(formOf(row, customer))
  const changed = edit.columns()
  return listOf(row.items).length ? changed : { ...changed, items: columnsOf(edit.form).items }
}
