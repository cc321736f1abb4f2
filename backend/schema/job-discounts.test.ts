/*
 * Drives the SQL of a job database through the Staff helper and checks what discounts, codes,
 * referral rewards and fees leave of a job's total when the catalog, the settings or the place
 * change. Lines go in through job_save_items, by way of newJob and change, and total reads back
 * what the database made of them. One database is opened before the first test and closed after
 * the last, so rows and settings from one test are still there for the next; only the first group
 * resets its catalog. Two tests put rows back into an older state and then run a change file over
 * them.
 */
import { randomUUID } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest'
import { coversJob } from '../../src/shared/rules/money/discount.ts'
import { Staff } from './staff.ts'

/** What a job's discounts and fees hold on to while the catalog, its customer's plans and its place change. */

type Row = Record<string, unknown>

/** Two packages of one name, each with a price for cars and one for trucks. */
const [DETAIL_CAR, DETAIL_TRUCK, BOAT] = [randomUUID(), randomUUID(), randomUUID()]

/**
 * Set in beforeAll, so it can be used inside hooks and tests but not while the describe blocks
 * build their tables. The case tables below call line, which needs no database.
 */
let staff: Staff
beforeAll(async () => {
  staff = await Staff.open()
})
afterAll(() => staff.db.close())

/**
 * Runs without an identity. Despite its name it also carries updates and deletes that set up a
 * state directly, whereas write acts as the manager.
 */
const read = (sql: string, values: unknown[] = []) => staff.rows(null, sql, values)
const write = (sql: string, values: unknown[] = []) => staff.rows(staff.who('manager'), sql, values)
/**
 * The arrays of names and placeholders turn into comma lists inside the template, so { code, scope
 * } becomes (code,scope) values ($1,$2). Only values are bound; table and column names become SQL
 * text and have to come from the test code itself.
 */
const add = async (table: string, row: Row) => {
  const sql = `insert into ${table} (${Object.keys(row)}) values (${Object.keys(row).map((_, at) => `$${at + 1}`)})`
  return staff.value<string>(staff.who('manager'), `${sql} returning id`, Object.values(row))
}
const newCustomer = () => add('customers', { full_name: 'Ann' })
/**
 * Makes a new id on each call, so saving the result of a second call adds a line instead of
 * changing the first. A null service_id gives a line that comes from no catalog entry.
 */
const line = (service_id: string | null, unit_price: number, name = 'Full Detail') => ({
  ...{ id: randomUUID(), kind: 'service', service_id, name, unit_price },
})
/**
 * The job has to exist before its lines can be saved under its id. The given columns come last and
 * win over the defaults, but a new customer is inserted even when they name another one.
 */
async function newJob(lines: object[], columns: Row = {}): Promise<string> {
  const job = await add('jobs', { status: 'Confirmed', customer_id: await newCustomer(), ...columns })
  await change(job, lines)
  return job
}
/**
 * The last argument lists the lines to remove. It is empty here, so lines that are not named stay
 * on the job.
 */
const change = (job: string, lines: object[]) =>
  write('select job_save_items($1, $2, $3)', [job, JSON.stringify(lines), []])
const total = async (job: string) => Number(await staff.value(null, 'select total from jobs where id = $1', [job]))
/**
 * Fixed at 50 and for selected services unless the row says otherwise. It is added as the manager,
 * so an active rule whose services are missing is refused.
 */
const newRule = (row: Row) =>
  add('discounts', { name: 'Detail', kind: 'fixed', value: 50, applies_to: 'services', ...row })
/**
 * Eight characters of a random id keep the codes of different tests apart in the shared database.
 */
async function newCode(rule: Row): Promise<string> {
  const code = randomUUID().slice(0, 8).toUpperCase()
  await add('discount_codes', { code, scope: 'group', discount_id: await newRule({ is_code_only: true, ...rule }) })
  return code
}
/**
 * A code that can't be used comes back as an error inside the answer and not as a rejection, so a
 * caller that ignores the result won't notice it.
 */
const giveCode = (job: string, code: string) =>
  staff.value<Row>(staff.who('manager'), 'select job_discount_apply_code($1, $2)', [job, code])

describe('a discount for some services', () => {
  // The tests delete and merge these prices, so they are put back under the same ids each time.
  // The boat has the same package name on purpose: matching by name alone would cover it too.
  beforeEach(async () => {
    await staff.db.exec(`delete from business_services where business_id = 'demo';
      insert into business_services (id, business_id, category, package, vehicle_type, price) values
        ('${DETAIL_CAR}', 'demo', 'cars', 'Full Detail', 'Car', 160),
        ('${DETAIL_TRUCK}', 'demo', 'cars', 'Full Detail', 'Truck', 210),
        ('${BOAT}', 'demo', 'boats', 'Full Detail', 'Boat', 400);`)
  })
  /** As the catalog does it: the first price stays, the others go. */
  const makeSinglePrice = () =>
    read(
      `with gone as (delete from business_services where id = $1)
      update business_services set vehicle_type = '', pricing = 'single' where id = $2`,
      [DETAIL_TRUCK, DETAIL_CAR],
    )

  it('stays when its package gets a single price, and covers no package of that name elsewhere', async () => {
    const code = await newCode({ service_ids: [DETAIL_CAR, DETAIL_TRUCK] })
    const [job, boat] = [await newJob([line(DETAIL_TRUCK, 210)]), await newJob([line(BOAT, 400)])]
    expect(await giveCode(boat, code)).toMatchObject({ error: 'not_applicable' })
    await giveCode(job, code)
    await makeSinglePrice()
    // A page that was opened before names the price that is gone.
    await change(job, [{ ...line(null, 30, 'Towing') }])
    // 210 and 30 less the fixed 50, although the truck price that the code was given for no longer
    // exists.
    expect(await total(job)).toBe(190)
    const [stored] = await read(`select id from job_items where job_id = $1 and name = 'Full Detail'`, [job])
    // Names the deleted price for a line that already has it. The line keeps its unit price, so
    // two of 210 and the 30 less 50 make 400.
    await change(job, [{ id: stored?.id, service_id: DETAIL_TRUCK, qty: 2 }])
    expect(await total(job)).toBe(400)
    // Another service in its place has no claim to it.
    await change(job, [{ id: stored?.id, service_id: BOAT, qty: 1 }])
    // 210 and 30 without any discount: the line keeps its price, but the code doesn't cover the
    // boat.
    expect(await total(job)).toBe(240)
  })

  it('stays on a job from before lines existed', async () => {
    // Has only a subtotal and a service of its own. The code therefore has to go by the service of
    // the job, and the first line saved later, which names no service, has to take that over: 210
    // less 50.
    const job = await add('jobs', { status: 'Confirmed', subtotal: 210, service_id: DETAIL_TRUCK })
    await giveCode(job, await newCode({ service_ids: [DETAIL_TRUCK] }))
    await makeSinglePrice()
    await change(job, [line(null, 210)])
    expect(await total(job)).toBe(160)
  })

  it('is found again for lines whose price was gone before they remembered it; else its amount stays', async () => {
    const code = await newCode({ kind: 'percent', value: 10, service_ids: [DETAIL_CAR, DETAIL_TRUCK] })
    const truck = () => line(DETAIL_TRUCK, 210)
    // The first job has nothing but covered lines, so its tenth is 42 of 420. The second mixes in
    // a line that isn't covered, so its discount is 21 of 240.
    const jobs = [await newJob([truck(), truck()]), await newJob([truck(), line(null, 30, 'Towing')])]
    const amount = await newJob([truck()])
    await write(`select job_discount_add_manual($1, 'Old', 'fixed', 12)`, [amount])
    for (const job of jobs) await giveCode(job, code)
    await makeSinglePrice()
    // Takes away what lines and discounts remember, leaving the amounts, so the change file below
    // has something to restore. There is no condition on the job, so the lines of earlier tests
    // lose it too.
    await staff.db.exec(`update job_items set priced_by = null;
      update job_discounts set value = 0 where name = 'Old'`)
    await staff.db.exec(readFileSync(new URL('changes/029-what-discounts-go-by.sql', import.meta.url), 'utf8'))
    // The added line makes the database price the jobs again. Only then does it show whether a
    // discount follows its terms or keeps its amount.
    for (const job of [...jobs, amount]) await change(job, [line(null, 100, 'Wax')])
    // 520 less a tenth of 420; 340 less the 21 that it had; 310 less 12.
    expect([await total(jobs[0]!), await total(jobs[1]!), await total(amount)]).toEqual([478, 319, 298])
  })

  it('is not switched on for services that are all gone, neither by itself nor by its code', async () => {
    const rule = await newRule({ service_ids: [BOAT], is_active: false })
    const code = await newCode({ service_ids: [BOAT] })
    const turnCode = (on: boolean) => write('update discount_codes set is_active = $2 where code = $1', [code, on])
    const turnRule = () => write('update discounts set is_active = true where id = $1', [rule])
    // While the service exists the code can be switched on. It ends switched off, so the next
    // attempt is a real change and not a repetition.
    for (const on of [false, true, false]) await turnCode(on)
    await read('delete from business_services where id = $1', [BOAT])
    const refused = 'Choose at least one service.'
    await expect(turnCode(true)).rejects.toThrow(refused)
    await expect(turnRule()).rejects.toThrow(refused)
    await expect(newRule({ service_ids: [BOAT] })).rejects.toThrow(refused)
    // One service that still exists is enough, even next to one that is gone. The condition finds
    // both the rule and the one behind the code, since both name the boat.
    await write('update discounts set service_ids = $1 where $2 = any (service_ids)', [[BOAT, DETAIL_CAR], BOAT])
    await Promise.all([turnCode(true), turnRule()])
  })

  // A second line of 200 makes 400, and a tenth of that is 40. The amount follows the lines only
  // while the job is open and either was a true tenth before (20 becomes 40, so 360) or nothing
  // was paid (30 becomes 40). A completed job keeps its amount, and so does a paid one whose
  // amount was not a tenth.
  it.each([
    { status: 'Completed', kept: 30, expected: 370 },
    { status: 'Completed', kept: 20, expected: 380 },
    { status: 'Confirmed', kept: 30, expected: 370 },
    { status: 'Confirmed', kept: 20, expected: 360 },
    { status: 'Confirmed', kept: 30, expected: 360, paid: 0 },
  ])('of $kept for a tenth of $200, from before amounts followed the lines: %j', async (old) => {
    const { status, kept, expected, paid = 50 } = old
    const job = await newJob([line(null, 200)])
    await write(`select job_discount_add_manual($1, 'Regular', 'percent', 10)`, [job])
    if (paid) await add('payments', { job_id: job, amount: paid, payment_method: 'Cash' })
    // Written straight into the row, since adding the discount the usual way gives 20 for a tenth
    // of 200.
    await read('update job_discounts set amount = $2 where job_id = $1', [job, kept])
    await read('update jobs set status = $2 where id = $1', [job, status])
    await staff.db.exec(readFileSync(new URL('changes/029-what-discounts-go-by.sql', import.meta.url), 'utf8'))
    await change(job, [line(null, 200)])
    expect(await total(job)).toBe(expected)
  })

  it.each([
    { name: 'its price', lines: [line(DETAIL_CAR, 160)], isCovered: true },
    { name: 'another price of the package', lines: [line(DETAIL_TRUCK, 210)], isCovered: false },
    { name: 'a package of that name elsewhere', lines: [line(BOAT, 400)], isCovered: false },
    { name: 'a line from no catalog', lines: [line(null, 160)], isCovered: false },
    { name: 'an add-on alone', lines: [{ ...line(null, 20), kind: 'addon' }], isCovered: false },
    {
      name: 'an add-on alone, without add-ons',
      lines: [{ ...line(null, 20), kind: 'addon' }],
      isCovered: false,
      all: true,
    },
    { name: 'any service, without add-ons', lines: [line(null, 160)], isCovered: true, all: true },
  ])('covers $name: $isCovered, says the page as the database does', async ({ lines, isCovered, all }) => {
    // The order of the keys matters: Object.values passes them on as the second to fourth
    // arguments of app.rule_covers.
    const rule = { applies_to: all ? 'all' : 'services', service_ids: all ? [] : [DETAIL_CAR], include_addons: !all }
    const job = await newJob(lines)
    const items = await staff.rows<{ kind: string; priced_by: string }>(
      null,
      'select * from job_items where job_id = $1',
      [job],
    )
    // The page and the database each have their own version of this rule. Whoever changes one has
    // to change the other, or a case here fails.
    expect(coversJob(rule, { items })).toBe(isCovered)
    const covered = 'select app.rule_covers($1, $2, $3, $4) is not null'
    expect(await staff.value(null, covered, [job, ...Object.values(rule)])).toBe(isCovered)
  })
})

describe('rewards for three customers who were referred', () => {
  // Replaces the whole setting with these defaults and the given changes, so an empty object
  // brings the defaults back.
  const program = (prefs: object) =>
    read(`update business_settings set referral_prefs = $1 where business_id = 'demo'`, [
      { enabled: true, new_kind: 'fixed', new_value: 1, referrer_kind: 'fixed', referrer_value: 50, ...prefs },
    ])
  // Each round makes a job for another new customer, names the referrer and only then completes
  // the job, as completing is what earns the reward. Three rewards are waiting at the end.
  async function referrerOfThree(): Promise<string> {
    await program({})
    const referrer = await newCustomer()
    for (let time = 0; time < 3; time++) {
      const job = await newJob([line(null, 100)])
      await write('select job_referral_set($1, $2)', [job, referrer])
      await write(`update jobs set status = 'Completed' where id = $1`, [job])
    }
    return referrer
  }
  const waiting = (referrer: string) =>
    staff.value<number>(
      null,
      `select count(*)::int from customer_referrals where referrer_customer_id = $1 and status = 'pending'`,
      [referrer],
    )

  // Rewards are used while they fit into what is left. At $90 one of 50 fits and leaves 40, too
  // little for the next; three of 15 percent take 13.50 each; of 40 percent, two take 72 and the
  // third no longer fits into 18. A program that is off or worth nothing uses none up.
  it.each([
    { price: 90, prefs: {}, due: 40, left: 2 },
    { price: 100, prefs: {}, due: 0, left: 1 },
    // Somebody whose jobs are all small would never get one.
    { price: 30, prefs: {}, due: 0, left: 2 },
    { price: 90, prefs: { referrer_kind: 'percent', referrer_value: 15 }, due: 49.5, left: 0 },
    { price: 90, prefs: { referrer_kind: 'percent', referrer_value: 40 }, due: 18, left: 1 },
    { price: 90, prefs: { referrer_value: 0 }, due: 90, left: 3 },
    { price: 90, prefs: { enabled: false }, due: 90, left: 3 },
  ])('a job of $price with $prefs comes to $due, and $left wait', async ({ price, prefs, due, left }) => {
    const customer_id = await referrerOfThree()
    // Changed after the rewards were earned: they are worth what the settings say when a job takes
    // them.
    await program(prefs)
    const job = await newJob([line(null, price)], { customer_id })
    expect([await total(job), await waiting(customer_id)]).toEqual([due, left])
  })

  it('wait until a quote is agreed, and leave a price alone that somebody has paid on', async () => {
    const customer_id = await referrerOfThree()
    const quote = () => newJob([line(null, 90)], { customer_id, status: 'Quote' })
    const [job, paid] = [await quote(), await quote()]
    await add('payments', { job_id: paid, amount: 20, payment_method: 'Cash' })
    expect(await total(job)).toBe(90)
    for (const id of [job, paid]) await write(`update jobs set status = 'Confirmed' where id = $1`, [id])
    // One of the three rewards went to the confirmed job, 90 less 50. The job with a payment kept
    // its price and took none.
    expect([await total(job), await total(paid), await waiting(customer_id)]).toEqual([40, 90, 2])
  })
})

it("takes a booking's code by the day of the booking, and says why it can't", async () => {
  const ended = { valid_until: '2026-03-31', applies_to: 'all', value: 20 }
  // Links the same booking twice and returns both answers with the total, so a code that was
  // counted twice would show as 160 instead of 180.
  const link = async (discount_code: string, created_at: string) => {
    const booking = await staff.value<string>(
      null,
      `insert into bookings (business_id, full_name, discount_code, created_at) values ('demo', 'Ann', $1, $2) returning id`,
      [discount_code, created_at],
    )
    const job = await newJob([line(null, 200)], { source: 'online_booking' })
    const answers: unknown[] = []
    for (let time = 0; time < 2; time++) {
      answers.push(await staff.value(staff.who('manager'), 'select booking_link_job($1, $2)', [booking, job]))
    }
    return [...answers, await total(job)]
  }
  const code = await newCode(ended)
  // Late on the last day in New York.
  expect(await link(code.toLowerCase(), '2026-04-01 03:30Z')).toEqual([null, null, 180])
  // An hour later it is 00:30 on April 1 in New York, so the code has ended and the job keeps its
  // full price.
  expect(await link(code, '2026-04-01 04:30Z')).toEqual(['expired', 'expired', 200])
  await read('update discount_codes set is_active = false where code = $1', [code])
  // The day of this booking lies within the code's time, so the answer is about the code being
  // switched off and not about its end.
  expect(await link(code, '2026-03-05 12:00Z')).toEqual(['invalid', 'invalid', 200])
})

it('a job leaves its travel fee behind when it moves to a shop, and its drop-off when it moves away', async () => {
  const shop_id = await staff.value<string>(
    null,
    `insert into shops (business_id, name, address) values ('demo', 'Pier', '1 Pier Rd') returning id`,
  )
  const job = await newJob([line(null, 100)])
  // Makes 165 in all. Moving to the shop takes off the 25 for travel and leaves the towing, hence
  // 140.
  await write(`select job_charge_add($1, 'Travel fee', 'fixed', 25), job_charge_add($1, 'Towing', 'fixed', 40)`, [job])
  await write(`update jobs set location_type = 'shop', shop_id = $2 where id = $1`, [job, shop_id])
  expect(await total(job)).toBe(140)
  await write(`update jobs set dropoff_date = '2031-05-06', dropoff_time = '8:00 AM' where id = $1`, [job])
  await write(`update jobs set location_type = 'field', shop_id = null where id = $1`, [job])
  // Still 140: moving away from the shop clears the drop-off but doesn't bring the travel fee
  // back.
  expect(await read('select total::float, dropoff_date, dropoff_time from jobs where id = $1', [job])).toEqual([
    { total: 140, dropoff_date: null, dropoff_time: null },
  ])
})
