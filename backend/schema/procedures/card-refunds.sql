-- A card refund has two halves with the card processor's call between them. `begin_card_refund` sets the
-- amount aside, so that two refunds at once can't give back more than was paid; then either
-- `record_card_refund` or `fail_card_refund` ends it.
-- What is left to refund is decided in the apps, too: src/shared/rules/money/refundable.ts.

-- `p_left` is what the person saw to be left: two people with one complaint in mind refund it once.
create function app.begin_card_refund(p_payment uuid, p_amount numeric, p_reason text, p_left numeric default null)
returns uuid
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  job uuid;
  payment invoice_payments;
  amount_left numeric;
  wanted numeric := round(p_amount, 2);
  refund uuid;
begin
  select job_id into job from invoices i join invoice_payments p on p.invoice_id = i.id where p.id = p_payment;
  perform from jobs where id = job for no key update;
  select * into payment from invoice_payments where id = p_payment for update;
  if not found then
    perform app.refuse('Not found.');
  elsif payment.square_payment_id is null or not exists (
    select from payments where job_id = job and reference_number = payment.square_payment_id) then
    perform app.refuse('This payment was not made by card, so it can''t be refunded to one.');
  elsif coalesce(trim(p_reason), '') = '' then
    perform app.refuse('A reason is required.');
  elsif wanted is null or wanted <= 0 then
    perform app.refuse('Please enter a valid refund amount.');
  end if;
  select least(payment.amount - coalesce(sum(amount), 0), app.held(job)) into amount_left
    from invoice_refunds where payment_id = p_payment and status <> 'failed';
  if p_left > amount_left then
    perform app.refuse('Money went back on this payment meanwhile. Check what is left, then try again.');
  elsif wanted > amount_left then
    perform app.refuse('Only ' || app.dollars(greatest(amount_left, 0)) || ' is left to refund on this payment.');
  end if;
  insert into invoice_refunds (business_id, payment_id, amount, status, reason)
  values (payment.business_id, p_payment, wanted, 'pending', trim(p_reason))
  returning id into refund;
  return refund;
end $$;

create function app.fail_card_refund(p_refund uuid) returns void
language sql security definer set search_path = public, pg_temp
as $$ update invoice_refunds set status = 'failed' where id = p_refund and status = 'pending' $$;

-- Puts the refund on the job. `p_mode`: `lower_price` takes it off the price, `owed_again` leaves it to be paid
-- again. Safe to repeat.
create function app.record_card_refund(
  p_refund uuid, p_refund_id text, p_mode text, p_by_email text, p_id uuid default null
) returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  refund invoice_refunds;
  invoice invoices;
  to_lower numeric;
begin
  select * into strict refund from invoice_refunds where id = p_refund for update;
  if refund.status <> 'pending' then
    return;
  end if;
  select i.* into strict invoice from invoices i join invoice_payments p on p.invoice_id = i.id
    where p.id = refund.payment_id;
  perform from jobs where id = invoice.job_id for no key update;

  update invoice_refunds set status = 'completed', refund_id = p_refund_id where id = p_refund;
  if p_mode = 'lower_price' then
    -- What was paid above the price goes back first; else the job would stay overpaid, and that money go back again.
    select refund.amount - greatest(coalesce(sum(p.amount), 0) - j.total - app.charged_on_site(j.id), 0)
      into to_lower
      from jobs j left join payments p on p.job_id = j.id and p.payment_type is distinct from 'Tip'
      where j.id = invoice.job_id group by j.id;
    perform app.lower_price(invoice.job_id, greatest(to_lower, 0), p_by_email);
  end if;
  insert into payments (id, business_id, job_id, amount, payment_method, payment_type, payment_date, reference_number,
    notes, invoice_id)
  values (coalesce(p_id, gen_random_uuid()), refund.business_id, invoice.job_id, -refund.amount, 'Square', 'Refund',
    app.today(refund.business_id), p_refund_id, refund.reason, invoice.id);

  -- An invoice that is still open asks for it again. Payments on site may have joined it without counting as paid on it.
  if p_mode = 'owed_again' then
    update invoices set amount_paid = least(amount_paid, greatest(0, (
      select sum(p.amount) from invoice_payments p where p.invoice_id = invoice.id
    ) - (
      select sum(r.amount) from invoice_refunds r join invoice_payments p on p.id = r.payment_id
      where p.invoice_id = invoice.id and r.status = 'completed'
    )))
    where id = invoice.id and status = 'Sent';
  end if;
  update invoices set status = 'Refunded'
  where id = invoice.id and status = 'Paid' and not exists (
    select from invoice_payments p
    where p.invoice_id = invoice.id and p.amount > (
      select coalesce(sum(r.amount), 0) from invoice_refunds r where r.payment_id = p.id and r.status <> 'failed'
    )
  );
  perform app.log_job(invoice.job_id, 'refund',
    'Refund — ' || app.dollars(refund.amount) || ' to the card: ' || refund.reason, p_by_email);
end $$;

-- Records refunds whose recording failed after the card had its money back. Answers how many are left.
create function app.record_waiting_refunds() returns int
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  waiting app.refunds_to_record;
  missed int := 0;
begin
  for waiting in select * from app.refunds_to_record for update skip locked loop
    begin
      perform app.record_card_refund(
        waiting.refund, waiting.refund_id, waiting.mode, waiting.by_email, waiting.payment);
      delete from app.refunds_to_record where refund = waiting.refund;
    exception when others then
      missed := missed + 1;
      raise warning 'Card refund % was not recorded: %', waiting.refund_id, sqlerrm;
    end;
  end loop;
  return missed;
end $$;

-- Takes off the price what brings the total, tax included, down by `p_amount`; what the price doesn't hold comes off the
-- charges from the site.
create function app.lower_price(p_job uuid, p_amount numeric, p_by_email text) returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  job jobs;
  base numeric;
  too_little int := -1;
  enough int;
  half int;
  off numeric;
  rest numeric;
begin
  select * into strict job from jobs where id = p_job for no key update;
  -- An earlier refund may have left half a cent in it.
  select greatest(job.total - job.tax_total + coalesce(sum(amount - value), 0), 0) into base
    from job_discounts where job_id = p_job and kind = 'refund';
  -- In cents, by halves: a higher amount never gives a higher total.
  enough := ceil(least(p_amount, base) * 100);
  while enough - too_little > 1 loop
    half := (too_little + enough) / 2;
    if job.total - app.taxed(p_job, base - half / 100.0) >= p_amount then
      enough := half;
    else
      too_little := half;
    end if;
  end loop;
  off := enough / 100.0;
  -- Where one cent more of the price is one cent more of tax, too, only half a cent meets the amount between them.
  if off > 0 and job.total - app.taxed(p_job, base - off) > p_amount then
    off := off - 0.005;
  end if;
  if off > 0 then
    insert into job_discounts (business_id, job_id, source, name, kind, value, amount, created_by)
    values (job.business_id, p_job, 'manual', 'Refund', 'refund', off, off, p_by_email);
    perform app.reprice(p_job);
  end if;
  select least(p_amount - (job.total - total), app.charged_on_site(id)) into rest from jobs where id = p_job;
  if rest > 0 then
    insert into job_charges (business_id, job_id, kind, name, mode, value, amount)
    values (job.business_id, p_job, 'site', 'Refund', 'fixed', -rest, -rest);
    perform app.settle(p_job);
  end if;
end $$;

revoke execute on function app.begin_card_refund, app.fail_card_refund, app.record_card_refund, app.lower_price,
  app.record_waiting_refunds from public;
grant execute on function app.begin_card_refund, app.fail_card_refund, app.record_card_refund, app.record_waiting_refunds
  to service;
grant select, insert on app.refunds_to_record to service;
