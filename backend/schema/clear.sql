-- Takes away everything that the files put in place anew: triggers, row rules, views, procedures and rights.

do $$
declare
  old record;
begin
  -- Others may hang triggers on these tables, too, such as those that call a server function.
  for old in select tgname as name, tgrelid::regclass as on_table from pg_trigger join pg_proc p on p.oid = tgfoid
    where not tgisinternal and pronamespace = 'app'::regnamespace
  loop
    execute format('drop trigger %I on %s', old.name, old.on_table);
  end loop;
  for old in select polname as name, polrelid::regclass as on_table from pg_policy p join pg_class c on c.oid = polrelid
    -- Stored files belong to the hosted service; only the rules with this name are ours.
    where relnamespace in ('public'::regnamespace, 'app'::regnamespace) and c.oid not in (table others)
      or polname like 'tovrena\_%'
  loop
    execute format('drop policy %I on %s', old.name, old.on_table);
  end loop;
  for old in
    select 'view' as kind, oid::regclass::text as name from pg_class
      where relkind = 'v' and relnamespace in ('public'::regnamespace, 'app'::regnamespace) and oid not in (table others)
    union all select 'routine', oid::regprocedure::text from pg_proc
      where pronamespace in ('public'::regnamespace, 'app'::regnamespace) and oid not in (table others)
  loop
    begin
      execute format('drop %s %s', old.kind, old.name);
    exception when dependent_objects_still_exist then
      null; -- A column's default, a check or something of others asks it; it is replaced.
    end;
  end loop;
  for old in select oid::regclass as name from pg_class
    where relkind in ('r', 'v', 'S') and relnamespace in ('public'::regnamespace, 'app'::regnamespace)
      and oid not in (table others)
  loop
    execute format('revoke all on %s from public, anon, authenticated', old.name);
  end loop;
end $$;
