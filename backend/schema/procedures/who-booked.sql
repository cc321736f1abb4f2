-- Who made an online request that becomes a job.

create function app.name_words(p_name text) returns text[]
language sql immutable
as $$
  select array_remove(regexp_split_to_array(
    regexp_replace(normalize(lower(p_name), nfd), '[\u0300-\u036f''’]', '', 'g'), '[\s.,&/]+'), '')
$$;

-- People write their name in many ways: "Smith, bob" and "Bob J. Smith" are one person, as are "Bob & Jane Smith" and either
-- of them.
create function app.same_person(p_name text, p_other text) returns boolean
language sql immutable
as $$
  select name <@ other or other <@ name
  from (select app.name_words(p_name) as name, app.name_words(p_other) as other) words
$$;

-- A number that was left out says nothing against it.
create function app.same_phone(p_phone text, p_other text) returns boolean
language sql immutable
as $$
  select p_phone is null
    or coalesce(app.e164(p_phone), p_phone) is not distinct from coalesce(app.e164(p_other), btrim(p_other))
$$;

-- Who books is not always the customer whose mail address it is: couples share one, and people get another phone. They become
-- a contact of the customer and of the job, which then reaches them at the number that they gave.
create function app.name_booker() returns trigger
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  given constant text := nullif(btrim(new.phone), '');
  customer customers;
  booker uuid;
begin
  -- The write makes two requests of one customer wait for each other, and lists of contacts that are open be read again. The
  -- customer also takes over what was texted with this number so far.
  update customers set phone = customers.phone
    where id = (select customer_id from jobs where id = new.job_id and contact_id is null)
    returning * into customer;
  if not found or app.same_person(new.full_name, customer.full_name) and app.same_phone(given, customer.phone) then
    return null;
  end if;

  update customer_contacts known set phone = coalesce(known.phone, given)
    where id = (
      select id from customer_contacts contact
      where customer_id = customer.id and app.same_person(new.full_name, name)
        and (contact.phone is null or app.same_phone(given, contact.phone))
      order by contact.phone is null, is_main desc, sort limit 1
    )
    returning id into booker;
  if not found then
    -- A company without contacts is reached itself, and its other jobs go on doing so.
    if customer.customer_type = 'business' and not exists (select from customer_contacts where customer_id = customer.id) then
      insert into customer_contacts (business_id, customer_id, name, phone, email, is_main, sort)
      values (customer.business_id, customer.id, customer.full_name, customer.phone, customer.email, true, 1);
    end if;
    insert into customer_contacts (business_id, customer_id, name, phone, email, sort)
    values (customer.business_id, customer.id, btrim(new.full_name), coalesce(given, customer.phone),
      coalesce(nullif(btrim(new.email), ''), customer.email),
      (select coalesce(max(sort), 0) + 1 from customer_contacts where customer_id = customer.id))
    returning id into booker;
  end if;
  update jobs set contact_id = booker where id = new.job_id;
  return null;
end $$;

create trigger name_booker after update of job_id on bookings
  for each row when (new.job_id is not null and new.job_id is distinct from old.job_id)
  execute function app.name_booker();
