-- Accounts, stored files and the outbox of the local back end. No client role reads any of this.

create table auth.users (
  id uuid primary key default gen_random_uuid(),
  email text not null,
  password_hash text,
  created_at timestamptz not null default now()
);
create unique index on auth.users (lower(email));

create table auth.sessions (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null references auth.users on delete cascade,
  token_hash text not null unique,
  created_at timestamptz not null default now()
);

-- Links in mails that let a person choose a password, once.
create table auth.password_links (
  token_hash text primary key,
  user_id uuid not null references auth.users on delete cascade,
  expires_at timestamptz not null
);

create table storage.objects (
  bucket text not null,
  path text not null,
  content_type text not null default 'application/octet-stream',
  bytes bytea not null,
  owner uuid references auth.users on delete set null,
  created_at timestamptz not null default now(),
  primary key (bucket, path)
);

-- What outside services would have sent.
create table app.outbox (
  id uuid primary key default gen_random_uuid(),
  kind text not null check (kind in ('email', 'sms', 'push')),
  to_address text not null,
  subject text,
  body text not null default '',
  payload jsonb not null default '{}',
  business_id text,
  created_at timestamptz not null default clock_timestamp()
);
