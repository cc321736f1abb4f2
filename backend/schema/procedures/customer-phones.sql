-- What a phone number is, and who has it now. The apps decide it, too: src/shared/rules/values/phone.ts and
-- src/shared/rules/customers/phones.ts. The cases in customer-phones.test.ts hold for both.

-- The same for one number however it is written; null for what is none.
create function app.phone_key(p_phone text) returns text
language sql immutable
as $$
  select case
    when number ~ '^\d{10}$' then '+1' || number
    when number ~ '^\+?1\d{10}$' then '+' || ltrim(number, '+')
    -- With another country's code, however many digits follow.
    when number ~ '^\+[2-9]\d{6,14}$' then number
  end
  from regexp_replace(p_phone, '[^\d+]', '', 'g') number
$$;

-- The form a phone is texted in; null when it can't be: only country code 1 can.
create function app.e164(p_phone text) returns text
language sql immutable
as $$ select case when number like '+1%' then number end from app.phone_key(p_phone) number $$;

-- The customer's own numbers, the main one first. Where only that was corrected, it replaces the first of the list.
create function app.phones_of(p_customer customers) returns text[]
language sql immutable
as $$
  with main as (
    select coalesce(app.phone_key(p_customer.phone), btrim(p_customer.phone), '') as number
  ), listed as (
    select place, coalesce(app.phone_key(entry ->> 'number'), btrim(entry ->> 'number')) as number
    from jsonb_path_query(p_customer.phones, '$[*]') with ordinality list (entry, place)
    where btrim(entry ->> 'number') <> ''
  ), known as (
    select 0 as place, number from main
    union all
    select place, l.number from listed l, main
    where l.number <> main.number and (main.number = '' or main.number in (select number from listed)
      or place > (select min(place) from listed))
  )
  select coalesce(array_agg(app.phone_key(number) order by place) filter (where app.phone_key(number) is not null), '{}')
  from known
$$;

-- The customers who have the number now: `nearness` is 1 for a main number, 2 for a further one, 3 for that of a contact.
create function app.who_has(p_business text, p_phone text)
returns table (customer_id uuid, nearness int, created_at timestamptz)
language sql stable set search_path = public, pg_temp
as $$
  select c.id, case when (app.phones_of(c))[1] = number then 1 else 2 end, c.created_at
  from app.phone_key(p_phone) number, customers c
  where c.business_id = p_business
    -- Most customers are ruled out without a look at each of their numbers.
    and regexp_replace(concat(c.phone, ' ', c.phones), '\D', '', 'g') like '%' || ltrim(right(number, 10), '+') || '%'
    and number = any (app.phones_of(c))
  union all
  select c.customer_id, 3, c.created_at from customer_contacts c
  where c.business_id = p_business and app.phone_key(c.phone) = app.phone_key(p_phone)
$$;

-- Whose conversation the texts of a number belong to, or null. Of several who have it (a couple, two companies of one
-- person) it is the one who was written with last: an answer belongs to the conversation that it answers.
create function app.customer_with_phone(p_business text, p_phone text, p_except uuid default null) returns uuid
language sql stable set search_path = public, pg_temp
as $$
  select customer_id from app.who_has(p_business, p_phone) known
  where customer_id is distinct from p_except
  order by (select max(m.created_at) from sms_messages m
      where m.business_id = p_business and m.phone = app.phone_key(p_phone) and m.customer_id = known.customer_id)
    desc nulls last, nearness, created_at desc
  limit 1
$$;

revoke execute on function app.who_has, app.customer_with_phone from public;
grant execute on function app.customer_with_phone to service;
