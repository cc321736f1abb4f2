-- A job that turns out to be another customer's takes its services along and leaves behind what was the former one's.
-- The console tells so before it happens: src/admin/jobs/customer-change.ts.

create function app.add_fleet_discount(p_job uuid, p_percent numeric, p_id uuid) returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
begin
  if p_percent > 0 and not exists (select from job_discounts where id = p_id) then
    perform app.add_discount(p_job, 'manual', 'Fleet discount', 'percent', p_percent, p_id);
    update job_discounts set agreed = true where id = p_id;
  end if;
end $$;

-- What the customer of a job agreed on as a company.
create function public.job_fleet_discount_add(p_job uuid, p_id uuid) returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  job jobs := app.job_to_change(p_job);
begin
  perform app.require(app.is_manager() or app.may_price_new(job));
  perform app.add_fleet_discount(p_job, fleet_discount_percent, p_id)
    from customers where id = job.customer_id and customer_type = 'business';
end $$;

-- The only vehicle of the new customer takes the place of the one that the job was for.
create function app.change_vehicles(p_job jobs) returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  former constant uuid[] := array(
    select id from vehicles where customer_id <> p_job.customer_id and id in (
      select vehicle_id from job_items where job_id = p_job.id
      union select vehicle_id from job_vehicles where job_id = p_job.id));
  own constant uuid[] := array(select id from vehicles where customer_id = p_job.customer_id);
begin
  update job_items set vehicle_id = case when cardinality(former) = 1 and cardinality(own) = 1 then own[1] end
    where job_id = p_job.id and vehicle_id = any (former);
  perform app.job_vehicles_from_lines(p_job);
end $$;

-- Gives back the codes that the new customer could not have used: the former one's own, and those that they used up. Answers
-- which ones.
create function app.change_codes(p_job jobs) returns uuid[]
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  given_back constant uuid[] := array(
    select code.id from discount_codes code join job_discounts line on line.code_id = code.id
    where line.job_id = p_job.id and (
      code.scope = 'individual' and code.customer_id is distinct from p_job.customer_id
      or code.max_uses_per_customer <= (
        select count(*) from discount_code_uses
        where code_id = code.id and customer_id = p_job.customer_id and job_id <> p_job.id and released_at is null
      )
    ));
begin
  update discount_code_uses set released_at = now()
    where job_id = p_job.id and code_id = any (given_back) and released_at is null;
  update discount_code_uses set customer_id = p_job.customer_id where job_id = p_job.id and released_at is null;
  return given_back;
end $$;

-- Pages behind links show whose job it is. The former customer's links lead nowhere from now on, also where they paid: the
-- mail about that tells all of it.
create function app.part_from_customer(p_former jobs, p_next uuid) returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
begin
  update invoices set public_token = gen_random_uuid() where job_id = p_former.id and public_token is not null;
  update jobs set inspection_token = gen_random_uuid() where id = p_former.id;

  -- Who booked as one of their household has a record of their own, and their texts belong there.
  delete from customer_contacts contact
  where id = p_former.contact_id and customer_id = p_former.customer_id
    and exists (select from customers where id = contact.customer_id and customer_type <> 'business')
    and exists (select from app.who_has(business_id, phone) owner where owner.customer_id = p_next)
    and not exists (select from jobs where id <> p_former.id and contact.id = any (contact_id || notify_contact_ids));
  if found then
    -- Open lists of contacts are read again.
    update customers set version = version where id = p_former.customer_id;
  end if;
end $$;

create function app.jobs_move_to_customer() returns trigger
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  codes uuid[];
  line job_discounts;
begin
  perform app.change_vehicles(new);
  codes := app.change_codes(new);
  update invoices set customer_id = new.customer_id where job_id = new.id;
  if old.customer_id is not null then
    perform app.part_from_customer(old, new.customer_id);
  end if;

  -- What somebody has paid on stays at its price.
  if not exists (select from payments where job_id = new.id and payment_type is distinct from 'Tip') then
    delete from job_discounts where job_id = new.id and source = 'auto';
    for line in
      delete from job_discounts where job_id = new.id and (agreed or code_id = any (codes)) returning *
    loop
      perform app.log_job(new.id, 'updated', 'Discount removed — ' || line.name || ': it was the former customer''s');
    end loop;
    perform app.give_back_referrals(new.id);
    perform app.reprice(new.id);
    perform app.apply_auto_discounts(new.id);
  end if;
  return null;
end $$;

create trigger move_to_customer after update of customer_id on jobs
  for each row when (old.customer_id is distinct from new.customer_id)
  execute function app.jobs_move_to_customer();

-- Whoever names a customer on a job or an estimate sees them from then on, and what they have: nobody names a stranger.
create function app.name_known_customer() returns trigger
language plpgsql as $$
begin
  if new.customer_id is distinct from old.customer_id and not app.knows_customer(new.customer_id)
    -- An estimate that a colleague wrote becomes a job all the same.
    and not exists (select from public.proposals where id = new.id and customer_id = new.customer_id) then
    raise foreign_key_violation using message = 'Not found.';
  end if;
  return new;
end $$;

create trigger b_known_customer before insert or update on jobs
  for each row when (new.customer_id is not null and app.by_client()) execute function app.name_known_customer();
create trigger b_known_customer before insert or update on proposals
  for each row when (new.customer_id is not null and app.by_client()) execute function app.name_known_customer();

create function app.has_address(p_customer customers, p_address text) returns boolean
language sql immutable
as $$ select coalesce(p_customer.addresses, '[]') @> jsonb_build_array(jsonb_build_object('address', p_address)) $$;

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
    old.address is distinct from new.address and not app.has_address(new, old.address)
    -- Another one of theirs took its place. A new text is a correction, whatever was deleted along with it.
    and (new.address is null or app.has_address(old, new.address))
  )
  execute function app.customers_lose_address();

revoke execute on function app.add_fleet_discount, app.change_vehicles, app.change_codes, app.part_from_customer,
  job_fleet_discount_add from public;
grant execute on function job_fleet_discount_add to authenticated;
