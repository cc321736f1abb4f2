-- What the work on site came to beyond the agreed price. The invoice or receipt that names it first puts it on the job,
-- and from then on it is owed like the price, whoever asks for it next. It has no tax and is no part of `jobs.total`.
-- In the apps it is part of the total: `mapJobRow` in src/shared/business/records/job.ts.

create function app.charged_on_site(p_job uuid) returns numeric
language sql stable security definer set search_path = public, pg_temp
as $$ select coalesce(sum(amount), 0) from job_charges where job_id = p_job and kind = 'site' $$;

-- A charge that is named again under its id has its newest amount; with 0 it was withdrawn.
create function app.put_site_charges(p_job uuid, p_charges jsonb) returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  job jobs;
begin
  select * into strict job from jobs where id = p_job for no key update;
  delete from job_charges where job_id = p_job and kind = 'site' and amount > 0
    and id in (select (charge ->> 'id')::uuid from jsonb_path_query(p_charges, '$[*] ? (@.amount == 0)') charge);
  insert into job_charges as known (id, business_id, job_id, kind, name, mode, value, amount, created_at)
  select coalesce((charge ->> 'id')::uuid, gen_random_uuid()), job.business_id, p_job, 'site',
    coalesce(nullif(trim(charge ->> 'description'), ''), 'Additional charge'), 'fixed',
    (charge ->> 'amount')::numeric, (charge ->> 'amount')::numeric, clock_timestamp()
  from jsonb_path_query(p_charges, '$[*] ? (@.amount.type() == "number" && @.amount > 0)') charge
  on conflict (id) do update set name = excluded.name, value = excluded.value, amount = excluded.amount
    where known.job_id = excluded.job_id and known.kind = 'site' and known.amount > 0;
  perform app.settle(p_job);
end $$;

-- Pages from before name no ids. They send the same charge again, and then name it on the receipt for it; the next receipt
-- with an equal one is for another.
create function app.take_site_charges() returns trigger
language plpgsql security definer set search_path = public, pg_temp
as $$
begin
  perform app.put_site_charges(new.job_id, coalesce(jsonb_agg(charge), '[]'))
  from jsonb_path_query(new.adjustments, '$[*] ? (@.amount.type() == "number")') charge
  where charge ? 'id' or not exists (
    select from job_charges where job_id = new.job_id and kind = 'site' and name = trim(charge ->> 'description')
      and amount = round((charge ->> 'amount')::numeric, 2)
  ) or new.status <> 'Sent' and exists (
    select from invoices where job_id = new.job_id and id <> new.id and status not in ('Draft', 'Sent')
      and adjustments @> jsonb_build_array(charge - 'type')
  );
  return null;
end $$;

create trigger take_site_charges after insert on invoices
  for each row when (new.status <> 'Draft' and new.adjustments <> '[]') execute function app.take_site_charges();

revoke execute on function app.charged_on_site, app.put_site_charges from public;
