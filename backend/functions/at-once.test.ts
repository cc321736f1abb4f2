/*
 * Sends many requests at the same moment to a real Postgres and checks that money, numbers and
 * messages still add up. `atOnce` starts all the work before it waits for any of it, and the tests
 * then count rows in the database as well as reading the answers. All tests share one desk and its
 * data, so they make their own jobs, cards and customers or look for texts that only they use.
 * Refusals come back from `ask` as strings that begin with the status, while successes are
 * objects.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { busyDatabase } from '../real-postgres/project.ts'
import { Staff } from '../schema/staff.ts'
import { CUSTOMER } from '../seed/ids.ts'
import type { ServerFunction } from './call.ts'
import dismiss from './dismiss-booking.ts'
import giftCards from './gift-cards.ts'
import { TestDesk } from './lib/test-desk.ts'
import sendCampaign from './send-campaign.ts'
import sendEmail from './send-email.ts'
import sendSms from './send-sms.ts'
import pay from './square-payment.ts'
import refund from './square-refund.ts'

// The embedded database does one thing after the other; only a server with many connections shows who gets in between.
let desk: TestDesk
beforeAll(async () => {
  desk = new TestDesk(new Staff(await busyDatabase()))
})
afterAll(() => desk.close())

/**
 * `Array.from` calls `work` for every index before `Promise.all` waits, so the calls overlap
 * instead of following each other. The answers keep the order of the indexes, whichever finishes
 * first.
 */
const atOnce = <T>(count: number, work: (index: number) => Promise<T>) =>
  Promise.all(Array.from({ length: count }, (_, index) => work(index)))
const ask = (run: ServerFunction, body: Record<string, unknown>) => desk.ask(run, 'manager', body)
/**
 * Expects a column called n. Large counts and decimal amounts can arrive as strings, so each is
 * turned into a number before it is compared.
 */
const numbers = async (sql: string, values: unknown[] = []) =>
  (await desk.rows<{ n: string | number }>(sql, values)).map(({ n }) => Number(n))

/** A job of its own that owes this much. */
async function newJob(price: number): Promise<{ id: string; jobNumber: number }> {
  const [job] = await desk.rows<{ id: string; job_number: number }>(
    `insert into jobs (business_id, status, price_override, customer_id) values ('demo', 'Confirmed', $1, $2)
     returning id, job_number`,
    [price, CUSTOMER.nora],
  )
  await desk.rows('select app.reprice($1)', [job?.id])
  return { id: job?.id ?? '', jobNumber: job?.job_number ?? 0 }
}

/**
 * Dollars become cents: 50 is sent as 5000. Each call draws a new `attemptId`, so sending one
 * result several times repeats a single payment, while calling this again makes another one.
 */
const charge = (jobNumber: number, dollars: number) => ({
  action: 'charge',
  businessId: 'demo',
  sourceId: 'cnon:card-nonce-ok',
  amount: dollars * 100,
  jobId: String(jobNumber),
  attemptId: randomUUID(),
})

it('new jobs are numbered without a double or a gap', async () => {
  // Without any jobs `max` is null, which `Number` turns into 0, and the numbers would be expected
  // from 1.
  const [last = 0] = await numbers(`select max(job_number) as n from jobs where business_id = 'demo'`)
  await atOnce(30, () => newJob(10))
  // The order in which the thirty jobs finish doesn't matter. After a last number of 40 the sorted
  // list has to be exactly 41 to 70.
  expect(
    await numbers('select job_number as n from jobs where job_number > $1 and business_id = $2 order by 1', [
      last,
      'demo',
    ]),
  ).toEqual(Array.from({ length: 30 }, (_, index) => last + 1 + index))
})

it('a repeated card payment counts once, and of others for the same job those count that were told so', async () => {
  const [job, crowded] = [await newJob(300), await newJob(300)]
  const repeated = charge(job.jobNumber, 50)
  // The first ten requests share one body and thus one attempt. The other ten are separate charges
  // of $10 for the second job.
  const answers = await atOnce(20, (index) => ask(pay, index < 10 ? repeated : charge(crowded.jobNumber, 10)))
  // Each repetition is told that the payment is recorded, although only one row of 50 may exist.
  for (const answer of answers.slice(0, 10)) expect(answer).toMatchObject({ recorded: true })
  const paid = 'select amount as n from payments where job_id = $1'
  expect(await numbers(paid, [job.id])).toEqual([50])

  // One card at a time: whoever else charges one for this job meanwhile is asked to wait.
  const refused = answers.slice(10).filter((answer) => typeof answer === 'string')
  // The text tells an expected refusal from any other failure, which would also come back as a
  // string.
  for (const answer of refused) expect(answer).toMatch(/^400 Another card is being charged for this job/)
  // Answers and rows must agree: with 7 refused, exactly 3 payments of 10 are expected. A charge
  // that was refused but recorded, or the other way round, changes the length.
  expect(await numbers(paid, [crowded.id])).toEqual(Array(10 - refused.length).fill(10))
  // If all were refused, the check above would pass with no payments at all, so at least one has
  // to get through.
  expect(refused.length).toBeLessThan(10)
})

it('refunds never give back more than was paid', async () => {
  const job = await newJob(100)
  await ask(pay, charge(job.jobNumber, 100))
  // A refund names the payment on the invoice, whose id is looked up through the job.
  const [source] = await desk.rows<{ id: string }>(
    'select p.id from invoice_payments p join invoices i on i.id = invoice_id where job_id = $1',
    [job.id],
  )
  const body = { payment_id: source?.id, amount_to_refund: 30, reason: 'Late', mode: 'owed_again' }
  const answers = await atOnce(10, () => ask(refund, body))
  // Of $100 three refunds of $30 fit, which leaves $10, so the other seven are refused. Each of
  // them must name the same $10.00: a refund that read the amount before the others were done
  // would name more.
  expect(answers.filter((answer) => answer === '400 Only $10.00 is left to refund on this payment.')).toHaveLength(7)
  // The mode puts what was given back on the bill again: 3 × 30 = 90.
  expect(await desk.job(job.id)).toMatchObject({ due: 90 })
})

it('a gift card pays for several jobs what it holds', async () => {
  const [card] = await desk.rows<{ id: string; code: string }>(
    `insert into gift_cards (business_id, name, initial_amount) values ('demo', 'Busy', 100) returning id, code`,
  )
  const jobs = await atOnce(10, () => newJob(30))
  // Each job is tried twice, since indexes 3 and 13 both take job 3. Together the requests ask for
  // far more than the card's 100.
  await atOnce(20, (index) =>
    ask(giftCards, { action: 'redeem_job', businessId: 'demo', amount: 30, code: card?.code, ...jobs[index % 10] }),
  )
  expect(await numbers('select balance as n from gift_cards where id = $1', [card?.id])).toEqual([0])
  const paid = 'select sum(amount) as n from payments where job_id = any ($1)'
  // 100 is not a multiple of 30, so at least one job must have been given a smaller remainder. The
  // sum over the jobs has to match what left the card.
  expect(await numbers(paid, [jobs.map(({ id }) => id)])).toEqual([100])
})

it('a request is either dismissed, with its deposit given back once, or becomes a job', async () => {
  // One job serves all five rounds. Which side wins a round is left to chance, and the checks
  // below hold for both outcomes.
  const job = await newJob(100)
  for (let time = 0; time < 5; time++) {
    const [card] = await desk.rows<{ id: string }>(
      `insert into gift_cards (business_id, name, initial_amount) values ('demo', 'Gift', 50) returning id`,
    )
    // The deposit is taken off the card in the same statement that makes the request, so each
    // round starts with a balance of 0.
    const [booking] = await desk.rows<{ id: string }>(
      `with taken as (select (app.redeem_gift_card($1, null, 50, 'booking', null) ->> 'redemption')::uuid as id)
        insert into bookings (business_id, full_name, deposit, gift_card_redemption_id, gift_card_amount)
        select 'demo', 'Ann', 50, id, 50 from taken returning id`,
      [card?.id],
    )
    // Turns the request into a job only while it has none, and returns a row only if that worked.
    const claim = () =>
      desk.rows('update bookings set job_id = $2 where id = $1 and job_id is null returning id', [booking?.id, job.id])
    // A claim that fails counts as one that found nothing: either way the request didn't become a
    // job.
    const [claimed, ...answers] = await Promise.all([
      claim().catch(() => []),
      ...[0, 1, 2].map(() => ask(dismiss, { bookingId: booking?.id })),
    ])
    const isJob = claimed.length > 0
    // If the claim won, all three dismissals must be refused. Otherwise all three succeed,
    // including those that find the request already dismissed.
    for (const answer of answers) expect(answer).toEqual(isJob ? expect.stringMatching(/already job/) : {})
    // Only the values 0 and 50 are right. Giving the deposit back for each of the three dismissals
    // would leave 150.
    expect(await numbers('select balance as n from gift_cards where id = $1', [card?.id])).toEqual([isJob ? 0 : 50])
  }
})

it('a campaign that is started several times goes out once', async () => {
  const customerIds = [CUSTOMER.priya, CUSTOMER.leo, CUSTOMER.victor]
  await desk.rows('update customers set sms_marketing_opt_in = true where id = any ($1)', [customerIds])
  const body = {
    action: 'send',
    businessId: 'demo',
    data: { category: 'promotional', body: 'Half price', customerIds },
  }
  // Owner and Manager take turns, so the repetitions don't come from a single person.
  await atOnce(12, (index) => desk.ask(sendCampaign, index % 2 ? 'owner' : 'manager', body))
  const texts = await desk.rows(`select to_address from app.outbox where body like 'Half price%'`)
  // Three customers get one text each, where twelve separate campaigns would have sent 36.
  expect(texts).toHaveLength(3)
  // The list must have exactly one entry, so this also proves that only one campaign was recorded.
  expect(await numbers(`select sent_count as n from sms_campaigns where body = 'Half price'`)).toEqual([3])
})

it('no address gets more than ten messages within minutes, also when they are sent at once', async () => {
  await desk.rows(`insert into customers (business_id, full_name, email) values ('demo', 'Crowd', 'crowd@example.com')`)
  // The line break in the service would begin another header if it reached the subject unchanged.
  const data = { customerEmail: 'crowd@example.com', service: 'Wash\r\nBcc: all@example.com' }
  await atOnce(30, () => ask(sendEmail, { action: 'reminder_24h', businessId: 'demo', data }))
  await atOnce(30, () =>
    ask(sendSms, { action: 'manual_reply', businessId: 'demo', data: { customerId: CUSTOMER.owen, body: 'Crowd' } }),
  )
  const mails = await desk.rows(`select subject from app.outbox where to_address = 'crowd@example.com'`)
  // Ten of the thirty mails go out. The subject stays on one line, with the address taken out of
  // it.
  expect(mails).toEqual(Array(10).fill({ subject: 'Reminder: Wash Bcc:' }))
  expect(await numbers(`select count(*) as n from app.outbox where body = 'Crowd'`)).toEqual([10])
})

it('a customer who is referred on many jobs at once gets one referral, and the others are told so', async () => {
  const [customer] = await desk.rows<{ id: string }>(
    `insert into customers (business_id, full_name) values ('demo', 'Newcomer') returning id`,
  )
  const jobs = await desk.rows<{ id: string }>(
    `insert into jobs (business_id, customer_id) select 'demo', $1 from generate_series(1, 10) returning id`,
    [customer?.id],
  )
  // A refusal becomes its text instead of ending `Promise.all`, so all ten answers can be looked
  // at.
  const refer = (id: string) =>
    desk.staff.rows(desk.staff.who('manager'), 'select job_referral_set($1, $2)', [id, CUSTOMER.nora]).catch(String)
  const answers = await Promise.all(jobs.map(({ id }) => refer(id)))
  // Whoever comes after the first one is done gives it another referrer.
  for (const refused of answers.filter((answer) => typeof answer === 'string'))
    expect(refused).toBe('error: Somebody else has just added a referral of this customer, on another job.')
  // However many of the calls were accepted, the customer must end up with a single referral.
  expect(
    await numbers('select count(*) as n from customer_referrals where referred_customer_id = $1', [customer?.id]),
  ).toEqual([1])
})

it('any two changes of a job wait for each other, and none of them is refused', async () => {
  const owner = desk.staff.who('owner')
  const line = (price: number, vehicle_id?: string) =>
    JSON.stringify([{ kind: 'service', name: 'Wash', unit_price: price, vehicle_id }])
  // Makes a new customer, contact, vehicle, credit and job for each pair of changes, so that the
  // two compete for the same records and find none that an earlier pair has altered.
  const make = async () => {
    const [of] = await desk.rows<Record<'job' | 'customer' | 'vehicle', string>>(
      `with customer as (insert into customers (business_id, full_name, address) values ('demo', 'Ann', '1 Oak St')
          returning id),
        contact as (insert into customer_contacts (business_id, customer_id, name) select 'demo', id, 'Bo' from customer
          returning id),
        vehicle as (insert into vehicles (business_id, customer_id, make) select 'demo', id, 'Audi' from customer
          returning id),
        credit as (insert into customer_credits (business_id, customer_id, amount, reason) select 'demo', id, 50, 'Late'
          from customer)
        insert into jobs (business_id, customer_id, contact_id) select 'demo', customer.id, contact.id
        from customer, contact returning id as job, customer_id as customer,
          (select id from vehicle) as vehicle`,
    )
    const { job, customer, vehicle } = of!
    await desk.staff.rows(owner, 'select job_save_items($1, $2)', [job, line(300, vehicle)])
    await desk.staff.rows(owner, 'select job_credit_apply($1, 10)', [job])
    // Applying the credit leaves a payment on the job, the only one it has so far. Two of the
    // changes below need its id.
    const [credit] = await desk.rows<{ id: string }>('select id from payments where job_id = $1', [job])
    return { job, customer, vehicle, credit: credit!.id }
  }
  type Made = Awaited<ReturnType<typeof make>>
  const changes: ((of: Made) => [sql: string, ...values: string[]])[] = [
    ({ job }) => [`insert into payments (job_id, amount, payment_method) values ($1, 5, 'Cash')`, job],
    ({ job }) => [`update jobs set notes = 'Gate 12' where id = $1`, job],
    ({ job, vehicle }) => ['select job_save_items($1, $2)', job, line(200, vehicle)],
    ({ job }) => ['select job_credit_apply($1, 5)', job],
    ({ credit }) => ['select job_credit_unapply($1)', credit],
    ({ credit }) => [`update payments set notes = 'By phone' where id = $1`, credit],
    ({ customer }) => ['update customers set address = null where id = $1', customer],
    ({ customer }) => [`select customer_contacts_save($1, '[]')`, customer],
    ({ vehicle }) => [`update vehicles set model = 'A4' where id = $1`, vehicle],
  ]
  // Each change is paired with itself and with those after it, so no pair comes up in both orders:
  // nine changes make 9 + 8 + … + 1 = 45 pairs.
  const pairs = changes.flatMap((first, index) => changes.slice(index).map((second) => [first, second]))
  // Three rounds, 135 plays in all, because a clash depends on timing and may not show the first
  // time.
  const waiting = [...pairs, ...pairs, ...pairs]
  const play = async () => {
    // The eight players share one list. `pop` finishes without a pause, so no pair is handed out
    // twice, and each player stops when the list is empty.
    for (let pair = waiting.pop(); pair; pair = waiting.pop()) {
      const made = await make()
      // Postgres ends one of two transactions that wait for each other with an error. That rejects
      // here and fails the test, so changes have to take their locks in an order that agrees.
      await Promise.all(
        pair.map(async (change) => {
          const [sql, ...values] = change(made)
          await desk.staff.rows(owner, sql, values)
        }),
      )
    }
  }
  await atOnce(8, play)
})
