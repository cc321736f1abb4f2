/*
 * Checks what the database makes of staff writes to estimates, kept in proposals, and to the jobs
 * that come from them. A test puts in a row with newEstimate, acts on it as the manager through an
 * update, an insert into jobs or estimate_convert, and reads the result with null in place of a
 * staff member. A converted estimate and its job share one id, which ties the two in most queries
 * here. One database serves all the tests and is not emptied between them, so lookups go by fresh
 * ids, and a changed setting lasts for the tests below it.
 */
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { Staff } from './staff.ts'

let staff: Staff
beforeAll(async () => {
  staff = await Staff.open()
})
afterAll(() => staff.db.close())

type Row = Record<string, unknown>
const manager = () => staff.who('manager')

/**
 * Given columns are spread last, so they override the defaults or add to them. Without any, the
 * statement reads insert into proposals (business_id,customer_name,price) values ($1,$2,$3)
 * returning id.
 */
async function newEstimate(columns: Row = {}): Promise<string> {
  const row = { business_id: 'demo', customer_name: 'Ann', price: 100, ...columns }
  const names = Object.keys(row)
  // An array inside a template string is joined with commas, which gives both lists. Object.keys
  // and Object.values run in the same order, so the placeholder $2 meets the value of the second
  // name.
  const sql = `insert into proposals (${names}) values (${names.map((_, i) => `$${i + 1}`)}) returning id`
  return staff.value(null, sql, Object.values(row))
}
/** How many rows a console's change reached. */
const change = async (id: string, set: string, where = 'true') =>
  (await staff.rows(manager(), `update proposals set ${set} where id = $1 and ${where} returning id`, [id])).length
/**
 * The columns go into the statement as raw SQL, so a caller can cast, as in price::int. An id that
 * matches no row gives undefined.
 */
const stored = async (id: string, columns = 'status') =>
  (await staff.rows(null, `select ${columns} from proposals where id = $1`, [id]))[0]

/**
 * The condition a console adds to its update so that it reaches only an open estimate. Both halves
 * count: a job closes the estimate, and so does the customer's approval.
 */
const UNANSWERED = 'converted_to_job_id is null and accepted_at is null'
const MOMENT = '2026-05-04T12:00:00Z'

describe('an estimate', () => {
  it('keeps its first link and sending, whatever a console writes later', async () => {
    const id = await newEstimate()
    const send = (token: string) => `public_token = '${token}', sent_at = '${MOMENT}', status = 'Sent'`
    // The null token is what lets only one sending win. After the first, the status is still among
    // the two allowed, but the token is set, so the second update reaches 0 rows.
    const unsent = `public_token is null and status in ('Draft', 'Sent')`
    expect(await change(id, send('first'), unsent)).toBe(1)
    expect(await change(id, send('second'), unsent)).toBe(0)
    // No condition guards this update, so it reaches the row. The new title is stored while the
    // link, the moment and the status stay as the first sending left them.
    await change(id, `public_token = 'third', sent_at = now(), status = 'Draft', title = 'New'`)
    await change(id, 'public_token = null, sent_at = null')
    expect(await stored(id, 'public_token, sent_at, status, title')).toEqual({
      public_token: 'first',
      sent_at: new Date(MOMENT),
      status: 'Sent',
      title: 'New',
    })
    // It went to the wrong one.
    for (const name of ['Ann', 'Bea']) {
      const customer = await staff.value(
        null,
        `insert into customers (business_id, full_name) values ('demo', $1) returning id`,
        [name],
      )
      await change(id, `customer_id = '${customer}'`)
    }
    expect(await stored(id, 'public_token, sent_at, status')).toEqual({
      public_token: null,
      sent_at: null,
      status: 'Draft',
    })
  })

  // The column back is the status expected at the end. It follows from what the row held before
  // the conversion, not from the status that the console writes.
  it.each([
    { was: 'new', columns: {}, back: 'Draft' },
    { was: 'sent', columns: { status: 'Sent', public_token: 'sent', sent_at: MOMENT }, back: 'Sent' },
    { was: 'declined', columns: { status: 'Declined', sent_at: MOMENT, declined_at: MOMENT }, back: 'Declined' },
  ])('that was $was gets its state back from a conversion that broke off', async ({ columns, back }) => {
    const id = await newEstimate(columns)
    // Only the status changes here. With no job and no accepted_at the row still meets UNANSWERED,
    // which is why the next guarded update can reach it.
    expect(await change(id, `status = 'Accepted'`, UNANSWERED)).toBe(1)
    expect(await stored(id)).toEqual({ status: 'Accepted' })
    // A page may remember that it was a draft when it opened.
    expect(await change(id, `status = 'Draft'`, UNANSWERED)).toBe(1)
    expect(await stored(id)).toEqual({ status: back })
  })

  it('approved by its customer never changes', async () => {
    // The accepted_at is what sets this apart from the broken conversion above, where the status
    // alone said Accepted.
    const id = await newEstimate({ status: 'Accepted', accepted_at: MOMENT })
    for (const set of [`items = '[]', price = 1`, `customer_name = 'Bo'`, `status = 'Sent'`]) {
      // The second argument of expect is the message on failure, so it names the update that got
      // through.
      expect(await change(id, set), set).toBe(0)
    }
    expect(await stored(id, 'customer_name, price::int, status')).toEqual({
      customer_name: 'Ann',
      price: 100,
      status: 'Accepted',
    })
  })
})

describe('the job of an estimate', () => {
  // Inserting a job under the estimate's id is the conversion itself: the insert names neither a
  // price nor a customer, and the estimate must come out accepted and linked.
  const convert = (id: string, who = manager()) =>
    staff.value<number>(who, `insert into jobs (id, title) values ($1, 'Estimate') returning job_number`, [id])

  it('is one, however many consoles convert it, and keeps it accepted', async () => {
    const id = await newEstimate()
    await convert(id)
    expect(await stored(id, 'status, converted_to_job_id')).toEqual({ status: 'Accepted', converted_to_job_id: id })
    // 23505 is PostgreSQL's code for a unique violation. The shared id means that a second console
    // collides instead of making a second job.
    await expect(convert(id)).rejects.toMatchObject({ code: '23505' })
    expect(await change(id, `status = 'Sent'`, UNANSWERED)).toBe(0)
    // The guarded update above reached nothing. This one has no guard and tries to reopen the
    // estimate and cut the link, and neither may change.
    await change(id, `status = 'Sent', converted_to_job_id = null`)
    expect(await stored(id, 'status, converted_to_job_id')).toEqual({ status: 'Accepted', converted_to_job_id: id })
  })

  it('has the vehicle and the included lines at the prices that were offered', async () => {
    // Each call makes a customer of its own, so the two cars below have different owners.
    const newCar = async () => {
      const customer = await staff.value<string>(
        null,
        `insert into customers (business_id, full_name) values ('demo', 'Ann') returning id`,
      )
      const car = await staff.value<string>(
        null,
        `insert into vehicles (business_id, customer_id, display_name) values ('demo', $1, 'Camry') returning id`,
        [customer],
      )
      return { customer, car }
    }
    const { customer, car } = await newCar()
    const { car: sold } = await newCar()
    const items = [
      { id: 'a', name: 'Wash', qty: 2, price: 30 },
      { id: 'b', name: 'Wax', qty: 1, price: 50, optional: true },
    ]
    // The job is inserted with just its id and customer. Title, vehicle, lines and total in the
    // result must therefore come from the estimate.
    const jobOf = async (columns: Row) => {
      const id = await newEstimate({ customer_id: customer, title: 'Spring', vehicle: '2024 Truck', ...columns })
      await staff.rows(manager(), 'insert into jobs (id, customer_id) values ($1, $2)', [id, customer])
      const lines = 'select name, qty::int, unit_price::int, vehicle_id from job_items where job_id = $1'
      const [job] = await staff.rows(null, 'select title, vehicle, total::int from jobs where id = $1', [id])
      return { ...job, lines: await staff.rows(null, lines, [id]) }
    }
    const wash = { name: 'Wash', qty: 2, unit_price: 30, vehicle_id: car }
    const lines = JSON.stringify(items)
    // The total is 2 × 30 = 60. Wax is optional, so it adds neither a line nor its 50.
    expect(await jobOf({ items: lines, vehicle_id: car })).toEqual({
      ...{ title: 'Spring', vehicle: 'Camry', total: 60 },
      lines: [wash],
    })
    // This car belongs to the other customer. The job keeps the text 2024 Truck from the estimate,
    // and its line points at no vehicle.
    expect(await jobOf({ items: lines, vehicle_id: sold })).toMatchObject({
      vehicle: '2024 Truck',
      lines: [{ ...wash, vehicle_id: null }],
    })
    // From before estimates had lines.
    const old = { name: 'Hand wash', qty: 1, unit_price: 100 }
    // Without items, the description becomes a single line of quantity 1 at 100, the default price
    // in newEstimate.
    expect(await jobOf({ service_description: 'Hand wash' })).toMatchObject({ total: 100, lines: [old] })
  })

  // The last column is the vehicle expected to be made, or null for none. A leading year is split
  // off: 2024 Ford F-150 gives the year 2024 and the model Ford F-150. A type without a name still
  // makes a vehicle, with a null name and empty year and model.
  it.each([
    ['2024 Ford F-150', 'Truck', { display_name: '2024 Ford F-150', year: '2024', model: 'Ford F-150' }],
    [null, 'Truck', { display_name: null, year: '', model: '' }],
    [null, null, null],
    // It was chosen, and deleted since.
    ['Ford Transit · White · ABC123', 'Truck', null],
  ])('knows the size of a vehicle that was only named: %s, %s', async (vehicle, vehicle_type, made) => {
    const id = await newEstimate({ vehicle, vehicle_type })
    await staff.value(manager(), `select estimate_convert($1, false, '{"status": "Quote"}', '{"full_name": "Ann"}')`, [
      id,
    ])
    const used = `select display_name, year, model, used.vehicle_type, is_default
      from job_vehicles used join vehicles v on v.id = used.vehicle_id where job_id = $1`
    expect(await staff.rows(null, used, [id])).toEqual(made ? [{ ...made, vehicle_type, is_default: true }] : [])
    // The text on the job stays as the estimate had it, whether or not a vehicle was made from it.
    expect(await staff.value(null, 'select vehicle from jobs where id = $1', [id])).toBe(vehicle)
  })

  // The columns are the estimate's address, the customer's, the one sent with the job, and the one
  // the job ends with. Null at the end means that the customer's own address holds: in the second
  // row the estimate names 1 Elm St, the customer's home, so the sent 9 Dock Rd is dropped. In the
  // third the estimate names none, so the sent one counts.
  it.each([
    // From a page that knows nothing of the estimate's address, or a former one.
    ['9 Dock Rd', '1 Elm St', null, '9 Dock Rd'],
    ['1 Elm St', '1 Elm St', '9 Dock Rd', null],
    [null, '1 Elm St', '2 Pier Rd', '2 Pier Rd'],
    ['9 Dock Rd', null, '1 Elm St', null],
  ])('is at the address of the estimate: %s, of a customer at %s', async (service_address, home, sent, expected) => {
    const known = `insert into customers (business_id, full_name, address) values ('demo', 'Ann', $1) returning id`
    // Without a home no customer is put in and customer_id stays null, so the conversion has to
    // make one. That new customer gets the estimate's address, which the last check expects
    // through home ?? service_address.
    const customer_id = home && (await staff.value<string>(null, known, [home]))
    const id = await newEstimate({ service_address, customer_id })
    const job = JSON.stringify({ status: 'Quote', service_address: sent })
    await staff.value(manager(), `select estimate_convert($1, false, $2, '{"full_name": "Ann"}')`, [id, job])
    const placed = `select service_address, address from jobs join customers on customers.id = customer_id where jobs.id = $1`
    expect(await staff.rows(null, placed, [id])).toEqual([
      { service_address: expected, address: home ?? service_address },
    ])
  })

  it("is with a company's contact, for its vehicles and less its agreed discount", async () => {
    const customer = await staff.value<string>(
      null,
      `insert into customers (business_id, full_name, phone, customer_type)
        values ('demo', 'Acme', '(732) 555-0190', 'business') returning id`,
    )
    const add = (table: string, column: string, text: string) =>
      staff.value<string>(
        null,
        `insert into ${table} (business_id, customer_id, ${column}) values ('demo', $1, $2) returning id`,
        [customer, text],
      )
    const [van, truck] = [await add('vehicles', 'display_name', 'Van'), await add('vehicles', 'display_name', 'Truck')]
    const deleted = '00000000-0000-4000-8000-000000000000'
    const contact_id = await add('customer_contacts', 'name', 'Bo')
    const line = { name: 'Wash', qty: 1, price: 50 }
    // Line a names no vehicle and falls to the estimate's van, b has its own truck, and c names an
    // id that no vehicle has. The job's lines must give van, truck and null in that order.
    const items = JSON.stringify([
      { ...line, id: 'a' },
      { ...line, id: 'b', vehicle_id: truck, vehicle: 'Truck' },
      { ...line, id: 'c', vehicle_id: deleted, vehicle: 'Bus' },
    ])
    const whose = { customer_id: customer, customer_name: 'Acme', customer_phone: '(732) 555-0191', contact_id }
    const id = await newEstimate({ ...whose, vehicle_id: van, vehicle_type: 'Vans', items, fleet_discount_percent: 10 })
    await staff.rows(manager(), 'insert into jobs (id, customer_id) values ($1, $2)', [id, customer])
    // Three lines of 50 make 150, and 10 percent off leaves 135. The size Vans belongs to the
    // estimate's own vehicle, so the truck has null, and the missing vehicle gets no row in
    // job_vehicles. Joining name and agreed yields Fleet discounttrue, which checks both in one
    // string.
    const [job] = await staff.rows(
      null,
      `select contact_id, total::int,
        (select array_agg(vehicle_id order by sort) from job_items where job_id = jobs.id) as vehicles,
        (select array_agg(vehicle_type order by sort) from job_vehicles where job_id = jobs.id) as sizes,
        (select array_agg(name || agreed) from job_discounts where job_id = jobs.id) as discounts from jobs where id = $1`,
      [id],
    )
    expect(job).toEqual({
      contact_id,
      total: 135,
      vehicles: [van, truck, null],
      sizes: ['Vans', null],
      discounts: ['Fleet discounttrue'],
    })
  })

  it('is done where all its services are, unless the estimate says so', async () => {
    const service = (name: string, at_shop: boolean) =>
      staff.value(
        null,
        `insert into business_services (business_id, category, package, at_shop) values ('demo', 'x', $1, $2) returning id`,
        [name, at_shop],
      )
    const [coating, wash] = [await service('Coating', true), await service('Wash', false)]
    // Shops may exist already, so all are closed first. The number of open ones decides the
    // results below: none, then one, then two.
    await staff.rows(null, `update shops set is_active = false where business_id = 'demo'`)
    const placeOf = async (services: unknown[], more: Row = {}) => {
      const lines = services.map((service_id, at) => ({ id: `${at}`, name: 'X', qty: 1, price: 1, service_id }))
      const id = await newEstimate({ items: JSON.stringify(lines), ...more })
      // The job is sent with an address each time, so the result shows whether it was kept for
      // work in the field or cleared for work at a shop.
      await staff.rows(manager(), `insert into jobs (id, service_address) values ($1, '1 Elm St')`, [id])
      return (await staff.rows(null, 'select location_type, shop_id, service_address from jobs where id = $1', [id]))[0]
    }
    const field = { location_type: 'field', shop_id: null, service_address: '1 Elm St' }
    expect(await placeOf([coating])).toEqual(field)
    // All shops closed since.
    expect(await placeOf([coating], { location_type: 'shop' })).toEqual(field)
    const open = () =>
      staff.value<string>(
        null,
        `insert into shops (business_id, name, address) values ('demo', 'Pier', '1 Pier Rd') returning id`,
      )
    const pier = await open()
    const shop = { location_type: 'shop', shop_id: pier, service_address: null }
    // A line without a service does not count against the shop, but it cannot bring the job there
    // alone: [null] gives field. One service that is not done at the shop is enough for field as
    // well.
    expect(await placeOf([coating, null])).toEqual(shop)
    expect(await placeOf([coating, wash])).toEqual(field)
    expect(await placeOf([null])).toEqual(field)
    expect(await placeOf([coating], { location_type: 'field' })).toEqual(field)
    expect(await placeOf([wash], { location_type: 'shop' })).toEqual(shop)
    const dock = await open()
    // With two shops open there is no single one to pick, so the shop stays null until the
    // estimate names it.
    expect(await placeOf([coating])).toEqual({ ...shop, shop_id: null })
    expect(await placeOf([coating], { shop_id: dock })).toEqual({ ...shop, shop_id: dock })
  })

  it('stands with its customer and its lines in the log, or nothing changed', async () => {
    // The second argument says whether the caller knows of the customer's answer. A declined
    // estimate is converted only when it is true; otherwise the function returns false and changes
    // nothing.
    const byHand = (id: string, knowsAnswer = false, job: object = { status: 'Quote', source: 'team' }) =>
      staff.value(manager(), 'select estimate_convert($1, $2, $3, $4)', [
        id,
        knowsAnswer,
        JSON.stringify(job),
        JSON.stringify({ full_name: 'Ann Lee', receive_reminders: true, receive_offers: false }),
      ])
    const made = (id: string) =>
      staff.rows(
        null,
        `select customers.full_name, jobs.total::int, proposals.status, (
          select string_agg(message, ' / ') from activity_log where entity_id = proposals.id::text and entity = 'job') as log
        from proposals left join jobs on jobs.id = converted_to_job_id left join customers on customers.id = jobs.customer_id
        where proposals.id = $1`,
        [id],
      )
    // The messages are joined with a slash and the pattern is anchored at both ends, so a second
    // log entry would fail the match.
    const log = expect.stringMatching(/^Job #\d+ · Service — Job created from proposal EST-\d+$/)
    const declined = await newEstimate({ status: 'Declined', declined_at: MOMENT })
    const open = { full_name: null, total: null, log: null }
    expect(await byHand(declined)).toBe(false)
    expect(await made(declined)).toEqual([{ ...open, status: 'Declined' }])
    await expect(byHand(declined, true, { status: 'Done' })).rejects.toThrow('A job has no such status.')
    expect(await made(declined)).toEqual([{ ...open, status: 'Declined' }])
    expect(await byHand(declined, true)).toBe(true)
    // A repeat returns false instead of raising an error, and the row read next still shows one
    // job and one entry.
    expect(await byHand(declined, true)).toBe(false)
    expect(await made(declined)).toEqual([{ full_name: 'Ann Lee', total: 100, status: 'Accepted', log }])
  })

  it('has a title that its customer knows, until staff call it something else', async () => {
    const id = await newEstimate({ title: 'Spring — at last' })
    await convert(id)
    const names = () =>
      staff.value(null, 'select array[app.job_name(jobs), app.job_name_for_customer(jobs)] from jobs where id = $1', [
        id,
      ])
    expect(await names()).toEqual(['Spring — at last', 'Spring — at last'])
    // The first long dash ends what the line says of the job.
    const message = await staff.value(
      null,
      `select message from activity_log where entity = 'job' and entity_id = $1`,
      [id],
    )
    expect(message).toMatch(/^Job #\d+ · Spring - at last — Job created/)
    // The update sets title_agreed to true along with the new title, and the customer's name for
    // the job still falls back to Service.
    await staff.rows(manager(), `update jobs set title = 'Redo, complained', title_agreed = true where id = $1`, [id])
    expect(await names()).toEqual(['Redo, complained', 'Service'])
  })

  it('is taxed as the estimate said', async () => {
    // A line without taxable counts as taxed. The id is built from the price, so lines of one
    // estimate need different prices.
    const line = (price: number, more = {}) => ({ id: `i${price}`, name: 'Wash', qty: 1, price, ...more })
    const costs = async (lines: object[]) => {
      const id = await newEstimate({ items: JSON.stringify(lines) })
      await staff.rows(manager(), `insert into jobs (id, subtotal) values ($1, 150)`, [id])
      await staff.rows(manager(), 'select job_tax_set($1, 10)', [id])
      return staff.value(null, 'select total::float from jobs where id = $1', [id])
    }
    const extra = line(30, { optional: true, taxable: false })
    // The lines come to 150 and only 50 of it is taxed at 10 percent: 150 + 5 = 155. With both
    // taxed it is 150 + 15 = 165. The optional 30 is in neither sum.
    expect(await costs([line(100, { taxable: false }), line(50), extra])).toBe(155)
    expect(await costs([line(100), line(50), extra])).toBe(165)
  })

  it('is not made where another job stands for it, nor by people who may not change estimates', async () => {
    const job = await staff.value<string>(manager(), `insert into jobs (title) values ('First') returning id`)
    // The estimate points at a job with another id, so the shared id would not collide here. The
    // refusal has to come from the link, and its message names the job.
    const converted = await newEstimate({ converted_to_job_id: job, status: 'Accepted' })
    await expect(convert(converted)).rejects.toThrow(/^This estimate already became job #\d+\.$/)

    // This replaces the role settings of the whole business and is not put back. A test added
    // below would run with managers who may not change estimates.
    await staff.rows(
      null,
      `update business_settings set role_prefs = '{"Manager": {"proposals": {"update": false}}}' where business_id = 'demo'`,
    )
    const open = await newEstimate()
    await expect(convert(open)).rejects.toThrow('You may not do this.')
    expect(await stored(open, 'status, converted_to_job_id')).toEqual({ status: 'Draft', converted_to_job_id: null })
  })
})
