-- The price that a line was made from, also once the catalog has it no more: discounts for some services go by it.
alter table public.job_items add column if not exists priced_by uuid;
update public.job_items set priced_by = service_id where priced_by is null and service_id is not null;

-- Discounts used to keep their amount once money had come in. From now on all follow the lines by their terms, so those that
-- have only an amount take it for their terms.
update public.job_discounts set kind = 'fixed', value = amount, applies_to = 'all'
where kind <> 'refund' and value = 0 and amount > 0;

-- Where a discount was for services whose prices are gone already, the job tells which lines were meant if it has only one
-- such service. Else the amount stays.
do $$
declare
  lost record;
begin
  for lost in
    select discount.id, discount.job_id, discount.service_ids, gone.id as price, count(item.id) as lines,
      count(distinct item.name) filter (where item.kind = 'service' and item.priced_by is null) as unknown_services
    from public.job_discounts discount
      join public.jobs job on job.id = discount.job_id
      left join public.job_items item on item.job_id = job.id
      cross join lateral (
        select id from unnest(discount.service_ids) named (id)
        where not exists (select from public.business_services known where known.id = named.id)
        order by id limit 1
      ) gone
    where discount.kind <> 'refund' and discount.applies_to = 'services' and discount.amount > 0
    group by discount.id, job.id, gone.id
    having bool_or(coalesce(item.priced_by, job.service_id) = any (discount.service_ids)) is not true
    order by discount.created_at, discount.id
  loop
    if lost.lines = 0 then
      update public.job_discounts set applies_to = 'all' where id = lost.id;
    end if;
    continue when lost.unknown_services = 0;
    if lost.unknown_services = 1 then
      update public.job_items set priced_by = lost.price
        where job_id = lost.job_id and kind = 'service' and priced_by is null;
    end if;
    if not exists (
      select from public.job_items where job_id = lost.job_id and priced_by = any (lost.service_ids)
    ) then
      update public.job_discounts set kind = 'fixed', value = amount, applies_to = 'all' where id = lost.id;
    end if;
  end loop;
end $$;

-- Whoever has paid on a job was told its price. The amounts stay on work that is finished, and where the lines have changed
-- since, so that the terms would give another one.
update public.job_discounts discount
set kind = 'fixed', value = discount.amount, applies_to = 'all', include_addons = true
from public.jobs job, lateral (
  select job.subtotal + job.addons_total as everything, coalesce(job.price_override, job.subtotal + job.addons_total) as price
) whole
where job.id = discount.job_id and discount.kind <> 'refund' and discount.amount > 0
  and exists (select from public.payments where job_id = job.id and payment_type is distinct from 'Tip')
  and (job.status in ('Completed', 'Cancelled') or discount.amount is distinct from (
    select round(case discount.kind when 'percent' then covered * discount.value / 100 else least(discount.value, covered) end, 2)
    from (
      select case
        when discount.source = 'manual' or whole.everything = 0 or count(*) = 0 then whole.price
        else whole.price / whole.everything * coalesce(sum(qty * unit_price) filter (
          where kind = 'addon' and discount.include_addons
            or kind = 'service' and (discount.applies_to = 'all' or priced_by = any (discount.service_ids))), 0)
      end as covered
      from public.job_items where job_id = job.id
    ) line
  ));
