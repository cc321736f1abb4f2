-- The line of a referral or a reward names what it stands for, so that a job that is restored finds it again.
alter table public.job_discounts
  add column if not exists referral_id uuid references public.customer_referrals on delete set null;

with lines as (
  select id, job_id, name, row_number() over (partition by job_id, name order by created_at, id) as n
  from public.job_discounts where source = 'auto' and discount_id is null
), given as (
  select id, job_id, 'Referral' as name, row_number() over (partition by job_id order by created_at, id) as n
  from public.customer_referrals
  union all
  select id, reward_job_id, 'Referral reward', row_number() over (partition by reward_job_id order by created_at, id)
  from public.customer_referrals
)
update public.job_discounts line set referral_id = given.id
from lines join given using (job_id, name, n) where line.id = lines.id;

-- Cancelled jobs used to keep the reward that they had taken.
update public.customer_referrals set status = 'pending', reward_job_id = null
where reward_job_id in (select id from public.jobs where status = 'Cancelled');
