import './job-page.css'
import { html, render, type TemplateResult } from 'lit-html'
import { fmtTime, formatAgendaDate } from '../../shared/business/formats.ts'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { findJob, onChange } from '../../shared/business/store.ts'
import { emptyState } from '../../shared/ui/empty-state.ts'
import { rememberOpener } from '../../shared/ui/focus.ts'
import { icon } from '../../shared/ui/icons.ts'
import { pushLayer } from '../../shared/ui/layers.ts'
import { jobCards, provideJobCard, SIDE } from '../core/job-page-cards.ts'
import { statusButton } from '../core/status-badge.ts'
import { activityCard } from './cards/activity.ts'
import { customerCard } from './cards/customer.ts'
import { dropoffCard } from './cards/dropoff.ts'
import { linesCard } from './cards/lines.ts'
import { notesCard } from './cards/notes.ts'
import { paymentsCard } from './cards/payments.ts'
import { scheduleCard } from './cards/schedule.ts'
import { vehiclesCard } from './cards/vehicles.ts'
import { closeCustomerEditor } from './customer-editor.ts'
import { closeScheduleEditor, openScheduleEditor } from './schedule-editor.ts'

/** The full-screen page of one job. It stays on its job through every reload of the working set. */

provideJobCard({ order: 10, draw: customerCard, left: closeCustomerEditor })
provideJobCard({ order: 20, draw: vehiclesCard })
provideJobCard({ order: 30, draw: linesCard })
provideJobCard({ order: 40, draw: notesCard })
provideJobCard({ order: SIDE, draw: scheduleCard, left: closeScheduleEditor })
provideJobCard({ order: 55, draw: dropoffCard })
provideJobCard({ order: 60, draw: paymentsCard })
provideJobCard({ order: 90, draw: activityCard })

interface OpenPage {
  jobId: string
  root: HTMLElement
  close: () => void
}

let page: OpenPage | null = null

export function openJob(id: string, section?: 'pay' | 'schedule'): void {
  page ??= show()
  if (page.jobId !== id) leaveJob()
  page.jobId = id
  draw()
  const body = page.root.querySelector<HTMLElement>('.jp-body')!
  body.scrollTop = 0
  if (section) body.querySelector(`[data-section="${section}"]`)?.scrollIntoView()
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
  const removeLayer = pushLayer({ box: root, onEscape: close })
  const stopDrawing = onChange(draw)
  return { jobId: '', root, close }
}

function leaveJob(): void {
  for (const card of jobCards) card.left?.()
}

function draw(): void {
  if (!page) return
  const job = findJob(page.jobId)
  render(frame(job, page.close), page.root)
}

const frame = (job: JobRecord | undefined, close: () => void) => html`
  <div class="jp-scrim" @click=${close}></div>
  <section class="jp-page" role="dialog" aria-modal="true" aria-labelledby="jp-title">
    <div class="jp-head">
      <h2 class="jp-title" id="jp-title">${job ? title(job) : 'Job'}</h2>
      ${job ? html`<div class="jp-state">${statusButton(job)}<span class="jp-when">${when(job)}</span></div>` : ''}
      <button type="button" class="btn btn-icon jp-close" aria-label="Close job" @click=${close}>${icon('x')}</button>
    </div>
    <div class="jp-body">${job ? cards(job) : gone}</div>
  </section>
`

const title = (job: JobRecord) => html`<span class="jp-number">#${job.jobNumber}</span> ${job.title || job.service}`

function when(job: JobRecord): string {
  if (job.undated) return 'Not scheduled yet'
  const lead = { Cancelled: 'Was scheduled for ', Completed: 'Service date: ' }[job.status] ?? 'Scheduled for '
  const time = job.allDay ? '' : fmtTime(job.time)
  return lead + [formatAgendaDate(job.date), time].filter(Boolean).join(' · ')
}

function cards(job: JobRecord): TemplateResult {
  const column = (side: boolean) => jobCards.filter((card) => card.order >= SIDE === side).map((card) => card.draw(job))
  return html`<div class="jp-columns">
    <div class="jp-column">${column(false)}</div>
    <div class="jp-column">${column(true)}</div>
  </div>`
}

const gone = emptyState({
  icon: 'jobs',
  title: 'This job is no longer here',
  hint: 'It was deleted, or it is not among the jobs that you can see any more.',
})
