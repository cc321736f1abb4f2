/*
 * Shows one job at a time on a full-screen page, with the head, two columns of cards and a payment
 * button. `page` and `jobId` hold what is open; `draw` looks the job up by its id each time, so it
 * shows what the store has now. Moving to another job or closing the page goes through `leaveJob`,
 * which closes the editors and tells the cards that they are left. Where an editor may hold
 * unsaved input, `mayLeaveCardEditor` is asked first.
 */
import './job-page.css'
import { html, type TemplateResult } from 'lit-html'
import { type FullPage, type FullPageContent, openFullPage } from '../../shared/business/full-page.ts'
import { refreshJob } from '../../shared/business/jobs.ts'
import { canDo } from '../../shared/business/person.ts'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { screens } from '../../shared/business/screens.ts'
import { findJob } from '../../shared/business/store.ts'
import { balanceDue } from '../../shared/rules/money/job-balance.ts'
import { num } from '../../shared/rules/values/cents.ts'
import { endTyping } from '../../shared/ui/fields/date-time-fields.ts'
import { emptyState } from '../../shared/ui/lists/empty-state.ts'
import { part } from '../../shared/ui/lists/part.ts'
import { icon } from '../../shared/ui/page/icons.ts'
import { jobCards, provideJobCard, SIDE } from '../core/slots/job-page-cards.ts'
import { readAgain } from '../core/views.ts'
import { closeCardEditor, mayLeaveCardEditor } from './card-editor.ts'
import { activityCard, leaveActivity } from './cards/activity.ts'
import { customerCard } from './cards/customer.ts'
import { dropoffCard } from './cards/dropoff.ts'
import { inspectionsCard, leaveInspections } from './cards/inspections.ts'
import { linesCard } from './cards/lines.ts'
import { leaveNotes, notesCard } from './cards/notes.ts'
import { paymentsCard } from './cards/payments.ts'
import { scheduleCard } from './cards/schedule.ts'
import { jobHead } from './head.ts'
import { scheduleEditor } from './schedule-editor.ts'
import { closeTitleEditor } from './title-editor.ts'

/** The full-screen page of one job. It stays on its job through every reload of the working set. */

provideJobCard({ order: 10, draw: customerCard })
provideJobCard({ order: 20, draw: linesCard })
provideJobCard({ order: 30, draw: scheduleCard })
provideJobCard({ order: 35, draw: dropoffCard })
provideJobCard({ order: 40, draw: notesCard, left: leaveNotes })
// An order of `SIDE` or above puts a card in the second column.
provideJobCard({ order: SIDE, draw: paymentsCard })
provideJobCard({ order: 80, draw: inspectionsCard, left: leaveInspections })
provideJobCard({ order: 90, draw: activityCard, left: leaveActivity })

const SECTIONS = { pay: '#jd-pay', schedule: '#jd-schedule' }

let page: FullPage | null = null
/**
 * Empty text means that no job is open; `openJob` then has no editor to ask about.
 */
let jobId = ''

export function openJob(id: string, section?: keyof typeof SECTIONS): void {
  // An answer that took its time may lead here while somebody is typing on another job.
  if (!jobId || jobId === id) show(id, section)
  else void mayLeaveCardEditor().then((mayLeave) => mayLeave && show(id, section))
}

function show(id: string, section?: keyof typeof SECTIONS): void {
  // The cards are left while `jobId` still names the old job. Opening the same job again skips
  // this, so an open editor stays.
  if (jobId !== id) leaveJob()
  jobId = id
  // An open page is used again for the next job; its callbacks read `jobId` when they run, so they
  // need no renewal.
  page ??= openFullPage({
    className: 'jp',
    titleId: 'jd-title',
    closeLabel: 'Close job',
    draw,
    onEscape: leaveEditor,
    onLeave: leavePage,
    onClose: forget,
  })
  page.begin()
  if (section) page.root.querySelector(SECTIONS[section])?.scrollIntoView()
  const job = findJob(id)
  // Both sections scroll into view, but only `schedule` opens an editor as well, and only if the
  // store already has the job.
  if (job && section === 'schedule') void scheduleEditor.open(job)
  // A colleague may have changed it since everything was loaded.
  refreshJob(id)
}

function forget(): void {
  // Both are reset before the cards are left, so a draw set off by that finds no job.
  page = null
  jobId = ''
  leaveJob()
  readAgain()
}

/** Escape closes an open editor before it closes the page. */
function leaveEditor(): boolean {
  const editor = page?.root.querySelector('.jp-editor')
  if (!editor) return false
  endTyping(editor)
  // The card is looked up now, because the editor's element can no longer lead to it once it is
  // closed. The pencil is not drawn while the editor is open, so the focus waits in a timeout for
  // it to come back.
  const place = editor.closest('.card, .fp-head')
  void mayLeaveCardEditor().then((mayLeave) => {
    if (!mayLeave) return
    closeEditors()
    setTimeout(() => place?.querySelector<HTMLElement>('.jp-edit')?.focus())
  })
  // Returned at once, while the question about unsaved input may still be open: this Escape is
  // used up either way.
  return true
}

async function leavePage(): Promise<void> {
  if (page) endTyping(page.root)
  // The page may have been closed during the wait, hence the second check of `page`.
  if (await mayLeaveCardEditor()) page?.close()
}

function closeEditors(): void {
  closeTitleEditor()
  closeCardEditor()
}

function leaveJob(): void {
  closeEditors()
  for (const card of jobCards) card.left?.()
}

function draw(): FullPageContent {
  const job = findJob(jobId)
  // `jobId` is kept, so the job appears again with a later draw if it returns to the store.
  if (!job) return { head: html`<h2 class="fp-title" id="jd-title">Job</h2>`, body: gone }
  return { head: jobHead(job), body: cards(job), foot: collectButton(job) }
}

function cards(job: JobRecord): TemplateResult {
  const close = () => page?.close()
  // The comparison with `SIDE` is worked out first and its result is then held against `side`:
  // `column(false)` takes the orders below `SIDE`, `column(true)` the rest.
  const column = (side: boolean) =>
    jobCards.filter((card) => card.order >= SIDE === side).map((card) => part(() => card.draw(job, close)))
  return html`<div class="stack-4 jp-columns">
    <div class="stack-4">${column(false)}</div>
    <div class="stack-4">${column(true)}</div>
  </div>`
}

function collectButton(job: JobRecord): TemplateResult | undefined {
  const { openCollectPayment } = screens
  if (!openCollectPayment || !canDo('payments', 'create')) return undefined
  // A total of 120 with a balance of 0 is paid in full. With a total of 0 nothing is due either,
  // but the button must not claim a payment, so it stays usable.
  const isPaid = num(job.total) > 0 && balanceDue(job) <= 0
  return html`<button
    type="button"
    class="btn btn-primary"
    id="modal-collect-payment"
    ?disabled=${isPaid}
    @click=${() => openCollectPayment(job.id)}
  >
    ${isPaid ? html`${icon('check')}Paid in full` : 'Collect Payment'}
  </button>`
}

const gone = emptyState({
  icon: 'jobs',
  title: 'This job is no longer here',
  hint: 'It was deleted, or it is not among the jobs that you can see any more.',
})
