-- Everybody on the team reads `employees`. What the office notes about somebody stands beside their pay, which only
-- Owners and Managers read.
alter table public.employee_pay add column if not exists notes text;

insert into public.employee_pay (employee_id, business_id, notes)
select id, business_id, notes from public.employees where notes <> ''
on conflict (employee_id) do update set notes = excluded.notes;

update public.employees set notes = null where notes is not null;
