/*
 * Gathers from a job and the signed-in person's role what the drop-off block needs to draw its
 * rows and buttons and to send its text.
 */
import { logJobActivity } from '../business/activity-log.ts'
import { BUSINESS_ID, db, smsOn } from '../business/backend.ts'
import { jobContactRow, jobPhone } from '../business/job-view.ts'
import { isOwnerOrManager } from '../business/person.ts'
import type { JobRecord } from '../business/records/job.ts'
import { changed } from '../business/store.ts'
import { toE164 } from '../rules/values/phone.ts'
import type { ShopJobOptions } from './dropoff-block.ts'

/** What the drop-off block needs to know of a job of the working set. */
export function shopJobOptions(job: JobRecord): ShopJobOptions {
  // May be missing: the name then comes from the job's customer, as it does for an empty contact
  // name, and `noTexts` is false.
  const contact = jobContactRow(job)
  return {
    db,
    businessId: BUSINESS_ID,
    job,
    customerName: contact?.name || job.customer.name,
    isManager: isOwnerOrManager(),
    noTexts: Boolean(contact?.no_texts),
    hasPhone: smsOn() && toE164(jobPhone(job)) !== null,
    redraw: changed,
    // Only the text is logged from here; no `onMarked` is passed for recorded times.
    onTexted: () => logJobActivity(job, 'Ready for pickup texted'),
  }
}
