-- Before their forms checked them, settings were stored as typed. One that can't be right keeps the whole form from being saved.
update public.business_settings set
  late_fee = greatest(late_fee, 0),
  cancellation_hours = greatest(cancellation_hours, 0),
  -- What is no colour becomes none, and the first ones stand in.
  primary_color = '#' || substring(primary_color from '^ *#?([0-9A-Fa-f]{6}) *$'),
  secondary_color = '#' || substring(secondary_color from '^ *#?([0-9A-Fa-f]{6}) *$'),
  accent_color = '#' || substring(accent_color from '^ *#?([0-9A-Fa-f]{6}) *$'),
  background_color = '#' || substring(background_color from '^ *#?([0-9A-Fa-f]{6}) *$');
