-- The invoice or the receipt that a payment stands on.
alter table public.payments add column if not exists invoice_id uuid references public.invoices on delete set null;
create index if not exists payments_invoice_id_idx on public.payments (invoice_id);

update public.payments paid set invoice_id = coalesce(
  -- A card payment is known by its number, what was signed on site by the payment's id.
  (select made.invoice_id from public.invoice_payments made join public.invoices i on i.id = made.invoice_id
    where i.job_id = paid.job_id and (made.square_payment_id = paid.reference_number or made.id = paid.id) limit 1),
  (select made.invoice_id from public.invoice_refunds refund join public.invoice_payments made on made.id = refund.payment_id
    join public.invoices i on i.id = made.invoice_id
    where i.job_id = paid.job_id and refund.refund_id = paid.reference_number limit 1),
  (select id from public.invoices where id = paid.id and job_id = paid.job_id),
  -- Others by their amount and day, where nothing else has the same.
  (select case when count(*) = 1 then min(made.invoice_id::text)::uuid end
    from public.invoice_payments made join public.invoices i on i.id = made.invoice_id
    where i.job_id = paid.job_id and made.square_payment_id is null and made.amount = paid.amount
      and made.created_at::date = paid.created_at::date and not exists (
        select from public.payments other where other.job_id = paid.job_id and other.id <> paid.id
          and other.amount = paid.amount and other.created_at::date = paid.created_at::date)),
  -- What the customer had been asked with.
  (select id from public.invoices where job_id = paid.job_id and public_token is not null and created_at <= paid.created_at
    order by created_at desc, invoice_number desc limit 1)
);

-- What work on site came to beyond the price is owed by the job, whichever invoice asked for it first.
alter table public.job_charges drop constraint if exists job_charges_kind_check;
alter table public.job_charges add constraint job_charges_kind_check check (kind in ('fee', 'tax', 'site'));

-- Invoices that were sent again name the same charges, as do the receipts for them, which count where their charges were
-- paid: no job that is settled owes anything anew.
insert into public.job_charges (business_id, job_id, kind, name, mode, value, amount, created_at)
select business_id, job_id, 'site', name, 'fixed', amount, amount, created_at
from (
  select i.business_id, i.job_id, i.created_at, i.status, (charge ->> 'amount')::numeric as amount,
    coalesce(nullif(trim(charge ->> 'description'), ''), 'Additional charge') as name,
    sum((charge ->> 'amount')::numeric) filter (where i.status = 'Paid') over (partition by i.job_id) as on_receipts,
    bool_or(i.status = 'Paid') over (
      partition by i.job_id, trim(charge ->> 'description'), (charge ->> 'amount')::numeric) as is_on_receipt
  from public.invoices i, jsonb_path_query(i.adjustments, '$[*] ? (@.amount.type() == "number" && @.amount > 0)') charge
  where (charge ->> 'amount')::numeric < 1000000 and (i.status = 'Paid' or i.status = 'Sent' and not exists (
    select from public.invoices later where later.job_id = i.job_id and later.public_token is not null
      and later.status in ('Sent', 'Paid') and (later.created_at, later.invoice_number) > (i.created_at, i.invoice_number)))
) named
where status = 'Sent' and not is_on_receipt or status = 'Paid' and on_receipts <= (
  select coalesce(sum(paid.amount), 0) from public.payments paid
  where paid.job_id = named.job_id and paid.payment_type is distinct from 'Tip'
) - (select total from public.jobs where id = named.job_id);

update public.jobs job set
  balance_due = greatest(job.total + charged.amount - charged.paid, 0),
  payment_status = case
    when payment_status = 'Paid in Full' and job.total + charged.amount > charged.paid then 'Deposit Paid'
    else payment_status
  end
from (
  select job_id, sum(amount) as amount, (
    select coalesce(sum(paid.amount), 0) from public.payments paid
    where paid.job_id = site.job_id and paid.payment_type is distinct from 'Tip'
  ) as paid
  from public.job_charges site where kind = 'site' group by job_id
) charged
where charged.job_id = job.id;
