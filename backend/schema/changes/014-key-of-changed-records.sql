-- Some databases have this table with the id alone as its key, and it misses one of two records that share theirs.
alter table public.changed_records drop constraint changed_records_pkey, add primary key (id, kind);

insert into public.changed_records (id, business_id, kind, changed_at)
select id, business_id, 'jobs', created_at from public.jobs
union all select id, business_id, 'events', created_at from public.events
union all select id, business_id, 'customers', created_at from public.customers
on conflict do nothing;
