-- Customers who came with a booking or an estimate got all of their name as the first one. Whoever was corrected since stays.
update public.customers customer set last_name = substring(btrim(full_name) from '^\S+\s+(.+)$')
where last_name is null and customer_type is distinct from 'business' and (
  exists (select from public.bookings where id = customer.id and full_name = customer.full_name)
  or exists (select from public.proposals where id = customer.id and customer_name = customer.full_name));
