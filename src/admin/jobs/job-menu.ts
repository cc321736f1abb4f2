/*
 * Builds the menu behind the "More actions" button and carries out its reminder. The entries
 * depend on the person's rights, the state of the job and the screens that are there. A reminder
 * reads the job afresh, sends it through `once` and then turns the outcome into an activity entry
 * and a toast.
 */
import { nothing, type TemplateResult } from 'lit-html'
import { logJobActivity } from '../../shared/business/activity-log.ts'
import { isToCome } from '../../shared/business/job-view.ts'
import { loadJob } from '../../shared/business/jobs.ts'
import { once } from '../../shared/business/once.ts'
import { canDo } from '../../shared/business/person.ts'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { screens } from '../../shared/business/screens.ts'
import { NoAnswer } from '../../shared/platform/rows.ts'
import { within } from '../../shared/platform/within.ts'
import type { MenuItem } from '../../shared/ui/layers/menu.ts'
import { menuButton } from '../../shared/ui/layers/menu-button.ts'
import { showToast } from '../../shared/ui/layers/toast.ts'
import { icon } from '../../shared/ui/page/icons.ts'
import { type MailAnswer, mailData, noAddress, sendJobMail } from './job-mail.ts'
import { cancelJob } from './status-bar.ts'

/** What is done less often with a job. */
export function moreButton(job: JobRecord): TemplateResult | typeof nothing {
  const items = jobMenuItems(job)
  if (!items.length) return nothing
  return menuButton({ id: 'jd-more-btn', className: 'btn-icon', label: 'More actions', content: icon('more'), items })
}

/**
 * Each entry is the last link of an `&&` chain, so one that does not apply comes out as `false`,
 * or as `undefined` where its screen is not there.
 */
function jobMenuItems(job: JobRecord): MenuItem[] {
  const mayUpdate = canDo('jobs', 'update')
  const { openInvoice, openReceipt } = screens
  const items: (MenuItem | false | undefined)[] = [
    mayUpdate &&
      !job.undated &&
      job.status !== 'Cancelled' && { label: 'Send Reminder', icon: 'bell', onPick: () => remind(job) },
    openInvoice &&
      canDo('payments', 'view') && { label: 'View Invoice', icon: 'receipt', onPick: () => openInvoice(job.id) },
    mayResendReceipt(job) && { label: 'Resend Receipt', icon: 'send', onPick: () => openReceipt?.(job.id) },
    mayUpdate &&
      job.status !== 'Cancelled' && { label: 'Cancel job', icon: 'ban', danger: true, onPick: () => cancelJob(job) },
  ]
  return items.filter((item) => item !== false && item !== undefined)
}

/**
 * It needs a receipt screen, the right to create payments and at least one payment on the job.
 */
export const mayResendReceipt = (job: JobRecord) =>
  screens.openReceipt !== undefined && canDo('payments', 'create') && job.payments.length > 0

const READ_MS = 10_000

/**
 * Carries a partly sent answer out of `once` as an error, so that it does not count as a finished
 * reminder there.
 */
class SentToSome extends Error {
  /** As of a server that failed in between. */
  readonly status = 502
  constructor(readonly answer: MailAnswer) {
    super()
  }
}

async function remind(known: JobRecord): Promise<void> {
  // Somebody else may have moved it or changed its price, and the customer relies on what the letter says.
  const job = await within(READ_MS, () => loadJob(known.id))
  // Nothing has been sent yet, so this can say plainly that it failed; after the send a missing
  // answer is worded with more care.
  if (!job) return showToast('Failed to send reminder email', 'error')
  if (job.status === 'Cancelled') return showToast('Nobody was reminded: this job was cancelled.', 'error')
  if (!isToCome(job)) return showToast('Nobody was reminded: the time of this job has passed.', 'error')
  // An answer of `failed` with an empty `sentTo` is returned as it is, since nobody has the letter
  // yet.
  const send = async (id: string) => {
    const answer = await sendJobMail(job, 'reminder_24h', id)
    if (answer.outcome === 'unknown') throw new NoAnswer()
    // Those who got it must not get it again with the next try for the others.
    if (answer.outcome === 'failed' && answer.sentTo.length) throw new SentToSome(answer)
    return answer
  }
  // The key contains all that the letter says, so a new price or day makes it a different
  // reminder. With two addresses of which the second fails, `send` throws `SentToSome`, and the
  // catch takes the answer with the one address back out of it. Any other error becomes null.
  const answer = await once(['reminder', job.id, mailData(job)], send).catch((error) =>
    error instanceof SentToSome ? error.answer : null,
  )
  if (!answer) return showToast('No answer. The reminder may have been sent.', 'error')
  const { outcome, sentTo } = answer
  // This comes before the outcome is looked at, so a partly failed reminder still leaves the
  // addresses it reached in the activity.
  if (sentTo.length) logJobActivity(job, `Reminder sent — to ${sentTo.join(', ')}`)
  if (outcome === 'sent') showToast('Reminder email sent', 'success')
  else if (outcome === 'nobody') showToast(`Nobody was reminded: ${noAddress(job)}`, 'error')
  else if (outcome === 'off') showToast('Reminder emails are switched off for this business.', 'error')
  else showToast('Failed to send reminder email', 'error')
}
