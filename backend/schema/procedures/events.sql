-- Events of the calendar. A repeating event is one row per date; its rows share a series and its rule.

-- The dates a rule gives from a first day on. A series without end is laid out two years ahead (a very long one
-- ten years); the scheduled run adds the next dates.
create function app.series_dates(p_rule jsonb, p_first date, p_today date) returns setof date
language sql stable
as $$
  select day::date
  from generate_series(
    p_first::timestamp,
    least((p_rule ->> 'until')::date, greatest(p_first, p_today)
      + case when p_rule ->> 'until' is null then interval '2 years' else interval '10 years' end),
    interval '1 day') day
  where case p_rule ->> 'freq'
    when 'daily' then true
    when 'weekly' then p_rule -> 'weekdays' @> to_jsonb(extract(dow from day)::int)
    when 'monthly' then extract(day from day) = extract(day from p_first)
  end
$$;

-- The rule in the one form it is stored in, so that two rules can be compared; null for no repeat.
create function app.checked_repeat_rule(p_rule jsonb, p_first date) returns jsonb
language plpgsql stable
as $$
declare
  weekdays jsonb;
  until date := p_rule ->> 'until';
begin
  if coalesce(jsonb_typeof(p_rule), 'null') = 'null' then
    return null;
  elsif coalesce(p_rule ->> 'freq', '') not in ('daily', 'weekly', 'monthly') then
    perform app.refuse('An event repeats daily, weekly or monthly.');
  elsif until < p_first then
    perform app.refuse('Pick an end date on or after the start date.');
  end if;
  if p_rule ->> 'freq' = 'weekly' then
    select jsonb_agg(day order by day) into weekdays from generate_series(0, 6) day
    where p_rule -> 'weekdays' @> to_jsonb(day);
    if weekdays is null then
      perform app.refuse('Pick at least one day.');
    end if;
  end if;
  return jsonb_build_object('freq', p_rule ->> 'freq', 'interval', 1, 'until', until)
    || case when weekdays is null then '{}' else jsonb_build_object('weekdays', weekdays) end;
end $$;

-- The row that a client's event describes, checked against the business.
create function app.event_from(p_event jsonb) returns events
language plpgsql stable security definer set search_path = public, pg_temp
as $$
declare
  e events := jsonb_populate_record(null::events, p_event - '{id, business_id, created_at, series_id, repeat_rule}'::text[]);
begin
  e.business_id := app.business();
  e.title := btrim(coalesce(e.title, ''));
  e.end_date := coalesce(e.end_date, e.event_date);
  e.tags := coalesce(e.tags, '{}');
  e.employee_ids := coalesce(e.employee_ids, '{}');
  e.all_day := coalesce(e.all_day, false);
  e.is_private := coalesce(e.is_private, false);
  e.blocks_booking := coalesce(e.blocks_booking, false);
  if e.event_type is null
    or e.event_type not in ('Meeting', 'Consultation', 'Reminder', 'Time Off', 'Closed', 'Other') then
    e.event_type := 'Other';
  end if;
  if e.event_type <> 'Consultation' then
    e.customer_id := null;
    e.vehicle_id := null;
  end if;
  if e.all_day then
    e.event_time := null;
    e.end_time := null;
  end if;
  if not e.blocks_booking then
    e.block_place := null;
  end if;

  if e.title = '' then
    perform app.refuse('Enter a title.');
  elsif e.event_date is null then
    perform app.refuse('Pick a start date.');
  elsif e.end_date < e.event_date then
    perform app.refuse('End date must be on or after the start date.');
  elsif exists (
      select from unnest(e.employee_ids) person
      where not exists (select from employees where id = person and business_id = e.business_id))
    or e.customer_id is not null
      and not exists (select from customers where id = e.customer_id and business_id = e.business_id)
    or e.vehicle_id is not null
      and not exists (select from vehicles where id = e.vehicle_id and business_id = e.business_id)
    or e.block_place <> 'field'
      and not exists (select from shops where id::text = e.block_place and business_id = e.business_id)
  then
    perform app.refuse('Not found.');
  end if;
  return e;
end $$;

-- The rows that a change of one event reaches: itself, it and the later ones of its series, or the whole series.
create function app.events_in_scope(p_event events, p_scope text) returns uuid[]
language plpgsql security definer set search_path = public, pg_temp
as $$
begin
  if coalesce(p_scope, 'one') not in ('one', 'following', 'all') then
    perform app.refuse('Choose which events should change.');
  end if;
  perform from events where series_id = p_event.series_id order by id for update;
  return array(
    select id from events
    where id = p_event.id or (series_id = p_event.series_id and business_id = p_event.business_id
      and (p_scope = 'all' or (p_scope = 'following' and event_date >= p_event.event_date))));
end $$;

-- Ends what is left of a series before a date, so that nothing adds later dates to it again.
create function app.end_series(p_series uuid, p_before date) returns void
language sql security definer set search_path = public, pg_temp
as $$
  update events set repeat_rule = repeat_rule || jsonb_build_object('until', p_before - 1)
  where series_id = p_series and repeat_rule is not null
$$;

create function public.event_save(p_event jsonb, p_scope text) returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  wanted events;
  stored events;
  scope uuid[] := '{}';
  first_day date;
  moved int := 0;
  dates date[];
  kept_day date;
begin
  perform app.require(app.is_manager() and app.can('events', 'create'));
  wanted := app.event_from(p_event);
  wanted.repeat_rule := app.checked_repeat_rule(p_event -> 'repeat_rule', wanted.event_date);
  first_day := wanted.event_date;

  if p_event ->> 'id' is not null then
    select * into stored from events
    where id::text = p_event ->> 'id' and business_id = wanted.business_id for update;
    if not found then
      perform app.refuse('Not found.');
    end if;
    scope := app.events_in_scope(stored, p_scope);
    moved := wanted.event_date - stored.event_date;

    -- Without the key the rule stays as it is; so it does when the same rule comes again after a lost answer.
    if not p_event ? 'repeat_rule' or wanted.repeat_rule is not distinct from stored.repeat_rule then
      update events set title = wanted.title, event_type = wanted.event_type, tags = wanted.tags,
        event_date = event_date + moved, end_date = event_date + moved + (wanted.end_date - wanted.event_date),
        event_time = wanted.event_time, end_time = wanted.end_time, all_day = wanted.all_day, notes = wanted.notes,
        employee_ids = wanted.employee_ids, is_private = wanted.is_private, blocks_booking = wanted.blocks_booking,
        block_place = wanted.block_place, customer_id = wanted.customer_id, vehicle_id = wanted.vehicle_id
      where id = any (scope);
      return;
    end if;

    if p_scope = 'all' and wanted.repeat_rule is not null then
      select min(event_date) + moved into first_day from events where id = any (scope);
    end if;
  end if;

  -- Laid out again: the edited row keeps its id and its date where the rule has that date, the others are new.
  if wanted.repeat_rule is null then
    dates := array[wanted.event_date];
  else
    dates := array(select app.series_dates(wanted.repeat_rule, first_day, app.today(wanted.business_id)));
    wanted.series_id := case when p_scope = 'all' then stored.series_id end;
    wanted.series_id := coalesce(wanted.series_id, gen_random_uuid());
  end if;
  if cardinality(dates) = 0 then
    perform app.refuse('No date matches this repeat.');
  end if;
  kept_day := case when wanted.event_date = any (dates) then wanted.event_date else dates[1] end;

  delete from events where id = any (scope);
  if stored.series_id is not null and p_scope = 'following' then
    perform app.end_series(stored.series_id, stored.event_date);
  end if;
  insert into events
  select row_of_day.*
  from unnest(dates) day, jsonb_populate_record(wanted, jsonb_build_object(
    'id', case when day = kept_day and stored.id is not null then stored.id else gen_random_uuid() end,
    'created_at', coalesce(stored.created_at, now()),
    'event_date', day,
    'end_date', day + (wanted.end_date - wanted.event_date))) row_of_day;
end $$;

create function public.event_delete(p_id uuid, p_scope text) returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  stored events;
  scope uuid[];
begin
  perform app.require(app.is_manager() and app.can('events', 'delete'));
  select * into stored from events where id = p_id and business_id = app.business() for update;
  if not found then
    perform app.refuse('Not found.');
  end if;
  scope := app.events_in_scope(stored, p_scope);
  delete from events where id = any (scope);
  if p_scope = 'following' then
    perform app.end_series(stored.series_id, stored.event_date);
  end if;
end $$;

revoke execute on function app.event_from, app.events_in_scope, app.end_series, public.event_save, public.event_delete
  from public;
grant execute on function public.event_save, public.event_delete to authenticated;
