/*
 * Loads a job together with what can be refunded on it, then opens a sheet if there is a card
 * payment, or else says in a toast why not. The sheet leaves drawing, validating and refunding to
 * a CardRefundForm, which in turn asks the sheet to redraw.
 */
import { loadJob } from '../../shared/business/jobs.ts'
import { awaitMove } from '../../shared/money/money-sheet.ts'
import { readRefundable } from '../../shared/money/refund-choice.ts'
import { CardRefundForm } from '../../shared/money/refund-to-card.ts'
import { latest } from '../../shared/platform/latest.ts'
import { showToast } from '../../shared/ui/layers/toast.ts'
import * as TovrenaEditSheet from '../../shared/ui/sheet/edit-sheet.ts'
import { formatCurrency } from '../format.ts'

const TEXTS = {
  money: formatCurrency,
  left: 'left',
  help: {
    lower_price: 'Goodwill, a complaint or a cancellation. The job price goes down by the refund and nothing is due.',
    owed_again: 'Wrong card or a double charge. The refunded amount is due again.',
  },
}

/**
 * Shared by all calls, so that asking for a second job while the first still loads makes the first
 * one outdated.
 */
const opening = latest()

/** Gives money back to the card that paid. What was paid in another way goes back at the office. */
export async function openRefund(jobId: string): Promise<void> {
  const isCurrent = opening()
  try {
    // Somebody else may have refunded meanwhile.
    const [job, { card }] = await Promise.all([loadJob(jobId), readRefundable(jobId)])
    // An overtaken call ends without a sheet or a toast; its failure is only logged.
    if (!isCurrent()) return
    if (card) openSheet(jobId, card)
    else {
      const hasInvoice = job.invoiceHistory.length > 0
      showToast(hasInvoice ? 'No completed Square payment found to refund.' : 'No invoice found for this job.', 'error')
    }
  } catch (error) {
    console.warn('[Refund] Failed to load payment info:', error)
    if (isCurrent()) showToast('Could not load payment info for refund.', 'error')
  }
}

function openSheet(jobId: string, card: ConstructorParameters<typeof CardRefundForm>[1]): void {
  // The callback names a sheet that the next statement creates, so the form must not ask for a
  // redraw while it is being constructed.
  const form = new CardRefundForm(jobId, card, TEXTS, () => sheet.redraw())
  const sheet = TovrenaEditSheet.open({
    title: 'Refund Payment',
    saveLabel: 'Confirm Refund',
    busyLabel: 'Processing...',
    body: () => form.draw(),
    validate: () => form.validate(),
    onSave: (sheet) => form.refund(sheet),
  })
  awaitMove(jobId, sheet)
}
