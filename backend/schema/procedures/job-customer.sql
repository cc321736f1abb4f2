-- A job that turns out to be another customer's leaves behind what was the former one's.

create function app.jobs_move_to_customer() returns trigger
language plpgsql security definer set search_path = public, pg_temp
as $$
begin
  update job_items item set vehicle_id = null from vehicles v
  where item.job_id = new.id and v.id = item.vehicle_id and v.customer_id <> new.customer_id;
  perform app.drop_foreign_vehicles(new);

  -- What somebody has paid on stays at its price.
  if not exists (select from payments where job_id = new.id and payment_type is distinct from 'Tip') then
    delete from job_discounts where job_id = new.id and source = 'auto';
    perform app.give_back_referrals(new.id);
    perform app.reprice(new.id);
    perform app.apply_auto_discounts(new.id);
  end if;
  return null;
end $$;

create trigger move_to_customer after update of customer_id on jobs
  for each row when (old.customer_id is distinct from new.customer_id)
  execute function app.jobs_move_to_customer();

create function app.count_addresses(p_customer customers) returns int
language sql immutable
as $$ select greatest(
  jsonb_array_length(jsonb_path_query_array(p_customer.addresses, '$[*]')), (p_customer.address is not null)::int) $$;

-- Jobs without a place of their own follow their customer's address. Where it is deleted, and not corrected, they keep it.
create function app.customers_lose_address() returns trigger
language plpgsql security definer set search_path = public, pg_temp
as $$
begin
  update jobs set service_address = old.address
  where customer_id = new.id and service_address is null and location_type is distinct from 'shop';
  return null;
end $$;

create trigger lose_address after update of address on customers
  for each row when (
    old.address is distinct from new.address and app.count_addresses(new) < app.count_addresses(old)
  )
  execute function app.customers_lose_address();
