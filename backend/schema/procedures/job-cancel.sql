-- A cancelled job keeps its price, but what stands behind it is free again: uses of codes, the referral of its customer and
-- the rewards that it had taken. Restored, it takes them again by the rules of the first time, though a code may have ended
-- since; a line whose discount isn't free any more goes.
-- A deposit stays with the job until somebody refunds it (card-refunds.sql); src/shared/rules/money/job-balance.ts tells so.

create function app.refuse_cancelled(p_job jobs) returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
begin
  if p_job.status = 'Cancelled' then
    perform app.refuse('This job was cancelled. Restore it first.');
  end if;
end $$;

-- A link to pay it would take no money.
create function app.ask_for_money() returns trigger
language plpgsql security definer set search_path = public, pg_temp
as $$
begin
  perform app.refuse_cancelled(jobs) from jobs where id = new.job_id;
  return new;
end $$;

create trigger e_cancelled before insert on invoices
  for each row when (app.by_client() and new.public_token is not null) execute function app.ask_for_money();

create function app.take_discounts_again(p_job jobs) returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  line job_discounts;
  is_free boolean;
  has_lost boolean := false;
begin
  perform app.refer_again(p_job);
  for line in
    select * from job_discounts where job_id = p_job.id and (source = 'code' or referral_id is not null)
    order by code_id, created_at, id
  loop
    if line.source = 'code' then
      is_free := line.code_id is null or app.take_code_use(p_job, line.code_id);
    else
      is_free := exists (
        select from customer_referrals where id = line.referral_id and job_id = p_job.id and status <> 'cancelled'
      ) or app.take_reward(p_job.id, line.referral_id);
    end if;
    if not is_free then
      delete from job_discounts where id = line.id;
      perform app.log_job(p_job.id, 'updated', 'Discount removed — ' || line.name || ': no longer free after the job was cancelled');
      has_lost := true;
    end if;
  end loop;
  if has_lost then
    perform app.reprice(p_job.id);
  end if;
end $$;

create function app.jobs_give_back() returns trigger
language plpgsql security definer set search_path = public, pg_temp
as $$
begin
  if new.status = 'Cancelled' then
    update discount_code_uses set released_at = now() where job_id = new.id and released_at is null;
    update customer_referrals set status = 'cancelled' where job_id = new.id and status = 'pending';
    perform app.give_back_rewards(new.id);
  else
    perform app.take_discounts_again(new);
  end if;
  return null;
end $$;

create trigger give_back after update of status on jobs
  for each row when ((old.status = 'Cancelled') is distinct from (new.status = 'Cancelled'))
  execute function app.jobs_give_back();

revoke execute on function app.refuse_cancelled, app.take_discounts_again from public;
