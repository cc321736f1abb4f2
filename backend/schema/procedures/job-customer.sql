-- A job that turns out to be another customer's leaves behind what was the former one's.

create function app.jobs_move_to_customer() returns trigger
language plpgsql security definer set search_path = public, pg_temp
as $$
begin
  update job_items item set vehicle_id = null from vehicles v
  where item.job_id = new.id and v.id = item.vehicle_id and v.customer_id <> new.customer_id;
  perform app.drop_foreign_vehicles(new);

  -- What somebody has paid on stays at its price.
  if not exists (select from payments where job_id = new.id and payment_type is distinct from 'Tip') then
    delete from job_discounts where job_id = new.id and source = 'auto';
    perform app.give_back_referrals(new.id);
    perform app.reprice(new.id);
    perform app.apply_auto_discounts(new.id);
  end if;
  return null;
end $$;

create trigger move_to_customer after update of customer_id on jobs
  for each row when (old.customer_id is distinct from new.customer_id)
  execute function app.jobs_move_to_customer();
