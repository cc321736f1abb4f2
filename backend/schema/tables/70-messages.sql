create table public.sms_messages (
  id uuid primary key default gen_random_uuid(),
  business_id text not null default app.business() references public.business_settings on delete cascade,
  created_at timestamptz not null default now(),
  -- Null for a number of no customer.
  customer_id uuid references public.customers on delete set null,
  phone text not null,
  direction text not null check (direction in ('inbound', 'outbound')),
  body text not null default '',
  status text not null,
  action text,
  sent_by uuid references public.employees,
  media jsonb,
  provider_id text
);
create index on public.sms_messages (business_id, phone, created_at);
create index on public.sms_messages (customer_id, created_at);
call app.allow('select', 'sms_messages', $$(select app.can('messages', 'view'))
  and ((select not app.can('misc', 'assigned_only')) or customer_id in (select app.customers_of_seen_jobs()))$$);

create table public.sms_opt_outs (
  business_id text not null default app.business() references public.business_settings on delete cascade,
  phone text not null,
  created_at timestamptz not null default now(),
  -- Null after the person has opted in again.
  opted_out_at timestamptz,
  primary key (business_id, phone)
);
-- What is known of numbers is read by whoever reads their texts.
call app.allow('select', 'sms_opt_outs', $$(select app.can('messages', 'view'))
  and ((select not app.can('misc', 'assigned_only')) or phone in (select phone from public.sms_messages))$$);

create table public.sms_blocks (
  business_id text not null default app.business() references public.business_settings on delete cascade,
  phone text not null,
  created_at timestamptz not null default now(),
  primary key (business_id, phone)
);
call app.allow('select', 'sms_blocks', $$(select app.can('messages', 'view'))
  and ((select not app.can('misc', 'assigned_only')) or phone in (select phone from public.sms_messages))$$);

create table public.sms_thread_flags (
  business_id text not null default app.business() references public.business_settings on delete cascade,
  thread_key text not null,
  created_at timestamptz not null default now(),
  starred boolean not null default false,
  primary key (business_id, thread_key)
);
call app.allow('select', 'sms_thread_flags', $$(select app.can('messages', 'view'))
  and ((select not app.can('misc', 'assigned_only'))
    or thread_key in (select customer::text from app.customers_of_seen_jobs() customer))$$);

create table app.sms_reads (
  employee_id uuid not null references public.employees on delete cascade,
  thread_key text not null,
  read_at timestamptz not null default now(),
  primary key (employee_id, thread_key)
);

create table public.team_messages (
  id uuid primary key default gen_random_uuid(),
  business_id text not null default app.business() references public.business_settings on delete cascade,
  created_at timestamptz not null default now(),
  sender_id uuid not null references public.employees,
  recipient_id uuid not null references public.employees,
  body text not null default '',
  media jsonb,
  read_at timestamptz
);
create index on public.team_messages (business_id, created_at);
call app.allow('select', 'team_messages',
  '(select app.is_manager()) or (select app.me()) in (sender_id, recipient_id)');

create table public.sms_campaigns (
  id uuid primary key default gen_random_uuid(),
  business_id text not null default app.business() references public.business_settings on delete cascade,
  created_at timestamptz not null default now(),
  category text not null check (category in ('informational', 'promotional')),
  body text not null,
  recipient_count int not null default 0,
  sent_count int not null default 0,
  status text not null default 'sending' check (status in ('sending', 'done')),
  -- Who gets it, or got it: the same text does not go there again within a day.
  phones text[] not null default '{}'
);
call app.allow('select', 'sms_campaigns', '(select app.is_manager())');
