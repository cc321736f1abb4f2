/*
 * Pins down how job lines are priced from a catalog, rebuilt from older jobs and bookings, then
 * totalled, timed and grouped by vehicle. The cases share one small catalog and a fixed day, so
 * prices don't depend on when the tests run. Former vehicle type names come from a lookup
 * installed through `readFormerNamesFrom`, which outlives a single call: a test that needs it
 * installs it first and puts back null at its end.
 */
import { describe, expect, it } from 'vitest'
import { readFormerNamesFrom } from '../vehicles/priced-type.ts'
import {
  bookingItems,
  groupByVehicle,
  itemsDuration,
  itemsTotals,
  legacyItems,
  listPrice,
  newItem,
  priceChanged,
  saleRegular,
} from './job-items.ts'

const day = '2026-05-01'
/**
 * The SUV row spells its package and type with odd case and spaces, so matching has to ignore
 * both. The row with an empty type holds the package's single price; Wax has no such row, so it
 * has nothing to fall back on.
 */
const catalog = {
  services: [
    { id: 'car', package: 'Full Detail', vehicle_type: 'Car', price: 150, duration_minutes: 120 },
    { id: 'suv', package: ' full detail ', vehicle_type: ' suv ', price: 200, sale_price: 180, sale_on: true },
    { id: 'any', package: 'Full Detail', vehicle_type: '', price: 170, duration_minutes: '90' },
    { id: 'wax-car', package: 'Wax', vehicle_type: 'Car', price: 50, duration_minutes: 30 },
  ],
  addons: [
    { id: 'odor', name: 'Odor', price: 40, duration_minutes: 15 },
    { id: 'paint', name: 'Paint', price: 90, price_varies: true },
  ],
}

describe('new lines', () => {
  // A service id stands for its whole package: `car` with an SUV finds the SUV row and its sale
  // price of 180. An id that matches no row gives null even when the package name would match.
  it.each([
    ['the vehicle type, ignoring case', { serviceId: 'car' }, 'SUV', 180],
    ['the single price for another type', { serviceId: 'car' }, 'Boat', 170],
    ['the single price without a vehicle', { package: 'FULL DETAIL' }, null, 170],
    ['no price for a type that the package lacks', { package: 'Wax' }, 'SUV', null],
    ['nothing for a row that is gone', { serviceId: 'gone', package: 'Wax' }, 'Car', null],
    ['an add-on', { kind: 'addon', addonId: 'odor' }, null, 40],
    ['an add-on priced per job', { kind: 'addon', addonId: 'paint' }, null, null],
  ])('price %s', (_, pick, type, price) => expect(listPrice(catalog, pick, type, day)).toBe(price))

  // A row for the type as it stands wins over a former name: Car stays at 150 though the lookup
  // maps it to SUV. Truck becomes SUV, and Yacht becomes Boat, which has no row and so gets the
  // single price.
  it.each([
    ['a vehicle that keeps its former type', 'Truck', 200],
    ['one whose former type is the name of another now', 'Car', 150],
    ['a former type of what the package has no price for', 'Yacht', 170],
  ])('price %s', (_, type, price) => {
    readFormerNamesFrom(() => ({ truck: 'SUV', Car: 'SUV', Yacht: 'Boat' }))
    // Without the sale price the SUV row costs its regular 200.
    const services = catalog.services.map((row) => ({ ...row, sale_price: null }))
    expect(listPrice({ services }, { package: 'Full Detail' }, type, day)).toBe(price)
    readFormerNamesFrom(() => null)
  })

  it('remember the regular price of a sale and the vehicle', () => {
    expect(newItem(catalog, { package: 'Full Detail' }, { id: 'v1', vehicle_type: 'suv' }, day)).toMatchObject({
      kind: 'service',
      service_id: 'suv',
      unit_price: 180,
      list_price: 180,
      regular_price: 200,
      vehicle_id: 'v1',
    })
  })
  // With no fitting row, `newItem` still takes the first offered row of the package for name,
  // minutes and link, but never its price of 50.
  it('stay linked to the service when no price fits', () => {
    expect(newItem(catalog, { package: 'wax' }, { id: 'v1', vehicle_type: 'SUV' }, day)).toMatchObject({
      service_id: 'wax-car',
      name: 'Wax',
      unit_price: null,
      list_price: null,
      duration_minutes: 30,
    })
  })
  // A service keeps the picked package name, while an add-on has only its id to go by and stays
  // nameless.
  it('survive an empty catalog', () => {
    expect(newItem(null, { kind: 'addon', addonId: 'x' })).toMatchObject({ name: '', addon_id: null, unit_price: null })
    expect(newItem({}, { package: 'Wash' })).toMatchObject({ name: 'Wash', service_id: null, unit_price: null })
  })
})

const prices = (items: { name: string; unit_price: number | null }[]) =>
  items.map((item) => [item.name, item.unit_price])

// The listed add-on costs 40, so a total of 60 leaves 20 for an extra line. A total below 40 adds
// no negative line.
it.each([
  [60, [['Add-ons', 20]]],
  [40, []],
  [30, []],
])('a job from before lines with an add-on total of %d', (addons_total, rest) => {
  const job = { package: 'Full', subtotal: 150, job_addons: [{ name: 'Wax', price: 40 }], addons_total }
  expect(prices(legacyItems(job))).toEqual([['Full', 150], ['Wax', 40], ...rest])
})

describe('booked lines', () => {
  const addons = [
    { id: 'odor', name: 'Odor', price: 30, regular_price: 40 },
    { name: '', price: 20, regular_price: '' },
  ]
  const booked = [
    ['Odor', 30],
    ['Add-on', 20],
  ]
  // The add-ons come to 50. A total of 70 adds a line of 20; a total of 40 can't hold them, so one
  // line of 40 replaces both.
  it.each([
    [50, booked],
    [70, [...booked, ['Add-ons', 20]]],
    [40, [['Add-ons', 40]]],
    [0, []],
  ])('add up to the add-on total of %d', (addons_total, rest) => {
    expect(prices(bookingItems({ category: 'Full', subtotal: 200, addons_total, addons }))).toEqual([
      ['Full', 200],
      ...rest,
    ])
  })
  it('keep the regular price only above the booked one, and the minutes of the catalog', () => {
    const job = { service_id: 'car', subtotal: 200, addons_total: 50, addons }
    const [service, odor] = bookingItems({ ...job, service_regular_price: 250 }, catalog)
    expect(service).toMatchObject({ name: 'Service', regular_price: 250, list_price: 200, duration_minutes: 120 })
    expect(odor).toMatchObject({ addon_id: 'odor', regular_price: 40, duration_minutes: 15 })
    // A regular price equal to the booked 200 is no saving, so it is dropped.
    expect(bookingItems({ ...job, service_regular_price: 200 })[0]?.regular_price).toBeNull()
  })
})

it('totals and times lines', () => {
  // 2 × 19.99 + 10 is 49.98, as any kind but `addon` counts towards the subtotal. 3 × 0.1 is
  // slightly off in floating point until rounded to cents, and a null price adds 0.
  const lines = [
    { kind: 'service', qty: 2, unit_price: 19.99, duration_minutes: 90 },
    { kind: 'other', qty: 1, unit_price: '10' },
    { kind: 'addon', qty: 3, unit_price: 0.1 },
    { kind: 'addon', qty: 1, unit_price: null },
  ]
  expect(itemsTotals(lines)).toEqual({ subtotal: 49.98, addonsTotal: 0.3 })
  expect(itemsDuration(lines)).toBe(180)
})

// Both sides are rounded to cents first, so 100.004 equals 100. Without a list price there is
// nothing to differ from.
it.each([
  [100, 100.004, false],
  [100, 95, true],
  [null, 95, false],
])('a list price of %o and a unit price of %d: changed %o', (list_price, unit_price, changed) => {
  expect(priceChanged({ list_price, unit_price })).toBe(changed)
})

it.each([
  [120, 99, 120],
  [99, 99, null],
  ['', 99, null],
  ['x', 0, null],
])('a regular price of %o on %d strikes through %o', (regular_price, unit_price, shown) => {
  expect(saleRegular({ regular_price, unit_price })).toBe(shown)
})

it('groups lines by vehicle in the order of their first lines', () => {
  const lines = ['b', null, 'a', 'b', 'gone'].map((vehicle_id, n) => ({ vehicle_id, n }))
  const vehicles = [
    { id: 'a', make: 'Audi', vehicle_type: 'Sedan' },
    { id: 'b', display_name: 'Big one' },
  ]
  readFormerNamesFrom(() => ({ sedan: 'Car' }))
  expect(groupByVehicle(lines, vehicles).map(({ vehicle, items }) => [vehicle, items.map((item) => item.n)])).toEqual([
    [{ id: 'b', label: 'Big one', type: '' }, [0, 3]],
    [null, [1]],
    [{ id: 'a', label: 'Audi', type: 'Car' }, [2]],
    [{ id: 'gone', label: 'Vehicle', type: '' }, [4]],
  ])
  readFormerNamesFrom(() => null)
})
