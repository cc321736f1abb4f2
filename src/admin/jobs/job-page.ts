import './job-page.css'
import { html, nothing, render, type TemplateResult } from 'lit-html'
import { canDo } from '../../shared/business/person.ts'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { screens } from '../../shared/business/screens.ts'
import { findJob, onChange } from '../../shared/business/store.ts'
import { num } from '../../shared/rules/cents.ts'
import { balanceDue } from '../../shared/rules/job-balance.ts'
import { emptyState } from '../../shared/ui/empty-state.ts'
import { rememberOpener } from '../../shared/ui/focus.ts'
import { icon } from '../../shared/ui/icons.ts'
import { pushLayer } from '../../shared/ui/layers.ts'
import { jobCards, provideJobCard, SIDE } from '../core/job-page-cards.ts'
import { activityCard, leaveActivity } from './cards/activity.ts'
import { customerCard } from './cards/customer.ts'
import { dropoffCard } from './cards/dropoff.ts'
import { linesCard } from './cards/lines.ts'
import { leaveNotes, notesCard } from './cards/notes.ts'
import { paymentsCard } from './cards/payments.ts'
import { scheduleCard } from './cards/schedule.ts'
import { closeCustomerEditor, customerEditor, isCustomerOpen, openCustomerEditor } from './customer-editor.ts'
import { cardForms, closeCardForms } from './editable-card.ts'
import { jobHead } from './head.ts'
import { closeScheduleEditor, isScheduleOpen, openScheduleEditor, scheduleEditor } from './schedule-editor.ts'
import { closeTitleEditor } from './title-editor.ts'

/** The full-screen page of one job. It stays on its job through every reload of the working set. */

provideJobCard({ order: 10, draw: customerCard })
provideJobCard({ order: 20, draw: linesCard })
provideJobCard({ order: 30, draw: scheduleCard })
provideJobCard({ order: 35, draw: dropoffCard })
provideJobCard({ order: 40, draw: notesCard, left: leaveNotes })
provideJobCard({ order: SIDE, draw: paymentsCard })
provideJobCard({ order: 90, draw: activityCard, left: leaveActivity })

cardForms.customer = {
  label: 'Edit customer for this job',
  open: openCustomerEditor,
  isOpen: isCustomerOpen,
  draw: customerEditor,
  close: closeCustomerEditor,
}
cardForms.schedule = {
  label: 'Edit schedule',
  open: openScheduleEditor,
  isOpen: isScheduleOpen,
  draw: scheduleEditor,
  close: closeScheduleEditor,
}

const SECTIONS = { pay: '#jd-payments', schedule: '#jd-schedule' }

interface OpenPage {
  jobId: string
  root: HTMLElement
  close: () => void
}

let page: OpenPage | null = null

export function openJob(id: string, section?: keyof typeof SECTIONS): void {
  page ??= show()
  if (page.jobId !== id) leaveJob()
  page.jobId = id
  draw()
  const body = page.root.querySelector<HTMLElement>('.jp-body')!
  body.scrollTop = 0
  if (section) body.querySelector(SECTIONS[section])?.scrollIntoView()
  page.root.querySelector<HTMLElement>('.jp-close')!.focus({ preventScroll: true })
  const job = findJob(id)
  if (job && section === 'schedule') openScheduleEditor(job)
}

function show(): OpenPage {
  const returnFocus = rememberOpener()
  const root = document.createElement('div')
  root.className = 'jp'
  document.body.append(root)
  const close = () => {
    page = null
    leaveJob()
    stopDrawing()
    removeLayer()
    root.remove()
    returnFocus()
  }
  const removeLayer = pushLayer({ box: root, onEscape: () => leaveEditor(root) || close() })
  const stopDrawing = onChange(draw)
  return { jobId: '', root, close }
}

/** Escape closes an open editor before it closes the page. */
function leaveEditor(root: HTMLElement): boolean {
  const editor = root.querySelector('.jp-editor')
  if (!editor) return false
  const place = editor.closest('.card, .jp-head')
  closeEditors()
  setTimeout(() => place?.querySelector<HTMLElement>('.jp-edit')?.focus())
  return true
}

function closeEditors(): void {
  closeTitleEditor()
  closeCardForms()
}

function leaveJob(): void {
  closeEditors()
  for (const card of jobCards) card.left?.()
}

function draw(): void {
  if (!page) return
  render(frame(findJob(page.jobId), page.close), page.root)
}

const frame = (job: JobRecord | undefined, close: () => void) => html`
  <div class="jp-scrim" @click=${close}></div>
  <section class="jp-page" role="dialog" aria-modal="true" aria-labelledby="jd-title">
    <div class="jp-head">
      ${job ? jobHead(job) : html`<h2 class="jp-title" id="jd-title">Job</h2>`}
      <button type="button" class="btn btn-icon jp-close" aria-label="Close job" @click=${close}>${icon('x')}</button>
    </div>
    <div class="jp-body">${job ? cards(job, close) : gone}</div>
    ${job ? foot(job) : nothing}
  </section>
`

function cards(job: JobRecord, close: () => void): TemplateResult {
  const column = (side: boolean) =>
    jobCards.filter((card) => card.order >= SIDE === side).map((card) => card.draw(job, close))
  return html`<div class="jp-columns">
    <div class="jp-column">${column(false)}</div>
    <div class="jp-column">${column(true)}</div>
  </div>`
}

function foot(job: JobRecord): TemplateResult | typeof nothing {
  const { openCollectPayment } = screens
  if (!openCollectPayment || !canDo('payments', 'create')) return nothing
  const isPaid = num(job.total) > 0 && balanceDue(job) <= 0
  return html`<div class="jp-foot">
    <button
      type="button"
      class="btn btn-primary"
      id="modal-collect-payment"
      ?disabled=${isPaid}
      @click=${() => openCollectPayment(job.id)}
    >
      ${isPaid ? html`${icon('check')}Paid in full` : 'Collect Payment'}
    </button>
  </div>`
}

const gone = emptyState({
  icon: 'jobs',
  title: 'This job is no longer here',
  hint: 'It was deleted, or it is not among the jobs that you can see any more.',
})
