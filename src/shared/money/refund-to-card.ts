/*
 * Draws the card part of a refund dialog, checks its input and sends the refund. What the person
 * enters is kept in `cents`, `mode` and `reason`, from which `draw`, `validate` and `refund` all
 * work. `refund` relies on `validate` having passed. It first compares the card with the database,
 * and if that changed, the form takes over the new state and the attempt stops before money moves.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { refreshJob } from '../business/jobs.ts'
import { findJob } from '../business/store.ts'
import { balanceDue, surplus } from '../rules/money/job-balance.ts'
import type { Refundable } from '../rules/money/refundable.ts'
import { toCents } from '../rules/values/cents.ts'
import { newId } from '../rules/values/new-id.ts'
import { moneyField, type Typed } from '../ui/fields/amount-fields.ts'
import { segmented } from '../ui/fields/segmented.ts'
import { showToast } from '../ui/layers/toast.ts'
import { field, type SheetHandle } from '../ui/sheet/edit-sheet.ts'
import { type CardRefund, refundCard } from './money-calls.ts'
import { type GiftPayment, readRefundable } from './refund-choice.ts'
import { type MoneyError, moveMoney } from './write.ts'

type CardPayment = NonNullable<Refundable<GiftPayment>['card']>

/**
 * `label` names the choice in the form; `done` ends the success message after the refund.
 */
const MODES = {
  lower_price: {
    label: 'Lower the price',
    done: 'the job price was lowered',
  },
  owed_again: {
    label: 'Customer still owes it',
    done: 'the customer owes it again',
  },
}

/** How an app words it. */
export interface RefundTexts {
  money: (amount: number) => string
  left: string
  help: Record<CardRefund['mode'], string>
}

/** The part of the refund dialog that gives money back to the card which paid. */
export class CardRefundForm {
  private cents: Typed
  private mode: CardRefund['mode'] = 'lower_price'
  private reason = ''
  /**
   * One id for the life of the form: pressing again after a lost answer repeats the same refund
   * instead of asking for a second one.
   */
  private readonly id = newId()

  constructor(
    private readonly jobId: string,
    private card: CardPayment,
    private readonly texts: RefundTexts,
    private readonly redraw: () => void,
  ) {
    // The field starts with all that is left: 80.50 becomes 8050 cents.
    this.cents = toCents(card.left)
  }

  draw(): TemplateResult {
    const { amount, left } = this.card
    const { money } = this.texts
    return html`<div class="es-part">
      <p>
        Original Payment <strong>${money(amount)}</strong>${left < amount ? ` · ${money(left)} ${this.texts.left}` : ''}
      </p>
      ${moneyField({
        id: 'rfa-amount',
        label: 'Amount to Refund',
        cents: this.cents,
        onInput: (cents) => {
          this.cents = cents
        },
      })}
      ${this.isCancelled ? html`<p class="fld-help">The job is cancelled: its price stays, and nothing is due.</p>` : this.choice()}
      ${field({
        id: 'rfa-reason',
        label: 'Reason (required)',
        value: this.reason,
        attrs: { placeholder: 'Why is this being refunded?', autocomplete: 'off', maxlength: 500 },
        onInput: (reason) => {
          this.reason = reason
        },
      })}
    </div>`
  }

  private choice(): TemplateResult {
    const { money, help } = this.texts
    // The job is read from the store at each drawing, so the amounts in the help texts follow its
    // current state.
    const due = balanceDue(findJob(this.jobId) ?? {})
    return html`<div class="fld">
      <span class="fld-label">What happens to the job</span>
      ${segmented<CardRefund['mode']>({
        label: 'What happens to the job',
        segments: [
          { value: 'lower_price', label: MODES.lower_price.label },
          { value: 'owed_again', label: MODES.owed_again.label },
        ],
        value: this.mode,
        onPick: (mode) => {
          this.mode = mode
          this.redraw()
        },
      })}
      <p class="fld-help" role="status">${
        this.mode === 'lower_price' && due > 0
          ? `Goodwill, a complaint or a cancellation. The job price goes down by the refund (tax too), and ${money(due)} stays due.`
          : help[this.mode]
      }</p>
      ${
        this.mode === 'lower_price' && this.overpaid > 0
          ? html`<p class="fld-help">${money(this.overpaid)} was paid above the price. It goes back first and leaves the price as it is.</p>`
          : nothing
      }
    </div>`
  }

  /** Restored, it costs what it did. */
  private get isCancelled(): boolean {
    return findJob(this.jobId)?.status === 'Cancelled'
  }

  private get overpaid(): number {
    return surplus(findJob(this.jobId) ?? {})
  }

  validate() {
    // An empty text means no problem. Zero and anything that isn't a number fail the comparison
    // and get the message.
    return {
      'rfa-amount': Number(this.cents) > 0 ? '' : 'Please enter a valid refund amount.',
      'rfa-reason': this.reason.trim() ? '' : 'A reason is required.',
    }
  }

  async refund(sheet: SheetHandle): Promise<void> {
    // `isCancelled` is read before the first await, so the mode that is sent and the closing
    // message rest on the same state of the job.
    const { id, cents, reason, jobId, isCancelled } = this
    // A cancelled job shows no choice, but `mode` still holds its preset of lowering the price. It
    // is overruled here because that price stays.
    const mode = isCancelled ? 'owed_again' : this.mode
    const amount = Number(cents) / 100
    await this.checkLeft()
    const { card } = this
    // Worked out before sending, since the refund itself uses up the surplus. With 30 overpaid,
    // refunding 20 keeps the price; afterwards only 10 would be left over and the same test would
    // fail.
    const keepsPrice = mode === 'lower_price' && amount <= this.overpaid
    const refund = { id, payment_id: card.id, amount, left: card.left, reason, mode }
    const send = () => refundCard(jobId, refund)
    const { warning, mode: applied } = await moveMoney(jobId, send, sheet).catch(async (error: MoneyError) => {
      // Somebody else may have been faster.
      if (error.answered) await this.checkLeft()
      // Passed on when the card is unchanged, or when nobody knows what became of the refund.
      // After a refusal, a change found by `checkLeft` throws its own message instead.
      throw error
    })
    if (warning) showToast(warning, 'error')
    else {
      // The last case words the mode that the answer reports, which need not be the one asked for.
      const outcome = isCancelled
        ? 'nothing is due on the cancelled job'
        : keepsPrice
          ? 'it was paid above the price'
          : MODES[applied].done
      showToast(`Refunded ${this.texts.money(amount)} — ${outcome}.`, 'success')
    }
  }

  /** Another console may have refunded it since the dialog opened. */
  private async checkLeft(): Promise<void> {
    const { card } = await readRefundable(this.jobId)
    // Without a card there is nothing to compare, so the attempt goes on and the answer to the
    // refund decides.
    if (!card || (card.id === this.card.id && card.left === this.card.left)) return
    this.card = card
    // A typed amount survives if it still fits: with 50 left, 80 is cut to 5000 cents, while 20
    // stays at 2000.
    this.cents = Math.min(Number(this.cents), toCents(card.left))
    this.redraw()
    refreshJob(this.jobId)
    // Throwing keeps `refund` from sending: the person has to see the new amount and press again.
    throw new Error('Money went back on this job meanwhile. Check what is left, then try again.')
  }
}
