/*
 * Runs the apps' money code against a real test server and its database, and checks that amounts
 * agree and that nothing is charged, paid or written twice. One server and one signed-in owner
 * serve all tests, while newJob gives them jobs of their own, worth $280. A test sets switches
 * with go to spoil a coming request, makes the call, and often repeats it with the same id, which
 * is what marks it as the same act. The modules are loaded in beforeAll, once the server's address
 * is known.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import WebSocket from 'ws'
import { moneyExample } from '../../src/shared/rules/invoices/money-example.ts'
import { balanceDue, getPaymentStatus } from '../../src/shared/rules/money/job-balance.ts'
import { totalRows } from '../../src/shared/rules/money/job-totals.ts'
import { ADDON, CUSTOMER, PASSWORD, SERVICE } from '../seed/ids.ts'
import { type TestServer, testServer } from './test-server.ts'

/** The apps' own calls against this server, with answers that get lost on the way. */

vi.mock('../../src/shared/platform/config.ts', () => {
  const settings = { business_id: 'demo', deposit_percentage: 25 }
  return { APP_CONFIG: { businessId: 'demo', settings }, ownSettings: () => settings }
})
/**
 * vi.mock is moved above the imports, so what its factory uses is made with vi.hoisted; a plain
 * const might not exist yet.
 */
const showToast = vi.hoisted(() => vi.fn())
vi.mock('../../src/shared/ui/layers/toast.ts', () => ({ showToast }))

/**
 * Imported on call and not at the top, so that the modules first run when the address and
 * WebSocket are already stubbed. The attempts keep a name of their own instead of being spread
 * among the rest.
 */
const load = async () => ({
  ...(await import('../../src/shared/business/backend.ts')),
  ...(await import('../../src/shared/business/jobs.ts')),
  ...(await import('../../src/shared/business/store.ts')),
  ...(await import('../../src/shared/money/write.ts')),
  ...(await import('../../src/shared/money/price-calls.ts')),
  ...(await import('../../src/shared/money/money-calls.ts')),
  ...(await import('../../src/shared/money/card-charge.ts')),
  ...(await import('../../src/shared/money/refund-choice.ts')),
  ...(await import('../../src/shared/money/payable-invoice.ts')),
  attempts: await import('../../src/shared/money/attempts.ts'),
})

let server: TestServer
let app: Awaited<ReturnType<typeof load>>

beforeAll(async () => {
  server = await testServer('demo')
  vi.stubEnv('VITE_BACKEND_URL', server.origin)
  vi.stubGlobal('WebSocket', WebSocket)
  app = await load()
  // The sign-in returns its error instead of throwing it. Without the throw below, the tests would
  // go on signed out and fail far from the cause.
  const { error } = await app.db.auth.signInWithPassword({ email: 'owner@example.com', password: PASSWORD })
  if (error) throw error
})
afterAll(() => server.close())
beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => undefined)
})

/**
 * The tests count on a switch being used up by the request it hits, so that the next try goes
 * through.
 */
const go = (switches: Record<string, string>) => server.control('switches', switches)

/** A detail of $240 and $40 of untaxed pet hair. */
async function newJob(): Promise<string> {
  // The customer gets the same id as the job. Tests below rely on it where they pass a job's id as
  // customer_id.
  const id = randomUUID()
  await app.db.from('customers').insert({ id, full_name: 'Ann', email: 'ann@example.com' }).throwOnError()
  await app.db.from('jobs').insert({ id, status: 'Confirmed', customer_id: id }).throwOnError()
  const p_items = [
    { kind: 'service', service_id: SERVICE.ceramic, name: 'Full Detail', unit_price: 240 },
    { kind: 'addon', addon_id: ADDON.untaxed, name: 'Pet hair', unit_price: 40 },
  ]
  await app.db.rpc('job_save_items', { p_job: id, p_items }).throwOnError()
  // Items saved through the database are not yet in the app's store, where jobOn looks.
  await app.loadJob(id)
  return id
}

const jobOn = (id: string) => app.findJob(id)!
const shown = (job: Parameters<typeof totalRows>[0]) => totalRows(job).map(({ label, amount }) => [label, amount])
/**
 * Cards are charged in cents and cash is counted in dollars: 7400 here is 74 there. An id is given
 * where a test wants to repeat the same charge.
 */
const charge = (cents: number, id: string = randomUUID()) => ({ id, cents, token: 'cnon:card-nonce-ok' })
const cash = (amount: number, id: string = randomUUID()) => ({ id, amount, method: 'Cash' as const, type: 'Balance' })

/** What the page works out is what the database has stored. */
async function agrees(id: string): Promise<void> {
  const { data } = await app.db.from('jobs').select('balance_due,payment_status').eq('id', id)
  expect(data).toEqual([{ balance_due: balanceDue(jobOn(id)), payment_status: getPaymentStatus(jobOn(id)) }])
}

// Both modes share the way up to the refund and part there: the price goes down, or the money is
// owed again.
it.each(['lower_price', 'owed_again'] as const)(
  'the example job comes out as every screen shows it, %s',
  async (mode) => {
    const id = await newJob()
    const stands = (step: keyof typeof moneyExample) =>
      expect(shown(jobOn(id)), step).toEqual(shown(moneyExample[step]))
    await stands('lines')
    // Typed in small letters and with a space, the code is still found. Ten percent of 280 is 28.
    expect(await app.applyCode(id, { id: randomUUID(), code: 'spring 10' })).toBe(28)
    await stands('withCode')
    await app.addFee(id, { id: randomUUID(), name: 'Travel fee', mode: 'fixed', value: 25 })
    await app.setTax(id, 8)
    await stands('priced')
    // With the cash below, 74 + 221.99 makes 295.99. The deposit of 25% is 73.9975, so $74.00.
    expect(await app.chargeCard(id, charge(7400))).toMatchObject({ amount: 74, recorded: true })
    await stands('depositPaid')
    expect(jobOn(id).payments[0]).toMatchObject({ label: 'Deposit' })
    await app.collectByHand(id, cash(221.99))
    const tip = { job_id: id, amount: 20, payment_method: 'Cash', payment_type: 'Tip' }
    await app.db.from('payments').insert(tip).throwOnError()
    // The tip was inserted past the app's own calls, so the job has to be loaded again to show it.
    await app.loadJob(id)
    await stands('settled')

    const { card } = await app.readRefundable(id)
    // Neither the cash nor the tip counts here: the card took 74, so no more than that can go back
    // to it.
    expect(card).toMatchObject({ amount: 74, left: 74 })
    const refund = { id: randomUUID(), payment_id: card!.id, amount: 30, reason: 'A scratch', mode }
    expect(await app.refundCard(id, refund)).toEqual({ mode, recorded: true })
    await stands(mode === 'lower_price' ? 'priceLowered' : 'owedAgain')
    // 74 less the 30 refunded, in both modes.
    expect((await app.readRefundable(id)).card).toMatchObject({ left: 44 })
  },
)

describe('a lost answer', () => {
  interface Case {
    name: string
    switches: Record<string, string>
    /** What has to stand before. */
    before?: (job: string) => Promise<unknown>
    /**
     * Called twice with the same id; the second call must find the first and change nothing.
     */
    call: (job: string, id: string) => Promise<unknown>
    /**
     * What both calls resolve to. Left out, they are expected to give undefined.
     */
    answer?: unknown
    /**
     * In dollars, after the call: the last row that the job's totals show.
     */
    due: number
    /** What the job's activity says of it. */
    line?: string
  }
  // The gift card takes the job's id as its own, so that the case below can name it without
  // looking it up.
  const gift = async (job: string) => {
    const card = { id: job, customer_id: job, name: 'Gift', initial_amount: 100 }
    await app.db.from('gift_cards').insert(card).throwOnError()
  }
  const credit = (job: string) => app.addCredit(job, { id: randomUUID(), amount: 50, reason: 'Late arrival' })
  const cases: Case[] = [
    {
      name: 'of a fee',
      switches: { 'rpc:job_charge_add': 'lost' },
      // 280 + 25 = 305.
      call: (job, id) => app.addFee(job, { id, name: 'Travel fee', mode: 'fixed', value: 25 }),
      due: 305,
    },
    {
      name: 'of a tax',
      switches: { 'rpc:job_tax_set': 'lost' },
      // The tax falls on the 240 and not on the pet hair: 24 more makes 304. It needs no id, since
      // setting the same rate twice comes to the same.
      call: (job) => app.setTax(job, 10),
      due: 304,
    },
    {
      name: 'of a discount',
      switches: { 'rpc:job_discount_add_manual': 'lost' },
      call: (job, id) => app.addDiscount(job, { id, name: 'Loyalty', kind: 'fixed', value: 15 }),
      due: 265,
      line: 'Discount added — Loyalty ($15.00 off)',
    },
    {
      name: 'of a code',
      switches: { 'rpc:job_discount_apply_code': 'lost' },
      call: (job, id) => app.applyCode(job, { id, code: 'SPRING10' }),
      answer: 28,
      due: 252,
      line: 'Code SPRING10 applied — −$28.00',
    },
    {
      name: 'of cash',
      switches: { 'rest:payments': 'lost' },
      call: (job, id) => app.collectByHand(job, cash(80, id)),
      due: 200,
      line: 'Payment recorded — $80.00 via Cash',
    },
    {
      name: 'of a card',
      switches: { charge: 'lost' },
      // The full answer is expected although the server's own was lost, so the amount and the
      // reference have to come from the job.
      call: (job, id) => app.chargeCard(job, charge(8000, id)),
      answer: { amount: 80, recorded: true, reference: expect.stringMatching(/^sqp_/) },
      due: 200,
      line: 'Payment recorded — $80.00 via Square',
    },
    {
      name: 'of a gift card',
      switches: { 'fn:gift-cards': 'lost' },
      before: gift,
      // Asks for 500 from a card that holds 100: it gives the 100 it has, and 180 stay due.
      call: (job, id) => app.redeemGiftCard(job, { id, amount: 500, giftCardId: job }),
      answer: 100,
      due: 180,
      line: 'Payment recorded — $100.00 via Gift card',
    },
    {
      name: 'of store credit',
      switches: { 'rpc:job_credit_apply': 'lost' },
      before: credit,
      // Asks for 70 where the credit is 50: 50 are used, and 230 stay due.
      call: (job, id) => app.useCredit(job, { id, amount: 70 }),
      answer: 50,
      due: 230,
    },
    {
      name: 'of a surplus',
      switches: { 'rpc:job_overpayment_to_credit': 'lost' },
      // 300 in cash on a job of 280 leaves a surplus of 20, which becomes credit; the due is then
      // 0.
      before: (job) => app.collectByHand(job, cash(300)),
      call: (job, id) => app.moveSurplusToCredit(job, { id }),
      answer: 20,
      due: 0,
    },
  ]

  it.each(cases)('$name is found on the job, and a repeated call does nothing again', async (example) => {
    const { switches, before, call, answer, due, line } = example
    const job = await newJob()
    await before?.(job)
    const lines = async () => {
      const log = app.db.from('activity_log').select('message').eq('entity_id', job).order('created_at')
      const { data } = await log.throwOnError()
      // Cuts off the part that names the job: "Job #7 · Full Detail — Discount added — Loyalty"
      // becomes "Discount added — Loyalty". Only the first dash counts, as the rest may hold more.
      return data.map(({ message }) => message.slice(message.indexOf('— ') + 2))
    }
    // Taken after the preparation, whose own lines are not what the case is about.
    const known = await lines()
    const id = randomUUID()
    await go(switches)
    expect(await call(job, id)).toEqual(answer)
    // Proves that the answer really got lost; otherwise the case would pass without testing
    // anything.
    expect(console.warn).toHaveBeenCalledWith('[business] no answer:', expect.anything())
    const state = () =>
      JSON.stringify([jobOn(job).payments, jobOn(job).discounts, jobOn(job).charges, jobOn(job).total])
    // Kept as text before the repeat, so that a second payment, discount or charge would show as a
    // difference.
    const once = state()
    expect(shown(jobOn(job)).at(-1)).toEqual(['Amount due', due])
    expect(await call(job, id)).toEqual(answer)
    // Loaded from the database before comparing, because a double might be stored there without
    // the app's store knowing.
    await app.loadJob(job)
    expect(state()).toBe(once)
    // The list is compared whole: one new line, not two, and none where the case names none.
    await vi.waitFor(async () => expect(await lines()).toEqual([...known, ...(line ? [line] : [])]))
  })

  it('after which the job can not be read either is sent again, and nothing else moves until it is known', async () => {
    const job = await newJob()
    const [first, other] = [cash(50), cash(60)]
    const dialog = { title: 'Collect Payment', setError: vi.fn() }
    const press = (payment: typeof first) => app.moveMoney(job, () => app.collectByHand(job, payment), dialog)
    // The payment is saved but its answer lost, and the job can't be read to find out: the app is
    // left not knowing.
    await go({ 'rest:payments': 'lost', 'rest:jobs': '500' })
    // Not awaited, so that the other payment is pressed while this one is still being checked.
    const pressed = press(first)
    await expect(press(other)).rejects.toMatchObject({ message: expect.stringMatching(/still being checked/) })
    await pressed
    expect(dialog.setError.mock.calls).toEqual([['Checking whether it was recorded…']])
    await press(other)
    // The first was sent again and yet stands once; the other went through as soon as the first
    // was known.
    expect(jobOn(job).payments.map(({ amount }) => amount)).toEqual([50, 60])
  })

  interface Worded {
    what: string
    switches: Record<string, string>
    /**
     * Called with 0 and then with 1, which picks the wording and the amount: 20 at first, 21 the
     * second time.
     */
    press: (job: string, id: string, at: number) => Promise<unknown>
    stands: (job: string) => unknown
    expected: unknown[]
  }
  const words = ['Late arrival', 'Arrived an hour late']
  const worded: Worded[] = [
    {
      what: 'a fee',
      switches: { 'rpc:job_charge_add': 'lost', 'rest:jobs': '500' },
      press: (job, id, at) => app.addFee(job, { id, name: words[at]!, mode: 'fixed', value: 20 + at }),
      // One fee is left, with the second wording and 21: the same id writes over the first instead
      // of adding to it.
      stands: (job) => jobOn(job).charges.map(({ name, value }) => [name, value]),
      expected: [[words[1], 21]],
    },
    {
      what: 'a discount',
      switches: { 'rpc:job_discount_add_manual': 'lost', 'rest:jobs': '500' },
      press: (job, id, at) => app.addDiscount(job, { id, name: words[at]!, kind: 'fixed', value: 20 + at }),
      stands: (job) => jobOn(job).discounts.map(({ name, amount }) => [name, amount]),
      expected: [[words[1], 21]],
    },
    {
      what: 'an invoice',
      switches: { 'rest:invoices': 'lost', 'rest:jobs': '500' },
      press: (job, id, at) =>
        app.sendPayableInvoice(jobOn(job), { id, amount: 280, comment: words[at]!, channel: 'link' }),
      stands: (job) => jobOn(job).invoiceHistory.map(({ comment }) => comment),
      expected: [words[1]],
    },
    {
      what: 'store credit',
      switches: { 'rpc:customer_credit_add': 'lost' },
      press: (job, id, at) => app.addCredit(job, { id, amount: 20 + at, reason: words[at]! }),
      // Read from the database by customer, whose id is the job's.
      stands: async (job) =>
        (await app.db.from('customer_credits').select('reason,amount').eq('customer_id', job)).data,
      // A ledger isn't written anew.
      expected: [{ reason: words[0], amount: 20 }],
    },
  ]
  it.each(worded)('of $what leaves one, also when it is worded anew', async ({ switches, press, stands, expected }) => {
    const [job, id] = [await newJob(), randomUUID()]
    await go(switches)
    // The first try was saved, but with its answer lost the app can't say so, and the person is
    // told that it may have been.
    await expect(press(job, id, 0)).rejects.toThrow('No answer. It may have been saved.')
    await press(job, id, 1)
    expect(await stands(job)).toEqual(expected)
  })

  it('of a refund gives the money back once', async () => {
    const job = await newJob()
    await app.chargeCard(job, charge(28000))
    const { card } = await app.readRefundable(job)
    // The id is made outside the loop, so both rounds ask for the same refund.
    const refund = { id: randomUUID(), payment_id: card!.id, amount: 30, reason: 'Late', mode: 'owed_again' as const }
    await go({ 'fn:square-refund': 'lost' })
    for (let time = 0; time < 2; time++) {
      expect(await app.refundCard(job, refund)).toEqual({ mode: 'owed_again', recorded: true })
    }
    // 280 - 30 = 250. A refund made twice would leave 220.
    expect((await app.readRefundable(job)).card).toMatchObject({ left: 250 })
    // Another console saw the payment before that.
    await expect(app.refundCard(job, { ...refund, id: randomUUID(), left: 280 })).rejects.toMatchObject({
      message: 'Money went back on this payment meanwhile. Check what is left, then try again.',
      answered: true,
    })
    // A new id, so this is a refund of its own: 300 is more than the 250 left. "answered" is true
    // because the server refused it, so nothing remains uncertain.
    await expect(app.refundCard(job, { ...refund, id: randomUUID(), amount: 300 })).rejects.toMatchObject({
      message: 'Only $250.00 is left to refund on this payment.',
      answered: true,
    })
  })
})

it('a refund that could not be recorded is not offered again, and is recorded a moment later', async () => {
  const job = await newJob()
  await app.chargeCard(job, charge(28000))
  const { card } = await app.readRefundable(job)
  // The money goes back to the card, but writing it down on the job fails.
  await go({ refund: 'unrecorded' })
  const refund = { id: randomUUID(), payment_id: card!.id, amount: 280, reason: 'Late', mode: 'lower_price' as const }
  expect(await app.refundCard(job, refund)).toMatchObject({ recorded: false, warning: expect.any(String) })
  // Nothing is left although the job shows no refund yet; counting by the job's payments alone
  // would offer the 280 again.
  expect((await app.readRefundable(job)).card).toMatchObject({ left: 0 })
  // A refund is a payment with a negative amount. It is polled for, as it is recorded later
  // without another call from here.
  await vi.waitFor(async () => expect((await app.loadJob(job)).payments.at(-1)).toMatchObject({ amount: -280 }), 5_000)
  const { data } = await app.db.from('activity_log').select('message').eq('entity_id', job).like('message', '%Refund%')
  // One line, so the late recording did not log the refund a second time.
  expect(data).toHaveLength(1)
})

it('a job whose money all went back is refunded, in the database and on the page', async () => {
  const job = await newJob()
  await app.chargeCard(job, charge(28000))
  const { card } = await app.readRefundable(job)
  await app.refundCard(job, {
    id: randomUUID(),
    payment_id: card!.id,
    amount: 280,
    reason: 'Late',
    mode: 'lower_price',
  })
  // With the price lowered by all of the 280, nothing was kept and nothing is owed. It is told
  // apart from a job that was simply paid.
  expect(getPaymentStatus(jobOn(job))).toBe('Refunded')
  await agrees(job)
})

it('a title that staff gave a job stays in the team, and its dash out of the log', async () => {
  const job = await newJob()
  await app.changeJob(jobOn(job), { columns: { title: 'Redo — complained' } })
  // The customer's name for the job is made from its lines, the first one and how many more, and
  // leaves out what staff wrote.
  expect(jobOn(job)).toMatchObject({ name: 'Redo — complained', nameForCustomer: 'Full Detail +1 more' })
  await app.collectByHand(job, cash(280))
  const { data } = await app.db.from('activity_log').select('message').eq('entity_id', job).like('message', '%Payment%')
  // The long dash parts the sections of a log message, so the one in the title becomes a hyphen.
  // Otherwise cutting at the first dash would split the title.
  expect(data).toEqual([{ message: expect.stringMatching(/^Job #\d+ · Redo - complained — Payment recorded — /) }])
})

it('names vehicles that were sold since once', async () => {
  const job = await newJob()
  const cars = ['Kia', 'Audi'].map((display_name) => ({ id: randomUUID(), customer_id: job, display_name }))
  await app.db.from('vehicles').insert(cars).throwOnError()
  // Three washes: one for each car and one without a vehicle, which must add no name.
  const p_items = [...cars, null].map((car) => ({
    ...{ kind: 'service', name: 'Wash', unit_price: 20 },
    vehicle_id: car?.id ?? null,
  }))
  await app.db.rpc('job_save_items', { p_job: job, p_items }).throwOnError()
  await app.db.from('jobs').update({ status: 'Completed' }).eq('id', job).throwOnError()
  // Deleted after the job was completed, so the names can no longer come from the vehicles
  // themselves.
  for (const { id } of cars) await app.db.from('vehicles').delete().eq('id', id).throwOnError()
  expect((await app.loadJob(job)).vehicleNames).toEqual(['Kia', 'Audi'])
})

it('what was paid for work on site is no surplus', async () => {
  const job = await newJob()
  await app.collectByHand(job, cash(300))
  // The invoice carries a fee of 15 for work that was added on site and is not among the job's own
  // lines.
  const receipt = { job_id: job, status: 'Paid', adjustments: [{ description: 'Wax', amount: 15, type: 'fee' }] }
  await app.db.from('invoices').insert(receipt).throwOnError()
  // 300 - 280 = 20 too much, of which 15 paid for the wax, so 5 become credit.
  expect(await app.moveSurplusToCredit(job, { id: randomUUID() })).toBe(5)
})

it('a signature is kept once with the cash it was given for, which no card gets back', async () => {
  const job = await newJob()
  const payment = cash(280)
  await app.collectByHand(job, payment)
  // Takes over the id of the cash payment, which ties the signed receipt to money that is already
  // recorded.
  const signed = {
    ...payment,
    service_id: SERVICE.ceramic,
    adjustments: [{ description: 'Pet hair', amount: 40, type: 'fee' as const }],
    signature_png: 'data:image/png;base64,iVBORw0KGgo=',
    signed_at: new Date().toISOString(),
  }
  const { invoice, payment: onInvoice } = app.receiptRows(jobOn(job), signed)
  // The invoice goes in first, since the payment row belongs to it.
  await app.db.from('invoices').insert(invoice).throwOnError()
  await app.db.from('invoice_payments').insert(onInvoice!).throwOnError()
  await app.loadJob(job)
  // One invoice with 280 paid: the receipt did not count the cash again.
  expect(jobOn(job).invoiceHistory).toMatchObject([{ status: 'Paid', amountPaid: 280, signedAt: expect.any(String) }])
  expect(await app.readRefundable(job)).toEqual({ card: undefined, giftCards: [] })
})

describe('a card charge', () => {
  // begin gives either an id to charge with or, under "ask", an open attempt to be settled first.
  // The cast is for tests that expect the id.
  const idFor = (job: string, cents: number) => (app.attempts.begin(job, cents) as { id: string }).id
  const charges = (job: string) => jobOn(job).payments.map(({ amount }) => amount)

  it('without an answer is repeated, and stands in the way of everything else', async () => {
    const [job, other] = [await newJob(), await newJob()]
    const id = idFor(job, 7400)
    await go({ charge: 'lost', 'rest:jobs': '500' })
    await expect(app.chargeCard(job, charge(7400, id))).rejects.toMatchObject({
      message: 'No answer. The card may have been charged.',
      answered: false,
    })
    const attempt = { id, jobId: job, cents: 7400 }
    // Another amount, and below another job too, is met with the open attempt instead of an id, as
    // the card may already have been charged.
    expect(app.attempts.begin(job, 5000)).toMatchObject({ ask: attempt })
    expect(app.attempts.begin(other, 7400)).toMatchObject({ ask: attempt })
    expect(app.attempts.openFor(job)).toMatchObject(attempt)
    expect(app.attempts.attemptText(app.attempts.openFor(job)!)).toMatch(
      /^A card charge of \$74\.00 for job #\d+ got no/,
    )

    // The same job and amount is taken as a repeat and gets the same id, by which the charge is
    // recognised and not made twice.
    expect(app.attempts.begin(job, 7400)).toEqual({ id })
    expect(await app.chargeCard(job, charge(7400, id))).toMatchObject({ amount: 74, recorded: true })
    expect(charges(job)).toEqual([74])
    expect(app.attempts.openFor(job)).toBeUndefined()
    // Once settled, an equal charge is a new one and gets an id of its own.
    expect(idFor(job, 7400)).not.toBe(id)
  })

  it('that arrives on the job later settles itself', async () => {
    const job = await newJob()
    const id = idFor(job, 5000)
    await go({ charge: 'lost', 'rest:jobs': '500' })
    await expect(app.chargeCard(job, charge(5000, id))).rejects.toMatchObject({ answered: false })
    // Looking is enough: finding the payment closes the attempt without another charge, so the
    // next one starts with a new id.
    expect(await app.lookForCharge(job, id)).toMatchObject({ amount: 50 })
    expect(idFor(job, 5000)).not.toBe(id)
  })

  it('that the person goes past is let go', async () => {
    const job = await newJob()
    const id = idFor(job, 5000)
    await go({ charge: 'busy' })
    // A 409 is an answer by its status, yet it doesn't tell what became of the charge, so the
    // attempt counts as unanswered.
    await expect(app.chargeCard(job, charge(5000, id))).rejects.toMatchObject({ answered: false, status: 409 })
    const asked = app.attempts.begin(job, 6000) as { ask: NonNullable<ReturnType<typeof app.attempts.openFor>> }
    // Handing the open attempt back is how the person's decision to go on reaches begin, which
    // then gives a new id.
    expect(app.attempts.begin(job, 6000, asked.ask)).toEqual({ id: expect.any(String) })
    // The old attempt is gone, and the id just given out does not count as open before a charge is
    // tried with it.
    expect(app.attempts.openFor(job)).toBeUndefined()
  })

  it('takes no more than is due, unless the work turned out otherwise on site', async () => {
    const job = await newJob()
    // 28001 is one cent more than the 280 due.
    await expect(app.chargeCard(job, charge(28001))).rejects.toMatchObject({
      message: 'Only $280.00 is due on this job. Check the amount, then try again.',
      answered: true,
    })
    // The 2000 cents added on site raise the limit to 300. The refused try before took nothing, so
    // the 280 are still open.
    expect(await app.chargeCard(job, { ...charge(30000), added: 2000 })).toMatchObject({ amount: 300 })
  })

  it('that was refused is over', async () => {
    const job = await newJob()
    const declined = { ...charge(5000, idFor(job, 5000)), token: 'cnon:card-nonce-declined' }
    // A decline is a clear answer, so unlike a lost one it leaves no attempt to ask about.
    await expect(app.chargeCard(job, declined)).rejects.toMatchObject({ message: 'Card was declined.', answered: true })
    expect(app.attempts.openFor(job)).toBeUndefined()
  })

  it('that could not be saved stays on its job until it is recorded by hand', async () => {
    const job = await newJob()
    await go({ charge: 'unrecorded' })
    const { recorded, reference } = await app.chargeCard(job, charge(5000))
    expect(recorded).toBe(false)
    // Here even the same amount is asked about. The charge is known to have gone through, so
    // repeating it would take the money twice.
    const { ask } = app.attempts.begin(job, 5000) as { ask: NonNullable<ReturnType<typeof app.attempts.openFor>> }
    expect(app.attempts.attemptText(ask)).toContain(`Record it by hand (reference ${reference})`)
    // Other jobs are not held up, in contrast to a charge whose outcome is unknown.
    expect(app.attempts.begin(await newJob(), 5000)).toHaveProperty('id')
    expect(app.attempts.begin(job, 6000, ask)).toHaveProperty('id')
    // Going past it allows another charge, but the attempt stays, because money was taken that the
    // job doesn't show.
    expect(app.attempts.openFor(job)).toEqual(ask)
    // The reference is what links this entry to the charge and closes the attempt.
    await app.collectByHand(job, { ...cash(50), method: 'Other', reference })
    expect(app.attempts.openFor(job)).toBeUndefined()
  })
})

describe('invoices', () => {
  const outbox = async () => {
    const answer = await fetch(`${server.origin}/local/v1/outbox`)
    return (await answer.json()) as { to_address: string; body: string }[]
  }
  // The server is shared, so messages of earlier tests would otherwise be counted.
  beforeEach(() => fetch(`${server.origin}/local/v1/outbox`, { method: 'DELETE' }))

  it('go out once to each address, with one link, however often sending fails', async () => {
    const job = await newJob()
    // The customer of newJob has an email but no phone, and this invoice is to go out both ways.
    await app.changeJob(jobOn(job), { columns: { customer_id: CUSTOMER.priya } })
    const invoice = { id: randomUUID(), amount: 280, channel: 'both' as const }
    // The email goes out and its answer is lost, so the next try must not send it again.
    await go({ 'fn:send-email': 'lost' })
    await expect(app.sendPayableInvoice(jobOn(job), invoice)).rejects.toThrow('No answer. It may have been saved.')
    await go({ sms: 'skip:no phone' })
    const skipped = 'Emailed, but the text was not sent (there is no number that can be texted).'
    await expect(app.sendPayableInvoice(jobOn(job), invoice)).rejects.toThrow(skipped)
    // The third call with the same id has just the text left to send.
    const { number, token } = await app.sendPayableInvoice(jobOn(job), invoice)
    expect(jobOn(job).invoiceHistory).toMatchObject([{ number, publicToken: token, status: 'Sent' }])
    const sent = await outbox()
    // One email and one text after three calls, both with the token of the one invoice.
    expect(sent).toHaveLength(2)
    for (const { body } of sent) expect(body).toContain(`/pay/?token=${token}`)
    expect(await app.payLinkFor(token)).toBe(app.buildPayLink(jobOn(job)))

    // A new id makes a second invoice. The "link" channel sends nothing, so the outbox stays at
    // two, and the job's pay link moves on to the new invoice.
    await app.sendPayableInvoice(jobOn(job), { id: randomUUID(), amount: 100, channel: 'link' })
    expect(jobOn(job).invoiceHistory).toHaveLength(2)
    expect(app.buildPayLink(jobOn(job))).not.toContain(token)
    expect(await outbox()).toHaveLength(2)
  })

  it('need a customer', async () => {
    // A copy of the job without its customer. The email given with the invoice does not make up
    // for that.
    const job = { ...jobOn(await newJob()), customerId: null }
    const sent = app.sendPayableInvoice(job, { id: randomUUID(), amount: 280, email: 'ann@example.com' })
    await expect(sent).rejects.toThrow('This job is not fully synced to the database yet.')
  })

  it.each(['Draft', 'Paid', 'Refunded'])(
    'that are %s are marked as sent once and owe no more for it',
    async (status) => {
      const job = await newJob()
      const id = randomUUID()
      await app.db.from('invoices').insert({ id, job_id: job, status }).throwOnError()
      await app.markAsSent(job, id)
      // A draft becomes "Sent". A paid or refunded invoice keeps its status, which says more, and
      // gains just the time of sending.
      const sent = { status: status === 'Draft' ? 'Sent' : status, sentAt: expect.any(String) }
      expect(jobOn(job).invoiceHistory).toMatchObject([sent])
      await expect(app.markAsSent(job, id)).rejects.toThrow('This invoice was already marked as sent.')
    },
  )
})
