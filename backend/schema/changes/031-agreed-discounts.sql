-- What a company's agreement takes off a job leaves it when the job turns out to be somebody else's.
alter table public.job_discounts add column if not exists agreed boolean not null default false;

-- Until now only its name told.
update public.job_discounts line set agreed = true
from public.jobs job join public.customers customer on customer.id = job.customer_id
where job.id = line.job_id and customer.customer_type = 'business' and line.source = 'manual' and line.kind = 'percent'
  and line.name = 'Fleet discount';
