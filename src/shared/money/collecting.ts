import type { TemplateResult } from 'lit-html'
import { loadJob } from '../business/jobs.ts'
import { findJob } from '../business/store.ts'
import { messageOf } from '../platform/rows.ts'
import { within } from '../platform/within.ts'
import { showToast } from '../ui/toast.ts'
import { type Attempt, openFor } from './attempts.ts'
import type { SignedReceipt } from './money-calls.ts'

/** What both apps' Collect Payment and the ways to pay in it promise each other. */

export interface Took {
  /** Of the payment's row. */
  id: string
  amount: number
  method: string
  reference: string
}

/** What one opening of the dialog collects. The amount is more than 0 whenever a panel is submitted. */
export interface Collecting {
  readonly jobId: string
  /** As typed: null for none, NaN for what is no amount. */
  cents: number | null
  /** Of a payment by hand: a cheque's number, or a card payment that has to be recorded. */
  reference: string
  /** The unfinished card charge that the person chose to go on in spite of. */
  past?: Attempt
  redraw(): void
  /**
   * Reads the job once more, right before money is taken: somebody else, or another tab, may have collected it. Throws when
   * the amounts are other ones now, unless that comes from an earlier try under the same id.
   */
  checkAmounts(id?: string): Promise<void>
  /** For what ends after its press did: tells it, and closes the dialog if that is still open. */
  finish(message: string): void
  /** What the customer signed for this payment. */
  receipt?(): SignedReceipt
  /** Money came in, of which the job doesn't have to know yet. */
  took?(payment: Took): void
  /** No more can be paid in the chosen way, as on a gift card. */
  limitTo?(amount: number): void
  /** Leads to where a card charge is finished: charged again under its id, or recorded by hand. */
  resume(attempt: Attempt): void
}

export interface PanelForm {
  draw(): TemplateResult
  /** Without one the panel has nothing to submit now. */
  submitLabel: string | null
  /** Messages for the ids of fields that are wrong. */
  validate?(): Record<string, string>
  /**
   * Answers what the person is told once it is done, and the dialog closes; null keeps it open. What is thrown stands in
   * the dialog with everything that was typed.
   */
  submit(): Promise<string | null>
  /** The panel is on the page from here on; settles when it has everything that it shows … */
  shown?(): Promise<void>
  /** … until here. */
  left?(): void
}

/** Thrown by a panel that must not take money before the person knows of this card charge. */
export class OpenCharge extends Error {
  constructor(readonly attempt: Attempt) {
    super()
  }
}

/** For money that comes in without the card form: an unfinished card charge may have brought it already. */
export function checkCharges({ jobId, past, reference }: Collecting): void {
  const attempt = openFor(jobId)
  // The record of a card payment that the job doesn't show settles that charge.
  if (attempt && attempt.id !== past?.id && attempt.unrecorded !== reference.trim()) throw new OpenCharge(attempt)
}

const READ_MS = 10_000

/** Reads the job, and throws when the amounts to pay are other ones than before; our own payment may have changed them. */
export async function checkSame(jobId: string, amounts: () => string, id?: string): Promise<void> {
  const before = amounts()
  await within(READ_MS, () => loadJob(jobId))
  const isOurs = findJob(jobId)?.payments.some((payment) => payment.id === id)
  if (isOurs || amounts() === before) return
  throw new Error('What is due on this job has changed meanwhile. Check the amount, then try again.')
}

export async function checkBefore(collecting: Collecting, id: string): Promise<void> {
  await collecting.checkAmounts(id)
  checkCharges(collecting)
}

export const JOB_GONE = 'This job is not on this page any more.'

interface CollectSheet {
  /** Answers whether it closed: nothing takes the place of a payment on its way. */
  leave(): boolean
  /** Leads to the card charge of this job that got no answer, if there is one. */
  offerOpenCharge(): void
}

/** Opens Collect Payment for a job, in place of the one that is open. */
export function collectOpener<More extends unknown[]>(open: (jobId: string, ...more: More) => CollectSheet) {
  let opened: CollectSheet | null = null
  return async (jobId: string, ...more: More): Promise<void> => {
    // Somebody else may have collected meanwhile. Without a connection, what the page knows has to do.
    const reading = loadJob(jobId).then(() => '', messageOf)
    if (!findJob(jobId)) {
      const problem = await reading
      if (!findJob(jobId)) return showToast(problem || JOB_GONE, 'error')
    }
    if (opened?.leave() === false) return
    const sheet = open(jobId, ...more)
    opened = sheet
    void reading.then(() => sheet.offerOpenCharge())
  }
}
