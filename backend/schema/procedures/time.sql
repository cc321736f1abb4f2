-- The clock, lunches, corrections of shifts and the weekly pay sheets.
-- Hours and pay are worked out in the apps alone: src/shared/rules/pay/pay.ts.

-- A shift has the rate of its day, also when it is entered or approved after a raise.
create function app.give_shift_its_rate() returns trigger
language plpgsql security definer set search_path = public, pg_temp
as $$
begin
  new.hourly_rate := (app.pay_at(new.employee_id, new.clock_in)).hourly_rate;
  return new;
end $$;
create trigger e_rate before insert on public.time_entries for each row
when (new.hourly_rate is null) execute function app.give_shift_its_rate();

-- Somebody who corrects the times of a forgotten clock-out has settled it.
create function app.settle_corrected_shift() returns trigger
language plpgsql as $$
begin
  new.auto_closed := false;
  return new;
end $$;
create trigger e_settle before update on public.time_entries for each row
when (app.by_client() and (new.clock_in, new.clock_out) is distinct from (old.clock_in, old.clock_out))
execute function app.settle_corrected_shift();

-- Whoever is on the clock can't begin another shift: told in words before the index refuses it.
create function app.refuse_second_open_shift() returns trigger
language plpgsql as $$
begin
  if exists (select from time_entries where employee_id = new.employee_id and clock_out is null and id <> new.id) then
    perform app.refuse('This person has another shift without a clock-out. Add its clock-out first.');
  end if;
  return new;
end $$;
create trigger d_one_open before insert or update on public.time_entries for each row
when (app.by_client() and new.clock_out is null) execute function app.refuse_second_open_shift();

-- Two people may correct the two ends of a shift at once.
create function app.refuse_backward_shift() returns trigger
language plpgsql as $$
begin
  perform app.refuse('The clock-out must not be before the clock-in.');
end $$;
create trigger d_forward before insert or update on public.time_entries for each row
when (new.clock_out < new.clock_in) execute function app.refuse_backward_shift();

create function app.log_shift(p_kind text, p_action text, p_before time_entries, p_after time_entries) returns void
language sql security definer set search_path = public, pg_temp
as $$
  insert into time_entry_edits (business_id, time_entry_id, kind, action, before, after, by_email)
  select coalesce(p_after.business_id, p_before.business_id), coalesce(p_after.id, p_before.id), p_kind, p_action,
    case when p_before.id is not null then jsonb_build_object(
      'clock_in', p_before.clock_in, 'clock_out', p_before.clock_out, 'hourly_rate', p_before.hourly_rate) end,
    case when p_after.id is not null then jsonb_build_object(
      'clock_in', p_after.clock_in, 'clock_out', p_after.clock_out, 'hourly_rate', p_after.hourly_rate) end,
    app.email()
$$;

create function app.log_shift_by_hand() returns trigger
language plpgsql security definer set search_path = public, pg_temp
as $$
begin
  -- The same once more, after an answer got lost, corrects nothing.
  if old is distinct from new then
    perform app.log_shift('shift', lower(tg_op), old, new);
  end if;
  return null;
end $$;
-- Clock-ins, estimates and imports are written by the server and need no line of their own.
create trigger z_log after insert or update or delete on public.time_entries for each row
when (app.by_client()) execute function app.log_shift_by_hand();

-- The last sign of work after a clock-in, on its business day or until 5 AM after it: a drive, work on a job, the recorded
-- end of a job.
create function app.last_activity(p_shift time_entries) returns timestamptz
language sql stable security definer set search_path = public, pg_temp
as $$
  select max(moment) from (
    select sent_at as moment from drive_legs where employee_id = p_shift.employee_id
    union all
    select unnest(array[started_at, ended_at]) from job_work_sessions where employee_id = p_shift.employee_id
    union all
    select end_time from jobs
    where business_id = p_shift.business_id and status = 'Completed'
      and (assigned_to = p_shift.employee_id or p_shift.employee_id = any (assigned_employee_ids))
  ) activity
  where moment > p_shift.clock_in and moment <= now()
    and moment at time zone app.tz(p_shift.business_id)
      < (p_shift.clock_in at time zone app.tz(p_shift.business_id))::date + interval '1 day 5 hours'
$$;

-- `p_shift` is the open shift that the person sees, `p_new` the id that a shift begun now gets. A request that a browser
-- repeats by itself finds another shift open than the one it means, and changes nothing.
create function public.clock_toggle(p_shift uuid default null, p_new uuid default null) returns json
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  person constant uuid := app.me();
  business constant text := app.business();
  shift time_entries;
  left_behind boolean := false;
  last_seen timestamptz;
begin
  perform app.require(person is not null);
  -- Two taps, or two devices, wait for each other.
  perform from employees where id = person for no key update;
  select * into shift from time_entries where employee_id = person and clock_out is null;
  if p_new is not null and shift.id is distinct from p_shift then
    return json_build_object('on', shift.id is not null,
      'stale_closed', p_shift is not null and shift.id is not distinct from p_new);
  end if;

  if shift.id is not null then
    left_behind := shift.clock_in < now() - interval '16 hours'
      and (shift.clock_in at time zone app.tz(business))::date < app.today(business);
    last_seen := case when left_behind then app.last_activity(shift) else greatest(now(), shift.clock_in) end;
    update time_entries
    set clock_out = coalesce(last_seen, clock_in), estimated = left_behind and last_seen is not null,
      auto_closed = last_seen is null
    where id = shift.id
    returning * into shift;
    update time_breaks set end_at = greatest(start_at, shift.clock_out)
    where time_entry_id = shift.id and end_at is null;
    if not left_behind then
      return json_build_object('on', false, 'stale_closed', false);
    end if;
  end if;

  insert into time_entries (id, business_id, employee_id, clock_in)
  values (coalesce(p_new, gen_random_uuid()), business, person, now());
  return json_build_object('on', true, 'stale_closed', left_behind);
end $$;

-- With `p_on` the lunch is on or off afterwards, however often the request arrives.
create function public.lunch_toggle(p_on boolean default null) returns json
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  shift time_entries;
begin
  perform app.require(app.me() is not null);
  select * into shift from time_entries where employee_id = app.me() and clock_out is null for update;
  if not found then
    perform app.refuse('You are not clocked in.');
  end if;
  if p_on = exists (select from time_breaks where time_entry_id = shift.id and end_at is null) then
    return json_build_object('on_lunch', p_on);
  end if;
  update time_breaks set end_at = greatest(start_at, now()) where time_entry_id = shift.id and end_at is null;
  if found then
    return json_build_object('on_lunch', false);
  end if;
  insert into time_breaks (business_id, time_entry_id, start_at) values (shift.business_id, shift.id, now());
  return json_build_object('on_lunch', true);
end $$;

create function public.time_entry_rates(p_ids uuid[]) returns table (id uuid, hourly_rate numeric)
language plpgsql stable security definer set search_path = public, pg_temp
as $$
begin
  perform app.require(app.is_manager());
  return query select t.id, t.hourly_rate from time_entries t
    where t.id = any (p_ids) and t.business_id = app.business();
end $$;

-- With `p_in` and `p_out` only the shift that the person saw is approved, and not what somebody made of it meanwhile.
create function public.shift_approve(
  p_entry uuid, p_in timestamptz default null, p_out timestamptz default null
) returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  before time_entries;
  after time_entries;
begin
  perform app.require(app.is_manager());
  select * into before from time_entries where id = p_entry and business_id = app.business() for update;
  if not found then
    perform app.refuse('Not found.');
  elsif p_in is not null and (p_in, p_out) is distinct from (before.clock_in, before.clock_out) then
    perform app.refuse('Somebody changed its times meanwhile. Look at them again before you approve it.');
  elsif before.approved_at is null then
    update time_entries set approved_at = now() where id = p_entry returning * into after;
    perform app.log_shift('approval', 'update', before, after);
  end if;
end $$;

-- A shift worked out from the day's activity, for somebody who never clocked in. With the id that it gets, a second try
-- after a lost answer corrects the shift instead of making another.
create function public.shift_estimate_save(
  p_employee uuid, p_start timestamptz, p_end timestamptz, p_id uuid default null
) returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  shift time_entries;
begin
  perform app.require(app.is_manager());
  perform from employees where id = p_employee and business_id = app.business() for no key update;
  if not found then
    perform app.refuse('Not found.');
  elsif p_start is null or p_end is null then
    perform app.refuse('The shift needs both times.');
  end if;
  update time_entries set clock_in = p_start, clock_out = p_end
  where id = p_id and employee_id = p_employee and source = 'estimate';
  if found or exists (
    select from time_entries where employee_id = p_employee and clock_in = p_start and clock_out = p_end
  ) then
    return;
  elsif exists (
    select from time_entries
    where employee_id = p_employee and clock_in < p_end and coalesce(clock_out, now()) > p_start
  ) then
    perform app.refuse('This person has a shift at that time by now. Open the week again to see it.');
  end if;
  insert into time_entries (id, business_id, employee_id, clock_in, clock_out, source, approved_at)
  values (coalesce(p_id, gen_random_uuid()), app.business(), p_employee, p_start, p_end, 'estimate', now())
  returning * into shift;
  perform app.log_shift('estimate', 'insert', null, shift);
end $$;

-- Reporting a week again replaces its sheet; the version tells the person that something changed. The same sheet is the
-- same request once more, after an answer got lost. `p_version` is the report that whoever reports has seen, 0 for none:
-- a newer one stays.
create function public.pay_report_save(
  p_employee uuid, p_week_start date, p_data json, p_version int default null
) returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  known pay_reports;
begin
  -- Whoever sees only some jobs works out too little pay, also in a console that was opened before the right was taken.
  perform app.require(app.is_manager() and app.all_jobs());
  -- Two who report the same person wait for each other.
  perform from employees where id = p_employee and business_id = app.business() for no key update;
  if not found then
    perform app.refuse('Not found.');
  elsif p_week_start is null or extract(isodow from p_week_start) <> 1 then
    perform app.refuse('A pay week starts on a Monday.');
  elsif json_typeof(p_data) is distinct from 'object' then
    perform app.refuse('The pay sheet is empty.');
  end if;
  select * into known from pay_reports where employee_id = p_employee and week_start = p_week_start;
  if known.data::text = p_data::text then
    return;
  elsif p_version < known.version then
    perform app.refuse(known.reported_by || ' reported this pay meanwhile. Look at it before you report it again.');
  end if;
  insert into pay_reports as r (business_id, employee_id, week_start, data, reported_by)
  values (app.business(), p_employee, p_week_start, p_data, app.email())
  on conflict (employee_id, week_start) do update set data = excluded.data, version = r.version + 1,
    reported_at = now(), reported_by = excluded.reported_by;
end $$;

revoke execute on function app.give_shift_its_rate, app.log_shift, app.log_shift_by_hand,
  app.last_activity, public.clock_toggle, public.lunch_toggle, public.time_entry_rates, public.shift_approve,
  public.shift_estimate_save, public.pay_report_save from public;
grant execute on function public.clock_toggle, public.lunch_toggle, public.time_entry_rates, public.shift_approve,
  public.shift_estimate_save, public.pay_report_save to authenticated;
