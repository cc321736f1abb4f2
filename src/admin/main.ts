import '../shared/ui/theme.css'
import '../shared/platform/pwa.ts'
import './core/globals.ts'
import * as bookings from './bookings/index.ts'
import { initApp } from './core/session.ts'
import { provideView } from './core/views.ts'
import * as customers from './customers/index.ts'
import * as jobs from './jobs/index.ts'
import * as payPage from './pay-page/index.ts'

// Each area brings its views, its screens for the others, and its alerts.
jobs.install()
customers.install()
payPage.install()
bookings.install()
provideView('settings', async () => (await import('./core/settings-view.ts')).settingsView)

initApp()
