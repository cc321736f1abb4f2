-- Open pages are told which records changed, and read those. Everybody in the business hears of all of
-- them, but of nothing except their ids: only so does a page learn that a record was deleted or is somebody else's now.

call app.allow('select', 'changed_records');

-- Trigger, with the kind of the record and the column that holds its id.
create function app.note_change() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  insert into changed_records (id, business_id, kind)
  -- The settings are known by the business's name.
  select distinct case tg_argv[0] when 'settings' then md5(business_id) else row_then ->> tg_argv[1] end::uuid,
    business_id, tg_argv[0]
  from unnest(array[to_jsonb(old), to_jsonb(new)]) row_then
  -- A business that is being deleted takes all of this along.
  join business_settings on business_id = row_then ->> 'business_id'
  where row_then ->> tg_argv[1] is not null
  on conflict (id, kind) do update set changed_at = excluded.changed_at
  -- Once for each transaction, however many lines it writes.
  where changed_records.changed_at <> excluded.changed_at;
  return null;
end $$;

-- The kinds are those of src/shared/business/followed-kinds.ts. They are noted as the transaction ends, so that nobody
-- waits for another's note while holding what that one needs.
do $$
declare
  part record;
begin
  for part in select * from (values
    ('jobs', 'jobs', 'id'),
    ('job_items', 'jobs', 'job_id'),
    ('job_vehicles', 'jobs', 'job_id'),
    ('job_addons', 'jobs', 'job_id'),
    ('job_discounts', 'jobs', 'job_id'),
    ('job_charges', 'jobs', 'job_id'),
    ('job_inspections', 'jobs', 'job_id'),
    ('job_pay', 'jobs', 'job_id'),
    ('job_alerts', 'jobs', 'job_id'),
    ('job_work_sessions', 'jobs', 'job_id'),
    ('payments', 'jobs', 'job_id'),
    ('invoices', 'jobs', 'job_id'),
    ('events', 'events', 'id'),
    ('customers', 'customers', 'id'),
    ('vehicles', 'customers', 'customer_id'),
    ('customer_credits', 'customers', 'customer_id'),
    ('customer_referrals', 'customers', 'referrer_customer_id'),
    ('customer_contacts', 'customers', 'customer_id'),
    ('bookings', 'bookings', 'id'),
    ('proposals', 'proposals', 'id'),
    ('employees', 'employees', 'id'),
    ('employee_pay', 'employees', 'employee_id'),
    ('shops', 'shops', 'id'),
    ('business_services', 'catalog', 'id'),
    ('business_addons', 'catalog', 'id'),
    ('service_categories', 'catalog', 'id'),
    ('service_commissions', 'catalog', 'service_id'),
    ('business_settings', 'settings', 'business_id'),
    ('time_entries', 'shifts', 'id'),
    ('time_breaks', 'shifts', 'time_entry_id'),
    ('drive_legs', 'trips', 'id'),
    ('pay_reports', 'pay_reports', 'id'),
    ('discounts', 'discounts', 'id'),
    ('discount_codes', 'discounts', 'discount_id'),
    ('discount_customers', 'discounts', 'discount_id'),
    ('discount_domains', 'discounts', 'discount_id'),
    ('discount_code_uses', 'discounts', 'code_id'),
    ('gift_cards', 'gift_cards', 'id'),
    ('gift_card_redemptions', 'gift_cards', 'gift_card_id'),
    ('gift_card_products', 'gift_card_products', 'id'),
    ('invoice_reminders', 'invoices', 'invoice_id'),
    ('sms_campaigns', 'campaigns', 'id'),
    ('activity_log', 'activity', 'id')
  ) as list (name, kind, key) loop
    execute format('create constraint trigger e_note_change after insert or update or delete on public.%I
      deferrable initially deferred for each row execute function app.note_change(%L, %L)', part.name, part.kind, part.key);
  end loop;
end $$;

-- The records that changed since some seconds before a moment, or before now, and the present moment: devices' clocks are
-- wrong, or set meanwhile. In one value, because of rows an answer holds a thousand at most.
create function public.changed_since(p_since timestamptz default now(), p_seconds int default 0) returns jsonb
language sql stable as $$
  select jsonb_build_object('at', now(), 'records', coalesce(jsonb_agg(record), '[]')) from changed_records record
  where business_id = app.business() and changed_at > p_since - make_interval(secs => p_seconds)
$$;
grant execute on function public.changed_since to authenticated;

-- For pages that were opened before an update.
create function public.changed_lately(p_seconds int) returns jsonb
language sql stable as $$
  select coalesce(jsonb_agg(record), '[]') from changed_records record
  where business_id = app.business() and changed_at > now() - make_interval(secs => p_seconds)
$$;
grant execute on function public.changed_lately to authenticated;
