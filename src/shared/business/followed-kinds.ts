/** All that is followed. Which tables belong to each kind says backend/schema/procedures/changed-records.sql. */
export const KINDS = [
  // Kept in the store, as far as an app shows them.
  'jobs',
  'events',
  'customers',
  'bookings',
  'proposals',
  'employees',
  'shops',
  'catalog',
  'settings',
  // Read by those who show them.
  'shifts',
  'trips',
  'pay_reports',
  'discounts',
  'gift_cards',
  'gift_card_products',
  'invoices',
  'campaigns',
  'activity',
] as const

export type Kind = (typeof KINDS)[number]
