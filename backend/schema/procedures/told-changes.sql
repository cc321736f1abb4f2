-- A change may bring its own lines for the log, in the header "x-tovrena-told". All of it is stored or nothing is: a page
-- that wrote them afterwards would never do so where the answer gets lost. What changes nothing tells nothing.

create function app.log_told() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  if tg_op = 'UPDATE' and to_jsonb(old) - 'version' = to_jsonb(new) - 'version' then
    return null;
  end if;
  -- Their moments tell in which order they were brought.
  insert into activity_log (id, business_id, created_at, actor_name, actor_email, entity, action, entity_id, entity_ref,
    message)
  select (line ->> 'id')::uuid, app.business(), clock_timestamp(), app.name_of_person(app.business(), app.email()),
    app.email(), line ->> 'entity', line ->> 'action', line ->> 'entity_id', line ->> 'entity_ref', line ->> 'message'
  from jsonb_array_elements((current_setting('request.headers')::jsonb ->> 'x-tovrena-told')::jsonb) line
  on conflict (id) do nothing;
  return null;
end $$;

-- A phone sends a step until it hears of it. Under a known line it was taken before, and what became of the job since stands.
create function app.refuse_step_again() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  if exists (
    select from jsonb_array_elements((current_setting('request.headers')::jsonb ->> 'x-tovrena-told')::jsonb) line
    join activity_log known on known.id = (line ->> 'id')::uuid
    where known.created_at < now()
  ) then
    perform app.refuse('Somebody changed the status of this job meanwhile.');
  end if;
  return new;
end $$;
create trigger d_step_once before update of status on public.jobs for each row
when (app.by_client() and new.status is distinct from old.status
  and current_setting('request.headers', true) like '%"x-tovrena-told"%')
execute function app.refuse_step_again();

do $$
declare
  tbl name;
begin
  for tbl in select c.relname from pg_class c
    join pg_attribute a on a.attrelid = c.oid and a.attname = 'business_id' and not a.attisdropped
    where c.relnamespace = 'public'::regnamespace and c.relkind = 'r' and c.oid not in (table others)
      and c.relname not in ('activity_log', 'changed_records')
  loop
    execute format('create trigger f_log_told after insert or update or delete on public.%I for each row
      when (current_setting(''request.headers'', true) like ''%%"x-tovrena-told"%%'') execute function app.log_told()', tbl);
  end loop;
end $$;
