import type { ConsoleView } from '../../shared/rules/settings/permissions.ts'

/** Every view with the name that menus and the window's title give it. */
export const VIEW_TITLES: Readonly<Record<ConsoleView, string>> = {
  calendar: 'Calendar',
  jobs: 'Jobs',
  proposals: 'Proposals',
  customers: 'Customers',
  payments: 'Payments',
  employees: 'Employees',
  schedule: 'Schedule',
  timesheets: 'Timesheets',
  mileage: 'Mileage',
  products: 'Products & Services',
  giftcards: 'eGift Cards',
  discounts: 'Discounts',
  campaigns: 'Campaigns',
  activity: 'Activity',
  analytics: 'Analytics',
  preferences: 'Preferences',
  settings: 'Settings',
}
