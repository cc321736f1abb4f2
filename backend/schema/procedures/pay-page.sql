-- What the customer does on the pay page, under the token of the invoice's link.

create function app.invoice_of_token(p_token text) returns invoices
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  invoice invoices;
begin
  perform from jobs where id = (select job_id from invoices where public_token = p_token) for no key update;
  select * into invoice from invoices where public_token = p_token for no key update;
  if not found then
    perform app.refuse('Not found.');
  end if;
  return invoice;
end $$;

create function app.log_payment_event(p_invoice invoices, p_type text, p_metadata jsonb default null) returns void
language sql security definer set search_path = public, pg_temp
as $$
  -- Events of one attempt are written at once and still have an order. Pages tell moments apart by milliseconds.
  insert into payment_events (business_id, job_id, invoice_id, event_type, metadata, occurred_at)
  select p_invoice.business_id, p_invoice.job_id, p_invoice.id, p_type, p_metadata,
    greatest(clock_timestamp(), max(occurred_at) + interval '1 millisecond')
  from payment_events where invoice_id = p_invoice.id
$$;

create function app.open_invoice(p_token text) returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  invoice invoices := app.invoice_of_token(p_token);
begin
  update invoices set link_open_count = link_open_count + 1, link_opened_at = now()
    where id = invoice.id;
  perform app.log_payment_event(invoice, 'link_opened');
end $$;

-- Called after the card was charged. Safe to repeat for the same card payment.
create function app.pay_invoice(
  p_token text, p_amount numeric, p_card_payment_id text, p_card_brand text default null, p_card_last4 text default null
) returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  invoice invoices := app.invoice_of_token(p_token);
  amount numeric := round(p_amount, 2);
  paid numeric;
  is_settled boolean;
begin
  if amount is null or amount <= 0 then
    perform app.refuse('Enter an amount.');
  end if;
  if exists (select from jobs where id = invoice.job_id and status = 'Cancelled')
    and not exists (select from payments where job_id = invoice.job_id and reference_number = p_card_payment_id) then
    perform app.refuse('This job was cancelled, so nothing is due on it.');
  end if;
  if not app.add_card_payment(invoice.job_id, p_card_payment_id, amount) then
    return;
  end if;
  insert into invoice_payments (business_id, invoice_id, square_payment_id, amount)
  values (invoice.business_id, invoice.id, p_card_payment_id, amount);
  paid := invoice.amount_paid + amount;
  -- The price may have come down since the invoice was sent, or a part have been paid in another way.
  select total + app.charged_on_site(id) <= app.held(id) into is_settled from jobs where id = invoice.job_id;
  update invoices set
    amount_paid = paid,
    status = case when paid >= coalesce(final_amount, 0) - 0.005 or is_settled then 'Paid' else status end
  where id = invoice.id;
  perform app.log_payment_event(invoice, 'payment_started', jsonb_build_object('amount', amount));
  perform app.log_payment_event(invoice, 'payment_completed',
    jsonb_build_object('amount', amount, 'card_brand', p_card_brand, 'card_last4', p_card_last4));
end $$;

create function app.fail_invoice_payment(p_token text, p_amount numeric, p_message text) returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  invoice invoices := app.invoice_of_token(p_token);
begin
  perform app.log_payment_event(invoice, 'payment_started', jsonb_build_object('amount', p_amount));
  perform app.log_payment_event(invoice, 'payment_failed',
    jsonb_build_object('amount', p_amount, 'error_message', p_message));
end $$;

revoke execute on function app.invoice_of_token, app.log_payment_event, app.open_invoice, app.pay_invoice,
  app.fail_invoice_payment from public;
grant execute on function app.open_invoice, app.pay_invoice, app.fail_invoice_payment to service;
