-- What was earned is fixed when it is earned: rates and percents are stored with the work, and a later setting changes
-- nothing that lies behind it. Whatever stores them asks `app.pay_at`.

create function app.keep_pay() returns trigger
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  known constant app.pay_history := app.pay_at(new.employee_id, now());
begin
  if (known.hourly_rate, known.commission_pct) is distinct from (new.hourly_rate, new.commission_pct) then
    insert into app.pay_history (employee_id, since, hourly_rate, commission_pct)
    values (new.employee_id, now(), new.hourly_rate, new.commission_pct)
    on conflict (employee_id, since) do update
    set hourly_rate = excluded.hourly_rate, commission_pct = excluded.commission_pct;
  end if;
  return null;
end $$;
create trigger z_keep after insert or update on public.employee_pay for each row execute function app.keep_pay();

-- The usual pay of somebody at a moment. What was set first holds for the time before, too: people are often entered after
-- their first days.
create function app.pay_at(p_employee uuid, p_moment timestamptz) returns app.pay_history
language sql stable security definer set search_path = public, pg_temp
as $$
  select pay from app.pay_history pay where employee_id = p_employee
  order by since > p_moment, abs(extract(epoch from since - p_moment)) limit 1
$$;

-- A job may be completed without ever being started. Whoever is added afterwards gets their percent of that moment.
create function app.keep_commissions() returns trigger
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  done timestamptz := now();
begin
  -- A phone without a signal tells later when it really was.
  if tg_op = 'UPDATE' and new.status is distinct from old.status and new.end_time is distinct from old.end_time then
    done := least(now(), coalesce(new.end_time, now()));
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

revoke execute on function app.keep_pay, app.pay_at, app.keep_commissions from public;
