-- The vehicles of a job, and the text that tells of them: `jobs.vehicle` names the first one. On a finished job the text
-- is the record of what was worked on; it stays when a vehicle is renamed and names those that were deleted.

create function app.is_finished(p_job jobs) returns boolean
language sql immutable
as $$ select coalesce(p_job.status in ('Completed', 'Cancelled'), false) $$;

create function app.name_job_vehicle(p_job uuid) returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
begin
  -- Locked first, so that the name is that of the vehicles it has by then.
  perform from jobs where id = p_job for no key update;
  -- A first place that stays empty tells of a vehicle that the text still names.
  update job_vehicles set sort = job_vehicles.sort - first.sort
    from (select min(sort) as sort from job_vehicles where job_id = p_job) first
    where job_id = p_job and first.sort > 0;
  update jobs set vehicle = (
    select app.vehicle_label(v) from job_vehicles used join vehicles v on v.id = used.vehicle_id
    where used.job_id = p_job order by used.sort limit 1
  ) where id = p_job;
end $$;

-- A job keeps no vehicle of a customer it no longer belongs to.
create function app.drop_foreign_vehicles(p_job jobs) returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
begin
  delete from job_vehicles used using vehicles v
  where used.job_id = p_job.id and v.id = used.vehicle_id and v.customer_id <> p_job.customer_id;
  if found then
    perform app.name_job_vehicle(p_job.id);
  end if;
end $$;

-- The vehicles of the lines, in the order they first appear, become the job's vehicles. Where no line names one, the job
-- keeps its own.
create function app.job_vehicles_from_lines(p_job jobs) returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
begin
  if not exists (select from job_items where job_id = p_job.id and vehicle_id is not null) then
    perform app.drop_foreign_vehicles(p_job);
    return;
  end if;
  delete from job_vehicles where job_id = p_job.id;
  insert into job_vehicles (business_id, job_id, vehicle_id, vehicle_type, sort)
  select p_job.business_id, p_job.id, v.id, v.vehicle_type, row_number() over (order by first.sort) - 1
  from (select vehicle_id, min(sort) as sort from job_items where job_id = p_job.id group by vehicle_id) first
    join vehicles v on v.id = first.vehicle_id;
  perform app.name_job_vehicle(p_job.id);
end $$;

create function app.vehicles_renamed() returns trigger
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  job uuid;
begin
  for job in
    select j.id from job_vehicles used join jobs j on j.id = used.job_id
    where used.vehicle_id = new.id and not app.is_finished(j)
    order by j.id
  loop
    perform app.name_job_vehicle(job);
  end loop;
  return null;
end $$;

create trigger renamed after update on vehicles
  for each row when (app.vehicle_label(old) is distinct from app.vehicle_label(new))
  execute function app.vehicles_renamed();

-- Told apart from others of its customer, as in the apps: src/shared/rules/vehicles/told-apart.ts.
create function app.vehicle_told_apart(p_vehicle vehicles) returns text
language sql stable
as $$
  select app.vehicle_label(p_vehicle) || coalesce(' (' || case when exists (
      select from vehicles other where other.customer_id = p_vehicle.customer_id and other.id <> p_vehicle.id
        and app.vehicle_label(other) = app.vehicle_label(p_vehicle))
    then coalesce(nullif(btrim(p_vehicle.license_plate), ''), nullif(btrim(p_vehicle.stock_numbers[1]), '')) end || ')', '')
$$;

-- Runs before the vehicle takes its rows in `job_vehicles` along.
create function app.vehicles_deleted() returns trigger
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  job record;
begin
  for job in
    select j.id, app.is_finished(j) as finished, used.sort
    from job_vehicles used join jobs j on j.id = used.job_id
    where used.vehicle_id = old.id
    order by j.id
    for no key update of j
  loop
    if not job.finished then
      delete from job_vehicles where job_id = job.id and vehicle_id = old.id;
      perform app.name_job_vehicle(job.id);
    else
      update job_items set vehicle = app.vehicle_told_apart(old) where job_id = job.id and vehicle_id = old.id;
      if job.sort > 0 then
        update jobs set vehicle = concat_ws(', ', vehicle, app.vehicle_label(old)) where id = job.id;
      end if;
    end if;
  end loop;
  return old;
end $$;

create trigger deleted before delete on vehicles for each row execute function app.vehicles_deleted();

revoke execute on function app.name_job_vehicle, app.drop_foreign_vehicles, app.job_vehicles_from_lines from public;
