/*
 * Seeds gift cards in different states (unused, partly used, used up, expired, void, bought
 * online), the movements on them and the order behind the online one. Cards go in first with their
 * full amount as balance, then the redemptions, and only then does an update work out the real
 * balances. The amounts in the movements are therefore the one place to change what is left on a
 * card.
 */
import { DEMO_ID } from '../../src/shared/platform/demo-tenant.ts'
import { CUSTOMER, GIFT_CARD, GIFT_CODE, JOB, REDEMPTION, seedId } from './ids.ts'
import { type Calendar, type Database, insert, type Row } from './rows.ts'

export async function seedGiftCards(db: Database, calendar: Calendar): Promise<void> {
  // day is an offset from today, mostly negative. The balance set here is provisional until the
  // update further down.
  const card = (
    key: keyof typeof GIFT_CARD,
    customer: keyof typeof CUSTOMER | null,
    name: string,
    initial_amount: number,
    day: number,
    more: Row = {},
  ): Row => ({
    id: GIFT_CARD[key],
    business_id: DEMO_ID,
    customer_id: customer && CUSTOMER[customer],
    name,
    code: GIFT_CODE[key],
    initial_amount,
    balance: initial_amount,
    created_by: 'Olivia Hart',
    created_at: calendar.past(day, 11),
    ...more,
  })
  await insert(db, 'gift_cards', [
    card('unused', 'siobhan', 'Birthday card', 100, -20, { theme: 'birthday', sent_at: calendar.at(-20, 11.1) }),
    card('partial', 'nora', 'Thank you card', 200, -60, { theme: 'thankyou' }),
    card('used', 'leo', 'Holiday card', 50, -90, { theme: 'holidays' }),
    card('expired', 'ruth', 'Spring raffle', 75, -200, { expires_at: calendar.day(-10) }),
    card('void', 'dale', 'Duplicate card', 50, -30),
    card('deposit', 'marcus', 'Welcome card', 100, -25),
    card('online', null, 'eGift Card', 100, -1, {
      source: 'online',
      theme: 'congratulations',
      recipient_name: 'June Park',
      recipient_email: 'june@example.com',
      purchaser_name: 'Sam Park',
      purchaser_email: 'sam@example.com',
      message: 'Enjoy the new car!',
      sent_at: calendar.past(-1, 11),
      created_by: null,
    }),
  ])

  // Amounts are negative because they are added to the initial amount; a positive one would raise
  // the balance.
  const move = (
    key: keyof typeof REDEMPTION,
    gift: keyof typeof GIFT_CARD,
    day: number,
    amount: number,
    more: Row,
  ) => ({
    id: REDEMPTION[key],
    business_id: DEMO_ID,
    gift_card_id: GIFT_CARD[gift],
    kind: 'redeem',
    place: 'admin',
    amount,
    by_name: 'Olivia Hart',
    created_at: calendar.past(day, 15),
    ...more,
  })
  // Voiding is a movement too: it takes off the full 50, so the void card ends at 0 like a spent
  // one.
  const moves = [
    move('partial', 'partial', -30, -80, {}),
    move('used', 'used', -45, -50, { place: 'pay_page', by_name: null }),
    move('void', 'void', -29, -50, { kind: 'void', note: 'Made twice' }),
    move('deposit', 'deposit', -2, -67.25, { place: 'booking', by_name: null, job_id: JOB.giftDeposit }),
  ]
  await insert(db, 'gift_card_redemptions', moves)
  // Has to run after both inserts. The partial card comes to 200 - 80 = 120 and the deposit card
  // to 100 - 67.25 = 32.75. A card without movements has a null sum, which coalesce turns into 0
  // so that its balance stays whole. The void date is the same day and hour as the void movement.
  await db.exec(`
    update gift_cards card set balance = initial_amount
      + coalesce((select sum(amount) from gift_card_redemptions where gift_card_id = card.id), 0);
    update gift_cards set voided_at = '${calendar.at(-29, 15)}', void_reason = 'Made twice' where id = '${GIFT_CARD.void}';
  `)
  // Repeats the amount, recipient and time of the online card, so a change to one needs the same
  // change to the other.
  await insert(db, 'gift_card_orders', [
    {
      id: seedId(24, 1),
      business_id: DEMO_ID,
      amount: 100,
      recipient_name: 'June Park',
      gift_card_id: GIFT_CARD.online,
      square_payment_id: 'sqp_demo_gift',
      created_at: calendar.past(-1, 11),
    },
  ])
}
