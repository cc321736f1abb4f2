-- Changes of the catalog. What changes belongs together: src/shared/rules/catalog/catalog-diff.ts.

-- Stores all of a change or nothing, with the caller's own rights to the tables. It names the rows of each table to put, to
-- change and to remove. New rows bring their ids, and what is gone counts as removed, so it can be sent again.
create function public.catalog_save(p_changes jsonb) returns void
language plpgsql set search_path = public, pg_temp
as $$
declare
  tbl text;
  key text;
  change jsonb;
  ids uuid[];
  columns text;
  anew text;
  reached int;
  types_before constant jsonb := (select jsonb_object_agg(id, vehicle_type) from business_services where vehicle_type <> '');
begin
  -- Services and add-ons refer to categories, and commission to services.
  foreach tbl in array '{service_categories, business_services, service_commissions, business_addons}'::text[] loop
    key := case tbl when 'service_commissions' then 'service_id' else 'id' end;
    change := p_changes -> tbl;

    select string_agg(distinct quote_ident(name), ', '), string_agg(distinct format('%1$I = excluded.%1$I', name), ', ')
      into columns, anew
      from jsonb_array_elements(change -> 'put') entry, jsonb_object_keys(entry) name;
    if columns is not null then
      execute format('insert into %1$I (%2$s) select %2$s from jsonb_populate_recordset(null::%1$I, $1)
        on conflict (%3$I) do update set %4$s', tbl, columns, key, anew) using change -> 'put';
    end if;

    select string_agg(distinct quote_ident(name), ', ') into columns
      from jsonb_array_elements(change -> 'change') entry, jsonb_object_keys(entry -> 'patch') name;
    if columns is not null then
      execute format('update %1$I stored
        set (%2$s) = (select %2$s from jsonb_populate_record(stored, changed.patch))
        from jsonb_to_recordset($1) changed (id uuid, patch jsonb) where stored.id = changed.id', tbl, columns)
        using change -> 'change';
      get diagnostics reached = row_count;
      if reached < jsonb_array_length(change -> 'change') then
        perform app.refuse('Nothing was changed. You may not have the right, or it is gone.');
      end if;
    end if;

    select array_agg(id::uuid) into ids from jsonb_array_elements_text(change -> 'remove') id;
    if ids is not null then
      execute format('delete from %I where %I = any ($1)', tbl, key) using ids;
      execute format('select count(*) from %I where %I = any ($1)', tbl, key) into reached using ids;
      if reached > 0 then
        perform app.refuse('You may not delete this.');
      end if;
    end if;
  end loop;
  perform app.remember_types(types_before);
end $$;

-- Without a list of vehicle types, they are renamed where the prices are. Customers' vehicles keep the former name, as after
-- `vehicle_types_save`. One that any price or the list still has was not renamed.
create function app.remember_types(p_before jsonb) returns void
language plpgsql set search_path = public, pg_temp
as $$
declare
  types constant text[] := array(
    select vehicle_type from business_services where vehicle_type <> ''
    union select jsonb_path_query(vehicle_types, 'strict $[*]', silent => true) #>> '{}' from business_settings
      where business_id = app.business());
  renamed jsonb;
begin
  select jsonb_object_agg(former, today) into renamed from (
    select before.value as former, mode() within group (order by price.vehicle_type) as today
    from jsonb_each_text(p_before) before join business_services price on price.id = before.key::uuid
    where price.vehicle_type <> ''
      and lower(trim(before.value)) <> all (select lower(trim(type)) from unnest(types) type)
    group by before.value
  ) changed;
  if renamed is not null then
    update business_settings set former_vehicle_types = app.former_types(former_vehicle_types, renamed, types)
    where business_id = app.business();
  end if;
end $$;

revoke execute on function public.catalog_save, app.remember_types from public;
grant execute on function public.catalog_save, app.remember_types to authenticated;
