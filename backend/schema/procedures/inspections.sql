-- Everybody who opens the job gets its inspections drawn, so that they need the form which the apps know
-- (src/shared/rules/jobs/inspect.ts). They are evidence: who completed one, and when, is not for its writer to say.

create function app.is_drawable_mark(mark jsonb) returns boolean
language sql immutable as $$
  select jsonb_typeof(mark -> 'id') = 'string' and jsonb_typeof(mark -> 'x') = 'number'
    and jsonb_typeof(mark -> 'y') = 'number' and jsonb_typeof(mark -> 'type') = 'string'
    and coalesce(jsonb_typeof(mark -> 'note'), 'null') in ('string', 'null')
    and coalesce(jsonb_typeof(mark -> 'photo'), 'null') in ('string', 'null')
$$;

create function app.guard_inspections() returns trigger
language plpgsql as $$
begin
  if not app.by_client() then
    return new;
  elsif jsonb_typeof(new.marks) <> 'array' or jsonb_typeof(new.photos) <> 'array' or jsonb_typeof(new.checklist) <> 'object'
  then
    perform app.refuse('This inspection can''t be read.');
  elsif exists (select from jsonb_array_elements(new.marks) mark where app.is_drawable_mark(mark) is not true)
    or exists (select from jsonb_array_elements(new.photos) photo where jsonb_typeof(photo) <> 'string')
    or exists (select from jsonb_each(new.checklist) answer where jsonb_typeof(answer.value) <> 'object'
      or coalesce(jsonb_typeof(answer.value -> 'ok'), 'null') not in ('boolean', 'null')
      or coalesce(jsonb_typeof(answer.value -> 'note'), 'null') not in ('string', 'null')) then
    perform app.refuse('This inspection can''t be read.');
  end if;
  new.created_at := case when tg_op = 'INSERT' then now() else old.created_at end;
  if new.completed_at is null then
    new.completed_by := null;
  else
    new.completed_at := now();
    new.completed_by := coalesce(app.name_of_person(new.business_id, app.email()), app.email());
  end if;
  return new;
end $$;
create trigger b_guard before insert or update on public.job_inspections for each row
execute function app.guard_inspections();

-- A completed inspection never changes. Photos that were on their way from another phone belong to it all the same, and the
-- log says so. One that comes twice stands there once.
create function public.inspection_add_photo(p_job uuid, p_phase text, p_photo text) returns void
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  known jsonb;
begin
  if app.sees_job(p_job) and starts_with(p_photo, concat_ws('/', app.business(), p_job, p_phase, '')) then
    select photos into known from job_inspections
    where job_id = p_job and phase = p_phase and completed_at is not null for update;
  end if;
  if known is null then
    perform app.refuse('Not found.');
  elsif not known ? p_photo then
    update job_inspections set photos = photos || to_jsonb(p_photo) where job_id = p_job and phase = p_phase;
    perform app.log_job(p_job, 'updated', 'Photo added to the completed ' || p_phase || ' inspection');
  end if;
end $$;

revoke execute on function inspection_add_photo from public;
grant execute on function inspection_add_photo to authenticated;
