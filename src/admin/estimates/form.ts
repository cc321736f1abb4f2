import type { CustomerRecord } from '../../shared/business/records/customer.ts'
import type { Row } from '../../shared/platform/database.ts'
import { packageLabel } from '../../shared/rules/catalog/catalog.ts'
import {
  type EstimateLine,
  includedTotal,
  items,
  QUANTITY,
  quantity,
  totalOf,
} from '../../shared/rules/invoices/estimates.ts'
import { type CatalogPick, newItem } from '../../shared/rules/jobs/job-items.ts'
import { addDays, type Day } from '../../shared/rules/time/days.ts'
import { num, toCents } from '../../shared/rules/values/cents.ts'
import type { Changes } from '../../shared/rules/values/changes-since.ts'
import { priceProblem, wholeProblem } from '../../shared/rules/values/limits.ts'
import { newId } from '../../shared/rules/values/new-id.ts'
import { listOf } from '../../shared/rules/values/stored.ts'
import { cut, mailFault } from '../../shared/rules/values/text.ts'
import { label } from '../../shared/rules/vehicles/vehicle-info.ts'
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
  /** Decides what services cost; the estimate itself doesn't keep it. */
  vehicleType: string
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
    title: '',
    lines: [],
    validUntil: usualUntil(today, prefs),
    notes: prefs.comment,
  }
}

export function formOf(row: Row<'proposals'>, vehicleType = ''): EstimateForm {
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
    vehicleType,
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

export function chooseCustomer(form: EstimateForm, customer: CustomerRecord): void {
  form.customerId = customer.id
  form.name = customer.full_name || customer.business_name || form.name
  form.phone = customer.phone ?? ''
  form.email = customer.email ?? ''
  if (!customer.vehicles.some(({ id }) => id === form.vehicleId)) leaveVehicle(form)
  const [only, ...others] = customer.vehicles
  if (only && !others.length) chooseVehicle(form, only)
}

/** What somebody typed stays: it may be the next customer's vehicle. A chosen one is the former customer's. */
function leaveVehicle(form: EstimateForm): void {
  if (form.vehicleId) Object.assign(form, { vehicleId: null, vehicle: '', vehicleType: '' })
}

export function chooseVehicle(form: EstimateForm, vehicle: Row<'vehicles'>): void {
  if (form.vehicleId !== vehicle.id) leaveVehicle(form)
  form.vehicleId = vehicle.id
  form.vehicle = vehicleText(vehicle)
  form.vehicleType = vehicle.vehicle_type || form.vehicleType
}

export const vehicleText = (vehicle: Row<'vehicles'>) => [label(vehicle), vehicle.color].filter(Boolean).join(' · ')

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

export function totalsOf({ lines }: EstimateForm): { included: number; extras: number } {
  const priced = lines.map((line) => ({ ...line, qty: quantity(line.qty), price: priceOf(line) }))
  return {
    included: totalOf(priced.filter(({ optional }) => !optional)),
    extras: totalOf(priced.filter(({ optional }) => optional)),
  }
}

/** What can't be a price counts as none until it is put right. */
const priceOf = ({ cents }: Pick<FormLine, 'cents'>) => (priceProblem(cents) ? 0 : num(cents) / 100)

/** The columns that the form fills in. */
export function columnsOf(form: EstimateForm) {
  const lines = form.lines.map(storedLine)
  const title = form.title.trim()
  const included = lines.filter(({ optional }) => !optional).map(({ name }) => name)
  return {
    customer_id: form.customerId,
    customer_name: form.name.trim(),
    customer_phone: form.phone.trim() || null,
    customer_email: form.email.trim() || null,
    vehicle: form.vehicle.trim() || null,
    vehicle_id: form.vehicleId,
    title: title || null,
    items: lines,
    valid_until: form.validUntil || null,
    notes: form.notes.trim() || null,
    service_description: cut(title || included.join(' + '), 300),
    price: includedTotal({ items: lines }),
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
  aside: ['vehicleType'],
} as const

/** What to write over the row as it is now. An estimate from before lines existed gets a real one. */
export function changesOver(edit: Changes<EstimateForm, Columns>, row: Row<'proposals'>): Partial<Columns> {
  edit.take(formOf(row, edit.form.vehicleType))
  const changed = edit.columns()
  return listOf(row.items).length ? changed : { ...changed, items: columnsOf(edit.form).items }
}
