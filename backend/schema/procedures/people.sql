-- Who can be switched off, and by whom: app.guard_people in backend/schema/tables/20-people.sql.

-- Somebody new on the team, with their usual pay and the invitation that they still have to get, which has their own id.
-- Until they were invited they may be entered once more: the answer may have been lost. Answers with the id that they have.
create function public.employee_add(p_person jsonb, p_pay jsonb) returns uuid
language plpgsql set search_path = public, pg_temp
as $$
declare
  person employees := jsonb_populate_record(null::employees, p_person);
  pay employee_pay := jsonb_populate_record(null::employee_pay, p_pay);
begin
  -- The address may have been corrected since.
  update employees set email = person.email where id = person.id and to_invite is not null;
  insert into employees as known (id, first_name, last_name, email, phone, role, photo_url, to_invite)
  values (person.id, person.first_name, person.last_name, person.email, person.phone, person.role, person.photo_url,
    person.id)
  on conflict (business_id, lower(email)) do update
  set first_name = excluded.first_name, last_name = excluded.last_name, phone = excluded.phone, role = excluded.role,
    photo_url = excluded.photo_url
  where known.is_active and known.to_invite is not null
  returning id into person.id;
  if not found then
    raise unique_violation;
  end if;
  insert into employee_pay (employee_id, hourly_rate, commission_pct, notes)
  values (person.id, pay.hourly_rate, pay.commission_pct, pay.notes)
  on conflict (employee_id) do update
  set hourly_rate = excluded.hourly_rate, commission_pct = excluded.commission_pct, notes = excluded.notes;
  return person.id;
end $$;

create function app.date_leaving() returns trigger
language plpgsql as $$
begin
  new.left_at := case when not new.is_active then coalesce(case when tg_op = 'UPDATE' then old.left_at end, now()) end;
  return new;
end $$;
create trigger d_leaving before insert or update on public.employees for each row execute function app.date_leaving();

-- Whoever comes back has their jobs again, but not those whose day passed without them.
create function app.return_to_team() returns trigger
language plpgsql security definer set search_path = public, pg_temp
as $$
begin
  update jobs set assigned_employee_ids = array_remove(assigned_employee_ids, new.id),
    assigned_to = case when assigned_to = new.id then (array_remove(assigned_employee_ids, new.id))[1] else assigned_to end
  where (assigned_employee_ids @> array[new.id] or assigned_to = new.id) and status not in ('Completed', 'Cancelled')
    and service_date >= (old.left_at at time zone app.tz(new.business_id))::date
    and service_date < app.today(new.business_id)
    and not exists (select from job_work_sessions where job_id = jobs.id and employee_id = new.id);
  return null;
end $$;
create trigger z_return after update on public.employees for each row
when (old.left_at is not null and new.left_at is null) execute function app.return_to_team();

revoke execute on function app.date_leaving, app.return_to_team from public;
revoke execute on function public.employee_add from public;
grant execute on function public.employee_add to authenticated;
