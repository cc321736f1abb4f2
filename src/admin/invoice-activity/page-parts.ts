import { provideJobCard } from '../core/job-page-cards.ts'
import { renderJobCustomerExtras } from './job-extras.ts'
import { invoicesCard } from './link-activity.ts'

provideJobCard({ order: 60, draw: invoicesCard })
provideJobCard({ order: 70, draw: renderJobCustomerExtras })
