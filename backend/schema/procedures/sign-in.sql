-- The businesses a person can open, and the one that is open now.

-- Works without the business header: the sign-in page asks before any business is chosen.
create function public.my_businesses() returns table (business_id text, role text, name text, logo_url text)
language sql stable security definer set search_path = public, pg_temp
as $$
  select b.business_id, e.role, b.name, b.logo_url
  from employees e
  join business_settings b on b.business_id = e.business_id
  where lower(e.email) = app.email() and b.business_id = any (app.own_businesses())
    and b.status not in ('suspended', 'rejected')
  order by b.name, b.business_id
$$;

-- The business that requests without a header are about.
create function public.set_active_business(p_business text) returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
begin
  perform app.require(lower(p_business) = any (app.own_businesses()));
  insert into app.persons (user_id, open_business) values (app.user_id(), lower(p_business))
  on conflict (user_id) do update set open_business = excluded.open_business;
end $$;

revoke execute on function public.my_businesses, public.set_active_business from public;
grant execute on function public.my_businesses, public.set_active_business to authenticated;
