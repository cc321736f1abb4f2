import { html, type TemplateResult } from 'lit-html'
import { activityText } from '../../../shared/business/activity-text.ts'
import { db } from '../../../shared/business/backend.ts'
import { follow } from '../../../shared/business/followed-records.ts'
import { formatClock, formatListDate } from '../../../shared/business/formats.ts'
import { myEmployee } from '../../../shared/business/person.ts'
import { employeeFullName } from '../../../shared/business/records/employee.ts'
import type { JobAuditEntry, JobRecord } from '../../../shared/business/records/job.ts'
import { changed } from '../../../shared/business/store.ts'
import { askAgain } from '../../../shared/platform/ask-again.ts'
import { rowsOf } from '../../../shared/platform/rows.ts'
import { jobActivityAction } from '../../../shared/rules/jobs/activity.ts'
import { card } from '../../../shared/ui/lists/card.ts'
import { type TimelineEntry, timeline } from '../../../shared/ui/lists/timeline.ts'

const MAX_LINES = 100
/** Every line names its job first, which the page does already. */
const ABOUT_JOB = /^Job #.*?— /
/** A line may still be on its way when the log is read. */
const ON_ITS_WAY_MS = 10_000

interface Stored {
  entries: JobAuditEntry[]
  /** What this page noted and the answer lacked. */
  newer: JobAuditEntry[]
  /** How many of the page's own notes the answer was compared with. */
  compared: number
}

const stored = new WeakMap<JobRecord, Stored>()
let shown: JobRecord | null = null

const readShown = () => shown && readActivity(shown)

follow({ kinds: ['activity'], readAgain: readShown })

/** What was done to the job, newest first. Each opening of the page reads it anew. */
export function activityCard(job: JobRecord): TemplateResult {
  if (shown !== job) {
    shown = job
    void readActivity(job)
  }
  const own = job.auditLog ?? []
  const known = stored.get(job) ?? { entries: [], newer: [], compared: 0 }
  const onThisPage = [...own.slice(known.compared).reverse(), ...known.newer]
  const me = myEmployee()
  // The page's own notes name the role; the log will name the person.
  const entries = [
    ...onThisPage.map((entry) => (me ? { ...entry, user: employeeFullName(me) } : entry)),
    ...known.entries,
  ]
  return card(
    { title: 'Activity', level: 3 },
    entries.length
      ? timeline('Activity', entries.map(timelineEntry))
      : html`<p class="muted">${stored.has(job) ? 'No activity yet.' : 'Loading…'}</p>`,
  )
}

export function leaveActivity(): void {
  shown = null
}

const MARKS: Record<string, Pick<TimelineEntry, 'icon' | 'tone'>> = {
  canceled: { icon: 'x', tone: 'danger' },
  created: { icon: 'plus', tone: 'ok' },
  invoice: { icon: 'receipt' },
  payment: { icon: 'dollar', tone: 'ok' },
  refund: { icon: 'dollar', tone: 'warn' },
  status: { icon: 'check' },
}

function timelineEntry({ message, user, date }: JobAuditEntry): TimelineEntry {
  return {
    ...MARKS[jobActivityAction(message)],
    content: activityText(message),
    note: `${user} · ${formatListDate(date)}, ${formatClock(date)}`,
  }
}

/** Without an answer the card shows what was done on this page. */
export async function readActivity(job: JobRecord): Promise<void> {
  const since = Date.now() - ON_ITS_WAY_MS
  try {
    const rows = rowsOf(
      await db
        .from('activity_log')
        .select('created_at,actor_name,message')
        .eq('entity', 'job')
        .eq('entity_id', job.id)
        .order('created_at', { ascending: false })
        .limit(MAX_LINES),
    )
    const entries = rows.map(({ created_at, actor_name, message }) => ({
      message: message.replace(ABOUT_JOB, ''),
      user: actor_name || 'Someone',
      date: new Date(created_at),
    }))
    const own = job.auditLog ?? []
    const newer = own.filter(
      ({ date, message }) => date.getTime() >= since && !entries.some((entry) => entry.message === message),
    )
    stored.set(job, { entries, newer: newer.reverse(), compared: own.length })
    changed()
  } catch (error) {
    console.warn('[Activity] not read:', error)
    askAgain(error, readShown)
  }
}
