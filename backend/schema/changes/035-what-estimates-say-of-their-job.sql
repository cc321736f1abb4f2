-- An estimate says where its job is done, what size its prices are for, with whom at a company it is agreed, and what the
-- company's agreement takes off.
alter table public.proposals
  add column if not exists location_type text check (location_type in ('field', 'shop')),
  add column if not exists shop_id uuid references public.shops on delete set null,
  add column if not exists service_address text,
  add column if not exists vehicle_type text,
  add column if not exists contact_id uuid references public.customer_contacts on delete set null,
  add column if not exists fleet_discount_percent numeric(6, 2) not null default 0
    check (fleet_discount_percent between 0 and 100);
