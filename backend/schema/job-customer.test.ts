import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { EMPLOYEE } from '../seed/ids.ts'
import { Staff } from './staff.ts'

let staff: Staff
beforeAll(async () => {
  staff = await Staff.open()
  await staff.db.exec(`update business_settings set referral_prefs =
    '{"enabled": true, "new_kind": "fixed", "new_value": 15, "referrer_kind": "fixed", "referrer_value": 10}'`)
})
afterAll(() => staff.db.close())

const write = (sql: string, values: unknown[]) => staff.rows(staff.who('manager'), sql, values)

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
const told = async (job: string) =>
  (
    await staff.rows(
      null,
      `select total::float, vehicle, (select count(*)::int from job_vehicles where job_id = jobs.id) as vehicles
        from jobs where id = $1`,
      [job],
    )
  )[0]

describe('a job that moves to another customer', () => {
  const move = (job: string, customer: string) =>
    write('update jobs set customer_id = $2 where id = $1', [job, customer])

  it("drops the former one's vehicle, discount and referral, and takes the new one's discount", async () => {
    const [former, next, friend] = [await newCustomer(10), await newCustomer(20), await newCustomer()]
    const job = await newJob(former, [await newVehicle(former, 'F-150')])
    await write('select job_referral_set($1, $2)', [job, friend])
    expect(await told(job)).toEqual({ total: 75, vehicle: '2020 Ford F-150', vehicles: 1 })
    await move(job, next)
    expect(await told(job)).toEqual({ total: 80, vehicle: null, vehicles: 0 })
    expect(await staff.rows(null, 'select from customer_referrals where referred_customer_id = $1', [former])).toEqual(
      [],
    )
  })

  it('keeps the price that somebody has paid on', async () => {
    const job = await newJob(await newCustomer(10), [])
    await write(`select job_save_items($1, '[{"kind": "service", "name": "Wash", "unit_price": 100}]')`, [job])
    await write(`insert into payments (job_id, amount, payment_method) values ($1, 20, 'Cash')`, [job])
    await move(job, await newCustomer(20))
    expect(await told(job)).toMatchObject({ total: 90 })
  })
})

it("follows the customer's address through a correction, and keeps it when it is deleted", async () => {
  const customer = await newCustomer()
  const job = await newJob(customer, [])
  const place = async (addresses: string[]) => {
    const list = JSON.stringify(addresses.map((address) => ({ address })))
    await write('update customers set address = $2, addresses = $3 where id = $1', [customer, addresses[0], list])
    return staff.value(null, 'select service_address from jobs where id = $1', [job])
  }
  expect(await place(['1 Elm St', '2 Oak St'])).toBeNull()
  expect(await place(['1 Elm St, Salem', '2 Oak St'])).toBeNull()
  expect(await place(['2 Oak St'])).toBe('1 Elm St, Salem')
})

describe('a vehicle', () => {
  it('is renamed in the texts of open jobs, and stays readable on finished ones once it is deleted', async () => {
    const customer = await newCustomer()
    const [truck, van] = [await newVehicle(customer, 'F-150'), await newVehicle(customer, 'Transit')]
    const [open, done] = [await newJob(customer, [truck, van]), await newJob(customer, [truck, van], 'Completed')]
    await write(`update vehicles set model = 'F-250' where id = $1`, [truck])
    expect(await told(open)).toMatchObject({ vehicle: '2020 Ford F-250' })
    expect(await told(done)).toMatchObject({ vehicle: '2020 Ford F-150' })

    await write('delete from vehicles where id = $1', [truck])
    expect(await told(open)).toMatchObject({ vehicle: '2020 Ford Transit', vehicles: 1 })
    await write('delete from vehicles where id = $1', [van])
    expect(await told(open)).toMatchObject({ vehicle: null, vehicles: 0 })
    expect(await told(done)).toMatchObject({ vehicle: '2020 Ford F-150, 2020 Ford Transit', vehicles: 0 })
    expect(await staff.rows(null, 'select vehicle from job_items where job_id = $1 order by sort', [done])).toEqual([
      { vehicle: '2020 Ford F-250' },
      { vehicle: '2020 Ford Transit' },
    ])
  })
})

it('gives a job away only for those who may change it, and only to people of the business', async () => {
  const job = await newJob(await newCustomer(), [])
  const assign = (who: 'manager' | 'tech', person: string) =>
    staff.value(staff.who(who), 'select job_assign($1, array[$2::uuid])', [job, person])
  await assign('manager', EMPLOYEE.tech)
  await expect(assign('tech', EMPLOYEE.tech2)).rejects.toThrow('You may not do this.')
  await expect(assign('manager', EMPLOYEE.harborOwner)).rejects.toThrow('This person is not in your team.')
  expect(await staff.rows(null, 'select assigned_to, assigned_employee_ids from jobs where id = $1', [job])).toEqual([
    { assigned_to: EMPLOYEE.tech, assigned_employee_ids: [EMPLOYEE.tech] },
  ])
})
