-- What stands in "public" and was not made by this system: a project may keep tables and procedures of its own there,
-- made by hand, by an extension or by the hosted service's own tool. They and their rights stay as they are.

create table if not exists supabase_migrations.tovrena_made (name text primary key);

create temp view in_public as
select oid, (pg_identify_object(tableoid, oid, 0)).identity as name from (
  select tableoid, oid from pg_class where relnamespace = 'public'::regnamespace and relkind in ('r', 'p', 'v', 'm', 'f', 'S')
  union all select tableoid, oid from pg_proc where pronamespace = 'public'::regnamespace
) things;

create temp table others on commit drop as
select oid from in_public where name not in (select name from supabase_migrations.tovrena_made)
  -- The hosted service's own tool may have applied the changes.
  and name <> all (string_to_array(current_setting('tovrena.tables'), ','))
  -- Before this was recorded, everything there was the system's.
  and (to_regclass('public.business_settings_public') is null or exists (select from supabase_migrations.tovrena_made));
