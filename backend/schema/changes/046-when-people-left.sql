-- Jobs that are planned for later are no longer theirs.
alter table public.employees add column if not exists left_at timestamptz;

update public.employees set left_at = now() where not is_active;
