-- Events of the calendar, and what a change of one does to the others of its series (event-series.sql).
-- Checked in the apps, too: src/shared/rules/calendar/event-form.ts.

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
  elsif until < p_first or not isfinite(until) then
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
  e events := jsonb_populate_record(null::events, p_event -
    '{id, business_id, created_at, created_by, series_id, repeat_rule}'::text[]);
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

-- An event, or what the dates of a series have in common, with an edit over it. People and tags come and go one by one,
-- so that those whom somebody else added stay; a whole list takes the place of the old one. The length, in days beyond
-- the first, moves with the event.
create function app.edited_event(p_event jsonb, p_changes jsonb) returns jsonb
language sql immutable
as $$
  select e || lists || jsonb_build_object('end_date', (e ->> 'event_date')::date + coalesce((p_changes ->> 'days')::int,
    (p_event ->> 'end_date')::date - (p_event ->> 'event_date')::date, 0))
  from (select p_event || p_changes as e) edited, lateral (
    select coalesce(jsonb_object_agg(name, kept || (p_changes -> name -> 'added') - array(
      select jsonb_array_elements_text(kept))), '{}') as lists
    from unnest('{tags, employee_ids}'::text[]) name,
      lateral (select (p_event -> name) - array(
        select jsonb_array_elements_text(p_changes -> name -> 'removed')) as kept) others
    where jsonb_typeof(p_changes -> name) = 'object') changed_lists
$$;

-- The columns that an edit changes. Those that only make sense together change together. `p_sent` has what the person
-- changed; without it that is whatever differs.
create function app.event_changes(p_before events, p_after events, p_sent jsonb) returns jsonb
language sql immutable
as $$
  select coalesce(jsonb_object_agg(name, to_jsonb(p_after) -> name), '{}')
  from unnest(array[
    '{title}', '{tags}', '{notes}', '{employee_ids}', '{is_private}', '{event_type, customer_id, vehicle_id}',
    '{all_day, event_time, end_time}', '{blocks_booking, block_place}']) part,
    unnest(part::text[]) name
  where case when p_sent is null
    then exists (
      select from unnest(part::text[]) other
      where to_jsonb(p_before) -> other is distinct from to_jsonb(p_after) -> other)
    else p_sent ?| part::text[] end
$$;

create function app.change_events(p_events uuid[], p_changes jsonb) returns void
language sql security definer set search_path = public, pg_temp
as $$
  select app.check_size(p_changes, cardinality(p_events));
  update events e set
    (title, event_type, tags, event_time, end_time, all_day, notes, employee_ids, is_private, blocks_booking,
      block_place, customer_id, vehicle_id, end_date) =
    (select title, event_type, tags, event_time, end_time, all_day, notes, employee_ids, is_private, blocks_booking,
      block_place, customer_id, vehicle_id, end_date
     from jsonb_populate_record(e, app.edited_event(to_jsonb(e), p_changes)))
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

-- A new event comes whole, with `new_id`. A stored one comes as its `id` and `changes`: the columns that the person
-- changed, `days` for the length, `repeats` and `repeat_until` for the two parts of the rule, and of people and tags who
-- were `added` and `removed`. Older pages send it whole, too.
create function public.event_save(p_event jsonb, p_scope text) returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  scope constant text := app.event_scope(p_scope);
  change constant jsonb := p_event || jsonb_build_object('scope', scope);
  edit constant jsonb := p_event -> 'changes';
  wanted events;
  stored events;
  rule jsonb := p_event -> 'repeat_rule';
  same_rule boolean;
  series app.event_series;
  current_series uuid;
  changes jsonb;
begin
  perform app.require(app.is_manager() and app.can('events', 'create'));
  perform app.lock_events(app.business());

  if p_event ->> 'id' is null then
    wanted := app.event_from(p_event);
    rule := app.checked_repeat_rule(rule, wanted.event_date);
    wanted.id := coalesce((p_event ->> 'new_id')::uuid, gen_random_uuid());
    wanted.created_at := now();
    wanted.created_by := app.me();
    -- The first answer was lost. What the person put right since then counts.
    delete from events where id = wanted.id and business_id = wanted.business_id returning * into stored;
    if found then
      perform app.require(app.can('events', 'delete')
        or stored.created_by = wanted.created_by and stored.created_at > now() - interval '1 day');
      delete from events where series_id = stored.series_id;
      perform app.forget_empty_series(stored.series_id);
    end if;
    insert into events select wanted.*;
    if rule is not null then
      perform app.repeat_event(wanted.id, rule);
    end if;
    return;
  end if;

  select * into stored from events where id::text = p_event ->> 'id' and business_id = app.business();
  if not found then
    perform app.refuse('This event does not exist any more.');
  end if;
  if edit is null then
    wanted := app.event_from(p_event);
    changes := app.event_changes(stored, wanted, null);
    if wanted.end_date - wanted.event_date <> coalesce(stored.end_date, stored.event_date) - stored.event_date then
      changes := changes || jsonb_build_object('days', wanted.end_date - wanted.event_date);
    end if;
  else
    wanted := app.event_from(app.edited_event(to_jsonb(stored), edit));
    changes := app.event_changes(stored, wanted, edit) || (
      select coalesce(jsonb_object_agg(key, value), '{}') from jsonb_each(edit)
      where key in ('tags', 'employee_ids', 'days'));
    if edit ?| '{repeats, repeat_until}' then
      rule := case when edit ? 'repeats' then edit -> 'repeats' else to_jsonb(stored) -> 'repeat_rule' end;
      if rule <> 'null' then
        rule := rule || jsonb_build_object('until',
          case when edit ? 'repeat_until' then edit -> 'repeat_until' else stored.repeat_rule -> 'until' end);
      end if;
    end if;
  end if;
  -- Without a rule it stays as it is.
  same_rule := rule is null;
  rule := app.checked_repeat_rule(rule, wanted.event_date);
  same_rule := same_rule or rule is not distinct from stored.repeat_rule;
  if stored.series_id is not null and scope <> 'one' and not same_rule and (
    rule is null or (rule ->> 'until')::date < coalesce((stored.repeat_rule ->> 'until')::date, 'infinity'))
  then
    -- Later dates go.
    perform app.require(app.can('events', 'delete'));
  end if;

  if stored.series_id is not null then
    series := app.series_of(stored.series_id);
    if series.last_change = change then
      return;
    end if;
    update app.event_series set last_change = change where id = series.id;
  end if;
  if stored.series_id is null or scope = 'one' or not same_rule and rule is null then
    perform app.change_events(array[stored.id], changes);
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
        update app.event_series set last_change = change
        where id = (select series_id from events where id = stored.id);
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
    changes);
  update app.event_series set event = app.edited_event(event, changes) where id = current_series;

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
