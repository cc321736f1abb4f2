-- Texts with customers and chats between colleagues.

-- The texts that the caller may read, each with the key of its conversation. Written so that the database can weave it into
-- the questions below, which then read no more than they need.
create function app.seen_texts() returns table (thread_key text, id uuid, created_at timestamptz, customer_id uuid,
  phone text, direction text, action text, body text)
language sql stable
as $$
  select coalesce(m.customer_id::text, m.phone), m.id, m.created_at, m.customer_id, m.phone, m.direction, m.action, m.body
  from public.sms_messages m
  where m.business_id = (select app.business()) and (select app.can('messages', 'view'))
    and ((select not app.can('misc', 'assigned_only')) or m.customer_id in (select app.customers_of_seen_jobs()))
$$;

-- How many texts the caller has not read in each conversation that has any.
create function app.unread_texts() returns table (thread_key text, texts int)
language sql stable
as $$
  select t.thread_key, count(*)::int
  from app.seen_texts() t
  left join app.sms_reads mark on mark.employee_id = (select app.me()) and mark.thread_key = t.thread_key
  where t.direction = 'inbound'
    and t.created_at > coalesce(mark.read_at, (select created_at from public.employees where id = (select app.me())))
    and t.phone not in (select phone from public.sms_blocks where business_id = (select app.business()))
  group by t.thread_key
$$;

-- The newest conversations, and every other one with unread texts: what is counted can be found. `phone` is the number of
-- the newest text, `writer` that of the newest one that somebody sent to the business.
create function public.sms_thread_list(p_limit int)
returns table (thread_key text, customer_id uuid, phone text, last_at timestamptz, last_body text,
  last_direction text, last_action text, unread int, writer text)
language plpgsql stable security definer set search_path = public, pg_temp
as $$
#variable_conflict use_column
begin
  perform app.require(app.can('messages', 'view'));
  return query
    with threads as (
      select t.thread_key, max(t.created_at) as last_at from app.seen_texts() t group by t.thread_key
    ), listed as (
      (select t.thread_key from threads t order by t.last_at desc limit p_limit)
      union select u.thread_key from app.unread_texts() u
    )
    select n.thread_key, n.customer_id, n.phone, n.created_at, n.body, n.direction, n.action, coalesce(u.texts, 0),
      h.phone
    from listed l
    cross join lateral (
      select t.* from app.seen_texts() t where t.thread_key = l.thread_key order by t.created_at desc, t.id limit 1
    ) n
    left join lateral (
      select t.phone from app.seen_texts() t where t.thread_key = l.thread_key and t.direction = 'inbound'
      order by t.created_at desc, t.id limit 1
    ) h on true
    left join app.unread_texts() u on u.thread_key = l.thread_key
    order by n.created_at desc, n.id;
end $$;

create function public.sms_unread_count() returns int
language sql stable security definer set search_path = public, pg_temp
as $$ select coalesce(sum(texts), 0)::int from app.unread_texts() $$;

create function public.sms_mark_read(p_thread text) returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
begin
  perform app.require(app.can('messages', 'view'));
  insert into app.sms_reads (employee_id, thread_key, read_at)
  select app.me(), p_thread, now()
  where exists (select from app.seen_texts() where thread_key = p_thread)
  on conflict (employee_id, thread_key) do update set read_at = excluded.read_at;
end $$;

create function public.sms_set_star(p_thread text, p_on boolean) returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
begin
  perform app.require(app.can('messages', 'view'));
  -- A customer's conversation can be starred before its first text.
  if not exists (select from app.seen_texts() where thread_key = p_thread)
    and not exists (
      select from customers
      where id::text = p_thread and business_id = app.business()
        and (app.all_customers() or id in (select app.customers_of_seen_jobs()))
    ) then
    perform app.refuse('Not found.');
  end if;
  insert into sms_thread_flags (business_id, thread_key, starred) values (app.business(), p_thread, coalesce(p_on, false))
  on conflict (business_id, thread_key) do update set starred = excluded.starred;
end $$;

create function public.sms_set_block(p_phone text, p_on boolean) returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  number constant text := app.e164(p_phone);
begin
  perform app.require(app.is_manager());
  if number is null then
    perform app.refuse('This is not a phone number that can be texted.');
  elsif p_on then
    insert into sms_blocks (business_id, phone) values (app.business(), number) on conflict do nothing;
  else
    delete from sms_blocks where business_id = app.business() and phone = number;
  end if;
end $$;

-- Takes in a customer's text. Answers {keyword, customer_id, repeated}: the keyword is stop, start, help or null, and
-- the caller replies to it; a text that the provider delivers twice is kept once. Only the bare word counts: "Cancel
-- 3:00?" asks about an appointment, and so does the "Yes" of somebody who gets texts anyway.
create function app.receive_text(p_business text, p_from text, p_body text, p_media jsonb default null,
  p_provider_id text default null) returns jsonb
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  number constant text := coalesce(app.phone_key(p_from), p_from);
  word constant text := upper(regexp_replace(coalesce(p_body, ''), '^[\s.!"'']+|[\s.!"'']+$', '', 'g'));
  keyword constant text := case
    when word in ('STOP', 'STOPALL', 'STOP ALL', 'UNSUBSCRIBE', 'CANCEL', 'END', 'QUIT', 'REVOKE', 'OPTOUT', 'OPT OUT')
      then 'stop'
    when word in ('START', 'UNSTOP', 'YES') and exists (select from sms_opt_outs
      where business_id = p_business and phone = number and opted_out_at is not null) then 'start'
    when word in ('HELP', 'INFO') then 'help'
  end;
  customer uuid;
begin
  perform pg_advisory_xact_lock(hashtext(p_business || number));
  if exists (select from sms_messages where business_id = p_business and phone = number and provider_id = p_provider_id) then
    return jsonb_build_object('keyword', keyword, 'customer_id', null, 'repeated', true);
  end if;

  -- Numbers change hands: what was written before stays where it is, and the new owner gets a conversation of their own.
  customer := app.customer_with_phone(p_business, number);
  insert into sms_messages (business_id, customer_id, phone, direction, body, status, media, provider_id)
  values (p_business, customer, number, 'inbound', coalesce(p_body, ''), 'received', p_media, p_provider_id);
  if keyword = 'stop' then
    insert into sms_opt_outs (business_id, phone, opted_out_at) values (p_business, number, now())
    on conflict (business_id, phone) do update set opted_out_at = excluded.opted_out_at;
  elsif keyword = 'start' then
    update sms_opt_outs set opted_out_at = null where business_id = p_business and phone = number;
  end if;
  return jsonb_build_object('keyword', keyword, 'customer_id', customer, 'repeated', false);
end $$;

-- Texts of a number that belonged to nobody go to the customer who gets the number: then they can be answered.
create function app.adopt_texts() returns trigger
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  customer uuid;
  numbers text[];
  -- What came under a number that they had all along is somebody else's: of a customer who was deleted.
  had text[];
begin
  if tg_table_name = 'customers' then
    customer := new.id;
    numbers := app.phones_of(new);
    had := app.phones_of(old);
  else
    customer := new.customer_id;
    numbers := array[app.phone_key(new.phone)];
    had := array_remove(array[app.phone_key(old.phone)], null);
  end if;
  update sms_messages set customer_id = customer
  where business_id = new.business_id and phone = any (numbers) and phone <> all (had) and customer_id is null;
  if found then
    insert into app.sms_reads (employee_id, thread_key, read_at)
    select employee_id, customer, read_at from app.sms_reads join employees e on e.id = employee_id
    where e.business_id = new.business_id and thread_key = any (numbers) and thread_key <> all (had)
    on conflict do nothing;
  end if;
  return null;
end $$;
create trigger d_texts after insert or update of phone, phones on public.customers for each row
  execute function app.adopt_texts();
create trigger d_texts after insert or update of phone on public.customer_contacts for each row
  execute function app.adopt_texts();

-- Where one of two records of the same person is deleted, the other goes on with the texts.
create function app.hand_on_texts() returns trigger
language plpgsql security definer set search_path = public, pg_temp
as $$
begin
  update sms_messages m set customer_id = app.customer_with_phone(old.business_id, m.phone, old.id)
  where m.customer_id = old.id and (m.phone = any (app.phones_of(old))
    or m.phone in (select app.phone_key(phone) from customer_contacts where customer_id = old.id));
  return old;
end $$;
create trigger d_hand_on_texts before delete on public.customers for each row execute function app.hand_on_texts();

create function public.team_thread_list(p_limit int)
returns table (thread_key text, a uuid, b uuid, last_at timestamptz, last_body text, last_sender uuid,
  unread int, mine boolean)
language plpgsql stable security definer set search_path = public, pg_temp
as $$
#variable_conflict use_column
declare
  business constant text := app.business();
  person constant uuid := app.me();
  manager constant boolean := app.is_manager();
begin
  perform app.require(person is not null);
  return query
    with pairs as (
      select least(sender_id, recipient_id) as a, greatest(sender_id, recipient_id) as b, m.*
      from team_messages m
      where business_id = business and (manager or person in (sender_id, recipient_id))
    )
    select 't:' || a || ':' || b, a, b, max(created_at),
      (array_agg(body order by created_at desc, id))[1], (array_agg(sender_id order by created_at desc, id))[1],
      (count(*) filter (where recipient_id = person and read_at is null))::int, person in (a, b)
    from pairs group by a, b
    order by max(created_at) desc, a, b
    limit p_limit;
end $$;

create function public.team_unread_count() returns int
language plpgsql stable security definer set search_path = public, pg_temp
as $$
begin
  perform app.require(app.me() is not null);
  return (select count(*) from team_messages where recipient_id = app.me() and read_at is null);
end $$;

create function public.team_members() returns table (id uuid, name text, role text, active boolean)
language sql stable security definer set search_path = public, pg_temp
as $$
  select e.id, coalesce(nullif(btrim(concat_ws(' ', e.first_name, e.last_name)), ''), e.email), e.role, e.is_active
  from employees e where e.business_id = app.business()
  order by e.created_at, e.id
$$;

-- A call repeated with its `p_id` after a lost answer sends nothing again.
create function public.team_send(p_to uuid, p_body text, p_media text default null, p_id uuid default null) returns json
language plpgsql security definer set search_path = public, pg_temp
as $$
declare
  person constant uuid := app.me();
  business constant text := app.business();
  text_sent constant text := btrim(coalesce(p_body, ''), E' \t\r\n');
  photo constant text := nullif(p_media, '');
  photos constant jsonb := case when photo is not null then jsonb_build_array(photo) end;
  peer employees;
  sent team_messages;
begin
  perform app.require(person is not null);
  select * into peer from employees where id = p_to and business_id = business;
  if not found then
    perform app.refuse('Not found.');
  elsif p_to = person then
    perform app.refuse('You can''t send a message to yourself.');
  elsif not peer.is_active then
    perform app.refuse('This team member is no longer active, so they can''t get new messages.');
  elsif text_sent = '' and photo is null then
    perform app.refuse('Write a message or add a photo.');
  elsif not starts_with(photo, business || '/team/' || person || '/') then
    -- A message opens its photo to both people, so nobody may name a picture that isn't theirs.
    perform app.refuse('This photo can''t be sent. Please attach it again.');
  end if;
  insert into team_messages (id, business_id, sender_id, recipient_id, body, media)
  values (coalesce(p_id, gen_random_uuid()), business, person, p_to, text_sent, photos)
  on conflict (id) do nothing
  returning * into sent;
  if not found then
    select * into sent from team_messages where id = p_id and sender_id = person and recipient_id = p_to
      and body = text_sent and media is not distinct from photos;
    if not found then
      perform app.refuse('This request was already made with other details. Please start again.');
    end if;
  end if;
  return json_build_object('id', sent.id, 'created_at', sent.created_at, 'sender_id', sent.sender_id,
    'recipient_id', sent.recipient_id, 'body', sent.body, 'media', sent.media);
end $$;

create function public.team_mark_read(p_peer uuid) returns void
language sql security definer set search_path = public, pg_temp
as $$
  update team_messages set read_at = now() where recipient_id = app.me() and sender_id = p_peer and read_at is null
$$;

revoke execute on function app.seen_texts, app.unread_texts, app.receive_text, app.adopt_texts, app.hand_on_texts,
  public.sms_thread_list, public.sms_unread_count,
  public.sms_mark_read, public.sms_set_star, public.sms_set_block, public.team_thread_list, public.team_unread_count,
  public.team_members, public.team_send, public.team_mark_read from public;
grant execute on function app.receive_text to service;
grant execute on function public.sms_thread_list, public.sms_unread_count, public.sms_mark_read, public.sms_set_star,
  public.sms_set_block, public.team_thread_list, public.team_unread_count, public.team_members, public.team_send,
  public.team_mark_read to authenticated;
