-- When each job, event and customer was changed last. Open pages follow this table, which keeps deleted ones too.
create table public.changed_records (
  id uuid not null,
  business_id text not null references public.business_settings on delete cascade,
  kind text not null,
  changed_at timestamptz not null default now(),
  -- Whoever becomes a customer with their first job shares its id.
  primary key (id, kind)
);
create index on public.changed_records (business_id, changed_at);

insert into public.changed_records (id, business_id, kind, changed_at)
select id, business_id, 'jobs', created_at from public.jobs
union all select id, business_id, 'events', created_at from public.events
union all select id, business_id, 'customers', created_at from public.customers;
