-- On a finished job: what the line was done to, once that vehicle was deleted.
alter table public.job_items add column if not exists vehicle text;
