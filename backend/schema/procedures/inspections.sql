-- A completed inspection never changes. Photos that were on their way from another phone belong to it all the same. One that
-- comes twice stands there once.
create function public.inspection_add_photo(p_job uuid, p_phase text, p_photo text) returns void
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  if app.sees_job(p_job) and starts_with(p_photo, concat_ws('/', app.business(), p_job, p_phase, '')) then
    update job_inspections set photos = photos - p_photo || to_jsonb(p_photo)
    where job_id = p_job and phase = p_phase and completed_at is not null;
  end if;
  if not found then
    perform app.refuse('Not found.');
  end if;
end $$;

revoke execute on function inspection_add_photo from public;
grant execute on function inspection_add_photo to authenticated;
