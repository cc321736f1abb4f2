import type { PGlite } from '@electric-sql/pglite'
import { DEMO_ID } from '../src/shared/platform/demo-tenant.ts'

export const LARGE = { jobs: 5000, payments: 10_000, customers: 3000 }

/**
 * Lets the demo business grow to the size that the console is built for. The database's own triggers are left out:
 * they would take minutes, and the rows come with their totals.
 */
export async function growDemo(db: PGlite): Promise<void> {
  await db.exec(`
    set session_replication_role = replica;

    create temp table person as
      select gen_random_uuid() as id, gen_random_uuid() as vehicle, n from generate_series(0, ${LARGE.customers - 1}) n;
    insert into customers (id, business_id, full_name, phone, email, address)
      select id, '${DEMO_ID}',
        (array['José', 'Ann', 'Marcus', 'Priya', 'Chloë', 'Dwayne', 'Lena', 'Tom'])[1 + n % 8] || ' Walker ' || n,
        '(404) 555-' || lpad(n::text, 4, '0'), 'person' || n || '@example.com', n || ' Elm Street, Decatur, GA 30030'
      from person;
    insert into vehicles (id, business_id, customer_id, year, make, model, vehicle_type)
      select vehicle, '${DEMO_ID}', id, '2021', 'Honda', 'Accord', 'Cars/Sedans' from person;

    create temp table work as
      select gen_random_uuid() as id, job.n, person.id as customer, vehicle
      from generate_series(0, ${LARGE.jobs - 1}) job (n) join person on person.n = job.n * 7 % ${LARGE.customers};
    insert into jobs (id, business_id, job_number, customer_id, category, package, status, service_date, service_time,
        service_address, assigned_employee_ids, subtotal, total)
      select id, '${DEMO_ID}', 1000 + n, customer, 'full', 'Premium Detail',
        (array['Confirmed', 'Completed', 'Completed', 'In Progress', 'Cancelled'])[1 + n % 5],
        app.today('${DEMO_ID}') - 700 + n % 730, (array['8:00 AM', '9:30 AM', '1:00 PM', '3:30 PM'])[1 + n % 4],
        n || ' Elm Street, Decatur, GA 30030',
        array(select id from employees where business_id = '${DEMO_ID}' order by email offset n % 4 limit 1), 250, 250
      from work;
    insert into job_items (business_id, job_id, kind, name, unit_price, duration_minutes)
      select '${DEMO_ID}', id, 'service', 'Premium Detail', 250, 180 from work;
    insert into job_vehicles (business_id, job_id, vehicle_id, vehicle_type)
      select '${DEMO_ID}', id, vehicle, 'Cars/Sedans' from work;
    insert into payments (business_id, job_id, amount, payment_method, payment_type, payment_date)
      select '${DEMO_ID}', id, 50, 'Card', 'Custom Payment', app.today('${DEMO_ID}') - 700 + n % 700
      from work, generate_series(1, ${LARGE.payments / LARGE.jobs});

    update app.counters set value = 1000 + ${LARGE.jobs} where business_id = '${DEMO_ID}' and kind = 'job';
    set session_replication_role = default;
    analyze;
  `)
}
