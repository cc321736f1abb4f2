-- Customers: changes that wait for each other, contacts of a company, who already has a vehicle with a VIN.

-- Two changes at once wait for each other, so that the same credit isn't used twice.
create function app.lock_customer(p_customer uuid) returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
begin
  perform from customers where id = p_customer and business_id = app.business() for update;
  if not found then
    perform app.refuse('Not found.');
  end if;
end $$;

-- Makes the customer's contacts exactly this list: known ids are changed, new ones added, missing ones removed.
-- New contacts may bring their id, so that the list can be sent again after a lost answer.
create function public.customer_contacts_save(p_customer uuid, p_contacts jsonb) returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  business constant text := app.business();
  kept uuid[];
  saved int;
  main bigint;
begin
  perform app.require(app.can('customers', 'create') or app.can('customers', 'update'));
  perform app.lock_customer(p_customer);
  if jsonb_typeof(p_contacts) is distinct from 'array' then
    perform app.refuse('The contacts must be a list.');
  elsif exists (
    select from jsonb_array_elements(p_contacts) contact where coalesce(btrim(contact ->> 'name'), '') = ''
  ) then
    perform app.refuse('Every contact needs a name.');
  end if;

  select coalesce(array_agg((contact ->> 'id')::uuid) filter (where contact ->> 'id' is not null), '{}'),
    coalesce(min(place) filter (where contact -> 'is_main' = 'true'), 1)
  into kept, main
  from jsonb_array_elements(p_contacts) with ordinality list (contact, place);

  delete from customer_contacts where customer_id = p_customer and id <> all (kept);
  -- Only one contact may be main at any moment, so the old one steps back first.
  update customer_contacts set is_main = false where customer_id = p_customer and is_main;
  insert into customer_contacts as c (id, business_id, customer_id, name, role, phone, email, is_main, no_texts, sort)
  select coalesce((contact ->> 'id')::uuid, gen_random_uuid()), business, p_customer, btrim(contact ->> 'name'),
    nullif(btrim(contact ->> 'role'), ''), nullif(btrim(contact ->> 'phone'), ''),
    nullif(btrim(contact ->> 'email'), ''), place = main, contact -> 'no_texts' is not distinct from 'true', place
  from jsonb_array_elements(p_contacts) with ordinality list (contact, place)
  on conflict (id) do update set name = excluded.name, role = excluded.role, phone = excluded.phone,
    email = excluded.email, is_main = excluded.is_main, no_texts = excluded.no_texts, sort = excluded.sort
  where c.customer_id = excluded.customer_id;
  get diagnostics saved = row_count;
  if saved < jsonb_array_length(p_contacts) then
    -- An id names a contact of somebody else.
    perform app.refuse('Not found.');
  end if;
end $$;

create function public.vehicle_vin_owner(p_vin text, p_exclude uuid default null)
returns table (customer_name text, vehicle_label text)
language sql stable security definer set search_path = public, pg_temp
as $$
  select coalesce(nullif(c.full_name, ''), c.business_name, ''),
    coalesce(nullif(v.display_name, ''),
      nullif(concat_ws(' ', nullif(v.year, ''), nullif(v.make, ''), nullif(v.model, ''), nullif(v.trim, '')), ''),
      'Vehicle')
  from vehicles v
  join customers c on c.id = v.customer_id
  where v.business_id = app.business() and upper(v.vin) = upper(btrim(p_vin)) and btrim(p_vin) <> ''
    and v.id is distinct from p_exclude
  order by v.created_at, v.id
$$;

revoke execute on function app.lock_customer, public.customer_contacts_save, public.vehicle_vin_owner from public;
grant execute on function public.customer_contacts_save, public.vehicle_vin_owner to authenticated;
