-- Who worked on which job, and when: follows the job's status and its assigned people.

-- When somebody began to work on a job that was started at that moment: not before their shift.
create function app.work_began(p_employee uuid, p_started timestamptz) returns timestamptz
language sql stable security definer set search_path = public, pg_temp
as $$
  select greatest(p_started, min(clock_in))
  from time_entries
  where employee_id = p_employee and clock_in <= now() and coalesce(clock_out, 'infinity') > p_started
$$;

create function app.follow_job_work() returns trigger
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  working uuid[] := '{}';
  started timestamptz := now();
  ended timestamptz := now();
begin
  if tg_op = 'UPDATE' and new.status is distinct from old.status then
    -- A phone without a signal tells later when it really was.
    if new.status = 'In Progress' then
      started := new.in_progress_since;
    elsif new.status = 'Completed' and new.end_time is distinct from old.end_time then
      ended := least(now(), coalesce(new.end_time, now()));
    end if;
  end if;
  if new.status = 'In Progress' then
    working := new.assigned_employee_ids || new.assigned_to;
  else
    update job_alerts set resolved_at = now() where job_id = new.id and resolved_at is null;
  end if;

  -- A night's work that is told only in the next shift lies before that one: then the job's own times count.
  update job_work_sessions set ended_at = ended,
    started_at = case when ended < started_at then least(started_at, coalesce(old.in_progress_since, started_at), ended)
      else started_at end
  where job_id = new.id and ended_at is null and array_position(working, employee_id) is null;

  -- Rate and percent are copied, so that a later raise doesn't change what this work earned.
  insert into job_work_sessions (business_id, job_id, employee_id, started_at, hourly_rate, commission_pct)
  select new.business_id, new.id, e.id, app.work_began(e.id, started), pay.hourly_rate, pay.commission_pct
  from employees e
  left join app.pay_at(e.id, started) pay on true
  where e.id = any (working) and e.business_id = new.business_id and e.is_active
    and not exists (select from job_work_sessions where job_id = new.id and employee_id = e.id and ended_at is null);
  return null;
end $$;

create trigger z_work_starts after insert on public.jobs for each row
when (new.status = 'In Progress') execute function app.follow_job_work();
create trigger z_work_changes after update on public.jobs for each row
when ((new.status, new.assigned_to, new.assigned_employee_ids)
  is distinct from (old.status, old.assigned_to, old.assigned_employee_ids)
  and 'In Progress' in (new.status, old.status))
execute function app.follow_job_work();

create function app.mark_corrected_session() returns trigger
language plpgsql as $$
begin
  -- Two people may correct the two ends at once.
  if new.ended_at <= new.started_at then
    perform app.refuse('The end has to be after the start.');
  end if;
  new.edited := true;
  return new;
end $$;
create trigger c_edited before update on public.job_work_sessions for each row
when (app.by_client() and (new.started_at, new.ended_at) is distinct from (old.started_at, old.ended_at))
execute function app.mark_corrected_session();

revoke execute on function app.work_began, app.follow_job_work from public;
