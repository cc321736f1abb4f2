-- Discounts on a job: automatic rules, codes and lines typed by hand.
-- What several take off together: app.reprice in job-pricing.sql. A company's fleet discount: job-customer.sql.
-- Which rules and codes count is decided in the apps, too: src/shared/rules/money/discount.ts.

create function app.is_within(p_day date, p_from date, p_until date) returns boolean
language sql immutable
as $$ select coalesce(p_from <= p_day, true) and coalesce(p_until >= p_day, true) $$;

-- The automatic rules of a customer: active, in date, and naming the person or the domain of their e-mail.
create function app.auto_discounts(p_customer uuid) returns setof discounts
language sql stable security definer set search_path = public, pg_temp
as $$
  select d.* from discounts d join customers c on c.business_id = d.business_id
  where c.id = p_customer and d.is_active and not d.is_code_only
    and app.is_within(app.today(d.business_id), d.valid_from, d.valid_until)
    and (
      exists (select from discount_customers named where named.discount_id = d.id and named.customer_id = c.id)
      or exists (select from discount_domains named
        where named.discount_id = d.id and named.domain = lower(split_part(trim(c.email), '@', 2)))
    )
  order by d.created_at, d.id
$$;

create function public.customer_auto_discounts(p_customer uuid)
returns table (id uuid, name text, kind text, value numeric, applies_to text, service_ids uuid[], include_addons boolean)
language plpgsql stable security definer set search_path = public, pg_temp
as $$
begin
  perform app.require(app.can('customers', 'view'));
  if not exists (select from customers c where c.id = p_customer and c.business_id = app.business()) then
    perform app.refuse('Not found.');
  end if;
  return query
    select d.id, d.name, d.kind, d.value, d.applies_to, d.service_ids, d.include_addons
    from app.auto_discounts(p_customer) d;
end $$;

-- The line of a rule or a code, priced.
create function app.add_rule_discount(
  p_job uuid, p_discount discounts, p_source text, p_name text, p_code uuid default null,
  p_id uuid default null
) returns job_discounts
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  line job_discounts;
begin
  insert into job_discounts (id, business_id, job_id, source, name, discount_id, code_id, created_by,
    kind, value, applies_to, service_ids, include_addons, amount, created_at)
  values (coalesce(p_id, gen_random_uuid()), p_discount.business_id, p_job, p_source, p_name, p_discount.id, p_code,
    app.email(), p_discount.kind, p_discount.value, p_discount.applies_to, p_discount.service_ids,
    p_discount.include_addons, 0, clock_timestamp())
  returning * into line;
  perform app.reprice(p_job);
  select * into line from job_discounts where id = line.id;
  return line;
end $$;

create function app.apply_auto_discounts(p_job uuid) returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  rule discounts;
begin
  if exists (select from payments where job_id = p_job and payment_type is distinct from 'Tip') then
    return;
  end if;
  for rule in
    select d.* from jobs j, app.auto_discounts(j.customer_id) d
    where j.id = p_job
      and not exists (select from job_discounts line where line.job_id = p_job and line.discount_id = d.id)
      and app.rule_covers(p_job, d.applies_to, d.service_ids, d.include_addons) is not null
  loop
    perform app.add_rule_discount(p_job, rule, 'auto', rule.name);
  end loop;
end $$;

create function public.job_apply_auto_discounts(p_job uuid) returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
begin
  perform app.require(app.is_manager());
  perform app.job_to_change(p_job);
  perform app.apply_auto_discounts(p_job);
end $$;

-- A line that no stored rule stands behind.
create function app.add_discount(
  p_job uuid, p_source text, p_name text, p_kind text, p_value numeric, p_id uuid default null,
  p_referral uuid default null
) returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
begin
  insert into job_discounts (id, business_id, job_id, source, name, kind, value, applies_to, include_addons, amount,
    referral_id, created_by, created_at)
  select coalesce(p_id, gen_random_uuid()), business_id, id, p_source, p_name, p_kind, p_value, 'all', true, 0,
    p_referral, app.email(), clock_timestamp()
  from jobs where id = p_job;
  perform app.reprice(p_job);
end $$;

-- Who creates a job may also finish its price, while it is new.
create function app.may_price_new(p_job jobs) returns boolean
language sql stable security definer set search_path = public, pg_temp
as $$
  select app.can('jobs', 'create') and p_job.created_by = app.me() and p_job.created_at > now() - interval '10 minutes'
$$;

create function public.job_discount_add_manual(
  p_job uuid, p_name text, p_kind text, p_value numeric, p_id uuid default null
) returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  job jobs := app.job_to_change(p_job);
begin
  perform app.require(app.is_manager() or app.may_price_new(job));
  if coalesce(length(trim(p_name)), 0) not between 1 and 60 then
    perform app.refuse('Name the discount in at most 60 characters.');
  elsif p_kind is null or p_kind not in ('percent', 'fixed') or p_value is null or p_value <= 0
    or (p_kind = 'percent' and p_value > 100) then
    perform app.refuse('Enter a valid discount.');
  end if;
  update job_discounts set name = trim(p_name), kind = p_kind, value = p_value
    where id = p_id and job_id = p_job and source = 'manual' and kind <> 'refund'
      and (name, kind, value) is distinct from (trim(p_name), p_kind, p_value);
  if found then
    perform app.reprice(p_job);
  elsif not exists (select from job_discounts where id = p_id and job_id = p_job) then
    perform app.add_discount(p_job, 'manual', trim(p_name), p_kind, p_value, p_id);
  end if;
end $$;

-- Takes a use of the code for the job, if one is left.
create function app.take_code_use(p_job jobs, p_code uuid) returns boolean
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  code discount_codes;
begin
  -- Locked, so that the last use of a code goes to one job.
  select * into code from discount_codes where id = p_code for update;
  if code.max_uses <= (select count(*) from discount_code_uses where code_id = code.id and released_at is null)
    or code.max_uses_per_customer <= (
      select count(*) from discount_code_uses
      where code_id = code.id and customer_id = p_job.customer_id and released_at is null
    ) then
    return false;
  end if;
  insert into discount_code_uses (business_id, code_id, customer_id, job_id)
  values (p_job.business_id, code.id, p_job.customer_id, p_job.id);
  return true;
end $$;

-- For a customer who gives the code: an error key, or null. It has to be in date on the day when they gave it; of one that
-- begins later the key is "from 2026-05-01".
create function app.use_code(p_job jobs, p_code uuid, p_day date default null) returns text
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  code discount_codes;
  rule discounts;
begin
  select * into code from discount_codes where id = p_code;
  select * into rule from discounts where id = code.discount_id;
  if code.id is null or not code.is_active or not rule.is_active
    or (code.scope = 'individual' and code.customer_id is distinct from p_job.customer_id) then
    return 'invalid';
  elsif rule.valid_from > coalesce(p_day, app.today(p_job.business_id)) then
    return 'from ' || rule.valid_from;
  elsif not app.is_within(coalesce(p_day, app.today(p_job.business_id)), rule.valid_from, rule.valid_until) then
    return 'expired';
  elsif not app.take_code_use(p_job, p_code) then
    return 'used';
  end if;
  return null;
end $$;

-- The one way a code gets onto a job: an error key, or null and the amount it takes off.
create function app.apply_code(
  p_job uuid, p_code text, p_id uuid default null, p_day date default null, out error text, out amount numeric
)
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  job jobs;
  code discount_codes;
  rule discounts;
  line job_discounts;
begin
  select * into strict job from jobs where id = p_job;
  perform app.refuse_cancelled(job);
  select * into code from discount_codes
    where business_id = job.business_id and discount_codes.code = upper(regexp_replace(p_code, '\s', '', 'g'));
  if exists (select from job_discounts where job_id = p_job and code_id = code.id) then
    error := 'used';
    return;
  end if;
  error := app.use_code(job, code.id, p_day);
  if error is not null then
    return;
  end if;
  select * into rule from discounts where id = code.discount_id;
  line := app.add_rule_discount(p_job, rule, 'code', code.code, code.id, p_id);
  if line.amount > 0 then
    amount := line.amount;
  else
    delete from job_discounts where id = line.id;
    delete from discount_code_uses where job_id = p_job and code_id = code.id and released_at is null;
    error := 'not_applicable';
  end if;
end $$;

create function public.job_discount_apply_code(p_job uuid, p_code text, p_id uuid default null) returns jsonb
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  applied record;
begin
  perform app.job_to_change(p_job);
  select null as error, amount into applied from job_discounts where id = p_id and job_id = p_job;
  if not found then
    select * into applied from app.apply_code(p_job, p_code, p_id);
    if applied.error is null then
      perform app.log_job(p_job, 'updated',
        'Code ' || upper(regexp_replace(p_code, '\s', '', 'g')) || ' applied — −' || app.dollars(applied.amount));
    end if;
  end if;
  return jsonb_build_object('ok', applied.error is null, 'error', applied.error, 'amount', applied.amount);
end $$;

create function public.job_discount_remove(p_line uuid, p_reason text) returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  line job_discounts;
begin
  perform app.require(app.is_manager());
  select * into line from job_discounts where id = p_line and business_id = app.business();
  if not found then
    return;
  elsif line.kind = 'refund' then
    perform app.refuse('This part of the price was refunded, so it can''t be charged again.');
  end if;
  perform app.job_to_change(line.job_id);
  delete from job_discounts where id = p_line;
  if not found then
    return;
  end if;
  update discount_code_uses set released_at = now()
    where job_id = line.job_id and code_id = line.code_id and released_at is null;
  -- A referral that was taken back brings no reward, and can be given anew.
  delete from customer_referrals where id = line.referral_id and job_id = line.job_id and status = 'pending';
  perform app.reprice(line.job_id);
  perform app.log_job(line.job_id, 'updated',
    'Discount removed — ' || line.name || coalesce(': ' || nullif(trim(p_reason), ''), ''));
end $$;

-- A console may offer to delete a discount that another one, or a customer, used a moment ago.
create function app.keep_used_discount() returns trigger
language plpgsql security definer set search_path = public, pg_temp
as $$
begin
  if exists (
    select from job_discounts line join jobs on jobs.id = line.job_id
    where line.discount_id = old.id and jobs.status is distinct from 'Cancelled'
  ) or exists (
    select from discount_code_uses used join discount_codes code on code.id = used.code_id
    where code.discount_id = old.id and used.released_at is null
  ) then
    perform app.refuse('This discount was used, so it can''t be deleted. You can deactivate it.');
  end if;
  return old;
end $$;

create trigger b_keep_used before delete on discounts for each row when (app.by_client())
execute function app.keep_used_discount();

create function public.discount_new_code(p_business text) returns text
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  free_code text;
begin
  perform app.require(app.is_manager() and app.business() = lower(p_business));
  loop
    free_code := app.random_code(8);
    exit when not exists (select from discount_codes where business_id = app.business() and code = free_code);
  end loop;
  return free_code;
end $$;

revoke execute on function app.auto_discounts, app.add_rule_discount, app.apply_auto_discounts,
  app.add_discount, app.may_price_new, app.take_code_use, app.use_code, app.apply_code from public;
revoke execute on function customer_auto_discounts, job_apply_auto_discounts, job_discount_add_manual,
  job_discount_apply_code, job_discount_remove, discount_new_code from public;
grant execute on function customer_auto_discounts, job_apply_auto_discounts, job_discount_add_manual,
  job_discount_apply_code, job_discount_remove, discount_new_code to authenticated;
