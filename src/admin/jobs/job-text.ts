/*
 * Fills the placeholders of a message template with the details of a job, its customer and the
 * business.
 */
import { formatShortDate } from '../../shared/business/formats.ts'
import { hasTime, jobPlace, jobRecipients, jobTime } from '../../shared/business/job-view.ts'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { APP_CONFIG } from '../../shared/platform/config.ts'
import { firstName } from '../../shared/rules/jobs/job.ts'
import { ALL_DAY } from '../../shared/rules/jobs/job-words.ts'
import { placeLine } from '../../shared/rules/jobs/place.ts'
import { fillTemplate } from '../../shared/rules/messages/text-templates.ts'

/** One of the business's text templates, filled for a job. */
export function jobTemplateText(body: string, job: JobRecord): string {
  // The name comes from the job's recipients, the same source that the mails use.
  const { name } = jobRecipients(job)
  // The time is decided in order: an all-day job gets the all-day words in lower case, one with a
  // time gets that time, and the rest get empty text. An undated job gets an empty date.
  return fillTemplate(body, {
    first_name: firstName(name),
    name,
    business: APP_CONFIG.settings?.name || 'your detailer',
    address: placeLine(jobPlace(job)),
    date: job.undated ? '' : formatShortDate(job.date),
    time: job.allDay ? ALL_DAY.toLowerCase() : hasTime(job) ? jobTime(job) : '',
    service: job.nameForCustomer,
    job_number: job.jobNumber && `#${job.jobNumber}`,
  })
}
