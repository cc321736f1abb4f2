import { html, nothing, type TemplateResult } from 'lit-html'
import { logJobActivity } from '../../../shared/business/activity-log.ts'
import { BUSINESS_ID, db, smsOn } from '../../../shared/business/backend.ts'
import { jobContactRow, jobPhone } from '../../../shared/business/job-view.ts'
import { canDo, isManagerRole } from '../../../shared/business/person.ts'
import type { JobRecord } from '../../../shared/business/records/job.ts'
import { screens } from '../../../shared/business/screens.ts'
import { changed } from '../../../shared/business/store.ts'
import { telHref } from '../../../shared/rules/job.ts'
import { getPaymentStatus } from '../../../shared/rules/job-balance.ts'
import { recordedRows, type ShopJobOptions, stepButtons } from '../../../shared/schedule/dropoff-block.ts'
import { card } from '../../../shared/ui/card.ts'
import { readActivity } from './activity.ts'

/** The vehicle of a shop job: when it came, when it left, and what comes next. */
export function dropoffCard(job: JobRecord): TemplateResult | typeof nothing {
  const contact = jobContactRow(job)
  const options: ShopJobOptions = {
    db,
    businessId: BUSINESS_ID,
    job,
    customerName: contact?.name || job.customer.name,
    isManager: isManagerRole(),
    noTexts: Boolean(contact?.no_texts),
    hasPhone: smsOn() && telHref(jobPhone(job)) !== null,
    quietReady:
      screens.openCollectPayment !== undefined &&
      canDo('payments', 'create') &&
      getPaymentStatus(job) !== 'Paid in Full',
    redraw: changed,
    onMarked: () => readActivity(job),
    onTexted: () => {
      logJobActivity(job, 'Ready for pickup texted')
      changed()
    },
  }
  const recorded = recordedRows(options)
  const buttons = stepButtons(options)
  if (recorded === nothing && buttons === nothing) return nothing
  return card({ title: 'Drop-off & pickup', level: 3 }, html`${recorded} ${buttons}`)
}
