/*
 * Opens the sheet that sends an estimate by email, text or both, or makes a link to pass on by
 * hand. The chosen channel, the link and the new end date are variables of openSend, and the
 * sheet's body reads them again at each redraw. Choosing a channel updates the button and the
 * destination line, and saving renews an expired date before anything goes out. The addresses come
 * from the estimate's own customer details, not from the current customer record.
 */
import './estimates.css'
import { html, nothing } from 'lit-html'
import { customerName } from '../../shared/business/customers.ts'
import { changeEstimate, findEstimate } from '../../shared/business/estimates.ts'
import { fmtUsd } from '../../shared/business/money.ts'
import { currentPrefs } from '../../shared/business/preferences.ts'
import { CUSTOMERS, findCustomer } from '../../shared/business/store.ts'
import { copyText } from '../../shared/platform/clipboard.ts'
import { hasPhone } from '../../shared/rules/customers/phones.ts'
import { dateText, hasEnded, taxOnTop } from '../../shared/rules/invoices/estimates.ts'
import * as TovrenaTZ from '../../shared/rules/time/tz.ts'
import { newId } from '../../shared/rules/values/new-id.ts'
import { whyNotTexted } from '../../shared/rules/values/phone.ts'
import { segmented } from '../../shared/ui/fields/segmented.ts'
import { noticeBar } from '../../shared/ui/layers/notice.ts'
import { showToast } from '../../shared/ui/layers/toast.ts'
import * as TovrenaEditSheet from '../../shared/ui/sheet/edit-sheet.ts'
import { usualUntil } from './form.ts'
import { type Channel, estimateLink, sendEstimate } from './sending.ts'

const { field } = TovrenaEditSheet

const CHANNELS = [
  { value: 'email', label: 'Email' },
  { value: 'sms', label: 'Text' },
  { value: 'both', label: 'Both' },
  { value: 'copy', label: 'Copy link' },
] as const

/** How the customer gets the estimate. */
export function openSend(id: string): void {
  const estimate = findEstimate(id)
  if (!estimate) return
  const { proposalNumber, customer } = estimate
  // Made once for each opened sheet, so pressing Send again after a failure repeats the same
  // sending instead of starting a second one.
  const sendingId = newId()
  const whyNoText = customer.phone && whyNotTexted(customer.phone)
  // Email is preferred, then text, then the link. A customer without email whose phone cannot be
  // texted therefore starts at the link, which needs no address.
  let channel: Channel | 'copy' = customer.email ? 'email' : customer.phone && !whyNoText ? 'sms' : 'copy'
  let link = ''
  // Settled when the sheet opens, so the date field stays in place after the date has been
  // renewed.
  const isExpired = hasEnded(estimate.row, new Date())
  let validUntil = usualUntil(TovrenaTZ.businessDay(), currentPrefs.proposal)

  const sheet = TovrenaEditSheet.open({
    title: `Send ${proposalNumber}`,
    busyLabel: 'Sending…',
    isDirty: () => false,
    body: () => html`
      <p><strong>${customer.name}</strong> · ${fmtUsd(estimate.price)}${taxOnTop(estimate.row, currentPrefs.tax)}</p>
      ${segmented<Channel | 'copy'>({ label: 'Send by', segments: CHANNELS, value: channel, onPick: choose })}
      <p role="status">${destination()}</p>
      ${isExpired ? newDate() : nothing}
      ${
        link
          ? html`<div class="fld">
              <input id="est-link" aria-label="Estimate link" readonly .value=${link} />
            </div>`
          : nothing
      }
    `,
    // Today is still accepted, and an emptied date passes too and is saved as null. Estimates that
    // have not expired skip this check.
    validate: () => ({
      'est-until':
        isExpired && validUntil && validUntil < TovrenaTZ.businessDay() ? 'This day has already passed.' : '',
    }),
    onSave: async () => {
      const renew = async () => {
        if (isExpired) await changeEstimate(id, { valid_until: validUntil || null })
      }
      if (channel !== 'copy') {
        // If the new date cannot be saved, the error ends the save here and nothing is sent.
        await renew()
        await sendEstimate(id, channel, sendingId)
        showToast(`Estimate ${proposalNumber} sent`, 'success')
        return undefined
      }
      const making = renew().then(() => estimateLink(estimate))
      // The clipboard gets the promise, not the finished link, so copying begins before the server
      // has answered. Browsers can refuse a copy that starts too long after the press.
      const copying = copyText(making)
      link = await making
      // The link's field exists only after this redraw, so selecting it must come later. The
      // selection lets the person copy by hand if the clipboard refused.
      sheet.redraw()
      sheet.body.querySelector<HTMLInputElement>('#est-link')?.select()
      showToast((await copying) ? 'Estimate link copied' : 'Select the link and copy it', 'success')
      return false
    },
  })
  // Runs once the sheet exists, to give the button its label and state for the first channel.
  choose(channel)

  function choose(picked: typeof channel): void {
    channel = picked
    sheet.setSaveLabel(channel === 'copy' ? 'Copy link' : 'Send')
    // Every address of the chosen channel must be there: Both stays disabled if only the email is
    // known. The link has no addresses, so it is never held back.
    sheet.setSaveDisabled(missing().length > 0)
    sheet.setError('')
    sheet.redraw()
  }

  function newDate() {
    return html`${noticeBar({ tone: 'warn', text: `Expired ${dateText(estimate?.row.valid_until)}. Nobody can approve it until it has a new date.` })}
    ${field({
      id: 'est-until',
      label: 'Valid until',
      type: 'date',
      optional: true,
      value: validUntil,
      onInput: (day) => {
        validUntil = day
      },
    })}`
  }

  function addresses() {
    return [
      { by: 'email', name: 'Email', to: customer.email, none: 'No email on this estimate' },
      {
        by: 'sms',
        name: 'Text',
        to: whyNoText ? '' : customer.phone,
        none: whyNoText || 'No phone on this estimate',
      },
    ].filter(({ by }) => channel === by || channel === 'both')
  }

  /** An estimate keeps the number that it was written with, which may be another customer's by now. */
  function newOwner(): string {
    const own = findCustomer(estimate?.row.customer_id)
    // Nothing is added when the customer is unknown or still has this number. Otherwise the first
    // customer who has it now is named, as a warning before a text reaches someone else.
    if (!own || hasPhone(own, customer.phone)) return ''
    const owner = CUSTOMERS.find((each) => hasPhone(each, customer.phone))
    return owner ? `, which is now the number of ${customerName(owner)}` : ''
  }

  function missing() {
    return addresses().filter(({ to }) => !to)
  }

  function destination(): string {
    if (channel === 'copy') return 'Creates the link without sending anything, so you can send it yourself.'
    return addresses()
      .map(({ by, name, to, none }) => (to ? `${name} to ${to}${by === 'sms' ? newOwner() : ''}` : none))
      .join(' · ')
  }
}
