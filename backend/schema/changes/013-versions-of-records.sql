-- Whoever changes one of these by what it holds says which version that was.
alter table public.jobs add column if not exists version int not null default 0;
alter table public.customers add column if not exists version int not null default 0;
alter table public.proposals add column if not exists version int not null default 0;
