-- What a hosted service brings itself: the roles of its requests, accounts and stored files. No client role reads any of it.
-- Runs at every update, so that it can grow.

do $$
begin
  if not exists (select from pg_roles where rolname = 'service') then
    create role anon nologin;
    create role authenticated nologin;
    create role service nologin bypassrls;
  end if;
end $$;

create schema if not exists auth;
create schema if not exists storage;
grant usage on schema auth, storage to service;

create table if not exists auth.users (
  id uuid primary key default gen_random_uuid(),
  email text not null,
  password_hash text,
  created_at timestamptz not null default now()
);
create unique index if not exists users_lower_idx on auth.users (lower(email));

create table if not exists auth.sessions (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null references auth.users on delete cascade,
  token_hash text not null unique,
  created_at timestamptz not null default now()
);
alter table auth.sessions add column if not exists used_at timestamptz not null default now();

-- Links in mails that let a person choose a password, once.
create table if not exists auth.password_links (
  token_hash text primary key,
  user_id uuid not null references auth.users on delete cascade,
  expires_at timestamptz not null
);

create table if not exists storage.objects (
  bucket text not null,
  path text not null,
  content_type text not null default 'application/octet-stream',
  bytes bytea not null,
  owner uuid references auth.users on delete set null,
  created_at timestamptz not null default now(),
  primary key (bucket, path)
);

grant all on all tables in schema auth, storage to service;
