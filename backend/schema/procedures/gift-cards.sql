-- Money on gift cards. Every change of a balance has its row in the ledger; a client's `p_id` becomes the id of that
-- row and of the payment beside it.
-- Expiry is decided in the apps, too: src/shared/rules/money/gift.ts.

create function app.gift_card_to_change(p_card uuid) returns gift_cards
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  card gift_cards;
begin
  select * into card from gift_cards where id = p_card for update;
  if not found then
    perform app.refuse('Not found.');
  elsif card.voided_at is not null then
    perform app.refuse('This gift card is void.');
  end if;
  return card;
end $$;

-- The move that a repeated request asks for again; its id is null when it is the first.
create function app.gift_move_made(p_card uuid, p_id uuid) returns gift_card_redemptions
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  made gift_card_redemptions;
begin
  perform from gift_cards where id = p_card for update;
  select * into made from gift_card_redemptions where id = p_id and gift_card_id = p_card;
  return made;
end $$;

create function app.move_gift_money(
  p_card gift_cards, p_kind text, p_amount numeric, p_place text, p_by text, p_id uuid,
  p_note text default null, p_job uuid default null, p_returned uuid default null
) returns uuid
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  move uuid;
begin
  insert into gift_card_redemptions
    (id, created_at, business_id, gift_card_id, kind, place, amount, note, by_name, job_id, returned_redemption_id)
  values (coalesce(p_id, gen_random_uuid()), clock_timestamp(), p_card.business_id, p_card.id, p_kind, p_place,
    p_amount, nullif(trim(p_note), ''), p_by, p_job, p_returned)
  returning id into move;
  update gift_cards set balance = balance + p_amount where id = p_card.id;
  return move;
end $$;

-- Takes money off a card: for a job no more than it owes with what the work on site added (`p_charges`, as its receipt will
-- name it), else (a booking's deposit) what is asked.
-- Answers {applied, redemption}.
create function app.redeem_gift_card(
  p_card uuid, p_job uuid, p_amount numeric, p_place text, p_by text, p_id uuid default null, p_charges jsonb default '[]'
) returns jsonb
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  job jobs;
  card gift_cards;
  applied numeric := round(p_amount, 2);
  made gift_card_redemptions;
  redemption uuid;
begin
  select * into job from jobs where id = p_job for no key update;
  made := app.gift_move_made(p_card, p_id);
  if made.job_id = p_job then
    return jsonb_build_object('applied', -made.amount, 'redemption', made.id);
  end if;
  if p_charges <> '[]' then
    perform app.put_site_charges(p_job, p_charges);
    select * into job from jobs where id = p_job;
  end if;
  card := app.gift_card_to_change(p_card);
  if job.business_id <> card.business_id then
    perform app.refuse('Not found.');
  elsif card.expires_at < app.today(card.business_id) then
    perform app.refuse('This gift card has expired.');
  elsif card.balance <= 0 then
    perform app.refuse('Nothing is left on this gift card.');
  elsif applied is null or applied <= 0 then
    perform app.refuse('Enter an amount.');
  elsif job.balance_due <= 0 then
    perform app.refuse('Nothing is due on this job.');
  end if;
  applied := least(applied, card.balance, job.balance_due);
  redemption := app.move_gift_money(card, 'redeem', -applied, p_place, p_by, p_id, null, p_job);
  if p_job is not null then
    insert into payments (id, business_id, job_id, amount, payment_method, payment_type, redemption_id)
    values (coalesce(p_id, gen_random_uuid()), job.business_id, p_job, applied, 'Gift card',
      app.payment_type(job, applied), redemption);
  end if;
  return jsonb_build_object('applied', applied, 'redemption', redemption);
end $$;

-- Gives a redemption back to its card and takes the payment off the job. Nobody can spend what goes back to a card that was
-- voided or has expired meanwhile: its customer gets the money as store credit. Answers {returned, as_credit}.
create function app.return_gift_money(p_redemption uuid, p_place text, p_by text, p_id uuid default null)
returns jsonb
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  redeemed gift_card_redemptions;
  job jobs;
  card gift_cards;
  holder uuid;
  as_credit boolean;
  move uuid := coalesce(p_id, gen_random_uuid());
begin
  select * into redeemed from gift_card_redemptions where id = p_redemption;
  if redeemed.kind is distinct from 'redeem' then
    perform app.refuse('Not found.');
  end if;
  select * into job from jobs where id = redeemed.job_id for no key update;
  if (app.gift_move_made(redeemed.gift_card_id, p_id)).returned_redemption_id is distinct from p_redemption then
    if exists (select from gift_card_redemptions where returned_redemption_id = p_redemption) then
      perform app.refuse('This gift card payment was already returned.');
    end if;
    perform app.require_held(job.id, amount) from payments where redemption_id = p_redemption;
    select * into card from gift_cards where id = redeemed.gift_card_id;
    perform app.move_gift_money(card, 'return', -redeemed.amount, p_place, p_by, move, null, job.id, p_redemption);
    holder := coalesce(job.customer_id, card.customer_id);
    -- An expired card can be given another day, for whom nobody knows.
    as_credit := card.voided_at is not null or holder is not null and card.expires_at < app.today(card.business_id);
    if as_credit then
      if holder is null then
        perform app.refuse('This gift card is void, and there is no customer to keep the money for.');
      end if;
      perform app.move_gift_money(card, 'void', redeemed.amount, p_place, p_by, null, 'Kept as store credit', job.id);
      perform app.add_credit(holder, -redeemed.amount, 'Returned from ' || case when card.voided_at is null then 'an expired' else 'a void' end || ' gift card', job.id, move);
    end if;
    -- A booking's gift money may not have been recorded on its job yet.
    if exists (select from payments where redemption_id = p_redemption) then
      insert into payments (id, business_id, job_id, amount, payment_method, payment_type, redemption_id, notes)
      values (move, redeemed.business_id, job.id, redeemed.amount, 'Gift card', 'Refund', move,
        case when as_credit then 'Kept as store credit' end);
    end if;
  end if;
  return jsonb_build_object('returned', -redeemed.amount,
    'as_credit', exists (select from customer_credits where payment_id = move));
end $$;

-- What the card paid and its customer has again as store credit: it can't go back to the buyer as well.
create function app.gift_money_in_credit(p_card uuid) returns numeric
language sql stable security definer set search_path = public, pg_temp
as $$
  select coalesce(sum(least(used.amount, greatest(moved.amount, 0))), 0) + (
    select coalesce(sum(credit.amount), 0) from customer_credits credit
      join gift_card_redemptions back on back.id = credit.payment_id
    where back.gift_card_id = p_card and back.kind = 'return'
  )
  from (
    select job_id, -sum(amount) as amount from gift_card_redemptions
    where gift_card_id = p_card and kind in ('redeem', 'return') and job_id is not null group by job_id
  ) used, lateral (
    select -sum(amount) as amount from payments
    where job_id = used.job_id and payment_method = 'Credit' and payment_type = 'Refund'
  ) moved
$$;

create function app.adjust_gift_card(p_card uuid, p_amount numeric, p_reason text, p_by text, p_id uuid default null)
returns numeric
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  made gift_card_redemptions := app.gift_move_made(p_card, p_id);
  card gift_cards;
  change numeric := round(p_amount, 2);
begin
  if made.id is not null then
    -- The balance as it was after that move.
    return (select initial_amount from gift_cards where id = p_card)
      + (select sum(amount) from gift_card_redemptions where gift_card_id = p_card and created_at <= made.created_at);
  end if;
  card := app.gift_card_to_change(p_card);
  if coalesce(change, 0) = 0 then
    perform app.refuse('Enter an amount.');
  elsif card.balance + change < 0 then
    perform app.refuse('Only ' || app.dollars(card.balance) || ' is left on this gift card.');
  end if;
  perform app.move_gift_money(card, 'adjust', change, 'admin', p_by, p_id, p_reason);
  return card.balance + change;
end $$;

-- False when a repeated request finds the card voided by the first.
create function app.void_gift_card(p_card uuid, p_reason text, p_by text, p_id uuid default null) returns boolean
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  made gift_card_redemptions := app.gift_move_made(p_card, p_id);
  card gift_cards;
begin
  if made.kind = 'void' then
    return false;
  end if;
  card := app.gift_card_to_change(p_card);
  perform app.move_gift_money(card, 'void', -card.balance, 'admin', p_by, p_id, p_reason);
  update gift_cards set voided_at = now(), void_reason = nullif(trim(p_reason), '') where id = p_card;
  return true;
end $$;

-- What the customer of a job can pay with, the newest first. Their codes stay theirs: four letters tell cards apart.
create function public.gift_cards_of_job(p_job uuid)
returns table (id uuid, name text, ending text, initial_amount numeric, balance numeric, expires_at date, voided_at timestamptz)
language sql stable security definer set search_path = public, pg_temp as $$
  select card.id, card.name, right(card.code, 4), card.initial_amount, card.balance, card.expires_at, card.voided_at
  from gift_cards card join jobs job on job.id = p_job and job.customer_id = card.customer_id
  where card.business_id = app.business() and app.can('giftcards', 'view') and app.can('payments', 'create')
    and app.sees_job(p_job) and card.voided_at is null and card.balance > 0
  order by card.created_at desc
$$;
revoke execute on function public.gift_cards_of_job from public;
grant execute on function public.gift_cards_of_job to authenticated;

revoke execute on function app.gift_card_to_change, app.gift_move_made, app.move_gift_money, app.redeem_gift_card,
  app.return_gift_money, app.gift_money_in_credit, app.adjust_gift_card, app.void_gift_card from public;
grant execute on function app.redeem_gift_card, app.return_gift_money, app.gift_money_in_credit, app.adjust_gift_card,
  app.void_gift_card to service;
