-- The confirmation that the customer of a scheduled job still has to get, under the id that keeps it from going out twice.
alter table public.jobs add column if not exists to_confirm uuid;
-- The same of the invitation to somebody new on the team.
alter table public.employees add column if not exists to_invite uuid;
