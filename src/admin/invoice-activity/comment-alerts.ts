import { html, type TemplateResult } from 'lit-html'
import { formatEventTime } from '../../shared/business/formats.ts'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { screens } from '../../shared/business/screens.ts'
import { JOBS, UNREAD_COMMENTS, type UnreadComment } from '../../shared/business/store.ts'
import * as TovrenaShell from '../../shared/shell/shell.ts'
import { alertContent } from '../core/slots/alert-content.ts'

export function jobForInvoice(invoiceId: string): JobRecord | undefined {
  return JOBS.find((job) => job.invoiceHistory.some(({ id }) => id === invoiceId))
}

/** The jobs with unread comments, the latest written about first; each with its comments from the oldest on. */
function commentsByJob(comments: readonly UnreadComment[]): [JobRecord, UnreadComment[]][] {
  if (!comments.length) return []
  const jobOf = new Map(JOBS.flatMap((job) => job.invoiceHistory.map(({ id }) => [id, job])))
  const groups = new Map<JobRecord, UnreadComment[]>()
  for (const comment of comments) {
    const job = jobOf.get(comment.invoice_id)
    if (job) groups.set(job, [...(groups.get(job) ?? []), comment])
  }
  const newest = (group: UnreadComment[]) => Date.parse(group.at(-1)!.created_at)
  return [...groups].sort(([, a], [, b]) => newest(b) - newest(a))
}

export const commentAlerts = () => commentsByJob(UNREAD_COMMENTS).map(([job, comments]) => alert(job, comments))

function alert(job: JobRecord, comments: UnreadComment[]): TemplateResult {
  const last = comments.at(-1)!
  const open = () => {
    TovrenaShell.closeAll(true)
    screens.openJob?.(job.id)
  }
  const count = comments.length > 1 ? ` (${comments.length})` : ''
  return html`<button type="button" class="entry bell-comment" data-comment-job=${job.id} @click=${open}>
    ${alertContent({
      icon: 'message',
      title: `${last.author_name || 'Customer'} commented${count} · Job #${job.jobNumber}`,
      text: last.body,
      at: last.created_at,
      when: formatEventTime(last.created_at),
    })}
  </button>`
}
