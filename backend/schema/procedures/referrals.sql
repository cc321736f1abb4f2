-- Referrals: the new customer gets a discount on the job, and once that job is done, the customer who sent
-- them gets a reward on their own next job.
-- How the apps tell of them: src/shared/rules/money/referral-text.ts.

-- Settings may hold anything; a wrong value gives no discount and doesn't keep the job from being saved.
create function app.referral_value(p_value text) returns numeric
language sql immutable
as $$ select case when p_value ~ '^\d+(\.\d+)?$' then p_value::numeric else 0 end $$;

create function app.referral_discount(p_job uuid, p_referral uuid, p_name text, p_kind text, p_value text) returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
begin
  if app.referral_value(p_value) > 0 then
    perform app.add_discount(p_job, 'auto', p_name, case p_kind when 'percent' then 'percent' else 'fixed' end,
      app.referral_value(p_value), p_referral => p_referral);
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
  perform app.refuse_cancelled(job);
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
    values (job.business_id, job.customer_id, p_referrer, p_job)
    on conflict (referred_customer_id) where status <> 'cancelled' do nothing
    returning * into referral;
    if referral.id is null then
      perform app.refuse('Somebody else has just added a referral of this customer, on another job.');
    end if;
    perform app.referral_discount(p_job, referral.id, 'Referral', prefs ->> 'new_kind', prefs ->> 'new_value');
  end if;
end $$;

-- The referral that a job lost when it was cancelled counts again, unless its customer was referred anew.
create function app.refer_again(p_job jobs) returns void
language sql security definer set search_path = public, pg_temp
as $$
  update customer_referrals set status = 'pending'
  where id = (
    select id from customer_referrals
    where job_id = p_job.id and referred_customer_id = p_job.customer_id and status = 'cancelled'
    order by created_at desc limit 1
  )
    and (select referral_prefs -> 'enabled' = 'true' from business_settings where business_id = p_job.business_id)
    and not exists (
      select from customer_referrals where referred_customer_id = p_job.customer_id and status <> 'cancelled'
    )
$$;

-- Takes a reward for a job of the referrer. False unless it waits for one.
create function app.take_reward(p_job uuid, p_referral uuid) returns boolean
language plpgsql security definer set search_path = public, pg_temp
as $$
begin
  update customer_referrals waiting set status = 'rewarded', reward_job_id = p_job
  from jobs new_job, jobs referred
  where waiting.id = p_referral and waiting.status = 'pending'
    and new_job.id = p_job and new_job.customer_id = waiting.referrer_customer_id and new_job.status <> 'Cancelled'
    and referred.id = waiting.job_id and referred.status = 'Completed';
  return found;
end $$;

-- Pays waiting rewards with a job of the referrer that is agreed and not paid on yet. It takes one in any case, and further
-- ones as long as its price bears all of them; the others wait for the next job.
create function app.reward_referrer(p_job uuid) returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  job jobs;
  prefs jsonb;
  price numeric;
  price_left numeric;
  reward numeric;
  referral uuid;
begin
  select * into job from jobs where id = p_job;
  select referral_prefs into prefs from business_settings where business_id = job.business_id;
  reward := app.referral_value(prefs ->> 'referrer_value');
  if job.status in ('Quote', 'Cancelled') or prefs -> 'enabled' is distinct from 'true' or reward = 0
    or exists (select from payments where job_id = p_job and payment_type is distinct from 'Tip') then
    return;
  end if;
  price := coalesce(job.price_override, job.subtotal + job.addons_total);
  price_left := price - job.discount_total;
  if prefs ->> 'referrer_kind' = 'percent' then
    reward := price * reward / 100;
  end if;
  for referral in
    select id from customer_referrals where referrer_customer_id = job.customer_id and status = 'pending'
    order by created_at, id
  loop
    exit when price_left <= 0
      or (price_left < reward and exists (select from customer_referrals where reward_job_id = p_job));
    if app.take_reward(p_job, referral) then
      perform app.referral_discount(p_job, referral, 'Referral reward', prefs ->> 'referrer_kind',
        prefs ->> 'referrer_value');
      price_left := price_left - reward;
    end if;
  end loop;
end $$;

create function app.jobs_agreed() returns trigger
language plpgsql security definer set search_path = public, pg_temp
as $$
begin
  perform app.reward_referrer(new.id);
  return null;
end $$;

create trigger agreed after update of status on jobs
  for each row when (old.status = 'Quote' and new.status not in ('Quote', 'Cancelled'))
  execute function app.jobs_agreed();

-- The rewards that a job had taken wait for the referrer's next one.
create function app.give_back_rewards(p_job uuid) returns void
language sql security definer set search_path = public, pg_temp
as $$
  update customer_referrals set reward_job_id = null, status = case
    when exists (select from jobs where id = customer_referrals.job_id and status = 'Cancelled') then 'cancelled'
    else 'pending'
  end
  where reward_job_id = p_job
$$;

-- For a job that is no longer the customer's: they can be referred again.
create function app.give_back_referrals(p_job uuid) returns void
language sql security definer set search_path = public, pg_temp
as $$
  select app.give_back_rewards(p_job);
  delete from customer_referrals where job_id = p_job and status = 'pending';
$$;

revoke execute on function app.referral_discount, app.refer_again, app.take_reward, app.reward_referrer,
  app.give_back_rewards, app.give_back_referrals from public;
revoke execute on function job_referral_set from public;
grant execute on function job_referral_set to authenticated;
