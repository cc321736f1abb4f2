-- Customers: changes that wait for each other, contacts of a company, who already has a vehicle with a VIN.
-- Vehicles are named in the apps, too: src/shared/rules/vehicles/vehicle-info.ts.

-- Two changes at once wait for each other, so that the same credit isn't used twice.
create function app.lock_customer(p_customer uuid) returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
begin
  perform from customers where id = p_customer and business_id = app.business() for no key update;
  if not found then
    perform app.refuse('Not found.');
  end if;
end $$;

create function app.contacts_from(p_customer uuid, p_contacts jsonb) returns setof customer_contacts
language sql stable security definer set search_path = public, pg_temp
as $$
  select coalesce((contact ->> 'id')::uuid, gen_random_uuid()), app.business(), now(), p_customer,
    btrim(contact ->> 'name'), nullif(btrim(contact ->> 'role'), ''), nullif(btrim(contact ->> 'phone'), ''),
    nullif(btrim(contact ->> 'email'), ''),
    place = coalesce(min(place) filter (where contact -> 'is_main' = 'true') over (), 1),
    contact -> 'no_texts' is not distinct from 'true', place::int
  from jsonb_array_elements(p_contacts) with ordinality list (contact, place)
$$;

-- Makes the customer's contacts exactly this list: known ids are changed, new ones added, missing ones removed.
-- New contacts may bring their id, so that the list can be sent again after a lost answer. It is refused when the customer
-- has changed since the version that it builds on.
create function public.customer_contacts_save(p_customer uuid, p_contacts jsonb, p_version int default null) returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  wanted customer_contacts[];
  stored jsonb;
  saved int;
begin
  perform app.require(app.can('customers', 'create') or app.can('customers', 'update'));
  perform app.lock_customer(p_customer);
  if jsonb_typeof(p_contacts) is distinct from 'array' then
    perform app.refuse('The contacts must be a list.');
  elsif jsonb_array_length(p_contacts) > 500 then
    perform app.refuse('A customer can have at most 500 contacts.');
  elsif exists (
    select from jsonb_array_elements(p_contacts) contact where coalesce(btrim(contact ->> 'name'), '') = ''
  ) then
    perform app.refuse('Every contact needs a name.');
  end if;
  wanted := array(select c from app.contacts_from(p_customer, p_contacts) c);
  -- Whoever only makes new customers fills their first list, and may send it again.
  select jsonb_agg(to_jsonb(c) - 'created_at' order by sort) into stored
  from customer_contacts c where customer_id = p_customer;
  perform app.require(app.can('customers', 'update') or stored is null
    or stored = (select jsonb_agg(to_jsonb(c) - 'created_at' order by sort) from unnest(wanted) c));

  update customers set version = coalesce(p_version, version) where id = p_customer;
  -- Jobs that name a contact who goes are changed as well. Whoever works on one of them holds it before its contact.
  perform from jobs where contact_id in (
    select id from customer_contacts where customer_id = p_customer and id not in (select id from unnest(wanted)))
    order by id for no key update;
  delete from customer_contacts where customer_id = p_customer and id not in (select id from unnest(wanted));
  -- Only one contact may be main at any moment, so the old one steps back first.
  update customer_contacts set is_main = false where customer_id = p_customer and is_main;
  insert into customer_contacts as c select * from unnest(wanted)
  on conflict (id) do update set name = excluded.name, role = excluded.role, phone = excluded.phone,
    email = excluded.email, is_main = excluded.is_main, no_texts = excluded.no_texts, sort = excluded.sort
  where c.customer_id = excluded.customer_id;
  get diagnostics saved = row_count;
  if saved < cardinality(wanted) then
    -- An id names a contact of somebody else.
    perform app.refuse('Not found.');
  end if;
end $$;

-- A company may have no name but that of the business.
create function app.customer_name(p_customer customers) returns text
language sql immutable
as $$ select coalesce(nullif(btrim(p_customer.full_name), ''), btrim(p_customer.business_name), '') $$;

-- How a vehicle reads everywhere: by its typed or given name, else by what it is.
create function app.vehicle_label(p_vehicle vehicles) returns text
language sql immutable
as $$
  select coalesce(nullif(btrim(p_vehicle.display_name), ''), nullif(concat_ws(' ', nullif(btrim(p_vehicle.year), ''),
    nullif(btrim(p_vehicle.make), ''), nullif(btrim(p_vehicle.model), ''), nullif(btrim(p_vehicle.trim), '')), ''))
$$;

-- Whoever may not see the customer learns only that there is another vehicle.
create function public.vehicle_vin_owner(p_vin text, p_exclude uuid default null)
returns table (customer_name text, vehicle_label text)
language sql stable security definer set search_path = public, pg_temp
as $$
  select case when seen then app.customer_name(c) else '' end,
    case when seen then coalesce(app.vehicle_label(v), 'Vehicle') else '' end
  from vehicles v
  join customers c on c.id = v.customer_id
  cross join lateral (select app.all_customers() or c.id in (select app.customers_met()) as seen) sight
  where v.business_id = app.business() and upper(v.vin) = upper(btrim(p_vin)) and btrim(p_vin) <> ''
    and v.id is distinct from p_exclude
  order by v.created_at, v.id
$$;

revoke execute on function app.lock_customer, app.contacts_from, public.customer_contacts_save, public.vehicle_vin_owner from public;
grant execute on function public.customer_contacts_save, public.vehicle_vin_owner to authenticated;
