/*
 * Checks the rules of the estimate form without a screen or a database: what a new form holds, how
 * catalog prices enter it, what counts as an error, what a chosen customer brings along, and what
 * an edit writes. Most tests fill a form through `filled`, change it with the functions that the
 * editor uses too, and then look at the form or at the columns it becomes. The edit tests start
 * from a stored row instead and compare it with a later state of that row.
 */
import { describe, expect, test } from 'vitest'
import type { CustomerRecord } from '../../shared/business/records/customer.ts'
import type { Row } from '../../shared/platform/database.ts'
import { Changes } from '../../shared/rules/values/changes-since.ts'
import {
  addCatalogLine,
  addCustomLine,
  changesOver,
  chooseContact,
  chooseCustomer,
  columnsOf,
  EDIT,
  type EstimateCatalog,
  type EstimateForm,
  emptyForm,
  errorsOf,
  formOf,
  pricesFor,
} from './form.ts'

/**
 * A fixed day, so that sales and validity don't depend on when the tests run.
 */
const DAY = '2027-01-30'

/**
 * Without overrides a line is one Wash without a price, included and not optional. With the name
 * set, a form with such a line has no errors, so a test sees just the one it makes.
 */
function filled(...lines: Partial<EstimateForm['lines'][number]>[]): EstimateForm {
  const form = emptyForm(DAY, { valid_days: 14, comment: '' })
  form.name = 'Ann'
  for (const line of lines) Object.assign(addCustomLine(form), { name: 'Wash' }, line)
  return form
}

test('a new estimate is valid as long as the business says', () => {
  // Fourteen days from 30 January run over the end of the month: two to 1 February, twelve more to
  // the 13th.
  expect(filled().validUntil).toBe('2027-02-13')
  // Zero days mean no expiry, which is an empty date and not today's.
  expect(emptyForm(DAY, { valid_days: 0, comment: 'Hi' })).toMatchObject({ validUntil: '', notes: 'Hi' })
})

test('catalog items enter at the price of the day', () => {
  const sale = { price: 240, sale_price: 199, sale_on: true, included_items: ['Wash', 'Wax'], taxable: false }
  const catalog = {
    services: [
      { id: 'van', package: 'premium', vehicle_type: 'Van', price: 300 },
      { id: 'suv', package: 'premium', vehicle_type: 'SUV', ...sale },
    ],
    addons: [{ id: 'hair', name: 'Pet hair', price: 40, price_varies: true, sale_price: 30, sale_on: true }],
  } as unknown as EstimateCatalog
  const form = filled()
  // The size has to stand before the service is added, as it picks the row: 'suv' at 199 and not
  // 'van' at 300.
  form.vehicleType = 'SUV'
  addCatalogLine(form, { kind: 'service', package: 'premium' }, catalog, DAY)
  // A varying price gives the item none of its own, so the line starts at the add-on's 40. Its
  // sale price of 30 is not used.
  addCatalogLine(form, { kind: 'addon', addonId: 'hair' }, catalog, DAY)
  const { items, service_description, price } = columnsOf(form)
  expect(items).toEqual([
    {
      id: expect.any(String),
      name: 'Premium Detail',
      description: 'Wash, Wax',
      qty: 1,
      price: 199,
      regular_price: 240,
      optional: false,
      service_id: 'suv',
      taxable: false,
    },
    {
      id: expect.any(String),
      name: 'Pet hair',
      description: null,
      qty: 1,
      price: 40,
      optional: false,
      addon_id: 'hair',
      taxable: true,
    },
  ])
  // Without a title the names of the included lines are joined, and the price is 199 + 40.
  expect({ service_description, price }).toEqual({ service_description: 'Premium Detail + Pet hair', price: 239 })
})

test('another vehicle brings the prices of its size, where there are some', () => {
  const row = (id: string, name: string, vehicle_type: string, price: number | null, category = 'cars') => ({
    ...{ id, package: name, vehicle_type, price, category },
  })
  const services = [
    row('suv', 'Premium', 'SUV', 378.99),
    row('car', 'Premium', 'Car', 288.99),
    row('boat', 'Premium', 'Car', 900, 'boats'),
    row('wax', 'Wax', '', 50),
    row('wash', 'Wash', 'SUV', 40),
    row('wash-car', 'Wash', 'Car', null),
  ]
  const catalog = { services, addons: [] } as unknown as EstimateCatalog
  // Just the first one changes. 'car' has that size already, 'wax' is the same for all sizes,
  // 'wash' has no price for a car, one line has no service, and 'gone' is not in the catalog. The
  // boat row has the same package and size but another category, so its 900 must not be taken.
  const ids = ['suv', 'car', 'wax', 'wash', undefined, 'gone']
  const { lines } = filled(...ids.map((id) => ({ id: `${id}`, ...(id && { service_id: id }), cents: 1 })))
  expect(pricesFor(lines, 'Car', catalog, DAY)).toEqual([
    { id: 'suv', service_id: 'car', cents: 288_99, regular_price: null },
  ])
})

// Each case names the one field that must complain; an empty name means that none may. The 41
// lines are one more than allowed, and the last case shows that an item of one's own may go
// without a price.
test.each<[string, EstimateForm, string?]>([
  ['est-name', { ...filled({}), name: ' ' }],
  ['est-email', { ...filled({}), email: 'ann@example' }],
  ['est-add', filled()],
  ['est-add', filled({ optional: true })],
  ['est-add', filled(...Array(41).fill({}))],
  ['est-x', filled({ id: 'x', name: ' ' })],
  ['est-x-price', filled({ id: 'x', cents: Number.NaN })],
  // A discount is no item.
  ['est-x-price', filled({ id: 'x', cents: -15_00 })],
  ['est-x-price', filled({ id: 'x', cents: 100_001_00 })],
  ['est-x-qty', filled({ id: 'x', qty: '100' })],
  ['est-x-qty', filled({ id: 'x', qty: '1.5' })],
  ['est-x-price', filled({ id: 'x', cents: null, service_id: 'wax' })],
  ['', { ...filled({ cents: null }, { optional: true }), email: 'ann@example.com' }],
])('%s has to be put right', (field, form) => {
  // `errorsOf` has an entry for every field it checks, with empty text where all is well, so those
  // are taken out first.
  const wrong = Object.entries(errorsOf(form, true)).filter(([, message]) => message)
  expect(wrong.map(([id]) => id)).toEqual(field ? [field] : [])
})

test('whoever sees no prices cannot offer something for nothing', () => {
  // The message stands at the line itself and not at its price, where somebody who sees no prices
  // would miss it.
  expect(errorsOf(filled({ id: 'x', cents: null }), false)['est-x']).toMatch(/no price/)
})

test('a customer brings their own address and only vehicle', () => {
  const form = { ...filled(), email: 'typed@example.com', vehicle: 'Typed' }
  const car = { id: 'car', display_name: 'Civic', color: 'Red', vehicle_type: 'Car' }
  // Two vehicles leave the choice open, so the typed one stays. The typed address goes even though
  // this customer has none, as it might be somebody else's.
  const customer = { id: 'ada', full_name: 'Ada', phone: '555', email: null, vehicles: [car, car] }
  chooseCustomer(form, customer as unknown as CustomerRecord)
  expect(form).toMatchObject({ customerId: 'ada', name: 'Ada', email: '', vehicle: 'Typed', vehicleId: null })
  chooseCustomer(form, { ...customer, vehicles: [car] } as unknown as CustomerRecord)
  expect(form).toMatchObject({ vehicle: 'Civic · Red', vehicleId: 'car', vehicleType: 'Car' })
  // Another customer, but the chosen car is in their list as well, so it stays chosen.
  chooseCustomer(form, { ...customer, id: 'bo' } as unknown as CustomerRecord)
  expect(form).toMatchObject({ vehicleId: 'car' })
  const truck = { id: 'truck', display_name: 'F-150', vehicle_type: null }
  // Now the chosen car is not in the list and is cleared with its text and size. With two trucks,
  // none takes its place.
  chooseCustomer(form, { ...customer, id: 'cy', vehicles: [truck, truck] } as unknown as CustomerRecord)
  expect(form).toMatchObject({ vehicle: '', vehicleId: null, vehicleType: '' })
})

test('a company is reached through its contacts, and its job follows its address', () => {
  const [ann, bo] = [
    { id: 'ann', name: 'Ann', phone: '1', email: 'ann@acme.test', is_main: true },
    { id: 'bo', name: 'Bo', phone: null, email: 'bo@acme.test' },
  ]
  const own = { phone: '9', email: 'office@acme.test', address: '1 Dock Rd' }
  const company = {
    ...own,
    id: 'acme',
    full_name: 'Acme',
    customer_type: 'business',
    vehicles: [],
    contacts: [bo, ann],
  }
  const form = { ...filled({}), discountPercent: 5 }
  chooseCustomer(form, company as unknown as CustomerRecord)
  const to = { customer_name: 'Acme', contact_id: 'ann', customer_phone: '1', customer_email: 'ann@acme.test' }
  // The address equals the company's own, so null is stored and the job can follow it. The
  // discount of 5 belonged to no customer or a former one and falls to 0.
  expect(columnsOf(form)).toMatchObject({ ...to, service_address: null, fleet_discount_percent: 0 })
  chooseContact(form, company as unknown as CustomerRecord, 'bo')
  form.address = '2 Pier Rd'
  // Bo has no phone, and the company's 9 must not be shown as his.
  expect(columnsOf(form)).toMatchObject({ contact_id: 'bo', customer_phone: null, service_address: '2 Pier Rd' })
})

describe('an edit', () => {
  const wash = { id: 'a', name: 'Wash', description: null, qty: 1, price: 40, optional: false }
  const wax = { ...wash, id: 'b', name: 'Wax', price: 60 }
  const row = {
    ...{ id: '1-12345678', customer_name: 'Ann', customer_id: null, vehicle_id: null, title: null, price: 100 },
    ...{ items: [wash, wax], service_description: 'Wash + Wax' },
  } as unknown as Row<'proposals'>
  // Follows the edit from the row as it was opened; the later row comes in through `changesOver`.
  const editOf = (opened: Row<'proposals'>) => new Changes(formOf(opened), EDIT)

  test('writes only what was changed', () => {
    const edit = editOf(row)
    expect(changesOver(edit, row)).toEqual({})
    edit.form.notes = 'Ring twice'
    expect(changesOver(edit, row)).toEqual({ notes: 'Ring twice' })
  })

  test('leaves the items that somebody else changed, and counts them', () => {
    const edit = editOf(row)
    edit.form.lines[0]!.cents = 45_00
    const polish = { ...wash, id: 'c', name: 'Polish', price: 90 }
    // Meanwhile somebody doubled the wash, took the wax off and added a polish. The new price of
    // 45 joins the quantity of 2, the wax stays gone, and the price becomes 2 × 45 + 90 = 180.
    const now = { ...row, items: [{ ...wash, qty: 2 }, polish] }
    expect(changesOver(edit, now)).toEqual({ items: [{ ...wash, qty: 2, price: 45 }, polish], price: 180 })
  })

  test('gives an estimate without lines a real one', () => {
    const old = { ...row, items: [], service_description: 'Wax' }
    // Nothing was typed, yet the line is written. Its id is made from the last eight characters of
    // the estimate's own, so opening the same estimate again gives the same id.
    const items = [expect.objectContaining({ name: 'Wax', price: 100, id: 'i12345678' })]
    expect(changesOver(editOf(old), old)).toEqual({ items })
  })
})
