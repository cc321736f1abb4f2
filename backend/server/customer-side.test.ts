/*
 * Runs the customer calls directly, without HTTP, and checks both their answers and the rows they
 * leave behind. A success comes back as an object and a refusal as a string of status and message,
 * such as '400 Enter an amount.', so the expectations tell them apart by type. One desk with the
 * 'demo' seed serves the whole run, and the tests build on its state in order: invoices stay paid
 * and gift cards stay spent. Tests that change business settings therefore put them back. Switches
 * on the desk make charges or mails fail on demand.
 */
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import giftCards from '../functions/gift-cards.ts'
import { TestDesk } from '../functions/lib/test-desk.ts'
import sendSms from '../functions/send-sms.ts'
import refund from '../functions/square-refund.ts'
import {
  CUSTOMER,
  ESTIMATE,
  GIFT_CARD,
  GIFT_CODE,
  GIFT_PRODUCT,
  INVOICE,
  JOB,
  SERVICE,
  SHOP,
  TOKEN,
} from '../seed/ids.ts'
import { SIGNATURE } from '../seed/photo.ts'
import { customerSide } from './customer-side.ts'
import { invoiceDue } from './customers/pay-page.ts'

let desk: TestDesk
beforeAll(async () => {
  desk = await TestDesk.open('demo')
})
afterAll(() => desk.close())

/**
 * Customers have no account, so calls run as 'anon' and the token or business in the body is what
 * identifies their subject. An unknown path throws here, so that a typing error in a test can't
 * pass for a refusal.
 */
async function customer(path: string, body: Record<string, unknown>): Promise<unknown> {
  const run = customerSide[path]
  if (!run) throw new Error(`No call ${path}`)
  return desk.ask(run, 'anon', body)
}

it('an estimate is approved once, with the extras that were ticked', async () => {
  const accept = { token: TOKEN.estimateSent, decision: 'accept', options: ['b'], signature: SIGNATURE }
  // The second value begins with a valid signature and goes on with markup, so checking just the
  // start of the string would let it through.
  for (const signature of ['javascript:alert(1)', `${SIGNATURE}" onload="alert(1)`]) {
    expect(await customer('estimate', { ...accept, signature })).toMatch(/^400 /)
  }
  expect(await customer('estimate', { ...accept, deposit: '$200' })).toBe('400 Enter an amount.')
  // The decline applies to one charge: the 231 fails and the 200 right after it succeeds without
  // the switch being cleared. It also shows that a declined deposit leaves the estimate open,
  // since the same token is then accepted.
  desk.switches.set({ charge: 'decline' })
  expect(await customer('estimate', { ...accept, deposit: 231 })).toBe('400 Card was declined.')
  const answer = await customer('estimate', { ...accept, deposit: 200 })
  expect(answer).toMatchObject({ total: 924 })
  const { jobId } = answer as { jobId: string }
  // Of the 924 in total, 200 is paid, which leaves 724 due.
  expect(await desk.job(jobId)).toMatchObject({ total: 924, due: 724, status: 'Deposit Paid' })
  const [made] = await desk.rows(
    `select j.status, j.vehicle, j.customer_id, j.package, j.category, signature_png, deposit_amount::float,
        (select json_agg(duration_minutes order by sort) from job_items where job_id = j.id) as minutes,
        (select payment_type from payments where job_id = j.id) as paid
      from jobs j join proposals on converted_to_job_id = j.id where j.id = $1`,
    [jobId],
  )
  // The row itself still says 'Quote' while `desk.job` reported 'Deposit Paid', so the payment
  // status is worked out from the payments and not stored in this column. The null in `minutes` is
  // the ticked extra, which has no duration of its own.
  expect(made).toEqual({
    status: 'Quote',
    vehicle: '2024 Toyota Camry',
    customer_id: CUSTOMER.hannah,
    package: 'Ceramic Coating',
    category: 'exterior',
    minutes: [480, null],
    signature_png: SIGNATURE,
    deposit_amount: 200,
    paid: 'Deposit',
  })
  // Sorting by action gives the two entries a fixed order, which their times might not if they
  // were written together.
  const log = `select message from activity_log where entity = 'job' and entity_id = $1 order by action`
  expect(await desk.rows(log, [jobId])).toEqual([
    { message: expect.stringMatching(/— Job created from proposal EST-\d+, which its customer approved online$/) },
    { message: expect.stringMatching(/— Deposit of \$200\.00 paid online$/) },
  ])
  // An estimate that was accepted before is refused, and so are an expired and a declined one,
  // although the rest of the request is valid.
  expect(await customer('estimate', accept)).toMatch(/^400 /)
  expect(await customer('estimate', { ...accept, token: TOKEN.estimateExpired })).toMatch(/^400 /)
  expect(await customer('estimate', { ...accept, token: TOKEN.estimateDeclined })).toMatch(/^400 /)
})

it('a conversion that broke off leaves the estimate to its customer, who makes no second job or customer', async () => {
  const { staff } = desk
  // Plays the part of a staff conversion, which first claims the estimate by changing its status.
  // The conditions on `converted_to_job_id` and `accepted_at` make the claim match no row once the
  // estimate has become a job, so the number of returned ids tells whether it succeeded.
  const claim = (status: string) =>
    staff.rows(
      staff.who('manager'),
      `update proposals set status = $2 where id = $1 and converted_to_job_id is null and accepted_at is null returning id`,
      [ESTIMATE.expired, status],
    )
  // Without an end date the expired estimate is open again, and without a customer its conversion
  // has to find or make one.
  await desk.rows('update proposals set valid_until = null, customer_id = null where id = $1', [ESTIMATE.expired])
  const accept = { token: TOKEN.estimateExpired, decision: 'accept' }
  expect(await claim('Accepted')).toHaveLength(1)
  expect(await customer('estimate', accept)).toMatch(/^400 /)
  // This is what a conversion leaves when it stops halfway: a customer whose id is the estimate's
  // own. Reusing that id is what lets a second attempt recognise the first one's work.
  await desk.rows(`insert into customers (id, business_id, full_name) values ($1, 'demo', 'Made by the console')`, [
    ESTIMATE.expired,
  ])
  expect(await claim('Sent')).toHaveLength(1)

  // The job also takes the estimate's id, so repeating the conversion can't produce a second one.
  // The customer inserted above is picked up instead of duplicated.
  expect(await customer('estimate', accept)).toMatchObject({ jobId: ESTIMATE.expired })
  const [job] = await desk.rows('select customer_id from jobs where id = $1', [ESTIMATE.expired])
  expect(job).toEqual({ customer_id: ESTIMATE.expired })
  // Now that the job exists, the estimate can no longer be handed back to its customer.
  expect(await claim('Sent')).toEqual([])
})

// The rule is checked at three levels: the call that charges, the amount shown on the page, and
// the database function that records a payment. The last one must hold by itself, because a job
// may be cancelled after the first two have looked.
it('nobody pays for a cancelled job', async () => {
  const step = () => customer('pay', { token: TOKEN.invoiceOpened, step: 'pay' })
  const { job_id: job } = (
    await desk.rows<{ job_id: string }>('select job_id from invoices where public_token = $1', [TOKEN.invoiceOpened])
  )[0]!
  const [before] = await desk.rows<{ status: string }>('select status from jobs where id = $1', [job])
  await desk.rows(`update jobs set status = 'Cancelled' where id = $1`, [job])
  expect(await step()).toBe('400 This job was cancelled, so nothing is due on it.')
  expect(await invoiceDue(desk.staff.db, TOKEN.invoiceOpened)).toMatchObject({
    amount: 0,
    text: expect.stringContaining('This job was cancelled'),
  })
  await expect(desk.rows(`select app.pay_invoice($1, 10, 'sqp_late')`, [TOKEN.invoiceOpened])).rejects.toThrow(
    'This job was cancelled',
  )
  // The desk is shared, so the job gets its earlier status back for the tests that follow.
  await desk.rows('update jobs set status = $2 where id = $1', [job, before!.status])
})

it('takes no money that nobody could refund, and offers none to be paid', async () => {
  const connected = (on: boolean) =>
    desk.rows(`update business_settings set square_enabled = $1 where business_id = 'demo'`, [on])
  const text = { action: 'invoice_link', businessId: 'demo', data: { invoiceId: INVOICE.pastDue } }
  await connected(false)
  expect(await customer('pay', { token: TOKEN.invoicePastDue, step: 'pay' })).toMatch(/^400 .* takes no cards online/)
  expect(await invoiceDue(desk.staff.db, TOKEN.invoicePastDue)).toMatchObject({
    takesCards: false,
    text: expect.stringContaining("can't be paid online"),
  })
  // The same text goes out once without card payments and once with them. The query below reads
  // every invoice link text on the desk, so an earlier test that sent one would add to the
  // expected pair.
  await desk.ask(sendSms, 'owner', text)
  await connected(true)
  await desk.ask(sendSms, 'owner', text)
  const sent = await desk.rows<{ body: string }>(
    `select body from sms_messages where action = 'invoice_link' order by created_at`,
  )
  // Picks the words between "ready. " and the colon, which invite to pay only when the page can
  // take a card.
  expect(sent.map(({ body }) => /ready\. ([\w ]+):/.exec(body)?.[1])).toEqual(['View', 'View and pay'])
})

it('the pay page tells what happened and closes the invoice once all is paid', async () => {
  const step = (name: string, more = {}) => customer('pay', { token: TOKEN.invoicePastDue, step: name, ...more })
  await step('open')
  desk.switches.set({ charge: 'decline' })
  expect(await step('pay')).toBe('400 Card was declined.')
  // 283.99 less this part payment of 100 leaves the 183.99 that the next call charges when it
  // names no amount. A further call then finds nothing due.
  expect(await step('pay', { amount: 100 })).toMatchObject({ paid: 100 })
  expect(await step('pay')).toMatchObject({ paid: 183.99 })
  expect(await step('pay')).toMatch(/^400 /)
  expect(await desk.job(JOB.pastDue)).toMatchObject({ due: 0, status: 'Paid in Full' })
  const [invoice] = await desk.rows('select status, amount_paid::float, link_open_count from invoices where id = $1', [
    INVOICE.pastDue,
  ])
  expect(invoice).toEqual({ status: 'Paid', amount_paid: 283.99, link_open_count: 1 })
  const events = await desk.rows<{ event_type: string }>(
    'select event_type from payment_events where invoice_id = $1 order by occurred_at, event_type',
    [INVOICE.pastDue],
  )
  // Every attempt that reached the card has a start and an outcome, the declined one too. The
  // refused last call adds nothing, and neither did the earlier test's attempt on this invoice
  // while cards were off.
  expect(events.map((event) => event.event_type)).toEqual([
    'link_opened',
    'payment_started',
    'payment_failed',
    'payment_started',
    'payment_completed',
    'payment_started',
    'payment_completed',
  ])
})

// Follows the money on one invoice: 100 is paid and 40 of it goes back as 'owed_again', which
// raises what is due by 40 to 99.99. Before the first payment it was therefore 159.99. Paying the
// rest brings it to 0, and from then on the invoice link is refused.
it('an open invoice asks again for what went back and is still owed; once paid, nobody is sent it', async () => {
  const token = TOKEN.invoiceJustPastDue
  const due = async () => (await invoiceDue(desk.staff.db, token))?.amount
  await customer('pay', { token, step: 'pay', amount: 100 })
  const [payment] = await desk.rows<{ id: string }>('select id from invoice_payments where invoice_id = $1', [
    INVOICE.justPastDue,
  ])
  const body = { payment_id: payment?.id, amount_to_refund: 40, reason: 'Wrong card', mode: 'owed_again' }
  expect(await desk.ask(refund, 'owner', body)).toMatchObject({ recorded: true })
  expect(await due()).toBe(99.99)
  await customer('pay', { token, step: 'pay' })
  expect(await due()).toBe(0)
  const call = { action: 'invoice_link', businessId: 'demo', data: { invoiceId: INVOICE.justPastDue } }
  expect(await desk.ask(sendSms, 'owner', call)).toBe('400 Nothing is due on this invoice.')
})

it('a page that is open twice charges once; nobody approves an estimate that they have not seen', async () => {
  const { rows } = desk
  // The invoice asks for 100 more than its job's total and carries an adjustment of 20, so its
  // stored amount differs from what is really owed. It must still close as 'Paid' once the job is
  // settled.
  const [invoice] = await rows<{ token: string }>(
    `insert into invoices (business_id, job_id, status, final_amount, public_token, adjustments)
      select 'demo', id, 'Sent', total + 100, gen_random_uuid(), '[{"description": "Sand", "amount": 20}]'
      from jobs where id = $1 returning public_token as token`,
    [JOB.todayUnassigned],
  )
  // A slow charge is still running when the second call arrives. With an instant one the calls
  // could finish one after the other, and the second would get the "Nothing is due" answer
  // instead.
  desk.switches.set({ charge: 'slow' })
  const pay = () => customer('pay', { token: invoice?.token, step: 'pay' })
  const answers = await Promise.all([pay(), pay()])
  expect(answers.filter((answer) => typeof answer === 'object')).toHaveLength(1)
  expect(answers.filter((answer) => typeof answer === 'string')).toEqual([
    '400 Another card is being charged for this job. Wait, then check what is due.',
  ])
  expect(await pay()).toBe('400 Nothing is due on this invoice.')
  // It was sent before the price came down.
  expect(await rows('select status from invoices where public_token = $1', [invoice?.token])).toEqual([
    { status: 'Paid' },
  ])

  const token = TOKEN.estimateExpired
  // An earlier test turned this estimate into a job. Undoing that makes it acceptable again, so
  // the refusal below can only come from its version. The returned version is the one the customer
  // has seen.
  const seen = await rows<{ version: number }>(
    `update proposals set valid_until = null, converted_to_job_id = null, accepted_at = null, status = 'Sent'
      where public_token = $1 returning version`,
    [token],
  )
  // The test doesn't touch `version` itself: changing the price has to move it, or the outdated
  // answer would be accepted.
  await rows('update proposals set price = price + 100 where public_token = $1', [token])
  const answer = { token, decision: 'accept', version: seen[0]?.version }
  expect(await customer('estimate', answer)).toBe('400 This estimate has changed since you opened it. Reload the page.')
})

it.each([
  ['the Virtual Shop is closed', `shop_prefs = '{"open": false}'`],
  ['no day is offered', `available_days = '[]'`],
])('takes no booking while %s', async (_, off) => {
  const [before] = await desk.rows(
    `select shop_prefs, available_days from business_settings where business_id = 'demo'`,
  )
  await desk.rows(`update business_settings set ${off} where business_id = 'demo'`)
  expect(await customer('booking', { businessId: 'demo', full_name: 'Ann' })).toBe(
    '409 Online booking is closed right now.',
  )
  // The saved columns travel as JSON, and `jsonb_populate_record` turns them back into the types
  // of the settings table.
  await desk.rows(
    `update business_settings s set (shop_prefs, available_days) = (select shop_prefs, available_days
      from jsonb_populate_record(s, $1)) where business_id = 'demo'`,
    [JSON.stringify(before)],
  )
})

it('takes bookings only for what the business offers', async () => {
  // A Tuesday, with a job at 10:00 AM.
  const day = '2031-05-06'
  // One job or booking per time fits in the field, and two across field and shop together. The 60
  // days of notice don't affect the fixed day in 2031, but do rule out tomorrow.
  const rules = {
    available_days: ['Tue'],
    available_time_slots: ['10:00 AM', '1:00 PM'],
    booking_capacity: 1,
    booking_total_capacity: 2,
    booking_min_days_ahead: 60,
  }
  await desk.rows(
    `insert into jobs (business_id, job_number, status, service_date, service_time)
      values ('demo', 90001, 'Confirmed', $1, '10:00 AM')`,
    [day],
  )
  const [before] = await desk.rows(`select * from business_settings where business_id = 'demo'`)
  // Writes just the columns named in `rules`, whose array of keys becomes a comma-separated list
  // inside the template. Keys absent from `to` keep their present value, because the current row
  // `s` is the base of the populated record.
  const set = (to: object) =>
    desk.rows(
      `update business_settings s set (${Object.keys(rules)}) = (select ${Object.keys(rules)}
        from jsonb_populate_record(s, $1)) where business_id = 'demo'`,
      [JSON.stringify(to)],
    )
  await set(rules)
  const book = (more: object) =>
    customer('booking', { businessId: 'demo', full_name: 'Ann', deposit: 0, service_date: day, ...more })
  const tomorrow = new Date(Date.now() + 86_400_000).toISOString().slice(0, 10)
  expect(await book({ service_time: '1:00 PM' })).toHaveProperty('bookingId')
  // It waits for an answer, and there is one van.
  expect(await book({ service_time: '1:00 PM' })).toBe('409 This time is taken.')
  // The job inserted above fills the field at 10:00 AM. The shop has room of its own, so the next
  // request for the same time is accepted as the second of the two allowed in total.
  expect(await book({ service_time: '10:00 AM' })).toBe('409 This time is taken.')
  expect(await book({ service_time: '10:00 AM', shop_id: SHOP.main })).toHaveProperty('bookingId')
  expect(await book({ service_time: '2:00 PM' })).toBe('409 This time is not offered.')
  expect(await book({ service_date: '2031-05-07' })).toBe('409 No bookings are taken for a Wednesday.')
  // With every weekday open, tomorrow can't be refused for its weekday, which leaves the 60 days
  // as the reason. They still apply, as this call doesn't name them.
  await set({ available_days: ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat'], booking_total_capacity: 1 })
  expect(await book({ service_date: tomorrow })).toBe('409 This day is too soon.')
  expect(await book({ service_time: '10:00 AM', shop_id: SHOP.main })).toBe('409 This time is taken.')
  await set(before!)
})

// The last column lists which of three requests are refused. The job asked for at 10:00 AM runs
// into an event that begins at 10:30, so its length counts and not just its start. An event that
// ends at exactly 10:00 doesn't block it.
it.each([
  ['all day', { all_day: true }, ['field', 'shop', 'day']],
  ['two hours', { event_time: '10:30 AM', end_time: '12:00 PM' }, ['field', 'shop']],
  ['two hours at one place', { event_time: '10:30 AM', end_time: '12:00 PM', block_place: 'field' }, ['field']],
  ['the hour before', { event_time: '9:00 AM', end_time: '10:00 AM' }, []],
])('nobody books during an event that blocks bookings: %s', async (_, event, blocked) => {
  const day = '2032-03-02'
  // The event runs from 1 to 3 March and the bookings ask for the 2nd, so a check of the first or
  // last day alone would miss it. Keys that a case leaves out become null, hence the `coalesce`
  // for `all_day`.
  await desk.rows(
    `insert into events (business_id, title, event_type, event_date, end_date, blocks_booking, all_day, event_time, end_time, block_place)
      select 'demo', 'Closed', 'Closed', '2032-03-01', '2032-03-03', true, coalesce(all_day, false), event_time, end_time, block_place
      from jsonb_populate_record(null::events, $1)`,
    [JSON.stringify(event)],
  )
  const book = (more: object) =>
    customer('booking', { businessId: 'demo', full_name: 'Ann', deposit: 0, service_date: day, ...more })
  // The request without a time is refused by the all-day event alone, since there is no hour to
  // compare with the others.
  const answers = {
    field: await book({ service_time: '10:00 AM' }),
    shop: await book({ service_time: '10:00 AM', shop_id: SHOP.main }),
    day: await book({}),
  }
  const refused = Object.entries(answers).filter(([, answer]) => answer === '409 No bookings are taken at this time.')
  expect(refused.map(([name]) => name)).toEqual(blocked)
  // The cases share one date, so events and bookings left over from one would decide the answers
  // of the next.
  await desk.rows(`delete from events where event_date = '2032-03-01'`)
  await desk.rows('delete from bookings where service_date = $1', [day])
})

it('a booking takes its deposit from the gift card first', async () => {
  const booking = {
    businessId: 'demo',
    full_name: 'June Park',
    service_id: SERVICE.ceramic,
    service_date: '2033-01-10',
    giftCode: GIFT_CODE.unused,
    email: 'june@example.com',
    addons: [{ id: null, name: 'Pet hair', price: 20 }],
    addons_total: 20,
    discount_code: 'spring 10',
  }
  const balance = async () =>
    (await desk.rows('select balance::float from gift_cards where id = $1', [GIFT_CARD.unused]))[0]
  desk.switches.set({ charge: 'decline' })
  expect(await customer('booking', booking)).toBe('400 Card was declined.')
  // The gift card must be whole again after the bank card was declined, otherwise the customer
  // would lose 100 without a booking.
  expect(await balance()).toEqual({ balance: 100 })

  // On sale for 799, with 20 for the hair; a quarter of it is 204.75.
  const { bookingId } = (await customer('booking', booking)) as { bookingId: string }
  const [row] = await desk.rows(
    `select status, total::float, deposit::float, gift_card_amount::float, service_regular_price::float,
      square_payment_id is not null as by_card from bookings where id = $1`,
    [bookingId],
  )
  // The gift card covers 100 of the 204.75, so 104.75 is left for the bank card. The total stays
  // 799 + 20 = 819: the discount code is passed on in tidied form, as SPRING10, but takes nothing
  // off here.
  expect(row).toEqual({
    status: 'Pending',
    total: 819,
    deposit: 204.75,
    gift_card_amount: 100,
    service_regular_price: 899,
    by_card: true,
  })
  expect(await balance()).toEqual({ balance: 0 })
  const [mail] = await desk.rows(`select body from app.outbox where to_address = $1`, [booking.email])
  expect(mail).toEqual({
    body: expect.stringContaining(`Ceramic Coating +1 more
Total: $819.00
Discount code: SPRING10
Deposit paid: $204.75, $100.00 of it by gift card`),
  })
  expect(await customer('booking', booking)).toBe('400 Nothing is left on this gift card.')
})

it('a request names its package with its category where another one is called the same', async () => {
  // A copy of the service in another category makes the package name ambiguous, which is when the
  // category has to be added.
  await desk.rows(
    `insert into business_services (business_id, category, package, price)
      select business_id, 'boats', package, 1 from business_services where id = $1`,
    [SERVICE.ceramic],
  )
  const asks = { businessId: 'demo', full_name: 'Ida', email: 'ida@example.com', service_id: SERVICE.ceramic }
  await customer('booking', { ...asks, deposit: 0, service_date: '2033-01-14' })
  // The single request leaves two mails that mention Ida, and both must name the category. The
  // pattern cuts out the package name up to the end of its line.
  const mails = await desk.rows<{ called: string }>(
    `select substring(body from 'Ceramic Coating.*?(?=\n|$)') as called from app.outbox where body like '%Ida%' order by created_at`,
  )
  expect(mails.map(({ called }) => called)).toEqual([
    'Ceramic Coating (Exterior Only)',
    expect.stringMatching(/^Ceramic Coating \(/),
  ])
  await desk.rows(`delete from business_services where category = 'boats'`)
})

it('a booking that no bank card can pay for has the deposit that its gift card pays', async () => {
  const connect = (on: boolean) =>
    desk.rows(`update business_settings set square_enabled = $1 where business_id = 'demo'`, [on])
  const asks = { businessId: 'demo', full_name: 'Lou', deposit: 50, service_date: '2033-01-11' }
  // The previous deposit test emptied this card. With 20 on it and no bank cards taken, the 50
  // asked for shrinks to 20, and without a gift card to 0, so no booking claims a deposit that
  // nobody paid.
  await desk.rows('update gift_cards set balance = 20 where id = $1', [GIFT_CARD.unused])
  await connect(false)
  expect(await customer('booking', { ...asks, giftCode: GIFT_CODE.unused })).toMatchObject({ deposit: 20 })
  expect(await customer('booking', asks)).toMatchObject({ deposit: 0 })
  await connect(true)
})

it.each([
  ['that is switched off', SERVICE.retired],
  ['of a hidden category', SERVICE.fleetWash],
])('nobody books or pays for a service %s', async (_, service_id) => {
  const asks = { businessId: 'demo', full_name: 'Kim', service_id, deposit: 20, service_date: '2033-01-12' }
  expect(await customer('booking', asks)).toBe('409 This service is no longer offered. Please choose another one.')
  // `select from` returns a row without columns for each match, so an empty array proves that no
  // booking was stored.
  expect(await desk.rows(`select from bookings where full_name = 'Kim'`)).toEqual([])
})

it('a booking is checked against what the business offers by now', async () => {
  const asks = { businessId: 'demo', full_name: 'Kim Doe', deposit: 20, service_date: '2033-01-13' }
  const book = (more: object) => customer('booking', { ...asks, ...more })
  const [addon] = await desk.rows<{ id: string }>(`select id from business_addons where business_id = 'demo' limit 1`)
  // Switching the add-on off stands for a change made after the customer loaded the page. It is
  // switched on again below, so that later requests aren't refused for it.
  await desk.rows('update business_addons set is_active = false where id = $1', [addon?.id])
  const addons = [{ id: addon?.id, name: 'Wax', price: 40 }]
  expect(await book({ addons })).toBe('409 An add-on is no longer offered. Please choose again.')
  await desk.rows('update business_addons set is_active = true where id = $1', [addon?.id])
  expect(await book({ shop_id: SHOP.garage })).toMatch(/^409 This shop takes no bookings any more/)

  const made = async (more: object) => {
    const { bookingId } = (await book(more)) as { bookingId: string }
    const columns = 'location_type, shop_id, deposit::int, square_payment_id is not null as paid'
    return (await desk.rows(`select ${columns} from bookings where id = $1`, [bookingId]))[0]
  }
  const coating = { service_id: SERVICE.ceramic, location_type: 'field', address: '4 Elm St' }
  const paid = { deposit: 20, paid: true }
  // The request says 'field' with an address, yet the booking is stored for the shop: the service
  // decides where this work is done. Without a chosen shop, `shop_id` stays null.
  expect(await made(coating)).toEqual({ location_type: 'shop', shop_id: null, ...paid })
  expect(await made({ ...coating, shop_id: SHOP.main })).toEqual({ location_type: 'shop', shop_id: SHOP.main, ...paid })
  const setDeposit = (percent: number) =>
    desk.rows(`update business_settings set deposit_percentage = $1 where business_id = 'demo'`, [percent])
  // The business now asks for no deposit, so the 20 in the request is dropped and no card is
  // charged. The percentage then goes back to 25.
  await setDeposit(0)
  expect(await made({})).toMatchObject({ deposit: 0, paid: false })
  await setDeposit(25)
})

it('only a paid booking is confirmed by text, as its switch says', async () => {
  const asks = { businessId: 'demo', full_name: 'Tim', phone: '732 555 0188', receive_reminders: true }
  // Both bookings share the phone number and ask for reminders. A single text in the outbox means
  // the one without a deposit got none.
  for (const deposit of [0, 20]) await customer('booking', { ...asks, deposit, service_date: '2033-01-11' })
  expect(await desk.rows(`select kind from app.outbox where to_address = '+17325550188'`)).toEqual([{ kind: 'sms' }])
})

it('the text about a booking stands with the customer who will get its job', async () => {
  const [nora] = await desk.rows<{ email: string }>('select email from customers where id = $1', [CUSTOMER.nora])
  const asks = { businessId: 'demo', deposit: 20, receive_reminders: true, service_date: '2033-01-12' }
  const own = { full_name: 'Jo', phone: '732 555 0187' }
  // The address has a leading space and capital letters but still finds Nora, although name and
  // phone are not hers. An unknown address gives no customer, and an empty one mustn't match the
  // customer stored with an empty address.
  await customer('booking', { ...asks, ...own, email: ` ${nora?.email.toUpperCase()}`, service_time: '9:00 AM' })
  await customer('booking', { ...asks, ...own, email: 'nobody-yet@example.com', service_time: '1:00 PM' })
  // Somebody else without an address may be stored with an empty one.
  await desk.rows(`insert into customers (business_id, full_name, email) values ('demo', 'No Mail', '')`)
  await customer('booking', { ...asks, ...own, email: '', service_time: '3:00 PM' })
  const sent = `select customer_id from sms_messages where phone = '+17325550187' order by created_at`
  expect(await desk.rows(sent)).toEqual([{ customer_id: CUSTOMER.nora }, { customer_id: null }, { customer_id: null }])
})

it('whoever paid is not told that it failed because a mail did not go out, and would pay again', async () => {
  // The failing mails are logged as errors, which would clutter the test output.
  const logged = vi.spyOn(console, 'error').mockReturnValue()
  const ann = { businessId: 'demo', full_name: 'Ann', service_id: SERVICE.ceramic, email: 'ann@example' }
  expect(await customer('booking', ann)).toBe('400 Enter a valid email address.')
  expect(await desk.rows(`select from bookings where email = 'ann@example'`)).toEqual([])
  // This failure outlasts a single mail: the gift order after the booking runs into it as well. It
  // therefore has to be cleared at the end, or later tests would get no mails.
  desk.switches.set({ email: 'fail!' })
  expect(await customer('booking', { ...ann, email: 'ann@example.com' })).toHaveProperty('bookingId')
  const order = { productId: GIFT_PRODUCT.egift, amount: 50, recipientEmail: 'ann@example.com' }
  expect(await customer('gift-order', order)).toHaveProperty('giftCardId')
  const sent = () =>
    desk.rows(`select sent_at is not null as sent from gift_cards where recipient_email = $1`, [order.recipientEmail])
  // The order succeeds, and the empty `sent_at` keeps on record that the card hasn't reached its
  // recipient.
  expect(await sent()).toEqual([{ sent: false }])
  desk.switches.clear()
  logged.mockRestore()
})

it('a gift card bought online can be used at once', async () => {
  const order = { productId: GIFT_PRODUCT.egift, recipientEmail: 'june@example.com' }
  expect(await customer('gift-order', { ...order, amount: 10 })).toBe('400 Minimum is $25.00')
  const { giftCardId } = (await customer('gift-order', { ...order, amount: 75 })) as { giftCardId: string }
  const [job] = await desk.rows<{ job_number: number }>('select job_number from jobs where id = $1', [JOB.dayOne])
  // No recipient is named here, so the code has to go to the buyer, who would otherwise have paid
  // for a card that can't be used.
  await customer('gift-order', { productId: GIFT_PRODUCT.egift, amount: 50, purchaserEmail: 'sam@example.com' })
  const mails = await desk.rows(`select body ~ 'Code: ' as code from app.outbox where to_address = 'sam@example.com'`)
  expect(mails).toEqual([{ code: true }])
  const [card] = await desk.rows<{ code: string }>('select code from gift_cards where id = $1', [giftCardId])
  const redeem = { action: 'redeem_job', businessId: 'demo', jobNumber: job?.job_number, amount: 75, code: card?.code }
  // The whole 75 is redeemed against a job by its code, with no step by the staff between buying
  // and using it.
  expect(await desk.ask(giftCards, 'manager', redeem)).toEqual({ applied: 75 })
})

// The keyword counts in any case, as 'Stop' shows, and the number is matched in its +1 form
// however it was written. START keeps the row and clears its time, so the list has one entry both
// times. Ordinary messages get no automatic reply.
it('a customer who texts STOP is told so and gets no more', async () => {
  const say = (body: string) => customer('sms/inbound', { businessId: 'demo', from: '(732) 555-0121', body })
  expect(await say('Stop')).toMatchObject({ customerId: CUSTOMER.nora, reply: expect.stringMatching(/unsubscribed/) })
  const stopped = () =>
    desk.rows(`select opted_out_at is not null as out from sms_opt_outs where phone = '+17325550121'`)
  expect(await stopped()).toEqual([{ out: true }])
  await say('START')
  expect(await stopped()).toEqual([{ out: false }])
  expect(await say('Thanks, see you!')).toMatchObject({ reply: null })
})
