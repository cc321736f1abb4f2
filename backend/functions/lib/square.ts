import { randomUUID } from 'node:crypto'
import { setTimeout as wait } from 'node:timers/promises'
import type { PGlite } from '@electric-sql/pglite'
import { type Call, Refusal } from '../call.ts'
import { type Business, requireApproved } from './business.ts'
import { once } from './once.ts'
import { find } from './rows.ts'
import { secretsOf } from './secrets.ts'

/** Stands in for the card processor: its accounts, charges and refunds. */

const SLOW = 3_000
/** What the card field gives for the card number that is always declined. */
const DECLINED_TOKEN = 'cnon:card-nonce-declined'

const newId = (kind: 'sqp' | 'sqr', key: string = randomUUID()) => `${kind}_${key.replaceAll('-', '').slice(0, 20)}`

export function squareLocations(accessToken: string): { id: string; name: string }[] {
  if (accessToken === 'bad') throw new Refusal(400, 'Square did not accept this access token.')
  const main = { id: 'L-MAIN', name: 'Main location' }
  return accessToken === 'two-locations' ? [main, { id: 'L-SECOND', name: 'Second location' }] : [main]
}

export async function requireSquare(db: PGlite, business: Business): Promise<void> {
  const { square_access_token } = await secretsOf(db, business.business_id)
  if (!business.square_enabled || !square_access_token) {
    throw new Refusal(400, "Square isn't connected for this business.")
  }
}

/** Charges the card and gives the payment's id. `outcome` is the test switch for this charge. */
export async function chargeCard(token: string, outcome: string | undefined): Promise<string> {
  if (outcome === 'slow') await wait(SLOW)
  if (!token || token === DECLINED_TOKEN || outcome === 'decline') throw new Refusal(400, 'Card was declined.')
  return newId('sqp')
}

/** Nobody could refund what is paid while the card processor isn't connected. */
export function requireCards({ name, square_enabled }: Business): void {
  if (!square_enabled) throw new Refusal(400, `${name} takes no cards online right now.`)
}

/** A customer pays online with a card that works, unless a test switch says otherwise. */
export async function payByCard(call: Call, business: Business): Promise<string> {
  requireApproved(business)
  requireCards(business)
  return chargeCard('cnon:card-nonce-ok', call.switches.take('charge'))
}

/**
 * Charges or refunds a card once for the payment that the client names by its id; without an id, each time. What is
 * `asked` tells a repeat from another payment under the same id.
 */
export async function moveCardMoney<Answer extends object>(
  db: PGlite,
  payment: string | null,
  asked: string,
  move: () => Promise<Answer>,
): Promise<Answer> {
  if (!payment) return move()
  const work = async () => {
    const taken = await find(db, 'payments', 'id = $1', [payment])
    if (taken.length) throw new Refusal(400, 'This payment was already recorded. Please start again.')
    return move()
  }
  return once(db, { key: `payment ${payment}`, asked, work })
}

/** What `moveCardMoney` is asked for when it charges a card for a job. */
export const chargeOf = (job: string, cents: number) => `charge ${cents} on ${job}`

/** Of two that charge for one job, the later one waits: what is due will be another amount. */
export async function checkAlone(db: PGlite, payment: string | null, job: string): Promise<void> {
  const { rows } = await db.query(
    `select from app.requests own join app.requests earlier
        on earlier.asked like 'charge % on ' || $2 and (earlier.created_at, earlier.key) < (own.created_at, own.key)
      where own.key = $1 and earlier.answer is null and earlier.created_at > now() - interval '45 seconds'`,
    [`payment ${payment}`, job],
  )
  if (rows.length) throw new Refusal(400, 'Another card is being charged for this job. Wait, then check what is due.')
}

/** Gives money back to the card and answers the refund's id. The processor makes one refund for each `key`. */
export function refundCard(outcome: string | undefined, key?: string): string {
  if (outcome === 'fail') throw new Refusal(400, 'The card processor refused the refund.')
  return newId('sqr', key)
}
