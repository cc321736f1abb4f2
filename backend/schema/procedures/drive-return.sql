-- The drives of people: to a job, and back to the shop after it, of which the latest one of a day counts.

create function public.drive_return_add(
  p_job uuid, p_miles numeric, p_minutes int,
  p_from_lat double precision default null, p_from_lng double precision default null, p_at timestamptz default null
) returns jsonb
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  me uuid := app.me();
  -- A phone that slept since the clock-out tells it later.
  told_at constant timestamptz := least(p_at, now());
  driven constant date := (told_at at time zone app.tz(app.business()))::date;
  shop shops;
  leg drive_legs;
begin
  perform app.require(me is not null);
  -- A repeated request may arrive while the first one still runs.
  perform from employees where id = me for no key update;
  select * into shop from shops where business_id = app.business() and is_main and is_active;
  if shop.id is null or p_minutes is null or p_minutes not between 0 and 600 or p_miles < 0 or not exists (
    select from jobs where id = p_job and business_id = app.business() and location_type <> 'shop'
      -- Who clocks out after midnight comes from a job of yesterday.
      and coalesce(driven - service_date, 0) between 0 and 1
      and (assigned_to = me or me = any (assigned_employee_ids))
  ) then
    return null;
  end if;
  delete from drive_legs
    where employee_id = me and job_id = p_job and kind = 'return' and day = driven;
  insert into drive_legs
    (business_id, employee_id, job_id, kind, day, sent_at, minutes, miles, from_lat, from_lng, to_text)
  values (shop.business_id, me, p_job, 'return', driven, told_at, p_minutes, p_miles, p_from_lat, p_from_lng, shop.address)
  returning * into leg;
  return to_jsonb(leg);
end $$;

-- Who texts "On my way" again within some minutes still drives once: takes out what the next drive stands for, and answers with
-- what was measured of it, in case that can't be measured again.
create function app.take_former_drive(p_employee uuid, p_job uuid, p_at timestamptz, p_next uuid default null)
returns drive_legs
language sql security definer set search_path = public, pg_temp
as $$
  with former as (
    delete from drive_legs
    where employee_id = p_employee and job_id = p_job and kind = 'omw' and id is distinct from p_next
      and sent_at <= p_at and sent_at > p_at - interval '10 minutes'
    returning *
  )
  select * from former order by miles is null, sent_at desc limit 1
$$;

-- The drive of somebody who texted "On my way" from their own phone. It is told once more when it was measured. Texts from the
-- business's number record theirs in backend/functions/send-sms.ts.
create function public.drive_out_add(
  p_id uuid, p_job uuid, p_at timestamptz, p_minutes int default null, p_miles numeric default null,
  p_from_lat double precision default null, p_from_lng double precision default null
) returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  me constant uuid := app.me();
  -- A phone without a signal tells later when it was.
  told_at constant timestamptz := least(p_at, now());
  job jobs;
  measured drive_legs;
begin
  select * into job from jobs
  where id = p_job and business_id = app.business() and (app.all_jobs() or app.is_on_job(jobs, me));
  perform app.require(me is not null and job.id is not null);
  perform from employees where id = me for no key update;
  if exists (
    select from drive_legs where employee_id = me and job_id = p_job and kind = 'omw' and id <> p_id
      and sent_at > told_at and sent_at < told_at + interval '10 minutes'
  ) then
    return;
  end if;
  measured := app.take_former_drive(me, p_job, told_at, p_id);
  insert into drive_legs as known
    (id, business_id, employee_id, job_id, kind, day, sent_at, minutes, miles, from_lat, from_lng, to_text)
  values (p_id, job.business_id, me, p_job, 'omw', (told_at at time zone app.tz(job.business_id))::date, told_at,
    coalesce(case when p_minutes between 0 and 600 then p_minutes end, measured.minutes),
    coalesce(case when p_miles >= 0 then p_miles end, measured.miles),
    coalesce(p_from_lat, measured.from_lat), coalesce(p_from_lng, measured.from_lng), nullif(job.service_address, ''))
  on conflict (id) do update
  set minutes = excluded.minutes, miles = excluded.miles, from_lat = excluded.from_lat, from_lng = excluded.from_lng
  where known.employee_id = me and excluded.minutes is not null;
end $$;

revoke execute on function drive_return_add, drive_out_add, app.take_former_drive from public;
grant execute on function app.take_former_drive to service;
grant execute on function drive_return_add, drive_out_add to authenticated;
