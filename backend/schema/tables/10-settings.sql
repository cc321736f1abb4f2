create table public.business_settings (
  business_id text primary key check (business_id ~ '^[a-z0-9][a-z0-9_-]*$'),
  created_at timestamptz not null default now(),
  -- Stays true for pending, suspended and rejected businesses: the client has to see their status.
  is_active boolean not null default true,
  status text not null default 'approved' check (status in ('pending', 'approved', 'suspended', 'rejected')),
  name text not null default '',
  email text,
  phone text,
  website text,
  address text,
  city text,
  state text,
  zip text,
  notification_email text,
  logo_url text,
  primary_color text default '#104872',
  secondary_color text default '#FF8C00',
  accent_color text default '#FFAA00',
  background_color text default '#0a1628',
  booking_url text,
  admin_url text,
  technician_url text,

  vehicle_types jsonb,
  available_days jsonb,
  available_time_slots jsonb,
  booking_capacity int not null default 1 check (booking_capacity between 1 and 20),
  booking_total_capacity int check (booking_total_capacity between 1 and 50),
  booking_min_days_ahead int not null default 0 check (booking_min_days_ahead between 0 and 60),
  -- 0 is a real value; null reads as 25.
  deposit_percentage numeric(6, 2) default 25,
  cancellation_hours int not null default 72,
  late_fee numeric(12, 2) not null default 50,
  cancellation_policy text not null default '',
  booking_settings_confirmed boolean not null default false,
  setup_complete boolean not null default false,
  travel_fee_default numeric(12, 2),
  resend_from_name text,
  review_url text,
  link_domain text,
  email_toggles jsonb,
  sms_toggles jsonb,
  legal_prefs jsonb not null default '{}' check (
    length(legal_prefs ->> 'terms_text') <= 20000 and length(legal_prefs ->> 'privacy_text') <= 20000),

  calendar_prefs jsonb,
  locale_prefs jsonb,
  job_prefs jsonb,
  proposal_prefs jsonb,
  pdf_prefs jsonb,
  customer_prefs jsonb,
  shop_prefs jsonb,
  form_prefs jsonb,
  role_prefs jsonb,
  team_prefs jsonb,
  tax_prefs jsonb,
  fee_prefs jsonb,
  referral_prefs jsonb,
  past_due_prefs jsonb,

  square_enabled boolean not null default false,
  square_app_id text,
  square_location_id text,
  square_environment text not null default 'production' check (square_environment in ('production', 'sandbox')),
  twilio_enabled boolean not null default false,
  twilio_phone text,
  email_mode text not null default 'platform' check (email_mode in ('platform', 'own_key')),
  email_domain text,
  email_domain_status text not null default 'not_started'
    check (email_domain_status in ('not_started', 'pending', 'verified', 'failed')),
  email_domain_records jsonb not null default '[]',
  resend_from_email text,
  stripe_enabled boolean not null default false,
  resend_enabled boolean not null default false
);

call app.allow('select', 'business_settings', '(select app.is_owner())');
call app.allow('update', 'business_settings', '(select app.is_owner())');

create trigger b_server_columns before update on public.business_settings for each row
execute function app.server_columns('{
  "business_id": null, "created_at": null, "is_active": null, "status": null,
  "booking_url": null, "admin_url": null, "technician_url": null, "past_due_prefs": null,
  "square_enabled": null, "square_app_id": null, "square_location_id": null, "square_environment": null,
  "twilio_enabled": null, "twilio_phone": null,
  "email_mode": null, "email_domain": null, "email_domain_status": null, "email_domain_records": null,
  "resend_from_email": null, "stripe_enabled": null, "resend_enabled": null}');

-- Many choices share a column, and some columns are worked out from others. An update that names another version than the
-- stored one would undo somebody's.
create function app.next_version() returns trigger
language plpgsql as $$
begin
  if new.version <> old.version then
    raise exception using errcode = 'PT409', message = 'Somebody else has just changed this, too. Try again.';
  end if;
  -- A client's new row may begin with any number, also the last one there is.
  new.version := old.version % 2147483647 + 1;
  return new;
end $$;
create trigger c_version before update on public.business_settings for each row execute function app.next_version();

-- Pages read this before anybody has signed in. Secrets stand in a table of their own.
create view public.business_settings_public as select * from public.business_settings;

create table app.business_secrets (
  business_id text primary key references public.business_settings on delete cascade,
  square_access_token text,
  square_location_name text,
  twilio_account_sid text,
  twilio_auth_token text,
  resend_api_key text
);

alter table app.counters add foreign key (business_id) references public.business_settings on delete cascade;
