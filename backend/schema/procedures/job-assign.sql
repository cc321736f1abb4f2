-- Who works a job. A procedure, because whoever sees only their own jobs could not give one away by writing its row: they
-- no longer see what they would write.

create function public.job_assign(p_job uuid, p_people uuid[]) returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  job jobs := app.job_to_change(p_job);
begin
  perform app.require(app.can('jobs', 'update'));
  if exists (
    select from unnest(p_people) person
    where not exists (select from employees e where e.id = person and e.business_id = job.business_id)
  ) then
    perform app.refuse('This person is not in your team.');
  end if;
  update jobs set assigned_to = p_people[1], assigned_employee_ids = coalesce(p_people, '{}') where id = p_job;
end $$;

revoke execute on function job_assign from public;
grant execute on function job_assign to authenticated;
