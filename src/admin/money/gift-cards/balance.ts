/*
 * Opens the same kind of sheet for three changes to a card's money: correcting the balance,
 * refunding a sale and voiding. The exported functions only describe their change; openChange
 * turns that into fields, checks, a request and a toast. Saving goes through moveMoney to
 * askForCard, which reads the cards again, so after a failure the sheet can show the present
 * balance and be saved once more.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { fmt, fmtText } from '../../../shared/business/money.ts'
import { awaitMove } from '../../../shared/money/money-sheet.ts'
import { moveMoney } from '../../../shared/money/write.ts'
import { toCents } from '../../../shared/rules/values/cents.ts'
import { formatMoney } from '../../../shared/rules/values/locale.ts'
import { newId } from '../../../shared/rules/values/new-id.ts'
import { moneyField, type Typed } from '../../../shared/ui/fields/amount-fields.ts'
import { showToast } from '../../../shared/ui/layers/toast.ts'
import * as TovrenaEditSheet from '../../../shared/ui/sheet/edit-sheet.ts'
import { askForCard, findCard, type GiftCard } from './cards.ts'
import { loadSales } from './sales.ts'

/** What an Owner or a Manager does with the money on a card. */

interface Change {
  title: string
  saveLabel: string
  intro: (card: GiftCard) => TemplateResult
  /** What follows from the amount, as far as it is typed. */
  outcome?: (card: GiftCard, cents: number) => string
  action: 'adjust' | 'refund_sale' | 'void'
  amount?: { label: string; placeholder?: string; signed?: boolean; cents?: number }
  hasReason?: boolean
  /** What to tell when it is done. */
  done: (answer: Record<string, unknown>) => string
}

function openChange(
  card: GiftCard,
  { title, saveLabel, intro, outcome, action, amount, hasReason, done }: Change,
): void {
  // Made once per opened sheet, not per attempt: whoever saves again after a failure sends the
  // same id.
  const id = newId()
  // Null stands for nothing typed yet; only a change that brings its own amount starts with a
  // number.
  const form = { cents: (amount?.cents ?? null) as Typed, reason: '' }
  let shown = card
  const sheet = TovrenaEditSheet.open({
    title,
    saveLabel,
    body: () => html`<p>${intro(shown)}</p>
      ${
        amount
          ? moneyField({
              id: 'gc-change',
              ...amount,
              cents: form.cents,
              onInput: (cents) => {
                form.cents = cents
                if (outcome) sheet.redraw()
              },
            })
          : nothing
      }
      ${outcome ? html`<p role="status">${outcome(shown, Number(form.cents) || 0)}</p>` : nothing}
      ${
        hasReason
          ? TovrenaEditSheet.field({
              id: 'gc-reason',
              label: 'Reason',
              value: form.reason,
              attrs: { maxlength: 200, autocomplete: 'off' },
              onInput: (reason) => {
                form.reason = reason
              },
            })
          : nothing
      }`,
    // Zero is refused like an empty field, while a negative amount passes. A change without an
    // amount has nothing to check here.
    validate: () => ({ 'gc-change': !amount || form.cents ? '' : 'Enter an amount.' }),
    onSave: async (sheet) => {
      // The form counts in cents and the request in whole units: -1000 is sent as -10. Spreading
      // an undefined or false value adds no key, so a void carries no amount and a refund no
      // reason.
      const fields = {
        ...(amount && { amount: Number(form.cents) / 100 }),
        ...(hasReason && { reason: form.reason.trim() }),
      }
      // With the balance that the person decided on: the server refuses a refund when it is another one by now.
      const ask = () => askForCard(card, action, { id, balance: shown.balance, ...fields })
      try {
        showToast(done(await moveMoney(card.id, ask, sheet)), 'success')
      } catch (error) {
        // Unless no answer came at all, askForCard has waited for a new read, up to its time
        // limit, before the error gets here. The list may therefore hold a newer balance than the
        // sheet.
        const now = findCard(card.id)
        // Say 5000 was filled in and the balance has dropped to 30.00: an untouched 5000 becomes
        // 3000, but a typed 2000 stays. The filled-in amount is updated along with the form, so
        // that the comparison still works after another failure.
        if (now) {
          // What was filled in for the person follows; what they typed stays.
          if (amount?.cents === form.cents) form.cents = amount.cents = toCents(now.balance)
          // The next attempt sends this balance, so it has to be the one that the person now sees.
          shown = now
          sheet.redraw()
        }
        // Passed on so that onSave rejects; swallowing it would make a failed move look like a
        // finished one.
        throw error
      }
    },
  })
  awaitMove(card.id, sheet)
}

export const adjustBalance = (card: GiftCard) =>
  openChange(card, {
    title: 'Adjust balance',
    saveLabel: 'Save change',
    intro: (card) => html`Current balance: <strong>${fmt(card.balance)}</strong>. Use a minus sign to take money off.`,
    action: 'adjust',
    amount: { label: 'Change', placeholder: '25.00 or -10.00', signed: true },
    hasReason: true,
    done: ({ balance }) => `New balance ${fmtText(balance)}.`,
  })

export const refundSale = (card: GiftCard) =>
  openChange(card, {
    title: 'Refund & void',
    saveLabel: 'Refund & void',
    intro: ({ initial_amount, balance }) => html`
      The money goes back to the buyer's card through Square and this gift card stops working. Already used:
      <strong>${formatMoney(initial_amount - balance)}</strong>.
    `,
    // With a balance of 50.00 and 3000 typed, 2000 cents are left and the text names 20.00. An
    // empty field counts as 0, so the whole balance is named; a refund of everything gives no
    // text.
    outcome: ({ balance }, cents) => {
      const lost = toCents(balance) - cents
      return lost > 0 ? `The other ${formatMoney(lost / 100)} on the card is cancelled (no refund).` : ''
    },
    action: 'refund_sale',
    amount: { label: 'Refund amount', cents: toCents(card.balance) },
    // The sales are read again in the background; the toast doesn't wait for them.
    done: ({ refunded }) => {
      void loadSales()
      return `Refunded ${formatMoney(refunded)} and voided the card.`
    },
  })

export const voidCard = (card: GiftCard) =>
  openChange(card, {
    title: 'Void eGift Card',
    saveLabel: 'Void card',
    intro: (card) =>
      html`A void card can't be used again. Its remaining ${fmt(card.balance)} is cancelled (no refund).`,
    action: 'void',
    hasReason: true,
    done: () => 'eGift card voided.',
  })
