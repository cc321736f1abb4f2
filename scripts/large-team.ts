/*
 * Adds 40 people and their finished work of last week, Monday to Friday, in one piece of SQL.
 * Temporary tables hand the generated ids on: team leads to shifts, shifts to work, and the rows
 * of the lasting tables are drawn from these. That makes 200 shifts and 600 jobs. The statements
 * therefore have to keep their order and share one connection. What differs between people follows
 * from their number n: person 6 gets 18 + 6 % 5 = 19 an hour and, being even, a commission of 10.
 */
import { openDatabase } from '../backend/database.ts'

/**
 * Last week of 40 people: five shifts with lunch each, and three jobs a day, the first with somebody else. Clients can't
 * write work that is over, so it goes straight into the database.
 */
const WEEK = `
  create temp table team as
    select gen_random_uuid() as id, n from generate_series(1, 40) n;
  insert into employees (id, business_id, first_name, last_name, email, role)
    select id, 'demo', 'Person', lpad(n::text, 2, '0'), format('person%s@example.com', n), 'Technician' from team;
  insert into employee_pay (employee_id, business_id, hourly_rate, commission_pct)
    select id, 'demo', 18 + n % 5, case n % 2 when 0 then 10 end from team;

  create temp table days as
    select d, (date_trunc('week', app.today('demo')) - interval '7 days')::date + d as day from generate_series(0, 4) d;
  create temp table shifts as
    select gen_random_uuid() as id, team.id as person, n, d, day, (day + time '7:45') at time zone app.tz('demo') as start
    from team, days;
  insert into time_entries (id, business_id, employee_id, clock_in, clock_out, hourly_rate)
    select id, 'demo', person, start, start + interval '8 hours 45 minutes', 18 + n % 5 from shifts;
  insert into time_breaks (business_id, time_entry_id, start_at, end_at)
    select 'demo', id, start + interval '4 hours', start + interval '4 hours 30 minutes' from shifts;
  insert into time_entry_edits (business_id, time_entry_id, kind, action, before, after, by_email)
    select 'demo', id, 'shift', 'update', jsonb_build_object('clock_in', start - interval '5 minutes'),
      jsonb_build_object('clock_in', start), 'owner@example.com' from shifts where n % 4 = 0;

  create temp table work as
    select gen_random_uuid() as id, person, n, day, i, start + i * interval '150 minutes' + interval '30 minutes' as began,
      (select id from team where team.n = s.n % 40 + 1) as helper
    from shifts s, generate_series(0, 2) i;
  insert into jobs (id, business_id, status, service_date, service_time, assigned_to, assigned_employee_ids, sold_by_ids,
      tip_mode, total, subtotal, start_time, end_time)
    select id, 'demo', 'Completed', day, '8:00 AM', person, case i when 0 then array[person, helper] else array[person] end,
      case n % 5 when 0 then array[person] else '{}' end, case when n % 10 > 0 then 'equal' end, 250, 250, began,
      began + interval '2 hours' from work;
  insert into job_items (business_id, job_id, kind, service_id, name, qty, unit_price, duration_minutes)
    select 'demo', work.id, 'service', service.id, service.package, 1, 125, 60
    from work, (select id, package from business_services where business_id = 'demo' order by id limit 2) service;
  insert into payments (business_id, job_id, amount, payment_type, payment_method, payment_date)
    select 'demo', id, case kind when 'Tip' then 20 else 250 end, kind, 'Card', day from work, unnest(array['Payment', 'Tip']) kind;
  insert into job_pay (business_id, job_id, employee_id, commission_pct)
    select 'demo', id, unnest(array[person, helper]), 5 from work where i = 0 and n % 10 > 0;
  insert into job_work_sessions (business_id, job_id, employee_id, started_at, ended_at, commission_pct)
    select 'demo', id, unnest(case i when 0 then array[person, helper] else array[person] end), began,
      began + interval '2 hours', 10 from work;
  insert into drive_legs (business_id, employee_id, job_id, kind, day, sent_at, minutes, miles)
    select 'demo', person, id, 'omw', day, began - interval '20 minutes', 20, 8.4 from work;
`

/**
 * Wants the folder of the database itself, with the business demo and two of its services in it:
 * job_items takes the first two by id at 125 each, which makes the 250 of a job. A shift runs from
 * 7:45 to 16:30, with jobs at 8:15, 10:45 and 13:15. The helper on the first is the next person,
 * and 40 % 40 + 1 = 1 closes the circle.
 */
export async function fillTeam(folder: string): Promise<void> {
  const db = await openDatabase({ folder })
  // Closes the database even when the SQL fails, and the error still reaches the caller.
  await db.exec(WEEK).finally(() => db.close())
}
