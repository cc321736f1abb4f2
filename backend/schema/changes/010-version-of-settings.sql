-- Whoever changes a part of a column says which version the rest of it is from.
alter table public.business_settings add column if not exists version int not null default 0;
