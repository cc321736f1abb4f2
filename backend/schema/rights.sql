-- Who may ask what, after everything was made. Procedures are granted where they are written.

grant all on all tables in schema app to service;

do $$
declare
  made record;
begin
  for made in select oid::regclass as name from pg_class
    where relnamespace = 'public'::regnamespace and relkind in ('r', 'v') and oid not in (table others)
  loop
    execute format('grant all on %s to service', made.name);
  end loop;
  -- On tables the row rules decide; one without a rule for an operation answers no rows and takes none.
  for made in select oid::regclass as name from pg_class
    where relnamespace = 'public'::regnamespace and relkind = 'r' and relrowsecurity and oid not in (table others)
  loop
    execute format('grant select on %s to anon', made.name);
    execute format('grant select, insert, update, delete on %s to authenticated', made.name);
  end loop;
  for made in select oid::regprocedure as name from pg_proc
    where pronamespace = 'public'::regnamespace and oid not in (table others)
  loop
    execute format('revoke execute on routine %s from public, anon', made.name);
  end loop;
end $$;

-- A view asks as its owner and passes every row rule.
grant select on public.business_settings_public to anon, authenticated;

-- What a person earns an hour is not for the colleagues who read the shifts.
revoke select on public.time_entries from anon, authenticated;
grant select (id, business_id, created_at, employee_id, clock_in, clock_out, auto_closed, estimated, approved_at, source,
  ended_with)
on public.time_entries to authenticated;

-- The next version takes away what this one made, and nothing else.
truncate supabase_migrations.tovrena_made;
insert into supabase_migrations.tovrena_made select name from in_public where oid not in (table others);
drop view in_public;
