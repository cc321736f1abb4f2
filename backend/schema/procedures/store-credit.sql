-- Store credit: a ledger per customer whose sum is the balance.

create function app.credit_balance(p_customer uuid) returns numeric
language sql stable security definer set search_path = public, pg_temp
as $$ select coalesce(sum(amount), 0) from customer_credits where customer_id = p_customer $$;

create function app.add_credit(
  p_customer uuid, p_amount numeric, p_reason text, p_job uuid default null, p_payment uuid default null,
  p_id uuid default null
) returns void
language sql security definer set search_path = public, pg_temp
as $$
  insert into customer_credits (id, business_id, customer_id, amount, reason, job_id, payment_id)
  select coalesce(p_id, gen_random_uuid()), business_id, id, p_amount, p_reason, p_job, p_payment
  from customers where id = p_customer
$$;

create function public.customer_credit_balance(p_customer uuid) returns numeric
language plpgsql stable security definer set search_path = public, pg_temp
as $$
begin
  perform app.require(app.can('customers', 'view') or app.can('payments', 'create'));
  if not exists (select from customers where id = p_customer and business_id = app.business()) then
    perform app.refuse('Not found.');
  end if;
  return app.credit_balance(p_customer);
end $$;

create function public.customer_credit_add(p_customer uuid, p_amount numeric, p_reason text, p_id uuid default null)
returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
begin
  perform app.require(app.is_manager());
  perform app.lock_customer(p_customer);
  if p_amount is null or round(p_amount, 2) <= 0 then
    perform app.refuse('Enter an amount.');
  elsif coalesce(length(trim(p_reason)), 0) < 3 then
    perform app.refuse('Say why (a few words).');
  end if;
  if not exists (select from customer_credits where id = p_id and customer_id = p_customer) then
    perform app.add_credit(p_customer, round(p_amount, 2), trim(p_reason), p_id => p_id);
  end if;
end $$;

create function public.job_credit_apply(p_job uuid, p_amount numeric, p_id uuid default null) returns numeric
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  job jobs := app.job_to_change(p_job);
  used numeric;
  payment uuid;
begin
  perform app.require(app.can('payments', 'create'));
  if p_amount is null or p_amount <= 0 then
    perform app.refuse('Enter an amount.');
  end if;
  select amount into used from payments where id = p_id and job_id = p_job and payment_method = 'Credit';
  if found then
    return used;
  elsif job.customer_id is null then
    return 0;
  end if;
  -- Two jobs must not use the same credit. The customer's row can't be locked here: whoever changes an address holds it
  -- before the jobs.
  perform pg_advisory_xact_lock(hashtext('credit of ' || job.customer_id));
  used := least(round(p_amount, 2), app.credit_balance(job.customer_id), job.balance_due);
  if used <= 0 then
    return 0;
  end if;
  insert into payments (id, business_id, job_id, amount, payment_method, payment_type, payment_date)
  values (coalesce(p_id, gen_random_uuid()), job.business_id, p_job, used, 'Credit', 'Credit',
    app.today(job.business_id))
  returning id into payment;
  perform app.add_credit(job.customer_id, -used, 'Used on job ' || app.job_ref(job.job_number), p_job, payment);
  return used;
end $$;

create function public.job_credit_unapply(p_payment uuid) returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  job jobs;
  taken customer_credits;
begin
  perform app.require(app.can('payments', 'update'));
  -- Whoever writes a note on the payment holds it before its job, too.
  select j.* into job from payments p join jobs j on j.id = p.job_id
    where p.id = p_payment and p.business_id = app.business() for update of p;
  if not found then
    return;
  end if;
  perform app.job_to_change(job.id);
  -- Only the ledger tells what was taken, and from whom: the job may have another customer since.
  select * into taken from customer_credits where payment_id = p_payment and amount < 0;
  if not found then
    perform app.refuse('No store credit was taken for this payment.');
  end if;
  perform app.require_held(job.id, amount) from payments where id = p_payment;
  delete from payments where id = p_payment;
  if found then
    perform app.add_credit(taken.customer_id, -taken.amount, 'Returned from job ' || app.job_ref(job.job_number),
      job.id);
  end if;
end $$;

create function public.job_overpayment_to_credit(p_job uuid, p_id uuid default null) returns numeric
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  job jobs := app.job_to_change(p_job);
  surplus numeric;
  payment uuid;
begin
  perform app.require(app.can('payments', 'update'));
  select -amount into surplus from payments where id = p_id and job_id = p_job and payment_method = 'Credit';
  if found then
    return surplus;
  end if;
  surplus := app.held(p_job) - job.total - app.charged_on_site(p_job);
  if surplus <= 0 then
    return 0;
  elsif job.customer_id is null then
    perform app.refuse('This job has no customer to keep the credit for.');
  end if;
  insert into payments (id, business_id, job_id, amount, payment_method, payment_type, payment_date)
  values (coalesce(p_id, gen_random_uuid()), job.business_id, p_job, -surplus, 'Credit', 'Refund',
    app.today(job.business_id))
  returning id into payment;
  perform app.add_credit(job.customer_id, surplus, 'Overpaid on job ' || app.job_ref(job.job_number), p_job, payment);
  return surplus;
end $$;

revoke execute on function app.credit_balance, app.add_credit from public;
revoke execute on function customer_credit_balance, customer_credit_add, job_credit_apply, job_credit_unapply,
  job_overpayment_to_credit from public;
grant execute on function customer_credit_balance, customer_credit_add, job_credit_apply, job_credit_unapply,
  job_overpayment_to_credit to authenticated;
