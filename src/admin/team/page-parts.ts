/*
 * Gives the job page its pay card, ordered after SIDE.
 */
import { provideJobCard, SIDE } from '../core/slots/job-page-cards.ts'
import { jobPayCard, leaveJobPay } from './job-pay.ts'

provideJobCard({ order: SIDE + 5, draw: jobPayCard, left: leaveJobPay })
