-- Notes that were typed right before a page closed: there is no time left to read what others wrote meanwhile.

-- The same as `joinNotes` in src/shared/rules/values/notes.ts.
create function app.joined_notes(p_known text[], p_typed text, p_stored text) returns text
language sql immutable
as $$
  select case
    when p_stored = any (p_known) then p_typed
    when right(p_stored, length(added)) = added then p_stored
    else concat_ws(E'\n', nullif(p_stored, ''), added)
  end
  from (
    select btrim(substr(p_typed, coalesce(max(length(known)), 0) + 1), E' \t\r\n') as added
    from unnest(p_known) known
    where starts_with(p_typed, known) and position(known in p_stored) > 0
  ) typed
$$;

-- Row rules decide who may.
create function public.notes_add(p_table text, p_id uuid, p_known text[], p_typed text) returns void
language plpgsql
as $$
begin
  if p_table = 'jobs' then
    update jobs set notes = nullif(app.joined_notes(p_known, p_typed, coalesce(notes, '')), '') where id = p_id;
  elsif p_table = 'customers' then
    update customers set notes = nullif(app.joined_notes(p_known, p_typed, coalesce(notes, '')), '') where id = p_id;
  end if;
end $$;

revoke execute on function notes_add from public;
grant execute on function notes_add to authenticated;
