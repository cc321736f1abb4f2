-- Who asks, for which business, and what the person may do there. Row rules and procedures use nothing else.
-- Decided in the apps, too: src/shared/rules/settings/permissions.ts, and the business's day in src/shared/rules/time/tz.ts.

-- The functions name tables that the next files make.
set check_function_bodies = off;

create function app.email() returns text
language sql stable as $$
  select lower(nullif(current_setting('request.jwt.claims', true), '')::jsonb ->> 'email')
$$;

create function app.user_id() returns uuid
language sql stable as $$
  select (nullif(current_setting('request.jwt.claims', true), '')::jsonb ->> 'sub')::uuid
$$;

-- The business that the request names in its header; null when it names none. While a live change is looked at, it is the
-- business of the row.
create function app.named_business() returns text
language sql stable as $$
  select coalesce(nullif(current_setting('app.told_business', true), ''),
    lower(nullif(current_setting('request.headers', true), '')::jsonb ->> 'x-tovrena-business'))
$$;

-- The one business that the caller's account opens, where its Owner and not the person chose how to sign in. A token holds
-- for an hour, but no longer than its session: that ends when the person signs out everywhere or chooses a new password.
create function app.only_business() returns text
language plpgsql stable security definer set search_path = public, pg_temp as $$
declare
  session constant text := nullif(current_setting('request.jwt.claims', true), '')::jsonb ->> 'session_id';
begin
  if session is null or exists (select from auth.sessions where id = session::uuid) then
    return (select only_business from app.persons where user_id = app.user_id());
  elsif coalesce(current_setting('request.headers', true), '') <> '' then
    -- Answered with 401. An empty answer or a refusal would make pages drop what they hold.
    raise sqlstate 'PT401' using message = 'This session has ended. Please sign in again.';
  end if;
  -- No business has this name. An error would hold back the live changes of everybody else.
  return '';
end $$;

-- Where the caller is active, also while the business is suspended: then the apps turn its people away, `refusalOf` in
-- src/shared/sign-in/account.ts.
create function app.own_businesses() returns text[]
language plpgsql stable security definer set search_path = public, pg_temp as $$
declare
  person constant text := app.email();
  only_one text;
begin
  if person is null then
    return '{}';
  end if;
  only_one := app.only_business();
  return array(select business_id from employees
    where lower(email) = person and is_active and business_id = coalesce(only_one, business_id));
end $$;

-- Without a header (sign-in page) it is the business opened last, else the person's only one.
create function app.business() returns text
language plpgsql stable security definer set search_path = public, pg_temp as $$
declare
  wanted text := app.named_business();
  own constant text[] := app.own_businesses();
begin
  if wanted is null then
    select open_business into wanted from app.persons where user_id = app.user_id();
    if wanted is null or wanted <> all (own) then
      wanted := case when cardinality(own) = 1 then own[1] end;
    end if;
  end if;
  return case when wanted = any (own) then wanted end;
end $$;

-- The caller's employee row in that business.
create function app.me() returns uuid
language sql stable security definer set search_path = public, pg_temp as $$
  select id from employees where business_id = app.business() and lower(email) = app.email() and is_active
$$;

-- Roles this version does not know have a Contractor's rights.
create function app.role() returns text
language sql stable security definer set search_path = public, pg_temp as $$
  select case when role in ('Owner', 'Manager', 'Technician') then role else 'Contractor' end
  from employees where id = app.me()
$$;

create function app.is_owner() returns boolean
language sql stable as $$ select coalesce(app.role() = 'Owner', false) $$;

create function app.is_manager() returns boolean
language sql stable as $$ select coalesce(app.role() in ('Owner', 'Manager'), false) $$;

-- What a role may do unless the business's settings say otherwise. Actions not named are not allowed.
create function app.default_rights(of_role text) returns jsonb
language sql immutable as $$
  select case of_role
    when 'Manager' then '{
      "jobs": {"view": true, "create": true, "update": true},
      "events": {"view": true, "create": true, "update": true},
      "customers": {"view": true, "create": true, "update": true},
      "messages": {"view": true, "send": true},
      "proposals": {"view": true, "create": true, "update": true},
      "payments": {"view": true, "create": true, "update": true},
      "giftcards": {"view": true, "create": true, "update": true},
      "misc": {"pricing": true}}'::jsonb
    when 'Technician' then '{
      "jobs": {"view": true},
      "events": {"view": true},
      "messages": {"view": true},
      "payments": {"view": true, "create": true},
      "giftcards": {"view": true},
      "misc": {"assigned_only": true}}'::jsonb
    else '{
      "jobs": {"view": true},
      "events": {"view": true},
      "messages": {"view": true},
      "misc": {"assigned_only": true}}'::jsonb
  end
$$;

create function app.role_can(business text, role text, area text, action text) returns boolean
language plpgsql stable security definer set search_path = public, pg_temp as $$
declare
  setting jsonb;
begin
  if role is null then
    return false;
  elsif role = 'Owner' then
    return action <> 'assigned_only';
  elsif area <> 'misc' and action <> 'view' and not app.role_can(business, role, area, 'view') then
    return false;
  end if;
  select role_prefs #> array[role, area, action] into setting from business_settings where business_id = business;
  if jsonb_typeof(setting) = 'boolean' then
    return setting::boolean;
  end if;
  return coalesce((app.default_rights(role) #> array[area, action])::boolean, false);
end $$;

create function app.can(area text, action text) returns boolean
language sql stable as $$ select app.role_can(app.business(), app.role(), area, action) $$;

-- The jobs the caller may read, and the same for one job. Children of jobs follow them.
create function app.all_jobs() returns boolean
language sql stable as $$ select app.can('jobs', 'view') and not app.can('misc', 'assigned_only') $$;

create function app.seen_jobs() returns setof uuid
language plpgsql stable security definer set search_path = public, pg_temp as $$
declare
  business constant text := app.business();
  person constant uuid := app.me();
begin
  if app.all_jobs() then
    return query select id from jobs where business_id = business;
  elsif app.can('jobs', 'view') then
    return query select j.id from jobs j where j.business_id = business and app.is_on_job(j, person);
  end if;
end $$;

create function app.sees_job(job uuid) returns boolean
language plpgsql stable security definer set search_path = public, pg_temp as $$
begin
  return app.can('jobs', 'view') and exists (
    select from jobs j where j.id = job and j.business_id = app.business()
      and (app.all_jobs() or app.is_on_job(j, app.me())));
end $$;

-- Customers whose jobs the caller reads.
create function app.customers_of_seen_jobs() returns setof uuid
language plpgsql stable security definer set search_path = public, pg_temp as $$
begin
  return query select distinct customer_id from app.seen_jobs() seen join jobs on id = seen
    where customer_id is not null;
end $$;

-- Whether every customer of the business is open to the caller: the customer list itself, or the names of conversations.
create function app.all_customers() returns boolean
language sql stable as $$
  select app.can('customers', 'view') or (app.can('messages', 'view') and not app.can('misc', 'assigned_only'))
$$;

-- Customers that the caller meets through jobs and events, for people without the customer list.
create function app.customers_met() returns setof uuid
language plpgsql stable security definer set search_path = public, pg_temp as $$
begin
  return query select app.customers_of_seen_jobs();
  if app.can('events', 'view') then
    return query select customer_id from events
      where business_id = app.business() and customer_id is not null
        and (not is_private or app.is_manager() or app.me() = any (employee_ids));
  end if;
end $$;

-- Whom the caller may name on a job. Somebody who was entered just now has no job yet.
create function app.knows_customer(customer uuid) returns boolean
language sql stable security definer set search_path = public, pg_temp as $$
  select app.all_customers() or customer in (select app.customers_met())
    or exists (select from customers where id = customer and created_at > now() - interval '1 day')
$$;

-- Postgres takes any text like "XYZ5" for a zone, and its own list of real ones is slow to read.
create table app.time_zones as select lower(name) as name from pg_timezone_names;
create unique index on app.time_zones (name);

-- The time zone of a business; settings that name no real zone fall back to the service's home zone.
create function app.tz(business text) returns text
language sql stable security definer set search_path = public, pg_temp as $$
  select coalesce(
    (select locale_prefs ->> 'timezone' from business_settings
      where business_id = business and lower(locale_prefs ->> 'timezone') in (select name from app.time_zones)),
    'America/New_York')
$$;

create function app.today(business text) returns date
language sql stable as $$ select (now() at time zone app.tz(business))::date $$;

reset check_function_bodies;
