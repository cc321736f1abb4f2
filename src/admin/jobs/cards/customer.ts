import { html, nothing, type TemplateResult } from 'lit-html'
import {
  jobContactRow,
  jobEmail,
  jobPhone,
  jobPlace,
  jobPlaceText,
  jobTextPhone,
} from '../../../shared/business/job-view.ts'
import { canDo } from '../../../shared/business/person.ts'
import type { JobRecord } from '../../../shared/business/records/job.ts'
import { screens } from '../../../shared/business/screens.ts'
import { formatPhoneUS } from '../../../shared/rules/customer-key.ts'
import { smsHref, telHref } from '../../../shared/rules/job.ts'
import { mapsUrl } from '../../../shared/rules/place.ts'
import { avatar } from '../../../shared/ui/avatar.ts'
import { card } from '../../../shared/ui/card.ts'
import { icon } from '../../../shared/ui/icons.ts'
import { row, rows } from '../../../shared/ui/row.ts'
import { customerEditor, isCustomerOpen, openCustomerEditor } from '../customer-editor.ts'
import { onMyWayButton } from '../on-my-way.ts'

/** Who the job is for, how to reach them, and the way there. */
export function customerCard(job: JobRecord): TemplateResult {
  if (isCustomerOpen(job)) return card({ label: 'Customer' }, customerEditor())
  const contact = jobContactRow(job)
  const phone = jobPhone(job)
  const email = jobEmail(job)
  const place = jobPlace(job)
  const call = telHref(phone)
  const text = smsHref(jobTextPhone(job))
  const maps = mapsUrl(place)
  const about = [contact?.name, contact?.role, contact?.no_texts && 'No texts'].filter(Boolean).join(' · ')
  const facts = [
    about && fact('Contact', about),
    call &&
      fact(
        'Phone',
        formatPhoneUS(phone),
        html`<a class="btn btn-icon" href=${call} aria-label="Call customer">${icon('phone')}</a>
          ${text ? html`<a class="btn btn-icon" href=${text} aria-label="Text customer">${icon('message')}</a>` : nothing}`,
      ),
    email &&
      fact(
        'Email',
        email,
        html`<a class="btn btn-icon" href="mailto:${email}" aria-label="Email customer">${icon('mail')}</a>`,
      ),
    (place.kind === 'shop' || place.address) &&
      fact(
        place.kind === 'shop' ? 'Shop' : 'Address',
        jobPlaceText(job),
        maps &&
          html`<a class="btn btn-icon" href=${maps} target="_blank" rel="noopener" aria-label="Directions">${icon('nav')}</a>`,
      ),
  ]
  return card({ label: 'Customer' }, html`${rows([customer(job), ...facts.filter(Boolean)])} ${onMyWayButton(job)}`)
}

function customer(job: JobRecord): TemplateResult {
  const { customerId } = job
  const name = job.customer.name || (customerId ? 'Customer' : 'No customer yet')
  const { openCustomer } = screens
  const mayOpen = customerId && openCustomer && canDo('customers', 'view')
  return row({
    lead: avatar({ name }),
    title: html`<span class="jp-customer">${name}</span>`,
    onOpen: mayOpen ? () => openCustomer(customerId) : undefined,
    actions: canDo('jobs', 'update') && editButton(job),
  })
}

const editButton = (job: JobRecord) => html`<button
  type="button"
  class="btn btn-icon jp-edit-customer"
  aria-label="Edit customer for this job"
  @click=${() => openCustomerEditor(job)}
>
  ${icon('edit')}
</button>`

const fact = (label: string, title: string, actions?: unknown) => row({ label, title, actions })
