import './detail.css'
import { html, nothing, type TemplateResult } from 'lit-html'
import { type FullPage, type FullPageContent, openFullPage } from '../../shared/business/full-page.ts'
import { jobContactRow, jobPhone, jobPlace, jobPlaceText } from '../../shared/business/job-view.ts'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { findJob } from '../../shared/business/store.ts'
import { formatPhoneUS } from '../../shared/rules/customer-key.ts'
import { telHref } from '../../shared/rules/job.ts'
import { mapsUrl } from '../../shared/rules/place.ts'
import { card } from '../../shared/ui/card.ts'
import { emptyState } from '../../shared/ui/empty-state.ts'
import { icon } from '../../shared/ui/icons.ts'
import { row, rows } from '../../shared/ui/row.ts'
import { formatLongDate } from '../format.ts'
import { hold } from '../load.ts'
import { statusBadge } from '../schedule/cards.ts'
import { startLabel } from '../schedule/order.ts'
import { moneyCard } from './money-card.ts'
import { nextStep } from './next-step.ts'
import { serviceCard } from './service-card.ts'

/** One job on all of the phone's screen. It stays on its job through every reload. */

let page: FullPage | null = null

export function openJob(id: string): void {
  page?.close()
  const letGo = hold(id)
  page = openFullPage({
    className: 'dj',
    titleId: 'dj-title',
    closeLabel: 'Back',
    back: true,
    draw: () => content(findJob(id)),
    onClose: () => {
      page = null
      letGo()
    },
  })
  page.begin()
}

function content(job: JobRecord | undefined): FullPageContent {
  if (!job) return { head: title('Job'), body: gone }
  return {
    head: title([`Job #${job.jobNumber}`, job.title].filter(Boolean).join(' · ')),
    body: html`<div class="dj-cards">${head(job)} ${customerCard(job)} ${serviceCard(job)} ${moneyCard(job)} ${notes(job)}</div>`,
    foot: actions(job),
  }
}

const title = (text: string) => html`<h2 class="fp-title" id="dj-title">${text}</h2>`

const gone = emptyState({
  icon: 'jobs',
  title: 'You are no longer on this job.',
  hint: 'It was given to somebody else, or it was deleted.',
})

const head = (job: JobRecord) => html`<div class="dj-head">
  <p class="dj-name">${job.customer.name}</p>
  <p>${formatLongDate(job.date)} · ${startLabel(job)} ${statusBadge(job.status)}</p>
</div>`

function customerCard(job: JobRecord): TemplateResult {
  const contact = jobContactRow(job)
  const phone = jobPhone(job)
  const place = jobPlace(job)
  return card(
    { title: 'Customer' },
    rows([
      contact ? row({ label: 'Contact', title: [contact.name, contact.role].filter(Boolean).join(' · ') }) : nothing,
      phone ? row({ label: 'Phone', title: formatPhoneUS(phone), href: telHref(phone) ?? undefined }) : nothing,
      row({
        label: place.kind === 'shop' ? 'Shop' : 'Address',
        title: jobPlaceText(job) || '—',
        href: mapsUrl(place) || undefined,
        newTab: true,
      }),
    ]),
  )
}

const notes = ({ notes }: JobRecord) =>
  notes ? card({ title: 'Notes' }, html`<p class="dj-notes">${notes}</p>`) : nothing

function actions(job: JobRecord): TemplateResult {
  const map = mapsUrl(jobPlace(job))
  const call = telHref(jobPhone(job))
  return html`<div class="dj-actions" id="detail-actions-bar">
    ${map ? html`<a class="btn" href=${map} target="_blank" rel="noopener">${icon('nav')}Navigate</a>` : nothing}
    ${call ? html`<a class="btn" href=${call}>${icon('phone')}Call</a>` : nothing} ${nextStep(job)}
  </div>`
}
