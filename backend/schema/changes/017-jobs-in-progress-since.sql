-- The recorded start doesn't tell: in the console a job becomes In Progress without one.
alter table public.jobs add column if not exists in_progress_since timestamptz;

update public.jobs set in_progress_since = coalesce(
  (select min(started_at) from public.job_work_sessions where job_id = jobs.id and ended_at is null),
  least(start_time, now()))
where status = 'In Progress';
