import { STANDARD_ADDRESS } from '../rules/messages/mail-sender.ts'
import { withoutSlash } from '../rules/values/text.ts'
import { LOCAL_PUBLIC_KEY, LOCAL_PUSH_KEY } from './local-key.ts'

/**
 * Deployment settings, taken from the environment when the site is built. Without them the pages speak to the local
 * back end, which serves everything from their own origin.
 */
const env = import.meta.env
const pageOrigin = typeof location === 'undefined' ? '' : location.origin
const LOCAL_CARD_FORM = `${pageOrigin}/local/card.js`

export const BACKEND_URL = withoutSlash(env.VITE_BACKEND_URL || pageOrigin)
export const PUBLIC_KEY: string = env.VITE_PUBLIC_KEY || LOCAL_PUBLIC_KEY
/** Where customers open booking, payment and report pages. */
export const PUBLIC_ORIGIN = withoutSlash(env.VITE_PUBLIC_ORIGIN || pageOrigin)
export const PUSH_KEY: string = env.VITE_PUSH_KEY || LOCAL_PUSH_KEY
export const MAPS_KEY: string = env.VITE_MAPS_KEY || ''
/** The script of the maps service. A hosted back end has none to offer, so there it takes a key. */
export const MAPS_URL: string = env.VITE_MAPS_URL || defaultMapsUrl()
/** What a map shows while no place of the business is known: latitude and longitude. */
export const MAP_CENTER: string = env.VITE_MAP_CENTER || '33.749,-84.388'
/** The public US vehicle database. It takes no key. */
export const VEHICLE_DATA_URL: string =
  env.VITE_VEHICLE_DATA_URL || (env.VITE_BACKEND_URL ? 'https://vpic.nhtsa.dot.gov' : `${pageOrigin}/local/vpic`)

/** The card processor's own scripts, for real cards and for test cards. */
export const CARD_FORM_URL: string =
  env.VITE_CARD_FORM_URL || (env.VITE_BACKEND_URL ? 'https://web.squarecdn.com/v1/square.js' : LOCAL_CARD_FORM)
export const CARD_FORM_TEST_URL: string =
  env.VITE_CARD_FORM_TEST_URL ||
  (env.VITE_BACKEND_URL ? 'https://sandbox.web.squarecdn.com/v1/square.js' : LOCAL_CARD_FORM)

export const APP_VERSION = 'v1.0'
/** Where e-mails come from while a business has no sender of its own. */
export const MAIL_SENDER: string = env.VITE_MAIL_SENDER || STANDARD_ADDRESS
export const SUPPORT_EMAIL: string = env.VITE_SUPPORT_EMAIL || 'support@example.com'
export const WEBSITE: string = env.VITE_WEBSITE || `${PUBLIC_ORIGIN}/`
export const TERMS_PAGE: string = env.VITE_TERMS_PAGE || `${PUBLIC_ORIGIN}/legal/terms/`
export const PRIVACY_PAGE: string = env.VITE_PRIVACY_PAGE || `${PUBLIC_ORIGIN}/legal/privacy/`

function defaultMapsUrl(): string {
  if (MAPS_KEY) return 'https://maps.googleapis.com/maps/api/js'
  return env.VITE_BACKEND_URL ? '' : `${pageOrigin}/local/maps.js`
}
