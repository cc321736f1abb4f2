-- What happened in the business. Lines are added and never changed.
create table public.activity_log (
  id uuid primary key default gen_random_uuid(),
  business_id text not null default app.business() references public.business_settings on delete cascade,
  created_at timestamptz not null default now(),
  actor_name text,
  actor_email text,
  entity text not null,
  action text not null,
  entity_id text,
  entity_ref text,
  message text not null
);
create index on public.activity_log (business_id, created_at);
create index on public.activity_log (business_id, entity, entity_id);

call app.allow('select', 'activity_log', '(select app.is_manager())');
call app.allow('insert', 'activity_log');

create function app.name_of_person(business text, mail text) returns text
language sql stable security definer set search_path = public, pg_temp as $$
  select nullif(btrim(concat_ws(' ', first_name, last_name)), '') from employees
  where business_id = business and lower(email) = lower(mail)
$$;

-- Who did it is taken from the session, whatever the client says.
create function app.stamp_activity() returns trigger
language plpgsql as $$
begin
  if app.by_client() then
    new.business_id := app.business();
    new.created_at := now();
    new.actor_email := app.email();
    new.actor_name := app.name_of_person(new.business_id, new.actor_email);
  end if;
  new.message := left(new.message, 500);
  return new;
end $$;
create trigger b_stamp before insert on public.activity_log for each row execute function app.stamp_activity();

create table app.persons (
  user_id uuid primary key references auth.users on delete cascade,
  open_business text,
  push_on boolean not null default true
);

create table app.push_devices (
  token text primary key,
  user_id uuid not null references auth.users on delete cascade,
  platform text not null,
  app text not null check (app in ('admin', 'technician')),
  business_id text,
  seen_at timestamptz not null default now()
);
