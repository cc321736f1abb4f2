-- Jobs that were left In Progress. An alert is settled when its job moves on, in work-sessions.sql.

create function app.date_progress() returns trigger
language plpgsql as $$
begin
  new.in_progress_since := case
    when new.status is distinct from 'In Progress' then null
    when old.status = 'In Progress' then old.in_progress_since
    -- A phone without a signal tells later when it really was.
    else least(now(), case when new.start_time is distinct from old.start_time then new.start_time end)
  end;
  return new;
end $$;
create trigger d_progress before insert or update on public.jobs for each row execute function app.date_progress();

-- Whether a job is planned for this day: one that takes days is in progress for as long. What ends until 5 AM is the work of
-- the night before.
create function app.is_planned_for(p_job jobs, p_day date) returns boolean
language sql stable security definer set search_path = public, pg_temp
as $$
  select p_job.service_date <= p_day and greatest(
    -- The plan until the job is completed; it stays as it was when the job is moved in the midst of the work.
    p_job.end_time at time zone app.tz(p_job.business_id),
    p_job.service_date + case when p_job.service_time ~ '^(0?[1-9]|1[0-2]):[0-5]\d [AP]M$' then p_job.service_time::time end
      + make_interval(mins => coalesce(nullif(p_job.planned_minutes, 0),
        (select sum(qty * duration_minutes)::int from job_items where job_id = p_job.id)))
  ) > p_day + time '5:00'
$$;

-- Nothing runs at midnight, so whoever looks at the alerts raises what is missing. One that was settled by hand stays so.
create function public.job_alerts_raise() returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  business constant text := app.business();
begin
  perform app.require(app.is_manager());
  -- The plan may have been made longer since.
  delete from job_alerts alert using jobs
  where alert.business_id = business and alert.resolved_at is null and jobs.id = job_id
    and app.is_planned_for(jobs, app.today(business));
  insert into job_alerts (business_id, job_id, created_at)
  select business_id, id, in_progress_since from jobs
  where business_id = business and status = 'In Progress'
    and in_progress_since < app.today(business)::timestamp at time zone app.tz(business)
    and app.is_planned_for(jobs, app.today(business)) is not true
    and not exists (select from job_alerts where job_id = jobs.id and created_at >= jobs.in_progress_since)
  order by id
  -- A job that moves on at this moment would keep its alert.
  for share
  on conflict do nothing;
end $$;

revoke execute on function app.date_progress, app.is_planned_for, public.job_alerts_raise from public;
grant execute on function public.job_alerts_raise to authenticated;
