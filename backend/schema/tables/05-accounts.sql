-- What outside services would have sent. Only the local back end fills it.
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
