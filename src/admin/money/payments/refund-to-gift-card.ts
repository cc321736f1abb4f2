import { html, nothing, type TemplateResult } from 'lit-html'
import { formatShortDate } from '../../../shared/business/formats.ts'
import { returnToGiftCard } from '../../../shared/money/money-calls.ts'
import type { GiftPayment } from '../../../shared/money/refund-choice.ts'
import { messageOf } from '../../../shared/platform/rows.ts'
import { formatMoney } from '../../../shared/rules/values/locale.ts'
import { newId } from '../../../shared/rules/values/new-id.ts'
import { showToast } from '../../../shared/ui/layers/toast.ts'
import { row, rows } from '../../../shared/ui/lists/row.ts'

interface Return {
  /** The id of the payment that the return becomes, however often it is tried. */
  id: string
  from: GiftPayment
  busy: boolean
}

/** The part of the refund dialog that gives payments back to their gift cards. */
export class GiftReturns {
  private open: Return[]

  constructor(
    private readonly jobId: string,
    payments: readonly GiftPayment[],
    /** Tells that it has to be drawn anew, with what went wrong. */
    private readonly onChange: (error: string) => void,
  ) {
    this.open = payments.map((from) => ({ id: newId(), from, busy: false }))
  }

  get areDone(): boolean {
    return !this.open.length
  }

  get areBusy(): boolean {
    return this.open.some(({ busy }) => busy)
  }

  draw(): TemplateResult | typeof nothing {
    if (this.areDone) return nothing
    const isVoid = ({ from }: Return) => Boolean(from.gift_cards?.voided_at)
    return html`<div class="es-part">
      <h3>Gift card payments</h3>
      ${rows(this.open.map((one) => this.line(one)))}
      ${this.open.every(isVoid) ? nothing : html`<p class="fld-help">The amount goes back to the gift card balance.</p>`}
      ${this.open.some(isVoid) ? html`<p class="fld-help">From a void card it becomes the customer's store credit.</p>` : nothing}
    </div>`
  }

  private line(one: Return): TemplateResult {
    const { gift_cards: card, created_at, amount } = one.from
    const name = [card?.name || 'Gift card', card?.code.slice(-4)].filter(Boolean).join(' · ')
    const facts = [formatShortDate(new Date(created_at)), formatMoney(-amount), card?.voided_at && 'void']
    return row({
      title: name,
      sub: facts.filter(Boolean).join(' · '),
      group: name,
      actions: html`<button
        type="button"
        class="btn"
        aria-busy=${one.busy ? 'true' : nothing}
        @click=${() => this.giveBack(one)}
      >
        ${card?.voided_at ? 'Return as credit' : 'Return to card'}
      </button>`,
    })
  }

  private async giveBack(one: Return): Promise<void> {
    if (one.busy) return
    one.busy = true
    this.onChange('')
    let failure = ''
    try {
      const { returned, asCredit } = await returnToGiftCard(this.jobId, { id: one.id, redemptionId: one.from.id })
      const where = asCredit ? "kept as the customer's store credit" : 'returned to the gift card'
      showToast(`${formatMoney(returned)} ${where}.`, 'success')
      this.open = this.open.filter((other) => other !== one)
    } catch (error) {
      failure = messageOf(error)
    }
    one.busy = false
    this.onChange(failure)
  }
}
