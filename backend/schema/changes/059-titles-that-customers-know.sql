-- Whether a job's title stood on its estimate. One that staff gave it stays inside the business.
alter table public.jobs add column if not exists title_agreed boolean not null default false;

update public.jobs job set title_agreed = true from public.proposals estimate
where job.id = coalesce(estimate.converted_to_job_id, estimate.id) and job.title = estimate.title;

-- The first vehicle of an open job has the first place, also after another one was deleted.
update public.job_vehicles used set sort = used.sort - first.sort
from (select job_id, min(sort) as sort from public.job_vehicles group by job_id) first, public.jobs job
where first.job_id = used.job_id and first.sort > 0 and job.id = used.job_id
  and job.status is distinct from 'Completed' and job.status is distinct from 'Cancelled';
