-- Who works a job, and who sold it. Two people may each add somebody, so lists are changed by their entries.

create function app.changed_people(p_business text, p_list uuid[], p_add uuid[], p_remove uuid[]) returns uuid[]
language plpgsql stable security definer set search_path = public, pg_temp
as $$
begin
  if exists (
    select from unnest(p_add) person
    where not exists (select from employees e where e.id = person and e.business_id = p_business)
  ) then
    perform app.refuse('This person is not in your team.');
  end if;
  return array(
    select person from (
      select distinct on (person) person, position
      from unnest(p_list || p_add) with ordinality as entry (person, position)
      where person is not null and person <> all (coalesce(p_remove, '{}'))
      order by person, position
    ) people order by position);
end $$;

-- A procedure, because whoever sees only their own jobs could not give one away by writing its row: they no longer see
-- what they would write. `p_people` is the whole list, for callers who mean nobody else.
create function public.job_assign(p_job uuid, p_people uuid[] default null, p_add uuid[] default '{}',
  p_remove uuid[] default '{}') returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  job jobs := app.job_to_change(p_job);
  people uuid[] := case when cardinality(job.assigned_employee_ids) > 0 then job.assigned_employee_ids
    else array_remove(array[job.assigned_to], null) end;
begin
  perform app.require(app.can('jobs', 'update'));
  people := app.changed_people(job.business_id, case when p_people is null then people else '{}' end,
    coalesce(p_people, p_add), p_remove);
  update jobs set assigned_to = people[1], assigned_employee_ids = people where id = p_job;
end $$;

create function public.job_sold_by(p_job uuid, p_add uuid[], p_remove uuid[]) returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  job jobs := app.job_to_change(p_job);
begin
  perform app.require(app.is_manager());
  update jobs set sold_by_ids = app.changed_people(job.business_id, job.sold_by_ids, p_add, p_remove) where id = p_job;
end $$;

revoke execute on function app.changed_people, job_assign, job_sold_by from public;
grant execute on function job_assign, job_sold_by to authenticated;
