-- Repeating events: one row per date. The rows share a series and its rule, and single ones may differ.
-- The form that a rule comes from: src/shared/rules/calendar/event-form.ts.

-- Events of a business change one after the other, because a change may reach a whole series.
create function app.lock_events(p_business text) returns void
language sql
as $$ select pg_advisory_xact_lock(hashtext('events of ' || p_business)) $$;

-- Every date of a series has its row, so centuries of them would keep everybody else waiting.
create function app.check_span(p_from date, p_to date) returns void
language plpgsql immutable
as $$
begin
  if p_to - p_from > 20 * 366 then
    perform app.refuse('The dates of a repeating event can lie at most 20 years apart.');
  end if;
end $$;

-- Each of its dates holds the whole event.
create function app.check_size(p_event jsonb, p_dates int) returns void
language plpgsql immutable
as $$
begin
  if length(p_event::text)::bigint * p_dates > 100000000 then
    perform app.refuse('This event holds too much text to be repeated so often. Shorten its notes.');
  end if;
end $$;

-- The day of a month, given by its first day, or the month's last one where it is shorter.
create function app.day_in(p_month date, p_day int) returns date
language sql immutable
as $$ select least(p_month + p_day - 1, (p_month + interval '1 month')::date - 1) $$;

-- The dates of a rule in a period.
create function app.series_dates(p_rule jsonb, p_month_day int, p_from date, p_to date) returns date[]
language plpgsql immutable
as $$
declare
  last_day constant date := least((p_rule ->> 'until')::date, p_to);
begin
  perform app.check_span(p_from, last_day);
  return array(
    select day::date
    from generate_series(p_from::timestamp, last_day, interval '1 day') day
    where case p_rule ->> 'freq'
      when 'daily' then true
      when 'weekly' then p_rule -> 'weekdays' @> to_jsonb(extract(dow from day)::int)
      when 'monthly' then day::date = app.day_in(date_trunc('month', day)::date, p_month_day)
    end);
end $$;

-- How far a series is laid out: to its end, which a very long one reaches later, or two years ahead.
create function app.series_horizon(p_rule jsonb, p_from date, p_today date) returns date
language sql immutable
as $$
  select least((p_rule ->> 'until')::date, (greatest(p_from, p_today)
    + case when p_rule ->> 'until' is null then interval '2 years' else interval '10 years' end)::date)
$$;

-- Series whose dates were put into the table directly get their record when it is first needed.
create function app.series_of(p_series uuid) returns app.event_series
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  series app.event_series;
begin
  insert into app.event_series (id, business_id, event, month_day, laid_to)
  select p_series, e.business_id, to_jsonb(e),
    (select mode() within group (order by extract(day from event_date)) from events where series_id = p_series),
    coalesce((e.repeat_rule ->> 'until')::date, e.event_date)
  from events e where series_id = p_series order by event_date desc limit 1
  on conflict (id) do nothing;
  select * into series from app.event_series where id = p_series;
  return series;
end $$;

-- Adds dates to a series. The customer or the vehicle may be gone since the series was made.
create function app.add_dates(p_series uuid, p_dates date[]) returns void
language sql security definer set search_path = public, pg_temp
as $$
  select app.check_size(event, cardinality(p_dates)) from app.event_series where id = p_series;
  insert into events
  select row_of_day.*
  from app.event_series s, unnest(p_dates) day, jsonb_populate_record(null::events, s.event || jsonb_build_object(
    'id', gen_random_uuid(),
    'created_at', now(),
    'created_by', null,
    'series_id', s.id,
    'event_date', day,
    'end_date', day + ((s.event ->> 'end_date')::date - (s.event ->> 'event_date')::date),
    'customer_id', (select id from customers where id::text = s.event ->> 'customer_id'),
    'vehicle_id', (select id from vehicles where id::text = s.event ->> 'vehicle_id'))) row_of_day
  where s.id = p_series
$$;

create function app.forget_empty_series(p_series uuid) returns void
language sql security definer set search_path = public, pg_temp
as $$
  delete from app.event_series where id = p_series and not exists (select from events where series_id = p_series)
$$;

create function app.set_series_rule(p_series uuid, p_rule jsonb) returns void
language sql security definer set search_path = public, pg_temp
as $$
  update events set repeat_rule = p_rule where series_id = p_series;
  update app.event_series set event = event || jsonb_build_object('repeat_rule', p_rule) where id = p_series;
  select app.forget_empty_series(p_series);
$$;

-- Ends what is left of a series before a date, so that nothing adds later dates to it again.
create function app.end_series(p_series app.event_series, p_before date) returns void
language sql security definer set search_path = public, pg_temp
as $$
  select app.set_series_rule(
    p_series.id, p_series.event -> 'repeat_rule' || jsonb_build_object('until', p_before - 1))
$$;

-- Makes a stand-alone event the first date of a series.
create function app.repeat_event(p_event uuid, p_rule jsonb) returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  e events;
  series constant uuid := gen_random_uuid();
  horizon date;
  dates date[];
begin
  select * into strict e from events where id = p_event;
  horizon := app.series_horizon(p_rule, e.event_date, app.today(e.business_id));
  dates := app.series_dates(p_rule, extract(day from e.event_date)::int, e.event_date, horizon);
  if cardinality(dates) = 0 then
    perform app.refuse('No date matches this repeat.');
  end if;
  update events set series_id = series, repeat_rule = p_rule,
    event_date = dates[1], end_date = dates[1] + (end_date - event_date)
  where id = p_event returning * into e;
  insert into app.event_series (id, business_id, event, month_day, laid_to)
  values (series, e.business_id, to_jsonb(e), extract(day from e.event_date), horizon);
  perform app.add_dates(series, dates[2:]);
end $$;

-- The months that a monthly series has been laid out in, from a first date on, with its day before and after a move.
create function app.moved_months(p_series app.event_series, p_first date, p_from date, p_to date)
returns table (before date, after date)
language sql immutable
as $$
  select app.day_in(month, p_series.month_day),
    app.day_in((month + make_interval(months =>
      (extract(year from p_to) * 12 + extract(month from p_to)
        - extract(year from p_from) * 12 - extract(month from p_from))::int))::date, extract(day from p_to)::int)
  from generate_series(date_trunc('month', p_first::timestamp), p_series.laid_to::timestamp, interval '1 month') start,
    lateral (select start::date as month) m
  where app.day_in(month, p_series.month_day)
    between p_first and least(p_series.laid_to, (p_series.event #>> '{repeat_rule,until}')::date)
$$;

-- Moves all dates of a series as one of them moved, and its rule with them. Monthly events move to the new day of
-- their months; a date that somebody moved alone keeps its distance.
create function app.move_series(p_series uuid, p_from date, p_to date) returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  series constant app.event_series := app.series_of(p_series);
  days constant int := p_to - p_from;
  rule jsonb := series.event -> 'repeat_rule';
  last_day date := (rule ->> 'until')::date + days;
  laid date := series.laid_to + days;
  first_day date;
  last_moved date;
begin
  -- From there on it will be laid out again.
  perform app.check_span(laid, app.today(series.business_id));
  if rule ->> 'freq' = 'monthly' then
    select min(event_date) into first_day from events where series_id = p_series;
    select max(after) into last_moved from app.moved_months(series, first_day, p_from, p_to);
    last_day := case when last_day is not null then greatest(last_day, last_moved) end;
    -- Months differ in how far their date moves: what follows the last one is laid out later.
    laid := case when series.laid_to >= (rule ->> 'until')::date then last_day else coalesce(last_moved, laid) end;
  elsif rule ->> 'freq' = 'weekly' then
    rule := rule || jsonb_build_object('weekdays', (
      select jsonb_agg(weekday order by weekday) from (
        select ((day::int + days) % 7 + 7) % 7 as weekday from jsonb_array_elements_text(rule -> 'weekdays') day
      ) moved));
  end if;

  update events e set event_date = moved.day, end_date = moved.day + (e.end_date - e.event_date)
  from (
    select id, coalesce(after, event_date + days) as day
    from events left join app.moved_months(series, first_day, p_from, p_to) on before = event_date
    where series_id = p_series
  ) moved
  where moved.id = e.id;
  update app.event_series set month_day = extract(day from p_to), laid_to = laid where id = p_series;
  perform app.set_series_rule(p_series, rule || jsonb_build_object('until', last_day));
end $$;

-- Gives a series another rule. Dates that both rules have stay as they are, changed or deleted; the others come or go.
-- The event that the change was made on stays in any case, if need be on the next date.
create function app.change_rule(p_series uuid, p_event uuid, p_rule jsonb) returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  series constant app.event_series := app.series_of(p_series);
  old_rule constant jsonb := series.event -> 'repeat_rule';
  new_month_day int := series.month_day;
  edited date;
  first_day date;
  horizon date;
  before date[];
  after date[];
begin
  select event_date into edited from events where id = p_event;
  select min(event_date) into first_day from events where series_id = p_series;
  if old_rule ->> 'freq' <> 'monthly' then
    new_month_day := extract(day from edited);
  end if;
  horizon := least((p_rule ->> 'until')::date,
    greatest(series.laid_to, app.series_horizon(p_rule, first_day, app.today(series.business_id))));
  before := app.series_dates(old_rule, series.month_day, first_day, series.laid_to);
  after := app.series_dates(p_rule, new_month_day, first_day, horizon);
  if cardinality(after) = 0 then
    perform app.refuse('No date matches this repeat.');
  end if;

  if edited = any (before) and edited <> all (after) then
    select coalesce(min(day) filter (where day > edited), max(day)) into edited from unnest(after) day;
    delete from events where series_id = p_series and event_date = edited;
    update events set event_date = edited, end_date = edited + (end_date - event_date) where id = p_event;
  end if;
  delete from events where series_id = p_series and id <> p_event
    and (event_date = any (before) and event_date <> all (after) or event_date > horizon);
  update app.event_series set month_day = new_month_day, laid_to = horizon where id = p_series;
  perform app.set_series_rule(p_series, p_rule);
  perform app.add_dates(p_series, array(
    select day from unnest(after) day
    where day <> all (before) and day not in (select event_date from events where series_id = p_series)));
end $$;

create function app.series_due(p_business text, p_today date) returns setof app.event_series
language sql stable security definer set search_path = public, pg_temp
as $$
  select * from app.event_series
  where business_id = p_business and laid_to < p_today + interval '1 year'
    and coalesce((event #>> '{repeat_rule,until}')::date > laid_to, true)
$$;

-- Lays out what comes next of the business's endless series, so that at least a year ahead is always there. Answers how
-- many dates are new; with none of them due it only looks.
create function public.events_extend() returns int
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  business constant text := app.business();
  today constant date := app.today(business);
  series app.event_series;
  rule jsonb;
  horizon date;
  dates date[];
  added int := 0;
begin
  perform app.require(app.can('events', 'view'));
  if not exists (select from app.series_due(business, today)) then
    return 0;
  end if;
  -- Another console may have done it while this one waits.
  perform app.lock_events(business);
  for series in select * from app.series_due(business, today) loop
    rule := series.event -> 'repeat_rule';
    horizon := app.series_horizon(rule, series.laid_to, today);
    dates := array(
      select day from unnest(app.series_dates(rule, series.month_day, series.laid_to + 1, horizon)) day
      where day not in (select event_date from events where series_id = series.id));
    perform app.add_dates(series.id, dates);
    update app.event_series set laid_to = horizon where id = series.id;
    added := added + cardinality(dates);
  end loop;
  return added;
end $$;

revoke execute on function app.series_of, app.add_dates, app.forget_empty_series, app.set_series_rule, app.end_series,
  app.repeat_event, app.move_series, app.change_rule, app.series_due, public.events_extend from public;
grant execute on function public.events_extend to authenticated;
