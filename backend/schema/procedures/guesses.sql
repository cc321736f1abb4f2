-- What nobody confirmed isn't paid: where the system has to guess when somebody stopped working, the row is `estimated` and
-- waits for somebody's look. What it is worth until then: src/shared/rules/pay/unconfirmed.ts.

-- A night's work belongs to the day before it.
create function app.night_over(p_day date, p_business text) returns timestamptz
language sql stable as $$ select (p_day + interval '1 day 5 hours') at time zone app.tz(p_business) $$;

create function app.shift_night_over(p_shift time_entries) returns timestamptz
language sql stable as $$
  select app.night_over((p_shift.clock_in at time zone app.tz(p_shift.business_id))::date, p_shift.business_id)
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
  where moment > p_shift.clock_in and moment <= now() and moment < app.shift_night_over(p_shift)
$$;

-- Nobody would still tap for this one: it ends where the person was last seen working, and their tap begins the next.
create function app.is_left_behind(p_shift time_entries) returns boolean
language sql stable as $$
  select p_shift.clock_in < now() - interval '16 hours'
    and (p_shift.clock_in at time zone app.tz(p_shift.business_id))::date < app.today(p_shift.business_id)
$$;

-- Ends an open shift. Its end is a guess unless the person tapped for it; and also then, where the shift ran over midnight
-- and nothing was done in its last six hours: they may have gone home the evening before.
create function app.end_shift(p_shift time_entries, p_tapped boolean) returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  last_seen constant timestamptz := app.last_activity(p_shift);
  ran_overnight constant boolean :=
    (p_shift.clock_in at time zone app.tz(p_shift.business_id))::date < app.today(p_shift.business_id);
begin
  if app.is_left_behind(p_shift) then
    update time_entries
    set clock_out = coalesce(last_seen, clock_in), estimated = last_seen is not null, auto_closed = last_seen is null
    where id = p_shift.id and clock_out is null;
  else
    update time_entries
    set clock_out = greatest(now(), clock_in),
      estimated = not p_tapped or ran_overnight and coalesce(last_seen, clock_in) < now() - interval '6 hours'
    where id = p_shift.id and clock_out is null;
  end if;
end $$;

-- The last day on which a job should be worked on, by its plan. One that began later than planned takes as many days.
create function app.last_day_of_work(p_job jobs, p_began timestamptz) returns date
language sql stable security definer set search_path = public, pg_temp
as $$
  with plan as (
    select (p_began at time zone app.tz(p_job.business_id))::date as first_day,
      coalesce(nullif(p_job.planned_minutes, 0), (
        select sum(duration_minutes * qty) from job_items where job_id = p_job.id), 0) as minutes,
      case when p_job.service_time ~* '^\s*(0?[1-9]|1[0-2]):[0-5]\d\s*[ap]m\s*$' then p_job.service_time::time
        else '0:00' end as starts
  )
  select greatest(first_day, coalesce(p_job.service_date, first_day))
    -- What ends at midnight has its last minute on the day before.
    + floor(greatest(extract(epoch from starts) / 60 + minutes - 1, 0) / 1440)::int
  from plan
$$;

revoke execute on function app.last_activity, app.end_shift, app.last_day_of_work from public;
