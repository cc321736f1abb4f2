import '../shared/ui/theme.css'
import '../shared/platform/pwa.ts'
import './core/globals.ts'
import * as activity from './activity/index.ts'
import * as analytics from './analytics/index.ts'
import * as bookings from './bookings/index.ts'
import * as calendar from './calendar/index.ts'
import * as clock from './clock/index.ts'
import { initApp } from './core/session.ts'
import { provideView } from './core/views.ts'
import * as customers from './customers/index.ts'
import * as events from './events/index.ts'
import * as jobBuilder from './job-builder/index.ts'
import * as jobs from './jobs/index.ts'
import * as payPage from './pay-page/index.ts'
import * as schedule from './schedule/index.ts'
import * as shops from './shops/index.ts'

// Each area brings its views, its screens for the others, and its alerts.
calendar.install()
jobs.install()
jobBuilder.install()
schedule.install()
customers.install()
events.install()
payPage.install()
bookings.install()
activity.install()
analytics.install()
shops.install()
clock.install()
provideView('settings', async () => (await import('./core/settings-view.ts')).settingsView)

initApp()
