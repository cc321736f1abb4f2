-- Automatic rules, and the rule behind every code.
create table public.discounts (
  id uuid primary key default gen_random_uuid(),
  business_id text not null default app.business() references public.business_settings on delete cascade,
  created_at timestamptz not null default now(),
  name text not null check (length(name) <= 60),
  note text check (length(note) <= 500),
  kind text not null check (kind in ('percent', 'fixed')),
  value numeric not null check (value > 0),
  applies_to text not null default 'all' check (applies_to in ('all', 'services')),
  service_ids uuid[] not null default '{}',
  include_addons boolean not null default true,
  valid_from date,
  valid_until date,
  is_active boolean not null default true,
  is_code_only boolean not null default false
);

create table public.discount_codes (
  id uuid primary key default gen_random_uuid(),
  business_id text not null default app.business() references public.business_settings on delete cascade,
  created_at timestamptz not null default now(),
  code text not null check (code ~ '^[A-Z0-9-]{4,20}$'),
  discount_id uuid not null references public.discounts on delete cascade,
  scope text not null check (scope in ('group', 'individual')),
  customer_id uuid references public.customers on delete cascade,
  max_uses int check (max_uses >= 1),
  max_uses_per_customer int not null default 1 check (max_uses_per_customer >= 1),
  is_active boolean not null default true,
  unique (business_id, code)
);

create table public.discount_customers (
  id uuid primary key default gen_random_uuid(),
  business_id text not null default app.business() references public.business_settings on delete cascade,
  created_at timestamptz not null default now(),
  discount_id uuid not null references public.discounts on delete cascade,
  customer_id uuid not null references public.customers on delete cascade,
  unique (discount_id, customer_id)
);

create table public.discount_domains (
  id uuid primary key default gen_random_uuid(),
  business_id text not null default app.business() references public.business_settings on delete cascade,
  created_at timestamptz not null default now(),
  discount_id uuid not null references public.discounts on delete cascade,
  domain text not null check (domain = lower(domain) and domain !~ '@'),
  unique (discount_id, domain)
);

do $$
declare
  name text;
  operation text;
begin
  foreach name in array '{discounts, discount_codes, discount_customers, discount_domains}'::text[] loop
    foreach operation in array '{select, insert, update, delete}'::text[] loop
      call app.allow(operation, name, '(select app.is_manager())');
    end loop;
  end loop;
end $$;

-- One for selected services needs some, else it takes nothing off and nobody learns why. Those that stand so already can
-- still be edited. Checked in the form, too: src/admin/money/discounts/form-state.ts.
create function app.lacks_services(discount public.discounts) returns boolean
language sql stable as $$
  select coalesce(discount.is_active and discount.applies_to = 'services' and not exists (
    select from public.business_services where id = any (discount.service_ids)), false)
$$;
create function app.ask_for_services() returns trigger
language plpgsql as $$
begin
  if app.by_client() and app.lacks_services(new) and (tg_op = 'INSERT' or not app.lacks_services(old)) then
    perform app.refuse('Choose at least one service.');
  end if;
  return new;
end $$;
create trigger b_services before insert or update on public.discounts for each row
execute function app.ask_for_services();

-- The discount behind a code is always active; the code itself is switched.
create function app.ask_for_services_of_code() returns trigger
language plpgsql as $$
begin
  if app.by_client() and exists (
    select from public.discounts behind where id = new.discount_id and app.lacks_services(behind)
  ) then
    perform app.refuse('Choose at least one service.');
  end if;
  return new;
end $$;
create trigger b_services before update on public.discount_codes for each row
when (new.is_active and not old.is_active) execute function app.ask_for_services_of_code();

create table public.discount_code_uses (
  id uuid primary key default gen_random_uuid(),
  business_id text not null default app.business() references public.business_settings on delete cascade,
  created_at timestamptz not null default now(),
  code_id uuid not null references public.discount_codes on delete cascade,
  customer_id uuid references public.customers on delete set null,
  job_id uuid references public.jobs on delete cascade,
  -- A released use counts no more.
  released_at timestamptz
);
call app.allow('select', 'discount_code_uses', '(select app.is_manager())');

create table public.gift_cards (
  id uuid primary key default gen_random_uuid(),
  business_id text not null default app.business() references public.business_settings on delete cascade,
  created_at timestamptz not null default now(),
  customer_id uuid references public.customers on delete set null,
  name text not null check (length(name) <= 80),
  code text not null unique check (code ~ '^[A-HJ-NP-Z2-9]{12}$'),
  public_token text not null default gen_random_uuid()::text unique,
  theme text not null default 'none',
  initial_amount numeric(12, 2) not null check (initial_amount > 0),
  balance numeric(12, 2) not null check (balance >= 0),
  expires_at date,
  voided_at timestamptz,
  void_reason text,
  source text not null default 'internal' check (source in ('internal', 'online')),
  recipient_name text,
  recipient_email text,
  purchaser_name text,
  purchaser_email text,
  message text,
  created_by text,
  sent_at timestamptz
);
create index on public.gift_cards (business_id, created_at);

-- Whoever knows a card's code can spend it, so only those read it who look after cards. Whoever takes payments is told
-- what a job's customer can pay with (gift_cards_of_job), and takes any code that a customer shows.
call app.allow('select', 'gift_cards', $$(select app.can('giftcards', 'view')
    and (app.is_manager() or app.can('giftcards', 'create') or app.can('giftcards', 'update')))
  and ((select not app.can('misc', 'assigned_only')) or customer_id in (select app.customers_of_seen_jobs()))$$);
call app.allow('insert', 'gift_cards', $$(select app.can('giftcards', 'create'))$$);
call app.allow('update', 'gift_cards', $$(select app.can('giftcards', 'update'))$$);
call app.allow('delete', 'gift_cards', $$source = 'internal' and (select app.can('giftcards', 'delete'))$$);

create function app.make_gift_card() returns trigger
language plpgsql as $$
begin
  if app.by_client() then
    new.code := null;
    new.public_token := gen_random_uuid()::text;
    new.balance := null;
    new.source := 'internal';
    new.voided_at := null;
    new.void_reason := null;
    new.sent_at := null;
  end if;
  new.code := coalesce(new.code, app.random_code(12));
  new.balance := coalesce(new.balance, new.initial_amount);
  return new;
end $$;
create trigger b_make before insert on public.gift_cards for each row execute function app.make_gift_card();
create trigger b_client_columns before update on public.gift_cards for each row
execute function app.client_columns('customer_id', 'name', 'theme', 'recipient_name', 'recipient_email', 'expires_at');

create table public.gift_card_redemptions (
  id uuid primary key default gen_random_uuid(),
  business_id text not null default app.business() references public.business_settings on delete cascade,
  created_at timestamptz not null default now(),
  gift_card_id uuid not null references public.gift_cards,
  kind text not null check (kind in ('redeem', 'return', 'adjust', 'void')),
  place text not null check (place in ('pay_page', 'team', 'booking', 'admin')),
  -- What the card gained; redeeming is negative.
  amount numeric(12, 2) not null,
  note text,
  by_name text,
  job_id uuid references public.jobs on delete set null,
  invoice_id uuid references public.invoices on delete set null,
  returned_redemption_id uuid unique references public.gift_card_redemptions
);
-- The foreign key would refuse it, too, but not in words for the person.
create function app.keep_used_gift_card() returns trigger
language plpgsql security definer set search_path = public, pg_temp
as $$
begin
  if exists (select from gift_card_redemptions where gift_card_id = old.id) then
    raise foreign_key_violation using message = 'This gift card was used, so it can''t be deleted.';
  end if;
  return old;
end $$;
create trigger b_keep_used before delete on public.gift_cards for each row when (app.by_client())
execute function app.keep_used_gift_card();

-- What came off a card for a job or an online request is that one's money, too: it is refunded, and goes over to the job.
call app.allow('select', 'gift_card_redemptions', $$
  -- Every Manager may turn a request into a job.
  (job_id is null and (place = 'booking' or returned_redemption_id is not null) and (select app.is_manager()))
  or ((select app.can('giftcards', 'view')) or (job_id is not null and (select app.can('payments', 'update')))
    or ((place = 'booking' or returned_redemption_id is not null) and (select app.is_manager())))
  and ((select not app.can('misc', 'assigned_only')) or job_id in (select app.seen_jobs())
    or gift_card_id in (select id from public.gift_cards))$$);

create table public.gift_card_products (
  id uuid primary key default gen_random_uuid(),
  business_id text not null default app.business() references public.business_settings on delete cascade,
  created_at timestamptz not null default now(),
  category_id uuid references public.service_categories on delete set null,
  name text not null,
  description text,
  fixed_amounts numeric(12, 2)[] not null default '{}',
  allow_custom boolean not null default false,
  min_amount numeric(12, 2),
  max_amount numeric(12, 2),
  is_active boolean not null default true,
  sort_order int not null default 0
);
call app.allow('select', 'gift_card_products', '(select app.is_manager())');
call app.allow('insert', 'gift_card_products', '(select app.is_owner())');
call app.allow('update', 'gift_card_products', '(select app.is_owner())');
call app.allow('delete', 'gift_card_products', '(select app.is_owner())');

create table public.gift_card_orders (
  id uuid primary key default gen_random_uuid(),
  business_id text not null default app.business() references public.business_settings on delete cascade,
  created_at timestamptz not null default now(),
  amount numeric(12, 2) not null,
  refunded_amount numeric(12, 2) not null default 0 check (refunded_amount between 0 and amount),
  status text not null default 'paid',
  recipient_name text,
  gift_card_id uuid references public.gift_cards on delete set null,
  square_payment_id text
);
create index on public.gift_card_orders (business_id, created_at);
call app.allow('select', 'gift_card_orders', $$(select app.is_manager() and app.can('giftcards', 'view'))$$);
