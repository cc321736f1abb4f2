import { html, type TemplateResult } from 'lit-html'
import { activityText } from '../../../shared/business/activity-text.ts'
import { db } from '../../../shared/business/backend.ts'
import { formatClock, formatListDate } from '../../../shared/business/formats.ts'
import type { JobAuditEntry, JobRecord } from '../../../shared/business/records/job.ts'
import { changed } from '../../../shared/business/store.ts'
import { rowsOf } from '../../../shared/platform/rows.ts'
import { card } from '../../../shared/ui/card.ts'

const MAX_LINES = 100
/** Every line names its job first, which the page does already. */
const ABOUT_JOB = /^Job #.*?— /

interface Stored {
  entries: JobAuditEntry[]
  /** What this page noted later is not among them. */
  readAt: Date
}

const stored = new WeakMap<JobRecord, Stored>()

/** What was done to the job, newest first. */
export function activityCard(job: JobRecord): TemplateResult {
  if (!stored.has(job)) void read(job, job.id)
  const known = stored.get(job)
  const own = (job.auditLog ?? []).filter(({ date }) => !known || date >= known.readAt)
  const entries = [...own.reverse(), ...(known?.entries ?? [])]
  return card(
    { title: 'Activity', level: 3 },
    entries.length
      ? html`<ul class="jp-activity">${entries.map(line)}</ul>`
      : html`<p class="jp-quiet">No activity yet.</p>`,
  )
}

function line({ message, user, date }: JobAuditEntry): TemplateResult {
  return html`<li>
    <div>${activityText(message)}</div>
    <div class="row-sub">${user} · ${formatListDate(date)}, ${formatClock(date)}</div>
  </li>`
}

/** After the server itself noted something about the job. */
export function readActivityAgain(job: JobRecord): void {
  void read(job, job.id)
}

/** Without an answer the card shows what was done on this page. */
async function read(job: JobRecord, jobId: string): Promise<void> {
  stored.set(job, stored.get(job) ?? { entries: [], readAt: new Date(0) })
  try {
    const rows = rowsOf(
      await db
        .from('activity_log')
        .select('created_at,actor_name,message')
        .eq('entity', 'job')
        .eq('entity_id', jobId)
        .order('created_at', { ascending: false })
        .limit(MAX_LINES),
    )
    const entries = rows.map(({ created_at, actor_name, message }) => ({
      message: message.replace(ABOUT_JOB, ''),
      user: actor_name || 'Someone',
      date: new Date(created_at),
    }))
    stored.set(job, { entries, readAt: new Date() })
    changed()
  } catch (error) {
    console.warn('[Activity] not read:', error)
  }
}
