/*
 * Lets the owner open or close the public booking page, take its link and embed code, and set
 * where customers go after a booking. The saved shop_prefs become a draft, widened by one flag
 * that tells whether days and times are offered. Inputs patch the draft through set, and saving
 * runs it through mergeShop into the one column shop_prefs. The link is worked out once per draw
 * and feeds the link field, the open button and the embed code alike.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { BUSINESS_ID } from '../../../shared/business/backend.ts'
import { copyText } from '../../../shared/platform/clipboard.ts'
import { APP_CONFIG } from '../../../shared/platform/config.ts'
import { offersTimes } from '../../../shared/rules/settings/prefs-booking.ts'
import {
  bookingUrl,
  embedCode,
  mergeShop,
  type ShopPrefs,
  validateShop,
} from '../../../shared/rules/settings/prefs-booking-page.ts'
import { linkField } from '../../../shared/ui/fields/link-field.ts'
import { showToast } from '../../../shared/ui/layers/toast.ts'
import { card } from '../../../shared/ui/lists/card.ts'
import { field } from '../../../shared/ui/sheet/edit-sheet/fields.ts'
import { type Form, hasPane, type Pane } from '../../core/slots/panes.ts'
import { choice } from '../fields.ts'
import { paneLink } from '../open-pane.ts'

/** The public booking page. */
export const bookingPagePane: Pane<ShopPrefs & { hasTimes: boolean }> = {
  saveLabel: 'Save Virtual Shop',
  // hasTimes is worked out from two other columns, not from shop_prefs, and no input here changes
  // it. It serves the status note alone.
  read: (row) => ({
    ...mergeShop(row.shop_prefs),
    hasTimes: offersTimes(row.available_days, row.available_time_slots),
  }),
  // Runs validateShop once per field with just that field in it, so a problem is filed under the
  // input it belongs to. The keys are the ids of the inputs in draw and must change together with
  // them.
  check: ({ redirect_url, meta_pixel_id, google_tag_id }) => ({
    'shop-redirect': validateShop({ redirect_url }).join(''),
    'shop-pixel': validateShop({ meta_pixel_id }).join(''),
    'shop-gtag': validateShop({ google_tag_id }).join(''),
  }),
  columns: (draft) => ({ shop_prefs: mergeShop(draft) }),
  draw,
}

const NOTES = {
  open: 'Customers can book on this page. Online payment is not available yet, so they send a booking request and you confirm it.',
  openWithCards:
    'Customers can book on this page and pay their deposit by card. They send a booking request and you confirm it.',
  openWithoutTimes: "The page offers no day or time yet, so customers can't book on it.",
  closed: 'The page shows "Online booking is closed right now" with your phone or email.',
}

function draw({ draft, set }: Form<ShopPrefs & { hasTimes: boolean }>): TemplateResult {
  const link = bookingUrl(BUSINESS_ID)
  // Without settings both values are undefined: the share title falls back to "Book online" and
  // the note to the text without card payment.
  const { name, square_enabled } = APP_CONFIG.settings ?? {}
  const state = draft.open ? 'open' : 'closed'
  // Missing times come first, because a card deposit is of no use on a page that offers no time.
  // With hasTimes false and square_enabled true the result is openWithoutTimes. A closed draft
  // overrides this choice below.
  const open = !draft.hasTimes ? 'openWithoutTimes' : square_enabled ? 'openWithCards' : 'open'
  return html`${card(
    { title: 'Online booking page' },
    html`${choice({
      label: 'Online booking page',
      value: state,
      segments: [
        { value: 'open', label: 'Open' },
        { value: 'closed', label: 'Closed' },
      ],
      onPick: (picked) => set({ open: picked === 'open' }),
    })}
      <p id="shop-status-note" class="fld-help" role="status">${NOTES[draft.open ? open : 'closed']}</p>
      ${linkField({
        id: 'shop-link',
        label: 'Booking link',
        link,
        copied: 'Copied ✓',
        shareAs: { title: name ? `Book with ${name}` : 'Book online', text: '' },
      })}
      <a id="shop-open" class="btn" href=${link} target="_blank" rel="noopener">Open the booking page</a>
      ${hasPane('booking') ? paneLink('booking', 'Deposit, available days and time slots are set in Calendar › Online booking') : nothing}`,
  )}
  ${card({ title: 'Add it to your website' }, embed(embedCode(link)))}
  ${card(
    { title: 'After a booking' },
    html`${field({
      id: 'shop-redirect',
      label: 'After booking, send customers to',
      optional: true,
      type: 'url',
      value: draft.redirect_url,
      attrs: { maxlength: 300, placeholder: 'https://www.yourbusiness.com/thank-you' },
      onInput: (redirect_url) => set({ redirect_url }),
    })}
      <div class="pane-pair">
        ${field({
          id: 'shop-pixel',
          label: 'Meta Pixel ID',
          optional: true,
          value: draft.meta_pixel_id,
          attrs: { maxlength: 20, inputmode: 'numeric', placeholder: 'e.g. 1234567890' },
          onInput: (meta_pixel_id) => set({ meta_pixel_id }),
        })}
        ${field({
          id: 'shop-gtag',
          label: 'Google Tag ID',
          optional: true,
          value: draft.google_tag_id,
          attrs: { maxlength: 24, placeholder: 'e.g. G-XXXXXXX' },
          onInput: (google_tag_id) => set({ google_tag_id }),
        })}
      </div>`,
  )}`
}

function embed(code: string): TemplateResult {
  // When copying fails, the toast asks for copying by hand, which works because the code stands in
  // the page as text.
  const copy = async () => {
    if (await copyText(code)) showToast('Copied ✓', 'success')
    else showToast('Could not copy — select the text and copy it.', 'error')
  }
  // lit-html inserts the code as text, so its markup is displayed and not run.
  return html`<code id="shop-embed" class="pane-code">${code}</code>
    <button type="button" id="shop-embed-copy" class="btn" @click=${copy}>Copy embed code</button>`
}
