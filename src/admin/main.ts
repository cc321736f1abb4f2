import '../shared/ui/page/theme.css'
import '../shared/platform/pwa.ts'
import './core/frame/globals.ts'
import * as activity from './activity/index.ts'
import * as analytics from './analytics/index.ts'
import * as bookings from './bookings/index.ts'
import * as calendar from './calendar/index.ts'
import * as catalog from './catalog/index.ts'
import * as clock from './clock/index.ts'
import { initApp } from './core/frame/session.ts'
import { provideView } from './core/views.ts'
import * as customers from './customers/index.ts'
import * as estimates from './estimates/index.ts'
import * as invoiceActivity from './invoice-activity/index.ts'
import * as jobs from './jobs/index.ts'
import * as messages from './messages/index.ts'
import * as collect from './money/collect/index.ts'
import * as discounts from './money/discounts/index.ts'
import * as giftCards from './money/gift-cards/index.ts'
import * as invoices from './money/invoices/index.ts'
import * as payments from './money/payments/index.ts'
import * as pricing from './money/pricing/index.ts'
import * as settings from './settings/index.ts'
import * as shops from './shops/index.ts'
import * as team from './team/index.ts'
import * as people from './team/people/index.ts'
import * as teamSchedule from './team-schedule/index.ts'

// Each area brings its views, its screens for the others, and its alerts.
calendar.install()
jobs.install()
estimates.install()
collect.install()
people.install()
team.install()
teamSchedule.install()
customers.install()
giftCards.install()
invoiceActivity.install()
invoices.install()
bookings.install()
messages.install()
activity.install()
analytics.install()
payments.install()
pricing.install()
discounts.install()
shops.install()
clock.install()
settings.install()
catalog.install()
provideView('settings', async () => (await import('./core/frame/settings-view.ts')).settingsView)

initApp()
