-- Who made an event may send it again after a lost answer, which replaces it. Older ones have nobody who would.
alter table public.events add column if not exists created_by uuid references public.employees on delete set null;
