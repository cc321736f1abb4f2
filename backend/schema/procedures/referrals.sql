-- Referrals: the new customer gets a discount on the job, and once that job is done, the customer who sent
-- them gets a reward on their own next job.

create function app.referral_discount(p_job uuid, p_name text, p_kind text, p_value text) returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
begin
  -- Settings may hold anything; a wrong value gives no discount and doesn't keep the job from being saved.
  if p_value ~ '^\d+(\.\d+)?$' and p_value::numeric > 0 then
    perform app.add_discount(p_job, 'auto', p_name, case p_kind when 'percent' then 'percent' else 'fixed' end,
      p_value::numeric);
  end if;
end $$;

create function public.job_referral_set(p_job uuid, p_referrer uuid) returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  job jobs := app.job_to_change(p_job);
  prefs jsonb;
  referral customer_referrals;
begin
  perform app.require(app.can('jobs', 'update'));
  select referral_prefs into prefs from business_settings where business_id = job.business_id;
  if not exists (select from customers where id = p_referrer and business_id = job.business_id) then
    perform app.refuse('Not found.');
  elsif job.customer_id is null then
    perform app.refuse('This job has no customer.');
  elsif p_referrer = job.customer_id then
    perform app.refuse('A customer can''t refer themselves.');
  elsif prefs -> 'enabled' is distinct from 'true' then
    perform app.refuse('The referral program is off.');
  end if;

  select * into referral from customer_referrals
    where referred_customer_id = job.customer_id and status <> 'cancelled' for update;
  if referral.status = 'rewarded' then
    perform app.refuse('This customer''s referral was already rewarded.');
  elsif referral.id is not null then
    update customer_referrals set referrer_customer_id = p_referrer where id = referral.id;
  else
    insert into customer_referrals (business_id, referred_customer_id, referrer_customer_id, job_id)
    values (job.business_id, job.customer_id, p_referrer, p_job);
    perform app.referral_discount(p_job, 'Referral', prefs ->> 'new_kind', prefs ->> 'new_value');
  end if;
end $$;

-- Pays waiting rewards with this new job of the referrer.
create function app.reward_referrer(p_job uuid) returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  referral record;
begin
  for referral in
    select waiting.id, settings.referral_prefs as prefs
    from jobs new_job
      join customer_referrals waiting on waiting.referrer_customer_id = new_job.customer_id
      join jobs referred on referred.id = waiting.job_id
      join business_settings settings on settings.business_id = new_job.business_id
    where new_job.id = p_job and waiting.status = 'pending' and referred.status = 'Completed'
    order by waiting.created_at, waiting.id
    for update of waiting
  loop
    perform app.referral_discount(p_job, 'Referral reward', referral.prefs ->> 'referrer_kind',
      referral.prefs ->> 'referrer_value');
    update customer_referrals set status = 'rewarded', reward_job_id = p_job where id = referral.id;
  end loop;
end $$;

-- For a job that is no longer the customer's: a reward that it had taken waits for the next one, and its customer can be
-- referred again.
create function app.give_back_referrals(p_job uuid) returns void
language sql security definer set search_path = public, pg_temp
as $$
  update customer_referrals set status = 'pending', reward_job_id = null where reward_job_id = p_job;
  delete from customer_referrals where job_id = p_job and status = 'pending';
$$;

create function app.jobs_cancel_referral() returns trigger
language plpgsql security definer set search_path = public, pg_temp
as $$
begin
  update customer_referrals set status = 'cancelled' where job_id = new.id and status = 'pending';
  return null;
end $$;

create trigger cancel_referral after update of status on jobs
  for each row when (new.status = 'Cancelled' and old.status is distinct from new.status)
  execute function app.jobs_cancel_referral();

revoke execute on function app.referral_discount, app.reward_referrer, app.give_back_referrals from public;
revoke execute on function job_referral_set from public;
grant execute on function job_referral_set to authenticated;
