-- The usual percent of each person on a job, as it stood when the job was completed; null for those who had none.
create table public.job_commissions (
  job_id uuid not null references public.jobs on delete cascade,
  employee_id uuid not null references public.employees,
  business_id text not null references public.business_settings on delete cascade,
  created_at timestamptz not null default now(),
  commission_pct numeric(6, 2),
  primary key (job_id, employee_id)
);

-- Until now a completed job went by today's percent.
insert into public.job_commissions (job_id, employee_id, business_id, commission_pct)
select job.id, person.id, job.business_id, pay.commission_pct
from public.jobs job
  join public.employees person on person.id = any (job.assigned_employee_ids || job.assigned_to)
  left join public.employee_pay pay on pay.employee_id = person.id
where job.status = 'Completed';
