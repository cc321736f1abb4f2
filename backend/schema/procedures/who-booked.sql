-- Who is behind a job is not always the customer whose record it came to: couples share a mail address, people get another
-- phone. They become a contact of the customer and of the job, which then reaches them at the number that they gave.
-- Whom a job reaches: src/shared/rules/customers/contacts.ts.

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

create function app.same_phone(p_phone text, p_other text) returns boolean
language plpgsql immutable
as $$
begin
  return coalesce(app.e164(p_phone), regexp_replace(p_phone, '[^\d+]', '', 'g'))
    is not distinct from coalesce(app.e164(p_other), regexp_replace(p_other, '[^\d+]', '', 'g'));
end $$;

create function app.name_contact(p_job uuid, p_customer customers, p_name text, p_phone text, p_email text) returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  known uuid;
begin
  -- Two requests at once wait for each other, and open lists of contacts are read again.
  update customers set version = version where id = p_customer.id;
  update customer_contacts contact set phone = coalesce(contact.phone, p_phone)
    where id = (
      select id from customer_contacts
      where customer_id = p_customer.id and app.same_person(p_name, name)
        and (phone is null or p_phone is null or app.same_phone(p_phone, phone))
      order by phone is null, is_main desc, sort limit 1
    )
    returning id into known;
  if not found then
    -- A company without contacts is reached itself, and its other jobs go on doing so.
    if p_customer.customer_type = 'business'
      and not exists (select from customer_contacts where customer_id = p_customer.id) then
      insert into customer_contacts (business_id, customer_id, name, phone, email, is_main, sort)
      select business_id, id, full_name, phone, email, true, 1 from customers
      where id = p_customer.id and btrim(full_name) <> '';
    end if;
    insert into customer_contacts (business_id, customer_id, name, phone, email, sort)
    select p_customer.business_id, p_customer.id, btrim(p_name), coalesce(p_phone, p_customer.phone),
      coalesce(p_email, p_customer.email), coalesce(max(sort), 0) + 1
    from customer_contacts where customer_id = p_customer.id
    returning id into known;
  end if;
  update jobs set contact_id = known where id = p_job;
end $$;

create function app.customer_without_contact(p_job uuid) returns customers
language sql stable security definer set search_path = public, pg_temp
as $$ select c.* from jobs j join customers c on c.id = j.customer_id where j.id = p_job and j.contact_id is null $$;

create function app.name_booker() returns trigger
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  customer constant customers := app.customer_without_contact(new.job_id);
  phone constant text := nullif(btrim(new.phone), '');
begin
  if customer.id is not null and (not app.same_person(new.full_name, customer.full_name)
    or phone is not null and not app.same_phone(phone, customer.phone)) then
    perform app.name_contact(new.job_id, customer, new.full_name, phone, nullif(btrim(new.email), ''));
  end if;
  return null;
end $$;

create trigger name_booker after update of job_id on bookings
  for each row when (new.job_id is not null and new.job_id is distinct from old.job_id)
  execute function app.name_booker();

-- An estimate may be written for somebody else than its customer. It is older than the job: a new name alone, or a new
-- number, may be a correction of the customer's since.
create function app.name_estimated() returns trigger
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  customer constant customers := app.customer_without_contact(new.converted_to_job_id);
begin
  if customer.id is not null and new.customer_phone <> '' and not app.same_phone(new.customer_phone, customer.phone)
    and not app.same_person(new.customer_name, customer.full_name) then
    perform app.name_contact(
      new.converted_to_job_id, customer, new.customer_name, new.customer_phone, new.customer_email);
  end if;
  return null;
end $$;

create trigger name_estimated after update of converted_to_job_id on proposals
  for each row when (new.converted_to_job_id is not null and old.converted_to_job_id is null)
  execute function app.name_estimated();

revoke execute on function app.name_contact, app.customer_without_contact from public;
