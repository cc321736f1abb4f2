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
  update customer_contacts contact set phone = coalesce(contact.phone, p_phone), email = coalesce(contact.email, p_email)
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
      select business_id, id, app.customer_name(c), phone, email, true, 1 from customers c
      where id = p_customer.id and app.customer_name(c) <> '';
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

-- The number joins the customer's own, behind the main one.
create function app.add_phone(p_customer uuid, p_phone text) returns void
language sql security definer set search_path = public, pg_temp
as $$
  update customers c set
    phone = coalesce(nullif(btrim(phone), ''), p_phone),
    phones = case
      when listed = '[]' and btrim(phone) <> '' then jsonb_build_array(jsonb_build_object('label', null, 'number', phone))
      else listed
    end || jsonb_build_object('label', null, 'number', p_phone)
  from (select id, jsonb_path_query_array(phones, '$[*] ? (@.number like_regex "[^ ]")') as listed from customers) book
  where c.id = p_customer and book.id = c.id and app.phone_key(p_phone) <> all (app.phones_of(c))
$$;

create function app.name_booker() returns trigger
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  customer customers := app.customer_without_contact(new.job_id);
  phone constant text := nullif(btrim(new.phone), '');
  is_customer constant boolean := app.same_person(new.full_name, app.customer_name(customer));
begin
  if is_customer and customer.customer_type <> 'business' then
    perform app.add_phone(customer.id, phone);
    customer := app.customer_without_contact(new.job_id);
  end if;
  if customer.id is not null and (not is_customer or phone is not null and not app.same_phone(phone, customer.phone)) then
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
    and not app.same_person(new.customer_name, app.customer_name(customer)) then
    perform app.name_contact(
      new.converted_to_job_id, customer, new.customer_name, new.customer_phone, nullif(btrim(new.customer_email), ''));
  end if;
  return null;
end $$;

create trigger name_estimated after update of converted_to_job_id on proposals
  -- The job of an estimate has its id.
  for each row when (new.converted_to_job_id = new.id and old.converted_to_job_id is null)
  execute function app.name_estimated();

-- Contacts who are reached at the customer's number or mail address follow its correction. One that is merely taken away, or
-- no longer the main one, is still theirs.
create function app.correct_contacts() returns trigger
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  numbers constant text[] := app.phones_of(new);
  gone constant text[] := array(select unnest(app.phones_of(old)) except select unnest(numbers));
  added constant text[] := array(select unnest(numbers) except select unnest(app.phones_of(old)));
  former text := btrim(old.phone);
  corrected text := btrim(new.phone);
begin
  if app.same_phone(former, corrected) and cardinality(gone) = 1 and cardinality(added) = 1 then
    former := gone[1];
    select entry ->> 'number' into corrected from jsonb_path_query(new.phones, '$[*]') entry
      where app.phone_key(entry ->> 'number') = added[1] limit 1;
  end if;
  if former <> '' and corrected <> '' and not app.same_phone(former, corrected)
    and not coalesce(app.phone_key(former) = any (numbers), false)
    -- One that they had already only moves up.
    and not coalesce(app.phone_key(corrected) = any (app.phones_of(old)), false) then
    update customer_contacts set phone = corrected where customer_id = new.id and app.same_phone(phone, former);
  end if;

  if btrim(old.email) <> '' and btrim(new.email) <> '' and lower(old.email) <> lower(new.email)
    and not new.emails @> jsonb_build_array(
      jsonb_build_object('email', old.email), jsonb_build_object('email', new.email))
    and not coalesce(old.emails, '[]') @> jsonb_build_array(jsonb_build_object('email', new.email)) then
    update customer_contacts set email = new.email
      where customer_id = new.id and lower(btrim(email)) = lower(btrim(old.email));
  end if;
  return null;
end $$;

create trigger correct_contacts after update of phone, phones, email on customers
  for each row when ((old.phone, old.phones, old.email) is distinct from (new.phone, new.phones, new.email))
  execute function app.correct_contacts();

revoke execute on function app.name_contact, app.customer_without_contact, app.add_phone from public;
