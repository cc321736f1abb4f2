/*
 * Starts the admin app. The theme and the two modules imported for their effects are listed first,
 * so they run ahead of the areas. Then the views are named, every area installs itself, and only
 * at the end does initApp begin, since from there on screens and views can be asked for.
 */
import '../shared/ui/page/theme.css'
import '../shared/platform/pwa.ts'
import './core/frame/globals.ts'
import * as bookings from './bookings/index.ts'
import { calendarView } from './calendar/calendar-view.ts'
import * as calendar from './calendar/index.ts'
import * as catalog from './catalog/index.ts'
import * as clock from './clock/index.ts'
import { initApp } from './core/frame/session.ts'
import { provideViews } from './core/views.ts'
import * as customers from './customers/index.ts'
import * as estimates from './estimates/index.ts'
import * as invoiceActivity from './invoice-activity/index.ts'
import * as jobs from './jobs/index.ts'
import * as messages from './messages/index.ts'
import * as collect from './money/collect/index.ts'
import * as giftCards from './money/gift-cards/index.ts'
import * as invoices from './money/invoices/index.ts'
import * as payments from './money/payments/index.ts'
import * as pricing from './money/pricing/index.ts'
import * as settings from './settings/index.ts'
import * as shops from './shops/index.ts'
import * as team from './team/index.ts'

// Each key names a view, and its function gives that view when it is wanted. Apart from the
// calendar, each imports its module only when called, which keeps the import out of the start. A
// module runs once, so a second call gets the same view with the state it had.
provideViews({
  // The first thing that people see, so it comes with the page.
  calendar: async () => calendarView,
  jobs: async () => (await import('./jobs/jobs-list.ts')).jobsView,
  proposals: async () => (await import('./estimates/list.ts')).proposalsView,
  employees: async () => (await import('./team/people/list.ts')).peopleView,
  timesheets: async () => (await import('./team/timesheets/page.ts')).timesheetsView,
  mileage: async () => (await import('./team/mileage.ts')).mileageView,
  schedule: async () => (await import('./team-schedule/schedule-view.ts')).scheduleView,
  customers: async () => (await import('./customers/list.ts')).customersView,
  giftcards: async () => (await import('./money/gift-cards/view.ts')).giftCardsView,
  campaigns: async () => (await import('./messages/campaigns.ts')).campaignsView,
  activity: async () => (await import('./activity/view.ts')).activityView,
  analytics: async () => (await import('./analytics/view.ts')).analyticsView,
  payments: async () => (await import('./money/payments/payments-view.ts')).paymentsView,
  discounts: async () => (await import('./money/discounts/view.ts')).discountsView,
  preferences: async () => (await import('./settings/hub.ts')).preferencesView,
  products: async () => (await import('./catalog/view.ts')).productsView,
  settings: async () => (await import('./core/frame/settings-view.ts')).settingsView,
})

// Each area brings its screens for the others, and its alerts: those come first that customers wait behind.
bookings.install()
invoiceActivity.install()
calendar.install()
jobs.install()
estimates.install()
collect.install()
team.install()
customers.install()
giftCards.install()
invoices.install()
// Sets screens.openMessageCenter. The text button of a job looks it up when it is drawn and not at
// install, so it doesn't matter that jobs come earlier.
messages.install()
payments.install()
pricing.install()
shops.install()
clock.install()
settings.install()
catalog.install()

// Has to stay last: a session that began sooner could meet areas that have not yet brought their
// screens.
initApp()
