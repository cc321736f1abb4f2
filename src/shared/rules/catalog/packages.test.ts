/*
 * Checks that a package stays the right one when two categories share its name. One small catalog
 * feeds the row lookup, the index, the line builder, the duration rule and the namer, so their
 * answers can be compared for the same rows. A row id decides first, then the category stored with
 * a name, then catalog order. Changing a fixture row therefore shifts expectations in several
 * tests at once.
 */
import { describe, expect, it } from 'vitest'
import { lineItemBreakdown } from '../calendar/calendar.ts'
import { type CatalogPick, newItem } from '../jobs/job-items.ts'
import { catalogOf, categoryFinder } from './catalog-index.ts'
import { durationRule } from './job-duration.ts'
import { packageNamer, packageRows } from './packages.ts'

const categories = [
  { id: 'c1', slug: 'cars', name: 'Cars', sort_order: 1 },
  { id: 'c2', slug: 'boats', name: 'Boats & yachts', sort_order: 2 },
]
/**
 * The category id is looked up by slug, so `categories` must be defined first. `more` is spread
 * last and may override any default, such as the empty vehicle type.
 */
const row = (id: string, category: string, name: string, more: object = {}) => ({
  id,
  category,
  category_id: categories.find(({ slug }) => slug === category)?.id,
  package: name,
  vehicle_type: '',
  ...more,
})
const services = [
  row('car', 'cars', 'Full Detail', { vehicle_type: 'Car', price: 222, duration_minutes: 120 }),
  // From before rows had the id of their category.
  { ...row('suv', 'cars', 'full detail ', { vehicle_type: 'SUV', price: 250 }), category_id: null },
  row('boat', 'boats', 'Full Detail', { price: 111, duration_minutes: 300 }),
  row('old', 'boats', 'Wash', { price: 10, is_active: false }),
  row('wash', 'cars', 'Wash', { price: 20 }),
  row('wax', 'boats', 'Wax', { price: 30, is_active: false }),
]

// A given id decides alone: "suv" wins over the name "Wash", and "gone" finds nothing although its
// name exists. The suv row matches car in spite of its spelling, and by slug because it has no
// category id. For "Wash" alone the inactive boats row comes first in the catalog, but the active
// cars row is preferred; "wax" has no active row, so the inactive one serves.
it.each([
  ['a row', { serviceId: 'suv', package: 'Wash' }, 'car,suv'],
  ['a row of the other category', { serviceId: 'boat' }, 'boat'],
  ['a row that is gone', { serviceId: 'gone', package: 'Wash' }, ''],
  ['a name and its category', { package: 'Full Detail', category: 'Boats' }, 'boat'],
  ['a name whose category has none', { package: 'Full Detail', category: 'planes' }, 'car,suv'],
  ['a name that one category still offers', { package: 'Wash' }, 'wash'],
  ['a name that nobody offers any more', { package: 'wax' }, 'wax'],
  ['nothing', {}, ''],
])('the package known by %s', (_, known, ids) => {
  expect(String(packageRows(services, known).map(({ id }) => id))).toBe(ids)
})

describe('two packages of one name', () => {
  const index = catalogOf(services, categories)!
  const picks = [...index.values()].map(({ packages }) => packages?.get('Full Detail'))

  it('are offered as two, each at its own price', () => {
    const lines = picks.map((pick) => newItem({ services }, pick as CatalogPick, { vehicle_type: 'Car' }, '2026-05-01'))
    expect(lines).toMatchObject([
      { name: 'Full Detail', service_id: 'car', unit_price: 222, duration_minutes: 120 },
      { name: 'Full Detail', service_id: 'boat', unit_price: 111, duration_minutes: 300 },
    ])
  })

  it('are told apart on the lines that are made of them, and keep one name in all figures', () => {
    const nameOf = packageNamer(services, categories)
    const { name, service_id: serviceId } = newItem({ services, nameOf }, { serviceId: 'boat' })
    expect(name).toBe('Full Detail (Boats & yachts)')
    // The name already ends in its category. The namer recognises that ending and strips it before
    // adding it again, so naming twice gives the same text.
    expect(nameOf({ serviceId, package: name })).toBe(name)
    // With the boat row alone, one category has the name, so the stored ending is dropped.
    const alone = services.filter(({ id }) => id === 'boat')
    expect(packageNamer(alone, categories)({ serviceId, package: name })).toBe('Full Detail')
    expect(newItem({ services, nameOf }, { serviceId: 'wax' }).name).toBe('Wax')
  })

  // A name alone resolves to cars, the first category with that label; the suv row has no duration
  // and drops out, which leaves 120. A stored category steers the name to boats and 300, but
  // counts for nothing beside a service id.
  it.each([
    ['its service', { serviceId: 'boat' }, 300, 'boats'],
    ['its service, whatever was stored before', { serviceId: 'boat', category: 'cars' }, 300, 'boats'],
    ['its category, once the service is gone', { category: 'boats' }, 300, 'boats'],
    ['its name alone', {}, 120, 'cars'],
  ])('take their own time and category where a job has %s', (_, job, minutes, category) => {
    const detail = { service: 'Full Detail', vehicleType: 'Van', ...job }
    expect(durationRule(services, index)(detail)).toBe(minutes)
    expect(categoryFinder(index, services, categories)(detail)).toBe(category)
  })

  // Car and suv add up under one label. "gone" has neither row nor category to tell it apart, so
  // it keeps the bare name and a line of its own.
  it('are told apart where they stand together, and only they', () => {
    const items = ['car', 'suv', 'boat', 'gone'].map((service_id) => ({
      name: 'Full Detail',
      service_id,
      unit_price: 1,
    }))
    const wax = { name: 'Wax', service_id: 'wax', unit_price: 1 }
    const jobs = [{ total: 5, subtotal: 5, items: [...items, wax].map((item) => ({ ...item, qty: 1 })) }]
    expect(lineItemBreakdown(jobs, packageNamer(services, categories)).rows).toEqual([
      { label: 'Full Detail (Cars)', qty: 2, amount: 2 },
      { label: 'Full Detail (Boats & yachts)', qty: 1, amount: 1 },
      { label: 'Full Detail', qty: 1, amount: 1 },
      { label: 'Wax', qty: 1, amount: 1 },
    ])
  })
})

// "Boats" already matches the slug once case is ignored. An unknown slug such as "tall-ships"
// still gives a readable label, while the package's own name or an old label tells no category and
// adds nothing.
it.each([
  ['the slug of its category', 'boats', 'Full Detail (Boats & yachts)'],
  ['the name of its category', 'boats & Yachts', 'Full Detail (Boats & yachts)'],
  ['an old label of its category', 'Boats', 'Full Detail (Boats & yachts)'],
  ['the slug of a category that is gone', 'tall-ships', 'Full Detail (Tall Ships)'],
  ['its own name', 'Full Detail', 'Full Detail'],
  ['an old label of no category', 'Interior Only', 'Full Detail'],
])('an old job that was stored with %s is told apart by its category alone', (_, category, name) => {
  expect(packageNamer(services, categories)({ package: 'Full Detail', category })).toBe(name)
})

// Taken as a category, the stored text would be a second one beside cars and give "Essential
// Detail (Essential Detail)".
it('a package that only one category has is not named twice', () => {
  const nameOf = packageNamer([row('one', 'cars', 'essential')], categories)
  expect(nameOf({ package: 'Essential Detail', category: 'Essential Detail' })).toBe('Essential Detail')
})

it('what is no longer offered prices no new line, which still says what it is', () => {
  const line = newItem({ services }, { serviceId: 'wax' })
  expect(line).toMatchObject({ name: 'Wax', service_id: 'wax', unit_price: null, list_price: null })
})
