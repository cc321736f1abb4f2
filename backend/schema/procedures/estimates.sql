-- An estimate's life: what its customer holds or answered stays, and it becomes one job.

create function app.guard_estimate() returns trigger
language plpgsql as $$
begin
  -- The link that the customer got works for ever.
  new.public_token := coalesce(old.public_token, new.public_token);
  new.sent_at := coalesce(old.sent_at, new.sent_at);
  new.converted_to_job_id := coalesce(old.converted_to_job_id, new.converted_to_job_id);
  -- A conversion accepts the estimate before its job stands, and gives the state back when it breaks off. A page may
  -- remember an older state than the row has.
  new.status := case
    when new.converted_to_job_id is not null then 'Accepted'
    when new.status not in ('Draft', 'Sent') then new.status
    when old.status = 'Declined' or old.declined_at is not null then 'Declined'
    when new.sent_at is not null then 'Sent'
    else new.status
  end;
  return new;
end $$;

create trigger b_guard before update on proposals
  for each row when (app.by_client()) execute function app.guard_estimate();

-- The job made from an estimate has the estimate's id, so that two people who convert it make one job. The estimate is
-- locked before the job takes its number, as on the page where the customer approves.
create function app.claim_estimate() returns trigger
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  estimate proposals;
begin
  select * into estimate from proposals where id = new.id and business_id = new.business_id for update;
  if found then
    perform app.require(app.can('proposals', 'update'));
    if estimate.converted_to_job_id <> new.id then
      perform app.refuse('This estimate already became job #'
        || (select job_number from jobs where id = estimate.converted_to_job_id) || '.');
    end if;
  end if;
  return new;
end $$;

create trigger b_estimate before insert on jobs
  for each row when (app.by_client()) execute function app.claim_estimate();

create function app.link_estimate() returns trigger
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  estimate proposals;
  included jsonb;
begin
  update proposals set status = 'Accepted', converted_to_job_id = new.id
    where id = new.id and business_id = new.business_id returning * into estimate;
  select jsonb_agg(line || jsonb_build_object(
      'id', null, 'unit_price', line -> 'price', 'vehicle_id', estimate.vehicle_id,
      'kind', case when line ->> 'addon_id' is null then 'service' else 'addon' end,
      'duration_minutes', (select duration_minutes from business_services where id::text = line ->> 'service_id'))
    order by position) into included
  from jsonb_array_elements(estimate.items) with ordinality as item (line, position)
  where line -> 'optional' is distinct from 'true';
  -- Without lines all of it would be taxed, and the customer was told otherwise.
  if included @> '[{"taxable": false}]' then
    perform app.write_lines(new, included);
  end if;
  return null;
end $$;

create trigger link_estimate after insert on jobs
  for each row when (app.by_client()) execute function app.link_estimate();
