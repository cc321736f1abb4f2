-- The businesses a person can open, and the one that is open now.

-- Works without the business header: the sign-in page asks before any business is chosen.
create function public.my_businesses() returns table (business_id text, role text, name text, logo_url text)
language sql stable security definer set search_path = public, pg_temp
as $$
  select b.business_id, e.role, b.name, b.logo_url
  from employees e
  join business_settings b on b.business_id = e.business_id
  where lower(e.email) = app.email() and e.is_active and b.status not in ('suspended', 'rejected')
    and b.business_id = coalesce(app.only_business(), b.business_id)
  order by b.name, b.business_id
$$;

-- Realtime channels carry no header, so the server has to remember which business the person looks at.
create function public.set_active_business(p_business text) returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
begin
  perform app.require(exists (
    select from employees
    where business_id = lower(p_business) and lower(email) = app.email() and is_active
      and business_id = coalesce(app.only_business(), business_id)
  ));
  insert into app.persons (user_id, open_business) values (app.user_id(), lower(p_business))
  on conflict (user_id) do update set open_business = excluded.open_business;
end $$;

revoke execute on function public.my_businesses, public.set_active_business from public;
grant execute on function public.my_businesses, public.set_active_business to authenticated;
