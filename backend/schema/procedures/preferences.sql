-- Preferences of the open business that not everybody may read or write as table columns.
-- Checked in the apps, too: src/shared/rules/invoices/past-due-reminders.ts, src/shared/rules/vehicles/vehicle-type-list.ts.
-- What an invoice still asks for: src/shared/rules/money/asked.ts.

create function public.get_business_prefs() returns jsonb
language plpgsql stable security definer set search_path = public, pg_temp
as $$
begin
  perform app.require(app.me() is not null);
  return (
    select jsonb_build_object(
      'calendar_prefs', calendar_prefs, 'locale_prefs', locale_prefs, 'job_prefs', job_prefs,
      'proposal_prefs', proposal_prefs, 'pdf_prefs', pdf_prefs, 'customer_prefs', customer_prefs,
      'shop_prefs', shop_prefs, 'form_prefs', form_prefs, 'role_prefs', role_prefs, 'team_prefs', team_prefs,
      'tax_prefs', tax_prefs, 'fee_prefs', fee_prefs, 'referral_prefs', referral_prefs,
      'past_due_prefs', case when app.is_manager() then past_due_prefs end
    )
    from business_settings where business_id = app.business()
  );
end $$;

create function app.whole_number_within(p_value jsonb, p_lowest int, p_highest int) returns boolean
language sql immutable
as $$
  select coalesce(
    case when jsonb_typeof(p_value) = 'number'
    then p_value::numeric between p_lowest and p_highest and p_value::numeric = trunc(p_value::numeric) end,
    false)
$$;

create function public.set_past_due_prefs(p jsonb, p_version int default null) returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
begin
  perform app.require(app.is_owner());
  if jsonb_typeof(p -> 'enabled') is distinct from 'boolean' then
    perform app.refuse('Say whether past-due reminders are on or off.');
  elsif not app.whole_number_within(p -> 'first_after_days', 0, 90) then
    perform app.refuse('The first reminder goes out 0 to 90 whole days after the due date.');
  elsif not app.whole_number_within(p -> 'every_days', 1, 90) then
    perform app.refuse('Reminders repeat every 1 to 90 whole days.');
  elsif not app.whole_number_within(p -> 'max_sends', 1, 10) then
    perform app.refuse('Reminders stop after 1 to 10 times.');
  elsif coalesce(p ->> 'channel', '') not in ('email', 'sms', 'both') then
    perform app.refuse('Reminders go out by email, by text or by both.');
  end if;
  update business_settings
  set version = coalesce(p_version, version), past_due_prefs = jsonb_build_object(
    'enabled', p -> 'enabled', 'first_after_days', p -> 'first_after_days', 'every_days', p -> 'every_days',
    'max_sends', p -> 'max_sends', 'channel', p -> 'channel')
  where business_id = app.business();
end $$;

-- How many first reminders the next run would send: a job is reminded of its newest open invoice only.
create function public.past_due_backlog_count(p_first_after_days int) returns int
language plpgsql stable security definer set search_path = public, pg_temp
as $$
declare
  business constant text := app.business();
  today constant date := app.today(business);
begin
  perform app.require(app.is_owner());
  if p_first_after_days is null or p_first_after_days not between 0 and 90 then
    perform app.refuse('Enter whole days from 0 to 90.');
  end if;
  return (
    select count(*) from (
      select distinct on (i.job_id) i.id, i.due_by
      from invoices i
      join jobs j on j.id = i.job_id
      where i.business_id = business and i.status not in ('Draft', 'Paid', 'Refunded')
        and j.status is distinct from 'Cancelled' and j.balance_due > 0 and i.final_amount > i.amount_paid
      order by i.job_id, i.created_at desc, i.id
    ) newest
    where due_by < today and today - due_by >= p_first_after_days
      and not exists (select from invoice_reminders r where r.invoice_id = newest.id)
  );
end $$;

-- The former names of vehicle types, each with the one of today, after some got another. What a type is called again is
-- nobody's former name. Looked up in src/shared/rules/vehicles/priced-type.ts.
create function app.former_types(p_known jsonb, p_renamed jsonb, p_types text[]) returns jsonb
language sql immutable
as $$
  select coalesce(jsonb_object_agg(key, value), '{}')
  from jsonb_each((
    select coalesce(jsonb_object_agg(key, coalesce(p_renamed -> value, to_jsonb(value))), '{}') from jsonb_each_text(p_known)
  ) || p_renamed)
  where lower(key) <> all (select lower(type) from unnest(p_types) type)
$$;

-- Stores the business's vehicle types in their order, and moves prices to the new names of renamed types. Prices are
-- named by their ids, so that a repeated request doesn't swap two types back. A type without any is in `p_renamed`, by its
-- former name; pages that were opened before an update don't say so.
create function public.vehicle_types_save(
  p_types text[], p_prices jsonb, p_version int default null, p_renamed jsonb default '{}')
returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  renamed jsonb;
begin
  perform app.require(app.is_owner());
  if exists (select from unnest(p_types) type where length(coalesce(type, '')) not between 1 and 40 or type <> trim(type)) then
    perform app.refuse('Every vehicle type needs a name.');
  elsif (select count(distinct lower(type)) < count(*) from unnest(p_types) type) then
    perform app.refuse('Two vehicle types have the same name.');
  elsif exists (select from jsonb_each_text(p_prices) where value <> all (p_types)) then
    perform app.refuse('A price can only move to a vehicle type of the list.');
  end if;
  select p_renamed || coalesce(jsonb_object_agg(s.vehicle_type, price.value), '{}') into renamed
  from business_services s join jsonb_each_text(p_prices) price on s.id = price.key::uuid
  where s.business_id = app.business() and s.vehicle_type <> '' and s.vehicle_type <> price.value;
  update business_services s set vehicle_type = price.value
  from jsonb_each_text(p_prices) price
  where s.business_id = app.business() and s.id = price.key::uuid and s.vehicle_type is distinct from price.value;
  update business_settings set version = coalesce(p_version, version), vehicle_types = to_jsonb(p_types),
    former_vehicle_types = app.former_types(former_vehicle_types, renamed, p_types)
  where business_id = app.business();
end $$;

create function public.pay_link_base() returns text
language plpgsql stable security definer set search_path = public, pg_temp
as $$
begin
  perform app.require(app.me() is not null);
  return (select nullif(link_domain, '') from business_settings where business_id = app.business());
end $$;

revoke execute on function public.get_business_prefs, app.whole_number_within, app.former_types, public.set_past_due_prefs,
  public.past_due_backlog_count, public.vehicle_types_save, public.pay_link_base from public;
grant execute on function public.get_business_prefs, public.set_past_due_prefs, public.past_due_backlog_count,
  public.vehicle_types_save, public.pay_link_base, app.former_types to authenticated;
