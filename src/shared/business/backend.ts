import { connect } from '../platform/client.ts'
import { APP_CONFIG } from '../platform/config.ts'
import { type Answer, callFunction } from '../platform/server-functions.ts'

/** The business on screen. It rides on every request as a header and is what realtime rows are compared with. */
export const BUSINESS_ID = APP_CONFIG.businessId
export const db = connect(BUSINESS_ID)

/** Whether the business can send texts from a number of its own. */
export function smsOn(): boolean {
  const { twilio_enabled, twilio_phone } = APP_CONFIG.settings ?? {}
  return Boolean(twilio_enabled && twilio_phone)
}

/** Texting functions take their action's fields beside the business. */
export function smsCall(name: string, action: string, body: object): Promise<Answer> {
  return callFunction(db, name, { action, ...body }, { fallback: 'The text message request failed.' })
}

/** Gift card actions name their card or redemption, which tells the server the business. */
export function giftCardsCall(action: string, body: object): Promise<Answer> {
  return callFunction(db, 'gift-cards', { action, ...body }, { fallback: 'The gift card request failed.' })
}

/** Accounts and connections are the Owner's business, so these calls never go out without a signed-in person. */
const ownersCall =
  (name: string) =>
  (action: string, extra: object): Promise<Answer> => {
    const options = { fallback: 'Request failed.', signedIn: true }
    return callFunction(db, name, { action, businessId: BUSINESS_ID, ...extra }, options)
  }

export const callManageEmployeeAuthFunction = ownersCall('manage-employee-auth')
export const callManageEmailDomain = ownersCall('manage-email-domain')
export const callManageSquare = ownersCall('manage-square')
