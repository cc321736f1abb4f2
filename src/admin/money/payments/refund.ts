/*
 * Opens the refund dialog for a job, after reading the job and what can be refunded on it afresh.
 * If nothing can be, a message says why and no dialog opens. Otherwise one sheet holds up to two
 * independent parts: gift card payments, each returned by its own button, and a card refund that
 * the sheet's save button confirms. Both parts redraw the shared sheet when their state changes.
 */
import { html } from 'lit-html'
import { loadJob } from '../../../shared/business/jobs.ts'
import type { JobRecord } from '../../../shared/business/records/job.ts'
import { awaitMove, moving } from '../../../shared/money/money-sheet.ts'
import { type GiftPayment, readRefundable } from '../../../shared/money/refund-choice.ts'
import { CardRefundForm } from '../../../shared/money/refund-to-card.ts'
import { latest } from '../../../shared/platform/latest.ts'
import { totalPaid } from '../../../shared/rules/money/job-balance.ts'
import type { Refundable } from '../../../shared/rules/money/refundable.ts'
import { formatMoney } from '../../../shared/rules/values/locale.ts'
import { showToast } from '../../../shared/ui/layers/toast.ts'
import * as TovrenaEditSheet from '../../../shared/ui/sheet/edit-sheet.ts'
import { GiftReturns } from './refund-to-gift-card.ts'

/** Gives a job's money back: to the card that paid, and to gift cards, never across. */

const TEXTS = {
  money: formatMoney,
  left: 'left to refund',
  help: {
    lower_price:
      'Goodwill, a complaint or a cancellation. The job price goes down by the refund (tax too) and nothing is due.',
    owed_again: 'Wrong card or a double charge. The job shows the refunded amount as due again.',
  },
}

/**
 * Shared by all calls of openRefund, so that each can tell whether a newer one has begun.
 */
const opening = latest()

export async function openRefund(jobId: string): Promise<void> {
  const isCurrent = opening()
  try {
    // Somebody else may have refunded meanwhile.
    const [job, found] = await Promise.all([loadJob(jobId), readRefundable(jobId)])
    // Pressing refund on a second job while the first still loads must not open a sheet for the
    // first.
    if (!isCurrent()) return
    const reason = whyNothing(job, found)
    if (reason) showToast(reason, 'error')
    else openSheet(job, found)
  } catch (error) {
    console.warn('[Refund] Failed to load payment info:', error)
    // An outdated failure is logged but not shown, as the user has moved on to another refund.
    if (isCurrent()) showToast('Could not load payment info for refund.', 'error')
  }
}

/**
 * An empty answer means that there is something to refund. The order matters: the paid total is
 * checked first, so a job with nothing paid gets that reason whatever was found.
 */
function whyNothing(job: JobRecord, { card, giftCards }: Refundable<GiftPayment>): string {
  if (totalPaid(job) <= 0) return 'There is nothing to refund for this job yet.'
  if (card || giftCards.length) return ''
  return job.invoiceHistory.length ? 'No completed Square payment found to refund.' : 'No invoice found for this job.'
}

function openSheet(job: JobRecord, { card, giftCards }: Refundable<GiftPayment>): void {
  // The redraw is wrapped in a function because sheet is declared further down; it must not be
  // called before the sheet has been opened.
  const toCard = card && new CardRefundForm(job.id, card, TEXTS, () => sheet.redraw())
  const toGiftCards = new GiftReturns(job.id, giftCards, async (giveBack) => {
    const work = moving(job.id, async () => {
      // giveBack has to finish first: it shortens the list that both the redraw and areDone read.
      await giveBack()
      sheet.redraw()
      // With two gift card payments and no card form, the first return gives false and the last
      // one undefined. With a card form it is false each time, since the card part may still be
      // wanted.
      return toCard || !toGiftCards.areDone ? false : undefined
    })
    await sheet.run(work, 'saved')
  })
  const sheet = TovrenaEditSheet.open({
    title: 'Refund Payment',
    saveLabel: 'Confirm Refund',
    busyLabel: 'Processing...',
    body: () => html`
      <p><strong>Job #${job.jobNumber}</strong> · ${job.customer.name}</p>
      ${toGiftCards.draw()} ${toCard?.draw()}
    `,
    // Without a card form there is nothing to check or save, and the footer is hidden below, so
    // the gift card buttons are the way to act.
    validate: () => toCard?.validate(),
    onSave: (sheet) => toCard?.refund(sheet),
  })
  sheet.setFooterHidden(!toCard)
  awaitMove(job.id, sheet)
}
