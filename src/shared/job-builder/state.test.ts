/*
 * Checks what a new job makes of its customer, lines, place and schedule, up to the row that is
 * stored. The tests share the lists of the store and one `state`, and some of them empty or extend
 * those lists. All of it is therefore filled anew before each test, which starts with the customer
 * ada, no lines and a set day.
 */
import { beforeEach, expect, test } from 'vitest'
import type { CustomerRecord } from '../business/records/customer.ts'
import { CATALOG_ADDONS, CATALOG_SERVICES, records, SHOPS } from '../business/store.ts'
import type { Row } from '../platform/database.ts'
import { addLine, chooseVehicles, linesOf, priceId, setPrice, setQty, totalOf } from './lines.ts'
import {
  type BuilderState,
  chooseCustomer,
  contactOf,
  fleetDiscountOf,
  follow,
  jobRow,
  lacksAddress,
  newState,
  placeOf,
  problems,
  travelFeeOf,
} from './state.ts'

/**
 * The casts let these rows hold only the columns that the tests need. Code under test that begins
 * to read another column finds undefined here.
 */
const vehicle = (id: string, vehicle_type: string) => ({ id, vehicle_type }) as Row<'vehicles'>
const service = (id: string, values: Partial<Row<'business_services'>>) =>
  ({ id, duration_minutes: 60, ...values }) as Row<'business_services'>
const shop = (id: string, is_active = true) => ({ id, is_active }) as Row<'shops'>
const contact = (id: string) => ({ id, name: id }) as Row<'customer_contacts'>
const ADA = {
  id: 'ada',
  full_name: 'Ada',
  address: '1 Main St',
  vehicles: [vehicle('car', 'Car'), vehicle('truck', 'Truck')],
} as CustomerRecord
/**
 * The single vehicle is chosen together with this customer, while ada's two leave the choice open.
 * There is no address, and carla stands before ben, which makes her the main contact below.
 */
const FLEET = {
  id: 'fleet',
  customer_type: 'business',
  fleet_discount_percent: 12.5,
  vehicles: [vehicle('van', 'Truck')],
  contacts: [contact('carla'), contact('ben')],
} as CustomerRecord

const wash = { kind: 'service', package: 'Wash' }
const coating = { kind: 'service', package: 'Coating' }
const hair = { kind: 'addon', addonId: 'hair' }
let state: BuilderState

// The lists are changed in place because the code under test holds the same arrays. The state
// comes last: `newState` looks its customer up and would leave it unset if the records were not
// there yet.
beforeEach(() => {
  records.customers.take([ADA, FLEET])
  CATALOG_SERVICES.splice(
    0,
    Infinity,
    service('wash-car', { package: 'Wash', vehicle_type: 'Car', price: 50 }),
    service('wash-truck', { package: 'Wash', vehicle_type: 'Truck', price: 80, sale_price: 70, sale_on: true }),
    service('coat', { package: 'Coating', price: 500, at_shop: true, duration_minutes: 90 }),
  )
  CATALOG_ADDONS.splice(0, Infinity, { id: 'hair', name: 'Pet hair', price_varies: true } as Row<'business_addons'>)
  // The closed shop shows that only active ones count: the place test gets `main` without anybody
  // choosing it.
  SHOPS.splice(0, Infinity, shop('main'), shop('closed', false))
  state = newState({ customerId: 'ada', date: '2026-03-02', time: '9:00 AM', assigned: ['tess'] })
})

// The car's 50 is changed by hand to 4500 cents, so 45, and the truck keeps its sale price of 70
// twice: 45 + 140 = 185.
test('each vehicle has its own price, which later sales and changes by hand leave alone', () => {
  chooseVehicles(state, ['car', 'truck'])
  const car = addLine(state, wash, 'car')
  const truck = addLine(state, wash, 'truck')
  // With the catalog empty, a line that looked its price up again would lose it. The lines must
  // live on what they took when they were added.
  CATALOG_SERVICES.length = 0
  setQty(truck, 2)
  setPrice(car, 4500)
  expect(linesOf(state)).toMatchObject([
    { vehicle_id: 'car', service_id: 'wash-car', qty: 1, unit_price: 45, list_price: 50, regular_price: null },
    { vehicle_id: 'truck', service_id: 'wash-truck', qty: 2, unit_price: 70, list_price: 70, regular_price: 80 },
  ])
  expect(totalOf(state)).toBe(185)
})

// Two coatings of 90 minutes make 180. Once `durationEdited` is set, `follow` leaves the 30 alone
// although the lines still add up to 180.
test('the job lasts as long as its lines until somebody sets its end', () => {
  setQty(addLine(state, coating, null), 2)
  follow(state)
  expect(state.schedule.duration).toBe(180)
  Object.assign(state.schedule, { duration: 30, durationEdited: true })
  follow(state)
  expect(state.schedule.duration).toBe(30)
})

// Amounts are in cents, so 10,000,000 is $100,000 and just allowed, while one cent more is
// refused. Zero is a price; null and NaN are none. The last two rows expect no problem.
test.each([
  [null, 'Set a price.'],
  [Number.NaN, 'Set a price.'],
  [-1, 'Enter an amount of $0 or more.'],
  [10_000_001, 'Enter $100,000 or less.'],
  [0, ''],
  [10_000_000, ''],
])('a price of %j cents is told: %j', (cents, problem) => {
  const line = addLine(state, hair, null)
  setPrice(line, cents)
  expect(problems(state, true)).toEqual(problem ? { [priceId(line)]: problem } : {})
  // Who sees no price field must still not save a job without a price.
  expect(problems(state, false)).toEqual(problem ? { 'jb-add-service': 'Pet hair has no price for this vehicle.' } : {})
})

// Vehicles that stay chosen keep their order and new ones go to the end, so asking for car and
// truck after truck gives truck, car.
test('vehicles that are left out take their lines with them; those without a vehicle stay', () => {
  chooseVehicles(state, ['truck'])
  addLine(state, wash, 'truck')
  addLine(state, coating, null)
  chooseVehicles(state, ['car', 'truck'])
  expect(state.vehicles).toEqual(['truck', 'car'])
  chooseVehicles(state, ['car'])
  expect(linesOf(state)).toMatchObject([{ name: 'Coating' }])
})

// Choosing the same customer again still resets the typed address, and only the lines stay. At the
// end the default address, 3 Work Rd, is stored because it differs from the customer's own 1 Main
// St.
test('another customer begins anew, the same one keeps the lines', () => {
  addLine(state, coating, null)
  state.address = '2 Side St'
  chooseCustomer(state, 'ada')
  expect(state).toMatchObject({ address: '1 Main St', vehicles: [], items: [{ name: 'Coating' }] })
  chooseCustomer(state, 'fleet')
  expect(state).toMatchObject({ address: '', vehicles: ['van'], items: [] })
  const work = { address: '3 Work Rd', isDefault: true }
  records.customers.take([{ ...ADA, addresses: [{ address: ADA.address }, work] } as CustomerRecord])
  chooseCustomer(state, 'ada')
  expect(jobRow(state).service_address).toBe('3 Work Rd')
})

// Coating is done at the shop, so the place is the shop and the typed 2500 cents count for nothing
// until the place is the field, where they become 25. With two active shops one must be chosen,
// and with none the job is done in the field even if `place` says shop.
test('the place follows the services until somebody chooses it', () => {
  addLine(state, coating, null)
  state.travelFee = 2500
  expect([placeOf(state), travelFeeOf(state)]).toEqual([{ kind: 'shop', shopId: 'main' }, 0])
  SHOPS.push(shop('second'))
  expect(problems(state, true)).toEqual({ 'jb-shop': 'Choose a shop.' })
  state.place = 'field'
  expect([placeOf(state), travelFeeOf(state)]).toEqual([{ kind: 'field', shopId: '' }, 25])
  state.travelFee = -2500
  expect(problems(state, true)).toEqual({ 'jb-travel': 'Enter an amount of $0 or more.' })
  state.place = 'shop'
  SHOPS.length = 0
  expect(placeOf(state).kind).toBe('field')
})

// The copies change one value each, so each shows that a quote, the shop or a typed address is
// enough by itself.
test('work away from the shop needs an address', () => {
  expect(lacksAddress(state)).toBe(false)
  chooseCustomer(state, 'fleet')
  expect(lacksAddress(state)).toBe(true)
  expect(lacksAddress({ ...state, quote: true })).toBe(false)
  expect(lacksAddress({ ...state, place: 'shop' })).toBe(false)
  expect(lacksAddress({ ...state, address: '1 Dock Rd' })).toBe(false)
})

test('a quote is stored without a day, a job at home without an address of its own', () => {
  // No wash is priced for a line without a vehicle, so the 6000 cents set here alone make the
  // subtotal of 60.
  setPrice(addLine(state, wash, null), 6000)
  // The blanks around it must not make this count as another address than the customer's own.
  state.address = ' 1 Main St '
  expect(jobRow(state)).toMatchObject({
    status: 'Confirmed',
    service_date: '2026-03-02',
    service_time: '9:00 AM',
    planned_minutes: null,
    service_address: null,
    assigned_to: 'tess',
    subtotal: 60,
  })
  state.quote = true
  state.address = '2 Side St'
  expect(jobRow(state)).toMatchObject({
    status: 'Quote',
    service_date: null,
    service_time: null,
    start_time: null,
    service_address: '2 Side St',
  })
})

// The agreed 12.5 percent counts only once `fleetOn` is set. Ben, as the chosen contact, drops out
// of the others to notify, so that nobody is listed twice.
test('a company job goes to its main contact unless another one is chosen', () => {
  chooseCustomer(state, 'fleet')
  expect([contactOf(state)?.id, fleetDiscountOf(state)]).toEqual(['carla', 0])
  Object.assign(state, { contactId: 'ben', notifyIds: ['carla', 'ben'], fleetOn: true })
  expect(jobRow(state)).toMatchObject({ contact_id: 'ben', notify_contact_ids: ['carla'] })
  expect(fleetDiscountOf(state)).toBe(12.5)
  chooseCustomer(state, 'ada')
  expect(jobRow(state)).toMatchObject({ contact_id: null, notify_contact_ids: [] })
})

// `follow` compares the address with the customer's as last seen. While both are 1 Main St the job
// moves along to 2 Main St; after 9 Hill Rd is typed they differ, and it stays.
test('the job is done where its customer is by now, unless somebody typed another address', () => {
  records.customers.take([{ ...ADA, addresses: [], address: '2 Main St' }])
  follow(state)
  expect(state.address).toBe('2 Main St')
  state.address = '9 Hill Rd'
  records.customers.take([{ ...ADA, addresses: [], address: '3 Main St' }])
  follow(state)
  expect(state.address).toBe('9 Hill Rd')
})
