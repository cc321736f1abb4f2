-- Quotes from before the statuses had one name each.
update public.jobs set status = 'Quote' where status is null or status in ('', 'Pending');
