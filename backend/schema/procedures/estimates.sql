-- An estimate's life: what its customer holds or answered stays, and it becomes one job.

create function app.guard_estimate() returns trigger
language plpgsql as $$
begin
  -- The link that the customer got works for ever.
  new.public_token := coalesce(old.public_token, new.public_token);
  new.sent_at := coalesce(old.sent_at, new.sent_at);
  new.converted_to_job_id := coalesce(old.converted_to_job_id, new.converted_to_job_id);
  -- A page that is open since before conversions were one step accepts the estimate first, and gives the state back when
  -- that breaks off. It may remember an older state than the row has.
  new.status := case
    when new.converted_to_job_id is not null then 'Accepted'
    when new.status not in ('Draft', 'Sent') then new.status
    when old.status = 'Declined' or old.declined_at is not null then 'Declined'
    when new.sent_at is not null then 'Sent'
    else new.status
  end;
  return new;
end $$;

create trigger b_guard before update on proposals
  for each row when (app.by_client()) execute function app.guard_estimate();

-- An estimate that gets another customer: the link is for nobody but the former one, whose answer isn't the next one's.
create function app.hand_on_estimate() returns trigger
language plpgsql as $$
begin
  new.public_token := null;
  new.sent_at := null;
  if new.converted_to_job_id is null then
    new.declined_at := null;
    new.decline_reason := null;
    new.status := 'Draft';
  end if;
  return new;
end $$;

create trigger b_to_next before update on proposals for each row
  when (app.by_client() and old.customer_id <> new.customer_id) execute function app.hand_on_estimate();

-- The job made from an estimate has the estimate's id, so that two people who convert it make one job. The estimate is
-- locked before the job takes its number, as on the page where the customer approves.
create function app.claim_estimate() returns trigger
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  estimate proposals;
begin
  select * into estimate from proposals where id = new.id and business_id = new.business_id for update;
  if found then
    perform app.require(app.can('proposals', 'update'));
    if estimate.converted_to_job_id <> new.id then
      perform app.refuse('This estimate already became job '
        || (select app.job_ref(job_number) from jobs where id = estimate.converted_to_job_id) || '.');
    end if;
  end if;
  return new;
end $$;

create trigger b_estimate before insert on jobs
  for each row when (app.by_client()) execute function app.claim_estimate();

-- The vehicle that the customer was told, with the size that its prices are for. One that is only named becomes theirs, so that
-- the job knows its size; one that was deleted or went to somebody else since stays a name.
create function app.vehicle_of_estimate(p_job jobs, p_estimate proposals) returns uuid
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  name constant text := btrim(coalesce(p_estimate.vehicle, ''));
  has_others constant boolean := exists (select from vehicles where customer_id = p_job.customer_id);
  own uuid;
begin
  select id into own from vehicles v
    where customer_id = p_job.customer_id and case
      when p_estimate.vehicle_id is null then lower(app.vehicle_label(v)) = lower(name)
      else id = p_estimate.vehicle_id
    end
    order by created_at, id limit 1;
  if own is not null then
    update vehicles set vehicle_type = p_estimate.vehicle_type
      where id = own and coalesce(vehicle_type, '') = '' and p_estimate.vehicle_type <> '';
  -- Nobody types the dot: it stands between the name and the colour of a vehicle that was chosen, and deleted since.
  elsif p_estimate.vehicle_id is null and p_job.customer_id is not null and strpos(name, ' · ') = 0
    and (name <> '' or p_estimate.vehicle_type <> '' and not has_others) then
    -- Old readers know only year, make and model: `parseTyped` in src/shared/rules/vehicles/vehicle-info.ts.
    insert into vehicles (id, business_id, customer_id, display_name, year, model, vehicle_type, is_default)
    values (p_estimate.id, p_job.business_id, p_job.customer_id, nullif(name, ''),
      coalesce(substring(name from '^((?:19|20)\d\d) .'), ''), regexp_replace(name, '^(19|20)\d\d (?=.)', ''),
      nullif(p_estimate.vehicle_type, ''), not has_others)
    on conflict (id) do nothing returning id into own;
  end if;
  return own;
end $$;

-- Where the job is done: as the estimate says, else where all its services are. New jobs in the apps go by the same:
-- `defaultKind` in src/shared/rules/jobs/place.ts. Without an address of its own it follows its customer's.
create function app.place_job_of_estimate(p_job jobs, p_estimate proposals, p_lines jsonb) returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  shops constant uuid[] := array(select id from shops where business_id = p_job.business_id and is_active);
begin
  if cardinality(shops) > 0 and coalesce(p_estimate.location_type = 'shop', (
    select bool_and(coalesce(service.at_shop, false)) from jsonb_array_elements(p_lines) line
      left join business_services service on service.id::text = line ->> 'service_id' and business_id = p_job.business_id
    where line ->> 'service_id' is not null
  ), false) then
    update jobs set location_type = 'shop', service_address = null, shop_id = case
      when p_estimate.shop_id = any (shops) then p_estimate.shop_id
      when cardinality(shops) = 1 then shops[1]
    end where id = p_job.id;
  elsif p_estimate.service_address <> '' then
    update jobs set service_address = nullif(
      btrim(p_estimate.service_address), (select btrim(address) from customers where id = p_job.customer_id))
    where id = p_job.id;
  end if;
end $$;

-- An approval online (backend/server/customers/estimate-page.ts) and a conversion by hand make the same job: what the
-- estimate includes and the extras that were chosen, for its vehicles and at the prices that the customer was told.
create function app.fill_job_from_estimate(p_job jobs, p_estimate proposals, p_chosen text[] default '{}') returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  own_vehicle constant uuid := app.vehicle_of_estimate(p_job, p_estimate);
  offered constant jsonb := case
    when jsonb_array_length(p_estimate.items) > 0 then p_estimate.items
    -- From before estimates had lines.
    else jsonb_build_array(jsonb_build_object(
      'name', coalesce(nullif(p_estimate.service_description, ''), 'Service'), 'price', p_estimate.price))
  end;
  lines jsonb;
begin
  select jsonb_agg(line || jsonb_build_object(
      'id', null, 'unit_price', line -> 'price',
      'vehicle_id', case
        when line ->> 'vehicle_id' is null then own_vehicle
        else (select id from vehicles where id::text = line ->> 'vehicle_id' and customer_id = p_job.customer_id)
      end,
      'kind', case when line ->> 'addon_id' is null then 'service' else 'addon' end,
      'duration_minutes', (
        select duration_minutes from business_services
        where id::text = line ->> 'service_id' and business_id = p_job.business_id))
    order by position) into lines
  from jsonb_array_elements(offered) with ordinality as item (line, position)
  where line -> 'optional' is distinct from 'true' or line ->> 'id' = any (p_chosen);

  update jobs set title = p_estimate.title, title_agreed = true, notes = p_estimate.notes, vehicle = p_estimate.vehicle,
    contact_id = (select id from customer_contacts where id = p_estimate.contact_id and customer_id = p_job.customer_id),
    category = (
      select service.category from jsonb_array_elements(lines) with ordinality as item (line, position)
        join business_services service on service.id::text = line ->> 'service_id' and business_id = p_job.business_id
      order by position limit 1
    ) where id = p_job.id;
  perform app.place_job_of_estimate(p_job, p_estimate, lines);
  perform app.write_lines(p_job, coalesce(lines, '[]'));
  perform app.add_fleet_discount(p_job.id, p_estimate.fleet_discount_percent, p_estimate.id);
end $$;

create function app.link_estimate() returns trigger
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  estimate proposals;
begin
  select * into estimate from proposals where id = new.id and business_id = new.business_id;
  if found then
    perform app.fill_job_from_estimate(new, estimate);
    update proposals set status = 'Accepted', converted_to_job_id = new.id where id = new.id;
    perform app.log_job(new.id, 'created', 'Job created from proposal ' || estimate.proposal_number);
  end if;
  return null;
end $$;

create trigger link_estimate after insert on jobs
  for each row when (app.by_client()) execute function app.link_estimate();

-- Makes an estimate a job by hand, with a new customer where it has none; all of it or nothing. `p_declined` says whether
-- the person knows that its customer declined it. Answers whether there was anything to convert.
create function public.estimate_convert(p_estimate uuid, p_declined boolean, p_job jsonb, p_customer jsonb) returns boolean
language plpgsql set search_path = public, pg_temp
as $$
declare
  estimate proposals;
begin
  -- Locked, so that its customer doesn't answer meanwhile.
  select * into estimate from proposals
    where id = p_estimate and accepted_at is null and converted_to_job_id is null and (p_declined or status <> 'Declined')
    for update;
  if not found then
    return false;
  end if;
  if estimate.customer_id is null then
    insert into customers (id, full_name, last_name, phone, email, address, receive_reminders, receive_offers)
    select p_estimate, full_name, last_name, phone, email, estimate.service_address, receive_reminders, receive_offers
    from jsonb_populate_record(null::customers, p_customer)
    -- One that stands was left by a conversion that broke off, before they were one step.
    on conflict do nothing;
  end if;
  insert into jobs (id, customer_id, service_address, service_date, service_time, status, source, assigned_to,
    assigned_employee_ids)
  select p_estimate, coalesce(estimate.customer_id, p_estimate), service_address, service_date, service_time, status, source,
    assigned_to, coalesce(assigned_employee_ids, '{}')
  from jsonb_populate_record(null::jobs, p_job);
  return true;
end $$;

-- The page can't bring this line along: the number is given here.
create function app.log_new_estimate() returns trigger
language plpgsql security definer set search_path = public, pg_temp
as $$
begin
  insert into activity_log (business_id, actor_name, actor_email, entity, action, entity_id, entity_ref, message)
  values (new.business_id, app.name_of_person(new.business_id, app.email()), app.email(), 'proposal', 'created',
    new.id::text, new.proposal_number, 'Estimate ' || new.proposal_number || ' created for ' || new.customer_name
      || ' (' || app.dollars(new.price) || ')');
  return null;
end $$;

create trigger log_new after insert on proposals
  for each row when (app.by_client()) execute function app.log_new_estimate();

revoke execute on function app.vehicle_of_estimate, app.place_job_of_estimate, app.fill_job_from_estimate, estimate_convert
  from public;
grant execute on function estimate_convert to authenticated;
