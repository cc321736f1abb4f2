/*
 * Lists the gift card payments of a job inside the refund dialog, each with a button that gives it
 * back. A press goes through the dialog's run callback to giveBack, which makes the call, tells
 * the result and takes the payment off the open list. The dialog has to draw again afterwards, as
 * nothing here does so. Whether a card is closed decides the wording, while the answer to the call
 * decides what is reported.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { formatShortDate } from '../../../shared/business/formats.ts'
import { returnToGiftCard } from '../../../shared/money/money-calls.ts'
import type { GiftPayment } from '../../../shared/money/refund-choice.ts'
import { whyClosed } from '../../../shared/rules/money/gift.ts'
import * as TovrenaTZ from '../../../shared/rules/time/tz.ts'
import { formatMoney } from '../../../shared/rules/values/locale.ts'
import { newId } from '../../../shared/rules/values/new-id.ts'
import { showToast } from '../../../shared/ui/layers/toast.ts'
import { row, rows } from '../../../shared/ui/lists/row.ts'
import { busyClick } from '../../../shared/ui/page/busy.ts'

interface Return {
  /** The id of the payment that the return becomes, however often it is tried. */
  id: string
  from: GiftPayment
}

/** The part of the refund dialog that gives payments back to their gift cards. */
export class GiftReturns {
  /**
   * The payments not yet given back. It only shrinks, and both the drawing and areDone follow from
   * it.
   */
  private open: Return[]

  constructor(
    private readonly jobId: string,
    payments: readonly GiftPayment[],
    /** Has the dialog do it, one at a time. */
    private readonly run: (giveBack: () => Promise<void>) => Promise<void>,
  ) {
    // The ids are made here and not on the press, so a second try after a failure sends the same
    // id and can be recognised as the same return.
    this.open = payments.map((from) => ({ id: newId(), from }))
  }

  /**
   * Also true from the start when the job has no gift card payments, in which case draw shows
   * nothing.
   */
  get areDone(): boolean {
    return !this.open.length
  }

  draw(): TemplateResult | typeof nothing {
    if (this.areDone) return nothing
    // An empty reason means that the card can still take the money. With one usable and one
    // expired card, both help texts appear; if all are closed, the one about the balance is left
    // out.
    const isClosed = ({ from }: Return) => whyClosed(from.gift_cards, TovrenaTZ.businessDay()) !== ''
    return html`<div class="es-part">
      <h3>Gift card payments</h3>
      ${rows(this.open.map((one) => this.line(one)))}
      ${this.open.every(isClosed) ? nothing : html`<p class="fld-help">The amount goes back to the gift card balance.</p>`}
      ${this.open.some(isClosed) ? html`<p class="fld-help">From a void or expired card it becomes the customer's store credit.</p>` : nothing}
    </div>`
  }

  private line(one: Return): TemplateResult {
    const { gift_cards: card, created_at, amount } = one.from
    const closed = whyClosed(card, TovrenaTZ.businessDay())
    // The last four characters of the code tell cards of the same name apart. If the card is gone,
    // "Gift card" stands alone.
    const name = [card?.name || 'Gift card', card?.code.slice(-4)].filter(Boolean).join(' · ')
    // The sign is turned round, so an amount of -25 reads as 25 to give back. The reason is empty
    // for a usable card and is filtered out below.
    const facts = [formatShortDate(new Date(created_at)), formatMoney(-amount), closed]
    return row({
      title: name,
      sub: facts.filter(Boolean).join(' · '),
      group: name,
      actions: html`<button type="button" class="btn" @click=${busyClick(() => this.run(() => this.giveBack(one)))}>
        ${closed ? 'Return as credit' : 'Return to card'}
      </button>`,
    })
  }

  private async giveBack(one: Return): Promise<void> {
    // If this throws, the payment stays in the open list with its id, and its button can be
    // pressed again.
    const { returned, asCredit } = await returnToGiftCard(this.jobId, { id: one.id, redemptionId: one.from.id })
    // Taken from the answer and not from the button's label, because the card may have closed
    // since the line was drawn.
    const where = asCredit ? "kept as the customer's store credit" : 'returned to the gift card'
    showToast(`${formatMoney(returned)} ${where}.`, 'success')
    // Compared by object, so exactly the pressed line goes.
    this.open = this.open.filter((other) => other !== one)
  }
}
