-- Jobs tell two packages of one name apart by the category, also once the service is deleted. New lines bring it along since
-- some time. What has no package is called by its category, and jobs from before lines have their list of work from it.
update public.jobs set category = service.category
from public.business_services service
where service.id = jobs.service_id and jobs.category is distinct from service.category and jobs.package <> ''
  and (coalesce(jobs.category, '') = '' or exists (select from public.job_items where job_id = jobs.id));
