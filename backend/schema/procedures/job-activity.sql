-- The activity lines that the server itself writes on a job, in the form the apps write theirs.

create function app.dollars(p_amount numeric) returns text
language sql immutable
as $$ select '$' || to_char(p_amount, 'FM999,999,999,990.00') $$;

-- Services from before the catalog had names of its own are stored under these keys.
create function app.package_label(p_name text) returns text
language sql immutable
as $$
  select coalesce('{"essential": "Essential Detail", "premium": "Premium Detail", "interior": "Interior Only",
    "exterior": "Exterior Only"}'::jsonb ->> p_name, p_name)
$$;

create function app.log_job(p_job uuid, p_action text, p_text text, p_by_email text default null) returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  job jobs;
  ref text;
  actor text := coalesce(p_by_email, app.email());
begin
  select * into strict job from jobs where id = p_job;
  ref := '#' || lpad(job.job_number::text, greatest(3, length(job.job_number::text)), '0');
  insert into activity_log (business_id, actor_name, actor_email, entity, action, entity_id, entity_ref, message)
  values (
    job.business_id,
    app.name_of_person(job.business_id, actor), actor, 'job', p_action, job.id::text, ref,
    left('Job ' || ref || coalesce(' · ' || app.package_label(coalesce(nullif(job.package, ''), nullif(job.category, ''))), '')
      || ' — ' || p_text, 500)
  );
end $$;

revoke execute on function app.log_job from public;
grant execute on function app.log_job to service;
