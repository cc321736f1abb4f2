-- What a job costs: lines or override, less discounts, plus fees, less refunds, plus tax.
-- `app.reprice` is the one place that works it out; whoever changes a part of the price ends with it.
-- A job that moves to a shop loses its travel fee: job-place.sql.
-- In the apps: src/shared/rules/money/tax.ts, job-balance.ts and job-totals.ts beside it.

-- The job of a procedure's argument, locked so that changes of its money wait for each other. Jobs are locked with
-- "no key", which lets rows that point to the job be added meanwhile, and before anything that hangs on them.
create function app.job_to_change(p_job uuid) returns jobs
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  job jobs;
begin
  select * into job from jobs where id = p_job and business_id = app.business() for no key update;
  if not found or not app.sees_job(p_job) then
    perform app.refuse('Not found.');
  end if;
  return job;
end $$;

-- What a discount rule covers of the job's own prices, before any override; null when it covers no line. A rule for some
-- services names their prices in the catalog, and a line remembers its own. Add-ons only come along with a service that the
-- rule is for. Which rules a job lacks is told in the apps by `coversJob` in src/shared/rules/money/discount.ts.
create function app.rule_covers(p_job uuid, p_applies_to text, p_service_ids uuid[], p_include_addons boolean)
returns numeric
language sql stable security definer set search_path = public, pg_temp
as $$
  with lines as (
    select kind, priced_by, qty * unit_price as amount from job_items where job_id = p_job
    union all
    select part.kind, part.priced_by, part.amount
    from jobs j, lateral (values ('service', j.service_id, j.subtotal), ('addon', null, j.addons_total))
      as part (kind, priced_by, amount)
    where j.id = p_job and not exists (select from job_items where job_id = p_job)
  ), services as (
    select * from lines
    where kind = 'service' and (p_applies_to is distinct from 'services' or priced_by = any (p_service_ids))
  )
  select sum(amount) from (
    select amount from services
    union all
    select amount from lines
    where kind = 'addon' and p_include_addons
      and (p_applies_to is distinct from 'services' or exists (select from services))
  ) covered
$$;

-- What a job costs with its tax, from its price after discounts and fees: only the taxable lines' share of that is taxed.
-- Half a cent that a refund left in the price counts for the tax alone.
create function app.taxed(p_job uuid, p_base numeric) returns numeric
language sql stable security definer set search_path = public, pg_temp
as $$
  select coalesce((
    select round(p_base + taxes.amount, 2)
    from (
      select case
        when lines.everything > 0 and lines.taxable < lines.everything
        then p_base * lines.taxable * tax.value / (lines.everything * 100)
        else p_base * tax.value / 100
      end as amount
      from job_charges tax, (
        select coalesce(sum(qty * unit_price), 0) as everything,
               coalesce(sum(qty * unit_price) filter (where taxable), 0) as taxable
        from job_items where job_id = p_job
      ) lines
      where tax.job_id = p_job and tax.kind = 'tax'
    ) taxes
    where taxes.amount > 0
  ), trunc(p_base, 2))
$$;

-- A job without lines has one service, and nothing else remembers it: its discounts are for all that it has then.
create function app.services_deleted() returns trigger
language plpgsql security definer set search_path = public, pg_temp
as $$
begin
  update job_discounts discount set applies_to = 'all' from jobs
  where jobs.service_id = old.id and discount.job_id = jobs.id and old.id = any (discount.service_ids)
    and not exists (select from job_items where job_id = jobs.id);
  return old;
end $$;

create trigger deleted before delete on business_services for each row execute function app.services_deleted();

-- Each discount goes by the terms in its own row, whatever became of its rule. Its amount follows the lines, also after a
-- payment.
create function app.reprice(p_job uuid) returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  job jobs;
  services numeric;
  addons numeric;
  price numeric;
  remaining numeric;
  discounted numeric;
  fees numeric;
  refunded numeric := 0;
  base numeric;
  tax numeric;
  with_tax numeric;
  line job_discounts;
  covered numeric;
  off numeric;
begin
  select * into job from jobs where id = p_job for no key update;
  if not found then
    return;
  end if;

  select sum(qty * unit_price) filter (where kind = 'service'), sum(qty * unit_price) filter (where kind = 'addon')
    into services, addons from job_items where job_id = p_job;
  if exists (select from job_items where job_id = p_job) then
    services := coalesce(services, 0);
    addons := coalesce(addons, 0);
  else
    services := job.subtotal;
    addons := job.addons_total;
  end if;
  price := greatest(coalesce(job.price_override, services + addons), 0);

  remaining := price;
  for line in
    select * from job_discounts where job_id = p_job and kind <> 'refund' order by created_at, id
  loop
    if line.source = 'manual' then
      covered := price;
    else
      covered := app.rule_covers(p_job, line.applies_to, line.service_ids, line.include_addons);
      covered := case
        when covered is null then 0
        when job.price_override is null then covered
        when services + addons > 0 then round(covered * price / (services + addons), 2)
        else price
      end;
    end if;
    off := round(case line.kind when 'percent' then covered * line.value / 100 else least(line.value, covered) end, 2);
    off := greatest(least(off, remaining), 0);
    remaining := remaining - off;
    update job_discounts set amount = off where id = line.id and amount is distinct from off;
  end loop;
  discounted := price - remaining;

  update job_charges
    set amount = case mode when 'percent' then round(remaining * value / 100, 2) else value end
    where job_id = p_job and kind = 'fee';
  select coalesce(sum(amount), 0) into fees from job_charges where job_id = p_job and kind = 'fee';

  base := remaining + fees;
  for line in
    select * from job_discounts where job_id = p_job and kind = 'refund' order by created_at, id
  loop
    off := trunc(base, 2) - trunc(greatest(base - line.value, 0), 2);
    base := greatest(base - line.value, 0);
    refunded := refunded + off;
    update job_discounts set amount = off where id = line.id and amount is distinct from off;
  end loop;

  with_tax := app.taxed(p_job, base);
  tax := with_tax - trunc(base, 2);
  update job_charges set amount = tax where job_id = p_job and kind = 'tax';

  update jobs set
    subtotal = services,
    addons_total = addons,
    discount_total = discounted + refunded,
    fees_total = fees,
    tax_total = tax,
    total = with_tax
  where id = p_job;
  perform app.settle(p_job);
end $$;

-- What is paid and what is owed. Tips are money for the people, not for the job.
create function app.settle(p_job uuid) returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  paid numeric;
  agreed numeric;
  money_came_in boolean;
  money_went_back boolean;
begin
  -- Of two payments at once, the second has to count the first.
  perform from jobs where id = p_job for no key update;
  select total + app.charged_on_site(id) into agreed from jobs where id = p_job;
  select coalesce(sum(amount), 0), coalesce(bool_or(amount > 0), false), coalesce(bool_or(payment_type = 'Refund'), false)
    into paid, money_came_in, money_went_back
    from payments where job_id = p_job and payment_type is distinct from 'Tip';
  update jobs set
    balance_due = greatest(agreed - paid, 0),
    payment_status = case
      -- What is owed again after it was given back is a debt like any other.
      when paid <= 0 and money_came_in and money_went_back and (agreed <= 0.005 or status = 'Cancelled') then 'Refunded'
      when paid <= 0 then 'Unpaid'
      when paid >= agreed - 0.005 then 'Paid in Full'
      else 'Deposit Paid'
    end
  where id = p_job;
end $$;

create function app.jobs_settle() returns trigger
language plpgsql security definer set search_path = public, pg_temp
as $$
begin
  perform app.settle(new.id);
  return null;
end $$;

create trigger settle_cancelled after update of status on jobs
  for each row when ((old.status = 'Cancelled') is distinct from (new.status = 'Cancelled'))
  execute function app.jobs_settle();

create function app.jobs_price_new() returns trigger
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  prefs jsonb;
begin
  select tax_prefs into prefs from business_settings where business_id = new.business_id;
  if prefs -> 'enabled' = 'true' and jsonb_typeof(prefs -> 'rate') = 'number'
    and (prefs ->> 'rate')::numeric between 0 and 30 then
    insert into job_charges (business_id, job_id, kind, name, mode, value, amount)
    values (new.business_id, new.id, 'tax', 'Tax', 'percent', (prefs ->> 'rate')::numeric, 0);
  end if;
  perform app.reprice(new.id);
  return null;
end $$;

create trigger price_new after insert on jobs for each row execute function app.jobs_price_new();

create function app.jobs_price_changed() returns trigger
language plpgsql security definer set search_path = public, pg_temp
as $$
begin
  perform app.reprice(new.id);
  return null;
end $$;

create trigger price_changed after update of price_override on jobs
  for each row when (old.price_override is distinct from new.price_override)
  execute function app.jobs_price_changed();

revoke execute on function app.job_to_change, app.rule_covers, app.taxed, app.reprice, app.settle from public;
grant execute on function app.reprice, app.settle to service;
