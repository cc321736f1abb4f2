-- An online request becomes a job: first its discounts move over, then what was paid with it.

-- Claims the request for the job. A claim that broke off before any money was recorded may be taken over.
create function app.claim_booking(p_booking uuid, p_job uuid) returns bookings
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  job jobs := app.job_to_change(p_job);
  booking bookings;
begin
  select * into booking from bookings where id = p_booking and business_id = job.business_id for update;
  if not found then
    perform app.refuse('Not found.');
  elsif booking.status = 'Dismissed' then
    perform app.refuse('This booking request was already dismissed.');
  elsif booking.job_id is distinct from p_job and booking.job_id is not null
    and (booking.status <> 'Pending' or exists (select from payments where booking_id = p_booking)) then
    perform app.refuse('This booking already became job '
      || (select app.job_ref(job_number) from jobs where id = booking.job_id) || '.');
  end if;
  update bookings set job_id = p_job where id = p_booking returning * into booking;
  return booking;
end $$;

-- Answers why the booking's code was not taken, as `job_discount_apply_code` does, or null. The customer gave it on the day
-- of the booking, however long the request waited.
create function public.booking_link_job(p_booking uuid, p_job uuid) returns text
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  booking bookings;
  refused text;
begin
  perform app.require(app.is_manager());
  booking := app.claim_booking(p_booking, p_job);
  if booking.discount_code is not null and not exists (
    select from job_discounts line join discount_codes code on code.id = line.code_id
    where line.job_id = p_job and code.code = upper(regexp_replace(booking.discount_code, '\s', '', 'g'))
  ) then
    select error into refused from app.apply_code(p_job, booking.discount_code,
      p_day => (booking.created_at at time zone app.tz(booking.business_id))::date);
  end if;
  perform app.apply_auto_discounts(p_job);
  perform app.reward_referrer(p_job);
  return refused;
end $$;

-- What was paid with the booking and is still there. Only the gift-card ledger tells what came off a card; the booking row
-- was written by the public page.
create function app.booking_deposit(p_booking bookings, p_job uuid, out gift numeric, out card numeric)
language plpgsql stable security definer set search_path = public, pg_temp
as $$
begin
  select -amount into gift from gift_card_redemptions redemption
    where id = p_booking.gift_card_redemption_id and business_id = p_booking.business_id
      and kind = 'redeem' and place = 'booking' and job_id is not distinct from p_job
      and not exists (select from gift_card_redemptions back where back.returned_redemption_id = redemption.id);
  gift := coalesce(gift, 0);
  card := case when p_booking.square_payment_id is null then 0
    else greatest(p_booking.deposit - greatest(gift, coalesce(p_booking.gift_card_amount, 0)), 0) end;
end $$;

create function public.booking_deposit_record(p_booking uuid, p_job uuid) returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  booking bookings;
  gift numeric;
  card numeric;
  -- The money came in with the request, however long that waited.
  paid_on date;
begin
  perform app.require(app.is_manager());
  booking := app.claim_booking(p_booking, p_job);
  paid_on := booking.created_at at time zone app.tz(booking.business_id);
  select * into gift, card from app.booking_deposit(booking, p_job);

  if card > 0 then
    insert into payments (business_id, job_id, booking_id, amount, payment_method, payment_type, payment_date,
      reference_number, notes)
    values (booking.business_id, p_job, p_booking, card, 'Square', 'Deposit', paid_on,
      booking.square_payment_id, 'Online Booking')
    on conflict (booking_id, payment_method) do nothing;
    if found then
      perform app.attach_card_payment(p_job, booking.square_payment_id, card);
    end if;
  end if;
  if gift > 0 then
    insert into payments (business_id, job_id, booking_id, redemption_id, amount, payment_method, payment_type,
      payment_date, notes)
    values (booking.business_id, p_job, p_booking, booking.gift_card_redemption_id, gift, 'Gift card', 'Deposit',
      paid_on, 'Online Booking')
    on conflict (booking_id, payment_method) do nothing;
  end if;

  update jobs set deposit = (select coalesce(sum(amount), 0) from payments where booking_id = p_booking)
    where id = p_job;
  update bookings set status = 'Converted' where id = p_booking;
end $$;

-- A request that is dismissed gives its deposit back. The card's refund is named first, see `bookings.refund_key`; then
-- either `dismiss_booking` settles the request in one step with it, or `stop_dismissal` leaves it as it was.
create function app.begin_dismissal(p_booking uuid, p_refund uuid) returns uuid
language sql security definer set search_path = public, pg_temp
as $$
  update bookings set refund_key = coalesce(refund_key, p_refund)
  where id = p_booking and status = 'Pending' and job_id is null returning refund_key
$$;

create function app.stop_dismissal(p_booking uuid) returns void
language sql security definer set search_path = public, pg_temp
as $$ update bookings set refund_key = null where id = p_booking and status = 'Pending' $$;

-- Answers what has to go back to the card: nothing when the request was dismissed before.
create function app.dismiss_booking(p_booking uuid, p_by_email text) returns numeric
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  booking bookings;
  gift numeric;
  card numeric;
  person text;
begin
  select * into strict booking from bookings where id = p_booking for update;
  if booking.status = 'Dismissed' then
    return 0;
  -- A conversion that broke off may have made the job, which has the id of its request.
  elsif booking.job_id is not null or exists (select from jobs where id = p_booking and status <> 'Cancelled') then
    perform app.refuse('It is already job '
      || (select app.job_ref(job_number) from jobs where id = coalesce(booking.job_id, p_booking))
      || '. Cancel that one instead.');
  end if;
  select * into gift, card from app.booking_deposit(booking, null);
  person := app.name_of_person(booking.business_id, p_by_email);
  if gift > 0 then
    perform app.return_gift_money(booking.gift_card_redemption_id, 'admin', person);
  end if;
  update bookings set status = 'Dismissed' where id = p_booking;
  insert into activity_log (business_id, actor_name, actor_email, entity, action, entity_id, entity_ref, message)
  values (booking.business_id, person, p_by_email, 'booking', 'dismissed', p_booking::text, booking.full_name,
    'Online booking request from ' || booking.full_name || ' dismissed'
      || case when gift + card > 0 then ', deposit of ' || app.dollars(gift + card) || ' given back' else '' end);
  return card;
end $$;

revoke execute on function app.claim_booking, app.booking_deposit, app.begin_dismissal, app.stop_dismissal,
  app.dismiss_booking from public;
grant execute on function app.begin_dismissal, app.stop_dismissal, app.dismiss_booking to service;
revoke execute on function booking_link_job, booking_deposit_record from public;
grant execute on function booking_link_job, booking_deposit_record to authenticated;
