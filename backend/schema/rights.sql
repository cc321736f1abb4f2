-- Who may ask what, after everything was made. Procedures are granted where they are written.

grant all on all tables in schema public, app to service;

-- On tables the row rules decide; one without a rule for an operation answers no rows and takes none.
do $$
declare
  ruled record;
begin
  for ruled in select oid::regclass as name from pg_class
    where relnamespace = 'public'::regnamespace and relkind = 'r' and relrowsecurity
  loop
    execute format('grant select on %s to anon', ruled.name);
    execute format('grant select, insert, update, delete on %s to authenticated', ruled.name);
  end loop;
end $$;

-- A view asks as its owner and passes every row rule.
grant select on public.business_settings_public to anon, authenticated;

-- What a person earns an hour is not for the colleagues who read the shifts.
revoke select on public.time_entries from anon, authenticated;
grant select (id, business_id, created_at, employee_id, clock_in, clock_out, auto_closed, estimated, approved_at, source)
on public.time_entries to authenticated;

revoke execute on all functions in schema public from public, anon;
