-- The hosted service brings the other roles, the accounts and the stored files. Server functions there are "service_role".
do $$
begin
  if not exists (select from pg_roles where rolname = 'service') then
    create role service nologin;
  end if;
end $$;
