/*
 * Lets a gift card pay for a job, as a panel that the payment dialog drives through `PanelForm`.
 * Showing it clears the last choice, reads the usable cards and picks the first; drawing,
 * validating and submitting then work from the same local variables. Submitting checks the job
 * again before it redeems, and hands the applied amount back to the dialog.
 */
import { html, nothing } from 'lit-html'
import { canDo } from '../business/person.ts'
import { latest } from '../platform/latest.ts'
import { num } from '../rules/values/cents.ts'
import { formatMoney } from '../rules/values/locale.ts'
import { newId } from '../rules/values/new-id.ts'
import { field } from '../ui/sheet/edit-sheet.ts'
import { type Collecting, checkBefore, type PanelForm } from './collecting.ts'
import { cardLabel, type UsableCard, usableCards } from './gift-choice.ts'
import { redeemGiftCard } from './money-calls.ts'
import { moveMoney } from './write.ts'

/** Pays from one of the customer's gift cards, or from the one whose code is typed. */
export function giftCardPanel(collecting: Collecting): PanelForm {
  // The dialog makes one payment, however often it is tried.
  const id = newId()
  const reading = latest()
  // Null while the cards are being read. An empty list also stands for a read that failed, since
  // `usableCards` then answers none.
  let cards: UsableCard[] | null = null
  /** Empty for a card whose code is typed. */
  let giftCardId = ''
  let code = ''

  function choose(id: string): void {
    giftCardId = id
    const card = cards?.find((one) => one.id === id)
    if (card) collecting.limitTo?.(num(card.balance))
    collecting.redraw()
  }

  function choices(): [string, string][] {
    if (!cards) return [['', 'Loading…']]
    const another = cards.length
      ? 'Another card (type the code)'
      : canDo('giftcards', 'view')
        ? 'No cards on file — type the code'
        : 'Type the code'
    return [...cards.map((card): [string, string] => [card.id, cardLabel(card)]), ['', another]]
  }

  return {
    submitLabel: 'Pay with Gift Card',
    draw: () => html`
      ${field({
        id: 'rp-gift-card',
        label: 'Gift card',
        value: giftCardId,
        options: choices(),
        onInput: choose,
      })}
      ${
        giftCardId || !cards
          ? nothing
          : field({
              id: 'rp-gift-code',
              label: 'Or type a code',
              value: code,
              attrs: { placeholder: 'XXXX-XXXX-XXXX', autocomplete: 'off', spellcheck: 'false', maxlength: 40 },
              onInput: (typed) => {
                code = typed
              },
            })
      }
    `,
    async shown() {
      const isCurrent = reading()
      cards = null
      giftCardId = ''
      code = ''
      collecting.redraw()
      const usable = await usableCards(collecting.jobId)
      // A slow answer to an earlier showing must not replace the cards and the choice of a later
      // one.
      if (!isCurrent()) return
      cards = usable
      choose(cards[0]?.id ?? '')
    },
    // The code field isn't drawn while the cards load, so until then the message belongs to the
    // list.
    validate: () => ({
      [cards ? 'rp-gift-code' : 'rp-gift-card']: giftCardId || code.trim() ? '' : 'Pick a gift card or type its code.',
    }),
    async submit() {
      // The dialog counts cents, the redemption takes dollars: 8050 becomes 80.5. Amount and card
      // are fixed before the first wait, so input during the checks doesn't change them.
      const amount = Number(collecting.cents) / 100
      const gift = giftCardId ? { giftCardId } : { code }
      await checkBefore(collecting)
      const { jobId, sheet } = collecting
      const charges = collecting.receipt?.().adjustments
      const applied = await moveMoney(jobId, () => redeemGiftCard(jobId, { id, amount, charges, ...gift }), sheet)
      collecting.took?.({ id, amount: applied, method: 'Gift card', reference: '' })
      return `Gift card payment of ${formatMoney(applied)} recorded.`
    },
  }
}
