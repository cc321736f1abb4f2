-- The activity lines that the server itself writes on a job, in the form the apps write theirs.
-- Old packages are named in the apps, too: src/shared/rules/catalog/catalog-names.ts.

create function app.dollars(p_amount numeric) returns text
language sql immutable
as $$ select case when p_amount < 0 then '-' else '' end || '$' || to_char(abs(p_amount), 'FM999,999,999,990.00') $$;

-- Services from before the catalog had names of its own are stored under these keys.
create function app.package_label(p_name text) returns text
language sql immutable
as $$
  select coalesce('{"essential": "Essential Detail", "premium": "Premium Detail", "interior": "Interior Only",
    "exterior": "Exterior Only"}'::jsonb ->> p_name, p_name)
$$;

-- "#004", as in the apps: src/shared/rules/jobs/job-words.ts.
create function app.job_ref(p_number int) returns text
language sql immutable
as $$ select '#' || lpad(p_number::text, greatest(3, length(p_number::text)), '0') $$;

-- What a job is called, in the apps, too: src/shared/rules/jobs/job-words.ts.
create function app.job_name(p_job jobs) returns text
language sql stable
as $$
  select coalesce(nullif(btrim(p_job.title), ''), (
    select app.package_label(coalesce(nullif(name, ''), nullif(p_job.package, ''), nullif(p_job.category, '')))
      || case when count(*) over () > 1 then ' +' || count(*) over () - 1 || ' more' else '' end
    from job_items where job_id = p_job.id order by kind = 'addon', sort limit 1
  ), app.package_label(coalesce(nullif(p_job.package, ''), nullif(p_job.category, ''))))
$$;

create function app.job_name_for_customer(p_job jobs) returns text
language sql stable
as $$
  select app.job_name(case when p_job.title_agreed then p_job else jsonb_populate_record(p_job, '{"title": null}') end)
$$;

-- The first dash ends what the line says of its job.
create function app.log_job(
  p_job uuid, p_action text, p_text text, p_by_email text default null, p_id uuid default null
) returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  job jobs;
  ref text;
  actor text := coalesce(p_by_email, app.email());
begin
  select * into strict job from jobs where id = p_job;
  ref := app.job_ref(job.job_number);
  insert into activity_log (id, business_id, actor_name, actor_email, entity, action, entity_id, entity_ref, message)
  values (
    coalesce(p_id, gen_random_uuid()), job.business_id,
    app.name_of_person(job.business_id, actor), actor, 'job', p_action, job.id::text, ref,
    left('Job ' || ref || coalesce(' · ' || replace(app.job_name(job), '—', '-'), '')
      || ' — ' || p_text, 500)
  );
end $$;

-- Who may not change a job asks those who may, in the team chat. A call repeated with its `p_id` asks nothing again. Each
-- one reaches several people, so there are as many within some minutes as of texts to one customer.
create function public.job_request_change(p_job uuid, p_wish text, p_id uuid) returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  job jobs := app.job_to_change(p_job);
  wish constant text := btrim(coalesce(p_wish, ''), E' \t\r\n');
  person employees;
begin
  if wish = '' then
    perform app.refuse('Say what should change.');
  elsif length(wish) > 1000 then
    perform app.refuse('Say it in at most 1,000 characters.');
  elsif exists (select from activity_log where id = p_id and entity_id = p_job::text) then
    return;
  end if;
  -- Several at once are counted one after the other.
  perform from employees where id = app.me() for no key update;
  if (select count(*) from activity_log where business_id = job.business_id and actor_email = app.email()
    and created_at > now() - interval '5 minutes' and message like '%— Adjustment requested: %') >= 10 then
    perform app.refuse('You asked for many changes just now. Try again in a few minutes.');
  end if;
  perform app.log_job(p_job, 'updated', 'Adjustment requested: ' || wish, p_id => p_id);
  for person in
    select * from employees
    where business_id = job.business_id and is_active and id <> app.me()
      and app.role_can(job.business_id, role, 'jobs', 'update')
      and (not app.role_can(job.business_id, role, 'misc', 'assigned_only') or app.is_on_job(job, id))
  loop
    perform team_send(person.id, 'Adjustment requested for job ' || app.job_ref(job.job_number)
      || coalesce(' (' || (select full_name from customers where id = job.customer_id) || ')', '') || ': ' || wish);
  end loop;
end $$;

revoke execute on function app.log_job, job_request_change from public;
grant execute on function job_request_change to authenticated;
grant execute on function app.log_job to service;
