-- When the vehicle of a shop job came and went. A tap records the present moment where nothing is recorded yet: of two
-- people who tap the first counts, and only a correction changes it. What was recorded already is not told again.

create function public.job_shop_mark(
  p_job uuid, p_step text, p_at timestamptz default null, p_clear boolean default false
) returns jsonb
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  job jobs := app.job_to_change(p_job);
  at timestamptz := case when not coalesce(p_clear, false) then coalesce(p_at, now()) end;
  recorded timestamptz := case p_step when 'dropped_off' then job.dropped_off_at when 'picked_up' then job.picked_up_at end;
  at_text text := to_char(at at time zone app.tz(job.business_id), 'FMHH12:MI AM');
begin
  perform app.require((p_at is null and at is not null) or app.is_manager());
  if job.location_type <> 'shop' then
    perform app.refuse('This is not a shop job.');
  elsif at is not distinct from recorded or (p_at is null and at is not null and recorded is not null) then
    null;
  elsif p_step = 'dropped_off' then
    update jobs set dropped_off_at = at where id = p_job returning * into job;
    perform app.log_job(p_job, 'updated', coalesce('Dropped off ' || at_text, 'Drop-off time cleared'));
  elsif p_step = 'picked_up' then
    update jobs set picked_up_at = at where id = p_job returning * into job;
    perform app.log_job(p_job, 'updated', coalesce('Picked up ' || at_text, 'Pickup time cleared'));
  else
    perform app.refuse('Choose drop-off or pickup.');
  end if;
  return jsonb_build_object('dropped_off_at', job.dropped_off_at, 'picked_up_at', job.picked_up_at);
end $$;

revoke execute on function job_shop_mark from public;
grant execute on function job_shop_mark to authenticated;
