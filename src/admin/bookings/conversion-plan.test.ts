import { describe, expect, it } from 'vitest'
import { mapBookingRow } from '../../shared/business/records/booking.ts'
import { priceFarAbove } from './booked-lines.ts'
import { depositOf, type Redemption } from './booking-deposit.ts'
import { knownVehicle, newCustomer, newJob, newLines, newVehicle } from './conversion-plan.ts'

const ID = '11111111-1111-4111-8111-111111111111'
const OTHER = '22222222-2222-4222-8222-222222222222'

const request = (row: object = {}) =>
  mapBookingRow({
    id: ID,
    full_name: 'Ana Ruiz',
    address: '4 Elm St',
    vehicle: '2021 Toyota Camry',
    package: 'premium',
    service_date: '2026-03-08',
    service_time: '9:00 AM',
    subtotal: 200,
    addons_total: 50,
    total: 250,
    addons: [{ id: null, name: 'Wax', price: 50 }],
    ...row,
  } as never)

const taken: Redemption = { amount: -30, kind: 'redeem', place: 'booking', job_id: null, returned: false }

describe('the deposit', () => {
  const both = { deposit: 62.5, square_payment_id: 'sqp', gift_card_redemption_id: OTHER, gift_card_amount: 30 }
  it.each([
    ['nothing was paid', { deposit: 62.5 }, null, 0, 0],
    ['by card alone', { deposit: 62.5, square_payment_id: 'sqp' }, null, 0, 62.5],
    ['by gift card alone', { deposit: 30, gift_card_redemption_id: OTHER, gift_card_amount: 30 }, taken, 30, 0],
    ['by both', both, taken, 30, 32.5],
    ['the job holds the gift part already', both, { ...taken, job_id: ID }, 30, 32.5],
    ['another job holds the gift part', both, { ...taken, job_id: OTHER }, 0, 32.5],
    ['the gift part went back to the card', both, { ...taken, returned: true }, 0, 32.5],
    ['the ledger knows nothing of a gift part', both, null, 0, 32.5],
    ['the booking claims less than the ledger', { ...both, gift_card_amount: 5 }, taken, 30, 32.5],
    ['the booking claims more than it paid', { ...both, gift_card_amount: 900 }, taken, 30, 0],
  ])('%s', (_, row, redemption, gift, card) => {
    expect(depositOf(request(row), redemption, ID)).toEqual({ gift, card, total: gift + card })
  })
})

it('a customer without a mail address shares none with the next one', () => {
  const defaults = { default_reminders: true, default_offers: true }
  expect(newCustomer(request({ email: ' ' }), defaults)).toMatchObject({ email: null, phone: null })
})

describe('the job', () => {
  const unpaid = { gift: 0, card: 0, total: 0 }
  const customer = { id: OTHER }

  it('keeps the booked money, day and address', () => {
    expect(newJob(request(), customer, { gift: 30, card: 32.5, total: 62.5 })).toMatchObject({
      customer_id: OTHER,
      service_date: '2026-03-08',
      service_address: '4 Elm St',
      location_type: 'field',
      total: 250,
      deposit: 62.5,
      balance_due: 187.5,
      payment_status: 'Deposit Paid',
    })
  })

  it("follows the customer's own address when that is where they booked", () => {
    const placeFor = (address: string) => newJob(request(), { id: OTHER, address }, unpaid).service_address
    expect(['4 Elm St ', '9 Oak Ave'].map(placeFor)).toEqual([null, '4 Elm St'])
  })

  it('is done at the shop when the booking names one, or nothing else is possible', () => {
    expect(newJob(request({ location_type: 'shop', shop_id: OTHER }), customer, unpaid)).toMatchObject({
      location_type: 'shop',
      shop_id: OTHER,
      service_address: null,
    })
    expect(newJob(request({ location_type: 'shop', shop_id: null }), customer, unpaid)).toMatchObject({
      location_type: 'field',
      shop_id: null,
      service_address: '4 Elm St',
    })
    // The office chooses among several shops.
    expect(newJob(request(), customer, unpaid, [], true)).toMatchObject({
      location_type: 'shop',
      service_address: null,
    })
  })
})

it.each([
  ['less than half', 'Sedan', 99, 200],
  ['half of it', 'Sedan', 100, null],
  ['less than half of the price for another type', 'SUV', 149, 300],
  ['a service without a price for the type', 'Boat', 1, null],
])('tells of a price far below the catalog: %s', (_, vehicle_type, subtotal, expected) => {
  const row = (type: string, price: number) => ({ id: `${type}-1`, package: 'Premium', vehicle_type: type, price })
  const catalog = { services: [row('Sedan', 200), row('SUV', 300)] }
  const booked = request({ service_id: 'Sedan-1', vehicle_type, subtotal })
  expect(priceFarAbove(booked, catalog, '2026-03-01')).toBe(expected)
})

it("finds the customer's vehicle by how it reads, else makes one that old readers understand", () => {
  const camry = { id: OTHER, year: '2021', make: 'Toyota', model: 'Camry' } as never
  expect(knownVehicle(request({ vehicle: ' 2021 toyota camry' }), [camry])).toBe(camry)
  expect(knownVehicle(request({ vehicle: '2021 Toyota' }), [camry])).toBeUndefined()
  expect(newVehicle(request(), OTHER, true)).toMatchObject({
    display_name: '2021 Toyota Camry',
    year: '2021',
    is_default: true,
  })
  expect(newLines(request(), OTHER, {}).map((line) => [line.name, line.unit_price, line.vehicle_id])).toEqual([
    ['premium', 200, OTHER],
    ['Wax', 50, OTHER],
  ])
})
