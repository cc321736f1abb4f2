/*
 * Checks how a job with its payments and invoice becomes the document that a customer reads. The
 * cases start from one shared priced example with a total of 295.99, and the `model` helper lays
 * each case's own fields over it before calling `invoiceModel` without settings. Expectations then
 * look at a part of the result: state, amounts, payment names, days, lines or the billed party.
 * Some cases depend on the current day, so their group fixes the clock and restores it afterwards.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { type InvoicePrefs, invoiceModel, type JobToInvoice } from './invoice-model.ts'
import { moneyExample } from './money-example.ts'

/**
 * Month 5 is June. The year is the current one because the expected texts, such as "Jun 12", carry
 * no year, while a date from 2020 is shown with its year.
 */
const day = (of: number) => new Date(new Date().getFullYear(), 5, of)
const around = { vehicles: [], place: '', people: [] }
const invoice = {
  id: 'i',
  number: 'INV-2026-0042',
  status: 'Sent',
  issueDate: day(12),
  dueBy: `${new Date().getFullYear()}-06-19`,
}
/**
 * 74 of 295.99 leaves 221.99 open, so this payment alone makes a job partly paid.
 */
const paid = { label: 'Deposit', amount: 74, date: day(12), method: 'Square', reference: 'sqp_12345678' }
/**
 * Together with `paid` this nets to zero: money came in and all of it went back.
 */
const wentBack = { ...paid, label: 'Refund', amount: -74 }
const refunded = { ...invoice, status: 'Refunded' }
/**
 * The merge is shallow: a case that passes `invoice` or `around` replaces the whole object, so it
 * has to spread the shared one to keep the other fields.
 */
const model = (job: Partial<JobToInvoice>, prefs?: InvoicePrefs) =>
  invoiceModel({ ...moneyExample.priced, payments: [], around, invoice, ...job }, null, prefs)

// An invoice marked Paid still reads partial while only 74 has come in, because the job's balance
// has to be zero as well. After a full refund the total decides: with 0 the job is refunded, with
// 295.99 still asked for it is unpaid again.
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

  // The total stays on the document as a record although nothing is due any more. A refund in full
  // is told before the cancellation, so the state is `refunded` and not `cancelled`.
  it('asks for nothing on a cancelled job', () => {
    const job = { payments: [paid, wentBack], invoice: refunded, status: 'Cancelled' }
    expect(model(job)).toMatchObject({ state: 'refunded', total: 295.99, due: 0 })
  })
})

// 280 - 28 + 25 + 18.99 = 295.99, and 74 paid leaves 221.99. The rows between subtotal and total
// are signed, so they can simply be added.
it('adds up to the total of the job', () => {
  const { subtotal, lines, total, due, payments } = model({ payments: [paid] })
  expect(lines).toEqual([
    { label: 'Code SPRING10', amount: -28 },
    { label: 'Travel fee', amount: 25 },
    { label: 'Tax 8%', amount: 18.99 },
  ])
  expect([subtotal, total, due]).toEqual([280, 295.99, 221.99])
  // The end of the card reference is part of the label, so the row has no `reference` of its own;
  // `toEqual` would fail on an extra one.
  expect(payments).toEqual([{ date: 'Jun 12', label: 'Deposit · Square · 12345678', amount: 74 }])
})

// The extra charge of 20 raises the total from 295.99 to 315.99. Paying the old total therefore
// leaves exactly 20 due and turns the state back to partial.
it.each([
  ['asked for', 0, 315.99, 'unpaid'],
  ['asked for once the rest was paid', 295.99, 20, 'partial'],
  ['part of what was paid', 315.99, 0, 'paid'],
])('shows a charge from the site as %s', (_, amount, due, state) => {
  const charges = [...moneyExample.priced.charges, { id: 'x', kind: 'site', name: 'Pet hair', amount: 20 }]
  const shown = model({ total: 315.99, charges, payments: [{ ...paid, amount }] })
  expect(shown).toMatchObject({ total: 315.99, due, state })
  // The charge comes last, after the tax row.
  expect(shown.lines?.at(-1)).toEqual({ label: 'Pet hair', amount: 20 })
})

// A method that equals the label isn't repeated. A refund counts as moved to store credit by its
// method or by its note, and any other note, such as "Scratch", stays off the document.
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

// 23:30 UTC is 13:30 on the same day in Honolulu but 08:30 on the next day in Tokyo, so the zone
// in the settings decides the printed day.
it('was issued on a day of the business, wherever it is read', () => {
  const issued = (timezone: string) => {
    const job = { invoice: { ...invoice, issueDate: new Date('2020-06-12T23:30:00Z') } }
    const settings = { locale_prefs: { timezone } }
    return invoiceModel({ ...moneyExample.priced, payments: [], around, ...job }, settings).meta?.issued
  }
  expect(['Pacific/Honolulu', 'Asia/Tokyo'].map(issued)).toEqual(['Jun 12, 2020', 'Jun 13, 2020'])
})

describe('the days of an invoice', () => {
  // With terms of 30 days, a document issued on Jun 20 is due on Jul 20; without a company's terms
  // the cases below expect Jun 27, seven days later.
  const company = { customerType: 'business', around: { ...around, company: { payment_terms: 'net_30' } } }
  // It has neither `sentAt` nor `dueBy`, so no due day was agreed through it.
  const receipt = { ...invoice, status: 'Paid', dueBy: null }
  // Documents that were not sent yet take today as their issue day, so the clock stands at noon on
  // Jun 20.
  beforeEach(() => void vi.useFakeTimers({ now: new Date(new Date().getFullYear(), 5, 20, 12) }))
  afterEach(() => void vi.useRealTimers())

  // A due day on the invoice itself wins over the company's terms: Jun 19, not 30 days after
  // issue. One that was sent without a due day is due on receipt. A deposit's receipt keeps its
  // own day only once nothing is owed; until then the document is dated as if it went out today.
  it.each<[string, Partial<JobToInvoice>, object]>([
    [
      'agreed with the customer',
      { ...company, invoice: { ...invoice, sentAt: 'then' } },
      { issued: 'Jun 12', due: 'Jun 19' },
    ],
    ['agreed to be none', { invoice: { ...invoice, dueBy: null, sentAt: 'then' } }, { due: 'On receipt' }],
    [
      'those of today before one is sent',
      { invoice: null, date: day(1) },
      { issued: 'Jun 20', due: 'Jun 27', serviceDate: 'Jun 1' },
    ],
    ['those of a company before one is sent', { ...company, invoice: null }, { issued: 'Jun 20', due: 'Jul 20' }],
    [
      'those of today while a deposit is all that has a receipt',
      { ...company, invoice: receipt, payments: [paid] },
      { issued: 'Jun 20', due: 'Jul 20' },
    ],
    [
      'those of the receipt once all is paid',
      { invoice: receipt, payments: [{ ...paid, amount: 295.99 }] },
      { issued: 'Jun 12' },
    ],
    ['none that was not agreed for the work', { invoice: null, date: day(1), undated: true }, { serviceDate: '' }],
  ])('are %s', (_, job, meta) => expect(model(job).meta).toMatchObject(meta))
})

it('lists lines by vehicle, and old jobs by what they have', () => {
  // The regular price of 120 is above the 100 charged, so it is shown as a sale; the 90 of the
  // second line is below it and becomes null.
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
  // Without `items` the rows come from the service and its add-ons. The dash counts as no vehicle,
  // and only the first row carries the vehicle type.
  const old = { service: '', vehicle: '—', vehicleType: 'SUV', subtotal: 80, addons: [{ name: 'Wax', price: 20 }] }
  expect(model(old).items).toMatchObject([
    { name: 'Service', sub: 'SUV', amount: 80 },
    { name: 'Wax', sub: '', amount: 20 },
  ])
})

// For a company the contact's details replace the office's even where they are empty: the contact
// has no phone, so 555 is not shown.
it('bills a company through its contact, and a person unless somebody else booked', () => {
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
  const person = { ...job, customerType: 'person' }
  expect(model(person).billTo).toEqual({ name: 'Carla Diaz', phone: '', email: 'carla@example.com' })
  // Without a contact the customer is billed, and the company row adds nothing for a person.
  expect(model({ ...person, around: { ...around, company } }).billTo).toEqual(customer)
})
