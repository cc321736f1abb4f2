-- Notes that were typed right before a page closed: there is no time left to read what others wrote meanwhile.

-- Whether others only changed some words of a text.
create function app.is_corrected(p_text text, p_stored text) returns boolean
language sql immutable
as $$
  select count(*) filter (where word = any (regexp_split_to_array(p_stored, '[\s.,;]+'))) * 2 >= count(*)
  from regexp_split_to_table(p_text, '[\s.,;]+') word
  where word <> ''
$$;

-- Whether only words follow a text.
create function app.goes_on(p_typed text, p_text text) returns boolean
language sql immutable
as $$
  select starts_with(p_typed, p_text) and right(p_text, 1) || substr(p_typed, length(p_text) + 1) !~ '^[^\s.,;]{2}'
$$;

-- The same as `joinNotes` in src/shared/rules/values/notes.ts.
create function app.joined_notes(p_known text[], p_typed text, p_stored text) returns text
language sql immutable
as $$
  select case
    when p_stored = any (p_known) then p_typed
    when own = p_typed then p_stored
    when not app.goes_on(p_typed, own) then
      regexp_replace(p_typed || substr(p_stored, length(own) + 1), '^[\s.,;]+', '')
    when position(E'\n' || rtrim(p_typed, E' \t\r\n') || E'\n' in E'\n' || p_stored || E'\n') > 0 then p_stored
    else concat_ws(E'\n', nullif(p_stored, ''), (
      select string_agg(line, E'\n' order by place)
      from string_to_table(rtrim(added, E' \t\r\n'), E'\n') with ordinality lines (line, place)
      where btrim(line, E' \t\r') <> '' and line <> all (string_to_array(p_stored, E'\n'))
    ))
  end
  from (
    select case when longest = 0 then p_typed else regexp_replace(substr(p_typed, longest + 1), '^[\s.,;]+', '') end
      as added
    from (
      select coalesce(max(length(text)), 0) as longest
      from unnest(p_known) with ordinality known (text, place)
      where app.goes_on(p_typed, text)
        and (position(text in p_stored) > 0 or (place = 1 and app.is_corrected(text, p_stored)))
    ) common
  ) typed
  left join (
    select text as own
    from unnest(p_typed || p_known[2:]) text
    where text <> '' and starts_with(p_stored, text) and substr(p_stored, length(text) + 1) ~ '^[\s.,;]'
    order by length(text) desc
    limit 1
  ) begun on true
$$;

-- Row rules decide who may. Each known text is looked for in what is stored; a browser lets a closing page send 64 kB.
create function public.notes_add(p_table text, p_id uuid, p_known text[], p_typed text) returns void
language plpgsql
as $$
begin
  if cardinality(p_known) > 500 or length(array_to_string(p_typed || p_known, '')) > 100000 then
    perform app.refuse('These notes are too long to be added.');
  elsif p_table = 'jobs' then
    update jobs set notes = nullif(app.joined_notes(p_known, p_typed, coalesce(notes, '')), '') where id = p_id;
  elsif p_table = 'customers' then
    update customers set notes = nullif(app.joined_notes(p_known, p_typed, coalesce(notes, '')), '') where id = p_id;
  end if;
end $$;

revoke execute on function notes_add from public;
grant execute on function notes_add to authenticated;
