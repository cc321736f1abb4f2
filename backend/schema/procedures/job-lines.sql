-- The services and add-ons of a job. Each line has an id, and as long as it stays, it keeps its tax mark, its commission and
-- its discounts, whatever becomes of the catalog.

create function app.remember_price() returns trigger
language plpgsql as $$
begin
  new.priced_by := new.service_id;
  return new;
end $$;

create trigger a_priced_by before insert on job_items
  for each row when (new.priced_by is null) execute function app.remember_price();

-- The line that is meant by one without an id: nothing but what it is made of can tell. A line outlives its catalog row, and
-- is then known by its name.
create function app.same_line(p_job uuid, p_line job_items, p_taken uuid[]) returns job_items
language sql stable security definer set search_path = public, pg_temp
as $$
  select item.* from job_items item, lateral (
    select coalesce(item.service_id, item.addon_id) as id, coalesce(p_line.service_id, p_line.addon_id) as given
  ) catalog
  where item.job_id = p_job and item.id <> all (p_taken)
    and item.kind = p_line.kind and item.vehicle_id is not distinct from p_line.vehicle_id
    and (catalog.id = catalog.given or (catalog.id is null and item.name = p_line.name))
  order by catalog.id is null, item.sort limit 1
$$;

-- Each line is compared with all others, so that some thousands would keep everybody waiting for minutes.
create function app.check_lines(p_lines bigint) returns void
language plpgsql immutable
as $$
begin
  if p_lines > 500 then
    perform app.refuse('A job can have at most 500 lines.');
  end if;
end $$;

-- Writes lines and takes over the vehicles, name and price of the job from them. With `p_removed` the other lines stay, and
-- a line that is there already only needs the fields that change; without it, `p_items` are all lines that the job has.
create function app.write_lines(p_job jobs, p_items jsonb, p_removed uuid[] default null) returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  item jsonb;
  stored job_items;
  line job_items;
  service business_services;
  addon business_addons;
  is_new boolean;
  written uuid[] := '{}';
begin
  perform app.check_lines(jsonb_array_length(p_items));
  delete from job_items where job_id = p_job.id and id = any (p_removed);
  for item in select value from jsonb_array_elements(p_items) loop
    if item ->> 'id' is null then
      stored := app.same_line(p_job.id, jsonb_populate_record(null::job_items, item), written);
      item := item - 'id';
    else
      select * into stored from job_items where job_id = p_job.id and id = (item ->> 'id')::uuid;
    end if;
    line := jsonb_populate_record(stored, item);
    if line.kind is null then
      perform app.refuse('A line that you changed was removed meanwhile. Save again to keep it.');
    elsif line.unit_price < 0 and line.unit_price is distinct from stored.unit_price then
      perform app.refuse('A price can''t be below 0.');
    elsif line.duration_minutes not between 0 and 10080
      and line.duration_minutes is distinct from stored.duration_minutes then
      perform app.refuse('A service can take at most 7 days.');
    end if;

    select * into service from business_services where id = line.service_id and business_id = p_job.business_id;
    select * into addon from business_addons where id = line.addon_id and business_id = p_job.business_id;
    is_new := stored.id is null or (stored.service_id, stored.addon_id) is distinct from (service.id, addon.id);
    if is_new then
      line.taxable := coalesce((item ->> 'taxable')::boolean, service.taxable, addon.taxable, true);
      -- An estimate may be older than the catalog.
      line.priced_by := line.service_id;
    else
      line.priced_by := stored.priced_by;
    end if;
    line.id := coalesce(line.id, gen_random_uuid());
    written := written || line.id;
    line.sort := case
      when p_removed is null then cardinality(written) - 1
      else coalesce(stored.sort, (select max(sort) + 1 from job_items where job_id = p_job.id), 0)
    end;

    insert into job_items as known (id, business_id, job_id, sort, vehicle_id, kind, service_id, addon_id, name, qty,
      unit_price, list_price, regular_price, duration_minutes, taxable, priced_by)
    values (line.id, p_job.business_id, p_job.id, line.sort, line.vehicle_id, line.kind, service.id, addon.id,
      coalesce(line.name, ''), coalesce(line.qty, 1), coalesce(line.unit_price, 0), line.list_price, line.regular_price,
      line.duration_minutes, line.taxable, line.priced_by)
    on conflict (id) do update set sort = excluded.sort, vehicle_id = excluded.vehicle_id, kind = excluded.kind,
      service_id = excluded.service_id, addon_id = excluded.addon_id, name = excluded.name, qty = excluded.qty,
      unit_price = excluded.unit_price, list_price = excluded.list_price, regular_price = excluded.regular_price,
      duration_minutes = excluded.duration_minutes, taxable = excluded.taxable, priced_by = excluded.priced_by
      where known.job_id = p_job.id;
    if not found then
      perform app.refuse('Not found.');
    end if;

    if is_new then
      delete from job_item_commissions where job_item_id = line.id;
      insert into job_item_commissions (business_id, job_item_id, commission_pct)
      select p_job.business_id, line.id, commission_pct from service_commissions
      where service_id = service.id and line.kind = 'service' and commission_pct is not null;
    end if;
  end loop;
  if p_removed is null then
    delete from job_items where job_id = p_job.id and id <> all (written);
  end if;
  perform app.check_lines(count(*)) from job_items where job_id = p_job.id;

  perform app.job_vehicles_from_lines(p_job);
  delete from job_addons where job_id = p_job.id;
  update jobs set (package, service_id) = (
    select name, service_id from job_items where job_id = p_job.id order by kind = 'addon', sort limit 1
  ) where id = p_job.id;
  -- Another category may have a package of that name, and the service may be deleted some day.
  update jobs set category = main.category from business_services main
    where jobs.id = p_job.id and main.id = jobs.service_id and jobs.category is distinct from main.category;
  if not exists (select from job_items where job_id = p_job.id) then
    update jobs set subtotal = 0, addons_total = 0 where id = p_job.id;
  end if;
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

create function public.job_save_items(p_job uuid, p_items jsonb, p_removed uuid[] default null) returns void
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

  -- Whether a line is taxed is for the catalog to say.
  perform app.write_lines(
    job, (select coalesce(jsonb_agg(item - 'taxable'), '[]') from jsonb_array_elements(p_items) item), p_removed);
  if not had_lines and job.source = 'team' and job.created_at > now() - interval '1 day' then
    perform app.apply_auto_discounts(p_job);
    perform app.reward_referrer(p_job);
    -- The page can't bring this line along: the number is given here, and only now the job has a name.
    if not exists (
      select from activity_log
      where business_id = job.business_id and entity = 'job' and entity_id = p_job::text and action = 'created'
    ) then
      perform app.log_job(p_job, 'created', 'Job created');
    end if;
  end if;
end $$;

-- Undoes the caller's own save that broke off after the job row; a job that anything hangs on stays.
create function public.job_discard_new(p_job uuid) returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
begin
  perform app.require(app.can('jobs', 'create'));
  perform from jobs where id = p_job and business_id = app.business() and created_by = app.me() for update;
  if not found then
    return;
  end if;
  if app.is_discardable(p_job) then
    perform app.give_back_referrals(p_job);
    delete from jobs where id = p_job;
    delete from activity_log where business_id = app.business() and entity = 'job' and entity_id = p_job::text;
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

revoke execute on function app.same_line, app.write_lines, app.hold_vehicles, app.is_discardable from public;
revoke execute on function job_save_items, job_discard_new from public;
grant execute on function job_save_items, job_discard_new to authenticated;
