import '../shared/ui/page/theme.css'
import '../shared/platform/pwa.ts'
import { openMessageCenter } from '../shared/messages/index.ts'
import * as customers from './customers/index.ts'
import * as inspection from './inspection/index.ts'
import * as edit from './job/edit/index.ts'
import * as job from './job/index.ts'
import * as me from './me/index.ts'
import * as money from './money/index.ts'
import * as office from './money/office-index.ts'
import * as schedule from './schedule/index.ts'
import { screens } from './screens.ts'
import { initApp } from './start.ts'

// Each area brings its views and its screens for the others.
schedule.install()
job.install()
money.install()
inspection.install()
edit.install()
office.install()
customers.install()
me.install()
screens.openMessageCenter = openMessageCenter

initApp()
