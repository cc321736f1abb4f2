create table public.employees (
  id uuid primary key default gen_random_uuid(),
  business_id text not null default app.business() references public.business_settings on delete cascade,
  created_at timestamptz not null default now(),
  first_name text not null default '',
  last_name text not null default '',
  email text not null check (email <> ''),
  phone text,
  -- Empty, because the whole team reads it: notes about people are in `employee_pay`.
  notes text,
  photo_url text,
  preferred_payment_method text,
  role text not null check (role <> ''),
  is_active boolean not null default true
);
create unique index on public.employees (business_id, lower(email));
create index on public.employees (lower(email));

call app.allow('select', 'employees');
call app.allow('insert', 'employees', '(select app.is_owner())');
call app.allow('update', 'employees', '(select app.is_manager())');

-- The sign-in page names no business yet and asks where the person works.
create policy employees_own_rows on public.employees for select to authenticated
using ((select app.named_business()) is null and lower(email) = (select app.email())
  and business_id = coalesce((select app.only_business()), business_id));

create function app.guard_people() returns trigger
language plpgsql as $$
begin
  if app.by_client() and not app.is_owner() then
    perform app.require(
      new.role = old.role and new.is_active = old.is_active and lower(new.email) = lower(old.email));
  end if;
  if old.role = 'Owner' and old.is_active and (new.role <> 'Owner' or not new.is_active) then
    -- Two Owners who switch each other off must not both succeed.
    perform pg_advisory_xact_lock(hashtext('owners of ' || old.business_id));
    if not exists (
      select from public.employees
      where business_id = old.business_id and id <> old.id and role = 'Owner' and is_active
    ) then
      perform app.refuse('A business needs at least one active Owner.');
    end if;
  end if;
  return new;
end $$;
create trigger c_guard before update on public.employees for each row execute function app.guard_people();

create table public.employee_pay (
  employee_id uuid primary key references public.employees on delete cascade,
  business_id text not null default app.business() references public.business_settings on delete cascade,
  created_at timestamptz not null default now(),
  -- Null means "not set", which is not the same as 0.
  hourly_rate numeric(12, 2) check (hourly_rate >= 0),
  commission_pct numeric(6, 2) check (commission_pct between 0 and 100)
);
call app.allow('select', 'employee_pay', '(select app.is_manager())');
call app.allow('insert', 'employee_pay', '(select app.is_manager())');
call app.allow('update', 'employee_pay', '(select app.is_manager())');
