create table public.customers (
  id uuid primary key default gen_random_uuid(),
  business_id text not null default app.business() references public.business_settings on delete cascade,
  created_at timestamptz not null default now(),
  full_name text not null default '',
  last_name text,
  business_name text,
  customer_type text not null default 'person',
  phone text,
  email text,
  address text,
  notes text,
  ein text,
  billing_address text,
  addresses jsonb not null default '[]',
  phones jsonb not null default '[]',
  emails jsonb not null default '[]',
  stage text check (stage in ('lead', 'new', 'contacted', 'existing')),
  receive_reminders boolean default true,
  receive_offers boolean default true,
  sms_marketing_opt_in boolean not null default false,
  payment_terms text check (payment_terms in ('due_on_receipt', 'net_15', 'net_30')),
  fleet_discount_percent numeric(6, 2) check (fleet_discount_percent between 0 and 100)
);
create index on public.customers (business_id, created_at);
create index on public.customers (business_id, full_name);
create index on public.customers (business_id, lower(email));

call app.allow('select', 'customers', '(select app.all_customers()) or id in (select app.customers_met())');
call app.allow('insert', 'customers', $$(select app.can('customers', 'create'))$$);
call app.allow('update', 'customers', $$(select app.can('customers', 'update'))
  or ((select app.can('jobs', 'update')) and id in (select app.customers_of_seen_jobs()))$$);
create trigger c_version before update on public.customers for each row execute function app.next_version();

create table public.customer_contacts (
  id uuid primary key default gen_random_uuid(),
  business_id text not null default app.business() references public.business_settings on delete cascade,
  created_at timestamptz not null default now(),
  customer_id uuid not null references public.customers on delete cascade,
  name text not null check (btrim(name) <> ''),
  role text,
  phone text,
  email text,
  is_main boolean not null default false,
  no_texts boolean not null default false,
  sort int not null default 0
);
create unique index customer_contacts_one_main on public.customer_contacts (customer_id) where is_main;

call app.allow('select', 'customer_contacts',
  '(select app.all_customers()) or customer_id in (select app.customers_met())');

create table public.vehicles (
  id uuid primary key default gen_random_uuid(),
  business_id text not null default app.business() references public.business_settings on delete cascade,
  created_at timestamptz not null default now(),
  customer_id uuid not null references public.customers on delete cascade,
  is_default boolean not null default false,
  vehicle_class text,
  display_name text,
  year text,
  make text default '',
  model text,
  trim text,
  vin text,
  hin text,
  tail_number text,
  stored_at text,
  license_plate text,
  color text,
  notes text,
  vehicle_type text,
  extra_plates text[] not null default '{}',
  stock_numbers text[] not null default '{}',
  vin_decoded jsonb
);
create index on public.vehicles (business_id, upper(vin));

call app.allow('select', 'vehicles',
  '(select app.all_customers()) or customer_id in (select app.customers_met())');
call app.allow('insert', 'vehicles', $$(select app.can('customers', 'create') or app.can('customers', 'update')
  or app.can('jobs', 'create') or app.can('jobs', 'update'))$$);
call app.allow('update', 'vehicles', $$(select app.can('customers', 'create') or app.can('customers', 'update')
  or app.can('jobs', 'create') or app.can('jobs', 'update'))$$);
call app.allow('delete', 'vehicles', $$(select app.can('customers', 'update'))$$);
