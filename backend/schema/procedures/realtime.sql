-- Tells the server which rows changed, once the change is committed. It reads each row again as the person who listens.

create function app.tell_change() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  told jsonb := to_jsonb(case when tg_op = 'DELETE' then old else new end);
begin
  perform pg_notify('row_changes', json_build_object('table', tg_table_name, 'type', tg_op, 'key', (
    select jsonb_object_agg(attname, told -> attname::text) from pg_index join pg_attribute on attrelid = indrelid
    where indrelid = tg_relid and indisprimary and attnum = any (indkey)))::text);
  return null;
end $$;

-- The hosted service looks at each changed row with the listener's claims, outside of any request. People hear of every
-- business where they are active, and of each only what they may read there: the row is read again as if a request had named
-- its business.
create function app.is_live() returns boolean
language sql stable as $$
  select coalesce(current_setting('request.headers', true), '') = ''
    and coalesce(current_setting('app.told_business', true), '') = ''
$$;

create function app.hears(of_table text, row_id uuid, business text) returns boolean
language plpgsql as $$
declare
  is_read boolean;
begin
  perform set_config('app.told_business', business, true);
  execute format('select exists (select from public.%I where id = $1)', of_table) into is_read using row_id;
  perform set_config('app.told_business', '', true);
  return is_read;
end $$;

create function app.heard_businesses() returns text[]
language sql stable as $$
  select case when app.is_live() then app.own_businesses() else array[app.business()] end
$$;

-- Triggers run by name: this one before those that change the row again, so that its making is told first.
do $$
declare
  watched record;
  rule record;
begin
  for watched in select * from (values
    ('bookings', 'insert'),
    ('payment_events', 'insert'),
    ('invoice_comments', 'insert'),
    ('gift_card_orders', 'insert'),
    ('team_messages', 'insert'),
    ('sms_messages', 'insert or update or delete'),
    ('changed_records', 'insert or update')
  ) as list (name, changes) loop
    execute format('create trigger a_tell_change after %s on public.%I for each row execute function app.tell_change()',
      watched.changes, watched.name);
    select policyname as name, qual as allowed into strict rule from pg_policies
    where schemaname = 'public' and tablename = watched.name and cmd = 'SELECT';
    -- The first part alone can be looked up in an index.
    execute format('alter policy %I on public.%I using (business_id = any ((select app.heard_businesses())::text[])
      and case when (select app.is_live()) then app.hears(%L, id, business_id) else %s end)',
      rule.name, watched.name, watched.name, rule.allowed);
  end loop;
end $$;
