create table public.jobs (
  id uuid primary key default gen_random_uuid(),
  business_id text not null default app.business() references public.business_settings on delete cascade,
  created_at timestamptz not null default now(),
  job_number int not null,
  customer_id uuid references public.customers,
  contact_id uuid references public.customer_contacts on delete set null,
  notify_contact_ids uuid[] not null default '{}',
  title text,
  category text,
  package text,
  service_id uuid references public.business_services on delete set null,
  status text default 'Quote',
  source text default 'team',
  notes text,
  service_date date,
  service_time text,
  -- Planned moments until work starts, then the recorded ones.
  start_time timestamptz,
  end_time timestamptz,
  planned_minutes int,
  location_type text not null default 'field',
  shop_id uuid references public.shops,
  service_address text,
  lat double precision,
  lng double precision,
  geocoded_address text,
  dropoff_date date,
  dropoff_time text,
  dropped_off_at timestamptz,
  picked_up_at timestamptz,
  assigned_to uuid references public.employees,
  assigned_employee_ids uuid[] not null default '{}',
  sold_by_ids uuid[] not null default '{}',
  tip_mode text,
  subtotal numeric(12, 2) not null default 0,
  addons_total numeric(12, 2) not null default 0,
  discount_total numeric(12, 2) not null default 0,
  fees_total numeric(12, 2) not null default 0,
  tax_total numeric(12, 2) not null default 0,
  total numeric(12, 2) not null default 0,
  price_override numeric(12, 2) check (price_override >= 0),
  price_override_reason text,
  deposit numeric(12, 2) not null default 0,
  balance_due numeric(12, 2) not null default 0,
  payment_status text not null default 'Unpaid',
  vehicle text,
  inspection_token text not null default gen_random_uuid()::text unique,
  created_by uuid references public.employees on delete set null,
  unique (business_id, job_number)
);
create index on public.jobs (business_id, service_date);
create index on public.jobs using gin (assigned_employee_ids);

-- A person is on the jobs that name them, and for ten minutes on one they made, so that it can be read back. There is an
-- index for each part, which one `coalesce` around them would put out of use.
create function app.is_on_job(job public.jobs, person uuid) returns boolean
language sql stable as $$
  select job.assigned_to = person or job.assigned_employee_ids @> array[person]
    or (job.created_by = person and job.created_at > now() - interval '10 minutes')
$$;

call app.allow('select', 'jobs', $$(select app.can('jobs', 'view'))
  and ((select app.all_jobs()) or app.is_on_job(jobs, (select app.me())))$$);
call app.allow('insert', 'jobs', $$(select app.can('jobs', 'create'))$$);
-- Whoever sees a job may move it along; the guard below limits them to that.
call app.allow('update', 'jobs', $$(select app.can('jobs', 'view'))
  and ((select app.all_jobs()) or app.is_on_job(jobs, (select app.me())))$$, 'true');

create function app.guard_jobs() returns trigger
language plpgsql as $$
declare
  computed constant text[] := '{job_number, created_at, created_by, inspection_token, dropped_off_at, picked_up_at,
    discount_total, fees_total, tax_total, total, balance_due, payment_status}';
  of_lines constant text[] := '{subtotal, addons_total, vehicle}';
  free text[] := '{status, start_time, end_time}';
  steps constant text[] := '{Quote, Confirmed, In Progress, Completed}';
begin
  if not app.by_client() then
    return new;
  end if;
  if tg_op = 'INSERT' then
    if new.subtotal < 0 or new.addons_total < 0 then
      perform app.refuse('A price can''t be below 0.');
    end if;
    new.job_number := null;
    new.created_at := now();
    new.created_by := app.me();
    new.inspection_token := gen_random_uuid()::text;
    new.dropped_off_at := null;
    new.picked_up_at := null;
    new.title_agreed := false;
    return new;
  end if;
  new := jsonb_populate_record(
    new, (select jsonb_object_agg(name, to_jsonb(old) -> name) from unnest(computed || of_lines) name));
  new.title_agreed := old.title_agreed and new.title is not distinct from old.title;
  -- Whoever makes a job may correct it for as long as they may price it: a save that got no answer is tried again.
  if not app.can('jobs', 'update') and not coalesce(app.can('jobs', 'create')
    and old.created_by = app.me() and old.created_at > now() - interval '10 minutes', false) then
    if app.is_manager() then
      free := free || '{tip_mode, sold_by_ids}';
    end if;
    -- Hours are told with the step that they belong to.
    if to_jsonb(new) - free <> to_jsonb(old) - free
      or new.status = old.status and (new.start_time, new.end_time) is distinct from (old.start_time, old.end_time) then
      perform app.refuse('You may not change this job.');
    end if;
    -- They work the job: it only moves on, and neither back nor out of the day.
    if new.status is distinct from old.status and not coalesce(new.status in ('In Progress', 'Completed')
      and array_position(steps, new.status)
        > array_position(steps, old.status),
      false)
    then
      perform app.refuse('You may not change this job.');
    end if;
  end if;
  return new;
end $$;
create trigger b_guard before insert or update on public.jobs for each row execute function app.guard_jobs();
create trigger c_version before update on public.jobs for each row execute function app.next_version();

-- A step is taken from the status that it starts from, so that there is one word for each. The apps have
-- the words from src/shared/rules/jobs/job-status.ts.
create function app.name_status() returns trigger
language plpgsql as $$
begin
  if coalesce(new.status, '') in ('', 'Pending') then
    new.status := 'Quote';
  elsif new.status not in ('Quote', 'Confirmed', 'In Progress', 'Completed', 'Cancelled') then
    perform app.refuse('A job has no such status.');
  end if;
  return new;
end $$;
create trigger a_status before insert or update of status on public.jobs for each row execute function app.name_status();

-- Work that is done without a plan has its day, too: else the job stands in no revenue. A phone may tell it days later.
create function app.date_work() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  new.service_date := (coalesce(new.start_time, new.end_time, now()) at time zone app.tz(new.business_id))::date;
  return new;
end $$;
create trigger c_date before insert or update of status on public.jobs for each row
when (new.service_date is null and new.status in ('In Progress', 'Completed')) execute function app.date_work();

create function app.number_job() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  new.job_number := app.next_number(new.business_id, 'job', new.job_number);
  -- Old callers send only the total.
  if new.subtotal = 0 and new.addons_total = 0 then
    new.subtotal := new.total;
  end if;
  return new;
end $$;
create trigger c_number before insert on public.jobs for each row execute function app.number_job();

create table public.job_items (
  id uuid primary key default gen_random_uuid(),
  business_id text not null default app.business() references public.business_settings on delete cascade,
  created_at timestamptz not null default now(),
  job_id uuid not null references public.jobs on delete cascade,
  sort int not null default 0,
  vehicle_id uuid references public.vehicles on delete set null,
  kind text not null check (kind in ('service', 'addon')),
  service_id uuid references public.business_services on delete set null,
  addon_id uuid references public.business_addons on delete set null,
  name text not null,
  qty int not null default 1 check (qty between 1 and 99),
  unit_price numeric(12, 2) not null default 0,
  list_price numeric(12, 2),
  regular_price numeric(12, 2),
  duration_minutes int,
  taxable boolean not null default true
);

-- The first row is the job's vehicle.
create table public.job_vehicles (
  id uuid primary key default gen_random_uuid(),
  business_id text not null default app.business() references public.business_settings on delete cascade,
  created_at timestamptz not null default now(),
  job_id uuid not null references public.jobs on delete cascade,
  vehicle_id uuid not null references public.vehicles on delete cascade,
  vehicle_type text,
  sort int not null default 0
);

-- Add-ons of jobs from before lines existed.
create table public.job_addons (
  id uuid primary key default gen_random_uuid(),
  business_id text not null default app.business() references public.business_settings on delete cascade,
  created_at timestamptz not null default now(),
  job_id uuid not null references public.jobs on delete cascade,
  name text not null,
  price numeric(12, 2)
);

create table public.job_discounts (
  id uuid primary key default gen_random_uuid(),
  business_id text not null default app.business() references public.business_settings on delete cascade,
  created_at timestamptz not null default now(),
  job_id uuid not null references public.jobs on delete cascade,
  source text not null check (source in ('auto', 'code', 'manual')),
  name text not null,
  -- Taken off the price, so positive.
  amount numeric(12, 2) not null default 0,
  discount_id uuid,
  code_id uuid,
  created_by text,
  -- Copied from the rule, so that a later change of the rule leaves the job alone.
  kind text not null default 'fixed' check (kind in ('percent', 'fixed', 'refund')),
  value numeric not null default 0,
  applies_to text not null default 'all',
  service_ids uuid[] not null default '{}',
  include_addons boolean not null default true
);

create table public.job_charges (
  id uuid primary key default gen_random_uuid(),
  business_id text not null default app.business() references public.business_settings on delete cascade,
  created_at timestamptz not null default now(),
  job_id uuid not null references public.jobs on delete cascade,
  kind text not null check (kind in ('fee', 'tax')),
  name text not null,
  mode text not null check (mode in ('fixed', 'percent')),
  value numeric not null,
  amount numeric(12, 2) not null default 0
);
create unique index job_charges_one_tax on public.job_charges (job_id) where kind = 'tax';

create table public.job_inspections (
  id uuid primary key default gen_random_uuid(),
  business_id text not null default app.business() references public.business_settings on delete cascade,
  created_at timestamptz not null default now(),
  job_id uuid not null references public.jobs on delete cascade,
  phase text not null check (phase in ('before', 'after')),
  marks jsonb not null default '[]',
  checklist jsonb not null default '{}',
  photos jsonb not null default '[]',
  customer_present boolean not null default true,
  signature_png text,
  signed_name text,
  completed_by text,
  completed_at timestamptz,
  unique (job_id, phase)
);

do $$
declare
  child text;
begin
  foreach child in array '{job_items, job_vehicles, job_addons, job_discounts, job_charges, job_inspections}'::text[] loop
    call app.allow('select', child, '(select app.all_jobs()) or job_id in (select app.seen_jobs())');
  end loop;
end $$;
call app.allow('insert', 'job_inspections', 'app.sees_job(job_id)');
-- A completed inspection is evidence and never changes.
call app.allow('update', 'job_inspections', 'completed_at is null and app.sees_job(job_id)', 'app.sees_job(job_id)');

-- Whoever goes on from a saving that isn't the last one joins theirs with it. Phones on an older version name none.
create function app.next_saving() returns trigger
language plpgsql as $$
begin
  if new.saving = old.saving then
    new.saving := gen_random_uuid();
  end if;
  return new;
end $$;
create trigger c_saving before update on public.job_inspections for each row execute function app.next_saving();

create table public.bookings (
  id uuid primary key default gen_random_uuid(),
  business_id text not null default app.business() references public.business_settings on delete cascade,
  created_at timestamptz not null default now(),
  full_name text not null,
  phone text,
  email text,
  address text,
  location_type text,
  shop_id uuid references public.shops,
  vehicle text,
  vehicle_type text,
  category text,
  package text,
  service_id uuid references public.business_services on delete set null,
  service_regular_price numeric(12, 2),
  service_date date,
  service_time text,
  subtotal numeric(12, 2) not null default 0,
  addons_total numeric(12, 2) not null default 0,
  total numeric(12, 2) not null default 0,
  deposit numeric(12, 2) not null default 0,
  addons jsonb,
  answers jsonb,
  receive_offers boolean not null default false,
  receive_reminders boolean not null default false,
  status text not null default 'Pending' check (status in ('Pending', 'Converted', 'Dismissed')),
  square_payment_id text,
  gift_card_redemption_id uuid,
  gift_card_amount numeric(12, 2),
  discount_code text,
  job_id uuid references public.jobs on delete set null
);
create index on public.bookings (business_id, created_at);

call app.allow('select', 'bookings', '(select app.is_manager())');
call app.allow('update', 'bookings', '(select app.is_manager())');
create trigger b_client_columns before update on public.bookings for each row
execute function app.client_columns('status', 'job_id');

create function app.guard_booking_status() returns trigger
language plpgsql as $$
begin
  if old.status <> 'Pending' then
    -- Only with its job itself goes the way to it.
    if new.status <> old.status or new.job_id <> old.job_id
      or new.job_id is null and old.job_id is not null and app.by_client()
      or old.status = 'Dismissed' and new.job_id is not null then
      perform app.refuse('This booking request was already ' || lower(old.status) || '.');
    end if;
  elsif new.job_id is not null and old.refund_key is not null then
    perform app.refuse('The deposit of this request is being given back. Dismiss it again to finish that.');
  elsif new.status = 'Converted' and new.job_id is null then
    perform app.refuse('This booking request has no job yet.');
  elsif new.status = 'Dismissed' and app.by_client()
    and (old.square_payment_id is not null or old.gift_card_redemption_id is not null) then
    -- A page that is open since before deposits went back.
    perform app.refuse('Its deposit has to go back. Reload the page, then dismiss it again.');
  end if;
  return new;
end $$;
create trigger c_guard before update on public.bookings for each row execute function app.guard_booking_status();

create table public.proposals (
  id uuid primary key default gen_random_uuid(),
  business_id text not null default app.business() references public.business_settings on delete cascade,
  created_at timestamptz not null default now(),
  proposal_number text not null,
  customer_id uuid references public.customers,
  customer_name text not null default '',
  customer_phone text,
  customer_email text,
  vehicle text,
  vehicle_id uuid references public.vehicles on delete set null,
  title text,
  notes text,
  items jsonb not null default '[]' check (jsonb_typeof(items) = 'array' and jsonb_array_length(items) <= 40),
  valid_until date,
  service_description text not null default '',
  price numeric(12, 2) not null default 0,
  status text not null default 'Draft',
  public_token text unique,
  sent_at timestamptz,
  accepted_at timestamptz,
  accepted_total numeric(12, 2),
  deposit_amount numeric(12, 2),
  signature_png text,
  selected_options jsonb,
  declined_at timestamptz,
  decline_reason text,
  converted_to_job_id uuid references public.jobs on delete set null
);
create index on public.proposals (business_id, created_at);

call app.allow('select', 'proposals', $$(select app.can('proposals', 'view'))$$);
call app.allow('insert', 'proposals', $$(select app.can('proposals', 'create'))$$);
-- What a customer approved on the estimate page is an agreement and never changes.
call app.allow('update', 'proposals', $$accepted_at is null and (select app.can('proposals', 'update'))$$);

-- The customer's own decision on the estimate page.
create trigger b_server_columns before insert or update on public.proposals for each row
execute function app.server_columns('{
  "accepted_at": null, "accepted_total": null, "deposit_amount": null, "signature_png": null,
  "selected_options": null, "declined_at": null, "decline_reason": null}');
create trigger c_version before update on public.proposals for each row execute function app.next_version();

create function app.number_proposal() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  number constant text := app.next_number(new.business_id, 'estimate');
begin
  new.proposal_number := 'EST-' || lpad(number, greatest(4, length(number)), '0');
  return new;
end $$;
create trigger c_number before insert on public.proposals for each row
when (coalesce(new.proposal_number, '') = '') execute function app.number_proposal();
