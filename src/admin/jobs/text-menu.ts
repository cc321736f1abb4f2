/*
 * Gives a job its text button, which decides at the press where to lead. With texting on and a
 * customer to show, it leaves the job and opens the conversation; otherwise it drops down a menu
 * of links, one for an empty message and one for each template filled in for this job.
 */
import { html, type TemplateResult } from 'lit-html'
import { smsOn } from '../../shared/business/backend.ts'
import { jobTextPhone } from '../../shared/business/job-view.ts'
import { canDo } from '../../shared/business/person.ts'
import { currentPrefs } from '../../shared/business/preferences.ts'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { screens } from '../../shared/business/screens.ts'
import { smsHref } from '../../shared/rules/jobs/job.ts'
import { ON_MY_WAY } from '../../shared/rules/messages/text-templates.ts'
import { type MenuItem, toggleMenu } from '../../shared/ui/layers/menu.ts'
import { icon } from '../../shared/ui/page/icons.ts'
import { jobTemplateText } from './job-text.ts'
import { toldByPhone } from './on-my-way.ts'

/** Leads to the customer's conversation; where the business has none, the device's own texting app takes over. */
export function textButton(job: JobRecord, leave: () => void): TemplateResult {
  const { customerId } = job
  const { openMessageCenter } = screens
  const press = (event: Event) => {
    // All four have to hold. A job without a customer, for one, gets the menu even where texting
    // is on.
    if (smsOn() && customerId && openMessageCenter && canDo('messages', 'view')) {
      leave()
      openMessageCenter(customerId)
    } else toggleMenu(event.currentTarget as HTMLElement, textMenuItems(job))
  }
  return html`<button
    type="button"
    class="btn btn-icon"
    id="jd-text"
    aria-label="Text customer"
    aria-haspopup="menu"
    aria-expanded="false"
    @click=${press}
  >
    ${icon('message')}
  </button>`
}

function textMenuItems(job: JobRecord): MenuItem[] {
  const phone = jobTextPhone(job)
  // For a job at the shop nobody drives out, so the ON_MY_WAY template is left out there.
  const templates = currentPrefs.job.templates.filter(({ key }) => key !== ON_MY_WAY.key || job.locationType !== 'shop')
  return [
    { label: 'New message', icon: 'message', href: smsHref(phone) ?? '' },
    ...templates.map(({ key, name, body }): MenuItem => {
      const href = smsHref(phone, jobTemplateText(body, job)) ?? ''
      // Only the ON_MY_WAY item does more than follow its link: picking it also calls toldByPhone
      // for the job.
      return { label: name, icon: 'send', href, ...(key === ON_MY_WAY.key && { onPick: () => toldByPhone(job) }) }
    }),
  ]
}
