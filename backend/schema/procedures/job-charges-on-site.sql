-- What the work on site came to beyond the agreed price. The invoice or receipt that names it first puts it on the job,
-- and from then on it is owed like the price, whoever asks for it next. It has no tax and is no part of `jobs.total`.
-- In the apps it is part of the total: `mapJobRow` in src/shared/business/records/job.ts.

create function app.charged_on_site(p_job uuid) returns numeric
language sql stable security definer set search_path = public, pg_temp
as $$ select coalesce(sum(amount), 0) from job_charges where job_id = p_job and kind = 'site' $$;

-- A charge that is named again under its id has its newest amount. Pages from before name none, and send the same again.
create function app.take_site_charges() returns trigger
language plpgsql security definer set search_path = public, pg_temp
as $$
begin
  insert into job_charges as known (id, business_id, job_id, kind, name, mode, value, amount, created_at)
  select coalesce((charge ->> 'id')::uuid, gen_random_uuid()), new.business_id, new.job_id, 'site',
    coalesce(nullif(trim(charge ->> 'description'), ''), 'Additional charge'), 'fixed',
    (charge ->> 'amount')::numeric, (charge ->> 'amount')::numeric, clock_timestamp()
  from jsonb_path_query(new.adjustments, '$[*] ? (@.amount.type() == "number" && @.amount > 0)') charge
  where charge ? 'id' or new.status <> 'Sent' or not exists (
    select from job_charges where job_id = new.job_id and kind = 'site' and name = trim(charge ->> 'description')
      and amount = round((charge ->> 'amount')::numeric, 2))
  on conflict (id) do update set name = excluded.name, value = excluded.value, amount = excluded.amount
    where known.job_id = excluded.job_id and known.kind = 'site';
  perform app.settle(new.job_id);
  return null;
end $$;

create trigger take_site_charges after insert on invoices
  for each row when (new.status <> 'Draft' and new.adjustments <> '[]') execute function app.take_site_charges();

revoke execute on function app.charged_on_site from public;
