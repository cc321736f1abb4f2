import type { CustomerRecord } from '../business/records/customer.ts'
import { activeShops, CATALOG_ADDONS, CATALOG_SERVICES, findCustomer } from '../business/store.ts'
import type { NewRow } from '../platform/database.ts'
import { round2 } from '../rules/cents.ts'
import type { Day } from '../rules/days.ts'
import { type CatalogPick, itemsDuration, itemsTotals, type JobLineItem, newItem } from '../rules/job-items.ts'
import { JOB_SOURCE } from '../rules/job-source.ts'
import { defaultKind } from '../rules/place.ts'
import { dropoffColumns, type ScheduleState, scheduleColumns } from '../rules/schedule.ts'

/** What a new job is put together from, and the row and lines that it becomes. */

export interface NewJobForm {
  /** New rows get their ids here: a save that is tried again then finds what the first try may have written. */
  jobId: string
  search: string
  customerId: string | null
  newCustomer: NewCustomer | null
  /** One of the customer's vehicles, `NEW_VEHICLE`, or empty for none. */
  vehicleId: string
  newVehicle: { id: string; name: string; type: string }
  lines: FormLine[]
  /** Quotes have no day yet. */
  quote: boolean
  schedule: ScheduleState
  /** Null as long as the services decide. */
  place: 'field' | 'shop' | null
  shopId: string
  address: string
  assigned: string[]
  notes: string
}

export interface NewCustomer {
  id: string
  name: string
  phone: string
  email: string
}

export interface FormLine {
  pick: CatalogPick
  /** As typed; null while the catalog's price holds, which follows the vehicle. */
  price: string | null
}

export const NEW_VEHICLE = 'new'
const HIGHEST_PRICE = 100_000

export function emptyForm(date: Day, time = '', assigned: readonly string[] = []): NewJobForm {
  return {
    jobId: crypto.randomUUID(),
    search: '',
    customerId: null,
    newCustomer: null,
    vehicleId: '',
    newVehicle: emptyVehicle(),
    lines: [],
    quote: false,
    schedule: { date, time, allDay: false, duration: 0 },
    place: null,
    shopId: '',
    address: '',
    assigned: [...assigned],
    notes: '',
  }
}

const emptyVehicle = () => ({ id: crypto.randomUUID(), name: '', type: '' })

export function chooseCustomer(form: NewJobForm, { id, address, vehicles }: CustomerRecord): void {
  const [first, ...others] = vehicles
  form.customerId = id
  form.newCustomer = null
  form.search = ''
  form.address = address ?? ''
  form.newVehicle = emptyVehicle()
  form.vehicleId = !first ? NEW_VEHICLE : others.length ? '' : first.id
}

/** What was searched for in vain is the start of the new record. */
export function startCustomer(form: NewJobForm): void {
  const text = form.search.trim()
  const kind = /\d{3}/.test(text) ? 'phone' : text.includes('@') ? 'email' : 'name'
  form.newCustomer = { id: crypto.randomUUID(), name: '', phone: '', email: '', [kind]: text }
  form.vehicleId = NEW_VEHICLE
}

export function clearCustomer(form: NewJobForm): void {
  form.customerId = null
  form.newCustomer = null
  form.vehicleId = ''
  form.address = ''
}

export const customerOf = (form: NewJobForm) => findCustomer(form.customerId)

/** The vehicle that the lines are for. A typed one without a name still tells its type, and with it the price. */
export function vehicleOf(form: NewJobForm): { id: string | null; vehicle_type: string | null } | undefined {
  const { id, name, type } = form.newVehicle
  if (form.vehicleId === NEW_VEHICLE) return { id: name.trim() ? id : null, vehicle_type: type }
  return customerOf(form)?.vehicles.find((vehicle) => vehicle.id === form.vehicleId)
}

export function itemsOf(form: NewJobForm): JobLineItem[] {
  const catalog = { services: CATALOG_SERVICES, addons: CATALOG_ADDONS }
  const vehicle = vehicleOf(form)
  return form.lines.map(({ pick, price }) => {
    const item = newItem(catalog, pick, vehicle)
    return price === null ? item : { ...item, unit_price: priceFrom(price) }
  })
}

/** Null for a text that is no price. */
function priceFrom(typed: string): number | null {
  const amount = typed.trim() ? Number(typed) : Number.NaN
  return amount >= 0 && amount <= HIGHEST_PRICE ? round2(amount) : null
}

export function totalOf(items: readonly JobLineItem[]): number {
  const { subtotal, addonsTotal } = itemsTotals(items)
  return subtotal + addonsTotal
}

/** The job lasts as long as its lines until somebody sets its end. */
export function followLines(form: NewJobForm): void {
  if (!form.schedule.durationEdited) form.schedule.duration = itemsDuration(itemsOf(form))
}

/** Where the job is done: at the person's choice, else where its services are. */
export function placeOf(form: NewJobForm): { kind: 'field' | 'shop'; shopId: string } {
  const shops = activeShops()
  const kind = shops.length ? (form.place ?? defaultKind(itemsOf(form), CATALOG_SERVICES)) : 'field'
  const chosen = shops.length === 1 ? shops[0] : shops.find(({ id }) => id === form.shopId)
  return { kind, shopId: (kind === 'shop' && chosen?.id) || '' }
}

/** Whether closing the sheet would lose more than where it was opened. */
export function isFilledIn(form: NewJobForm): boolean {
  const { customerId, newCustomer, lines, notes, assigned } = form
  return Boolean(customerId || newCustomer || lines.length || notes.trim() || assigned.length)
}

/** Messages by the id of the control that they belong to. */
export function errorsOf(form: NewJobForm, seesPrices: boolean): Record<string, string> {
  const errors: Record<string, string> = {}
  const { newCustomer, newVehicle } = form
  if (newCustomer && !newCustomer.name.trim()) errors['nj-name'] = "Add the customer's name."
  if (!newCustomer && !customerOf(form)) errors['nj-customer'] = 'Choose a customer.'
  if (form.vehicleId === NEW_VEHICLE && newVehicle.type && !newVehicle.name.trim()) {
    errors['nj-vehicle-name'] = 'Add the make and model.'
  }
  if (!form.lines.length) errors['nj-add-service'] = 'Add a service.'
  itemsOf(form).forEach((item, at) => {
    if (item.unit_price !== null) return
    if (seesPrices) errors[`nj-price-${at}`] = 'Set a price.'
    else errors['nj-add-service'] = `${item.name} has no price for this vehicle.`
  })
  const { kind, shopId } = placeOf(form)
  if (kind === 'shop' && !shopId) errors['nj-shop'] = 'Choose a shop.'
  return errors
}

/** The job of a customer who is on file by now. */
export function jobRow(form: NewJobForm): NewRow<'jobs'> {
  const { kind, shopId } = placeOf(form)
  const { subtotal, addonsTotal } = itemsTotals(itemsOf(form))
  const address = form.address.trim()
  const elsewhere = kind === 'field' && address !== (customerOf(form)?.address ?? '').trim()
  const schedule: ScheduleState = form.quote ? { date: '', time: '', allDay: false, duration: 0 } : form.schedule
  return {
    id: form.jobId,
    customer_id: form.customerId,
    status: form.quote ? 'Quote' : 'Confirmed',
    source: JOB_SOURCE.team,
    notes: form.notes.trim() || null,
    ...scheduleColumns(schedule),
    ...(kind === 'shop' ? dropoffColumns(schedule) : {}),
    location_type: kind,
    shop_id: shopId || null,
    service_address: (elsewhere && address) || null,
    assigned_to: form.assigned[0] ?? null,
    assigned_employee_ids: form.assigned,
    subtotal,
    addons_total: addonsTotal,
  }
}
