-- Takes away everything that the files put in place anew: triggers, row rules, views, procedures and rights.

do $$
declare
  old record;
begin
  for old in select tgname as name, tgrelid::regclass as on_table from pg_trigger t join pg_class c on c.oid = tgrelid
    where not tgisinternal and relnamespace in ('public'::regnamespace, 'app'::regnamespace)
  loop
    execute format('drop trigger %I on %s', old.name, old.on_table);
  end loop;
  for old in select polname as name, polrelid::regclass as on_table from pg_policy p join pg_class c on c.oid = polrelid
    -- Stored files belong to the hosted service; only the rules with this name are ours.
    where relnamespace in ('public'::regnamespace, 'app'::regnamespace) or polname like 'tovrena\_%'
  loop
    execute format('drop policy %I on %s', old.name, old.on_table);
  end loop;
  for old in select oid::regclass as name from pg_class c
    where relkind = 'v' and relnamespace in ('public'::regnamespace, 'app'::regnamespace)
      and not exists (select from pg_depend where objid = c.oid and deptype = 'e')
  loop
    execute format('drop view if exists %s cascade', old.name);
  end loop;
  for old in select oid::regprocedure as name from pg_proc p
    where pronamespace in ('public'::regnamespace, 'app'::regnamespace)
      and not exists (select from pg_depend where objid = p.oid and deptype = 'e')
  loop
    begin
      execute format('drop routine %s', old.name);
    exception when dependent_objects_still_exist then
      null; -- A column's default or a check asks it; it is replaced.
    end;
  end loop;
end $$;

-- Rights start from nothing. A hosted project would give everybody everything that is made here.
alter default privileges in schema public revoke all on tables from anon, authenticated;
alter default privileges in schema public revoke all on sequences from anon, authenticated;
alter default privileges in schema public revoke all on functions from anon, authenticated;
revoke all on all tables in schema public, app from public, anon, authenticated;
revoke all on all sequences in schema public, app from public, anon, authenticated;
