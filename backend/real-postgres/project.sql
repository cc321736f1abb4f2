-- An empty project as the hosted service hands it over: its roles, its schemas, and default grants that give
-- everything in "public" to everybody. "postgres" is whom the business gets, and no superuser.
create role anon nologin noinherit;
create role authenticated nologin noinherit;
create role service_role nologin noinherit bypassrls;
create role authenticator login noinherit;
grant anon, authenticated, service_role to authenticator;
create role supabase_storage_admin nologin noinherit;
create role postgres login createrole createdb replication bypassrls;
grant anon, authenticated, service_role, supabase_storage_admin to postgres with admin option;
