-- Names the refund of a request that is being dismissed. Nobody knows whether the card got its money until it is through, so
-- the request becomes no job meanwhile, and the next try asks for the same refund.
alter table public.bookings add column if not exists refund_key uuid;
