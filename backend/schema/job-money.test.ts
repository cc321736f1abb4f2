/*
 * Checks how the database keeps the money of a job right: its price from lines, discounts, fees
 * and tax, and what is owed after payments, store credit, gift cards, card charges and refunds.
 * The helpers insert rows or call SQL functions under some identity, the database works out the
 * rest, and money reads the columns of the job back. The tests share one database with a small
 * catalog and referral settings made at the start, so a test that changes tax or role settings has
 * to set them back for the ones after it. Many calls are made twice on purpose, to show that a
 * repetition changes nothing. Some tests bring rows into an older state and run a change file over
 * them.
 */
import { randomUUID } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { messageOf } from '../../src/shared/platform/rows.ts'
import { type Identity, SERVICE } from '../identity.ts'
import { EMPLOYEE } from '../seed/ids.ts'
import { Staff } from './staff.ts'

/**
 * Fixed ids, because the case tables are built before the database is open. Wash costs 100, Polish
 * 200 with a commission of 12.375 percent, and the third costs 50 and is not taxed.
 */
const WASH = '00000000-0000-4000-8000-000000000001'
const POLISH = '00000000-0000-4000-8000-000000000002'
const BOOK = '00000000-0000-4000-8000-000000000003'

type Row = Record<string, unknown>
/** Money comes from the driver as text. */
const plain = (value: unknown) => (typeof value === 'string' && /^-?\d+\.\d+$/.test(value) ? Number(value) : value)

let staff: Staff
let manager: Identity
let tech: Identity
beforeAll(async () => {
  staff = await Staff.open()
  manager = staff.who('manager')
  tech = staff.who('tech')
  // Later tests count on these referral terms: a referred customer pays 85 for a wash of 100, and
  // the referrer pays 90 on the next one.
  await staff.db.exec(`
    update business_settings set referral_prefs =
      '{"enabled": true, "new_kind": "fixed", "new_value": 15, "referrer_kind": "percent", "referrer_value": 10}'
      where business_id = 'demo';
    insert into business_services (id, business_id, category, package, price, taxable) values
      ('${WASH}', 'demo', 'exterior', 'Wash', 100, true), ('${POLISH}', 'demo', 'exterior', 'Polish', 200, true),
      ('${BOOK}', 'demo', 'exterior', 'Manual', 50, false);
    insert into service_commissions (business_id, service_id, commission_pct) values ('demo', '${POLISH}', 12.375);`)
})
afterAll(() => staff.db.close())

/**
 * Only text with a decimal point becomes a number, so a numeric that arrives as '10' stays text.
 * Callers that may get such a value wrap it in Number or compare it with text.
 */
async function rows(sql: string, values: unknown[] = [], who: Identity | null = null): Promise<Row[]> {
  const found = await staff.rows(who, sql, values)
  return found.map((row) => Object.fromEntries(Object.entries(row).map(([key, value]) => [key, plain(value)])))
}
/**
 * Throws when nothing was found, so it suits queries and inserts with a returning clause but not
 * plain updates. Further rows are ignored.
 */
async function one(sql: string, values: unknown[] = [], who: Identity | null = null): Promise<Row> {
  const [row] = await rows(sql, values, who)
  if (!row) throw new Error(`no row: ${sql}`)
  return row
}
/**
 * Acts as the manager unless told otherwise; the default is looked up at each call, after
 * beforeAll has set it. The name becomes SQL text and only the arguments are bound. An error
 * raised by the database rejects the promise.
 */
async function call(name: string, args: unknown[] = [], who: Identity = manager): Promise<unknown> {
  return (await one(`select ${name}(${args.map((_, i) => `$${i + 1}`).join(', ')}) as answer`, args, who)).answer
}
/** Adds a row to the table and gives its id. */
async function add(table: string, row: Row, who: Identity | null = null): Promise<string> {
  const names = Object.keys(row)
  const sql = `insert into ${table} (${names}) values (${names.map((_, i) => `$${i + 1}`)}) returning id`
  return (await one(sql, Object.values(row), who)).id as string
}
/**
 * Names its business because it is inserted without an identity. newJob acts as the manager and
 * leaves the business out.
 */
const newCustomer = (email: string | null = null) => add('customers', { business_id: 'demo', full_name: 'Ann', email })
const newJob = (columns: Row = {}) => add('jobs', { status: 'Confirmed', ...columns }, manager)
/**
 * The extra columns come last and can replace the name or the price or add an id. Without an id
 * the database has to match the line itself when a list is saved again.
 */
const service = (id: string, price: number, more: Row = {}) => ({
  kind: 'service',
  service_id: id,
  name: 'Service',
  unit_price: price,
  ...more,
})
const addon = (price: number) => ({ kind: 'addon', name: 'Add-on', unit_price: price })
/**
 * Sends the whole list and no third argument, which makes it the complete content of the job:
 * lines that are missing from it go. With a third argument job_save_items changes only the lines
 * it is given.
 */
const saveLines = (job: string, lines: Row[]) => call('job_save_items', [job, JSON.stringify(lines)])
const money = (job: string, columns = 'total, balance_due, payment_status') =>
  one(`select ${columns} from jobs where id = $1`, [job])
/**
 * A negative amount stands for money given back. The type matters too, as a tip doesn't count
 * towards the balance.
 */
const pay = (job_id: string, amount: number, payment_type = 'Custom Payment', payment_method = 'Cash') =>
  add('payments', { job_id, amount, payment_method, payment_type }, manager)

/**
 * Inserted without an identity, which gets past the demand for services that managers meet. One
 * test below relies on that.
 */
const newRule = (rule: Row = {}) =>
  add('discounts', { business_id: 'demo', name: 'Rule', kind: 'percent', value: 10, ...rule })
/**
 * The limits are spread last, so they can also replace the scope, as the code for a single
 * customer does.
 */
async function newCode(code: string, rule: Row = {}, limits: Row = {}): Promise<void> {
  const discount_id = await newRule({ is_code_only: true, ...rule })
  await add('discount_codes', { business_id: 'demo', code, scope: 'group', discount_id, ...limits })
}

describe('price of a job', () => {
  // The optional fields are the steps of the test, taken in a fixed order: inserted columns,
  // lines, override, rule, manual discounts, fees, tax. The keys of expected decide which columns
  // are compared.
  interface Case {
    name: string
    lines?: Row[]
    inserted?: Row
    override?: number
    rule?: Row
    manual?: [kind: string, value: number][]
    fees?: [mode: string, value: number][]
    tax?: number
    expected: Row
  }
  // Where no sums are given: 10 percent of 100 leaves 90, so a fixed 95 takes only those 90 and
  // the discounts add up to 100. Five percent of 20.10 is 1.005 and becomes 1.01. A job without
  // lines that came with a total of 90 has that as its subtotal, less 9.
  const cases: Case[] = [
    {
      name: 'a rule on some services takes its share of an override',
      lines: [service(WASH, 100), service(POLISH, 200), addon(50)],
      override: 280,
      rule: { applies_to: 'services', service_ids: [POLISH], include_addons: false },
      // 200 of 350 are covered, which is 160 of 280.
      expected: { subtotal: 300, addons_total: 50, discount_total: 16, total: 264 },
    },
    {
      name: 'a rule covers a quote whose lines carry no price',
      lines: [service(WASH, 0)],
      override: 80,
      rule: {},
      expected: { discount_total: 8, total: 72 },
    },
    {
      name: 'each discount takes at most what the earlier ones left',
      lines: [service(WASH, 100)],
      manual: [
        ['percent', 10],
        ['fixed', 95],
      ],
      expected: { discount_total: 100, total: 0 },
    },
    {
      name: 'percent fees come after discounts, tax after fees',
      lines: [service(WASH, 50, { qty: 4 })],
      manual: [['percent', 25]],
      fees: [
        ['percent', 3],
        ['fixed', 25],
      ],
      tax: 8.25,
      // 150 + 4.50 + 25 = 179.50; tax 14.80875
      expected: { discount_total: 50, fees_total: 29.5, tax_total: 14.81, total: 194.31 },
    },
    {
      name: 'only the taxable share is taxed',
      lines: [service(WASH, 100), service(BOOK, 50)],
      manual: [['fixed', 30]],
      tax: 8.25,
      // 120 left, two thirds of it taxable
      expected: { tax_total: 6.6, total: 126.6 },
    },
    {
      name: 'half cents go up',
      lines: [service(WASH, 20.1)],
      tax: 5,
      expected: { tax_total: 1.01, total: 21.11 },
    },
    {
      name: 'a fixed discount of half a cent counts as it is written',
      inserted: { subtotal: 100 },
      manual: [['fixed', 10.005]],
      expected: { discount_total: 10.01, total: 89.99 },
    },
    {
      name: 'a job without lines keeps the price it came with',
      inserted: { total: 90 },
      manual: [['percent', 10]],
      expected: { subtotal: 90, addons_total: 0, discount_total: 9, total: 81 },
    },
  ]
  // The order of the steps is part of what is checked, as a later discount only gets what the
  // earlier ones left.
  it.each(cases)('$name', async ({ lines, inserted, override, rule, manual = [], fees = [], tax, expected }) => {
    const job = await newJob({ customer_id: await newCustomer(), ...inserted })
    if (lines) await saveLines(job, lines)
    if (override !== undefined)
      await rows('update jobs set price_override = $2 where id = $1', [job, override], manager)
    if (rule) {
      // Gives the cases codes of their own in the shared database: a total of 264 makes C-2640 and
      // one of 72 makes C-7200.
      const code = `C-${expected.total}`.replace('.', '-').padEnd(6, '0')
      await newCode(code, rule)
      expect(await call('job_discount_apply_code', [job, code])).toMatchObject({
        ok: true,
        amount: expected.discount_total,
      })
    }
    for (const [kind, value] of manual) await call('job_discount_add_manual', [job, 'Loyalty', kind, value])
    for (const [mode, value] of fees) await call('job_charge_add', [job, 'Fee', mode, value])
    if (tax !== undefined) await call('job_tax_set', [job, tax])
    // Nothing was paid in these cases, so the balance has to equal the total.
    expect(await money(job, [...Object.keys(expected), 'balance_due'].join())).toEqual({
      ...expected,
      balance_due: expected.total,
    })
  })

  it('follows the lines by the terms of its discounts, also after a deposit', async () => {
    const job = await newJob({ customer_id: await newCustomer() })
    await saveLines(job, [service(POLISH, 200), service(WASH, 100)])
    await newCode('POLISH50', { kind: 'fixed', value: 50, applies_to: 'services', service_ids: [POLISH] })
    await call('job_discount_add_manual', [job, 'Regular', 'percent', 10])
    await call('job_discount_apply_code', [job, 'POLISH50'])
    // A tenth of 300 is 30, and the fixed 50 for the polish comes on top.
    expect(await money(job, 'discount_total, total')).toEqual({ discount_total: 80, total: 220 })
    await pay(job, 55, 'Deposit')
    // Changes the rule after the job has taken it, and switches it off. The steps below still
    // expect 50, so a job goes by the terms it was given and not by the rule as it is now.
    await rows(`update discounts set value = 5, is_active = false where name = 'Rule'`)
    // Each step replaces all the lines. With the polish at 200, a tenth and the 50 make 70, also
    // after the typing error had cut the 50 down to 18. Without the polish only the tenth is left:
    // 9.999, which becomes 10.
    const steps: [lines: Row[], discount_total: number, total: number][] = [
      [[service(POLISH, 200)], 70, 130],
      // A typing error: 2 of 20, and the 18 that are left of 50.
      [[service(POLISH, 20)], 20, 0],
      [[service(POLISH, 200)], 70, 130],
      // 29.999 and 50
      [[service(POLISH, 200), service(WASH, 99.99)], 80, 219.99],
      [[service(WASH, 99.99)], 10, 89.99],
    ]
    for (const [lines, discount_total, total] of steps) {
      await saveLines(job, lines)
      expect(await money(job, 'discount_total, total')).toEqual({ discount_total, total })
    }
    // The only line left is a wash, so the code covers nothing and a tenth of 12 is the whole
    // discount.
    await rows('update jobs set price_override = 12 where id = $1', [job], manager)
    expect(await money(job, 'discount_total, total')).toEqual({ discount_total: 1.2, total: 10.8 })
  })

  it('taxes new jobs by the settings and ignores computed columns that a client sends', async () => {
    await staff.db.exec(
      `update business_settings set tax_prefs = '{"enabled": true, "rate": 10}' where business_id = 'demo'`,
    )
    // The subtotal of 100 and 10 percent tax make 110. The total and the status that are sent
    // along count for nothing.
    const job = await newJob({ subtotal: 100, total: 1, payment_status: 'Paid in Full' })
    // Switched off again before the update, which shows that the job keeps the rate it began with.
    // It also keeps the tax out of the tests that follow.
    await staff.db.exec(`update business_settings set tax_prefs = null where business_id = 'demo'`)
    // The update is accepted without an error, yet none of the three columns takes the sent value.
    await rows(
      `update jobs set total = 3, balance_due = 0, payment_status = 'Paid in Full' where id = $1`,
      [job],
      manager,
    )
    expect(await money(job)).toEqual({ total: 110, balance_due: 110, payment_status: 'Unpaid' })
  })
})

it('follows every payment with balance and status, tips left out', async () => {
  const job = await newJob({ subtotal: 100 })
  // The tip leaves the 100 owed. Then 25 and 75.004 bring the balance to 0, the fraction of a cent
  // being dropped, and the refunds of 60 and 40 bring it back to 100.
  const steps: [number, string, number, string][] = [
    [10, 'Tip', 100, 'Unpaid'],
    [25, 'Deposit', 75, 'Deposit Paid'],
    [75.004, 'Balance', 0, 'Paid in Full'],
    [-60, 'Refund', 60, 'Deposit Paid'],
    [-40, 'Refund', 100, 'Unpaid'],
  ]
  for (const [amount, type, balance_due, payment_status] of steps) {
    await pay(job, amount, type)
    expect(await money(job, 'balance_due, payment_status'), `${type} ${amount}`).toEqual({
      balance_due,
      payment_status,
    })
  }
  // The payments are the same in both cases and add up to nothing without the tip. The status of
  // the job decides whether that reads as refunded or as not paid.
  const payment_status = async (status: string) => {
    await rows('update jobs set status = $2 where id = $1', [job, status])
    return (await money(job)).payment_status
  }
  expect([await payment_status('Cancelled'), await payment_status('Quote')]).toEqual(['Refunded', 'Unpaid'])
})

describe('lines', () => {
  it('can be saved again: the same lines, vehicles, commission and automatic discount stand once', async () => {
    // The domain of this address is tied to the rule below, so the job gets its 10 percent without
    // a code: 320 less 32 is 288.
    const customer = await newCustomer('ann@fleet.example.com')
    const rule = await newRule({ name: 'Fleet' })
    await rows(
      `insert into discount_domains (business_id, discount_id, domain) values ('demo', $1, 'fleet.example.com')`,
      [rule],
    )
    // The second vehicle has no model, and the label is expected to read 2019 Kia with nothing in
    // place of it.
    const [first, second] = (
      await rows(
        `insert into vehicles (business_id, customer_id, year, make, model) values
        ('demo', $1, '2020', 'Ford', 'F-150'), ('demo', $1, '2019', 'Kia', null) returning id`,
        [customer],
      )
    ).map((row) => row.id)
    const job = await newJob({ customer_id: customer })
    const lines = [
      service(POLISH, 200, { name: 'Polish', vehicle_id: second }),
      service(WASH, 100, { vehicle_id: first }),
      { ...addon(20), vehicle_id: second },
    ]
    // The lines carry no ids, so the second round shows that an equal list is recognized and
    // doesn't double lines, vehicles, commission or discount. Vehicle, category and package of the
    // job follow its first line, and the vehicles stand in the order of the lines.
    for (let time = 0; time < 2; time++) {
      await saveLines(job, lines)
      expect(await money(job, 'total, discount_total, vehicle, category, package, service_id')).toEqual({
        total: 288,
        discount_total: 32,
        vehicle: '2019 Kia',
        category: 'exterior',
        package: 'Polish',
        service_id: POLISH,
      })
      expect(await rows('select vehicle_id from job_vehicles where job_id = $1 order by sort', [job])).toEqual([
        { vehicle_id: second },
        { vehicle_id: first },
      ])
      expect(
        await rows(
          'select commission_pct from job_item_commissions c join job_items i on i.id = c.job_item_id where job_id = $1',
          [job],
        ),
      ).toEqual([{ commission_pct: 12.375 }])
    }
    // An empty list clears the job, and the price goes to 0 instead of staying at the last one.
    await saveLines(job, [])
    expect(await money(job, 'total')).toEqual({ total: 0 })
  })

  it('from before jobs had the category of their service bring it along, unless the job is called by the old one', async () => {
    const lines = await newJob()
    await saveLines(lines, [service(WASH, 100)])
    const stored = { business_id: 'demo', service_id: WASH }
    // Compared by position further down, and Promise.all keeps this order. The first two end up
    // with the category of the service; the last two carry one of their own that stays.
    const jobs = [
      lines,
      await add('jobs', { ...stored, package: 'Wash' }),
      await add('jobs', { ...stored, package: 'Wash', category: 'Interior Only' }),
      await add('jobs', { ...stored, category: 'Full Detail' }),
    ]
    // Overwrites what saving the line had filled in, so the change file finds a job as it was
    // stored before.
    await rows(`update jobs set category = 'Service' where id = $1`, [lines])
    await staff.db.exec(readFileSync(new URL('changes/037-categories-of-jobs.sql', import.meta.url), 'utf8'))
    const categories = await Promise.all(jobs.map((job) => money(job, 'category')))
    expect(categories.map(({ category }) => category)).toEqual(['exterior', 'exterior', 'Interior Only', 'Full Detail'])
  })

  it.each([
    ['by their ids', true],
    ['as a list that does not name them', false],
  ])('keep tax mark, commission and id when others are edited after the catalog changed, %s', async (_, byId) => {
    // Services of their own, because the test deletes one and changes the other; the shared ones
    // have to stay as they are for other tests.
    const [coat, book] = [randomUUID(), randomUUID()]
    await staff.db.exec(`
      insert into business_services (id, business_id, category, package, price, taxable) values
        ('${coat}', 'demo', 'exterior', 'Coat', 200, true), ('${book}', 'demo', 'exterior', 'Book', 50, false);
      insert into service_commissions (business_id, service_id, commission_pct) values ('demo', '${coat}', 12);`)
    const job = await newJob()
    const lines: Row[] = [
      { id: randomUUID(), ...service(coat, 200, { name: 'Coat' }) },
      { id: randomUUID(), ...service(book, 50, { name: 'Book' }) },
      { id: randomUUID(), ...addon(10) },
    ]
    await saveLines(job, lines)
    await call('job_tax_set', [job, 10])
    await rows(`update jobs set status = 'Completed' where id = $1`, [job], manager)
    // From here on the catalog disagrees with the stored lines: one service is gone, the other is
    // no longer taxed and pays 20 percent instead of 12.
    await staff.db.exec(`
      delete from business_services where id = '${book}';
      update business_services set taxable = false where id = '${coat}';
      update service_commissions set commission_pct = 20 where service_id = '${coat}';`)

    // A second line of the same service and name, added after the change. It has to take the new
    // terms while the older line keeps the old ones.
    const added = service(coat, 100, { name: 'Coat', ...(byId && { id: randomUUID() }) })
    const changed: Row = { ...lines[2], unit_price: 20 }
    // By ids, only the changed price and the new line are sent, and the two others are not
    // mentioned. As a list all four are sent, and setting id to undefined makes JSON.stringify
    // leave the key out.
    if (byId) await call('job_save_items', [job, JSON.stringify([{ id: changed.id, unit_price: 20 }, added]), []])
    else
      await saveLines(
        job,
        [...lines.slice(0, 2), changed, added].map((line) => ({ ...line, id: undefined })),
      )
    const stored = await rows(
      `select id, unit_price, taxable, commission_pct from job_items left join job_item_commissions on job_item_id = id
        where job_id = $1 order by sort`,
      [job],
    )
    expect(stored).toEqual([
      { id: lines[0]!.id, unit_price: 200, taxable: true, commission_pct: 12 },
      { id: lines[1]!.id, unit_price: 50, taxable: false, commission_pct: null },
      { id: lines[2]!.id, unit_price: 20, taxable: true, commission_pct: null },
      { id: expect.any(String), unit_price: 100, taxable: false, commission_pct: 20 },
    ])
    // The lines add up to 370. Taxed are the first one, 200, and the add-on, 20, so the tax is 22
    // and the total 392.
    expect(await money(job, 'tax_total, total')).toEqual({ tax_total: 22, total: 392 })
  })

  it('of two packages of one name bring their own commission, also when one takes the place of the other', async () => {
    // Same name and same price, so only the service id tells the two lines apart.
    const [inside, outside] = [randomUUID(), randomUUID()]
    await staff.db.exec(`
      insert into business_services (id, business_id, category, package, price) values
        ('${inside}', 'demo', 'interior', 'Full', 100), ('${outside}', 'demo', 'exterior', 'Full', 100);
      insert into service_commissions (business_id, service_id, commission_pct) values
        ('demo', '${inside}', 10), ('demo', '${outside}', 25);`)
    const job = await newJob()
    const percents = async () => {
      const stored = await rows(
        `select commission_pct from job_items join job_item_commissions on job_item_id = id where job_id = $1 order by sort`,
        [job],
      )
      return stored.map(({ commission_pct }) => commission_pct)
    }
    const line = (id: string) => service(id, 100, { name: 'Full' })
    await saveLines(job, [line(outside), line(inside)])
    expect(await percents()).toEqual([25, 10])
    // Of two lines that look alike the first one goes. The one that stays has to show 10 and not
    // the 25 that stood first.
    await saveLines(job, [line(inside)])
    expect(await percents()).toEqual([10])
    const [stored] = await rows('select id from job_items where job_id = $1', [job])
    // Keeps the line and its id but gives it the other service, so the commission has to change
    // with it.
    await call('job_save_items', [job, JSON.stringify([{ ...stored, service_id: outside }]), []])
    expect(await percents()).toEqual([25])
  })

  it('are changed, added and removed one by one, also twice; the last one takes its price along', async () => {
    const [job, other] = [await newJob(), await newJob()]
    const [wash, polish, wax] = [randomUUID(), randomUUID(), randomUUID()]
    // The third argument is always passed, even when empty, so lines that aren't named are left
    // alone. The last parameter lets a test send lines of one job to another.
    const change = (items: Row[], removed: string[] = [], of = job) =>
      call('job_save_items', [of, JSON.stringify(items), removed])
    const stored = () => rows('select id, qty, unit_price from job_items where job_id = $1 order by sort', [job])
    await saveLines(job, [
      { id: wash, ...service(WASH, 100) },
      { id: polish, ...service(POLISH, 200) },
    ])
    // The second round repeats all the changes with the same ids: the quantity stays 2, the add-on
    // isn't added again, and removing a line that is already gone is no error.
    for (let time = 0; time < 2; time++) {
      await change([{ id: wash, qty: 2 }])
      await change([{ id: wax, ...addon(20) }], [polish])
      expect(await stored()).toEqual([
        { id: wash, qty: 2, unit_price: 100 },
        { id: wax, qty: 1, unit_price: 20 },
      ])
    }
    // Unlike a repeated removal, a change to a removed line is refused, so the sender learns that
    // it had no effect.
    await expect(change([{ id: polish, qty: 3 }])).rejects.toThrow('was removed meanwhile')
    await expect(change([{ id: wash, unit_price: -5000 }])).rejects.toThrow("A price can't be below 0.")
    await expect(rows('insert into jobs (subtotal) values (-5000)', [], staff.who('manager'))).rejects.toThrow(
      'below 0',
    )
    // An id that belongs to another job is refused, even with a complete line around it.
    await expect(change([{ id: wash, ...service(WASH, 1) }], [], other)).rejects.toThrow('Not found.')
    // Removing through the wrong job passes without an error but removes nothing, as the next
    // check shows.
    await change([], [wash], other)
    expect(await stored()).toHaveLength(2)
    await change([], [wash, wax])
    // With its last line gone the job costs nothing. A job that never had lines keeps the price it
    // came with instead.
    expect(await money(job, 'subtotal, addons_total, total')).toEqual({ subtotal: 0, addons_total: 0, total: 0 })
  })

  it('stay closed to other businesses and to people without the right', async () => {
    const job = await newJob()
    const args = [job, '[]']
    // Another business and a technician the job isn't assigned to get the same answer as for a job
    // that doesn't exist. Only once the job is assigned does the technician hear that the right is
    // missing.
    await expect(call('job_save_items', args, staff.who('harborOwner', 'harbor'))).rejects.toThrow('Not found.')
    await expect(call('job_save_items', args, tech)).rejects.toThrow('Not found.')
    await rows('update jobs set assigned_to = $2 where id = $1', [job, EMPLOYEE.tech])
    await expect(call('job_save_items', args, tech)).rejects.toThrow('You may not do this.')
    // The pricing function itself can't be called by staff; they reach it only through the
    // functions that check their rights.
    await expect(rows('select app.reprice($1)', [job], tech)).rejects.toThrow('permission denied')
  })

  it('are finished by those who only make jobs while the job is new', async () => {
    const job = await newJob()
    // Sets the rights of the roles for the whole business, so the test has to end with null, or
    // later tests would run with a manager who can't change jobs.
    const rights = (prefs: string | null) =>
      rows(`update business_settings set role_prefs = $1 where business_id = 'demo'`, [prefs])
    await rights('{"Manager": {"jobs": {"update": false}}}')
    const correct = () => rows(`update jobs set notes = 'Gate 12' where id = $1`, [job], manager)
    await correct()
    await saveLines(job, [service(WASH, 100)])
    // Made by the owner a moment ago. Being new isn't enough: the manager may only finish jobs of
    // their own.
    const [colleagues] = await rows(`insert into jobs (title) values ('New') returning id`, [], staff.who('owner'))
    await expect(saveLines(colleagues?.id as string, [service(WASH, 1)])).rejects.toThrow('You may not do this.')
    // Moves the job past the time in which its maker may still finish it. The same manager and the
    // same job are refused from here on.
    await rows(`update jobs set created_at = now() - interval '11 minutes' where id = $1`, [job])
    await expect(saveLines(job, [service(WASH, 1)])).rejects.toThrow('You may not do this.')
    // Clears the note without an identity, so that correct would change something again and
    // doesn't just write the value that is already there.
    await rows(`update jobs set notes = null where id = $1`, [job])
    await expect(correct()).rejects.toThrow('You may not change this job.')
    await rights(null)
    expect(await money(job, 'total')).toEqual({ total: 100 })
  })

  it('discards the caller’s broken new job, but none that money hangs on', async () => {
    const broken = await newJob()
    const paid = await newJob({ subtotal: 10 })
    await pay(paid, 10)
    const told = () => rows('select message from activity_log where entity_id = $1', [broken])
    // Saving twice leaves a single entry that says the job was created, without further ones for
    // the lines that were saved right after.
    for (const price of [100, 90]) await saveLines(broken, [service(WASH, price)])
    expect(await told()).toEqual([{ message: expect.stringMatching(/^Job #\d+ · .+ — Job created$/) }])
    // The owner didn't make this job. The call raises no error, but the job is still there.
    await call('job_discard_new', [broken], staff.who('owner'))
    expect(await rows('select id from jobs where id = $1', [broken])).toHaveLength(1)
    await call('job_discard_new', [broken])
    // Made by the caller as well, but with a payment on it, so it stays, again without an error.
    await call('job_discard_new', [paid])
    expect(await rows('select id from jobs where id in ($1, $2)', [broken, paid])).toEqual([{ id: paid }])
    // The entry in the activity log goes together with the discarded job.
    expect(await told()).toEqual([])
  })
})

it('asks for the services of a discount for selected ones; one from before can still be edited', async () => {
  const forNone = { applies_to: 'services', service_ids: '{}' }
  const refused = 'Choose at least one service.'
  const named = { business_id: 'demo', name: 'Rule', kind: 'percent', value: 10 }
  const change = (id: string, to: string) => rows(`update discounts set ${to} where id = $1`, [id], manager)

  await expect(add('discounts', { ...named, ...forNone }, manager)).rejects.toThrow(refused)
  // Without services a rule may exist as long as it is switched off. Switching it on needs the
  // services, which may come in the same update.
  const waiting = await add('discounts', { ...named, ...forNone, is_active: false }, manager)
  await expect(change(waiting, 'is_active = true')).rejects.toThrow(refused)
  await change(waiting, `is_active = true, service_ids = '{${POLISH}}'`)
  await expect(change(waiting, `service_ids = '{}'`)).rejects.toThrow(refused)

  // Made without an identity, so it is active and has no services, like one from before the
  // demand. Changing its name alone has to pass.
  const former = await newRule(forNone)
  await change(former, `name = 'Spring'`)
  expect(await one('select name, is_active from discounts where id = $1', [former])).toEqual({
    name: 'Spring',
    is_active: true,
  })
  // Takes the two rules out of the shared database again.
  await rows('delete from discounts where id in ($1, $2)', [waiting, former])
})

it('counts the uses of a code and gives them back', async () => {
  await newCode('ONCE', { kind: 'fixed', value: 20 }, { max_uses: 1 })
  await newCode('PAST', { valid_until: '2020-01-01' })
  await newCode('SOON', { valid_from: '2999-05-01' })
  await newCode('POLISH', { applies_to: 'services', service_ids: [POLISH] })
  await newCode('MINE', {}, { scope: 'individual', customer_id: await newCustomer() })
  // Two jobs for two customers, so that the single use of ONCE is contested between them and not
  // within one customer.
  const [first, second] = [
    await newJob({ customer_id: await newCustomer() }),
    await newJob({ customer_id: await newCustomer() }),
  ]
  await saveLines(first, [service(WASH, 100), addon(10)])
  await saveLines(second, [service(WASH, 15)])
  const apply = (job: string, code: string) => call('job_discount_apply_code', [job, code])

  expect(await apply(first, 'NOPE')).toMatchObject({ ok: false, error: 'invalid' })
  // A code that belongs to another customer gets the same answer as a code that doesn't exist.
  expect(await apply(first, 'MINE')).toMatchObject({ error: 'invalid' })
  expect(await apply(first, 'PAST')).toMatchObject({ error: 'expired' })
  expect(await apply(first, 'SOON')).toMatchObject({ ok: false, error: 'from 2999-05-01' })
  expect(await apply(first, 'POLISH')).toMatchObject({ error: 'not_applicable' })
  // Spaces and small letters don't matter. The fixed 20 fits into the 110 of this job, so the
  // whole amount is given.
  expect(await apply(first, ' on ce ')).toEqual({ ok: true, error: null, amount: 20 })
  // Trying the code again on the job that has it also counts as used, just as on another job.
  expect(await apply(first, 'ONCE')).toMatchObject({ error: 'used' })
  expect(await apply(second, 'ONCE')).toMatchObject({ error: 'used' })
  // Deletes the rule behind a code. That is refused once the code was used; the ended one, which
  // no job has taken, can go.
  const remove = (code: string) =>
    rows(
      'delete from discounts where id = (select discount_id from discount_codes where code = $1) returning id',
      [code],
      manager,
    )
  await expect(remove('ONCE')).rejects.toThrow('This discount was used')
  expect(await remove('PAST')).toHaveLength(1)

  const line = await one('select id from job_discounts where job_id = $1', [first])
  // Taking the discount off brings the price back to 110 and frees the single use.
  await call('job_discount_remove', [line.id, 'mistake'])
  expect(await money(first, 'total')).toEqual({ total: 110 })
  // The code is worth 20, but this job costs only 15, so 15 is what it gives.
  expect(await apply(second, 'ONCE')).toMatchObject({ ok: true, amount: 15 })
  // Cancelling a job frees the use as well, so the first job can have the code again.
  await rows(`update jobs set status = 'Cancelled' where id = $1`, [second], manager)
  expect(await apply(first, 'ONCE')).toMatchObject({ ok: true })
})

describe('online bookings', () => {
  // Inserted without an identity, as a request comes from a customer and not from staff, so the
  // business has to be named.
  const booking = (columns: Row) => add('bookings', { business_id: 'demo', full_name: 'Ann', ...columns })

  it('record a deposit from gift card and card once', async () => {
    await newCode('BOOKED', { kind: 'fixed', value: 10 })
    const card = await one(
      `insert into gift_cards (business_id, name, initial_amount) values ('demo', 'Gift', 30) returning id`,
    )
    // The gift card was charged before there was a job; a negative amount takes money off the
    // card.
    const gift = await one(
      `insert into gift_card_redemptions (business_id, gift_card_id, kind, place, amount)
       values ('demo', $1, 'redeem', 'booking', -30) returning id`,
      [card.id],
    )
    // The deposit of 50 includes the 30 from the gift card, so the card paid 20.
    const request = await booking({
      total: 200,
      deposit: 50,
      square_payment_id: 'sqp_1',
      gift_card_redemption_id: gift.id,
      gift_card_amount: 30,
      discount_code: 'BOOKED',
    })
    const job = await newJob({ source: 'online_booking', customer_id: await newCustomer() })
    const abandoned = await newJob({ source: 'online_booking' })
    await saveLines(job, [service(POLISH, 200)])
    // Until the booking is converted its link can move on to another job. The code has to go
    // along, and linking the same job again must not count it twice.
    await call('booking_link_job', [request, abandoned])
    await call('booking_link_job', [request, job])
    await call('booking_link_job', [request, job])
    await rows('update gift_card_redemptions set job_id = $1 where id = $2', [job, gift.id])
    // The second round has to find the same two payments. Only the 20 by card get a paid invoice,
    // and 200 less the 10 of the code and less 50 leave 140.
    for (let time = 0; time < 2; time++) {
      await call('booking_deposit_record', [request, job])
      expect(
        await rows('select payment_method, amount from payments where job_id = $1 order by amount', [job]),
      ).toEqual([
        { payment_method: 'Square', amount: 20 },
        { payment_method: 'Gift card', amount: 30 },
      ])
      expect(
        await rows(
          `select p.amount, i.status from invoice_payments p join invoices i on i.id = p.invoice_id where i.job_id = $1`,
          [job],
        ),
      ).toEqual([{ amount: 20, status: 'Paid' }])
      expect(await money(job, 'total, deposit, balance_due')).toEqual({ total: 190, deposit: 50, balance_due: 140 })
    }
    expect(await one('select status, job_id from bookings where id = $1', [request])).toEqual({
      status: 'Converted',
      job_id: job,
    })
    // Recording the deposit has converted the booking, so it can't move to the other job any more.
    await expect(call('booking_link_job', [request, abandoned])).rejects.toThrow(/already became job #\d+\./)
  })

  it('stay with their job once converted, and take none once dismissed', async () => {
    const [request, dismissed] = [await booking({}), await booking({})]
    const [job, other] = [await newJob(), await newJob()]
    // There is no money in this request, yet recording its deposit still ties it to the job for
    // good.
    await call('booking_deposit_record', [request, job])
    const claim = 'update bookings set job_id = $1 where id = $2'
    await expect(rows(claim, [other, request], manager)).rejects.toThrow('already converted')
    await expect(rows(claim, [null, request], manager)).rejects.toThrow('already converted')
    // Naming the job it already has is no change and passes. Another job, or none at all, was
    // refused above.
    await rows(claim, [job, request], manager)
    const settle = (status: string) =>
      rows('update bookings set status = $2 where id = $1', [dismissed, status], manager)
    // A booking only counts as converted with a job behind it, so the status can't be set by hand
    // first.
    await expect(settle('Converted')).rejects.toThrow('This booking request has no job yet.')
    await settle('Dismissed')
    await expect(call('booking_link_job', [dismissed, other])).rejects.toThrow('already dismissed')
    await expect(rows(claim, [other, dismissed], manager)).rejects.toThrow('already dismissed')
  })

  it('give gift money back without charging a job that never got it', async () => {
    const card = await one(
      `insert into gift_cards (business_id, name, initial_amount) values ('demo', 'Gift', 30) returning id`,
    )
    const { taken } = await one(`select app.redeem_gift_card($1, null, 20, 'booking', null) as taken`, [card.id])
    const { redemption } = taken as Row
    const job = await newJob({ subtotal: 100 })
    // The redemption names the job, but no payment was ever recorded there. Returning the money
    // must fill the card up to 30 again and leave the job at 100, not at 120.
    await rows('update gift_card_redemptions set job_id = $1 where id = $2', [job, redemption])
    await call('app.return_gift_money', [redemption, 'admin', null], SERVICE)
    expect(await money(job, 'balance_due')).toEqual({ balance_due: 100 })
    expect(await one('select balance from gift_cards where id = $1', [card.id])).toEqual({ balance: 30 })
  })

  it('never count a gift card that the ledger does not confirm, and were paid on the day of the request', async () => {
    // In the evening of the last day of the year, where the business is.
    const created_at = '2030-01-01T03:00:00Z'
    // Claims 45 from a gift card without naming a redemption. Only the remaining 5 of the deposit
    // are recorded.
    const request = await booking({ deposit: 50, square_payment_id: 'sqp_2', gift_card_amount: 45, created_at })
    const job = await newJob({ subtotal: 100 })
    await call('booking_deposit_record', [request, job])
    expect(await money(job, 'deposit')).toEqual({ deposit: 5 })
    expect(await one('select payment_date::text as day from payments where job_id = $1', [job])).toEqual({
      day: '2029-12-31',
    })
  })
})

it('rewards a referral with the next job, once the referred one is done', async () => {
  const [referrer, referred] = [await newCustomer(), await newCustomer()]
  const job = await newJob({ customer_id: referred })
  await saveLines(job, [service(WASH, 100)])
  // The customer of the job can't be the referrer.
  await expect(call('job_referral_set', [job, referred])).rejects.toThrow("can't refer themselves")
  // Another referrer first, then the right one twice. The price of 85 shows that a new referrer
  // replaces the old one and that the 15 are given once.
  await call('job_referral_set', [job, await newCustomer()])
  await call('job_referral_set', [job, referrer])
  await call('job_referral_set', [job, referrer])
  expect(await money(job, 'total')).toEqual({ total: 85 })
  // Taken back by mistake, and given anew.
  const [line] = await rows(`select id from job_discounts where job_id = $1 and referral_id is not null`, [job])
  // Removes the discount but not the chance to refer: setting the same referrer again gives the 15
  // back.
  await call('job_discount_remove', [line?.id, ''])
  expect(await money(job, 'total')).toEqual({ total: 100 })
  await call('job_referral_set', [job, referrer])
  expect(await money(job, 'total')).toEqual({ total: 85 })

  // Makes a new job for the referrer on each call and so uses up a waiting reward. The order of
  // the calls below matters.
  const priceOfNextJob = async () => {
    const next = await newJob({ customer_id: referrer })
    await saveLines(next, [service(WASH, 100)])
    return (await money(next, 'total')).total
  }
  // The referred job isn't completed yet, so there is no reward. Once it is, the next job costs 90
  // and the one after that 100 again.
  expect(await priceOfNextJob()).toBe(100)
  await rows(`update jobs set status = 'Completed' where id = $1`, [job], manager)
  expect(await priceOfNextJob()).toBe(90)
  expect(await priceOfNextJob()).toBe(100)
  await expect(call('job_referral_set', [job, referrer])).rejects.toThrow('already rewarded')
})

it('refers a customer again whose first job was discarded', async () => {
  const [referrer, referred] = [await newCustomer(), await newCustomer()]
  // The second round uses the same two customers and gets the same 85, so discarding the job must
  // have taken its referral along.
  for (let time = 0; time < 2; time++) {
    const job = await newJob({ customer_id: referred, subtotal: 100 })
    await call('job_referral_set', [job, referrer])
    expect(await money(job, 'total')).toEqual({ total: 85 })
    await call('job_discard_new', [job])
  }
})

describe('a job that is cancelled and restored', () => {
  const move = (job: unknown, status: string) =>
    rows('update jobs set status = $2 where id = $1', [job, status], manager)
  // Saves the wash after the job exists, so automatic rewards are already in the price when this
  // returns.
  const washFor = async (customer_id: string) => {
    const job = await newJob({ customer_id })
    await saveLines(job, [service(WASH, 100)])
    return job
  }
  const total = async (job: string) => (await money(job, 'total')).total
  /** A job with a code, a referral or a reward, and how another one gets the same after it was cancelled. */
  const discounts = {
    // The code can be used once and there are two jobs ready, so whichever has it keeps the other
    // from getting it.
    async code() {
      await newCode('LAST', { kind: 'fixed', value: 20 }, { max_uses: 1 })
      const [job, next] = [await washFor(await newCustomer()), await washFor(await newCustomer())]
      const apply = (to: string) => call('job_discount_apply_code', [to, 'LAST'])
      await apply(job)
      return { job, price: 80, takeElsewhere: () => apply(next).then(() => next) }
    },
    // Both jobs belong to the same customer, who can be referred only once. A new referrer is made
    // for each attempt, so the referrer isn't what stands in the way.
    async referral() {
      const customer = await newCustomer()
      const [job, next] = [await washFor(customer), await washFor(customer)]
      const refer = async (to: string) => call('job_referral_set', [to, await newCustomer()])
      await refer(job)
      return { job, price: 85, takeElsewhere: () => refer(next).then(() => next) }
    },
    // Completing the first job earns a single reward, and the next job of the referrer takes it by
    // itself. Taking it elsewhere therefore just means making another job.
    async reward() {
      const [referrer, referred] = [await newCustomer(), await newCustomer()]
      const first = await washFor(referred)
      await call('job_referral_set', [first, referrer])
      await move(first, 'Completed')
      return { job: await washFor(referrer), price: 90, takeElsewhere: () => washFor(referrer) }
    },
  }

  it.each(['code', 'referral', 'reward'] as const)('has its %s once, and loses it to another job', async (kind) => {
    const { job, price, takeElsewhere } = await discounts[kind]()
    // Cancelling frees the discount and restoring takes it back at the same price. The second
    // round shows that nothing is lost or doubled on the way.
    for (let time = 0; time < 2; time++) {
      await move(job, 'Cancelled')
      await move(job, 'Quote')
      expect(await total(job)).toBe(price)
    }
    // Nobody else gets what the restored job has taken again.
    if (kind !== 'referral') expect(await total(await takeElsewhere())).toBe(100)

    await move(job, 'Cancelled')
    // Now the job is still cancelled, so its discount is free and goes to the other one. The
    // restored job then costs 100, and the other keeps its price.
    const other = await takeElsewhere()
    expect(await total(other)).toBe(price)
    await move(job, 'Confirmed')
    expect([await total(job), await total(other)]).toEqual([100, price])
    // The job was cancelled three times, but the log speaks of a removal once, for the time the
    // discount was really gone. The query selects no columns, as only the number of rows counts.
    expect(
      await rows(`select from activity_log where entity_id = $1 and message like '%removed%'`, [job]),
    ).toHaveLength(1)
  })

  it('keeps a code that has ended since', async () => {
    await newCode('SPRING', { kind: 'fixed', value: 20 })
    const job = await washFor(await newCustomer())
    await call('job_discount_apply_code', [job, 'SPRING'])
    await move(job, 'Cancelled')
    // Ends the rule while the job is cancelled. For a new job it would be over, but a restored one
    // gets back what it had, 100 less 20.
    await rows(`update discounts set is_active = false, valid_until = '2020-01-01'
      where id = (select discount_id from discount_codes where code = 'SPRING')`)
    await move(job, 'Confirmed')
    expect(await total(job)).toBe(80)
    // The use counts again as well: the row has no release date any more.
    expect(await rows('select from discount_code_uses where job_id = $1 and released_at is null', [job])).toHaveLength(
      1,
    )
  })

  it('is referred once, also when somebody tries it again', async () => {
    const { job, price } = await discounts.referral()
    await move(job, 'Cancelled')
    const referAgain = async () => call('job_referral_set', [job, await newCustomer()])
    await expect(referAgain()).rejects.toThrow('This job was cancelled. Restore it first.')
    // Restoring brings the old referral back first. Naming another referrer then replaces it, so
    // the price is 85 and not 70.
    await move(job, 'Quote')
    await referAgain()
    expect(await total(job)).toBe(price)
  })
})

it('moves money between a job and the store credit without making or losing any', async () => {
  const customer = await newCustomer()
  const job = await newJob({ customer_id: customer, subtotal: 100 })
  // A balance without decimals arrives as text, so it is made a number here.
  const balance = async () => Number(await call('customer_credit_balance', [customer]))
  await pay(job, 130)
  // 130 were paid for 100, so 30 move to the customer. The second call finds nothing left over and
  // answers 0.
  expect(Number(await call('job_overpayment_to_credit', [job]))).toBe(30)
  expect(Number(await call('job_overpayment_to_credit', [job]))).toBe(0)
  expect(await balance()).toBe(30)
  expect(await money(job)).toEqual({ total: 100, balance_due: 0, payment_status: 'Paid in Full' })

  const next = await newJob({ customer_id: customer, subtotal: 20 })
  // Asks for 50, but the job owes only 20, so no more than that is taken and 10 of the 30 remain.
  expect(Number(await call('job_credit_apply', [next, 50]))).toBe(20)
  expect(await balance()).toBe(10)
  const payment = await one('select id from payments where job_id = $1', [next])
  // Undone twice, yet the 20 return only once.
  await call('job_credit_unapply', [payment.id])
  await call('job_credit_unapply', [payment.id])
  expect(await balance()).toBe(30)
  expect(await money(next)).toMatchObject({ balance_due: 20, payment_status: 'Unpaid' })

  await call('job_discount_add_manual', [next, 'Regular', 'percent', 10])
  // The id that is passed becomes that of the payment, which is how it can be taken back below
  // without looking it up.
  const again = randomUUID()
  await call('job_credit_apply', [next, 5, again])
  // The discount follows the new line: 300 less a tenth is 270, of which 5 are paid by credit.
  await saveLines(next, [service(WASH, 300)])
  expect(await money(next, 'total, balance_due')).toEqual({ total: 270, balance_due: 265 })
  await call('job_credit_unapply', [again])
  expect(await money(next, 'total, balance_due')).toEqual({ total: 270, balance_due: 270 })
})

it('gives money back once: what became store credit stays there', async () => {
  const job = await newJob({ customer_id: await newCustomer(), subtotal: 100 })
  // 120 on a job of 100, so 20 are paid too much. Card functions are called as the service and not
  // as a member of staff.
  await call('app.record_card_charge', [job, 'sqp_moved', 120], SERVICE)
  const payment = await one(`select id from invoice_payments where square_payment_id = 'sqp_moved'`)
  const refund = (amount: number) => call('app.begin_card_refund', [payment.id, amount, 'Late'], SERVICE)
  // The card's refund is on its way.
  await refund(5)
  // Of the 20 too much, 5 are already promised to the card by a refund that has only begun, so 15
  // become credit.
  expect(Number(await call('job_overpayment_to_credit', [job]))).toBe(15)
  // 120 less the 5 on their way and the 15 that became credit. Without counting both, the same
  // money could go back twice.
  await expect(refund(101)).rejects.toThrow('Only $100.00 is left to refund on this payment.')

  const other = await newJob({ customer_id: await newCustomer(), subtotal: 100 })
  const { customer_id } = await one('select customer_id from jobs where id = $1', [other])
  await call('customer_credit_add', [customer_id, 100, 'Late arrival'])
  const used = randomUUID()
  await call('job_credit_apply', [other, 100, used])
  // The job was paid with 100 of credit. At the new price of 70 the next call moves 30 back to the
  // customer, so only 70 of that payment can still be undone.
  await rows('update jobs set price_override = 70 where id = $1', [other], manager)
  await call('job_overpayment_to_credit', [other])
  await expect(call('job_credit_unapply', [used])).rejects.toThrow('Only $70.00 is still paid on this job.')
})

describe('a call repeated after a lost answer', () => {
  it('adds nothing again and answers as the first', async () => {
    const customer = await newCustomer()
    const job = await newJob({ customer_id: customer })
    // Belongs to the same customer, so in the tries on it below only the job differs.
    const other = await newJob({ customer_id: customer, subtotal: 100 })
    await saveLines(job, [service(WASH, 100)])
    // Two uses per customer leave room for the other job, so what stops the code there is the
    // repeated id and not the limit.
    await newCode('AGAIN', { kind: 'fixed', value: 5 }, { max_uses_per_customer: 2 })
    // The last number is the balance after the step, built up from one to the next: 100, then 125,
    // 110 and 105, unchanged by the added credit, and 85 once 20 of it are used.
    const steps: [name: string, args: unknown[], answer: unknown, due: number][] = [
      ['job_charge_add', [job, 'Travel fee', 'fixed', 25], '', 125],
      ['job_discount_add_manual', [job, 'Fleet discount', 'fixed', 15], '', 110],
      ['job_discount_apply_code', [job, 'AGAIN'], { ok: true, error: null, amount: 5 }, 105],
      ['customer_credit_add', [customer, 30, 'Late arrival'], '', 105],
      ['job_credit_apply', [job, 20], 20, 85],
    ]
    for (const [name, args, answer, balance_due] of steps) {
      const id = randomUUID()
      // One id for all three calls, passed as the last argument. The later calls have to give the
      // first answer again, not an error and not an empty result.
      for (let time = 0; time < 3; time++) expect(plain(await call(name, [...args, id])), name).toEqual(answer)
      expect(await money(job, 'balance_due'), name).toEqual({ balance_due })
      // An id can't stand for a row of another job.
      if (args[0] === job) await expect(call(name, [other, ...args.slice(1), id]), name).rejects.toThrow('duplicate')
    }
    // 30 were added once and 20 used once.
    expect(Number(await call('customer_credit_balance', [customer]))).toBe(10)

    // Only 85 were still owed, so 15 go to the credit, which makes 25 with the 10 from before.
    await pay(job, 100)
    const id = randomUUID()
    for (let time = 0; time < 2; time++) expect(plain(await call('job_overpayment_to_credit', [job, id]))).toBe(15)
    expect(Number(await call('customer_credit_balance', [customer]))).toBe(25)
  })

  it('finds a line gone that the first one removed', async () => {
    const job = await newJob({ subtotal: 100 })
    const [fee, discount] = [randomUUID(), randomUUID()]
    await call('job_charge_add', [job, 'Fee', 'fixed', 10, fee])
    await call('job_discount_add_manual', [job, 'Regular', 'fixed', 5, discount])
    // The second round removes what is already gone and passes. The log still holds no more than
    // two entries for the job.
    for (let time = 0; time < 2; time++) {
      await call('job_charge_remove', [fee, 'mistake'])
      await call('job_discount_remove', [discount, 'mistake'])
    }
    expect(await money(job, 'total')).toEqual({ total: 100 })
    expect(await rows('select from activity_log where entity_id = $1', [job])).toHaveLength(2)
    // The right is checked even when the line no longer exists, so a technician doesn't get the
    // quiet answer of a repetition.
    await expect(call('job_charge_remove', [fee, ''], tech)).rejects.toThrow('You may not do this.')
  })
})

describe('what was added on site', () => {
  // The tests either put in an id of their own or take the key out, to act as a page that names
  // none.
  const hair = { id: '', description: 'Pet hair', amount: 40, type: 'fee' }
  // Inserting the invoice is what brings its adjustments to the job; there is no separate call.
  // Each one gets a new token unless the extra columns say otherwise.
  const invoice = (job_id: string, more: Row = {}) =>
    add(
      'invoices',
      { job_id, status: 'Sent', final_amount: 140, public_token: randomUUID(), adjustments: '[]', ...more },
      manager,
    )
  const naming = (...charges: Row[]) => ({ adjustments: JSON.stringify(charges) })
  const due = async (job: string) => (await money(job, 'balance_due')).balance_due

  it('is owed like the price, once, whoever asks for it next', async () => {
    const job = await newJob({ subtotal: 100 })
    const charge = { ...hair, id: randomUUID() }
    await invoice(job, naming(charge))
    // The charge raises what is owed but not the total, which stays the agreed price.
    expect(await money(job)).toEqual({ total: 100, balance_due: 140, payment_status: 'Unpaid' })
    // The same id with another amount replaces the charge, 45 instead of 40. The invoice after it
    // names no charge, which doesn't withdraw the one that stands.
    await invoice(job, naming({ ...charge, amount: 45 }))
    await invoice(job)
    expect(await due(job)).toBe(145)
    await pay(job, 100)
    expect(await money(job)).toMatchObject({ balance_due: 45, payment_status: 'Deposit Paid' })
    // The charge can be removed by the id it had on the invoice. 100 were paid, so nothing is owed
    // then.
    await call('job_charge_remove', [charge.id, 'mistake'])
    expect(await money(job)).toMatchObject({ balance_due: 0, payment_status: 'Paid in Full' })
  })

  it('is one charge for pages that name no id, too', async () => {
    const job = await newJob({ subtotal: 100 })
    const { id: _, ...charge } = hair
    // Two invoices with an equal charge and no id make 140 and not 180.
    for (let time = 0; time < 2; time++) await invoice(job, naming(charge))
    expect(await due(job)).toBe(140)
  })

  it('is one charge on the invoice and on the receipt of such a page, and another one on the next receipt', async () => {
    const job = await newJob({ subtotal: 100 })
    const { id: _, ...charge } = hair
    await invoice(job, naming(charge))
    await pay(job, 140)
    const receipt = () => invoice(job, { ...naming(charge), status: 'Paid', public_token: null })
    // The first receipt repeats the charge of the invoice that was just paid, so nothing new is
    // owed. After it, an equal charge on a further receipt can only be another one, and 40 are
    // due.
    await receipt()
    expect(await due(job)).toBe(0)
    await receipt()
    expect(await due(job)).toBe(40)
  })

  it('is owed no more once it was withdrawn, and what was refunded of it stays', async () => {
    const job = await newJob({ subtotal: 100 })
    const [charge, back] = [{ ...hair, id: randomUUID() }, randomUUID()]
    await invoice(job, naming(charge))
    const refund = { kind: 'site', name: 'Refund', mode: 'fixed', value: -10, amount: -10 }
    // A negative charge on site, as a refund leaves it, under an id of its own.
    await add('job_charges', { id: back, business_id: 'demo', job_id: job, ...refund })
    // An amount of 0 withdraws the pet hair. The other two entries name the refund's id, once with
    // 0 and once with 40, and neither may touch it: 100 less 10 is 90.
    await invoice(job, naming({ ...charge, amount: 0 }, { ...hair, id: back, amount: 0 }, { ...hair, id: back }))
    expect(await due(job)).toBe(90)
  })

  it('counts as little as a discount that nobody gave', async () => {
    const job = await newJob({ subtotal: 100 })
    // A negative amount on an invoice is passed over, so a page can't lower what is owed this way.
    await invoice(job, naming({ ...hair, id: randomUUID(), amount: -50 }))
    expect(await due(job)).toBe(100)
  })

  // The customer paid 140, of which 40 were for the charge. In the one mode the refunded amount is
  // owed again; in the other nothing is, whether the refund stays within the charge (30), reaches
  // into the price (120) or takes it all.
  it.each([
    ['owed_again', 30, 30],
    ['owed_again', 140, 140],
    ['lower_price', 30, 0],
    ['lower_price', 120, 0],
    ['lower_price', 140, 0],
  ])('goes back with the price: %s, %d', async (mode, amount, left) => {
    const job = await newJob({ subtotal: 100 })
    const id = `sqp_site_${mode}${amount}`
    // Tells the database what the card paid for beyond the price. With it the 140 are exactly what
    // was owed and not 40 too much.
    const receipt = JSON.stringify({ adjustments: [{ ...hair, id: randomUUID() }] })
    await call('app.record_card_charge', [job, id, 140, null, receipt], SERVICE)
    expect(await due(job)).toBe(0)
    const payment = await one('select id from invoice_payments where square_payment_id = $1', [id])
    const refund = await call('app.begin_card_refund', [payment.id, amount, 'Scratch'], SERVICE)
    await call('app.record_card_refund', [refund, `${id}_back`, mode, null], SERVICE)
    expect(await due(job)).toBe(left)
    // Nothing may look overpaid after the refund, or the same money could also become store
    // credit.
    expect(Number(await call('job_overpayment_to_credit', [job]))).toBe(0)
  })
})

describe('a payment stands on', () => {
  // Gives the amount of the invoice behind each payment, in the order they were made. The left
  // join keeps payments that have none, which come out as null.
  const numbers = async (job: string) => {
    const found = await rows(
      `select i.final_amount as of from payments p left join invoices i on i.id = p.invoice_id
        where p.job_id = $1 order by p.created_at, p.amount`,
      [job],
    )
    return found.map(({ of }) => of)
  }
  /** Two alike in cash: the first for an invoice, the second with a signature; then a card, and its refund. */
  async function paid(): Promise<string> {
    const job = await newJob({ subtotal: 500 })
    // Paid before there was an invoice, so it stands on none.
    await pay(job, 1)
    await add('invoices', { job_id: job, status: 'Sent', final_amount: 500, public_token: randomUUID() }, manager)
    await pay(job, 100)
    const signed = await pay(job, 100)
    // The receipt has the id of the payment, which ties the two together. This payment of 100
    // therefore belongs to it and not to the open invoice of 500, unlike its twin.
    await add('invoices', { id: signed, job_id: job, status: 'Paid', final_amount: 100 }, manager)
    await add('invoice_payments', { id: signed, invoice_id: signed, amount: 100, method: 'Cash' }, manager)
    const card = `sqp_${job}`
    await call('app.record_card_charge', [job, card, 70, null, '{}'], SERVICE)
    const { id } = await one('select id from invoice_payments where square_payment_id = $1', [card])
    const refund = await call('app.begin_card_refund', [id, 5, 'Late'], SERVICE)
    await call('app.record_card_refund', [refund, `sqr_${job}`, 'owed_again', null], SERVICE)
    return job
  }
  // One entry for each payment: the 1 from before, the two of 100, the card and its refund. The
  // last two share the card's invoice of 70.
  const expected = [null, 500, 100, 70, 70]

  it('what asked for it, or the receipt of its own', async () => {
    const job = await paid()
    expect(await numbers(job)).toEqual(expected)
    // Staff can't cut a payment off from its invoice. The update raises no error and returns no
    // rows, and the links are the same afterwards.
    await expect(rows(`update payments set invoice_id = null where job_id = $1`, [job], manager)).resolves.toEqual([])
    expect(await numbers(job)).toEqual(expected)
  })

  it('the same in a business that goes on from before, which then is owed what its invoices had added', async () => {
    const job = await paid()
    const added = '[{"description": "Pet hair", "amount": 40}]'
    await rows('update invoices set adjustments = $2 where job_id = $1 and final_amount = 500', [job, added])
    // Owed 100 and a charge of 40, but both the invoice and the payment say 120.
    const { id: settled } = await one(`insert into jobs (business_id, subtotal) values ('demo', 100) returning id`)
    await pay(String(settled), 120)
    await rows(
      `insert into invoices (business_id, job_id, status, adjustments, final_amount) values ('demo', $1, 'Paid', $2, 120)`,
      [settled, added],
    )
    // The customer signed for what they had been asked for.
    const signed = await newJob({ subtotal: 100 })
    await pay(signed, 140)
    // The request and the receipt name the same charge, so it may count only once against the 140
    // that were paid.
    for (const status of ['Sent', 'Paid']) {
      await add('invoices', { business_id: 'demo', job_id: signed, status, adjustments: added, final_amount: 140 })
    }
    // Removes the links and the charges for the whole database, as if they had never been
    // recorded. The change file has to find them again from invoices and payments alone.
    await staff.db.exec(`update payments set invoice_id = null; delete from job_charges where kind = 'site'`)
    await staff.db.exec(readFileSync(new URL('changes/033-what-payments-stand-on.sql', import.meta.url), 'utf8'))
    expect(await numbers(job)).toEqual(expected)
    // 500 and the added 40 less 1, 100, 100, 70 and the 5 that went back: 540 less 266.
    expect(await money(job)).toMatchObject({ balance_due: 274, payment_status: 'Deposit Paid' })
    expect(await money(signed)).toMatchObject({ balance_due: 0, payment_status: 'Paid in Full' })
    // $20 of its charge were never asked for again.
    expect(await money(String(settled))).toMatchObject({ balance_due: 0, payment_status: 'Paid in Full' })
  })
})

it('gives back only credit that was taken from the ledger', async () => {
  const job = await newJob({ customer_id: await newCustomer(), subtotal: 100 })
  // A payment that calls itself credit, with nothing behind it in the customer's ledger. Undoing
  // it would make 90 of credit out of nothing, so it is refused and no entry appears.
  const invented = await add('payments', { business_id: 'demo', job_id: job, amount: 90, payment_method: 'Credit' })
  await expect(call('job_credit_unapply', [invented])).rejects.toThrow('No store credit was taken for this payment.')
  expect(await rows('select from customer_credits where job_id = $1', [job])).toEqual([])
})

describe('cards', () => {
  const charge = (job: string, id: string, amount: number) => call('app.record_card_charge', [job, id, amount], SERVICE)
  const cardPayment = async (id: string) =>
    (await one('select id from invoice_payments where square_payment_id = $1', [id])).id

  // 25 of 100 is a deposit, and the 75 that settle the rest are the balance. The repeated id is
  // recorded once, and each charge has an invoice of its own.
  it('name a charge by what it pays and record it once', async () => {
    const job = await newJob({ subtotal: 100 })
    await charge(job, 'sqp_a', 25)
    await charge(job, 'sqp_a', 25)
    await charge(job, 'sqp_b', 75)
    expect(await rows('select payment_type, amount from payments where job_id = $1 order by amount', [job])).toEqual([
      { payment_type: 'Deposit', amount: 25 },
      { payment_type: 'Balance', amount: 75 },
    ])
    expect(await rows('select amount_paid from invoices where job_id = $1 order by amount_paid', [job])).toEqual([
      { amount_paid: 25 },
      { amount_paid: 75 },
    ])
  })

  it.each([
    { mode: 'owed_again', total: 110, balance_due: 33.33, status: 'Deposit Paid' },
    // 30.30 off the price bring the total down by 33.33.
    { mode: 'lower_price', total: 76.67, balance_due: 0, status: 'Paid in Full' },
  ])('refund part of a payment: $mode', async ({ mode, total, balance_due, status }) => {
    const job = await newJob({ subtotal: 100 })
    await call('job_tax_set', [job, 10])
    await charge(job, `sqp_${mode}`, 110)
    const payment = await cardPayment(`sqp_${mode}`)
    // Beginning a refund already sets its amount aside, before the card has answered. That is why
    // 76.67 are left of 110 right after 33.33 were begun.
    const begin = (amount: number) => call('app.begin_card_refund', [payment, amount, 'Scratch'], SERVICE)
    const refund = await begin(33.33)
    await expect(begin(100)).rejects.toThrow('Only $76.67 is left to refund on this payment.')
    // The same answer recorded twice gives the money back once.
    for (let time = 0; time < 2; time++) {
      await call('app.record_card_refund', [refund, 'sqr_1', mode, 'manager@example.com'], SERVICE)
      expect(await money(job)).toEqual({ total, balance_due, payment_status: status })
    }
    // A refund that failed frees its amount, so the same 76.67 can be begun again right after.
    await call('app.fail_card_refund', [await begin(76.67)], SERVICE)
    await call('app.record_card_refund', [await begin(76.67), 'sqr_2', mode, null], SERVICE)
    expect(await one('select status from invoices where job_id = $1', [job])).toEqual({ status: 'Refunded' })
    // The whole payment went back in both modes. Where the price went down with it nothing is owed
    // and the job reads as refunded; where it is owed again the job is simply not paid.
    expect((await money(job)).payment_status).toBe(mode === 'lower_price' ? 'Refunded' : 'Unpaid')
  })

  it('come back to the cent where the tax jumps over the total', async () => {
    const job = await newJob({ subtotal: 100 })
    await call('job_tax_set', [job, 10])
    await charge(job, 'sqp_cent', 110)
    const payment = await cardPayment('sqp_cent')
    // 66.84 with tax are 73.52, and 66.85 are 73.54.
    for (const [amount, total] of [
      [36.47, 73.53],
      [0.01, 73.52],
      [73.52, 0],
    ]) {
      const refund = await call('app.begin_card_refund', [payment, amount, 'Scratch'], SERVICE)
      await call('app.record_card_refund', [refund, `sqr_${amount}`, 'lower_price', null], SERVICE)
      // Total, tax and discounts have to add up to the price of 100 even at 73.53, a total that
      // the tax on whole cents can't reach.
      expect(await money(job, 'total, balance_due, total - tax_total + discount_total as price')).toEqual({
        total,
        balance_due: 0,
        price: 100,
      })
      // The half cent that stays in the price is no tax.
      await call('job_tax_set', [job, 0])
      expect(await money(job, 'tax_total')).toEqual({ tax_total: 0 })
      // Back to 10 percent for the next refund, which has to start from the same total as before
      // the tax was taken off.
      await call('job_tax_set', [job, 10])
    }
  })

  // 60 in cash and 140 by card for a job of 100 are 100 too much. A refund first uses up that
  // surplus, so 40 leave the price alone, while 130 take the remaining 30 off it.
  it.each([
    { amount: 40, total: 100 },
    { amount: 130, total: 70 },
  ])('give back $amount of a job that was paid twice', async ({ amount, total }) => {
    const job = await newJob({ subtotal: 100 })
    await pay(job, 60)
    await charge(job, `sqp_twice${amount}`, 140)
    const payment = await cardPayment(`sqp_twice${amount}`)
    const refund = await call('app.begin_card_refund', [payment, amount, 'Twice'], SERVICE)
    await call('app.record_card_refund', [refund, 'sqr_twice', 'lower_price', null], SERVICE)
    expect(await money(job)).toEqual({ total, balance_due: 0, payment_status: 'Paid in Full' })
  })

  it('never join a refunded invoice', async () => {
    const job = await newJob({ subtotal: 100 })
    await charge(job, 'sqp_back', 100)
    const refund = await call('app.begin_card_refund', [await cardPayment('sqp_back'), 100, 'Late'], SERVICE)
    await call('app.record_card_refund', [refund, 'sqr_back', 'lower_price', null], SERVICE)
    // A refund that lowers the price is kept as a discount on the job. It can't be removed like
    // others, as the price would rise again for money that was given back.
    const line = await one('select id from job_discounts where job_id = $1', [job])
    await expect(call('job_discount_remove', [line.id, ''])).rejects.toThrow('This part of the price was refunded')
    // The new charge gets an invoice of its own, and the old one stays refunded.
    await charge(job, 'sqp_again', 10)
    expect(await rows('select status from invoices where job_id = $1 order by invoice_number', [job])).toEqual([
      { status: 'Refunded' },
      { status: 'Paid' },
    ])
  })

  it('pay an invoice from its link', async () => {
    const job = await newJob({ subtotal: 100 })
    await rows(
      `insert into invoices (job_id, status, final_amount, public_token) values ($1, 'Sent', 100, 'token')`,
      [job],
      manager,
    )
    await call('app.open_invoice', ['token'], SERVICE)
    // A declined card is noted without changing what the invoice has received.
    await call('app.fail_invoice_payment', ['token', 40, 'Card was declined.'], SERVICE)
    const state = () =>
      one(`select status, amount_paid, link_open_count, paid_at is not null as dated from invoices where job_id = $1`, [
        job,
      ])
    // The same payment reported twice counts as 40 once, and the invoice stays open without a
    // payment date until the other 60 arrive.
    for (const id of ['sqp_l1', 'sqp_l1']) await call('app.pay_invoice', ['token', 40, id], SERVICE)
    expect(await state()).toEqual({ status: 'Sent', amount_paid: 40, link_open_count: 1, dated: false })
    await call('app.pay_invoice', ['token', 60, 'sqp_l2', 'Visa', '1111'], SERVICE)
    expect(await state()).toMatchObject({ status: 'Paid', amount_paid: 100, dated: true })
    expect(await money(job)).toEqual({ total: 100, balance_due: 0, payment_status: 'Paid in Full' })
  })

  it('are not asked for once the job is cancelled', async () => {
    const job = await newJob({ subtotal: 100 })
    await rows(`update jobs set status = 'Cancelled' where id = $1`, [job])
    const ask = add('invoices', { job_id: job, status: 'Sent', public_token: 'after' }, manager)
    await expect(ask).rejects.toThrow('This job was cancelled. Restore it first.')
  })
})

it('lets whoever looks after payments ask for money, too', async () => {
  const job = await newJob({ subtotal: 100 })
  const rights = (prefs: string | null) =>
    rows(`update business_settings set role_prefs = $1 where business_id = 'demo'`, [prefs])
  const ask = () => add('invoices', { job_id: job, status: 'Sent' }, manager)
  // Without the right to add payments the manager can still ask, as the right to change them is
  // left. Only when both are gone is the invoice refused.
  await rights('{"Manager": {"payments": {"create": false}}}')
  await ask()
  await rights('{"Manager": {"payments": {"create": false, "update": false}}}')
  await expect(ask()).rejects.toThrow('You may not do this.')
  // Gives the manager the usual rights back for the tests that follow.
  await rights(null)
})

it('offers the automatic discounts a job lacks, until it is paid on', async () => {
  const customer = await newCustomer()
  const rule = await newRule({ name: 'Regular' })
  // Tied to no customer, so it must not turn up among the offers.
  await newRule({ name: 'For nobody' })
  const job = await newJob({ customer_id: customer, subtotal: 100 })
  const paid = await newJob({ customer_id: customer, subtotal: 100 })
  await pay(paid, 10)
  // The customer is tied to the rule only after both jobs were made, so neither has the discount
  // yet.
  await rows(`insert into discount_customers (discount_id, customer_id) values ($1, $2)`, [rule, customer], manager)
  expect(await rows('select id, name, value from customer_auto_discounts($1)', [customer], manager)).toEqual([
    { id: rule, name: 'Regular', value: '10' },
  ])
  // The second call for the same job doesn't give the discount again, and the job with a payment
  // keeps its price of 100.
  for (const one of [job, job, paid]) await call('job_apply_auto_discounts', [one])
  expect([(await money(job)).total, (await money(paid)).total]).toEqual([90, 100])
  expect(await call('discount_new_code', ['demo'])).toMatch(/^[A-HJ-NP-Z2-9]{8}$/)
  await expect(call('discount_new_code', ['harbor'])).rejects.toThrow('You may not do this.')
})

describe('past-due reminders', () => {
  // Valid as it stands and right at the edges in three places: 0 days, every 90 days and 10 sends
  // are still accepted, while one step further is refused below.
  const prefs = { enabled: true, first_after_days: 0, every_days: 90, max_sends: 10, channel: 'both' }
  const save = 'select set_past_due_prefs($1)'

  // Each entry spoils one field. Numbers have to be whole and not text, and an undefined channel
  // drops out of the JSON, so a missing field is refused too.
  it.each([
    { enabled: 'yes' },
    { first_after_days: -1 },
    { first_after_days: 91 },
    { every_days: 0 },
    { every_days: 1.5 },
    { max_sends: 11 },
    { max_sends: '3' },
    { channel: 'post' },
    { channel: undefined },
  ])('refuses %j', async (wrong) => {
    await expect(staff.value(staff.who('owner'), save, [{ ...prefs, ...wrong }])).rejects.toThrow(/\.$/)
  })

  it('are saved by the Owner and read by Managers', async () => {
    // The unknown key is dropped on saving, as the manager reads back exactly the known ones. A
    // technician gets null instead of an error.
    await staff.value(staff.who('owner'), save, [{ ...prefs, extra: 1 }])
    const read = `select get_business_prefs() -> 'past_due_prefs'`
    expect(await staff.value(staff.who('manager'), read)).toEqual(prefs)
    expect(await staff.value(staff.who('tech'), read)).toBeNull()
    await expect(staff.value(staff.who('manager'), save, [prefs])).rejects.toThrow('You may not do this.')
  })

  it('count one open invoice for each job that still owes', async () => {
    // Both additions begin with a comma of their own, so that the statement also holds without
    // them.
    const job = async (columns = '', values = '') =>
      staff.value<string>(
        null,
        `insert into jobs (business_id, subtotal, total, balance_due ${columns}) values ('demo', 100, 100, 100 ${values})
          returning id`,
      )
    const invoice = (jobId: string, daysAgo: number, status = 'Sent') =>
      staff.value<string>(
        null,
        `insert into invoices (business_id, job_id, status, due_by, final_amount)
          values ('demo', $1, $2, app.today('demo') - $3::int, 100) returning id`,
        [jobId, status, daysAgo],
      )
    // Two invoices for one job, which may count only once. The others must not count at all: due
    // today, a draft, a cancelled job, and one that was already reminded.
    const late = await job()
    await invoice(late, 40)
    await invoice(late, 5)
    await invoice(await job(), 0)
    await invoice(await job(), 9, 'Draft')
    await invoice(await job(', status', `, 'Cancelled'`), 9)
    const reminded = await invoice(await job(), 9)
    await staff.value(
      null,
      `insert into invoice_reminders (business_id, invoice_id, n, channel, status) values ('demo', $1, 1, 'email', 'sent')`,
      [reminded],
    )
    const count = 'select past_due_backlog_count($1)'
    expect(await staff.value(staff.who('owner'), count, [0])).toBe(1)
    expect(await staff.value(staff.who('owner'), count, [5])).toBe(1)
    // The newest invoice of the job decides. It is 5 days late, so at 6 nothing is left, although
    // the older one is 40 days late.
    expect(await staff.value(staff.who('owner'), count, [6])).toBe(0)
  })
})

it('a price with more digits than the database has is refused in words for people', async () => {
  const fee = call('job_charge_add', [await newJob({ subtotal: 300 }), 'Towing', 'fixed', 9_999_999_999])
  // catch turns the rejection into its message. If the call went through, its answer would be
  // compared with the sentence and the test would still fail.
  expect(await fee.catch(messageOf)).toBe('That number is too big.')
})
