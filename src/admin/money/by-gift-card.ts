/*
 * Registers the gift card panel, which pays with one of the customer's cards or with a typed code.
 * Each showing starts afresh and loads the usable cards, and the first is chosen beforehand. An
 * empty giftCardId means the code counts, and the fields, the validation and the payment all go by
 * that.
 */
import { html, nothing } from 'lit-html'
import { findJob } from '../../shared/business/store.ts'
import { cardLabel, type UsableCard, usableCards } from '../../shared/money/gift-choice.ts'
import { redeemGiftCard } from '../../shared/money/money-calls.ts'
import { rowIds } from '../../shared/money/write.ts'
import { latest } from '../../shared/platform/latest.ts'
import { formatMoney } from '../../shared/rules/locale.ts'
import { field } from '../../shared/ui/edit-sheet.ts'
import { checkBefore } from './by-hand.ts'
import { type Collecting, type PanelForm, providePanel } from './panels.ts'

providePanel({ key: 'Gift card', label: 'Gift card', icon: 'gift', order: 50, open: byGiftCard })

function byGiftCard(collecting: Collecting): PanelForm {
  const ids = rowIds()
  const reading = latest()
  // Null while loading, an empty list when the customer has none.
  let cards: UsableCard[] | null = null
  /** Empty for a card whose code is typed. */
  let giftCardId = ''
  let code = ''

  // The last option has an empty value and leads to the code field: two cards give three options.
  // While loading, that empty value belongs to the only option.
  function choices(): [string, string][] {
    if (!cards) return [['', 'Loading…']]
    const another = cards.length ? 'Another card (type the code)' : 'No cards on file — type the code'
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
        onInput: (id) => {
          giftCardId = id
          collecting.redraw()
        },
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
      // Cleared and redrawn before the wait, so the choice from an earlier showing is not offered
      // meanwhile.
      cards = null
      giftCardId = ''
      code = ''
      collecting.redraw()
      const usable = await usableCards(findJob(collecting.jobId)?.customerId ?? null)
      // A later showing has started its own reading, and this answer must not overwrite it.
      if (!isCurrent()) return
      cards = usable
      // Without cards this stays empty, which brings up the code field.
      giftCardId = cards[0]?.id ?? ''
      collecting.redraw()
    },
    // The message goes to a field that is on screen: the code field exists only after loading, so
    // until then it is put on the list. Nothing is chosen while loading, so submitting then fails
    // here.
    validate: () => ({
      [cards ? 'rp-gift-code' : 'rp-gift-card']: giftCardId || code.trim() ? '' : 'Pick a gift card or type its code.',
    }),
    async submit() {
      // The call takes dollars: 2550 cents become 25.5.
      const amount = Number(collecting.cents) / 100
      // A chosen card wins, even when a code typed earlier is still held.
      const gift = giftCardId ? { giftCardId } : { code }
      // Made from the amount and the card or code together, and used both for the check and for
      // the payment.
      const id = ids([amount, gift])
      await checkBefore(collecting, id)
      const applied = await redeemGiftCard(collecting.jobId, { id, amount, ...gift })
      // Tells the amount that came back, not the one asked for.
      return `Gift card payment of ${formatMoney(applied)} recorded.`
    },
  }
}
