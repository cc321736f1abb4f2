/*
 * Checks the rules of the new job form: prices and length that follow the vehicle, limits of a
 * typed price, the choice of place, and the row to be stored. The tests share the customer store,
 * the catalog and the list of shops, which are filled again before each test together with a fresh
 * form.
 */
import { beforeEach, expect, test } from 'vitest'
import type { CustomerRecord } from '../business/records/customer.ts'
import { CATALOG_SERVICES, records, SHOPS } from '../business/store.ts'
import type { Row } from '../platform/database.ts'
import {
  chooseCustomer,
  emptyForm,
  errorsOf,
  followLines,
  itemsOf,
  jobRow,
  type NewJobForm,
  placeOf,
  startCustomer,
} from './new-job-form.ts'

const vehicle = (id: string, vehicle_type: string) => ({ id, vehicle_type }) as Row<'vehicles'>
const service = (id: string, values: Partial<Row<'business_services'>>) =>
  ({ id, duration_minutes: 60, ...values }) as Row<'business_services'>
const shop = (id: string, is_active = true) => ({ id, is_active }) as Row<'shops'>
const ADA = {
  id: 'ada',
  full_name: 'Ada',
  address: '1 Main St',
  vehicles: [vehicle('car', 'Car'), vehicle('truck', 'Truck')],
} as CustomerRecord

let form: NewJobForm

// The lists are emptied and filled in place, because the code under test holds the same arrays.
// Later tests rely on this, as one of them adds a shop and then removes them all.
beforeEach(() => {
  records.customers.take([ADA])
  CATALOG_SERVICES.splice(
    0,
    Infinity,
    service('wash-car', { package: 'Wash', vehicle_type: 'Car', price: 50 }),
    service('wash-truck', { package: 'Wash', vehicle_type: 'Truck', price: 80, duration_minutes: 90 }),
    service('coat', { package: 'Coating', price: 500, at_shop: true }),
  )
  SHOPS.splice(0, Infinity, shop('main'), shop('closed', false))
  form = emptyForm('2026-03-02', '9:00 AM', ['tess'])
  chooseCustomer(form, ADA)
})

/**
 * A null price leaves it to the catalog; a string stands for what somebody typed, even if it is
 * empty.
 */
const add = (name: string, price: string | null = null) =>
  form.lines.push({ pick: { kind: 'service', package: name }, price })

test('prices and the length follow the vehicle, but not what was set by hand', () => {
  add('Wash')
  add('Wash', '45')
  form.vehicleId = 'car'
  expect(itemsOf(form).map(({ unit_price }) => unit_price)).toEqual([50, 45])
  form.vehicleId = 'truck'
  expect(itemsOf(form).map(({ unit_price }) => unit_price)).toEqual([80, 45])
  // Two washes of a truck at 90 minutes each make 180. Once durationEdited is set, the 30 minutes
  // stay although the services would take longer.
  followLines(form)
  expect(form.schedule.duration).toBe(180)
  Object.assign(form.schedule, { duration: 30, durationEdited: true })
  followLines(form)
  expect(form.schedule.duration).toBe(30)
})

test.each([
  ['', null],
  ['abc', null],
  ['-1', null],
  ['100000.01', null],
  ['0', 0],
  ['100000', 100000],
])('the price %j counts as %j', (typed, price) => {
  // An empty field is a missing price and not 0, while a typed 0 is valid. The upper limit of
  // 100000 is itself allowed; one cent more is not.
  add('Coating', typed)
  expect(itemsOf(form)[0]?.unit_price).toBe(price)
  expect(Boolean(errorsOf(form, true)['nj-price-0'])).toBe(price === null)
  // Who sees no price field must still not save a job without a price.
  expect(Boolean(errorsOf(form, false)['nj-add-service'])).toBe(price === null)
})

test('the place follows the services until somebody chooses it', () => {
  add('Coating')
  // Coating is done at the shop, and main is the only active one, so it is taken without asking. A
  // second active shop makes the choice necessary.
  expect(placeOf(form)).toEqual({ kind: 'shop', shopId: 'main' })
  SHOPS.push(shop('second'))
  expect(errorsOf(form, true)).toEqual({ 'nj-shop': 'Choose a shop.' })
  form.place = 'field'
  expect(placeOf(form)).toEqual({ kind: 'field', shopId: '' })
  form.place = 'shop'
  // With no shop left, the job goes to the field even though somebody chose the shop.
  SHOPS.length = 0
  expect(placeOf(form).kind).toBe('field')
})

test('a quote is stored without a day, a job at home without an address of its own', () => {
  add('Wash', '60')
  // Apart from the spaces this is Ada's own address, so the row stores null for it. The other
  // address further down differs and is stored.
  form.address = ' 1 Main St '
  expect(jobRow(form)).toMatchObject({
    status: 'Confirmed',
    service_date: '2026-03-02',
    service_time: '9:00 AM',
    planned_minutes: null,
    service_address: null,
    assigned_to: 'tess',
    subtotal: 60,
  })
  // The form still holds the day and time from its start; the row has to drop them for a quote.
  form.quote = true
  form.address = '2 Side St'
  expect(jobRow(form)).toMatchObject({
    status: 'Quote',
    service_date: null,
    service_time: null,
    start_time: null,
    service_address: '2 Side St',
  })
})

test.each([
  ['Ada Byron', { name: 'Ada Byron' }],
  ['(732) 555-0100', { phone: '(732) 555-0100' }],
  ['ada@example.com', { email: 'ada@example.com' }],
])('a search for %j starts the new customer', (search, found) => {
  // This startCustomer reads the search from the form and puts its result there, too. Fields that
  // the search doesn't fill must stay empty.
  form.search = search
  startCustomer(form)
  expect(form.newCustomer).toMatchObject({ name: '', phone: '', email: '', ...found })
})
