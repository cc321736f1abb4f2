/*
 * Sells a gift card: it checks the product, the amount and the mail addresses, charges the bank
 * card, stores the gift card with its order and mails it. The checks come before the charge, so a
 * mistyped address costs the buyer nothing. The mail comes last because it needs the stored card.
 */
import { validateAmount } from '../../../src/shared/rules/money/gift.ts'
import { num } from '../../../src/shared/rules/values/cents.ts'
import { type Call, Refusal } from '../../functions/call.ts'
import { businessOf } from '../../functions/lib/business.ts'
import { mailAddress, text } from '../../functions/lib/fields.ts'
import { giftCard, type MailedGiftCard } from '../../functions/lib/letters.ts'
import { tellByMail } from '../../functions/lib/mail.ts'
import { rowOf } from '../../functions/lib/rows.ts'
import { payByCard } from '../../functions/lib/square.ts'

interface Product {
  business_id: string
  name: string
  is_active: boolean
  fixed_amounts: number[]
  allow_custom: boolean
  min_amount: number | null
  max_amount: number | null
}

/** Somebody buys a gift card on the booking page. */
export async function giftOrder(call: Call) {
  const { body } = call
  const product = await rowOf<Product>(call.db, 'gift_card_products', body.productId)
  // The result is kept until the product is known to be on sale, so a withdrawn product is
  // reported as such and not as a wrong amount.
  const check = validateAmount(product, body.amount)
  if (!product.is_active) throw new Refusal(400, 'This gift card is no longer sold.')
  if (!check.ok) throw new Refusal(400, check.error)
  const amount = num(body.amount)
  const business = await businessOf(call.db, product.business_id)
  const recipient = text(body.recipientName) || null
  const to = body.recipientEmail ? mailAddress(body.recipientEmail) : null
  const buyer = body.purchaserEmail ? mailAddress(body.purchaserEmail) : null
  const paymentId = await payByCard(call, business)

  // One statement stores both rows, so there is no card without its order. The sale part runs
  // although the final select doesn't read it, as Postgres carries out each insert in a with
  // clause. The amount goes in twice: a new card's balance equals its initial amount.
  const { rows } = await call.db.query<{ card: MailedGiftCard & { id: string } }>(
    `with card as (
        insert into gift_cards (business_id, name, initial_amount, balance, source, theme, recipient_name,
          recipient_email, purchaser_name, purchaser_email, message)
        values ($1, $2, $3, $3, 'online', $4, $5, $6, $7, $8, $9)
        returning *
      ), sale as (
        insert into gift_card_orders (business_id, amount, recipient_name, gift_card_id, square_payment_id)
        select business_id, initial_amount, recipient_name, id, $10 from card
      ) select to_jsonb(card) as card from card`,
    [
      business.business_id,
      product.name,
      amount,
      text(body.theme) || 'none',
      recipient,
      to,
      text(body.purchaserName) || null,
      buyer,
      text(body.message) || null,
      paymentId,
    ],
  )
  const card = rows[0]?.card
  // The recipient's address goes first. The buyer is mailed only when there is none, and with
  // neither address the card is stored and nothing is sent.
  if (to && card) {
    const isSent = await tellByMail(call, business, { to, ...giftCard(business, card, call.origin) })
    // Else the office sees that it still has to be sent.
    if (isSent) await call.db.query('update gift_cards set sent_at = now() where id = $1', [card.id])
  } else if (buyer && card) {
    // Whoever names no address for the card hands it over in person.
    const own = { ...card, recipient_name: card.purchaser_name, purchaser_name: null }
    // The copy is made out to the buyer by name and names no giver. The stored card keeps both
    // names, and its sent_at stays empty.
    await tellByMail(call, business, { to: buyer, ...giftCard(business, own, call.origin) })
  }
  return { giftCardId: card?.id }
}
