-- Whether the system had to guess when the work ended. What ended or began before it looked stays as it was paid: neither.
alter table public.job_work_sessions add column if not exists estimated boolean;
alter table public.job_work_sessions alter column estimated set default false;
create index if not exists job_work_sessions_ended_idx on public.job_work_sessions (business_id, ended_at);
