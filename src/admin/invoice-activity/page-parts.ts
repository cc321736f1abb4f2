/*
 * Adds two cards to the side of the job page on import, the invoices first.
 */
import { provideJobCard, SIDE } from '../core/slots/job-page-cards.ts'
import { renderJobCustomerExtras } from './job-extras.ts'
import { invoicesCard } from './link-activity.ts'

provideJobCard({ order: SIDE + 1, draw: invoicesCard })
provideJobCard({ order: SIDE + 2, draw: renderJobCustomerExtras })
