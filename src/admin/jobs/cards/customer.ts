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
import { initials, smsHref, telHref } from '../../../shared/rules/job.ts'
import { mapsUrl } from '../../../shared/rules/place.ts'
import { icon } from '../../../shared/ui/icons.ts'
import { onMyWayButton } from '../on-my-way.ts'

/** Who the job is for, how to reach them, and the way there. */
export function customerCard(job: JobRecord): TemplateResult {
  const contact = jobContactRow(job)
  const phone = jobPhone(job)
  const email = jobEmail(job)
  const place = jobPlace(job)
  const call = telHref(phone)
  const text = smsHref(jobTextPhone(job))
  const maps = mapsUrl(place)
  const about = [contact?.name, contact?.role, contact?.no_texts && 'No texts'].filter(Boolean).join(' · ')
  return html`<section class="card jp-card" aria-label="Customer">
    ${customer(job)}
    ${about ? fact('Contact', about) : nothing}
    ${
      call
        ? fact(
            'Phone',
            formatPhoneUS(phone),
            html`<a class="btn btn-icon" href=${call} aria-label="Call customer">${icon('phone')}</a>
              ${text ? html`<a class="btn btn-icon" href=${text} aria-label="Text customer">${icon('message')}</a>` : nothing}`,
          )
        : nothing
    }
    ${
      email
        ? fact(
            'Email',
            email,
            html`<a class="btn btn-icon" href="mailto:${email}" aria-label="Email customer">${icon('mail')}</a>`,
          )
        : nothing
    }
    ${
      place.kind === 'shop' || place.address
        ? fact(
            place.kind === 'shop' ? 'Shop' : 'Address',
            jobPlaceText(job),
            maps
              ? html`<a class="btn btn-icon" href=${maps} target="_blank" rel="noopener" aria-label="Directions">
                  ${icon('nav')}
                </a>`
              : nothing,
          )
        : nothing
    }
    ${onMyWayButton(job)}
  </section>`
}

function customer(job: JobRecord): TemplateResult {
  const { customerId } = job
  const name = job.customer.name || 'Customer'
  const content = html`<span class="jp-avatar" aria-hidden="true">${initials(name)}</span>
    <span class="row-main"><span class="jp-customer">${name}</span></span>`
  if (!customerId || !screens.openCustomer || !canDo('customers', 'view'))
    return html`<div class="jp-row">${content}</div>`
  return html`<button type="button" class="jp-row" @click=${() => screens.openCustomer?.(customerId)}>
    ${content}${icon('chevr', 'sm')}
  </button>`
}

function fact(label: string, value: string, links: TemplateResult | typeof nothing = nothing): TemplateResult {
  return html`<div class="jp-fact">
    <div class="row-main"><div class="jp-label">${label}</div><div class="jp-value">${value}</div></div>
    ${links}
  </div>`
}
