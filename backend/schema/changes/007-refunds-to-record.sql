-- Card refunds that were made and that their job doesn't show yet.
create table app.refunds_to_record (
  refund uuid primary key references public.invoice_refunds on delete cascade,
  refund_id text not null,
  mode text not null,
  by_email text,
  payment uuid
);
