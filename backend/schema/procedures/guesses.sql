-- What nobody confirmed isn't paid: where the system has to guess when somebody stopped working, the row is `estimated` and
-- waits for somebody's look. What it is worth until then: src/shared/rules/pay/unconfirmed.ts.

-- A night's work belongs to the day before it.
create function app.night_over(p_shift time_entries) returns timestamptz
language sql stable as $$
  select ((p_shift.clock_in at time zone zone)::date + interval '1 day 5 hours') at time zone zone
  from app.tz(p_shift.business_id) zone
$$;

-- The last sign of work after a clock-in, until the night is over: a drive, work on a job, the recorded end of a job.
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
  where moment > p_shift.clock_in and moment <= now() and moment < app.night_over(p_shift)
$$;

-- Nobody would still tap for this one: it ends where the person was last seen working, and their tap begins the next.
create function app.is_left_behind(p_shift time_entries) returns boolean
language sql stable as $$
  select p_shift.clock_in < now() - interval '16 hours'
    and (p_shift.clock_in at time zone app.tz(p_shift.business_id))::date < app.today(p_shift.business_id)
$$;

-- Ends an open shift. Its end is a guess unless the person tapped for it, and not something else ended it; and also then,
-- where the shift ran over midnight and nothing was done in its last six hours: they may have gone home the evening before.
create function app.end_shift(p_shift time_entries, p_ended_with text default null) returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  last_seen constant timestamptz := app.last_activity(p_shift);
  ran_overnight constant boolean :=
    (p_shift.clock_in at time zone app.tz(p_shift.business_id))::date < app.today(p_shift.business_id);
begin
  if app.is_left_behind(p_shift) then
    update time_entries
    set clock_out = coalesce(last_seen, clock_in), estimated = last_seen is not null, auto_closed = last_seen is null,
      approved_at = null, ended_with = null
    where id = p_shift.id and clock_out is null;
  else
    update time_entries
    set clock_out = greatest(now(), clock_in),
      estimated = p_ended_with is not null
        or ran_overnight and coalesce(last_seen, clock_in) < now() - interval '6 hours'
          -- The night's work may have gone on beyond 5 AM.
          and not exists (select from job_work_sessions where employee_id = p_shift.employee_id
            and started_at < app.night_over(p_shift) and ended_at > now() - interval '6 hours'
            and ended_at - started_at < interval '12 hours' and estimated is not true),
      approved_at = null, ended_with = p_ended_with
    where id = p_shift.id and clock_out is null;
  end if;
end $$;

-- A lunch that nobody ended lasts as long as its shift, also when that is corrected.
create function app.end_lunch_with_shift() returns trigger
language plpgsql security definer set search_path = public, pg_temp
as $$
begin
  update time_breaks
  set end_at = case when new.clock_out is not null then greatest(start_at, new.clock_out) end
  where time_entry_id = new.id
    and (end_at is null or old.clock_out is not null and end_at = greatest(start_at, old.clock_out));
  return null;
end $$;
create trigger z_lunch after update on public.time_entries for each row
when (new.clock_out is distinct from old.clock_out) execute function app.end_lunch_with_shift();

-- Whoever loses their access can't clock out any more, nor can anybody once hours are no longer tracked.
create function app.end_shift_with_access() returns trigger
language plpgsql security definer set search_path = public, pg_temp
as $$
begin
  perform app.end_shift(shift, 'access') from time_entries shift where employee_id = new.id and clock_out is null;
  update job_work_sessions set ended_at = greatest(now(), started_at), estimated = true
  where employee_id = new.id and ended_at is null;
  return null;
end $$;
create trigger z_shift after update on public.employees for each row
when (old.is_active and not new.is_active) execute function app.end_shift_with_access();

create function app.end_shifts_with_tracking() returns trigger
language plpgsql security definer set search_path = public, pg_temp
as $$
begin
  perform app.end_shift(shift, 'tracking') from time_entries shift
  where business_id = new.business_id and clock_out is null;
  return null;
end $$;
create trigger z_shifts after update on public.business_settings for each row
when (new.team_prefs -> 'track_hours' = 'false' and old.team_prefs -> 'track_hours' is distinct from 'false')
execute function app.end_shifts_with_tracking();

-- Whether work went on, by what was tapped, until a day for which the job wasn't planned: "Complete" was forgotten, and
-- nobody knows when they stopped. A night's work belongs to the day before it.
create function app.outran_plan(p_job jobs, p_started timestamptz, p_ended timestamptz) returns boolean
language plpgsql stable security definer set search_path = public, pg_temp
as $$
declare
  zone constant text := app.tz(p_job.business_id);
  first_day constant date := p_started at time zone zone - interval '5 hours';
  last_day constant date := p_ended at time zone zone - interval '5 hours';
begin
  return last_day > first_day and app.is_planned_for(p_job, last_day) is not true;
end $$;

revoke execute on function app.end_shift, app.end_lunch_with_shift, app.end_shift_with_access,
  app.end_shifts_with_tracking, app.outran_plan from public;
