import { html, type TemplateResult } from 'lit-html'
import { loadJob } from '../business/jobs.ts'
import { findJob } from '../business/store.ts'
import { messageOf } from '../platform/rows.ts'
import { within } from '../platform/within.ts'
import { showToast } from '../ui/layers/toast.ts'
import type { SheetHandle } from '../ui/sheet/edit-sheet.ts'
import { type Attempt, attemptText, end, isOpen, openFor } from './attempts.ts'
import type { SignedReceipt } from './money-calls.ts'
import { awaitMove } from './money-sheet.ts'
import { onItsWay } from './write.ts'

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
   * the amounts are other ones now.
   */
  checkAmounts(): Promise<void>
  readonly sheet: Pick<SheetHandle, 'title' | 'setError'>
  /** For what ends after its press did: tells it, and closes the dialog if that is still open. */
  finish(message: string): void
  /** Cents that are to be paid beyond what the job says, because the work turned out otherwise on site. */
  readonly added?: number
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

/** Reads the job, and throws when the amounts to pay are other ones than before. */
export async function checkSame(jobId: string, amounts: () => string): Promise<void> {
  const before = amounts()
  await within(READ_MS, () => loadJob(jobId))
  if (amounts() === before) return
  throw new Error('What is due on this job has changed meanwhile. Check the amount, then try again.')
}

export async function checkBefore(collecting: Collecting): Promise<void> {
  await collecting.checkAmounts()
  checkCharges(collecting)
}

export const JOB_GONE = 'This job is not on this page any more.'

const isCancelled = (jobId: string) => findJob(jobId)?.status === 'Cancelled'

/**
 * Collect Payment of either app: it takes one payment at a time, and none past a card charge whose end nobody knows, unless
 * the person says so.
 */
export abstract class CollectingSheet implements Collecting {
  reference = ''
  past?: Attempt
  protected busy = false
  protected closed = false
  /** The card charge that the person was asked about. */
  private asked: Attempt | null = null
  /** As far as the person knows. */
  private isCancelled: boolean

  constructor(readonly jobId: string) {
    this.isCancelled = isCancelled(jobId)
  }

  abstract cents: number | null
  abstract readonly sheet: SheetHandle
  protected abstract readonly form: PanelForm | null | undefined
  /** What is offered to pay. */
  protected abstract readonly offer: string
  abstract finish(message: string): void
  /** Whether nothing was begun yet, so that an open charge may come first. */
  protected abstract readonly isFresh: boolean

  readonly redraw = (): void => {
    // What ended meanwhile asks nothing any more.
    if (this.asked && !isOpen(this.asked)) this.askAbout(null)
    if (!this.closed) this.sheet?.redraw()
  }

  abstract resume(attempt: Attempt): void

  async checkAmounts(): Promise<void> {
    await checkSame(this.jobId, () => this.offer)
    if (this.isCancelled || !isCancelled(this.jobId)) return
    this.isCancelled = true
    throw new Error('This job was cancelled meanwhile. Try again only if it is to be paid all the same.')
  }

  /** Money that needs no card goes on without the dialog. */
  protected get mayClose(): boolean {
    return !this.busy || onItsWay(this.jobId) !== undefined
  }

  /** Answers whether it closed: nothing takes the place of a payment on its way. */
  leave(): boolean {
    const { mayClose } = this
    if (mayClose) this.sheet.close()
    return mayClose
  }

  /** A payment of this job that nobody answered yet may be the one that is wanted here. */
  awaitOther(): void {
    awaitMove(this.jobId, this.sheet)
  }

  /** Leads to the card charge of this job that got no answer, if there is one. */
  offerOpenCharge(): void {
    const attempt = openFor(this.jobId)
    if (attempt && this.isFresh && !this.closed) this.resume(attempt)
  }

  /** Takes the payment of the chosen panel. Answers as that does, or null while there is something to decide. */
  protected async take(): Promise<string | null> {
    this.busy = true
    this.redraw()
    try {
      return await this.form!.submit()
    } catch (error) {
      if (!(error instanceof OpenCharge)) throw error
      this.askAbout(error.attempt)
      return null
    } finally {
      this.busy = false
      this.redraw()
    }
  }

  private askAbout(attempt: Attempt | null): void {
    this.asked = attempt
    this.sheet.setError(attempt && attemptText(attempt))
  }

  /** For a payment that is another one now. */
  protected dropQuestion(): void {
    if (!this.asked) return
    this.askAbout(null)
    this.redraw()
  }

  /** The buttons of the question, in place of all others; null while there is none. */
  protected questionFoot(): TemplateResult | null {
    const { asked } = this
    if (!asked) return null
    const goOn = () => {
      this.past = asked
      if (!asked.unrecorded) end(asked.id)
      this.askAbout(null)
      void this.sheet.submit()
    }
    const finish = () => {
      this.askAbout(null)
      if (isOpen(asked)) this.resume(asked)
      else this.redraw()
    }
    return html`
      <button type="button" class="btn" @click=${goOn}>Go on anyway</button>
      <button type="button" class="btn btn-primary" @click=${finish}>
        ${asked.unrecorded ? 'Record it by hand' : 'Finish that charge'}
      </button>
    `
  }
}

/** Opens Collect Payment for a job, in place of the one that is open. */
export function collectOpener<More extends unknown[]>(open: (jobId: string, ...more: More) => CollectingSheet) {
  let opened: CollectingSheet | null = null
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
    sheet.awaitOther()
    void reading.then(() => sheet.offerOpenCharge())
  }
}
