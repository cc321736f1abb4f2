import type { BookingRequest } from '../../shared/business/records/booking.ts'
import type { Row } from '../../shared/platform/database.ts'
import { round2 } from '../../shared/rules/values/cents.ts'

/** The gift card's own record of what it paid. */
export type Redemption = Pick<Row<'gift_card_redemptions'>, 'amount' | 'kind' | 'place' | 'job_id'> & {
  returned: boolean
}

export interface BookingDeposit {
  gift: number
  card: number
  total: number
}

/**
 * What was paid with the booking. The gift part is what the ledger confirms and no other job holds; the booking's own
 * gift amount was written by a public page and only ever lowers the card part.
 */
export function depositOf(
  request: BookingRequest,
  redemption: Redemption | null,
  jobId: string | null,
): BookingDeposit {
  const counts =
    redemption?.kind === 'redeem' &&
    redemption.place === 'booking' &&
    !redemption.returned &&
    (redemption.job_id === null || redemption.job_id === jobId)
  const gift = counts ? round2(-redemption.amount) : 0
  const card = request.squarePaymentId ? Math.max(0, round2(request.deposit - Math.max(gift, request.giftAmount))) : 0
  return { gift, card, total: round2(gift + card) }
}
