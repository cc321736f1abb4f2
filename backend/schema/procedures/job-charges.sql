-- Tax and fees on a job.
--
-- Procedures that add a row take its id as `p_id`, here and wherever money moves: a call repeated after a lost answer
-- changes nothing and answers as the first; only a fee or a discount by hand becomes what the last call says. What is gone
-- already can be removed again.
-- Checked in the apps, too: src/shared/rules/money/tax.ts and fees.ts beside it.

create function public.job_tax_set(p_job uuid, p_rate numeric) returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  job jobs := app.job_to_change(p_job);
begin
  perform app.require(app.can('jobs', 'update'));
  if p_rate is null then
    delete from job_charges where job_id = p_job and kind = 'tax';
  elsif p_rate not between 0 and 30 then
    perform app.refuse('The tax rate must be between 0 and 30 %.');
  else
    update job_charges set value = p_rate where job_id = p_job and kind = 'tax';
    if not found then
      insert into job_charges (business_id, job_id, kind, name, mode, value, amount)
      values (job.business_id, p_job, 'tax', 'Tax', 'percent', p_rate, 0);
    end if;
  end if;
  perform app.reprice(p_job);
end $$;

create function public.job_charge_add(p_job uuid, p_name text, p_mode text, p_value numeric, p_id uuid default null)
returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  job jobs := app.job_to_change(p_job);
begin
  perform app.require(app.can('jobs', 'update') or app.may_price_new(job));
  if coalesce(length(trim(p_name)), 0) not between 1 and 60 then
    perform app.refuse('Name the fee in at most 60 characters.');
  elsif p_mode is null or p_mode not in ('fixed', 'percent') or p_value is null or p_value < 0
    or (p_mode = 'percent' and p_value > 100) then
    perform app.refuse('Enter a valid amount.');
  end if;
  update job_charges set name = trim(p_name), mode = p_mode, value = p_value
    where id = p_id and job_id = p_job and kind = 'fee';
  if not found then
    insert into job_charges (id, business_id, job_id, kind, name, mode, value, amount, created_at)
    values (coalesce(p_id, gen_random_uuid()), job.business_id, p_job, 'fee', trim(p_name), p_mode, p_value, 0,
      clock_timestamp());
  end if;
  perform app.reprice(p_job);
end $$;

create function public.job_charge_remove(p_line uuid, p_reason text) returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  line job_charges;
begin
  perform app.require(app.can('jobs', 'update'));
  select * into line from job_charges where id = p_line and business_id = app.business()
    -- What a refund took off the charges from the site can't be charged again.
    and (kind = 'fee' or kind = 'site' and amount > 0);
  if not found then
    return;
  end if;
  perform app.job_to_change(line.job_id);
  delete from job_charges where id = p_line;
  if not found then
    return;
  end if;
  perform app.reprice(line.job_id);
  perform app.log_job(line.job_id, 'updated',
    'Fee removed — ' || line.name || coalesce(': ' || nullif(trim(p_reason), ''), ''));
end $$;

revoke execute on function job_tax_set, job_charge_add, job_charge_remove from public;
grant execute on function job_tax_set, job_charge_add, job_charge_remove to authenticated;
