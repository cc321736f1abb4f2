/*
 * Turns stored settings of the booking page into values that fit strict patterns, and builds the
 * link and the iframe that lead to the page. Reading and checking share the clean-up in entered
 * and the same patterns, so mergeShop keeps each value that validateShop finds no fault with.
 * Where mergeShop blanks a bad value without a word, validateShop returns a message.
 */
import { publicOrigin } from '../messages/public-origin.ts'
import { markup } from '../values/markup.ts'
import { objectOf, textOf } from '../values/stored.ts'

/** The public booking page ("Virtual Shop"). */

const matches = (form: RegExp) => (value: unknown) => typeof value === 'string' && form.test(value)

export const validPixelId = matches(/^\d{5,20}$/)
/**
 * Matched after entered has put it in upper case: "aw-ab12" passes as "AW-AB12", while "G-ABC"
 * fails with three characters after the hyphen.
 */
export const validGtagId = matches(/^(?:G|AW|GT|DC)-[A-Z0-9]{4,20}$/)
const fullLink = matches(/^https:\/\/[^\s"'<>]+$/)
export const validRedirect = (value: unknown) => fullLink(value) && (value as string).length <= 300

export interface ShopPrefs {
  open: boolean
  redirect_url: string
  meta_pixel_id: string
  google_tag_id: string
}

const entered = (raw: Record<string, unknown>) => ({
  redirect_url: textOf(raw.redirect_url).trim(),
  meta_pixel_id: textOf(raw.meta_pixel_id).trim(),
  google_tag_id: textOf(raw.google_tag_id).trim().toUpperCase(),
})

export function mergeShop(stored?: unknown): ShopPrefs {
  const from = objectOf(stored)
  const { redirect_url, meta_pixel_id, google_tag_id } = entered(from)
  // Only a stored false closes the page; 0 or a missing value leaves it open.
  return {
    open: from.open !== false,
    redirect_url: validRedirect(redirect_url) ? redirect_url : '',
    meta_pixel_id: validPixelId(meta_pixel_id) ? meta_pixel_id : '',
    google_tag_id: validGtagId(google_tag_id) ? google_tag_id : '',
  }
}

/** Checks what the editor holds; an empty field turns its feature off. */
export function validateShop(raw: unknown): string[] {
  const { redirect_url, meta_pixel_id, google_tag_id } = entered(objectOf(raw))
  const errors: string[] = []
  if (redirect_url && !validRedirect(redirect_url)) errors.push('The redirect must be a full https:// link.')
  if (meta_pixel_id && !validPixelId(meta_pixel_id)) errors.push('The Meta Pixel ID is only digits (5–20).')
  if (google_tag_id && !validGtagId(google_tag_id)) {
    errors.push('The Google Tag ID looks like G-XXXXXXX or AW-XXXXXXX.')
  }
  return errors
}

/**
 * A missing id still gives a link, with nothing after "b=". Encoding keeps an id such as "a b&c"
 * one parameter: a%20b%26c.
 */
export function bookingUrl(businessId: string | null | undefined): string {
  return `${publicOrigin()}/booking/?b=${encodeURIComponent(businessId ?? '')}`
}

/** Markup that a business pastes into its own website. */
export function embedCode(url: string): string {
  return String(
    markup`<iframe src="${url}" style="border:0;width:100%;height:1200px" loading="lazy" title="Book online"></iframe>`,
  )
}
