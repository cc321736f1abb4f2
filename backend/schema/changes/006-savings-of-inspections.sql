-- Whoever saves an inspection says which saving theirs goes on from.
alter table public.job_inspections add column if not exists saving uuid not null default gen_random_uuid();
