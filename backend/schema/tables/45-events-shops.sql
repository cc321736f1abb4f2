-- Written by event_save and event_delete only: a series changes as a whole.
create table public.events (
  id uuid primary key default gen_random_uuid(),
  business_id text not null default app.business() references public.business_settings on delete cascade,
  created_at timestamptz not null default now(),
  title text not null,
  event_type text not null,
  tags text[] not null default '{}',
  event_date date not null,
  end_date date,
  event_time text,
  end_time text,
  all_day boolean not null default false,
  notes text,
  employee_ids uuid[] not null default '{}',
  is_private boolean not null default false,
  blocks_booking boolean not null default false,
  -- Null blocks everywhere; else "field" or the id of a shop.
  block_place text,
  customer_id uuid references public.customers on delete set null,
  vehicle_id uuid references public.vehicles on delete set null,
  repeat_rule jsonb,
  series_id uuid
);
create index on public.events (business_id, event_date);
create index on public.events (series_id);

-- What the dates of a repeating event have in common, for those still to be laid out. Single dates may differ from it.
create table app.event_series (
  id uuid primary key,
  business_id text not null references public.business_settings on delete cascade,
  event jsonb not null,
  -- Monthly series keep to this day, whatever became of their first date.
  month_day int not null,
  -- Dates up to here have been laid out. One that is missing was deleted and stays away.
  laid_to date not null,
  -- The latest change that a client sent, to know it again when its answer was lost.
  last_change jsonb
);
create index on app.event_series (business_id, laid_to);

call app.allow('select', 'events', $$(select app.can('events', 'view'))
  and (not is_private or (select app.is_manager()) or (select app.me()) = any (employee_ids))$$);

create table public.shops (
  id uuid primary key default gen_random_uuid(),
  business_id text not null default app.business() references public.business_settings on delete cascade,
  created_at timestamptz not null default now(),
  name text not null,
  address text not null,
  phone text,
  capacity_per_slot int not null default 1 check (capacity_per_slot between 1 and 20),
  is_main boolean not null default false,
  is_active boolean not null default true,
  lat double precision,
  lng double precision
);
create unique index shops_one_main on public.shops (business_id) where is_main;

call app.allow('select', 'shops');
call app.allow('insert', 'shops', '(select app.is_manager())');
call app.allow('update', 'shops', '(select app.is_manager())');
create trigger b_server_columns before insert or update on public.shops for each row
execute function app.server_columns('{"is_main": false}');
