-- The drive back to the shop after a job. The latest one of a day counts.

create function public.drive_return_add(
  p_job uuid, p_miles numeric, p_minutes int,
  p_from_lat double precision default null, p_from_lng double precision default null
) returns jsonb
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  me uuid := app.me();
  shop shops;
  leg drive_legs;
begin
  perform app.require(me is not null);
  -- A repeated request may arrive while the first one still runs.
  perform from employees where id = me for no key update;
  select * into shop from shops where business_id = app.business() and is_main and is_active;
  if shop.id is null or p_minutes is null or p_minutes not between 0 and 600 or p_miles < 0 or not exists (
    select from jobs where id = p_job and business_id = app.business() and location_type <> 'shop'
      -- Who clocks out after midnight comes from a job of yesterday.
      and coalesce(app.today(business_id) - service_date, 0) between 0 and 1
      and (assigned_to = me or me = any (assigned_employee_ids))
  ) then
    return null;
  end if;
  delete from drive_legs
    where employee_id = me and job_id = p_job and kind = 'return' and day = app.today(shop.business_id);
  insert into drive_legs (business_id, employee_id, job_id, kind, day, minutes, miles, from_lat, from_lng, to_text)
  values (shop.business_id, me, p_job, 'return', app.today(shop.business_id), p_minutes, p_miles, p_from_lat, p_from_lng,
    shop.address)
  returning * into leg;
  return to_jsonb(leg);
end $$;

revoke execute on function drive_return_add from public;
grant execute on function drive_return_add to authenticated;
