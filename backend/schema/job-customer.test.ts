/*
 * Tests what the database does by itself when the ties between a job and its customer change: who
 * becomes a contact after a booking, what a job drops or takes along when it moves, and how
 * corrected or deleted addresses and vehicles show on it. Helpers build a customer, vehicles and a
 * job, a single update follows, and the test reads back what else changed. Nearly all writes that
 * are tested run as the manager, so permissions apply to them. Nothing is emptied between tests,
 * so each one makes its own customers and looks only at those.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { EMPLOYEE } from '../seed/ids.ts'
import { Staff } from './staff.ts'

let staff: Staff
beforeAll(async () => {
  staff = await Staff.open()
  // Fixed amounts keep the sums simple: a referred customer gets 15 off. Several totals below rest
  // on this.
  await staff.db.exec(`update business_settings set referral_prefs =
    '{"enabled": true, "new_kind": "fixed", "new_value": 15, "referrer_kind": "fixed", "referrer_value": 10}'`)
})
afterAll(() => staff.db.close())

const write = (sql: string, values: unknown[]) => staff.rows(staff.who('manager'), sql, values)

/**
 * A discount is a percentage tied to this customer alone, and it comes off their jobs without
 * being applied by hand. The `with` makes the rule and the tie in one statement, since the tie
 * needs the id of the rule.
 */
async function newCustomer(discount?: number): Promise<string> {
  const customer = await staff.value<string>(
    null,
    `insert into customers (business_id, full_name) values ('demo', 'Ann') returning id`,
  )
  if (discount) {
    await staff.rows(
      null,
      `with rule as (insert into discounts (business_id, name, kind, value) values ('demo', 'Regular', 'percent', $2)
          returning id)
        insert into discount_customers (business_id, discount_id, customer_id) select 'demo', id, $1 from rule`,
      [customer, discount],
    )
  }
  return customer
}
const newVehicle = (customer: string, model: string) =>
  staff.value<string>(
    null,
    `insert into vehicles (business_id, customer_id, year, make, model) values ('demo', $1, '2020', 'Ford', $2)
      returning id`,
    [customer, model],
  )
/**
 * Each entry in `vehicles` becomes a line of 100, so a job with two entries costs 200 before
 * discounts. The same vehicle may be given twice, which makes two lines for one vehicle. An empty
 * list gives a job without lines.
 */
async function newJob(customer: string, vehicles: string[], status = 'Confirmed'): Promise<string> {
  const job = await staff.value<string>(
    staff.who('manager'),
    'insert into jobs (customer_id, status) values ($1, $2) returning id',
    [customer, status],
  )
  const lines = vehicles.map((vehicle_id) => ({ kind: 'service', name: 'Wash', unit_price: 100, vehicle_id }))
  await write('select job_save_items($1, $2)', [job, JSON.stringify(lines)])
  return job
}
/**
 * The casts turn the sum and the count into plain numbers that `toEqual` can compare. `vehicles`
 * counts the vehicles tied to the job, not its lines, and can be 0 while `vehicle` still holds a
 * text.
 */
const told = async (job: string) =>
  (
    await staff.rows(
      null,
      `select total::float, vehicle, (select count(*)::int from job_vehicles where job_id = jobs.id) as vehicles
        from jobs where id = $1`,
      [job],
    )
  )[0]

describe('who booked online with the mail address of a customer', () => {
  const contactsOf = (customer: string) =>
    staff.rows<{ id: string; name: string; phone: string }>(
      null,
      'select id, name, phone, email, is_main from customer_contacts where customer_id = $1 order by sort',
      [customer],
    )
  // The mail address differs from that of the bookings in its capital letter, so it has to be
  // matched without regard to case.
  const customerNamed = (name: string, type = 'person') =>
    staff.value<string>(
      null,
      `insert into customers (business_id, full_name, phone, email, customer_type)
        values ('demo', $1, '(732) 555-0181', 'smiths@example.com', $2) returning id`,
      [name, type],
    )

  /** The request becomes a job of the customer, and the answer gets lost. */
  async function book(customer: string, full_name: string, phone: string | null) {
    const job = await staff.value<string>(
      staff.who('manager'),
      `insert into jobs (customer_id, status) values ($1, 'Confirmed') returning id`,
      [customer],
    )
    const request = await staff.value<string>(
      null,
      `insert into bookings (business_id, full_name, phone, email) values ('demo', $1, $2, 'Smiths@example.com') returning id`,
      [full_name, phone],
    )
    // Sending the same update twice, and then linking once more by function, has to end in the
    // same state as doing it once. A second contact would show in the lists that the tests
    // compare.
    for (const _ of [1, 2]) await write('update bookings set job_id = $2 where id = $1', [request, job])
    await write('select booking_link_job($1, $2)', [request, job])
    // Null means that the job names no contact and belongs to the customer as a whole.
    return staff.value<string | null>(null, 'select contact_id from jobs where id = $1', [job])
  }

  // Still the same person: other case and spacing, the surname first with an initial added, an
  // accent, or the first name alone. Numbers are compared without their punctuation and country
  // code, and a missing or empty one speaks against nobody.
  it.each([
    ['bob  smith ', '7325550181'],
    ['Smith, Bob J.', '+1 732-555-0181'],
    ['Bób Smith', null],
    ['Bob', ''],
  ])('is the customer as %j with %j', async (name, phone) => {
    const customer = await customerNamed('Bob Smith')
    expect(await book(customer, name, phone)).toBeNull()
    expect(await contactsOf(customer)).toEqual([])
  })

  // Either another name or another number is enough for a contact. Who gives no number is reached
  // at the customer's, as the second row shows.
  it.each([
    ['Jane Smith', '(732) 555-0182', '(732) 555-0182'],
    ['Jane Smith', null, '(732) 555-0181'],
    ['Bob Smith', '(732) 555-0182', '(732) 555-0182'],
  ])('becomes a contact once, of the customer and of each job, as %s with %s', async (name, phone, reached) => {
    const customer = await customerNamed('Bob Smith')
    const first = await book(customer, name, phone)
    // A second booking in small letters with a space in front finds the same contact. The list
    // below still has one entry, with the name as it was first written.
    expect(await book(customer, ` ${name.toLowerCase()}`, phone)).toBe(first)
    expect(await contactsOf(customer)).toEqual([
      { id: first, name, phone: reached, email: 'Smiths@example.com', is_main: false },
    ])
  })

  // Stricter than a booking: both name and number have to differ from the customer's, and a number
  // has to be there. Either difference alone may come from a later correction of the customer.
  it.each([
    ['Jane Smith', '(732) 555-0182', true],
    // The customer may have been corrected since.
    ['Bob Smith', '(732) 555-0182', false],
    ['Robert Smith', '732 555 0181', false],
    ['Jane Smith', null, false],
  ])('an estimate written for %s with %s names them on its job: %s', async (name, phone, isNamed) => {
    const customer = await customerNamed('Bob Smith')
    const estimate = await staff.value<string>(
      staff.who('manager'),
      'insert into proposals (customer_id, customer_name, customer_phone) values ($1, $2, $3) returning id',
      [customer, name, phone],
    )
    // The job takes the id of the estimate, and that is what ties the two together.
    await write('insert into jobs (id, customer_id) values ($1, $2)', [estimate, customer])
    expect((await contactsOf(customer)).map((contact) => contact.phone)).toEqual(isNamed ? [phone] : [])
  })

  it('takes over nothing but their own job at a company', async () => {
    const customer = await customerNamed('Smith Rentals', 'business')
    const booker = await book(customer, 'Jane Doe', '(732) 555-0182')
    // Unlike a person, a company gets a main contact of its own, which keeps its number. The
    // booker comes after it and is named only on their own job.
    expect(await contactsOf(customer)).toMatchObject([
      { name: 'Smith Rentals', phone: '(732) 555-0181', is_main: true },
      { id: booker, name: 'Jane Doe', is_main: false },
    ])
  })

  it('leaves the messages of a company that has no name but its business name with it', async () => {
    const customer = await customerNamed('', 'business')
    await write(`update customers set business_name = 'Acme' where id = $1`, [customer])
    // With an empty full name, the business name is what the booker is compared with, again
    // without regard to case.
    expect(await book(customer, 'ACME', null)).toBeNull()
    await book(customer, 'Jane Doe', null)
    expect(await contactsOf(customer)).toMatchObject([{ name: 'Acme', is_main: true }, { name: 'Jane Doe' }])
  })

  it('gets mail at the address that they gave, if none was known', async () => {
    const customer = await customerNamed('Acme', 'business')
    const jane = [{ name: 'Jane Doe', phone: '(732) 555-0182' }]
    await write('select customer_contacts_save($1, $2)', [customer, JSON.stringify(jane)])
    await book(customer, 'Jane Doe', '(732) 555-0182')
    // `toMatchObject` also checks the length of a list, so a single entry proves that the booking
    // found the saved contact and only filled in its address.
    expect(await contactsOf(customer)).toMatchObject([{ ...jane[0], email: 'Smiths@example.com' }])
  })

  const OWN = '(732) 555-0181'
  const NEW = '(732) 555-0182'
  const listed = (...numbers: string[]) => numbers.map((number) => ({ label: null, number }))
  // Each row gives the main number, the further list before the booking, and the list after it. A
  // new number goes to the end, and becomes the main one only where there was none. One already
  // known by its digits is neither added again nor rewritten: the form with dashes stays.
  it.each<[string, string | null, string[], string[]]>([
    ['joins the one they had', OWN, [], [OWN, NEW]],
    ['joins several', OWN, [OWN, '(732) 555-0183'], [OWN, '(732) 555-0183', NEW]],
    ['is their only one', null, [], [NEW]],
    ['is known already', OWN, [OWN, '732-555-0182'], [OWN, '732-555-0182']],
  ])('has a further number of their own: it %s', async (_, phone, known, expected) => {
    const customer = await customerNamed('Bob Smith')
    const phones = JSON.stringify(listed(...known))
    await write('update customers set phone = $2, phones = $3 where id = $1', [customer, phone, phones])
    // The job's texts go to the number that was given for it.
    expect((await book(customer, 'Bob Smith', NEW)) === null).toBe(phone === null)
    const [stored] = await staff.rows<{ phone: string; phones: { number: string }[] }>(
      null,
      'select phone, phones from customers where id = $1',
      [customer],
    )
    // The main number has to be the first of the list, so both columns are checked against the
    // same expectation.
    expect([stored?.phone, stored?.phones.map(({ number }) => number)]).toEqual([expected[0], expected])
  })

  // The main contact of a company follows a number or address that takes the place of the old one.
  // It keeps what it has when the value is merely emptied, or when the old number is still in the
  // list and only lost its first place.
  it.each([
    ['a corrected number', { phone: '732 555 0189' }, '732 555 0189', 'smiths@example.com'],
    ['a corrected address', { email: 'us@example.com' }, OWN, 'us@example.com'],
    ['no number that is only taken away', { phone: null, email: '' }, OWN, 'smiths@example.com'],
    ['no other main number', { phone: NEW, phones: listed(NEW, OWN) }, OWN, 'smiths@example.com'],
  ])('is reached with the customer they share it with, through %s', async (_, change, phone, email) => {
    const customer = await customerNamed('Acme', 'business')
    await book(customer, 'Jane Doe', null)
    // The array turns into a list with commas inside the SQL, so only the columns named in
    // `change` are written. `jsonb_populate_record` gives each value the type of its column, which
    // lets one statement serve for texts and for the list of numbers.
    const columns = Object.keys(change)
    await staff.rows(
      null,
      `update customers set (${columns}) = (select ${columns} from jsonb_populate_record(null::customers, $2)) where id = $1`,
      [customer, JSON.stringify(change)],
    )
    expect((await contactsOf(customer))[0]).toMatchObject({ name: 'Acme', phone, email })
  })

  it('is reached at their further number once that is corrected', async () => {
    const customer = await customerNamed('Bob Smith')
    await book(customer, 'Bob Smith', NEW)
    // The list had the customer's own number and the booked one. The new number stands where the
    // booked one was, which counts as its correction, so the contact follows.
    await write('update customers set phones = $2 where id = $1', [
      customer,
      JSON.stringify(listed(OWN, '(732) 555-0184')),
    ])
    expect(await contactsOf(customer)).toMatchObject([{ phone: '(732) 555-0184' }])
  })

  // The contact goes only if the new customer is the same person by name and number and no other
  // job names them. The second row fails the latter, the third has the same name with another
  // number.
  it.each([
    ['leaves the customer for a record of their own', NEW, false, []],
    ['stays while another job names them', NEW, true, [{ name: 'Jane Smith' }]],
    ['stays where the job goes to somebody else', '(732) 555-0185', false, [{ name: 'Jane Smith' }]],
  ])('%s', async (_, phone, hasOther, left) => {
    const [bob, next] = [await customerNamed('Bob Smith'), await customerNamed('Jane Smith')]
    await write('update customers set phone = $2 where id = $1', [next, phone])
    const contact = await book(bob, 'Jane Smith', NEW)
    if (hasOther) await book(bob, 'Jane Smith', NEW)
    // Moves just one job, since the second case has two that name the contact. The contact is
    // taken off the job in the same update, because it belongs to the former customer.
    await write(
      `update jobs set customer_id = $2, contact_id = null
        where id = (select id from jobs where contact_id = $1 limit 1)`,
      [contact, next],
    )
    expect(await contactsOf(bob)).toMatchObject(left)
  })
})

describe('a job that moves to another customer', () => {
  const move = (job: string, customer: string) =>
    write('update jobs set customer_id = $2 where id = $1', [job, customer])

  // The sums start from one wash at 100: less 10 percent and less 15 for the referral makes 75.
  // After the move only the new customer's 20 percent count, which makes 80.
  it("drops the former one's vehicle, discount and referral, and takes the new one's discount", async () => {
    const [former, next, friend] = [await newCustomer(10), await newCustomer(20), await newCustomer()]
    const job = await newJob(former, [await newVehicle(former, 'F-150')])
    await write('select job_referral_set($1, $2)', [job, friend])
    expect(await told(job)).toEqual({ total: 75, vehicle: '2020 Ford F-150', vehicles: 1 })
    await move(job, next)
    expect(await told(job)).toEqual({ total: 80, vehicle: null, vehicles: 0 })
    // The referral itself has to be gone, not just its 15 off. `select from` without columns gives
    // an empty object for each row, so an empty list means no rows.
    expect(await staff.rows(null, 'select from customer_referrals where referred_customer_id = $1', [former])).toEqual(
      [],
    )
  })

  // Links change only where a customer had the job before. If it had none, giving it one leaves
  // the links as they are.
  it.each([true, false])('ends the links of whoever had it: %s', async (hadCustomer) => {
    const job = await newJob(await newCustomer(), [])
    if (!hadCustomer) await write('update jobs set customer_id = null where id = $1', [job])
    await staff.rows(
      null,
      `insert into invoices (business_id, job_id, status, final_amount, public_token)
        values ('demo', $1, 'Sent', 100, $2), ('demo', $1, 'Draft', 100, null)`,
      [job, `link-${hadCustomer}`],
    )
    // The order matters to the test, which reads the result by position: the sent invoice, the
    // draft, then the report.
    const links = async () => {
      const invoices = `select public_token as link from invoices where job_id = $1 order by invoice_number`
      const report = 'select inspection_token as link from jobs where id = $1'
      return [...(await staff.rows(null, invoices, [job])), ...(await staff.rows(null, report, [job]))]
    }
    const [invoice, draft, report] = await links()
    await move(job, await newCustomer())
    const now = await links()
    // The draft had no link, and the move doesn't give it one.
    expect(now[1]).toEqual(draft)
    expect([now[0], now[2]].map((link, at) => link?.link === [invoice, report][at]?.link)).toEqual([
      !hadCustomer,
      !hadCustomer,
    ])
    // The old link is replaced by another, so the new customer can still be sent their invoice.
    expect(now[0]?.link).toBeTruthy()
  })

  it('keeps the price that somebody has paid on', async () => {
    const job = await newJob(await newCustomer(10), [])
    await write(`select job_save_items($1, '[{"kind": "service", "name": "Wash", "unit_price": 100}]')`, [job])
    // The payment has to come before the move, because it is what holds the price at 100 less 10
    // percent. Without it the total would be worked out again with the new customer's 20 percent.
    await write(`insert into payments (job_id, amount, payment_method) values ($1, 20, 'Cash')`, [job])
    await move(job, await newCustomer(20))
    expect(await told(job)).toMatchObject({ total: 90 })
  })

  it('takes its services along, for the only vehicle of its new customer', async () => {
    const [former, next, several] = [await newCustomer(), await newCustomer(), await newCustomer()]
    const [truck, car] = [await newVehicle(former, 'F-150'), await newVehicle(next, 'Focus')]
    for (const model of ['Edge', 'Escape']) await newVehicle(several, model)
    // One truck on two lines makes 200 for a single vehicle. Both lines can go over to the one car
    // of the new customer without any doubt.
    const job = await newJob(former, [truck, truck])
    await move(job, next)
    expect(await told(job)).toEqual({ total: 200, vehicle: '2020 Ford Focus', vehicles: 1 })
    expect(await staff.rows(null, 'select distinct vehicle_id from job_items where job_id = $1', [job])).toEqual([
      { vehicle_id: car },
    ])
    // This customer has two vehicles, so none can be picked: the lines stay and are charged, but
    // name no vehicle.
    await move(job, several)
    expect(await told(job)).toEqual({ total: 200, vehicle: null, vehicles: 0 })

    // Nobody can say which of two vehicles it stands for.
    const both = await newJob(former, [truck, await newVehicle(former, 'Transit')])
    await move(both, next)
    expect(await told(both)).toEqual({ total: 200, vehicle: null, vehicles: 0 })
  })

  describe('and codes', () => {
    const newCode = async (customer: string | null) => {
      // `Math.random` can give a short text in base 36, so the code is filled up with X to 8
      // characters.
      const code = Math.random().toString(36).slice(2, 10).toUpperCase().padEnd(8, 'X')
      // With a customer the code is theirs alone, without one anybody may use it. The discount is
      // for codes only, so it never comes off a job until the code is applied. The cast gives the
      // parameter a type even when it is null.
      await staff.rows(
        null,
        `with rule as (insert into discounts (business_id, name, kind, value, is_code_only)
            values ('demo', 'Code', 'fixed', 10, true) returning id)
          insert into discount_codes (business_id, code, discount_id, scope, customer_id)
          select 'demo', $1, id, case when $2::uuid is null then 'group' else 'individual' end, $2 from rule`,
        [code, customer],
      )
      return code
    }
    const apply = (job: string, code: string) => write('select job_discount_apply_code($1, $2)', [job, code])
    // A use that was released stays in the table with its time, so only those without one count as
    // taken.
    const usesOf = (code: string) =>
      staff.rows(
        null,
        `select used.customer_id from discount_code_uses used join discount_codes code on code.id = code_id
          where code.code = $1 and released_at is null`,
        [code],
      )

    it.each([
      ['one that anybody may use stays, and counts as theirs', false, false, 90],
      ["the former one's own goes back to them", true, false, 100],
      ['one that the new customer used before goes', false, true, 100],
    ])('%s', async (_, isOwn, wasUsed, total) => {
      const [former, next] = [await newCustomer(), await newCustomer()]
      const code = await newCode(isOwn ? former : null)
      const vehicle = await newVehicle(former, 'F-150')
      // The new customer spends the code on a job of their own first, so the moved job would be
      // their second use.
      if (wasUsed) await apply(await newJob(next, [await newVehicle(next, 'Focus')]), code)
      const job = await newJob(former, [vehicle])
      await apply(job, code)
      expect(await told(job)).toMatchObject({ total: 90 })
      await move(job, next)
      expect(await told(job)).toMatchObject({ total })
      // The same answer has two reasons. In the first case the use on the moved job now counts for
      // the new customer, in the third that use is released and only their earlier one is left. A
      // code that was the former customer's own has no use left, so they can spend it again.
      expect(await usesOf(code)).toEqual(isOwn ? [] : [{ customer_id: next }])
    })

    it('the own one is free again also where the price stays because something was paid', async () => {
      const former = await newCustomer()
      const code = await newCode(former)
      const job = await newJob(former, [await newVehicle(former, 'F-150')])
      await apply(job, code)
      await write(`insert into payments (job_id, amount, payment_method) values ($1, 20, 'Cash')`, [job])
      await move(job, await newCustomer())
      // Price and code part ways here: the 10 off stay because of the payment, while the use is
      // released.
      expect(await told(job)).toMatchObject({ total: 90 })
      expect(await usesOf(code)).toEqual([])
    })
  })

  it("leaves a company's agreement behind, and what was given by hand stays", async () => {
    const company = await newCustomer()
    await write(`update customers set customer_type = 'business', fleet_discount_percent = 12.5 where id = $1`, [
      company,
    ])
    const job = await newJob(company, [await newVehicle(company, 'Transit')])
    // The id is made by the caller, so that a repeated request can be recognized as the same
    // discount and not come off twice.
    const id = randomUUID()
    // The first answer got lost.
    for (const _ of [1, 2]) await write('select job_fleet_discount_add($1, $2)', [job, id])
    await write(`select job_discount_add_manual($1, 'Loyalty', 'fixed', 5)`, [job])
    // 100 less 12.5 percent and less 5 by hand makes 82.5. After the move only the 5 are left,
    // which makes 95.
    expect(await told(job)).toMatchObject({ total: 82.5 })
    await move(job, await newCustomer())
    expect(await told(job)).toMatchObject({ total: 95 })
  })
})

it("follows the customer's address through a correction, and keeps it when it is deleted", async () => {
  const customer = await newCustomer()
  const job = await newJob(customer, [])
  // The first address is also the main one. An empty `service_address` means that the job goes by
  // the customer's address, so a text in it shows that the job has kept one of its own.
  const place = async (addresses: string[]) => {
    const list = JSON.stringify(addresses.map((address) => ({ address })))
    await write('update customers set address = $2, addresses = $3 where id = $1', [customer, addresses[0], list])
    return staff.value(null, 'select service_address from jobs where id = $1', [job])
  }
  expect(await place(['1 Elm St', '2 Oak St'])).toBeNull()
  expect(await place(['1 Elm St, Salem', '2 Oak St'])).toBeNull()
  // One is corrected, and another one deleted along with it.
  expect(await place(['1 Elm St, Salem MA'])).toBeNull()
  expect(await place(['1 Elm St, Salem MA', '2 Oak St'])).toBeNull()
  // The Elm address is gone, and the one now in first place was in the list before, so this is no
  // correction. The job therefore writes down the last address it went by, before it would
  // silently turn to another.
  expect(await place(['2 Oak St', '3 Ash St'])).toBe('1 Elm St, Salem MA')
})

describe('a vehicle', () => {
  it('is renamed in the texts of open jobs, and stays readable on finished ones once it is deleted', async () => {
    const customer = await newCustomer()
    const [truck, van] = [await newVehicle(customer, 'F-150'), await newVehicle(customer, 'Transit')]
    // Both jobs have the same lines and differ only in status, so every difference below comes
    // from being finished.
    const [open, done] = [await newJob(customer, [truck, van]), await newJob(customer, [truck, van], 'Completed')]
    await write(`update vehicles set model = 'F-250' where id = $1`, [truck])
    expect(await told(open)).toMatchObject({ vehicle: '2020 Ford F-250' })
    expect(await told(done)).toMatchObject({ vehicle: '2020 Ford F-150' })

    await write('delete from vehicles where id = $1', [truck])
    // An open job drops the deleted vehicle and names the one that is left.
    expect(await told(open)).toMatchObject({ vehicle: '2020 Ford Transit', vehicles: 1 })
    await write('delete from vehicles where id = $1', [van])
    expect(await told(open)).toMatchObject({ vehicle: null, vehicles: 0 })
    // The finished job keeps the truck under its name from before the renaming, and the van's name
    // is written down too as it is deleted. The lines below instead take the name at the time of
    // deletion, so the truck is F-250 there.
    expect(await told(done)).toMatchObject({ vehicle: '2020 Ford F-150, 2020 Ford Transit', vehicles: 0 })
    expect(await staff.rows(null, 'select vehicle from job_items where job_id = $1 order by sort', [done])).toEqual([
      { vehicle: '2020 Ford F-250' },
      { vehicle: '2020 Ford Transit' },
    ])
  })

  it('of a fleet is told from its like on the bill, also once it is sold', async () => {
    const fleet = await newCustomer()
    const vans = [await newVehicle(fleet, 'Transit'), await newVehicle(fleet, 'Transit')]
    const done = await newJob(fleet, vans, 'Completed')
    // The two vans are alike in year, make and model, so only the plate can tell them apart. It is
    // set after the job was finished and still reaches the bill.
    await write(`update vehicles set license_plate = 'BAY 1' where id = $1`, [vans[0]])
    await write('delete from vehicles where id = $1', [vans[0]])
    expect(await staff.rows(null, 'select vehicle from job_items where job_id = $1 order by sort', [done])).toEqual([
      { vehicle: '2020 Ford Transit (BAY 1)' },
      { vehicle: null },
    ])
  })
})

it('gives a job away only for those who may change it, and only to people of the business', async () => {
  const job = await newJob(await newCustomer(), [])
  const assign = (who: 'manager' | 'tech', person: string) =>
    staff.value(staff.who(who), 'select job_assign($1, array[$2::uuid])', [job, person])
  await assign('manager', EMPLOYEE.tech)
  // The technician is on this job and may still not hand it to somebody else. Being assigned gives
  // no right to assign.
  await expect(assign('tech', EMPLOYEE.tech2)).rejects.toThrow('You may not do this.')
  await expect(assign('manager', EMPLOYEE.harborOwner)).rejects.toThrow('This person is not in your team.')
  // The two refused calls changed nothing, and the single `assigned_to` agrees with the list
  // beside it.
  expect(await staff.rows(null, 'select assigned_to, assigned_employee_ids from jobs where id = $1', [job])).toEqual([
    { assigned_to: EMPLOYEE.tech, assigned_employee_ids: [EMPLOYEE.tech] },
  ])
})
