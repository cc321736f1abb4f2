/*
 * Shows the inspections before and after the work, and lets the customer's report be shared or
 * sent. Drawing the card for a new job starts one reading, which stores its answer in the module
 * and asks for a redraw. Followed job changes read it again. Leaving the page must go through
 * leaveInspections, which clears this shared state and makes a reading under way count for
 * nothing.
 */
import './inspections.css'
import { html, type TemplateResult } from 'lit-html'
import { db } from '../../../shared/business/backend.ts'
import { follow } from '../../../shared/business/followed-records.ts'
import { once } from '../../../shared/business/once.ts'
import type { JobRecord } from '../../../shared/business/records/job.ts'
import { changed } from '../../../shared/business/store.ts'
import { type InspectionRow, inspectionFromRow } from '../../../shared/inspection/from-row.ts'
import { recorded } from '../../../shared/inspection/recorded.ts'
import { askAgain } from '../../../shared/platform/ask-again.ts'
import { noAnswer } from '../../../shared/platform/back-end-fetch.ts'
import { APP_CONFIG } from '../../../shared/platform/config.ts'
import { latest } from '../../../shared/platform/latest.ts'
import { isUnanswered, messageOf, rowsOf } from '../../../shared/platform/rows.ts'
import { callFunction } from '../../../shared/platform/server-functions.ts'
import type { Phase } from '../../../shared/rules/jobs/inspect.ts'
import { customerLink } from '../../../shared/rules/messages/customer-links.ts'
import { publicOrigin } from '../../../shared/rules/messages/public-origin.ts'
import { linkField } from '../../../shared/ui/fields/link-field.ts'
import { showToast } from '../../../shared/ui/layers/toast.ts'
import { badge } from '../../../shared/ui/lists/badge.ts'
import { card } from '../../../shared/ui/lists/card.ts'
import { busyClick } from '../../../shared/ui/page/busy.ts'

/** What technicians recorded of the vehicle before and after the work, and the report that the customer gets of it. */

interface Found {
  /**
   * Kept with the answer, so that the rows of one job are never drawn on the card of another.
   */
  jobId: string
  rows: InspectionRow[]
  token: string | null
}

let found: Found | null = null
/**
 * The job that a reading was started for, which is known earlier than found. It is set before the
 * reading, as the card may be redrawn many times until the answer comes.
 */
let readFor = ''
/**
 * Each call starts a new turn and gives a test of whether that turn is still the latest.
 */
const ask = latest()

// Until a first answer is there, a change starts no second reading.
follow({ kinds: ['jobs'], readAgain: (ids) => found && ids.has(found.jobId) && read(found.jobId) })

export function inspectionsCard(job: JobRecord): TemplateResult {
  if (readFor !== job.id) {
    readFor = job.id
    void read(job.id)
  }
  return card(
    { id: 'jd-inspections', title: 'Inspections', level: 3 },
    html`<div id="modal-inspections">
      ${found?.jobId === job.id ? content(found) : html`<p class="muted" role="status">Loading…</p>`}
    </div>`,
  )
}

/**
 * With readFor empty, the next opening reads anew, even for the same job. The bare call of ask
 * ends the turn of a reading still under way, so its late answer isn't stored.
 */
export function leaveInspections(): void {
  readFor = ''
  found = null
  ask()
}

async function read(jobId: string): Promise<void> {
  const isCurrent = ask()
  try {
    // The two questions don't depend on each other, so they are asked together.
    const [inspections, jobs] = await Promise.all([
      db.from('job_inspections').select('*').eq('job_id', jobId),
      db.from('jobs').select('inspection_token').eq('id', jobId),
    ])
    const [job] = rowsOf(jobs)
    // Checked after the wait and before anything is stored: the page may have moved on to another
    // job meanwhile.
    if (!isCurrent()) return
    found = { jobId, rows: rowsOf(inspections), token: job?.inspection_token || null }
    changed()
  } catch (error) {
    console.warn('[inspections] not read:', error)
    // A failed reading leaves the earlier answer on the card. The repeat checks its turn first, so
    // it doesn't bring back a job that was left.
    askAgain(error, () => isCurrent() && read(jobId))
  }
}

/**
 * Takes the first row of each phase. The report needs a token to appear at all, and its send
 * button a finished "before" inspection; the one after the work may still be open.
 */
function content({ jobId, rows, token }: Found): TemplateResult {
  const of = (phase: Phase) => rows.find((row) => row.phase === phase)
  return html`${inspection('Before inspection', of('before'))} ${inspection('After inspection', of('after'))}
  ${token ? report(jobId, linkTo(token), Boolean(of('before')?.completed_at)) : ''}`
}

function inspection(title: string, row: InspectionRow | undefined): TemplateResult {
  return html`<section class="ji-phase" aria-label=${title}>
    <header class="apart"><h4>${title}</h4>${stateOf(row)}</header>
    ${row ? recorded(inspectionFromRow(row)) : ''}
  </section>`
}

/**
 * Tells three states apart: no row is not started, a row without a time of completion is a draft,
 * and one with it is done. A missing name leaves just the time.
 */
function stateOf(row: InspectionRow | undefined): TemplateResult {
  if (!row) return badge('Not started')
  if (!row.completed_at) return badge('Draft — not finished', 'warn')
  const details = [momentText(row.completed_at), row.completed_by].filter(Boolean).join(' · ')
  return html`<p class="muted small"><b class="ji-done">Done</b> · ${details}</p>`
}

/**
 * Told in the time zone of the browser and without the year, as in "Mar 5, 2:30 PM".
 */
const momentText = (instant: string) =>
  new Date(instant).toLocaleString('en-US', { month: 'short', day: 'numeric', hour: 'numeric', minute: '2-digit' })

/** The report stands beside the business's booking page; few businesses have one of their own. */
function linkTo(token: string): string {
  // Keeps the scheme and host of the booking address and cuts off the path, query and fragment. A
  // setting that is missing or doesn't start with http or https matches nothing, and the public
  // origin is used.
  const [ownSite] = /^https?:\/\/[^/?#]+/i.exec(String(APP_CONFIG.settings?.booking_url ?? '')) ?? []
  return customerLink(ownSite ?? publicOrigin(), 'inspection', token)
}

const report = (jobId: string, link: string, isReady: boolean) => html`
  ${linkField({ id: 'ji-link', label: 'Customer report link', link, copied: 'Link copied.' })}
  <button
    type="button"
    class="btn btn-block"
    ?disabled=${!isReady}
    @click=${busyClick(() => send(jobId))}
  >
    Send report to customer
  </button>`

/**
 * The id comes from once, under a key made of the report and the job, and travels with the call.
 */
async function send(jobId: string): Promise<void> {
  const sendOnce = async (id: string) => {
    const call = { action: 'send', jobId, id }
    const { sentTo } = await callFunction(db, 'inspection-report', call, { fallback: 'The report could not be sent.' })
    // An answer that doesn't name the recipient can't confirm the sending, so it is thrown like a
    // missing one.
    if (typeof sentTo !== 'string') throw noAnswer()
    return sentTo
  }
  try {
    showToast(`Inspection report sent to ${await once(['inspection-report', jobId], sendOnce)}.`, 'success')
  } catch (error) {
    // Without an answer the report may have gone out all the same, so the message doesn't claim
    // that it failed.
    showToast(isUnanswered(error) ? 'No answer. The report may have been sent.' : messageOf(error), 'error')
  }
}
