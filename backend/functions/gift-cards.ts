/*
 * Answers requests about gift cards, from mailing and correcting them to paying for jobs and
 * giving money back. A handler finds the row concerned, checks the caller's rights in that row's
 * business, and then changes the money through database procedures. The client's id for a move
 * travels along with most of these calls, so a repeat can be recognised. Where several steps must
 * hold together they share one transaction, and a refusal thrown inside it undoes the earlier
 * ones.
 */
import type { Transaction } from '@electric-sql/pglite'
import { normalizeCode } from '../../src/shared/rules/money/gift.ts'
import { num } from '../../src/shared/rules/values/cents.ts'
import { usd } from '../../src/shared/rules/values/usd.ts'
import { as } from '../identity.ts'
import { type Call, Refusal, type ServerFunction } from './call.ts'
import { businessOf } from './lib/business.ts'
import { byAction, dollars, id, mailAddress, text } from './lib/fields.ts'
import { chargesOnSite, type Job, jobToPay } from './lib/jobs.ts'
import { giftCard, type MailedGiftCard } from './lib/letters.ts'
import { sendMailOnce } from './lib/messages.ts'
import { callerOnJob, callerWith, type Person, type Right } from './lib/people.ts'
import { find, rowOf } from './lib/rows.ts'
import { refundCard, requireSquare } from './lib/square.ts'

interface GiftCard extends MailedGiftCard {
  id: string
  customer_id: string | null
  business_id: string
  voided_at: string | null
  source: string
}

/** The card that the request names by its id, when the caller may read it. */
async function seenCard(call: Call, business: string): Promise<GiftCard> {
  // The query runs under the caller's own identity within this business, so a card hidden from the
  // caller gives the same 404 as one that does not exist.
  const [card] = await as(call.db, { ...call.caller, business }, (tx) =>
    find<GiftCard>(tx, 'gift_cards', 'id = $1', [id(call.body.giftCardId)]),
  )
  if (!card) throw new Refusal(404, 'Not found.')
  return card
}

/**
 * Every role other than Owner and Manager counts as the team.
 */
const placeOf = (person: Person) => (person.role === 'Owner' || person.role === 'Manager' ? 'admin' : 'team')

/** The id that the client gives to the move, so that a repeated request moves nothing again. */
const moveOf = (call: Call) => (call.body.id ? id(call.body.id) : null)

/** Runs one of the procedures that move money on cards. */
async function ask<T>(call: Call, sql: string, values: unknown[]): Promise<T> {
  // The call is placed into the query text, so it must be a fixed string with numbered
  // placeholders, and anything from the request belongs in the values. Turning the result into
  // JSON lets one reader serve procedures that answer a number and those that answer a record.
  const { rows } = await call.db.query<{ answer: T }>(`select to_jsonb(${sql}) as answer`, values)
  return rows[0]?.answer as T
}

/** The card that a manager with this right works on. */
async function managedCard(call: Call, right: Right = 'giftcards.update'): Promise<{ card: GiftCard; by: Person }> {
  // This first read only tells which business the card belongs to. The caller must pass both
  // checks there before the card is read again under their own identity.
  const { business_id } = await rowOf<GiftCard>(call.db, 'gift_cards', call.body.giftCardId)
  await callerWith(call, business_id, 'manager')
  const by = await callerWith(call, business_id, right)
  return { card: await seenCard(call, business_id), by }
}

async function send(call: Call) {
  const { card } = await managedCard(call, 'giftcards.view')
  const to = mailAddress(call.body.email)
  if (card.voided_at) throw new Refusal(400, 'This gift card is void.')
  const business = await businessOf(call.db, card.business_id)
  // The card is marked as sent only after the mail step, so a failure there leaves sent_at as it
  // was.
  await sendMailOnce(call, business, { to, ...giftCard(business, card, call.origin) })
  await call.db.query('update gift_cards set sent_at = now() where id = $1', [card.id])
  return {}
}

async function adjust(call: Call) {
  const { card, by } = await managedCard(call)
  const values = [card.id, dollars(call.body.amount), text(call.body.reason), by.name, moveOf(call)]
  return { balance: await ask<number>(call, 'app.adjust_gift_card($1, $2, $3, $4, $5)', values) }
}

/** Voids the card as the person saw it. Answers no where a repeated request finds that done. */
async function voidAsSeen(tx: Transaction, call: Call, card: GiftCard, reason: string, by: Person): Promise<boolean> {
  // The lock holds the row until the transaction ends, so nobody can change the balance between
  // this read and the void. It is read before voiding so that the check below compares what the
  // card held until then.
  const { rows: cards } = await tx.query<{ balance: number }>(
    'select balance from gift_cards where id = $1 for update',
    [card.id],
  )
  const left = num(cards[0]?.balance)
  // Voiding comes first: it refuses a card that somebody else voided a moment ago.
  const values = [card.id, reason, by.name, moveOf(call)]
  const { rows } = await tx.query<{ now: boolean }>('select app.void_gift_card($1, $2, $3, $4) as now', values)
  // A repeat leaves before the balance check, so it is not judged against a balance that may have
  // moved since the first try.
  if (!rows[0]?.now) return false
  // Its holder may have paid with it since, or got money back on it.
  if (call.body.balance !== undefined && num(call.body.balance) !== left) {
    // Throwing here rolls back the void above. If the person saw 50 and 30 is left, the card stays
    // valid and they are told about the 30. A request that sends no balance skips this check.
    throw new Refusal(400, `This gift card has changed meanwhile: ${usd(left)} is left. Check the amount.`)
  }
  return true
}

async function voidCard(call: Call) {
  const { card, by } = await managedCard(call)
  // The answer is dropped on purpose: a card voided now and one voided by an earlier try of the
  // same request are both a success.
  await call.db.transaction((tx) => voidAsSeen(tx, call, card, text(call.body.reason), by))
  return {}
}

/** All or nothing: a refund that the card processor refuses leaves the sale and the gift card as they were. */
async function refundSale(call: Call) {
  const { card, by } = await managedCard(call)
  const amount = dollars(call.body.amount)
  if (card.source !== 'online') throw new Refusal(400, 'Only a gift card that was sold online can be refunded.')
  if (amount === null || amount <= 0) throw new Refusal(400, 'Enter an amount.')
  await requireSquare(call.db, await businessOf(call.db, card.business_id))
  return call.db.transaction(async (tx) => {
    // For a repeat, the answer is the total refunded on the sale so far, and no money moves again.
    if (!(await voidAsSeen(tx, call, card, `Refunded ${usd(amount)}`, by))) {
      const [sale] = await find<{ refunded_amount: number }>(tx, 'gift_card_orders', 'gift_card_id = $1', [card.id])
      return { refunded: sale?.refunded_amount }
    }
    // The condition and the change are one statement, so the limit is tested against the current
    // row. On a sale of 100 with 30 refunded and 20 held as credit, 50 fits exactly (30 + 50 + 20)
    // and the status stays paid, since 80 is below 100. Asking for 60 matches no row, and the
    // refusal also undoes the void.
    const { rows } = await tx.query(
      `update gift_card_orders set refunded_amount = refunded_amount + $2,
          status = case when refunded_amount + $2 >= amount then 'refunded' else 'paid' end
        where gift_card_id = $1 and refunded_amount + $2 + app.gift_money_in_credit($1) <= amount returning id`,
      [card.id, amount],
    )
    if (!rows.length) throw new Refusal(400, 'This is more than is left of the sale.')
    // The card refund comes last, once the sale has accepted the amount, because a refusal here
    // can still undo the rows above.
    refundCard(call.switches.take('refund'), moveOf(call) ?? undefined)
    return { refunded: amount }
  })
}

/** Without its code a card pays only for its own customer's jobs. A code that a customer shows is enough by itself. */
async function cardToPayWith(call: Call, job: Job): Promise<GiftCard> {
  const { giftCardId, code } = call.body
  const byCode = 'business_id = $1 and code = $2'
  if (!giftCardId) {
    // The code is looked up only within the job's business, so a card of another business is not
    // found by it.
    const [card] = await find<GiftCard>(call.db, 'gift_cards', byCode, [job.business_id, normalizeCode(code)])
    if (!card) throw new Refusal(404, 'There is no gift card with this code.')
    return card
  }
  await callerWith(call, job.business_id, 'giftcards.view')
  const card = await rowOf<GiftCard>(call.db, 'gift_cards', giftCardId)
  if (card.business_id !== job.business_id) throw new Refusal(404, 'Not found.')
  // A card without a customer is refused first; otherwise its null would match a job that has no
  // customer either.
  if (!card.customer_id || card.customer_id !== job.customer_id) {
    throw new Refusal(400, 'This card belongs to somebody else. Type its code.')
  }
  return card
}

async function redeemJob(call: Call) {
  const { business_id } = await businessOf(call.db, call.body.businessId)
  const { job, person: by } = await jobToPay(call, business_id, call.body.jobNumber)
  const card = await cardToPayWith(call, job)
  const charges = JSON.stringify(chargesOnSite(call.body.charges))
  // The order must follow the placeholders of the procedure call below.
  const values = [card.id, job.id, dollars(call.body.amount), placeOf(by), by.name, moveOf(call), charges]
  const { applied } = await ask<{ applied: number }>(call, 'app.redeem_gift_card($1, $2, $3, $4, $5, $6, $7)', values)
  return { applied }
}

interface Redemption {
  id: string
  business_id: string
  kind: string
  job_id: string | null
}

const redemptionOf = (call: Call) => rowOf<Redemption>(call.db, 'gift_card_redemptions', call.body.redemptionId)

async function returnToCard(call: Call) {
  const redemption = await redemptionOf(call)
  const { business_id, job_id } = redemption
  // Money spent on a job needs the right on that job. Without a job yet, the right in the business
  // is what counts.
  const by = job_id
    ? await callerOnJob(call, { id: job_id, business_id }, 'payments.update')
    : await callerWith(call, business_id, 'payments.update')
  const values = [redemption.id, placeOf(by), by.name, moveOf(call)]
  return ask<object>(call, 'app.return_gift_money($1, $2, $3, $4)', values)
}

/** A booking paid by gift card became a job. */
async function linkJob(call: Call) {
  const redemption = await redemptionOf(call)
  const job = await rowOf<{ id: string; business_id: string }>(call.db, 'jobs', call.body.jobId)
  if (job.business_id !== redemption.business_id || redemption.kind !== 'redeem') throw new Refusal(404, 'Not found.')
  await callerOnJob(call, job, 'manager')
  // An unlinked payment takes the job, and one that already holds the same job matches again, so
  // repeating the request does no harm. One that holds a different job matches no row.
  const linked = await call.db.query(
    'update gift_card_redemptions set job_id = $2 where id = $1 and coalesce(job_id, $2) = $2 returning id',
    [redemption.id, job.id],
  )
  if (!linked.rows.length) throw new Refusal(400, 'Another job already holds this gift card payment.')
  return {}
}

/**
 * The keys are the action names that requests send.
 */
export default byAction<object>({
  send,
  adjust,
  void: voidCard,
  refund_sale: refundSale,
  redeem_job: redeemJob,
  return_to_card: returnToCard,
  link_job: linkJob,
}) satisfies ServerFunction
