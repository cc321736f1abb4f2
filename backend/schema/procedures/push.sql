-- Devices that get a person's notifications, and the person's one switch for all of them. Who is notified of what is
-- decided by the hosted service that sends them; it isn't here.

create function public.push_enabled() returns boolean
language sql stable security definer set search_path = public, pg_temp
as $$ select coalesce((select push_on from app.persons where user_id = app.user_id()), true) $$;

create function public.push_set_enabled(p_on boolean) returns void
language sql security definer set search_path = public, pg_temp
as $$
  insert into app.persons (user_id, push_on) values (app.user_id(), coalesce(p_on, true))
  on conflict (user_id) do update set push_on = excluded.push_on
$$;

-- A device belongs to whoever signed in on it last.
create function public.push_register(p_platform text, p_token text, p_app text) returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
begin
  if coalesce(p_token, '') = '' or coalesce(p_platform, '') = '' or coalesce(p_app, '') not in ('admin', 'technician') then
    perform app.refuse('This device can''t be registered for notifications.');
  end if;
  insert into app.push_devices (token, user_id, platform, app, business_id, seen_at)
  values (p_token, app.user_id(), p_platform, p_app, app.business(), now())
  on conflict (token) do update set user_id = excluded.user_id, platform = excluded.platform, app = excluded.app,
    business_id = excluded.business_id, seen_at = excluded.seen_at;
end $$;

create function public.push_unregister(p_token text) returns void
language sql security definer set search_path = public, pg_temp
as $$ delete from app.push_devices where token = p_token and user_id = app.user_id() $$;

revoke execute on function public.push_enabled, public.push_set_enabled, public.push_register, public.push_unregister
  from public;
grant execute on function public.push_enabled, public.push_set_enabled, public.push_register, public.push_unregister
  to authenticated;
