-- The services and add-ons of a job, saved as a whole.

create function app.vehicle_text(p_vehicle uuid) returns text
language sql stable security definer set search_path = public, pg_temp
as $$
  select nullif(concat_ws(' ', nullif(trim(year), ''), nullif(trim(make), ''), nullif(trim(model), '')), '')
  from vehicles where id = p_vehicle
$$;

-- The vehicles of the lines, in the order they first appear, become the job's vehicles.
create function app.job_vehicles_from_lines(p_job jobs) returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
begin
  if not exists (select from job_items where job_id = p_job.id and vehicle_id is not null) then
    return;
  end if;
  delete from job_vehicles where job_id = p_job.id;
  insert into job_vehicles (business_id, job_id, vehicle_id, vehicle_type, sort)
  select p_job.business_id, p_job.id, v.id, v.vehicle_type, row_number() over (order by first.sort) - 1
  from (select vehicle_id, min(sort) as sort from job_items where job_id = p_job.id group by vehicle_id) first
    join vehicles v on v.id = first.vehicle_id;
  update jobs set vehicle = app.vehicle_text(
    (select vehicle_id from job_vehicles where job_id = p_job.id order by sort limit 1)
  ) where id = p_job.id;
end $$;

create function public.job_save_items(p_job uuid, p_items jsonb) returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  job jobs := app.job_to_change(p_job);
  had_lines boolean := exists (select from job_items where job_id = p_job);
begin
  perform app.require(app.can('jobs', 'create') or app.can('jobs', 'update'));
  if p_items is null or jsonb_typeof(p_items) <> 'array' then
    perform app.refuse('The lines could not be read.');
  elsif jsonb_array_length(p_items) = 0 and not had_lines then
    return;
  elsif exists (
    select from jsonb_to_recordset(p_items) as item (vehicle_id uuid)
    where vehicle_id is not null
      and not exists (select from vehicles v where v.id = item.vehicle_id and v.business_id = job.business_id)
  ) then
    perform app.refuse('Not found.');
  end if;

  delete from job_items where job_id = p_job;
  -- A line outlives its catalog row: an id that is gone leaves the line with its name and price.
  insert into job_items (business_id, job_id, sort, vehicle_id, kind, service_id, addon_id, name, qty,
    unit_price, list_price, regular_price, duration_minutes, taxable)
  select job.business_id, p_job, item.position - 1, item.vehicle_id, item.kind, service.id, addon.id,
    coalesce(item.name, ''), coalesce(item.qty, 1), coalesce(item.unit_price, 0), item.list_price, item.regular_price,
    item.duration_minutes, coalesce(service.taxable, addon.taxable, true)
  from rows from (jsonb_to_recordset(p_items) as (vehicle_id uuid, kind text, service_id uuid, addon_id uuid,
      name text, qty int, unit_price numeric, list_price numeric, regular_price numeric, duration_minutes int))
    with ordinality as item (vehicle_id, kind, service_id, addon_id, name, qty, unit_price, list_price, regular_price,
      duration_minutes, position)
    left join business_services service on service.id = item.service_id and service.business_id = job.business_id
    left join business_addons addon on addon.id = item.addon_id and addon.business_id = job.business_id;

  insert into job_item_commissions (business_id, job_item_id, commission_pct)
  select job.business_id, item.id, commission.commission_pct
  from job_items item join service_commissions commission using (service_id)
  where item.job_id = p_job and item.kind = 'service' and commission.commission_pct is not null;

  perform app.job_vehicles_from_lines(job);
  delete from job_addons where job_id = p_job;
  update jobs set (package, service_id) = (
    select name, service_id from job_items where job_id = p_job and kind = 'service' order by sort limit 1
  ) where id = p_job;
  if jsonb_array_length(p_items) = 0 then
    update jobs set subtotal = 0, addons_total = 0 where id = p_job;
  end if;

  perform app.reprice(p_job);
  if not had_lines and job.source = 'team' and job.created_at > now() - interval '1 day' then
    perform app.apply_auto_discounts(p_job);
    perform app.reward_referrer(p_job);
  end if;
end $$;

-- Undoes a save that broke off after the job row; a job that anything hangs on stays.
create function public.job_discard_new(p_job uuid) returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
begin
  perform app.require(app.can('jobs', 'create'));
  perform from jobs where id = p_job and business_id = app.business() for update;
  if not found then
    return;
  end if;
  if app.is_discardable(p_job) then
    -- A reward that the job had already taken waits for the next one, and its customer can be referred again.
    update customer_referrals set status = 'pending', reward_job_id = null where reward_job_id = p_job;
    delete from customer_referrals where job_id = p_job and status = 'pending';
    delete from jobs where id = p_job;
  end if;
end $$;

create function app.is_discardable(p_job uuid) returns boolean
language sql stable security definer set search_path = public, pg_temp
as $$
  select exists (select from jobs where id = p_job and created_at > now() - interval '10 minutes')
    and not exists (select from payments where job_id = p_job)
    and not exists (select from invoices where job_id = p_job)
    and not exists (select from bookings where job_id = p_job)
    and not exists (select from job_inspections where job_id = p_job)
$$;

revoke execute on function app.vehicle_text, app.job_vehicles_from_lines, app.is_discardable from public;
revoke execute on function job_save_items, job_discard_new from public;
grant execute on function job_save_items, job_discard_new to authenticated;
