import type { CustomerRecord } from '../business/records/customer.ts'
import { activeShops, CATALOG_SERVICES, findCustomer } from '../business/store.ts'
import type { NewRow, Row } from '../platform/database.ts'
import { addressOf } from '../rules/customers/address-book.ts'
import { jobContact } from '../rules/customers/contacts.ts'
import { itemsDuration, itemsTotals } from '../rules/jobs/job-items.ts'
import { JOB_SOURCE } from '../rules/jobs/job-source.ts'
import { defaultKind, placeColumns } from '../rules/jobs/place.ts'
import { dropoffColumns, type ScheduleState, scheduleColumns } from '../rules/jobs/schedule.ts'
import type { Day } from '../rules/time/days.ts'
import { priceProblem } from '../rules/values/limits.ts'
import { newId } from '../rules/values/new-id.ts'
import { type LinesState, lineProblems } from './lines.ts'

/** What a new job is put together from, and the row that it becomes. */
export interface BuilderState extends LinesState {
  /** New rows get their ids here: a save that is tried again then finds what the first try may have written. */
  jobId: string
  feeId: string
  discountId: string
  title: string
  address: string
  /** That of the customer, as it was last seen here. */
  ownAddress: string
  /** Quotes have no day yet. */
  quote: boolean
  schedule: ScheduleState
  /** Null as long as the services decide. */
  place: 'field' | 'shop' | null
  shopId: string
  /** Cents as typed; undefined while no fee is asked for. */
  travelFee: number | null | undefined
  /** Of a company: whom the job is done with, and who else gets its messages. */
  contactId: string | null
  notifyIds: string[]
  fleetOn: boolean
  assigned: string[]
  notes: string
}

export interface Prefill {
  customerId?: string
  date?: Day
  time?: string
  assigned?: readonly string[]
  notes?: string
}

export function newState({ customerId, date = '', time = '', assigned = [], notes = '' }: Prefill): BuilderState {
  const state: BuilderState = {
    jobId: newId(),
    feeId: newId(),
    discountId: newId(),
    customerId: null,
    vehicles: [],
    items: [],
    title: '',
    address: '',
    ownAddress: '',
    quote: false,
    schedule: { date, time, allDay: false, duration: 0 },
    place: null,
    shopId: '',
    travelFee: undefined,
    contactId: null,
    notifyIds: [],
    fleetOn: false,
    assigned: assigned.filter(Boolean),
    notes,
  }
  if (customerId) chooseCustomer(state, customerId)
  return state
}

export const customerOf = (state: BuilderState): CustomerRecord | undefined => findCustomer(state.customerId)

export function chooseCustomer(state: BuilderState, id: string): void {
  const customer = findCustomer(id)
  if (!customer) return
  if (id !== state.customerId) {
    Object.assign(state, { vehicles: [], items: [], contactId: null, notifyIds: [], fleetOn: false })
  }
  state.customerId = id
  state.address = state.ownAddress = addressOf(customer)
  const [first, ...others] = customer.vehicles
  if (first && !others.length && !state.vehicles.length) state.vehicles = [first.id]
}

/** The job lasts as long as its lines until somebody sets its end, and is done where its customer is by now. */
export function follow(state: BuilderState): void {
  const { schedule, items, address, ownAddress } = state
  if (!schedule.durationEdited) schedule.duration = itemsDuration(items)
  const customer = customerOf(state)
  if (!customer) return
  state.ownAddress = addressOf(customer)
  if (address === ownAddress) state.address = state.ownAddress
}

/** Where the job is done: at the person's choice, else where its services are. */
export function placeOf(state: Pick<BuilderState, 'place' | 'shopId'> & { items: Parameters<typeof defaultKind>[0] }): {
  kind: 'field' | 'shop'
  shopId: string
} {
  const shops = activeShops()
  const kind = shops.length ? (state.place ?? defaultKind(state.items, CATALOG_SERVICES)) : 'field'
  const chosen = shops.length === 1 ? shops[0] : shops.find(({ id }) => id === state.shopId)
  return { kind, shopId: (kind === 'shop' && chosen?.id) || '' }
}

export function contactOf(state: BuilderState): Row<'customer_contacts'> | null {
  const customer = customerOf(state)
  return jobContact(state, customer, customer?.contacts)
}

/** Dollars; nothing for a shop job, whatever was typed before it became one. */
export function travelFeeOf(state: BuilderState): number {
  return placeOf(state).kind === 'field' && state.travelFee ? state.travelFee / 100 : 0
}

/** What a company's agreement takes off, in percent. */
export function agreedDiscountOf(state: BuilderState): number {
  const customer = customerOf(state)
  return (customer?.customer_type === 'business' && customer.fleet_discount_percent) || 0
}

export const fleetDiscountOf = (state: BuilderState) => (state.fleetOn ? agreedDiscountOf(state) : 0)

/** What closing the sheet would lose. A title, a date or a place is quickly typed again. */
export const entered = ({ customerId, items, notes, assigned }: BuilderState): string =>
  JSON.stringify([customerId, items, notes.trim(), assigned])

/** Messages by the id of the control that they belong to. */
export function problems(state: BuilderState, seesPrices: boolean): Record<string, string> {
  if (!customerOf(state)) return { 'jb-customer': 'Choose a customer.' }
  const { kind, shopId } = placeOf(state)
  const feeProblem = priceProblem(state.travelFee ?? null)
  return {
    ...lineProblems(state, seesPrices),
    ...(kind === 'shop' && !shopId && { 'jb-shop': 'Choose a shop.' }),
    ...(kind === 'field' && feeProblem && { 'jb-travel': feeProblem }),
  }
}

/** Whether nobody would know where to go. A quote may still wait for its address. */
export function lacksAddress(state: BuilderState): boolean {
  const isAtCustomer = !state.quote && placeOf(state).kind === 'field'
  return isAtCustomer && !state.address.trim() && !customerOf(state)?.address?.trim()
}

export function jobRow(state: BuilderState): NewRow<'jobs'> & { id: string } {
  const { kind, shopId } = placeOf(state)
  const { subtotal, addonsTotal } = itemsTotals(state.items)
  const schedule: ScheduleState = state.quote ? { date: '', time: '', allDay: false, duration: 0 } : state.schedule
  const contactId = contactOf(state)?.id ?? null
  return {
    id: state.jobId,
    customer_id: state.customerId,
    contact_id: contactId,
    notify_contact_ids: contactId ? state.notifyIds.filter((id) => id !== contactId) : [],
    title: state.title.trim() || null,
    status: schedule.date ? 'Confirmed' : 'Quote',
    source: JOB_SOURCE.team,
    notes: state.notes.trim() || null,
    ...scheduleColumns(schedule),
    ...(kind === 'shop' ? dropoffColumns(schedule) : {}),
    ...placeColumns({ locationType: kind, shopId, address: state.address }, customerOf(state)),
    assigned_to: state.assigned[0] ?? null,
    assigned_employee_ids: state.assigned,
    subtotal,
    addons_total: addonsTotal,
  }
}
