/*
 * Shows one job on a full page, with a title, a column of cards and the action bar at the foot.
 * Opening draws what the store holds at once and reads the job again in the background. Drawing
 * starts from the job's id each time, so a reload shows up without the page being opened anew. The
 * module keeps the one open page, which closeJob and the next openJob close.
 */
import './detail.css'
import { html, type TemplateResult } from 'lit-html'
import { type FullPage, type FullPageContent, openFullPage } from '../../shared/business/full-page.ts'
import { JobIsGone } from '../../shared/business/jobs.ts'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { findJob } from '../../shared/business/store.ts'
import { joined } from '../../shared/rules/values/text.ts'
import { emptyState } from '../../shared/ui/lists/empty-state.ts'
import { part } from '../../shared/ui/lists/part.ts'
import { formatLongDate, startLabel } from '../format.ts'
import { hold, loadJob } from '../load.ts'
import { refusedNotices } from '../refused.ts'
import { statusBadge } from '../schedule/cards.ts'
import { actionBar, actionsOf } from './action-bar.ts'
import { customerCard } from './customer-card.ts'
import { editCard, requestButton } from './edit-card.ts'
import { inspectionsCard } from './inspections-card.ts'
import { moneyCard } from './money-card.ts'
import { leaveNotes, notesCard } from './notes.ts'
import { payLinkCard } from './pay-link.ts'
import { photoBoxes } from './photo-boxes.ts'
import { serviceCard } from './service-card.ts'
import { shopCard } from './shop.ts'

/** One job on all of the phone's screen. It stays on its job through every reload. */

let page: FullPage | null = null

export function openJob(id: string): void {
  // The old page goes first, because both share `page` and the old one's onClose sets it to null.
  page?.close()
  const letGo = hold(id)
  page = openFullPage({
    className: 'dj',
    titleId: 'detail-job-number',
    closeLabel: 'Back',
    back: true,
    // The lookup happens at every draw. A job that has left the store gives undefined, and content
    // then shows the text for a job that is gone.
    draw: () => content(findJob(id)),
    onClose: () => {
      page = null
      leaveNotes()
      letGo()
    },
  })
  page.begin()
  // What others inspected, paid or changed since the day was loaded.
  loadJob(id).catch((error) => {
    // JobIsGone is an expected answer and is not logged. After any other failure the page stays
    // open with what the store has.
    if (!(error instanceof JobIsGone)) console.warn('[job] not read again:', error)
  })
}

export const closeJob = (): void => page?.close()

function content(job: JobRecord | undefined): FullPageContent {
  if (!job) return { head: title('Job'), body: gone }
  return {
    head: title([`Job #${job.jobNumber}`, job.title].filter(Boolean).join(' · ')),
    body: html`<div class="stack-4 phone-width">
      ${CARDS.map((draw) => part(() => draw(job)))}
    </div>`,
    foot: actionBar(job),
  }
}

/**
 * The order here is the order on the screen. `head` is wrapped in a function because it is a const
 * declared further down, and reading it while this list is built would throw.
 */
const CARDS: ((job: JobRecord) => unknown)[] = [
  (job) => head(job),
  (job) => refusedNotices(job.id),
  customerCard,
  shopCard,
  serviceCard,
  moneyCard,
  payLinkCard,
  (job) => (actionsOf(job).edit ? editCard(job) : requestButton(job)),
  notesCard,
  inspectionsCard,
  photoBoxes,
]

/**
 * The id must match the titleId given to openFullPage.
 */
const title = (text: string) => html`<h2 class="fp-title" id="detail-job-number">${text}</h2>`

const gone = emptyState({
  icon: 'jobs',
  title: 'You are no longer on this job.',
  hint: 'It was given to somebody else, or it was deleted.',
})

/**
 * For an undated job the first entry is false instead of a date.
 */
const head = (job: JobRecord): TemplateResult => html`<div class="dj-head">
  <p class="dj-name" id="dj-customer-name">${job.customer.name}</p>
  <p class="muted">${joined([!job.undated && formatLongDate(job.date), startLabel(job)])} ${statusBadge(job.status)}</p>
</div>`
