-- Foreign keys that run in a circle and had to wait for the other table.

alter table public.bookings add foreign key (gift_card_redemption_id) references public.gift_card_redemptions;
alter table public.payments add foreign key (redemption_id) references public.gift_card_redemptions;
alter table public.job_discounts
  add foreign key (discount_id) references public.discounts on delete set null,
  add foreign key (code_id) references public.discount_codes on delete set null;
