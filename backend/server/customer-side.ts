import type { Call } from '../functions/call.ts'
import { booking } from './customers/booking.ts'
import { estimatePage } from './customers/estimate-page.ts'
import { giftOrder } from './customers/gift-order.ts'
import { inboundText } from './customers/inbound-text.ts'
import { payPage } from './customers/pay-page.ts'

/**
 * What customers do on pages that belong to other programs, and what the texting provider reports: by path under
 * `/local/v1/`, in the local server only.
 */
export const customerSide: Record<string, (call: Call) => Promise<object>> = {
  booking,
  pay: payPage,
  estimate: estimatePage,
  'gift-order': giftOrder,
  'sms/inbound': inboundText,
}
