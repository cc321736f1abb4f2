-- What the hosted service has to know of this system: who serves, which files, which live changes.

-- Server functions come as this role, which passes row rules by itself.
grant usage on schema public, app to service_role;
grant all on all tables in schema app to service_role;
grant all on all sequences in schema app to service_role;
grant execute on all functions in schema app to service_role;
do $$
declare
  made record;
begin
  for made in
    select 'table' as kind, oid::regclass::text as name from pg_class
      where relnamespace = 'public'::regnamespace and relkind in ('r', 'v', 'S') and oid not in (table others)
    union all select 'routine', oid::regprocedure::text from pg_proc
      where pronamespace = 'public'::regnamespace and oid not in (table others)
  loop
    execute format('grant all on %s %s to service_role', made.kind, made.name);
  end loop;
end $$;

-- What the apps send, and what comes with customers' texts. Nothing that a browser would run.
insert into storage.buckets (id, name, public, file_size_limit, allowed_mime_types)
select id, id, id in ('catalog-photos', 'job-photos'), 10485760,
  '{image/jpeg, image/png, image/webp, image/gif, image/heic, image/heif, image/avif}'::text[]
    || case when id = 'message-photos'
      then '{video/mp4, video/3gpp, video/quicktime, audio/amr, audio/mpeg, audio/mp4, application/pdf, text/vcard}'::text[]
      else '{}' end
from unnest('{catalog-photos, job-photos, inspection-photos, message-photos}'::text[]) id
on conflict (id) do update set public = excluded.public, file_size_limit = excluded.file_size_limit,
  allowed_mime_types = excluded.allowed_mime_types
where (buckets.public, buckets.file_size_limit, buckets.allowed_mime_types)
  is distinct from (excluded.public, excluded.file_size_limit, excluded.allowed_mime_types);

-- Whoever deletes a file has to see it.
create policy tovrena_read on storage.objects for select to authenticated
using (app.may_read_file(bucket_id, name) or app.may_delete_file(bucket_id, name, owner_id));
create policy tovrena_add on storage.objects for insert to authenticated
with check (app.may_add_file(bucket_id, name));
create policy tovrena_delete on storage.objects for delete to authenticated
using (app.may_delete_file(bucket_id, name, owner_id));

-- The service reads changes from the database's log; the triggers that tell the local server would only cost time.
do $$
declare
  watched record;
begin
  if not exists (select from pg_publication where pubname = 'supabase_realtime') then
    create publication supabase_realtime;
  end if;
  for watched in select c.relname as name from pg_trigger t join pg_class c on c.oid = tgrelid where tgname = 'a_tell_change'
  loop
    execute format('drop trigger a_tell_change on public.%I', watched.name);
    if not exists (select from pg_publication_tables
      where pubname = 'supabase_realtime' and schemaname = 'public' and tablename = watched.name) then
      execute format('alter publication supabase_realtime add table public.%I', watched.name);
    end if;
  end loop;
end $$;

-- The database reckons with businesses of average size. For a large one it would compare each job with each customer.
do $$
begin
  execute format('alter database %I set enable_material = off', current_database());
exception when insufficient_privilege then
  null; -- Everything works without it.
end $$;

notify pgrst, 'reload schema';
