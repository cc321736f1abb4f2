-- The services and add-ons of a job, saved as a whole.

-- Replaces the lines of a job and takes over its vehicles, name and price from them. A line outlives its catalog row: an
-- id that is gone leaves the line with its name and price.
create function app.write_lines(p_job jobs, p_items jsonb) returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
begin
  delete from job_items where job_id = p_job.id;
  insert into job_items (business_id, job_id, sort, vehicle_id, kind, service_id, addon_id, name, qty,
    unit_price, list_price, regular_price, duration_minutes, taxable)
  select p_job.business_id, p_job.id, item.position - 1, item.vehicle_id, item.kind, service.id, addon.id,
    coalesce(item.name, ''), coalesce(item.qty, 1), coalesce(item.unit_price, 0), item.list_price, item.regular_price,
    item.duration_minutes, coalesce(item.taxable, service.taxable, addon.taxable, true)
  from rows from (jsonb_to_recordset(p_items) as (vehicle_id uuid, kind text, service_id uuid, addon_id uuid,
      name text, qty int, unit_price numeric, list_price numeric, regular_price numeric, duration_minutes int,
      taxable boolean))
    with ordinality as item (vehicle_id, kind, service_id, addon_id, name, qty, unit_price, list_price, regular_price,
      duration_minutes, taxable, position)
    left join business_services service on service.id = item.service_id and service.business_id = p_job.business_id
    left join business_addons addon on addon.id = item.addon_id and addon.business_id = p_job.business_id;

  insert into job_item_commissions (business_id, job_item_id, commission_pct)
  select p_job.business_id, item.id, commission.commission_pct
  from job_items item join service_commissions commission using (service_id)
  where item.job_id = p_job.id and item.kind = 'service' and commission.commission_pct is not null;

  perform app.job_vehicles_from_lines(p_job);
  delete from job_addons where job_id = p_job.id;
  update jobs set (package, service_id) = (
    select name, service_id from job_items where job_id = p_job.id order by kind = 'addon', sort limit 1
  ) where id = p_job.id;
  perform app.reprice(p_job.id);
end $$;

-- Keeps the vehicles that the lines name from being renamed or deleted meanwhile. Whoever does that holds the vehicle
-- before its jobs, so this comes before the job is locked.
create function app.hold_vehicles(p_items jsonb) returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  named constant uuid[] := array(
    select distinct vehicle_id from jsonb_to_recordset(p_items) as item (vehicle_id uuid) where vehicle_id is not null);
begin
  if cardinality(named) > (
    select count(*) from (
      select from vehicles where id = any (named) and business_id = app.business() order by id for share
    ) held
  ) then
    perform app.refuse('Not found.');
  end if;
end $$;

create function public.job_save_items(p_job uuid, p_items jsonb) returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  job jobs;
  had_lines boolean;
begin
  if p_items is null or jsonb_typeof(p_items) <> 'array' then
    perform app.refuse('The lines could not be read.');
  end if;
  perform app.hold_vehicles(p_items);
  job := app.job_to_change(p_job);
  perform app.require(app.can('jobs', 'update') or app.may_price_new(job));
  had_lines := exists (select from job_items where job_id = p_job);
  if jsonb_array_length(p_items) = 0 and not had_lines then
    return;
  end if;

  if jsonb_array_length(p_items) = 0 then
    update jobs set subtotal = 0, addons_total = 0 where id = p_job;
  end if;
  -- Whether a line is taxed is for the catalog to say.
  perform app.write_lines(job, (select coalesce(jsonb_agg(item - 'taxable'), '[]') from jsonb_array_elements(p_items) item));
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
    perform app.give_back_referrals(p_job);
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

revoke execute on function app.write_lines, app.hold_vehicles, app.is_discardable from public;
revoke execute on function job_save_items, job_discard_new from public;
grant execute on function job_save_items, job_discard_new to authenticated;
