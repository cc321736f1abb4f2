create table public.time_entries (
  id uuid primary key default gen_random_uuid(),
  business_id text not null default app.business() references public.business_settings on delete cascade,
  created_at timestamptz not null default now(),
  employee_id uuid not null references public.employees,
  clock_in timestamptz not null,
  clock_out timestamptz check (clock_out >= clock_in),
  auto_closed boolean not null default false,
  estimated boolean not null default false,
  approved_at timestamptz,
  source text,
  -- Readable through time_entry_rates only; see the grants at the end.
  hourly_rate numeric(12, 2)
);
create unique index time_entries_one_open on public.time_entries (employee_id) where clock_out is null;
create index on public.time_entries (business_id, clock_in);

call app.allow('select', 'time_entries', '(select app.is_manager()) or employee_id = (select app.me())');
call app.allow('insert', 'time_entries', '(select app.is_manager())');
call app.allow('update', 'time_entries', '(select app.is_manager())');
call app.allow('delete', 'time_entries', '(select app.is_manager())');

create table public.time_breaks (
  id uuid primary key default gen_random_uuid(),
  business_id text not null default app.business() references public.business_settings on delete cascade,
  created_at timestamptz not null default now(),
  time_entry_id uuid not null references public.time_entries on delete cascade,
  start_at timestamptz not null,
  end_at timestamptz
);
create unique index time_breaks_one_open on public.time_breaks (time_entry_id) where end_at is null;
call app.allow('select', 'time_breaks', $$(select app.is_manager())
  or time_entry_id in (select id from public.time_entries where employee_id = (select app.me()))$$);

create table public.time_entry_edits (
  id uuid primary key default gen_random_uuid(),
  business_id text not null default app.business() references public.business_settings on delete cascade,
  created_at timestamptz not null default now(),
  -- No foreign key: the log outlives the shift.
  time_entry_id uuid not null,
  kind text not null,
  action text not null check (action in ('insert', 'update', 'delete')),
  before jsonb,
  after jsonb,
  by_email text
);
create index on public.time_entry_edits (time_entry_id);
call app.allow('select', 'time_entry_edits', '(select app.is_manager())');

create table public.job_work_sessions (
  id uuid primary key default gen_random_uuid(),
  business_id text not null default app.business() references public.business_settings on delete cascade,
  created_at timestamptz not null default now(),
  job_id uuid not null references public.jobs on delete cascade,
  employee_id uuid not null references public.employees,
  started_at timestamptz not null,
  ended_at timestamptz,
  -- As they stood when the work started.
  hourly_rate numeric(12, 2),
  commission_pct numeric(6, 2),
  source text,
  edited boolean not null default false
);
create index on public.job_work_sessions (business_id, started_at);
call app.allow('select', 'job_work_sessions', '(select app.is_manager())');
call app.allow('update', 'job_work_sessions', '(select app.is_manager())');
create trigger b_client_columns before update on public.job_work_sessions for each row
execute function app.client_columns('started_at', 'ended_at', 'estimated');

create table public.job_pay (
  id uuid primary key default gen_random_uuid(),
  business_id text not null default app.business() references public.business_settings on delete cascade,
  created_at timestamptz not null default now(),
  job_id uuid not null references public.jobs on delete cascade,
  employee_id uuid not null references public.employees,
  hourly_rate numeric(12, 2),
  tip_amount numeric(12, 2),
  commission_pct numeric(6, 2),
  sale_commission_pct numeric(6, 2),
  unique (job_id, employee_id)
);
call app.allow('select', 'job_pay', '(select app.is_manager())');
call app.allow('insert', 'job_pay', '(select app.is_manager())');
call app.allow('update', 'job_pay', '(select app.is_manager())');
call app.allow('delete', 'job_pay', '(select app.is_manager())');

create table public.job_item_commissions (
  job_item_id uuid primary key references public.job_items on delete cascade,
  business_id text not null default app.business() references public.business_settings on delete cascade,
  created_at timestamptz not null default now(),
  commission_pct numeric(6, 2) not null
);
call app.allow('select', 'job_item_commissions', '(select app.is_manager())');

-- Jobs that were left "In Progress".
create table public.job_alerts (
  id uuid primary key default gen_random_uuid(),
  business_id text not null default app.business() references public.business_settings on delete cascade,
  created_at timestamptz not null default now(),
  job_id uuid not null references public.jobs on delete cascade,
  resolved_at timestamptz
);
create unique index job_alerts_one_open on public.job_alerts (job_id) where resolved_at is null;
call app.allow('select', 'job_alerts', '(select app.is_manager())');

create table public.drive_legs (
  id uuid primary key default gen_random_uuid(),
  business_id text not null default app.business() references public.business_settings on delete cascade,
  created_at timestamptz not null default now(),
  employee_id uuid not null references public.employees,
  job_id uuid references public.jobs on delete set null,
  kind text not null check (kind in ('omw', 'return')),
  day date not null,
  sent_at timestamptz not null default now(),
  minutes int,
  miles numeric(6, 1),
  from_lat double precision,
  from_lng double precision,
  to_text text
);
create index on public.drive_legs (business_id, day);
call app.allow('select', 'drive_legs', '(select app.is_manager()) or employee_id = (select app.me())');

create table public.pay_reports (
  id uuid primary key default gen_random_uuid(),
  business_id text not null default app.business() references public.business_settings on delete cascade,
  created_at timestamptz not null default now(),
  employee_id uuid not null references public.employees,
  week_start date not null check (extract(isodow from week_start) = 1),
  -- json and not jsonb: the order of the keys is part of the report.
  data json not null,
  version int not null default 1,
  reported_at timestamptz not null default now(),
  reported_by text not null,
  unique (employee_id, week_start)
);
create index on public.pay_reports (business_id, week_start);
call app.allow('select', 'pay_reports', '(select app.is_manager()) or employee_id = (select app.me())');
