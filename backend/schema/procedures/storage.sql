-- Who may see and add stored files. A file's path says to whom it belongs.

create function app.may_read_file(p_bucket text, p_path text) returns boolean
language plpgsql stable security definer set search_path = public, pg_temp as $$
declare
  folders constant text[] := string_to_array(p_path, '/');
begin
  if folders[1] is distinct from app.business() then
    return false;
  elsif p_bucket = 'inspection-photos' then
    return exists (select from app.seen_jobs() job where job::text = folders[2]);
  elsif p_bucket = 'message-photos' and folders[2] = 'sms' then
    return folders[3] = app.me()::text or app.can('messages', 'view')
      and (not app.can('misc', 'assigned_only') or exists (
        select from sms_messages
        where business_id = app.business() and customer_id in (select app.customers_of_seen_jobs()) and media ? p_path));
  elsif p_bucket = 'message-photos' and folders[2] = 'team' then
    return app.is_manager() or folders[3] = app.me()::text or exists (
      select from team_messages
      where business_id = app.business() and app.me() in (sender_id, recipient_id) and media ? p_path);
  end if;
  return false;
end $$;

create function app.may_add_file(p_bucket text, p_path text) returns boolean
language plpgsql stable security definer set search_path = public, pg_temp as $$
declare
  folders constant text[] := string_to_array(p_path, '/');
begin
  -- Photos of jobs are filed by job number, without a business.
  if p_bucket = 'job-photos' then
    return folders[1] ~ '^\d{1,9}$' and exists (
      select from jobs where business_id = app.business() and job_number = folders[1]::int and app.sees_job(id));
  elsif folders[1] is distinct from app.business() then
    return false;
  elsif p_bucket = 'catalog-photos' then
    return app.is_owner();
  elsif p_bucket = 'inspection-photos' then
    return app.may_read_file(p_bucket, p_path);
  elsif p_bucket = 'message-photos' then
    return folders[2] in ('sms', 'team') and folders[3] = app.me()::text;
  end if;
  return false;
end $$;

-- Public files are the Owner's to delete: pictures of the catalog, and what people of this business put among its jobs.
create function app.may_delete_file(p_bucket text, p_path text, p_by text) returns boolean
language sql stable security definer set search_path = public, pg_temp as $$
  select case p_bucket
    when 'catalog-photos' then app.may_add_file(p_bucket, p_path)
    -- Of nobody who works for others as well: businesses share the job numbers by which these files are kept.
    when 'job-photos' then app.is_owner() and (
      select array_agg(distinct business_id) = array[app.business()]
      from auth.users person join employees on lower(employees.email) = lower(person.email)
      where person.id::text = p_by)
    else false
  end
$$;
