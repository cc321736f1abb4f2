import { describe, expect, it } from 'vitest'
import { type InvoicePrefs, invoiceModel, type JobToInvoice } from './invoice-model.ts'
import { moneyExample } from './money-example.ts'

const YEAR = new Date().getFullYear()
const day = (of: number) => new Date(YEAR, 5, of)
const around = { vehicles: [], place: '', people: [] }
const invoice = { id: 'i', number: 'INV-2026-0042', status: 'Sent', issueDate: day(12), dueDate: day(19) }
const paid = { label: 'Deposit', amount: 74, date: day(12), method: 'Square', reference: 'sqp_12345678' }
const wentBack = { ...paid, label: 'Refund', amount: -74 }
const refunded = { ...invoice, status: 'Refunded' }
const model = (job: Partial<JobToInvoice>, prefs?: InvoicePrefs) =>
  invoiceModel({ ...moneyExample.priced, payments: [], around, invoice, ...job }, null, prefs)

describe('the state of an invoice', () => {
  it.each([
    ['unpaid', {}],
    ['partial', { payments: [paid] }],
    ['paid', { payments: [{ ...paid, amount: 295.99 }] }],
    ['partial', { payments: [paid], invoice: { ...invoice, status: 'Paid' } }],
    ['refunded', { payments: [paid, wentBack], invoice: refunded, total: 0 }],
    ['unpaid', { payments: [paid, wentBack], invoice: refunded }],
  ])('is %s with %o', (state, job) => expect(model(job).state).toBe(state))

  it('tells that a job was cancelled with money on it', () =>
    expect(model({ payments: [paid], status: 'Cancelled' })).toMatchObject({ state: 'cancelled', due: 0 }))

  it('asks for nothing on a cancelled job', () => {
    const job = { payments: [paid, wentBack], invoice: refunded, status: 'Cancelled' }
    expect(model(job)).toMatchObject({ state: 'refunded', total: 295.99, due: 0 })
  })
})

it('adds up to the total of the job', () => {
  const { subtotal, lines, total, due, payments } = model({ payments: [paid] })
  expect(lines).toEqual([
    { label: 'Code SPRING10', amount: -28 },
    { label: 'Travel fee', amount: 25 },
    { label: 'Tax 8%', amount: 18.99 },
  ])
  expect([subtotal, total, due]).toEqual([280, 295.99, 221.99])
  expect(payments).toEqual([{ date: `Jun 12, ${YEAR}`, label: 'Deposit · Square · 12345678', amount: 74 }])
})

it.each([
  ['asked for', 'Sent', 0, 315.99, 315.99, 'unpaid'],
  ['asked for once the rest was paid', 'Sent', 295.99, 315.99, 20, 'partial'],
  ['part of what was paid', 'Paid', 315.99, 315.99, 0, 'paid'],
  ['on the receipt of a part alone', 'Paid', 74, 295.99, 221.99, 'partial'],
])('shows a charge from the site as %s', (_, status, amount, total, due, state) => {
  const adjustments = [{ description: 'Pet hair', amount: 20 }]
  const job = { invoice: { ...invoice, status, adjustments }, payments: [{ ...paid, amount }] }
  expect(model(job)).toMatchObject({ total, due, state })
})

it('names payments as customers know them', () => {
  const names = (payments: JobToInvoice['payments']) => model({ payments }).payments?.map(({ label }) => label)
  const back = { label: 'Refund', amount: -5 }
  expect(
    names([
      { label: 'Credit', method: 'Credit', amount: 5 },
      { ...back, method: 'Credit' },
      { ...back, method: 'Gift card', notes: 'Kept as store credit' },
      { ...back, method: 'Cash', notes: 'Scratch' },
    ]),
  ).toEqual(['Credit', 'Moved to store credit', 'Moved to store credit', 'Refund · Cash'])
})

it('was issued on a day of the business, wherever it is read', () => {
  const issued = (timezone: string) => {
    const job = { invoice: { ...invoice, issueDate: new Date('2020-06-12T23:30:00Z') } }
    const settings = { locale_prefs: { timezone } }
    return invoiceModel({ ...moneyExample.priced, payments: [], around, ...job }, settings).meta?.issued
  }
  expect(['Pacific/Honolulu', 'Asia/Tokyo'].map(issued)).toEqual(['Jun 12, 2020', 'Jun 13, 2020'])
})

it('tells no day that was not agreed', () => {
  const none = { id: null, number: '', issueDate: day(1), dueDate: day(12) }
  const dates = (job: Partial<JobToInvoice>) => model({ jobNumber: '048', invoice: none, date: day(12), ...job })
  expect(dates({})).toMatchObject({
    number: 'Job #048',
    meta: { due: `Jun 12, ${YEAR}`, serviceDate: `Jun 12, ${YEAR}` },
  })
  expect(dates({ undated: true })).toMatchObject({ meta: { due: 'On receipt', serviceDate: '' } })
  const company = { customerType: 'business', around: { ...around, company: { payment_terms: 'net_15' } } }
  expect(dates(company)).toMatchObject({ meta: { due: `Jun 27, ${YEAR}` } })
})

it('lists lines by vehicle, and old jobs by what they have', () => {
  const line = { kind: 'service', qty: 2, unit_price: 100, regular_price: 120 }
  const vehicles = [{ id: 'a', year: '2020', make: 'Kia', model: 'Rio', vehicle_type: 'Sedan' }]
  const items = [
    { ...line, name: 'Wash', vehicle_id: 'a' },
    { ...line, name: 'Wax', kind: 'addon', regular_price: 90 },
  ]
  expect(model({ items, around: { ...around, vehicles } }).items).toEqual([
    { group: '2020 Kia Rio · Sedan' },
    { name: 'Wash', sub: '', qty: 2, price: 100, amount: 200, regular: 120 },
    { group: 'No vehicle' },
    { name: 'Wax', sub: 'Add-on', qty: 2, price: 100, amount: 200, regular: null },
  ])
  const old = { service: '', vehicle: '—', vehicleType: 'SUV', subtotal: 80, addons: [{ name: 'Wax', price: 20 }] }
  expect(model(old).items).toMatchObject([
    { name: 'Service', sub: 'SUV', amount: 80 },
    { name: 'Wax', sub: '', amount: 20 },
  ])
})

it('bills a company through its contact', () => {
  const contact = { name: 'Carla Diaz', email: 'carla@example.com' }
  const company = { ein: '12-345', billing_address: '1 Dock Rd', payment_terms: 'net_30' }
  const customer = { name: 'Bayline', phone: '555', email: 'office@example.com' }
  const job = { customer, customerType: 'business', around: { ...around, contact, company } }
  expect(model(job).billTo).toEqual({
    name: 'Bayline',
    company: 'Bayline',
    attention: 'Carla Diaz',
    phone: '',
    email: 'carla@example.com',
    address: '1 Dock Rd',
    ein: '12-345',
    terms: 'Net 30',
  })
  expect(model({ ...job, customerType: 'person' }).billTo).toEqual(customer)
})
