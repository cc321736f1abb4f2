import pg from 'pg'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { deploy } from '../hosted.ts'
import { as } from '../identity.ts'
import { embedded, emptyProject, type Project } from '../real-postgres/project.ts'

const JOBS = 2000

let project: Project
let pool: pg.Pool
beforeAll(async () => {
  project = await emptyProject()
  await deploy(project.address)
  // Triggers would take minutes for so many rows.
  await project.db.exec(`
    set session_replication_role = replica;
    create temp table size as select 'b' || n as business, case n when 1 then ${JOBS} else 20 end as jobs
      from generate_series(1, 1000) n;
    insert into business_settings (business_id) select business from size;
    insert into employees (business_id, email, role) select business, lower(role) || '@' || business, role
      from size, unnest('{Owner, Technician}'::text[]) role;
    insert into customers (business_id, full_name) select business, 'Ann' from size, generate_series(1, jobs / 2);
    insert into jobs (business_id, job_number, service_date, customer_id, assigned_to)
      select c.business_id, row_number() over (partition by c.business_id), current_date - n, c.id, e.id from customers c
      join employees e on e.business_id = c.business_id and role = 'Technician', generate_series(1, 2) n;
    insert into job_items (business_id, job_id, kind, name, unit_price) select business_id, id, 'service', 'Wash', 5
      from jobs, generate_series(1, 6);
    insert into payments (business_id, job_id, amount, payment_method) select business_id, id, 5, 'Cash' from jobs;
    insert into sms_messages (business_id, customer_id, phone, direction, status)
      select business_id, customer_id, '+15125550100', 'inbound', 'received' from jobs;
    analyze`)
  // Settings of the database hold for new connections.
  pool = new pg.Pool({ connectionString: project.pool.options.connectionString })
})
afterAll(async () => {
  await pool?.end()
  await project.close()
})

interface Step {
  'Actual Loops': number
  'Actual Rows': number
  'Rows Removed by Filter'?: number
  'Rows Removed by Join Filter'?: number
  Plans?: Step[]
}

/** Rows that were looked at, whether they were of use or not. */
const looked = (step: Step): number =>
  step['Actual Loops'] *
    (step['Actual Rows'] + (step['Rows Removed by Filter'] ?? 0) + (step['Rows Removed by Join Filter'] ?? 0)) +
  (step.Plans ?? []).reduce((sum, inner) => sum + looked(inner), 0)

const JOBS_AS_READ = `select j.*, c.one, i.list from jobs j
  left join lateral (select to_json(x) as one from (select * from customers c where c.id = j.customer_id) x) c on true
  left join lateral (select json_agg(x) as list from (select * from job_items i where i.job_id = j.id) x) i on true
  order by service_date`

test.each(['owner', 'technician'])(
  'a large business is read by its %s without a look at the others’ rows',
  async (who) => {
    for (const read of [
      JOBS_AS_READ,
      'select * from payments',
      'select * from sms_messages',
      'select * from customers order by full_name',
    ]) {
      const { rows } = await as(embedded(pool), { role: 'authenticated', email: `${who}@b1`, business: 'b1' }, (tx) =>
        tx.query<{ 'QUERY PLAN': [{ Plan: Step }] }>(`explain (analyze, format json) ${read}`),
      )
      expect(looked(rows[0]!['QUERY PLAN'][0].Plan), read).toBeLessThan(JOBS * 50)
    }
  },
)
