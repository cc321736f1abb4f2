-- A job that moves to a shop, or away from it, leaves behind what belongs to the former place, whoever moves it and where.
-- What a place is made of, the apps write with `placeColumns` in src/shared/rules/jobs/place.ts.

create function app.jobs_leave_place() returns trigger
language plpgsql as $$
begin
  if new.location_type <> 'shop' then
    new.dropoff_date := null;
    new.dropoff_time := null;
  end if;
  return new;
end $$;

create trigger d_leave_place before update of location_type on jobs
  for each row when (old.location_type is distinct from new.location_type)
  execute function app.jobs_leave_place();

create function app.jobs_move_to_shop() returns trigger
language plpgsql security definer set search_path = public, pg_temp
as $$
begin
  delete from job_charges where job_id = new.id and kind = 'fee' and lower(trim(name)) = 'travel fee';
  if found then
    perform app.reprice(new.id);
    perform app.log_job(new.id, 'updated', 'Fee removed — Travel fee: the vehicle comes to the shop');
  end if;
  return null;
end $$;

create trigger move_to_shop after update of location_type on jobs
  for each row when (old.location_type is distinct from 'shop' and new.location_type = 'shop')
  execute function app.jobs_move_to_shop();
