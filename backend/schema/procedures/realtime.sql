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

-- Triggers run by name: this one before those that change the row again, so that its making is told first.
do $$
declare
  watched record;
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
  end loop;
end $$;
