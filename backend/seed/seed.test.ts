/*
 * Seeds one demo database for the first group of tests and asks it, mostly in SQL, for the rows
 * that break a rule, so that an empty answer means the rule holds. An uncompressed dump of the
 * database is taken between opening and seeding. The later tests open their own copies of that
 * dump, and each seeds its copy for another moment or in the small form without touching the
 * shared one.
 */
import type { PGlite } from '@electric-sql/pglite'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { type InvoiceAmounts, state } from '../../src/shared/rules/invoices/invoice-state.ts'
import { openDatabase } from '../database.ts'
import { as } from '../identity.ts'
import { passwordMatches } from '../server/passwords.ts'
import { EMPLOYEE, INVOICE, JOB, PASSWORD, USER } from './ids.ts'
import { seed } from './index.ts'

let db: PGlite
let empty: Blob
const ask = async <T>(sql: string) => (await db.query<T>(sql)).rows

beforeAll(async () => {
  db = await openDatabase()
  // The dump has to come before the seed. Taken afterwards, every copy would start with the demo
  // rows in it, and the later tests would count those too.
  empty = (await db.dumpDataDir('none')) as Blob
  await seed(db, 'demo')
})
afterAll(() => db.close())

describe('the demo business', () => {
  it('has jobs whose money agrees with their lines and payments', async () => {
    // Each line of the condition is one way to be wrong. With subtotal 200, add-ons 50, discount
    // 20, fees 5 and tax 10 the total must be 245, and a price override of 230 replaces the first
    // two and gives 225. Paying 300 on 245 leaves a balance of 0, not -55. Tips don't count as
    // paid, and "is distinct from" keeps payments without a type, which "<>" would drop. Jobs
    // without items skip the comparison with their lines.
    const wrong = await ask(`
      select job_number, total, balance_due, payment_status from jobs,
        lateral (select coalesce(sum(qty * unit_price), 0) as lines, count(*) from job_items where job_id = jobs.id) items,
        lateral (select coalesce(sum(amount), 0) as paid from payments
          where job_id = jobs.id and payment_type is distinct from 'Tip') money
      where (items.count > 0 and subtotal + addons_total <> lines)
        or total <> coalesce(price_override, subtotal + addons_total) - discount_total + fees_total + tax_total
        or balance_due <> greatest(total - paid, 0)
        or (payment_status = 'Paid in Full') <> (paid >= total)`)
    expect(wrong).toEqual([])
    // The list has to match exactly, so a status that no demo job shows any more fails here just
    // as a new one does.
    const statuses = await ask(`select distinct payment_status as is from jobs order by 1`)
    expect(statuses.map((row) => (row as { is: string }).is)).toEqual([
      'Deposit Paid',
      'Paid in Full',
      'Refunded',
      'Unpaid',
    ])
  })

  it('is owed money past its day on two invoices only, and finished every other old job', async () => {
    // The dates are cast to text for the shared rule, and the balance arrives as text too, hence
    // the Number below. The second due_by replaces the one from "i.*" in the row object.
    const invoices = await ask<InvoiceAmounts & { id: string; today: string; balance: string }>(
      `select i.*, i.due_by::text, app.today(i.business_id)::text as today, j.balance_due as balance
        from invoices i join jobs j on j.id = i.job_id`,
    )
    const late = invoices.filter((invoice) => state(invoice, invoice.today, Number(invoice.balance)) === 'past_due')
    expect(late.map((invoice) => invoice.id)).toEqual([INVOICE.pastDue, INVOICE.justPastDue])
    // Today is asked per business, and a job of today may still be open. The one left over is
    // there on purpose.
    const unfinished = await ask(
      `select id from jobs where service_date < app.today(business_id) and status not in ('Completed', 'Cancelled')`,
    )
    expect(unfinished).toEqual([{ id: JOB.leftRunning }])
  })

  it('tells of every job, and of nothing before its customer was known', async () => {
    const silent = await ask(`select job_number from jobs where id::text not in (select entity_id from activity_log
      where entity = 'job')`)
    expect(silent).toEqual([])
    const early = await ask(`select job_number from jobs j join customers c on c.id = j.customer_id
      where j.created_at < c.created_at`)
    expect(early).toEqual([])
  })

  it('has an estimate whose job is what its customer approved and paid on', async () => {
    // The amounts are compared inside the database, so the test sees two booleans and needs no
    // parsing of numerics.
    const [approved] =
      await ask(`select accepted_total = subtotal + addons_total as lines, deposit_amount = deposit as paid
      from proposals p join jobs j on j.id = converted_to_job_id where accepted_at is not null`)
    expect(approved).toEqual({ lines: true, paid: true })
  })

  it('has gift cards whose balance is what their moves left', async () => {
    // Moves carry their sign: a card of 100 with a move of -80 must hold 20. A card without moves
    // has a null sum, and without the coalesce its comparison would be null and never reported.
    const wrong = await ask(`select name from gift_cards card where balance <> initial_amount
      + coalesce((select sum(amount) from gift_card_redemptions where gift_card_id = card.id), 0)`)
    expect(wrong).toEqual([])
  })

  it('tells only of things that have happened', async () => {
    for (const [table, column] of [
      ['activity_log', 'created_at'],
      ['payments', 'created_at'],
      ['invoices', 'created_at'],
      ['sms_messages', 'created_at'],
      ['jobs', 'created_at'],
      ['time_entries', 'clock_in'],
      ['job_work_sessions', 'started_at'],
    ]) {
      // The table's name is the message of the expectation, as an empty list alone wouldn't tell
      // which table failed.
      expect(await ask(`select ${column} from ${table} where ${column} > now()`), table).toEqual([])
    }
  })

  it('lets its people sign in and see what their role sees', async () => {
    const [account] = await ask<{ password_hash: string }>(`select * from auth.users where id = '${USER.tech}'`)
    expect(await passwordMatches(PASSWORD, account?.password_hash)).toBe(true)
    expect(await passwordMatches('demo-12345', account?.password_hash)).toBe(false)
    const tech = { role: 'authenticated', userId: USER.tech, email: 'tech@example.com', business: 'demo' } as const
    const jobs = await as(db, tech, (tx) => tx.query<{ assigned_employee_ids: string[] }>('select * from jobs'))
    // Without this lower bound the next check would also pass on an empty list, since "every" is
    // true of nothing.
    expect(jobs.rows.length).toBeGreaterThan(10)
    expect(jobs.rows.every((job) => job.assigned_employee_ids.includes(EMPLOYEE.tech))).toBe(true)
    const unread = await as(db, tech, (tx) => tx.query<{ n: number }>('select team_unread_count()::int as n'))
    expect(unread.rows[0]?.n).toBe(1)
  })
})

// Days and weeks turn at awkward moments: Monday just after midnight, a clock change, the end of a leap February.
it.each(['2026-06-15T04:00:30Z', '2026-03-08T15:00:00Z', '2026-11-02T04:59:00Z', '2028-03-01T12:00:00Z'])(
  'can be made at any moment, such as %s',
  async (moment) => {
    const copy = await openDatabase({ copy: empty })
    try {
      await seed(copy, 'demo', new Date(moment))
      // Two shifts stay open whatever the moment: the contractor's of today and the one tech2 left
      // open yesterday.
      const { rows } = await copy.query('select id from time_entries where clock_out is null')
      expect(rows).toHaveLength(2)
    } finally {
      await copy.close()
    }
  },
)

it('has small forms for tests', async () => {
  const copy = await openDatabase({ copy: empty })
  try {
    await seed(copy, 'test')
    const { rows } = await copy.query(`select (select count(*) from jobs)::int as jobs,
      (select count(*) from customers)::int as customers, (select count(*) from employees)::int as people`)
    expect(rows).toEqual([{ jobs: 3, customers: 3, people: 13 }])
  } finally {
    await copy.close()
  }
})
