/*
 * Runs one example job through the money rules, from its first lines to a refund and a new debt,
 * and checks what each rule makes of it in exact amounts. The steps of `moneyExample` are shared
 * between the groups, so a changed figure there shows up in several of them; a case that needs
 * another job spreads a step into a new object or writes a small one. Small helpers cut results
 * down to labels and amounts, which keeps the tables readable and leaves other fields free to
 * change.
 */
import { describe, expect, it } from 'vitest'
import { moneyExample } from '../invoices/money-example.ts'
import { amountOptions, amountToCollect, type ChosenAmount, choiceAfterChange, collectSummary } from './collect.ts'
import { expectedDepositAmount } from './deposit.ts'
import * as balance from './job-balance.ts'
import { totalRows } from './job-totals.ts'
import { refundable } from './refundable.ts'

const settings = { deposit_percentage: 25 }

// Paid and due add up to the total: 74 + 221.99 = 295.99. In the last row 265.99 of 295.99 is
// paid, far more than the deposit, and the status still reads Deposit Paid, since something is
// due.
it.each([
  ['lines', 0, 280, 'Unpaid'],
  ['withCode', 0, 252, 'Unpaid'],
  ['priced', 0, 295.99, 'Unpaid'],
  ['depositPaid', 74, 221.99, 'Deposit Paid'],
  ['settled', 295.99, 0, 'Paid in Full'],
  ['priceLowered', 265.99, 0, 'Paid in Full'],
  ['owedAgain', 265.99, 30, 'Deposit Paid'],
] as const)('the example job, %s: %o paid, %o due, %s', (step, paid, due, status) => {
  const job = moneyExample[step]
  expect([balance.totalPaid(job), balance.balanceDue(job), balance.getPaymentStatus(job)]).toEqual([paid, due, status])
})

it('finds what was paid too much, tips apart', () => {
  expect(balance.surplus(moneyExample.settled)).toBe(0)
  // Only the total is replaced, the payments stay: 295.99 - 200.1 = 95.89. `toBe` compares
  // exactly, so a result that isn't rounded to cents could fail here.
  expect(balance.surplus({ ...moneyExample.settled, total: 200.1 })).toBe(95.89)
})

it('expects the same cent as a deposit that the server does', () => {
  // Every total from 0 to 599.99 is tried. The right side works in whole cents and rounds half a
  // cent up: 2 cents give (50 + 50) / 100 = 1, while 1 cent gives 0.
  const misses = Array.from({ length: 60_000 }, (_, cents) => cents).filter(
    (cents) =>
      Math.round(expectedDepositAmount({ total: cents / 100 }, settings) * 100) !== Math.floor((cents * 25 + 50) / 100),
  )
  expect(misses).toEqual([])
})

describe('totals', () => {
  const shown = (...args: Parameters<typeof totalRows>) =>
    totalRows(...args).map(({ label, amount }) => [label, amount])

  it('name everything between the lines and what is due', () => {
    // The rows add up in this order: 280 - 28 - 28.08 + 25 = 248.92, and 17.07 tax makes 265.99.
    // The tax is less than 8% of 248.92, which would be 19.91.
    expect(shown(moneyExample.priceLowered)).toEqual([
      ['Subtotal', 280],
      ['Code SPRING10', -28],
      ['Refund', -28.08],
      ['Travel fee', 25],
      ['Tax 8%', 17.07],
      ['Total', 265.99],
      ['Paid', 265.99],
      ['Amount due', 0],
    ])
  })

  // Leaves the rows between the subtotal and the total, so that a case need not state sums it
  // isn't about.
  const parts = (job: Parameters<typeof totalRows>[0], options = {}) =>
    shown(job, options).filter(([label]) => !['Subtotal', 'Total', 'Paid', 'Amount due'].includes(String(label)))

  it('tell staff alone how a discount came about and who gave it and what a fee is a part of', () => {
    const job = {
      discounts: [
        { source: 'manual', name: 'Loyalty', amount: 5, created_by: 'ann@x.test' },
        { source: 'manual', kind: 'refund', name: 'Refund', amount: 2, created_by: 'ann@x.test' },
      ],
      charges: [{ kind: 'fee', name: 'Card fee', mode: 'percent', value: 3, amount: 1.5 }],
    }
    expect(parts(job).map(([label]) => label)).toEqual(['Loyalty', 'Refund', 'Card fee'])
    const forStaff = parts(job, { forStaff: true }).map(([label]) => label)
    // Staff see the giver's address only up to the @, and no giver on a refund, though that row
    // has one as well.
    expect(forStaff).toEqual(['Manual · Loyalty (by ann)', 'Manual · Refund', 'Card fee (3%)'])
  })

  // Lines and add-ons come to 100.1, so an agreed price of 80 shows as -20.1, rounded to the cent.
  const agreed = { subtotal: 90, addonsTotal: 10.1, priceOverride: { overridePrice: 80, reason: 'Regular' } }
  const noTax = { charges: [{ kind: 'tax', value: '0.00', amount: 0 }] }
  // A tax of 0 is hidden unless asked for. Without a tax line there is no rate to name, so the
  // label is plain "Tax", and only where tax is enabled. A price adjusted to itself makes no row.
  it.each([
    ['a tax of nothing', noTax, {}, []],
    ['a tax of nothing that shall show', noTax, { showZeroTax: true }, [['Tax 0%', 0]]],
    ['no tax line', {}, { showZeroTax: true }, []],
    ['no tax line where tax is charged', {}, { showZeroTax: true, taxEnabled: true }, [['Tax', 0]]],
    ['an agreed price', agreed, {}, [['Price adjusted', -20.1]]],
    ['an agreed price for staff', agreed, { forStaff: true }, [['Price adjusted — Regular', -20.1]]],
    ['a price adjusted to itself', { subtotal: 90, priceOverride: { overridePrice: 90 } }, {}, []],
  ])('with %s', (_, job, options, rows) => expect(parts(job, options)).toEqual(rows))
})

describe('amounts to choose from', () => {
  // Writes an option as one string, with a star for the one chosen beforehand. A missing amount
  // joins as nothing, so "Custom amount" also checks that no figure comes with it.
  const offered = (job: Parameters<typeof amountOptions>[0], percent = 25) =>
    amountOptions(job, { deposit_percentage: percent }).map(({ label, amount, chosen }) =>
      [chosen ? '*' : '', label, amount].join(' ').trim(),
    )
  // A tip pays nothing off: with 5 given, the 10 is still the full amount. A deposit of 100% would
  // repeat the full amount, so it isn't offered.
  it.each([
    ['a new job', moneyExample.priced, 25, ['Deposit (25%) 74', '* Full amount 295.99', 'Custom amount']],
    ['a paid deposit', moneyExample.depositPaid, 25, ['* Remaining balance 221.99', 'Custom amount']],
    ['only a tip', { total: 10, payments: [{ label: 'Tip', amount: 5 }] }, 0, ['* Full amount 10', 'Custom amount']],
    ['a deposit of everything', { total: 10 }, 100, ['* Full amount 10', 'Custom amount']],
  ])('with %s', (_, job, percent, options) => expect(offered(job, percent)).toEqual(options))
})

describe('the chosen amount after somebody else collected the deposit', () => {
  const [before, now] = [moneyExample.priced, moneyExample.depositPaid].map((job) => amountOptions(job, {}))
  // After the deposit 221.99 is due. A typed 50 still fits and stays; 250 is more than that and
  // turns into the balance, as does the old full amount.
  it.each<[string, ChosenAmount, ChosenAmount]>([
    ['becomes the balance', { option: 'full', cents: 29599 }, { option: 'balance', cents: 22199 }],
    ['stays as typed', { option: 'custom', cents: 5000 }, { option: 'custom', cents: 5000 }],
    ['is no more than is due', { option: 'custom', cents: 25000 }, { option: 'balance', cents: 22199 }],
  ])('%s', (_, chosen, kept) => expect(choiceAfterChange(chosen, before!, now!)).toEqual(kept))

  it('keeps more than is due while nothing changed', () => {
    const chosen = { option: 'full', cents: 35000 } as const
    // The options come as a new array with the same content, so "nothing changed" can't depend on
    // the array's identity. `toBe` demands the very object back, though 350 is more than the
    // 295.99 due.
    expect(choiceAfterChange(chosen, before!, [...before!])).toBe(chosen)
  })
})

describe('what is collected on site', () => {
  const job = moneyExample.depositPaid
  // Each sheet starts from the 221.99 due. A charge that is no number adds nothing: 221.99 + 15.5
  // = 237.49. A service at 300 adds 20, one at 0 would go below zero and stops there. A typed
  // amount beats the sum, but a typed 0 counts as not typed.
  it.each([
    ['nothing changed', {}, 221.99],
    ['a charge', { charges: [{ amount: '15.5' }, { amount: 'x' }] }, 237.49],
    ['a dearer service', { servicePrice: 300 }, 241.99],
    ['a much cheaper service', { servicePrice: 0 }, 0],
    ['a typed amount', { servicePrice: 300, override: 12.5 }, 12.5],
    ['a typed amount of nothing', { override: 0 }, 221.99],
  ])('with %s', (_, sheet, amount) => expect(amountToCollect(job, sheet)).toBe(amount))

  it('adds up in its summary', () => {
    const summary = { base: 300, addons: 40, charges: 10, difference: -98.01, total: 251.99 }
    // The difference is what makes the parts meet the total: 300 + 40 + 10 - 98.01 = 251.99, which
    // is also 221.99 due + 20 for the service + 10 charged.
    expect(collectSummary({ ...job, addonsTotal: 40 }, { servicePrice: 300, charges: [{ amount: 10 }] })).toEqual(
      summary,
    )
  })
})

describe('what can go back', () => {
  // The id doubles as the time of creation, so a higher id is a newer payment.
  const payment = (id: string, amount: number, more = {}) => ({
    id,
    amount,
    created_at: id,
    status: 'completed',
    square_payment_id: `card ${id}`,
    ...more,
  })
  const refund = (payment_id: string, amount: number, status = 'completed') => ({ payment_id, amount, status })
  const cash = payment('9', 221.99, { square_payment_id: null })

  // Expected are id, amount and what is left. The last case shows the cap: the card itself has 300
  // - 20 = 280 left, but the job holds 269.99 - 20 = 249.99 without the tip, and the pending 20
  // takes it to 229.99.
  it.each([
    ['the card payment behind a newer cash receipt', [payment('1', 74), cash], [refund('1', 30)], ['1', 74, 44]],
    [
      'all but failed refunds off',
      [payment('1', 80)],
      [refund('1', 30, 'pending'), refund('1', 50, 'failed')],
      ['1', 80, 50],
    ],
    ['an older one once the newest is used up', [payment('1', 74), payment('2', 50)], [refund('2', 50)], ['1', 74, 74]],
    [
      'the newest when nothing is left',
      [payment('1', 0.3), payment('2', 50)],
      [refund('1', 0.3), refund('2', 50)],
      ['2', 50, 0],
    ],
    ['no card payment', [cash, payment('1', 74, { status: 'failed' })], [], []],
    ['no more than the job still holds', [payment('1', 300)], [refund('1', 20, 'pending')], ['1', 300, 229.99]],
  ])('%s', (_, payments, refunds, expected) => {
    const paid = [
      { label: 'Balance', amount: 269.99 },
      { label: 'Refund', amount: -20 },
      { label: 'Tip', amount: 5 },
    ]
    // Relies on the order of the card's properties: id, amount, left. No card at all becomes an
    // empty list.
    expect(Object.values(refundable(payments, refunds, [], paid).card ?? {})).toEqual(expected)
  })

  it('leaves out gift card money that went back', () => {
    const taken = { id: 'a', kind: 'redeem' }
    const rows = [taken, { id: 'b', kind: 'redeem' }, { id: 'c', kind: 'return', returned_redemption_id: 'b' }]
    // The return row names `b`, which takes that redemption out. The nulls stand for lists that
    // aren't there and count as empty.
    expect(refundable(null, null, rows, null)).toEqual({ card: undefined, giftCards: [taken] })
  })
})
