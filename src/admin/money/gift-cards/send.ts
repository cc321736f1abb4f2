/*
 * Opens a sheet that previews one gift card and asks for an email address, then requests the
 * sending to that address. The address lives in one variable that the sheet's callbacks share:
 * typing replaces it, `validate` checks it, and `onSave` sends it and names it in the toast.
 */
import './gift-cards.css'
import { html, nothing } from 'lit-html'
import { once } from '../../../shared/business/once.ts'
import { mailField } from '../../../shared/money/mail-field.ts'
import { customerLink } from '../../../shared/rules/messages/customer-links.ts'
import { publicOrigin } from '../../../shared/rules/messages/public-origin.ts'
import { isMailAddress } from '../../../shared/rules/values/text.ts'
import { segmented } from '../../../shared/ui/fields/segmented.ts'
import { noticeBar } from '../../../shared/ui/layers/notice.ts'
import { showToast } from '../../../shared/ui/layers/toast.ts'
import * as TovrenaEditSheet from '../../../shared/ui/sheet/edit-sheet.ts'
import { askForCard, type GiftCard, statusOf } from './cards.ts'
import { giftPicture, pictureAlt, pictureOf } from './picture.ts'

/** Mails a card with its code to whoever it is for. */
export function openSend(card: GiftCard): void {
  // Falls through an empty recipient as well as a missing one, then to the linked customer's
  // address, then to an empty field.
  let email = card.recipient_email || card.customers?.email || ''
  TovrenaEditSheet.open({
    title: 'Send eGift Card',
    className: 'gc-sheet',
    saveLabel: 'Send',
    busyLabel: 'Sending…',
    isDirty: () => false,
    body: html`${statusOf(card) === 'Expired' ? noticeBar({ tone: 'warn', text: 'This card has expired. The email says so.' }) : nothing}
      ${giftPicture(pictureOf(card), pictureAlt(card))}
      <div class="fld">
        <span class="fld-label">Send by</span>
        ${segmented({
          label: 'Send by',
          value: 'email',
          segments: [
            { value: 'email', label: 'Email' },
            { value: 'sms', label: 'SMS', sub: 'Coming soon', disabled: true },
            { value: 'both', label: 'Both', sub: 'Coming soon', disabled: true },
          ],
        })}
      </div>
      ${mailField({
        id: 'gc-email',
        label: 'Email',
        value: email,
        onInput: (typed) => {
          email = typed.trim()
        },
      })}
      <a class="btn btn-text" href=${customerLink(publicOrigin(), 'gift', card.public_token)} target="_blank" rel="noopener">
        Preview the card page
      </a>`,
    validate: () => ({ 'gc-email': isMailAddress(email) ? '' : 'Enter a valid email.' }),
    // The address is part of the key, so the same card sent to a second address counts as another
    // request, while a repeated press for the same one has the same key. A failed request throws
    // before the toast, so success is not told too early.
    onSave: async () => {
      await once(['gift card', card.id, email], (id) => askForCard(card, 'send', { id, email }))
      showToast(`eGift card sent to ${email}.`, 'success')
    },
  })
}
