/*
 * Puts the app together and then starts it. Each view is handed over as a function: the two
 * schedule views are imported up front, while the others go through a dynamic import when their
 * function is called. The areas install themselves and the message center is set before `initApp`
 * runs, so that the screens are in place when the app starts.
 */
import '../shared/ui/page/theme.css'
import '../shared/platform/pwa.ts'
import { openMessageCenter } from '../shared/messages/index.ts'
import * as inspection from './inspection/index.ts'
import * as edit from './job/edit/index.ts'
import * as job from './job/index.ts'
import * as money from './money/index.ts'
import * as office from './money/office-index.ts'
import * as schedule from './schedule/index.ts'
import { jobsView } from './schedule/jobs-view.ts'
import { todayView } from './schedule/today-view.ts'
import { screens } from './screens.ts'
import { initApp } from './start.ts'
import { views } from './views.ts'

views.provide({
  today: async () => todayView,
  alljobs: async () => jobsView,
  payments: async () => (await import('./money/payments-view.ts')).paymentsView,
  customers: async () => (await import('./customers/view.ts')).customersView,
  mypay: async () => (await import('./me/my-pay-view.ts')).myPayView,
  profile: async () => (await import('./me/profile.ts')).profileView,
})

// Each area brings its screens for the others.
schedule.install()
job.install()
money.install()
inspection.install()
edit.install()
office.install()
screens.openMessageCenter = openMessageCenter

initApp()
