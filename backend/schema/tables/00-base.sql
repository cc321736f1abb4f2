-- The system's own schema and the small tools that every table file and procedure uses.

-- Rights start from nothing. A hosted project would give everybody everything that is made here.
alter default privileges in schema public revoke all on tables from anon, authenticated;
alter default privileges in schema public revoke all on sequences from anon, authenticated;
alter default privileges in schema public revoke all on functions from anon, authenticated;

create schema app;
grant usage on schema public, app to anon, authenticated, service;

-- Refuses with a sentence that reaches the user as it is.
create function app.refuse(message text) returns void
language plpgsql as $$
begin
  raise exception using errcode = 'P0001', message = message;
end $$;

create function app.require(allowed boolean) returns void
language plpgsql as $$
begin
  if allowed is not true then
    perform app.refuse('You may not do this.');
  end if;
end $$;

-- The last word of a row rule: row-level security would refuse the row, too, but with a message for engineers.
create function app.refuse_row() returns boolean
language plpgsql as $$
begin
  raise insufficient_privilege using message = 'You may not do this.';
end $$;

-- Whether a person writes the table directly. Procedures run as their owner and are not held to client rules.
-- Triggers that ask this must not be "security definer" themselves.
create function app.by_client() returns boolean
language sql stable as $$ select current_user in ('anon', 'authenticated') $$;

-- Codes that people read aloud and type: no I, O, 0 or 1. The apps know the letters from
-- src/shared/rules/values/text.ts.
create function app.random_code(length int) returns text
language sql volatile as $$
  select string_agg(
    substr('ABCDEFGHJKLMNPQRSTUVWXYZ23456789', 1 + get_byte(uuid_send(gen_random_uuid()), 15) % 32, 1), '')
  from generate_series(1, length)
$$;

-- A row rule. Every rule also holds the row to the caller's business.
-- "allowed" decides which rows are read, changed or deleted; "after" what a new or changed row may look like.
-- Write calls that do not depend on the row as (select app.can(...)), so that they run once and not per row.
create procedure app.allow(operation text, on_table text, allowed text default 'true', after text default null)
language plpgsql as $$
declare
  rule constant text := 'business_id = (select app.business()) and (%s)';
begin
  execute format('create policy %I on public.%I for %s to authenticated ', on_table || '_' || operation, on_table, operation)
    || case when operation <> 'insert' then format('using (' || rule || ') ', allowed) else '' end
    || case when operation in ('insert', 'update') then format('with check (' || rule || ' or app.refuse_row())', coalesce(after, allowed)) else '' end;
end $$;

-- Trigger: columns that only the server writes. The argument names them with the value a client's new row gets;
-- a client's update leaves them as they are. What the client sent there is ignored, not refused.
create function app.server_columns() returns trigger
language plpgsql as $$
declare
  columns jsonb := tg_argv[0]::jsonb;
begin
  if app.by_client() then
    if tg_op = 'UPDATE' then
      select jsonb_object_agg(name, to_jsonb(old) -> name) into columns from jsonb_object_keys(columns) name;
    end if;
    new := jsonb_populate_record(new, columns);
  end if;
  return new;
end $$;

-- Trigger: the only columns that a client's update changes; all others keep their value.
create function app.client_columns() returns trigger
language plpgsql as $$
begin
  if app.by_client() then
    new := jsonb_populate_record(
      old, (select jsonb_object_agg(name, to_jsonb(new) -> name) from unnest(tg_argv) name));
  end if;
  return new;
end $$;

create table app.counters (
  business_id text not null,
  kind text not null check (kind in ('job', 'invoice', 'estimate')),
  value int not null default 0,
  primary key (business_id, kind)
);

-- The next number of a business. A number that was given by hand (imports) moves the counter past it.
create function app.next_number(business text, counter text, given int default null) returns int
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  number int;
begin
  insert into app.counters as c (business_id, kind, value) values (business, counter, coalesce(given, 1))
  on conflict (business_id, kind) do update set value = case
    when given is null then c.value + 1 else greatest(c.value, given) end
  returning value into number;
  return coalesce(given, number);
end $$;
revoke execute on function app.next_number from public;
