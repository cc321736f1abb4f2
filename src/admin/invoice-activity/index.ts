import { onNewRows } from '../../shared/business/feeds.ts'
import { UNREAD_COMMENTS } from '../../shared/business/store.ts'
import { loadUnreadComments } from '../../shared/business/unread-comments.ts'
import type { Row } from '../../shared/platform/database.ts'
import { inBackground } from '../../shared/ui/layers/on-demand.ts'
import { showToast } from '../../shared/ui/layers/toast.ts'
import { whenEntered } from '../core/entry.ts'
import { provideAlerts } from '../core/slots/alerts.ts'
import { providePageParts } from '../core/slots/page-parts.ts'
import { commentAlerts, jobForInvoice } from './comment-alerts.ts'
import { handleIncomingPaymentEvent } from './payment-events.ts'
import { isShown } from './shown-job.ts'

const jobExtras = inBackground(() => import('./job-extras.ts'))

/** What customers do on the page of their invoice: they open it, pay, sign and write. */
export function install(): void {
  provideAlerts({
    id: 'comment-alerts',
    title: 'New Customer Comments',
    ids: () => UNREAD_COMMENTS.map(({ id }) => id),
    cards: commentAlerts,
  })
  providePageParts(() => import('./page-parts.ts'))
  whenEntered(() => {
    onNewRows('tovrena-payment-events', 'payment_events', handleIncomingPaymentEvent)
    onNewRows('tovrena-invoice-comments', 'invoice_comments', handleComment, loadUnreadComments)
  })
}

function handleComment({ invoice_id, author, author_name }: Row<'invoice_comments'>): void {
  const job = jobForInvoice(invoice_id)
  const open = job !== undefined && isShown(job)
  if (author === 'customer') {
    const about = job ? ` · Job #${job.jobNumber}` : ''
    showToast(`New comment from ${author_name || 'a customer'}${about}`, 'success')
    if (!open) void loadUnreadComments()
  }
  if (open) void jobExtras().then((code) => code?.refreshExtras(job))
}
