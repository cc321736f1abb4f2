-- Money that comes in on a job and goes back. Every row of `payments` settles its job again.

create function app.payments_settle() returns trigger
language plpgsql security definer set search_path = public, pg_temp
as $$
begin
  if tg_op <> 'INSERT' then
    perform app.settle(old.job_id);
  end if;
  if tg_op = 'INSERT' or (tg_op = 'UPDATE' and new.job_id is distinct from old.job_id) then
    perform app.settle(new.job_id);
  end if;
  return null;
end $$;

create trigger settle after insert or update or delete on payments
  for each row execute function app.payments_settle();

-- What a job still holds of its customer's money, less the card refunds under way. That can be less than came in by one
-- payment: what became store credit must not go back to the card as well.
create function app.held(p_job uuid) returns numeric
language sql stable security definer set search_path = public, pg_temp
as $$
  select coalesce(sum(amount), 0) from (
    select amount from payments where job_id = p_job and payment_type is distinct from 'Tip'
    union all
    select -refund.amount from invoice_refunds refund
      join invoice_payments payment on payment.id = refund.payment_id
      join invoices on invoices.id = payment.invoice_id
    where invoices.job_id = p_job and refund.status = 'pending'
  ) money
$$;

-- For a payment that can only go back whole.
create function app.require_held(p_job uuid, p_amount numeric) returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
begin
  if p_amount > app.held(p_job) then
    perform app.refuse('Only ' || app.dollars(greatest(app.held(p_job), 0))
      || ' is still paid on this job. The rest went back already.');
  end if;
end $$;

-- The invoice or receipt that a payment stands on, so that its receipt always names that one. Money by hand stands on the
-- invoice that asked for it, until the receipt that was signed for it arrives.
create function app.invoice_of_payment(p_payment payments) returns uuid
language sql stable security definer set search_path = public, pg_temp
as $$
  select coalesce(
    (select made.invoice_id from invoice_payments made join invoices i on i.id = made.invoice_id
      where i.job_id = p_payment.job_id
        and (made.square_payment_id = p_payment.reference_number or made.id = p_payment.id) limit 1),
    (select id from invoices where id = p_payment.id and job_id = p_payment.job_id),
    (select id from invoices where job_id = p_payment.job_id and status = 'Sent'
      order by created_at desc, invoice_number desc limit 1))
$$;

create function app.payments_name_invoice() returns trigger
language plpgsql security definer set search_path = public, pg_temp
as $$
begin
  new.invoice_id := coalesce(new.invoice_id, app.invoice_of_payment(new));
  return new;
end $$;

create trigger d_invoice before insert on payments for each row execute function app.payments_name_invoice();

create function app.receipts_take_payment() returns trigger
language plpgsql security definer set search_path = public, pg_temp
as $$
begin
  update payments set invoice_id = new.id where id = new.id and job_id = new.job_id;
  return null;
end $$;

create trigger take_payment after insert on invoices for each row execute function app.receipts_take_payment();

create function app.cards_take_payment() returns trigger
language plpgsql security definer set search_path = public, pg_temp
as $$
begin
  update payments set invoice_id = new.invoice_id
  where reference_number = new.square_payment_id and job_id = (select job_id from invoices where id = new.invoice_id);
  return null;
end $$;

create trigger take_payment after insert on invoice_payments
  for each row when (new.square_payment_id is not null) execute function app.cards_take_payment();

-- Makes a card payment refundable: it joins the job's newest invoice that still asks for money, or gets a paid receipt of
-- its own. What the customer signed on site, `p_receipt` {service_id, adjustments, signature_png}, always is such a
-- receipt.
create function app.attach_card_payment(p_job uuid, p_card_payment_id text, p_amount numeric, p_receipt jsonb default null)
returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  job jobs;
  invoice uuid;
begin
  select * into strict job from jobs where id = p_job;
  if p_receipt is null then
    select id into invoice from invoices where job_id = p_job and status in ('Draft', 'Sent')
      order by created_at desc, invoice_number desc limit 1;
  end if;
  if invoice is null then
    insert into invoices (business_id, job_id, customer_id, service_id, status, original_service_name,
      original_amount, final_amount, amount_paid, adjustments, signature_png, signature_source, signed_at)
    select job.business_id, job.id, job.customer_id,
      coalesce((select id from business_services where id = (p_receipt ->> 'service_id')::uuid
        and business_id = job.business_id), job.service_id),
      'Paid', app.job_name_for_customer(job),
      case when p_receipt is null then job.total else coalesce(nullif(job.subtotal, 0), job.total) end,
      p_amount, p_amount,
      coalesce(p_receipt -> 'adjustments', '[]'), signature, case when signature is not null then 'in_person' end,
      case when signature is not null then now() end
    from (select p_receipt ->> 'signature_png' as signature) signed
    returning id into invoice;
  end if;
  insert into invoice_payments (business_id, invoice_id, square_payment_id, amount)
  values (job.business_id, invoice, p_card_payment_id, p_amount);
end $$;

-- What a payment of this amount is to the job.
create function app.payment_type(p_job jobs, p_amount numeric) returns text
language sql stable security definer set search_path = public, pg_temp
as $$
  select case
    when (select coalesce(sum(amount), 0) from payments
      where job_id = p_job.id and payment_type is distinct from 'Tip') > 0 then 'Balance'
    when p_amount >= p_job.total + app.charged_on_site(p_job.id) then 'Full Payment'
    when p_amount = round((p_job.total + app.charged_on_site(p_job.id)) * coalesce(deposit_percentage, 25) / 100, 2)
      then 'Deposit'
    else 'Custom Payment'
  end
  from business_settings where business_id = p_job.business_id
$$;

-- The payment row of a card charge. False when this charge already stands on the job.
create function app.add_card_payment(p_job uuid, p_card_payment_id text, p_amount numeric, p_id uuid default null)
returns boolean
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  job jobs;
begin
  select * into strict job from jobs where id = p_job for no key update;
  if exists (select from payments where job_id = p_job and reference_number = p_card_payment_id) then
    return false;
  end if;
  insert into payments (id, business_id, job_id, amount, payment_method, payment_type, payment_date, reference_number)
  values (coalesce(p_id, gen_random_uuid()), job.business_id, p_job, p_amount, 'Square',
    app.payment_type(job, p_amount), app.today(job.business_id), p_card_payment_id);
  return true;
end $$;

-- Called after the card was charged for a job. Safe to repeat.
create function app.record_card_charge(
  p_job uuid, p_card_payment_id text, p_amount numeric, p_id uuid default null, p_receipt jsonb default null
) returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
begin
  if app.add_card_payment(p_job, p_card_payment_id, p_amount, p_id) then
    perform app.attach_card_payment(p_job, p_card_payment_id, p_amount, p_receipt);
  end if;
end $$;

revoke execute on function app.invoice_of_payment, app.held, app.require_held, app.payment_type, app.attach_card_payment, app.add_card_payment,
  app.record_card_charge from public;
grant execute on function app.record_card_charge to service;
