-- Every amount paid for a job is summed from these rows.
create table public.payments (
  id uuid primary key default gen_random_uuid(),
  business_id text not null default app.business() references public.business_settings on delete cascade,
  created_at timestamptz not null default now(),
  job_id uuid not null references public.jobs on delete cascade,
  -- Refunds are negative.
  amount numeric(12, 2) not null,
  payment_method text not null,
  payment_type text,
  payment_date date,
  reference_number text,
  notes text,
  booking_id uuid references public.bookings,
  redemption_id uuid,
  -- The deposit of a booking can stand only once.
  unique (booking_id, payment_method)
);
create index on public.payments (business_id, created_at);

call app.allow('select', 'payments', $$
  ((select app.can('payments', 'view')) and ((select app.all_jobs()) or job_id in (select app.seen_jobs())))
  or (payment_type = 'Tip' and (select app.is_manager()))$$);
call app.allow('insert', 'payments', $$(select app.can('payments', 'create')) and app.sees_job(job_id)$$);
call app.allow('update', 'payments', $$(select app.can('payments', 'update'))
  or (payment_type = 'Tip' and (select app.can('payments', 'create')))$$);

create trigger b_server_columns before insert or update on public.payments for each row
execute function app.server_columns('{"booking_id": null, "redemption_id": null, "invoice_id": null}');

-- Money that a card, a gift card or store credit gives: its rows are written with the move that they stand for.
create function app.is_moved_money(method text) returns boolean
language sql immutable as $$
  -- Blanks of many kinds look alike.
  select regexp_replace(lower(method), '[^a-z]', '', 'g') in ('square', 'giftcard', 'credit')
$$;

create function app.guard_payments() returns trigger
language plpgsql as $$
begin
  if app.by_client() and (app.is_moved_money(new.payment_method)
    or (tg_op = 'UPDATE' and app.is_moved_money(old.payment_method)))
    and (tg_op = 'INSERT' or to_jsonb(new) - 'notes' <> to_jsonb(old) - 'notes') then
    perform app.refuse('Payments by card, gift card or store credit can''t be written by hand.');
  end if;
  -- What goes back is a refund, whatever it is called.
  if app.by_client() and new.amount < 0 then
    perform app.require(app.can('payments', 'update'));
  end if;
  if tg_op = 'INSERT' then
    if app.by_client() then
      new.created_at := now();
    end if;
    new.payment_date := coalesce(new.payment_date, app.today(new.business_id));
  elsif app.by_client() and not app.can('payments', 'update') then
    -- Whoever took a tip may correct its amount, right afterwards.
    perform app.require(to_jsonb(new) - 'amount' = to_jsonb(old) - 'amount'
      and old.created_at > now() - interval '1 day');
  end if;
  return new;
end $$;
create trigger c_guard before insert or update on public.payments for each row execute function app.guard_payments();

create table public.invoices (
  id uuid primary key default gen_random_uuid(),
  business_id text not null default app.business() references public.business_settings on delete cascade,
  created_at timestamptz not null default now(),
  job_id uuid not null references public.jobs on delete cascade,
  customer_id uuid references public.customers,
  service_id uuid references public.business_services on delete set null,
  invoice_number int not null,
  -- "Past due" is worked out from due_by and never stored.
  status text not null default 'Draft',
  due_by date,
  sent_at timestamptz,
  paid_at timestamptz,
  signed_at timestamptz,
  link_opened_at timestamptz,
  link_open_count int not null default 0,
  public_token text unique,
  original_service_name text,
  title text,
  comment text,
  original_amount numeric(12, 2),
  final_amount numeric(12, 2),
  amount_paid numeric(12, 2) not null default 0,
  adjustments jsonb not null default '[]',
  signature_png text,
  signature_source text,
  unique (business_id, invoice_number)
);
create index on public.invoices (business_id, created_at);

call app.allow('select', 'invoices', $$(select app.can('payments', 'view'))
  and ((select app.all_jobs()) or job_id in (select app.seen_jobs()))$$);
-- Whoever collects money or looks after payments may ask for it.
call app.allow('insert', 'invoices', $$(select app.can('payments', 'create') or app.can('payments', 'update'))
  and app.sees_job(job_id)$$);
call app.allow('update', 'invoices', $$(select app.can('payments', 'update'))$$);

create function app.guard_invoices() returns trigger
language plpgsql as $$
begin
  if app.by_client() then
    if tg_op = 'INSERT' then
      new.invoice_number := null;
      new.created_at := now();
      new.paid_at := null;
      new.link_opened_at := null;
      new.link_open_count := 0;
      -- Receipts of a phone without a signal arrive later.
      new.sent_at := least(new.sent_at, case when new.sent_at is not null then now() end);
      if new.signature_png is null then
        new.signature_source := null;
        new.signed_at := null;
      else
        new.signature_source := 'in_person';
        new.signed_at := greatest(least(new.signed_at, now()), now() - interval '7 days');
      end if;
      -- The customer reads these in the name of the business.
      if coalesce(new.title, new.comment) is not null then
        perform app.require(app.can('payments', 'update'));
      end if;
    else
      new.invoice_number := old.invoice_number;
      new.paid_at := old.paid_at;
      new.link_opened_at := old.link_opened_at;
      new.link_open_count := old.link_open_count;
      -- What the customer signed and paid, and where they find it.
      new.created_at := old.created_at;
      new.job_id := old.job_id;
      new.customer_id := old.customer_id;
      new.signature_png := old.signature_png;
      new.signature_source := old.signature_source;
      new.signed_at := old.signed_at;
      new.amount_paid := old.amount_paid;
    end if;
  end if;
  if new.status = 'Paid' then
    new.paid_at := coalesce(new.paid_at, now());
  end if;
  return new;
end $$;
create trigger b_guard before insert or update on public.invoices for each row execute function app.guard_invoices();

create function app.number_invoice() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  new.invoice_number := app.next_number(new.business_id, 'invoice', new.invoice_number);
  return new;
end $$;
create trigger c_number before insert on public.invoices for each row execute function app.number_invoice();

create table public.invoice_payments (
  id uuid primary key default gen_random_uuid(),
  business_id text not null default app.business() references public.business_settings on delete cascade,
  created_at timestamptz not null default now(),
  invoice_id uuid not null references public.invoices on delete cascade,
  square_payment_id text,
  amount numeric(12, 2) not null,
  status text not null default 'completed',
  method text
);
create index on public.invoice_payments (business_id, square_payment_id);

-- A subquery of a row rule is itself held to the row rules of the table it reads.
call app.allow('select', 'invoice_payments', 'invoice_id in (select id from public.invoices)');
call app.allow('insert', 'invoice_payments', $$(select app.can('payments', 'create'))
  and invoice_id in (select id from public.invoices)$$);

create table public.invoice_refunds (
  id uuid primary key default gen_random_uuid(),
  business_id text not null default app.business() references public.business_settings on delete cascade,
  created_at timestamptz not null default now(),
  payment_id uuid not null references public.invoice_payments on delete cascade,
  amount numeric(12, 2) not null,
  status text not null check (status in ('completed', 'pending', 'failed')),
  reason text not null,
  refund_id text
);
call app.allow('select', 'invoice_refunds', 'payment_id in (select id from public.invoice_payments)');

-- A card payment has one row, which the server writes: money goes back through it. Older pages repeat it, which changes
-- nothing; the server's newest wins, unless money was already refunded through the older one.
create function app.one_row_per_card_payment() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  perform pg_advisory_xact_lock(hashtext('card payment ' || new.square_payment_id));
  delete from invoice_payments p
  where tg_argv[0] = 'newest' and p.business_id = new.business_id and p.square_payment_id = new.square_payment_id
    and not exists (select from invoice_refunds where payment_id = p.id);
  if exists (
    select from invoice_payments
    where business_id = new.business_id and square_payment_id = new.square_payment_id
  ) then
    return null;
  end if;
  if tg_argv[0] = 'first' then
    perform app.refuse('Card payments can''t be written by hand.');
  end if;
  return new;
end $$;
create trigger c_one_row_of_client before insert on public.invoice_payments for each row
when (new.square_payment_id is not null and app.by_client()) execute function app.one_row_per_card_payment('first');
create trigger c_one_row_of_server before insert on public.invoice_payments for each row
when (new.square_payment_id is not null and not app.by_client())
execute function app.one_row_per_card_payment('newest');

create table public.invoice_reminders (
  id uuid primary key default gen_random_uuid(),
  business_id text not null default app.business() references public.business_settings on delete cascade,
  created_at timestamptz not null default now(),
  invoice_id uuid not null references public.invoices on delete cascade,
  n int not null,
  channel text not null check (channel in ('email', 'sms', 'both')),
  status text not null check (status in ('sent', 'skipped', 'failed', 'claimed')),
  detail text,
  unique (invoice_id, n)
);
call app.allow('select', 'invoice_reminders', '(select app.is_manager())');

create table public.invoice_comments (
  id uuid primary key default gen_random_uuid(),
  business_id text not null default app.business() references public.business_settings on delete cascade,
  created_at timestamptz not null default now(),
  invoice_id uuid not null references public.invoices on delete cascade,
  author text not null,
  author_name text,
  body text not null,
  read_at timestamptz
);
call app.allow('select', 'invoice_comments', '(select app.is_manager())');
call app.allow('update', 'invoice_comments', '(select app.is_manager())');
create trigger b_client_columns before update on public.invoice_comments for each row
execute function app.client_columns('read_at');

create table public.payment_events (
  id uuid primary key default gen_random_uuid(),
  business_id text not null default app.business() references public.business_settings on delete cascade,
  created_at timestamptz not null default now(),
  job_id uuid not null references public.jobs on delete cascade,
  invoice_id uuid references public.invoices on delete cascade,
  event_type text not null
    check (event_type in ('link_opened', 'payment_started', 'payment_failed', 'payment_completed')),
  occurred_at timestamptz not null default now(),
  metadata jsonb
);
call app.allow('select', 'payment_events', $$(select app.can('payments', 'view'))
  and ((select app.all_jobs()) or job_id in (select app.seen_jobs()))$$);

-- Store credit; a customer's balance is the sum of their rows.
create table public.customer_credits (
  id uuid primary key default gen_random_uuid(),
  business_id text not null default app.business() references public.business_settings on delete cascade,
  created_at timestamptz not null default now(),
  customer_id uuid not null references public.customers on delete cascade,
  amount numeric(12, 2) not null,
  reason text not null,
  job_id uuid references public.jobs on delete set null,
  payment_id uuid
);
call app.allow('select', 'customer_credits', $$(select app.can('customers', 'view'))$$);

create table public.customer_referrals (
  id uuid primary key default gen_random_uuid(),
  business_id text not null default app.business() references public.business_settings on delete cascade,
  created_at timestamptz not null default now(),
  referred_customer_id uuid not null references public.customers on delete cascade,
  referrer_customer_id uuid not null references public.customers on delete cascade,
  status text not null default 'pending' check (status in ('pending', 'rewarded', 'cancelled')),
  job_id uuid references public.jobs on delete set null,
  reward_job_id uuid references public.jobs on delete set null
);
create unique index customer_referrals_one_each on public.customer_referrals (referred_customer_id)
where status <> 'cancelled';
call app.allow('select', 'customer_referrals', $$(select app.can('customers', 'view'))$$);

-- Requests to the server functions that must not be done twice, such as a card's charge. Without an answer they are
-- still running, or broke off so that nobody knows what became of them.
create table app.requests (
  key text primary key,
  asked text not null,
  answer jsonb,
  created_at timestamptz not null default now()
);

-- Nobody repeats a request after a month. Only a card payment that may not be recorded stays: it must never be made again.
create function app.forget_requests() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  delete from app.requests where created_at < now() - interval '30 days'
    and (key not like 'payment %' or answer ->> 'recorded' = 'true' or answer ? 'declined');
  return null;
end $$;
create trigger forget after insert on app.requests for each statement execute function app.forget_requests();
