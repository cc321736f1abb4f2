-- What ended a shift in the person's place: the loss of their access, or that hours are no longer tracked.
alter table public.time_entries add column if not exists ended_with text check (ended_with in ('access', 'tracking'));
