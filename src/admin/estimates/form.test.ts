import { expect, test } from 'vitest'
import type { CustomerRecord } from '../../shared/business/records/customer.ts'
import type { Row } from '../../shared/platform/database.ts'
import {
  addCatalogLine,
  addCustomLine,
  changesOf,
  chooseCustomer,
  columnsOf,
  type EstimateCatalog,
  type EstimateForm,
  emptyForm,
  errorsOf,
  formOf,
} from './form.ts'

const DAY = '2027-01-30'

function filled(...lines: Partial<EstimateForm['lines'][number]>[]): EstimateForm {
  const form = emptyForm(DAY, { valid_days: 14, comment: '' })
  form.name = 'Ann'
  for (const line of lines) Object.assign(addCustomLine(form), { name: 'Wash' }, line)
  return form
}

test('a new estimate is valid as long as the business says', () => {
  expect(filled().validUntil).toBe('2027-02-13')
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
  form.vehicleType = 'SUV'
  addCatalogLine(form, { kind: 'service', package: 'premium' }, catalog, DAY)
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
  expect({ service_description, price }).toEqual({ service_description: 'Premium Detail + Pet hair', price: 239 })
})

test.each<[string, EstimateForm, string?]>([
  ['est-name', { ...filled({}), name: ' ' }],
  ['est-email', { ...filled({}), email: 'ann@example' }],
  ['est-add', filled()],
  ['est-add', filled({ optional: true })],
  ['est-add', filled(...Array(41).fill({}))],
  ['est-x', filled({ id: 'x', name: ' ' })],
  ['est-x-price', filled({ id: 'x', cents: Number.NaN })],
  ['', { ...filled({ cents: null }, { optional: true }), email: 'ann@example.com' }],
])('%s has to be put right', (field, form) => {
  const wrong = Object.entries(errorsOf(form, true)).filter(([, message]) => message)
  expect(wrong.map(([id]) => id)).toEqual(field ? [field] : [])
})

test('whoever sees no prices cannot offer something for nothing', () => {
  expect(errorsOf(filled({ id: 'x', cents: null }), false)['est-x']).toMatch(/no price/)
})

test('typed prices stay within their bounds', () => {
  const prices = columnsOf(filled({ cents: -500 }, { cents: 100_001_00 }, { cents: null })).items
  expect(prices.map(({ price }) => price)).toEqual([0, 100_000, 0])
})

test('a customer brings their own address and only vehicle', () => {
  const form = { ...filled(), email: 'typed@example.com', vehicle: 'Typed' }
  const car = { id: 'car', display_name: 'Civic', color: 'Red', vehicle_type: 'Car' }
  const customer = { id: 'ada', full_name: 'Ada', phone: '555', email: null, vehicles: [car, car] }
  chooseCustomer(form, customer as unknown as CustomerRecord)
  expect(form).toMatchObject({ customerId: 'ada', name: 'Ada', email: '', vehicle: 'Typed', vehicleId: null })
  chooseCustomer(form, { ...customer, vehicles: [car] } as unknown as CustomerRecord)
  expect(form).toMatchObject({ vehicle: 'Civic · Red', vehicleId: 'car', vehicleType: 'Car' })
})

test('only what was changed is written, and an estimate without lines gets real ones', () => {
  const stored = (more: object) =>
    ({
      id: 'e',
      customer_name: 'Ann',
      customer_id: null,
      vehicle_id: null,
      title: null,
      price: 5,
      ...more,
    }) as Row<'proposals'>
  const base = { customer_phone: null, customer_email: null, vehicle: null, valid_until: null, notes: null }
  const row = stored({
    ...base,
    items: [{ optional: false, price: 5, name: 'Wax', id: 'a' }],
    service_description: 'Wax',
  })
  const form = formOf(row)
  expect(changesOf(row, form)).toEqual({})
  form.notes = 'Ring twice'
  expect(changesOf(row, form)).toEqual({ notes: 'Ring twice' })

  const old = stored({ ...base, items: [], service_description: 'Wax' })
  expect(changesOf(old, formOf(old))).toEqual({
    items: [expect.objectContaining({ name: 'Wax', price: 5, id: expect.not.stringMatching('legacy') })],
  })
})
