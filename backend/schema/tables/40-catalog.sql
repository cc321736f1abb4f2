create table public.service_categories (
  id uuid primary key default gen_random_uuid(),
  business_id text not null default app.business() references public.business_settings on delete cascade,
  created_at timestamptz not null default now(),
  name text not null,
  slug text not null,
  visibility text not null default 'public' check (visibility in ('public', 'private', 'hidden')),
  sort_order int not null default 0,
  unique (business_id, slug)
);
call app.allow('select', 'service_categories');
call app.allow('insert', 'service_categories', '(select app.is_owner())');
call app.allow('update', 'service_categories', '(select app.is_owner())');
call app.allow('delete', 'service_categories', '(select app.is_owner())');

-- Services, links and old bookings name a category by its slug.
create trigger b_server_columns before update on public.service_categories for each row
execute function app.server_columns('{"slug": null}');

-- One price of one package for one vehicle type, or the package's single price.
create table public.business_services (
  id uuid primary key default gen_random_uuid(),
  business_id text not null default app.business() references public.business_settings on delete cascade,
  created_at timestamptz not null default now(),
  category text not null,
  category_id uuid references public.service_categories on delete cascade,
  package text,
  vehicle_type text default '',
  pricing text not null default 'vehicle',
  price numeric(12, 2),
  duration_minutes int,
  description text,
  image_url text,
  is_active boolean not null default true,
  sort_order int not null default 0,
  at_shop boolean not null default false,
  taxable boolean not null default true,
  included_items jsonb not null default '{}',
  sale_price numeric(12, 2),
  sale_on boolean not null default false,
  sale_start date,
  sale_end date
);
call app.allow('select', 'business_services');
call app.allow('insert', 'business_services', '(select app.is_owner())');
call app.allow('update', 'business_services', '(select app.is_owner())');
call app.allow('delete', 'business_services', '(select app.is_owner())');

-- Older services name their category only by its slug.
create function app.in_hidden_category(service public.business_services) returns boolean
language sql stable security definer set search_path = public, pg_temp as $$
  select exists (
    select from service_categories c
    where c.business_id = service.business_id and c.visibility = 'hidden'
      and case when service.category_id is null then c.slug = service.category else c.id = service.category_id end)
$$;
create policy business_services_public on public.business_services for select to anon
using (is_active and not app.in_hidden_category(business_services));

create table public.business_addons (
  id uuid primary key default gen_random_uuid(),
  business_id text not null default app.business() references public.business_settings on delete cascade,
  created_at timestamptz not null default now(),
  name text not null,
  price numeric(12, 2),
  price_varies boolean not null default false,
  description text,
  category text,
  -- Null offers the add-on in every category.
  category_ids uuid[],
  duration_minutes int,
  is_active boolean not null default true,
  taxable boolean not null default true,
  sale_price numeric(12, 2),
  sale_on boolean not null default false,
  sale_start date,
  sale_end date,
  sort_order int not null default 0
);
call app.allow('select', 'business_addons');
call app.allow('insert', 'business_addons', '(select app.is_owner())');
call app.allow('update', 'business_addons', '(select app.is_owner())');
call app.allow('delete', 'business_addons', '(select app.is_owner())');
create policy business_addons_public on public.business_addons for select to anon using (is_active);

create table public.service_commissions (
  service_id uuid primary key references public.business_services on delete cascade,
  business_id text not null default app.business() references public.business_settings on delete cascade,
  created_at timestamptz not null default now(),
  commission_pct numeric(6, 2) not null check (commission_pct between 0 and 100)
);
call app.allow('select', 'service_commissions', '(select app.is_manager())');
call app.allow('insert', 'service_commissions', '(select app.is_owner())');
call app.allow('update', 'service_commissions', '(select app.is_owner())');
call app.allow('delete', 'service_commissions', '(select app.is_owner())');
