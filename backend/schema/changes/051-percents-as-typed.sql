-- Percents are kept as they are typed: with three decimals, as those of taxes.
alter table public.business_settings alter column deposit_percentage type numeric(7, 3);
alter table public.customers alter column fleet_discount_percent type numeric(7, 3);
alter table public.proposals alter column fleet_discount_percent type numeric(7, 3);
alter table public.employee_pay alter column commission_pct type numeric(7, 3);
alter table app.pay_history alter column commission_pct type numeric(7, 3);
alter table public.service_commissions alter column commission_pct type numeric(7, 3);
alter table public.job_work_sessions alter column commission_pct type numeric(7, 3);
alter table public.job_item_commissions alter column commission_pct type numeric(7, 3);
alter table public.job_commissions alter column commission_pct type numeric(7, 3);
alter table public.job_pay
  alter column commission_pct type numeric(7, 3),
  alter column sale_commission_pct type numeric(7, 3);
