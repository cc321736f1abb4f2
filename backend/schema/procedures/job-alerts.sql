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

-- Nothing runs at midnight, so whoever looks at the alerts raises what is missing. One that was settled by hand stays so.
create function public.job_alerts_raise() returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  business constant text := app.business();
begin
  perform app.require(app.is_manager());
  insert into job_alerts (business_id, job_id, created_at)
  select business_id, id, in_progress_since from jobs
  where business_id = business and status = 'In Progress'
    and in_progress_since < app.today(business)::timestamp at time zone app.tz(business)
    and not exists (select from job_alerts where job_id = jobs.id and created_at >= jobs.in_progress_since)
  order by id
  -- A job that moves on at this moment would keep its alert.
  for share
  on conflict do nothing;
end $$;

revoke execute on function app.date_progress, public.job_alerts_raise from public;
grant execute on function public.job_alerts_raise to authenticated;
