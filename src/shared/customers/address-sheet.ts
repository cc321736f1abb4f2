import { html } from 'lit-html'
import type { Entry } from '../rules/address-book.ts'
import { parseAddressLine, type SplitAddress } from '../rules/address-line.ts'
import { formatAddressLine } from '../rules/customer-key.ts'
import type { ProfileAddress } from '../rules/customer-profile.ts'
import type { SheetHandle } from '../ui/edit-sheet.ts'
import { fieldsOf } from './entry-fields.ts'
import { openEntry } from './entry-sheet.ts'

export interface AddressSheetData extends SplitAddress {
  label: string
  notes: string
  isDefault: boolean
  /** False while it is still the same place: it keeps its line then, by which jobs match it. */
  addressChanged: boolean
}

interface AddressOptions {
  /** None for a new one. */
  address?: { [K in keyof ProfileAddress]?: ProfileAddress[K] | null } | null
  canDelete?: boolean
  onSave: (data: AddressSheetData) => unknown
  onDelete?: () => unknown
}

/** One of a customer's addresses. What a save or a delete changes is up to the caller. */
export function openAddress({ address, canDelete, onSave, onDelete }: AddressOptions): SheetHandle {
  const { isOneLine, ...place } = placeIn(address)
  const form = { label: address?.label ?? '', ...place, notes: address?.notes ?? '' }
  const input = fieldsOf('pa', form)

  return openEntry({
    thing: 'address',
    prefix: 'pa',
    entry: address,
    fields: html`
      ${input('label', 'Label', { attrs: { placeholder: 'Home, Work…', maxlength: 60 } })}
      ${
        isOneLine
          ? input('street', 'Address', {
              help: 'Saved as one line. Retype it as street, city, state and ZIP if you want it split.',
            })
          : html`${input('street', 'Street')}
              <div class="es-grid2">
                ${input('city', 'City')} ${input('state', 'State', { attrs: { maxlength: 20 } })}
              </div>
              ${input('zip', 'ZIP', { attrs: { inputmode: 'numeric', maxlength: 10 } })}`
      }
      ${input('notes', 'Notes', { optional: true, help: 'For example: gate code 4512' })}
    `,
    validate: () => ({
      'pa-street': form.street ? '' : isOneLine ? 'Enter the address.' : 'Enter the street address.',
      'pa-zip': !form.zip || /^\d{5}(-?\d{4})?$/.test(form.zip) ? '' : 'Enter a 5-digit ZIP (or ZIP+4).',
    }),
    onSave: (isDefault) =>
      onSave({
        ...form,
        label: form.label || 'Other',
        isDefault,
        addressChanged: !address || PARTS.some((part) => form[part] !== place[part]),
      }),
    deleteName: [address?.label, (address && formatAddressLine(address)) || address?.matchString]
      .filter(Boolean)
      .join(' · '),
    onDelete: canDelete ? onDelete : undefined,
  })
}

const PARTS = ['street', 'city', 'state', 'zip'] as const

/** The parts to edit. An address that is stored as one line stays one when it can't be split with certainty. */
function placeIn(address: AddressOptions['address']): SplitAddress & { isOneLine: boolean } {
  const [street = '', city = '', state = '', zip = ''] = PARTS.map((part) => address?.[part]?.trim())
  if (!address || city || state || zip) return { street, city, state, zip, isOneLine: false }
  const line = street || (address.matchString ?? '').trim()
  const split = parseAddressLine(line)
  return split ? { ...split, isOneLine: false } : { street: line, city, state, zip, isOneLine: true }
}

/** What a save changes in the stored entry, for `changedBook`. */
export function entryChange({ label, notes, isDefault, addressChanged, ...place }: AddressSheetData): Partial<Entry> {
  const parts = place.city || place.state || place.zip ? place : {}
  return {
    label,
    notes,
    ...(isDefault && { isDefault }),
    ...(addressChanged && { ...parts, text: formatAddressLine(place) }),
  }
}
