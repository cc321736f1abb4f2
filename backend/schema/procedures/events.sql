-- Events of the calendar, and what a change of one does to the others of its series (event-series.sql).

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

-- What a person changed in an event. Columns that only make sense together change together.
create function app.event_changes(p_before events, p_after events) returns jsonb
language sql immutable
as $$
  select coalesce(jsonb_object_agg(name, to_jsonb(p_after) -> name), '{}')
  from unnest(array[
    '{title}', '{tags}', '{notes}', '{employee_ids}', '{is_private}', '{event_type, customer_id, vehicle_id}',
    '{all_day, event_time, end_time}', '{blocks_booking, block_place}']) part,
    unnest(part::text[]) name
  where exists (
    select from unnest(part::text[]) other
    where to_jsonb(p_before) -> other is distinct from to_jsonb(p_after) -> other)
$$;

-- Changes events in place. With `p_days` they also get that length, in days beyond the first.
create function app.change_events(p_events uuid[], p_changes jsonb, p_days int) returns void
language sql security definer set search_path = public, pg_temp
as $$
  update events e set
    (title, event_type, tags, event_time, end_time, all_day, notes, employee_ids, is_private, blocks_booking,
      block_place, customer_id, vehicle_id, end_date) =
    (select title, event_type, tags, event_time, end_time, all_day, notes, employee_ids, is_private, blocks_booking,
      block_place, customer_id, vehicle_id, coalesce(e.event_date + p_days, end_date)
     from jsonb_populate_record(e, p_changes))
  where id = any (p_events)
$$;

create function app.event_scope(p_scope text) returns text
language plpgsql immutable
as $$
begin
  if p_scope not in ('one', 'following', 'all') then
    perform app.refuse('Choose which events should change.');
  end if;
  return coalesce(p_scope, 'one');
end $$;

create function public.event_save(p_event jsonb, p_scope text) returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  scope constant text := app.event_scope(p_scope);
  change constant jsonb := p_event || jsonb_build_object('scope', scope);
  wanted events;
  stored events;
  rule jsonb;
  same_rule boolean;
  series app.event_series;
  current_series uuid;
  changes jsonb;
  days int;
begin
  perform app.require(app.is_manager() and app.can('events', 'create'));
  perform app.lock_events(app.business());
  wanted := app.event_from(p_event);
  rule := app.checked_repeat_rule(p_event -> 'repeat_rule', wanted.event_date);

  if p_event ->> 'id' is null then
    wanted.id := coalesce((p_event ->> 'new_id')::uuid, gen_random_uuid());
    -- The same request came before, and only its answer was lost.
    if exists (select from events where id = wanted.id) then
      return;
    end if;
    wanted.created_at := now();
    insert into events select wanted.*;
    if rule is not null then
      perform app.repeat_event(wanted.id, rule);
    end if;
    return;
  end if;

  select * into stored from events where id::text = p_event ->> 'id' and business_id = wanted.business_id;
  if not found then
    perform app.refuse('Not found.');
  end if;
  -- Without the key the rule stays as it is.
  same_rule := not p_event ? 'repeat_rule' or rule is not distinct from stored.repeat_rule;
  changes := app.event_changes(stored, wanted);
  if wanted.end_date - wanted.event_date <> coalesce(stored.end_date, stored.event_date) - stored.event_date then
    days := wanted.end_date - wanted.event_date;
  end if;

  if stored.series_id is not null then
    series := app.series_of(stored.series_id);
    if series.last_change = change then
      return;
    end if;
    update app.event_series set last_change = change where id = series.id;
  end if;
  if stored.series_id is null or scope = 'one' or not same_rule and rule is null then
    perform app.change_events(array[stored.id], changes, days);
    update events set event_date = wanted.event_date, end_date = wanted.end_date where id = stored.id;
    if not same_rule then
      update events set series_id = null, repeat_rule = null where id = stored.id;
      if scope <> 'one' then
        delete from events where series_id = series.id and (scope = 'all' or event_date >= stored.event_date);
        perform app.end_series(series, stored.event_date);
      end if;
      perform app.forget_empty_series(series.id);
      if rule is not null then
        perform app.repeat_event(stored.id, rule);
      end if;
    end if;
    return;
  end if;

  -- From a date that moves or repeats differently on, it is another series.
  if scope = 'following' and (not same_rule or wanted.event_date <> stored.event_date) then
    insert into app.event_series (id, business_id, event, month_day, laid_to, last_change)
    values (gen_random_uuid(), series.business_id, series.event, series.month_day, series.laid_to, change)
    returning id into current_series;
    update events set series_id = current_series where series_id = series.id and event_date >= stored.event_date;
    perform app.end_series(series, stored.event_date);
  else
    current_series := series.id;
  end if;

  perform app.change_events(
    array(select id from events
      where series_id = current_series and (scope = 'all' or event_date >= stored.event_date)),
    changes, days);
  update app.event_series set event = event || changes || case when days is null then '{}'
    else jsonb_build_object('event_date', wanted.event_date, 'end_date', wanted.end_date) end
  where id = current_series;

  if wanted.event_date <> stored.event_date then
    perform app.move_series(current_series, stored.event_date, wanted.event_date);
  end if;
  if not same_rule then
    -- Somebody who moved the event and left its weekdays alone meant the weekdays that it has now.
    if rule - 'until' = stored.repeat_rule - 'until' then
      select event -> 'repeat_rule' || jsonb_build_object('until', rule -> 'until') into rule
      from app.event_series where id = current_series;
    end if;
    perform app.change_rule(current_series, stored.id, rule);
  end if;
end $$;

create function public.event_delete(p_id uuid, p_scope text) returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  scope constant text := app.event_scope(p_scope);
  stored events;
  series app.event_series;
begin
  perform app.require(app.is_manager() and app.can('events', 'delete'));
  perform app.lock_events(app.business());
  select * into stored from events where id = p_id and business_id = app.business();
  if not found then
    -- A repeated request, or somebody else was faster.
    return;
  elsif stored.series_id is not null then
    series := app.series_of(stored.series_id);
    update app.event_series set last_change = null where id = series.id;
  end if;
  delete from events where id = stored.id or series_id = stored.series_id
    and (scope = 'all' or scope = 'following' and event_date >= stored.event_date);
  if scope = 'following' and series.id is not null then
    perform app.end_series(series, stored.event_date);
  end if;
  perform app.forget_empty_series(series.id);
end $$;

revoke execute on function app.event_from, app.change_events, public.event_save, public.event_delete from public;
grant execute on function public.event_save, public.event_delete to authenticated;
