-- What people earned at which time. Those who were paid before this was kept have what they get now.
create table app.pay_history (
  employee_id uuid not null references public.employees on delete cascade,
  since timestamptz not null,
  hourly_rate numeric(12, 2),
  commission_pct numeric(6, 2),
  primary key (employee_id, since)
);

insert into app.pay_history (employee_id, since, hourly_rate, commission_pct)
select employee_id, now(), hourly_rate, commission_pct from public.employee_pay
where hourly_rate is not null or commission_pct is not null;
