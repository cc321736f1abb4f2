-- What vehicle types were called before, each name with the one of today: customers' vehicles keep theirs.
alter table public.business_settings add column if not exists former_vehicle_types jsonb not null default '{}';
