/*
 * Exercises the server functions for card payments, refunds, gift cards, dismissed bookings,
 * receipts and one text message against a single test desk, then reads the database to see what
 * they left behind. Requests go through `desk.ask`, which yields the answer itself or a refusal as
 * a string such as '403 You may not do this.', while `desk.switches` makes the next card processor
 * call fail, lag or go unrecorded. The desk is opened once for the whole run, so rows pile up from
 * test to test. Many expected counts and balances therefore depend on the order of the tests and
 * on the few deletions between them.
 */
import { randomUUID } from 'node:crypto'
import { inflateSync } from 'node:zlib'
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest'
import {
  CUSTOMER,
  GIFT_CARD,
  GIFT_CODE,
  INVOICE,
  INVOICE_PAYMENT,
  JOB,
  REDEMPTION,
  SERVICE,
  TOKEN,
} from '../seed/ids.ts'
import { ConnectionLost, FileAnswer, type ServerFunction } from './call.ts'
import dismiss from './dismiss-booking.ts'
import receipt from './generate-receipt-pdf.ts'
import giftCards from './gift-cards.ts'
import { TestDesk } from './lib/test-desk.ts'
import sendSms from './send-sms.ts'
import pay from './square-payment.ts'
import refund from './square-refund.ts'

let desk: TestDesk
beforeAll(async () => {
  desk = await TestDesk.open('demo')
})
afterAll(() => desk.close())

/**
 * Looks up the number under which the server functions address a job, as tests know jobs by id. A
 * job that isn't there gives 0, so a wrong id shows up as a refusal from the function and not as
 * an error here.
 */
const numberOf = async (job: string) => {
  const [row] = await desk.rows<{ job_number: number }>('select job_number from jobs where id = $1', [job])
  return row?.job_number ?? 0
}
/**
 * Builds the body of a card charge. `amount` is in cents, so 1000 means $10.00, and the job number
 * goes as text padded to three digits: 7 becomes '007'. `more` is spread last and may replace any
 * default. There is no `attemptId` unless a test passes one, so tests about repeated requests have
 * to bring their own.
 */
const charge = async (job: string, cents: number, more: Record<string, unknown> = {}) => ({
  action: 'charge',
  businessId: 'demo',
  sourceId: 'cnon:card-nonce-ok',
  amount: cents,
  jobId: String(await numberOf(job)).padStart(3, '0'),
  ...more,
})
/**
 * Oldest first, so a refund comes after the charge it belongs to, as in 50 and then -20. The cast
 * to float lets amounts be compared as plain numbers.
 */
const paymentsOf = (job: string) =>
  desk.rows('select amount::float, payment_method, payment_type from payments where job_id = $1 order by created_at', [
    job,
  ])

describe('a dismissed booking request', () => {
  // The deposit is split between two sources: $40 by card and $30 from the gift card, together the
  // $70.00 that the activity log names. The gift card starts with 100, holds 70 once a request is
  // made and must be back at 100 after a dismissal.
  const [CARD, GIFT] = [40, 30]
  const card = randomUUID()
  beforeAll(() =>
    desk.rows(`insert into gift_cards (id, business_id, name, initial_amount) values ($1, 'demo', 'Gift', 100)`, [
      card,
    ]),
  )
  // Redeems the gift card and stores the booking in one statement, so that the booking can carry
  // the id of the redemption. `deposit` holds the whole 70, with the gift card's 30 repeated in a
  // column of its own.
  async function request(): Promise<string> {
    const [row] = await desk.rows<{ id: string }>(
      `with taken as (select (app.redeem_gift_card($1, null, $2, 'booking', null) ->> 'redemption')::uuid as id)
        insert into bookings (business_id, full_name, deposit, square_payment_id, gift_card_redemption_id, gift_card_amount)
        select 'demo', 'Ann', $3, 'sqp_ann', id, $2 from taken returning id`,
      [card, GIFT, CARD + GIFT],
    )
    return row?.id ?? ''
  }
  // Takes the three things a dismissal may change in one look: the status, whether giving back has
  // begun (a refund key is set) and the balance of the gift card. Comparing the whole row shows
  // when just one part moved.
  const state = async (id: string) => {
    const [row] = await desk.rows(
      `select status, refund_key is not null as begun, (select balance::float from gift_cards where id = $2) as balance
        from bookings where id = $1`,
      [id, card],
    )
    return row
  }
  // Turns the request into a job with a plain update under the manager's rights, with no server
  // function in between. A rejection therefore comes from the database's own rule.
  const become = (id: string) =>
    desk.staff.rows(desk.staff.who('manager'), 'update bookings set job_id = $2 where id = $1', [id, JOB.dayOne])

  it('stays whole when the card refuses, and gives each its part back once', async () => {
    const id = await request()
    const before = await state(id)
    const balance = Number(before?.balance)
    expect(await desk.ask(dismiss, 'tech', { bookingId: id })).toBe('403 You may not do this.')
    desk.switches.set({ refund: 'fail' })
    expect(await desk.ask(dismiss, 'manager', { bookingId: id })).toBe('400 The card processor refused the refund.')
    // A refund that the processor refused has to undo everything: the gift card keeps its 70, no
    // key is left and the request could still become a job.
    expect(await state(id)).toEqual(before)

    // The card has its money, and nobody heard of it: until that is settled the request can't become a job.
    desk.switches.set({ refund: 'unrecorded' })
    expect(await desk.ask(dismiss, 'manager', { bookingId: id })).toMatch(/keeps this refund from being recorded/)
    expect(await state(id)).toEqual({ status: 'Pending', begun: true, balance })
    // A later refusal must not clear the mark left by the unrecorded refund. If it did, the
    // request could become a job with a deposit whose card part was already given back.
    desk.switches.set({ refund: 'fail' })
    expect(await desk.ask(dismiss, 'manager', { bookingId: id })).toBe('400 The card processor refused the refund.')
    await expect(become(id)).rejects.toThrow('is being given back')

    // The second round repeats a finished dismissal. It must answer the same, leave the gift card
    // at 100 instead of raising it to 130, and add no second line to the activity log, which is
    // why exactly one message is expected below.
    for (let time = 0; time < 2; time++) {
      expect(await desk.ask(dismiss, 'manager', { bookingId: id })).toEqual({})
      expect(await state(id)).toEqual({ status: 'Dismissed', begun: true, balance: balance + GIFT })
    }
    expect(await desk.rows('select message from activity_log where entity_id = $1', [id])).toEqual([
      { message: 'Online booking request from Ann dismissed, deposit of $70.00 given back' },
    ])
  })

  it('keeps its deposit once it became a job, and loses it to no page from before', async () => {
    const id = await request()
    const old = `update bookings set status = 'Dismissed' where id = $1`
    // A page that sets the status by itself would skip the refund, so the database rejects that
    // update as long as a deposit is held. Linking the job right after works because no refund has
    // begun for this request.
    await expect(desk.staff.rows(desk.staff.who('manager'), old, [id])).rejects.toThrow('Its deposit has to go back.')
    await become(id)
    expect(await desk.ask(dismiss, 'manager', { bookingId: id })).toMatch(/^400 It is already job #/)
    expect(await state(id)).toMatchObject({ status: 'Pending', begun: false })
  })
})

describe('card payments', () => {
  it.each([
    ['anon', '403 You may not do this.'],
    ['contractor', '403 You may not do this.'],
    ['harborOwner', '403 You may not do this.'],
  ] as const)('are not for %s', async (who, answer) => {
    expect(await desk.ask(pay, who, await charge(JOB.dayOne, 1000))).toBe(answer)
  })

  // Expects no payments at all on this job, so it has to run before the tests below that charge
  // the same job successfully.
  it('leave nothing behind when the card is declined', async () => {
    const body = await charge(JOB.dayOne, 1000, { sourceId: 'cnon:card-nonce-declined' })
    expect(await desk.ask(pay, 'manager', body)).toBe('400 Card was declined.')
    expect(await paymentsOf(JOB.dayOne)).toEqual([])
  })

  // The rows lie on both sides of the limit: 31 days is too old, 29 is not. An old 'message' goes
  // even without an answer, but an old 'payment' goes only once its answer says it was recorded.
  // One that is open or was not recorded stays, since money may have moved without a payment row.
  it('are forgotten as requests after a month, unless they may not be recorded', async () => {
    await desk.rows(`insert into app.requests (key, asked, answer, created_at) values
      ('message x', '', null, now() - interval '31 days'), ('message y', '', null, now() - interval '29 days'),
      ('payment done', '', '{"recorded": true}', now() - interval '31 days'),
      ('payment lost', '', '{"recorded": false}', now() - interval '31 days'),
      ('payment open', '', null, now() - interval '31 days')`)
    // Nothing else runs between the old rows and the check, so clearing out has to happen as part
    // of writing requests, without a separate job.
    await desk.rows(`insert into app.requests (key, asked) values ('message z', '')`)
    // Requests of other tests have random ids with hyphens in their keys. Leaving those out keeps
    // just the rows made here, whatever ran before.
    const kept = await desk.rows<{ key: string }>(`select key from app.requests where key !~ '-' order by key`)
    expect(kept.map(({ key }) => key)).toEqual(['message y', 'message z', 'payment lost', 'payment open'])
  })

  it('charge a repeated attempt once and repeat its first answer', async () => {
    const body = await charge(JOB.dayOne, 5000, { attemptId: randomUUID() })
    desk.switches.set({ charge: 'lost' })
    // Called directly and not through `ask`, so that the thrown error can be checked by its class.
    // The app hears nothing, yet the charge may have gone through. Sending the same `attemptId`
    // again must then find out the result instead of charging a second time.
    await expect(pay(desk.call('tech', body))).rejects.toThrow(ConnectionLost)
    const answer = await desk.ask(pay, 'tech', body)
    expect(answer).toMatchObject({ recorded: true })
    expect(await desk.ask(pay, 'tech', body)).toEqual(answer)
    expect(await paymentsOf(JOB.dayOne)).toHaveLength(1)

    // A decline is also kept as the answer of its attempt. Even with a card that would work, the
    // same `attemptId` repeats the decline, so trying another card takes a new id.
    const declined = await charge(JOB.dayOne, 5000, { attemptId: randomUUID(), sourceId: 'cnon:card-nonce-declined' })
    expect(await desk.ask(pay, 'tech', declined)).toBe('400 Card was declined.')
    expect(await desk.ask(pay, 'tech', { ...declined, sourceId: 'cnon:card-nonce-ok' })).toBe('400 Card was declined.')
  })

  it('answer 409 to a second request while the first is undecided', async () => {
    const attemptId = randomUUID()
    const body = await charge(JOB.dayOne, 100, { attemptId })
    desk.switches.set({ charge: 'slow' })
    const first = desk.ask(pay, 'tech', body)
    const claimed = () => desk.rows('select from app.requests where key like $1', [`%${attemptId}`])
    // Waits until the first request has claimed its key in the database. Without this the second
    // could arrive first, and the test would depend on timing. The slow charge then keeps the
    // first undecided long enough for the 409.
    await vi.waitFor(async () => expect(await claimed()).toHaveLength(1))
    expect(await desk.ask(pay, 'tech', body)).toMatch(/^409 /)
    expect(await first).toMatchObject({ recorded: true })
  })

  // Here the attempts have different ids, so the key of the request can't hold the second one
  // back. It is the job that allows one charge at a time.
  it('of two phones at the same job wait for each other', async () => {
    const attemptId = randomUUID()
    const first = await charge(JOB.daySix, 900, { attemptId })
    desk.switches.set({ charge: 'slow' })
    const charged = desk.ask(pay, 'owner', first)
    const claimed = () => desk.rows('select from app.requests where key = $1', [`payment ${attemptId}`])
    await vi.waitFor(async () => expect(await claimed()).toHaveLength(1))
    expect(await desk.ask(pay, 'manager', { ...first, attemptId: randomUUID() })).toMatch(
      /^400 Another card is being charged for this job/,
    )
    expect(await charged).toMatchObject({ recorded: true })
    expect(await paymentsOf(JOB.daySix)).toHaveLength(1)
    // Clears the job again, because later tests expect to find either no payments on it or just
    // their own.
    await desk.rows('delete from payments where job_id = $1', [JOB.daySix])
  })

  it('are not made for what somebody else paid while the request was on its way', async () => {
    const { due = 0 } = (await desk.job(JOB.daySix)) ?? {}
    // `due` tells the server what the payer saw on the screen, in cents. Rounding is needed as
    // dollars times 100 may miss the whole number: 19.99 * 100 gives 1998.9999999999998. The $9 in
    // cash inserted next makes this figure outdated, so the charge is refused and the cash stays
    // the only payment.
    const body = await charge(JOB.daySix, 900, { due: Math.round(due * 100) })
    await desk.rows(
      `insert into payments (business_id, job_id, amount, payment_method) values ('demo', $1, 9, 'Cash')`,
      [JOB.daySix],
    )
    expect(await desk.ask(pay, 'owner', { ...body, attemptId: randomUUID() })).toMatch(/^400 Less is due on this job/)
    expect(await paymentsOf(JOB.daySix)).toHaveLength(1)
    await desk.rows('delete from payments where job_id = $1', [JOB.daySix])
  })

  it('of two requests at once charge once, under the id that the app chose, and can be refunded', async () => {
    const attemptId = randomUUID()
    const body = await charge(JOB.dayOne, 700, { attemptId })
    // Both are sent before either has an answer. The second has to end with the first one's
    // answer, and the id chosen by the app becomes the id of the payment row. The join in
    // `recorded` also checks that a matching invoice payment exists, as refunds start from that.
    const [first, second] = await Promise.all([desk.ask(pay, 'tech', body), desk.ask(pay, 'tech', body)])
    expect(first).toMatchObject({ recorded: true })
    expect(second).toEqual(first)
    const recorded = () =>
      desk.rows(
        `select p.amount::float, i.amount::float as refundable from payments p
          join invoice_payments i on i.square_payment_id = p.reference_number where p.id = $1`,
        [attemptId],
      )
    expect(await recorded()).toEqual([{ amount: 7, refundable: 7 }])

    // An id stands for one exact request. Using it for another amount or another job is refused
    // instead of repeating the old answer, which would make the caller believe that the new charge
    // had been made.
    const refused = /^400 This request was already made/
    expect(await desk.ask(pay, 'tech', { ...body, amount: 999_900 })).toMatch(refused)
    expect(await desk.ask(pay, 'manager', await charge(JOB.quote, 700, { attemptId }))).toMatch(refused)
    expect(await recorded()).toEqual([{ amount: 7, refundable: 7 }])
  })

  it('with a signature stand on a receipt of their own', async () => {
    // Inside this test the name hides the imported receipt function. The null among the
    // adjustments is deliberate: it must come out as 'Additional charge' with amount 0 and not
    // break the invoice, and each entry gets the type 'fee'.
    const receipt = {
      service_id: SERVICE.ceramic,
      adjustments: [{ description: 'Pet hair', amount: 25 }, null],
      signature_png: 'data:image/png;base64,iVBORw0KGgo=',
    }
    const signed = { ...receipt, signature_png: '<script>' }
    const body = await charge(JOB.dayOne, 4200, { attemptId: randomUUID(), receipt })
    // The bad signature is refused before the attempt counts, so the next line can use the same
    // `attemptId` and still be charged. The 4200 cents then appear on the invoice as 42.
    expect(await desk.ask(pay, 'tech', { ...body, receipt: signed })).toBe('400 The signature could not be read.')
    const { paymentId } = (await desk.ask(pay, 'tech', body)) as { paymentId: string }
    const [invoice] = await desk.rows(
      `select i.status, i.final_amount::float, i.service_id, i.adjustments, i.signature_png, i.signature_source,
          i.signed_at is not null as signed
        from invoices i join invoice_payments p on p.invoice_id = i.id where square_payment_id = $1`,
      [paymentId],
    )
    expect(invoice).toEqual({
      status: 'Paid',
      final_amount: 42,
      service_id: SERVICE.ceramic,
      adjustments: [
        { description: 'Pet hair', amount: 25, type: 'fee' },
        { description: 'Additional charge', amount: 0, type: 'fee' },
      ],
      signature_png: receipt.signature_png,
      signature_source: 'in_person',
      signed: true,
    })
  })

  it('say so, and tell the owner, when the money came in but was not recorded', async () => {
    desk.switches.set({ charge: 'unrecorded' })
    // The answer is not an error, because the card was charged. `recorded: false` tells the app
    // so, and the line in the activity log is the only trace on the job, as no payment row exists.
    expect(await desk.ask(pay, 'manager', await charge(JOB.daySix, 1000))).toMatchObject({ recorded: false })
    expect(await paymentsOf(JOB.daySix)).toEqual([])
    const lines = await desk.rows(`select message from activity_log where entity_id = $1 and action = 'payment'`, [
      JOB.daySix,
    ])
    expect(lines).toEqual([
      { message: expect.stringContaining('Card charged $10.00, but the payment was not recorded') },
    ])
  })

  it('can be refunded in the console, also partly, but never above what is left', async () => {
    await desk.ask(pay, 'manager', await charge(JOB.todayShop, 79900))
    const [source] = await desk.rows<{ id: string }>(
      'select p.id from invoice_payments p join invoices i on i.id = invoice_id where job_id = $1',
      [JOB.todayShop],
    )
    // Refunds are asked for in dollars, unlike charges, which are in cents. They name the invoice
    // payment and not the row in `payments`.
    const ask = (who: 'manager' | 'tech', amount_to_refund: number, mode: string, reason = 'A scratch was left') =>
      desk.ask(refund, who, { payment_id: source?.id, amount_to_refund, reason, mode })

    expect(await ask('tech', 10, 'owed_again')).toBe('403 You may not do this.')
    expect(await ask('manager', 10, 'owed_again', ' ')).toMatch(/reason/i)
    // The two modes differ in what the job owes afterwards. 'lower_price' takes the 100 off the
    // total, 799 to 699, and leaves nothing due. 'owed_again' keeps the total at 699 and makes the
    // 50.50 due again. Both use up the payment: 799 - 100 - 50.50 leaves the 648.50 named in the
    // refusal.
    expect(await ask('manager', 100, 'lower_price')).toMatchObject({ mode: 'lower_price', recorded: true })
    expect(await desk.job(JOB.todayShop)).toEqual({ total: 699, due: 0, status: 'Paid in Full' })
    expect(await ask('manager', 50.5, 'owed_again')).toMatchObject({ mode: 'owed_again', recorded: true })
    expect(await desk.job(JOB.todayShop)).toEqual({ total: 699, due: 50.5, status: 'Deposit Paid' })
    expect(await ask('manager', 700, 'owed_again')).toBe('400 Only $648.50 is left to refund on this payment.')

    desk.switches.set({ refund: 'fail' })
    expect(await ask('manager', 648.5, 'owed_again')).toMatch(/^400 The card processor refused/)
    desk.switches.set({ refund: 'unrecorded' })
    // The refused refund before this one took nothing off the rest, or 648.50 could not be asked
    // for again. This one reaches the card, so it has to count even though it was not recorded.
    expect(await ask('manager', 648.5, 'owed_again')).toMatchObject({ recorded: false, warning: expect.any(String) })
    // The card did get its money back, so it can't get it twice.
    expect(await ask('manager', 1, 'owed_again')).toBe('400 Only $0.00 is left to refund on this payment.')
  })

  it('are refunded once, however often the request is repeated', async () => {
    const { paymentId } = (await desk.ask(pay, 'manager', await charge(JOB.daySix, 5000))) as { paymentId: string }
    const [source] = await desk.rows<{ id: string }>('select id from invoice_payments where square_payment_id = $1', [
      paymentId,
    ])
    const id = randomUUID()
    const body = { id, payment_id: source?.id, amount_to_refund: 20, reason: 'Late', mode: 'owed_again' }
    const ask = (more = {}) => desk.ask(refund, 'manager', { ...body, ...more })
    // What the card processor refused may be asked for again.
    desk.switches.set({ refund: 'fail' })
    expect(await ask()).toMatch(/^400 The card processor refused/)
    // The id that was refused a moment ago works now, unlike a declined charge, whose answer
    // sticks to its attempt. The switch is not reset in between, so it covers just the one refused
    // call. Of these two requests one refunds and both get the same answer.
    const [first, second] = await Promise.all([ask(), ask()])
    expect(first).toMatchObject({ recorded: true })
    expect(second).toEqual(first)
    expect(await ask({ amount_to_refund: 30 })).toMatch(/^400 This request was already made/)
    // Needs the job to hold no earlier payments, which the deletions in the tests above see to.
    // The refund is a payment of its own with a negative amount, stored under the id that the
    // request chose.
    expect(await paymentsOf(JOB.daySix)).toMatchObject([{ amount: 50 }, { amount: -20 }])
    expect(await desk.rows('select amount::float from payments where id = $1', [id])).toEqual([{ amount: -20 }])
  })

  it('that were refunded already have nothing left', async () => {
    const body = { payment_id: INVOICE_PAYMENT.refunded, amount_to_refund: 1, reason: 'again', mode: 'owed_again' }
    expect(await desk.ask(refund, 'manager', body)).toBe('400 Only $0.00 is left to refund on this payment.')
  })
})

describe('gift cards', () => {
  // Leaves out an `id`, so a second request with the same body is a new one. Tests about
  // repetition add an id themselves.
  const redeem = async (job: string, more: Record<string, unknown>) => ({
    action: 'redeem_job',
    businessId: 'demo',
    jobNumber: await numberOf(job),
    ...more,
  })
  const balance = async (card: string) =>
    (await desk.rows('select balance::float from gift_cards where id = $1', [card]))[0]?.balance

  it('pay no more than they hold, and take money back once', async () => {
    // Written the way a person might type it, in small letters and with a hyphen after the fourth
    // sign. The function has to find the card all the same.
    const typed = `${GIFT_CODE.unused.slice(0, 4)}-${GIFT_CODE.unused.slice(4)}`.toLowerCase()
    const body = await redeem(JOB.todayAllDay, { amount: 500, code: typed })
    expect(await desk.ask(giftCards, 'tech', body)).toBe('403 You may not do this.')
    // The card holds 100, so of the 500 asked for only 100 is applied and 138.99 stays due out of
    // 238.99. The body is the same one that `tech` was refused, so the answer depends on the
    // person asking.
    expect(await desk.ask(giftCards, 'tech2', body)).toEqual({ applied: 100 })
    expect(await balance(GIFT_CARD.unused)).toBe(0)
    expect(await desk.job(JOB.todayAllDay)).toMatchObject({ due: 138.99 })

    const [moved] = await desk.rows<{ id: string; place: string }>(
      'select id, place from gift_card_redemptions where gift_card_id = $1',
      [GIFT_CARD.unused],
    )
    expect(moved?.place).toBe('team')
    const back = { action: 'return_to_card', redemptionId: moved?.id }
    expect(await desk.ask(giftCards, 'tech', back)).toBe('403 You may not do this.')
    expect(await desk.ask(giftCards, 'manager', back)).toEqual({ returned: 100, as_credit: false })
    // This request has no id and therefore counts as a new attempt, which finds the payment
    // already returned. With an id, the same repetition would get the first answer again, as a
    // later test shows.
    expect(await desk.ask(giftCards, 'manager', back)).toBe('400 This gift card payment was already returned.')
    expect(await balance(GIFT_CARD.unused)).toBe(100)
    expect(await desk.job(JOB.todayAllDay)).toMatchObject({ due: 238.99, status: 'Unpaid' })
  })

  it('pay no more than the job owes', async () => {
    const body = await redeem(JOB.todayCompany, { amount: 500, code: GIFT_CODE.partial })
    expect(await desk.ask(giftCards, 'manager', body)).toEqual({ applied: 77.87 })
    expect(await desk.ask(giftCards, 'manager', body)).toBe('400 Nothing is due on this job.')
  })

  it('pay what was added on site, too, and the receipt for it adds nothing', async () => {
    const [job] = await desk.rows<{ id: string; number: number }>(
      `insert into jobs (business_id, status, subtotal) values ('demo', 'Completed', 100) returning id, job_number as number`,
    )
    const [card] = await desk.rows<{ code: string }>(
      `insert into gift_cards (business_id, name, initial_amount) values ('demo', 'On site', 200) returning code`,
    )
    const charges = [{ id: randomUUID(), description: 'Pet hair', amount: 40 }]
    // The charges travel with the request because the job doesn't know them yet. It owes 100 by
    // itself and 140 with them, so after the first 100 only 40 of the next 60 can be applied.
    const pay = { action: 'redeem_job', businessId: 'demo', jobNumber: job!.number, code: card?.code, charges }
    expect(await desk.ask(giftCards, 'manager', { ...pay, amount: 100 })).toEqual({ applied: 100 })
    expect(await desk.ask(giftCards, 'manager', { ...pay, amount: 60 })).toEqual({ applied: 40 })
    // The paid invoice carries the same charges, ids included. They must not be added to the job
    // again: 140 is owed and 140 is paid, so nothing is due.
    await desk.rows(`insert into invoices (business_id, job_id, status, adjustments) values ('demo', $1, 'Paid', $2)`, [
      job!.id,
      JSON.stringify(charges),
    ])
    expect(await desk.job(job!.id)).toMatchObject({ due: 0, status: 'Paid in Full' })
  })

  it.each([
    ['expired', '400 This gift card has expired.'],
    ['void', '400 This gift card is void.'],
    ['used', '400 Nothing is left on this gift card.'],
  ] as const)('are refused when %s', async (card, answer) => {
    const body = await redeem(JOB.travelAndTax, { amount: 10, code: GIFT_CODE[card] })
    expect(await desk.ask(giftCards, 'manager', body)).toBe(answer)
  })

  it('pay up to the end of their last day', async () => {
    // The last day comes from the database's own notion of today for this business, not from the
    // clock of the test. A card that expires today still pays, while one set to the day before is
    // treated as expired further down.
    const [card] = await desk.rows<{ code: string }>(
      `insert into gift_cards (business_id, name, initial_amount, expires_at)
        values ('demo', 'Until today', 10, app.today('demo')) returning code`,
    )
    const body = await redeem(JOB.travelAndTax, { amount: 10, code: card?.code })
    expect(await desk.ask(giftCards, 'manager', body)).toEqual({ applied: 10 })
  })

  it('are adjusted, refunded and voided by managers only', async () => {
    const adjust = (amount: unknown) => ({ action: 'adjust', giftCardId: GIFT_CARD.deposit, amount, reason: '' })
    expect(await desk.ask(giftCards, 'tech', adjust(5))).toBe('403 You may not do this.')
    expect(await desk.ask(giftCards, 'manager', adjust(-5))).toEqual({ balance: 27.75 })
    expect(await desk.ask(giftCards, 'manager', adjust(null))).toBe('400 Enter an amount.')
    // One cent more than the card holds is refused, so an adjustment can't push the balance below
    // zero. The empty amount before it is refused as well and not taken for 0.
    expect(await desk.ask(giftCards, 'manager', adjust(-27.76))).toBe('400 Only $27.75 is left on this gift card.')

    const sale = { action: 'refund_sale', giftCardId: GIFT_CARD.online, amount: 60 }
    expect(await desk.ask(giftCards, 'manager', { ...sale, giftCardId: GIFT_CARD.deposit })).toMatch(/sold online/)
    expect(await desk.ask(giftCards, 'manager', { ...sale, amount: 101 })).toBe(
      '400 This is more than is left of the sale.',
    )
    // `balance` is what the manager's page showed. When it differs from what the card holds now,
    // 120 against 100, the refund stops so that the amount can be looked at again.
    expect(await desk.ask(giftCards, 'manager', { ...sale, balance: 120 })).toBe(
      '400 This gift card has changed meanwhile: $100.00 is left. Check the amount.',
    )
    desk.switches.set({ refund: 'fail' })
    expect(await desk.ask(giftCards, 'manager', sale)).toMatch(/^400 The card processor refused/)
    // A refund of the sale voids the card, even when part of its value is left. The second request
    // for the other 40 therefore fails, although 60 + 40 would just fit the sale, and the balance
    // ends at 0.
    const twice = [sale, { ...sale, amount: 40 }].map((body) => desk.ask(giftCards, 'manager', body))
    expect(await Promise.all(twice)).toEqual([{ refunded: 60 }, '400 This gift card is void.'])
    // Reads the orders without a filter and expects a single one, so tests that add orders have to
    // come after this.
    expect(await desk.rows('select refunded_amount::float from gift_card_orders')).toEqual([{ refunded_amount: 60 }])
    expect(await balance(GIFT_CARD.online)).toBe(0)
  })

  it('move money once, however often a request is repeated, and answer as the first time', async () => {
    const [card] = await desk.rows<{ id: string; code: string }>(
      `insert into gift_cards (business_id, name, initial_amount) values ('demo', 'Repeated', 100) returning id, code`,
    )
    const giftCardId = card?.id ?? ''
    const left = () => balance(giftCardId)
    // Sends the same body three times at once and insists on equal answers. The balance checked
    // after each use shows that money moved once: 100, 70 after paying 30, and 100 again after the
    // return.
    const repeated = async (body: Record<string, unknown>) => {
      const answers = [body, body, body].map((same) => desk.ask(giftCards, 'manager', same))
      const [first, ...others] = await Promise.all(answers)
      expect(others).toEqual([first, first])
      return first
    }
    const redeemed = { id: randomUUID(), ...(await redeem(JOB.travelAndTax, { amount: 30, code: card?.code })) }
    expect(await repeated(redeemed)).toEqual({ applied: 30 })
    expect(await left()).toBe(70)
    const [payment] = await desk.rows<{ redemption_id: string }>('select redemption_id from payments where id = $1', [
      redeemed.id,
    ])
    const back = { action: 'return_to_card', id: randomUUID(), redemptionId: payment?.redemption_id }
    expect(await repeated(back)).toEqual({ returned: 30, as_credit: false })
    expect(await left()).toBe(100)

    const adjust = { action: 'adjust', id: randomUUID(), giftCardId, amount: -10, reason: '' }
    expect(await repeated(adjust)).toEqual({ balance: 90 })
    expect(await desk.ask(giftCards, 'manager', { ...adjust, id: randomUUID() })).toEqual({ balance: 80 })
    // The other adjustment has already brought the card to 80, yet this repetition answers 90.
    // What comes back is the stored answer of the first time, not the present balance.
    expect(await repeated(adjust)).toEqual({ balance: 90 })
    expect(await repeated({ action: 'void', id: randomUUID(), giftCardId, reason: '' })).toEqual({})
    expect(await left()).toBe(0)
  })

  it('give money back as store credit once the card is void', async () => {
    const [card] = await desk.rows<{ id: string; code: string }>(
      `insert into gift_cards (business_id, name, initial_amount) values ('demo', 'Voided', 50) returning id, code`,
    )
    const giftCardId = card?.id ?? ''
    const id = randomUUID()
    expect(
      await desk.ask(giftCards, 'manager', { id, ...(await redeem(JOB.daySix, { amount: 20, code: card?.code })) }),
    ).toEqual({ applied: 20 })
    await desk.ask(giftCards, 'manager', { action: 'void', giftCardId, reason: 'Lost' })
    // The redemption is found under the id that the paying request chose. The card is void by now,
    // so the 20 becomes credit of the job's customer and the card stays at 0. Repeating the
    // request must not add a second credit, hence the single row below. The next test makes more
    // credits on this job and has to stay after this one.
    const back = { action: 'return_to_card', id: randomUUID(), redemptionId: id }
    for (let time = 0; time < 2; time++) {
      expect(await desk.ask(giftCards, 'manager', back)).toEqual({ returned: 20, as_credit: true })
    }
    expect(await balance(giftCardId)).toBe(0)
    const credits = await desk.rows('select customer_id, amount::float from customer_credits where job_id = $1', [
      JOB.daySix,
    ])
    expect(credits).toEqual([{ customer_id: CUSTOMER.victor, amount: 20 }])
  })

  it('give no money to a card that has expired, and none to its buyer that the customer has as credit', async () => {
    // Makes a card together with the order it was sold under. Without the order there would be no
    // sale to refund.
    const sold = async (more: string) => {
      const [card] = await desk.rows<{ id: string; code: string }>(
        `insert into gift_cards (business_id, name, initial_amount, source) values ('demo', $1, 100, 'online')
          returning id, code`,
        [more],
      )
      await desk.rows(`insert into gift_card_orders (business_id, amount, gift_card_id) values ('demo', 100, $1)`, [
        card?.id,
      ])
      return card!
    }
    const payWith = async ({ code }: { code: string }, amount: number) => {
      const id = randomUUID()
      const body = { id, ...(await redeem(JOB.daySix, { amount, code })) }
      expect(await desk.ask(giftCards, 'manager', body)).toEqual({ applied: amount })
      return id
    }
    const refundSale = (giftCardId: string, amount: number) =>
      desk.ask(giftCards, 'manager', { action: 'refund_sale', giftCardId, amount })
    const tooMuch = '400 This is more than is left of the sale.'

    const expired = await sold('Expired')
    const redemptionId = await payWith(expired, 20)
    await desk.rows(`update gift_cards set expires_at = app.today('demo') - 1 where id = $1`, [expired.id])
    const back = { action: 'return_to_card', id: randomUUID(), redemptionId }
    expect(await desk.ask(giftCards, 'manager', back)).toEqual({ returned: 20, as_credit: true })
    expect(await balance(expired.id)).toBe(80)
    // Of the 100 paid for the card, 20 is now the customer's credit. The buyer can get back 80 at
    // most, so 81 is one too many. Without this limit the same 20 would be paid out twice.
    expect(await refundSale(expired.id, 81)).toBe(tooMuch)
    expect(await refundSale(expired.id, 80)).toEqual({ refunded: 80 })

    // The job became cheaper after it was paid.
    const overpaid = await sold('Overpaid')
    await payWith(overpaid, 60)
    const { due = 0 } = (await desk.job(JOB.daySix)) ?? {}
    const cash = `insert into payments (business_id, job_id, amount, payment_method) values ('demo', $1, $2, 'Cash')`
    // Paying 15 more in cash than is due leaves the job overpaid by 15, just as a lower price
    // would. That surplus is then moved to the customer's credit.
    await desk.rows(cash, [JOB.daySix, due + 15])
    const manager = desk.staff.who('manager')
    const moved = await desk.staff.value(manager, 'select job_overpayment_to_credit($1)::float', [JOB.daySix])
    expect(moved).toBe(15)
    // The limit is the sale less what became credit, 100 - 15 = 85. It is not the 40 still on the
    // card, so the part spent on the job can go back to the buyer, too.
    expect(await refundSale(overpaid.id, 86)).toBe(tooMuch)
    expect(await refundSale(overpaid.id, 85)).toEqual({ refunded: 85 })
  })

  it('keep a booking deposit with the job that claimed it', async () => {
    const link = (jobId: string) => ({ action: 'link_job', redemptionId: REDEMPTION.deposit, jobId })
    expect(await desk.ask(giftCards, 'manager', link(JOB.giftDeposit))).toEqual({})
    expect(await desk.ask(giftCards, 'manager', link(JOB.quote))).toBe(
      '400 Another job already holds this gift card payment.',
    )
  })
})

it('a job that a person does not see is closed to them, whatever else they may do', async () => {
  // Gives technicians the right to change payments, so that the refusals below can't be put down
  // to a missing right: what is left is that this person doesn't see the jobs. Neither this
  // setting nor the cleared assignment is undone, so tests added further down run with both.
  await desk.rows(
    `update business_settings set role_prefs = '{"Technician": {"payments": {"update": true}}}' where business_id = 'demo'`,
  )
  await desk.rows(`update jobs set assigned_to = null, assigned_employee_ids = '{}' where id = $1`, [JOB.cancelled])
  const [payment] = await desk.rows<{ id: string }>('select id from payments where job_id = $1', [JOB.giftDeposit])
  const asked: [ServerFunction, Record<string, unknown>][] = [
    [pay, await charge(JOB.todayAllDay, 1000)],
    [refund, { payment_id: INVOICE_PAYMENT.refunded, amount_to_refund: 1, reason: 'x', mode: 'owed_again' }],
    [giftCards, { action: 'return_to_card', redemptionId: REDEMPTION.deposit }],
    [receipt, { paymentId: payment?.id }],
    [sendSms, { action: 'invoice_link', businessId: 'demo', data: { invoiceId: INVOICE.opened } }],
  ]
  for (const [run, body] of asked) expect(await desk.ask(run, 'tech', body)).toBe('403 You may not do this.')
})

describe('receipts', () => {
  const contentOf = (file: unknown) => {
    expect(file).toBeInstanceOf(FileAnswer)
    // Reading as latin1 turns each byte into one character, so patterns can search the file and
    // the streams can be turned back into the same bytes. The line break after '/Page' matters for
    // the count, as it leaves out the '/Pages' node that holds them together.
    const pdf = Buffer.from((file as FileAnswer).bytes).toString('latin1')
    const parts = [...pdf.matchAll(/stream\n([\s\S]*?)\nendstream/g)].map(([, part = '']) =>
      Buffer.from(part, 'latin1'),
    )
    return { pages: pdf.match(/\/Type \/Page\n/g)?.length, signs: parts.map(textIn).join('') }
  }
  /** Fonts name the signs that they were cut down to. */
  const textIn = (part: Buffer) => {
    // Not every stream in the file is compressed text, and `inflateSync` throws on anything else.
    // Such a stream, like one without a character map, adds nothing.
    try {
      // What is drawn has numbers, too, which are not those of signs.
      const [names = ''] = /(?<=begincmap[\s\S]*)\[[^\]]*/.exec(inflateSync(part).toString('latin1')) ?? []
      // Each entry is a code of four hex digits, so <0141> gives 'Ł'. The result is the set of
      // signs a font was cut down to, not text in reading order. That is why the tests look for
      // single signs and not for words.
      const named = names.match(/(?<=<)[0-9a-f]{4}(?=>)/g) ?? []
      return named.map((sign) => String.fromCharCode(Number.parseInt(sign, 16))).join('')
    } catch {
      return ''
    }
  }

  it('are for the holder of the link and for people who see payments', async () => {
    const [row] = await desk.rows<{ id: string }>(
      `select id from payments where job_id = $1 and payment_type <> 'Tip'`,
      [JOB.paidByCard],
    )
    const body = { paymentId: row?.id }
    // Without a token it is the person's rights that decide, hence 403. A token that belongs to
    // nothing gives 404.
    expect(await desk.ask(receipt, 'anon', body)).toBe('403 You may not do this.')
    expect(await desk.ask(receipt, 'anon', { token: 'guessed' })).toBe('404 Not found.')
    expect(contentOf(await receipt(desk.call('manager', body))).pages).toBe(1)
  })

  it('write every name and have as many pages as the job needs', async () => {
    await desk.rows(
      `update customers set full_name = 'Łukasz Żak 王小明 김 प्रिया สม' where id = (select customer_id from jobs where id = $1)`,
      [JOB.pastDue],
    )
    await desk.rows(
      `insert into job_items (business_id, job_id, kind, name, unit_price, sort)
        select 'demo', $1, 'addon', 'Panel ' || n, 10, n from generate_series(1, 60) n`,
      [JOB.pastDue],
    )
    // The sixty added items are what pushes the receipt onto a second page. The signs checked
    // below cover each script in the name, so a missing font for one of them would show.
    const { pages, signs } = contentOf(await receipt(desk.call('anon', { token: TOKEN.invoicePastDue })))
    expect(pages).toBe(2)
    for (const sign of 'ŁŻ王小明김यส') expect(signs).toContain(sign)
  })

  it('keep nobody waiting for a name without an end', async () => {
    await desk.rows(
      `update customers set full_name = repeat('x', 300000) where id = (select customer_id from jobs where id = $1)`,
      [JOB.pastDue],
    )
    // No duration is checked here. A layout that takes too long fails by the time limit of the
    // test runner. The long name stays on the customer, so the receipts of the next test are drawn
    // with it as well.
    expect(contentOf(await receipt(desk.call('anon', { token: TOKEN.invoicePastDue }))).pages).toBeGreaterThan(0)
  })

  it('hide what invoices hide', async () => {
    // Switches all three settings together and draws a new receipt. 'Ω' is put in the address and
    // 'Ψ' in the email because neither occurs elsewhere in the test data set here, and '$' stands
    // for the prices.
    const signs = async (hidden: boolean) => {
      const prefs = { hide_business_address: hidden, hide_customer_info: hidden, hide_pricing: hidden }
      await desk.rows(`update business_settings set address = 'Ω Street', pdf_prefs = $1 where business_id = 'demo'`, [
        JSON.stringify(prefs),
      ])
      return contentOf(await receipt(desk.call('anon', { token: TOKEN.invoicePastDue }))).signs
    }
    await desk.rows(
      `update customers set email = 'Ψ@example.com' where id = (select customer_id from jobs where id = $1)`,
      [JOB.pastDue],
    )
    // Looks for the signs with nothing hidden first. Otherwise their absence in the second loop
    // would prove little, as they might not have been drawn in the first place.
    for (const sign of 'ΩΨ$') expect(await signs(false)).toContain(sign)
    for (const sign of 'ΩΨ$') expect(await signs(true)).not.toContain(sign)
  })
})
