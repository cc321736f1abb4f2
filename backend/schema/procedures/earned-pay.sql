-- What was earned is fixed when it is earned: rates and percents are stored with the work, and a later setting changes
-- nothing that lies behind it. Whatever stores them asks `app.pay_at`.

create function app.keep_pay() returns trigger
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  known constant app.pay_history := app.pay_at(new.employee_id, now());
begin
  if (known.hourly_rate, known.commission_pct) is distinct from (new.hourly_rate, new.commission_pct) then
    -- Another change on the same day corrects the first: a mistyped rate was never anybody's pay.
    update app.pay_history set hourly_rate = new.hourly_rate, commission_pct = new.commission_pct
    where employee_id = new.employee_id
      and since >= app.today(new.business_id)::timestamp at time zone app.tz(new.business_id);
    if not found then
      insert into app.pay_history (employee_id, since, hourly_rate, commission_pct)
      values (new.employee_id, now(), new.hourly_rate, new.commission_pct);
    end if;
    -- What is set first holds for the jobs done before, too, except those of a week that was reported. So does its correction.
    if new.commission_pct is distinct from known.commission_pct then
      update job_commissions done set commission_pct = (app.pay_at(done.employee_id, done.created_at)).commission_pct
      from jobs job
      where job.id = done.job_id and done.employee_id = new.employee_id
        and done.created_at < (select min(since) from app.pay_history where employee_id = new.employee_id)
        and done.commission_pct is distinct from (app.pay_at(done.employee_id, done.created_at)).commission_pct
        and not exists (select from pay_reports where employee_id = done.employee_id
          and job.service_date - week_start between 0 and 6);
    end if;
  end if;
  return null;
end $$;
create trigger z_keep after insert or update on public.employee_pay for each row execute function app.keep_pay();

-- The usual pay of somebody at a moment. What was set first holds for the time before, too: people are often entered after
-- their first days, and their rate and percent one after the other.
create function app.pay_at(p_employee uuid, p_moment timestamptz) returns app.pay_history
language plpgsql stable security definer set search_path = public, pg_temp
as $$
declare
  pay app.pay_history;
begin
  select * into pay from app.pay_history where employee_id = p_employee and since <= p_moment
  order by since desc limit 1;
  if not found then
    select p_employee, min(since),
      (array_agg(hourly_rate order by since) filter (where hourly_rate is not null))[1],
      (array_agg(commission_pct order by since) filter (where commission_pct is not null))[1]
    into pay from app.pay_history where employee_id = p_employee;
  end if;
  return pay;
end $$;

-- What people usually got at the end of a week. A first rate that was set after the week was reported is none of its pay.
create function public.week_pay(p_week_start date)
returns table (employee_id uuid, hourly_rate numeric, commission_pct numeric)
language plpgsql stable security definer set search_path = public, pg_temp
as $$
begin
  perform app.require(app.is_manager());
  return query select person.id, pay.hourly_rate, pay.commission_pct
    from employees person
      left join pay_reports report on report.employee_id = person.id and report.week_start = p_week_start
      join app.pay_at(person.id, (p_week_start + 7)::timestamp at time zone app.tz(person.business_id)) pay
        on pay.since <= coalesce(report.created_at, 'infinity')
    where person.business_id = app.business();
end $$;

create function app.time_done(p_before jobs, p_after jobs) returns timestamptz
language sql stable as $$
  -- A phone without a signal tells later when it really was.
  select case when p_after.end_time is distinct from p_before.end_time then least(now(), p_after.end_time) else now() end
$$;

-- Who is on a job is settled when it is done. Whoever left before, and not only after the day of the job, did no part of
-- it, unless they had begun. Of jobs that are still open the apps know the same: src/shared/rules/jobs/people.ts.
create function app.settle_people() returns trigger
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  gone constant uuid[] := array(
    select id from employees
    where id = any (new.assigned_employee_ids || new.assigned_to) and left_at < app.time_done(old, new)
      and new.service_date >= (left_at at time zone app.tz(business_id))::date
      -- The job was only opened once more to correct something.
      and not exists (select from job_commissions where job_id = new.id and employee_id = employees.id)
      and not exists (select from job_work_sessions where job_id = new.id and employee_id = employees.id));
begin
  if cardinality(gone) > 0 then
    new.assigned_employee_ids := app.changed_people(new.business_id, new.assigned_employee_ids, '{}', gone);
    if new.assigned_to = any (gone) then
      new.assigned_to := new.assigned_employee_ids[1];
    end if;
  end if;
  return new;
end $$;
create trigger e_people before update on public.jobs for each row
when (new.status = 'Completed' and old.status is distinct from 'Completed') execute function app.settle_people();

-- A job may be completed without ever being started. Whoever is added afterwards gets their percent of that moment.
create function app.keep_commissions() returns trigger
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  done timestamptz := now();
begin
  if tg_op = 'UPDATE' and new.status is distinct from old.status then
    done := app.time_done(old, new);
  end if;
  insert into job_commissions (job_id, employee_id, business_id, commission_pct)
  select new.id, id, business_id, (app.pay_at(id, done)).commission_pct
  from employees where id = any (new.assigned_employee_ids || new.assigned_to) and business_id = new.business_id
  on conflict do nothing;
  return null;
end $$;
create trigger z_commissions_first after insert on public.jobs for each row
when (new.status = 'Completed') execute function app.keep_commissions();
create trigger z_commissions after update on public.jobs for each row
when (new.status = 'Completed' and (new.status, new.assigned_to, new.assigned_employee_ids)
  is distinct from (old.status, old.assigned_to, old.assigned_employee_ids))
execute function app.keep_commissions();

call app.allow('select', 'job_commissions', '(select app.is_manager())');

revoke execute on function app.keep_pay, app.pay_at, public.week_pay, app.time_done, app.settle_people, app.keep_commissions
from public;
grant execute on function public.week_pay to authenticated;
