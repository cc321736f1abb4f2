/*
 * Offers the "On my way" step in one of two forms. When the business can send texts itself, a
 * button opens the shared dialog; otherwise a link opens the person's own messaging app with the
 * text filled in. Both ways leave an entry in the job's activity.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { logJobActivity } from '../../shared/business/activity-log.ts'
import { smsOn } from '../../shared/business/backend.ts'
import { jobTextPhone, whyNoJobTexts } from '../../shared/business/job-view.ts'
import { currentPrefs } from '../../shared/business/preferences.ts'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { smsHref } from '../../shared/rules/jobs/job.ts'
import { etaLabel } from '../../shared/rules/messages/sms.ts'
import { ON_MY_WAY } from '../../shared/rules/messages/text-templates.ts'
import { onDemand } from '../../shared/ui/layers/on-demand.ts'
import { icon } from '../../shared/ui/page/icons.ts'
import { jobTemplateText } from './job-text.ts'

const onMyWay = onDemand(() => import('../../shared/schedule/on-my-way.ts'))

const CONTENT = html`${icon('nav')}On my way`

/** For jobs that somebody drives to, and customers who can be texted. */
export function onMyWayButton(job: JobRecord): TemplateResult | typeof nothing {
  const phone = jobTextPhone(job)
  const template = currentPrefs.job.templates.find(({ key }) => key === ON_MY_WAY.key)
  // Built for both forms, because an empty result also decides that there is no button at all.
  const text = smsHref(phone, jobTemplateText(template?.body ?? '', job))
  if (job.locationType === 'shop' || !text || whyNoJobTexts(job)) return nothing
  if (smsOn()) {
    return html`<button type="button" class="btn btn-block" @click=${() => open(job)}>${CONTENT}</button>`
  }
  // The link does the opening, and the handler only records the step at the moment of the press.
  return html`<a class="btn btn-block" href=${text} @click=${() => toldByPhone(job)}>${CONTENT}</a>`
}

/** The text goes out from the person's own phone: the same step, with its drive. */
export function toldByPhone(job: JobRecord): void {
  logJobActivity(job, `On my way sent — to ${jobTextPhone(job)}`)
  // Taken before the module loads, so that a slow load does not shift the time of departure.
  const at = new Date()
  void onMyWay().then((TovrenaOmw) => TovrenaOmw?.recordForJob(job, at))
}

async function open(job: JobRecord): Promise<void> {
  const TovrenaOmw = await onMyWay()
  // The entry is written when the dialog calls back, not when it opens. Only null means that there
  // is no arrival time; 0 minutes would still be given as one.
  TovrenaOmw?.openForJob(job, (minutes) =>
    logJobActivity(
      job,
      minutes === null
        ? 'On my way texted (no location, no arrival time)'
        : `On my way texted — arriving in ${etaLabel(minutes)}`,
    ),
  )
}
