create function public.shop_set_main(p_shop uuid) returns void
language plpgsql security definer set search_path = public, pg_temp
as $$
begin
  perform app.require(app.is_manager());
  -- All shops are locked, so that two people choosing at once can't leave two main shops or none.
  perform from shops where business_id = app.business() order by id for update;
  if not exists (select from shops where id = p_shop and business_id = app.business()) then
    perform app.refuse('Not found.');
  end if;
  update shops set is_main = false where business_id = app.business() and is_main and id <> p_shop;
  update shops set is_main = true where id = p_shop and not is_main;
end $$;

revoke execute on function public.shop_set_main from public;
grant execute on function public.shop_set_main to authenticated;
