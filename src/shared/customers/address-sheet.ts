import { html } from 'lit-html'
import { RecordForm } from '../business/record-form.ts'
import type { Entry } from '../rules/customers/address-book.ts'
import { formatAddressLine, parseAddressLine, type SplitAddress } from '../rules/customers/address-line.ts'
import type { ProfileAddress } from '../rules/customers/customer-profile.ts'
import { counted } from '../rules/values/text.ts'
import type { SheetHandle, Work } from '../ui/sheet/edit-sheet.ts'
import { fieldsOf } from './entry-fields.ts'
import { openEntry } from './entry-sheet.ts'

export interface AddressSheetData extends SplitAddress {
  label: string
  notes: string
  isDefault: boolean
  /** False while it is still the same place: it keeps its line then, by which jobs match it. */
  addressChanged: boolean
}

type Address = { [K in keyof ProfileAddress]?: ProfileAddress[K] | null }

interface AddressOptions {
  /** None for a new one. Found anew each time where others may change it meanwhile. */
  address?: Address | null | (() => Address | undefined)
  canDelete?: boolean
  /** How many jobs name the address: they keep it. */
  jobs?: number
  /** All of the address, and what was changed of its stored entry. */
  onSave: (data: AddressSheetData, changed: Partial<Entry>) => ReturnType<Work>
  onDelete?: Work
}

/** One of a customer's addresses. What a save or a delete changes is up to the caller. */
export function openAddress({ address, canDelete, jobs = 0, onSave, onDelete }: AddressOptions): SheetHandle {
  const find = () => (typeof address === 'function' ? address() : address) ?? undefined
  const opened = find()
  const edit = new RecordForm({
    find,
    form: formOf,
    columns: entryOf,
    together: [['isOneLine', 'text', ...PARTS]],
    redraw: () => sheet.redraw(),
  })
  const { form } = edit
  const input = fieldsOf<(typeof PARTS)[number] | 'label' | 'notes'>('pa', form)

  const sheet = openEntry({
    thing: 'address',
    prefix: 'pa',
    isNew: !opened,
    form,
    wasDefault: () => Boolean(find()?.isDefault),
    fields: () => html`
      ${input('label', 'Label', { attrs: { placeholder: 'Home, Work…', maxlength: 60 } })}
      ${
        form.isOneLine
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
    isDirty: () => edit.isDirty,
    onClose: edit.close,
    validate: () => ({
      'pa-street': form.street ? '' : form.isOneLine ? 'Enter the address.' : 'Enter the street address.',
      'pa-zip': !form.zip || /^\d{5}(-?\d{4})?$/.test(form.zip) ? '' : 'Enter a 5-digit ZIP (or ZIP+4).',
    }),
    onSave: () => {
      const { isOneLine: _, ...data } = form
      const changed = opened ? edit.columns() : entryOf(form)
      return onSave({ ...data, label: data.label || NO_LABEL, addressChanged: 'text' in changed }, changed)
    },
    deleteName: [opened?.label, (opened && formatAddressLine(opened)) || opened?.matchString]
      .filter(Boolean)
      .join(' · '),
    deleteMessage: jobs
      ? `${counted(jobs, 'job')} took place or will take place here, so the address stays in the list, without its label and notes.`
      : undefined,
    onDelete: canDelete ? onDelete : undefined,
  })
  return sheet
}

const NO_LABEL = 'Other'
const PARTS = ['street', 'city', 'state', 'zip'] as const

const formOf = (address?: Address) => ({
  label: address?.label ?? '',
  ...placeIn(address),
  notes: address?.notes ?? '',
  isDefault: Boolean(address?.isDefault),
})

/** The parts to edit. An address that is stored as one line stays one when it can't be split with certainty. */
function placeIn(address: Address | undefined): SplitAddress & { isOneLine: boolean } {
  const [street = '', city = '', state = '', zip = ''] = PARTS.map((part) => address?.[part]?.trim())
  if (!address || city || state || zip) return { street, city, state, zip, isOneLine: false }
  const line = street || (address.matchString ?? '').trim()
  const split = parseAddressLine(line)
  return split ? { ...split, isOneLine: false } : { street: line, city, state, zip, isOneLine: true }
}

/** As it is stored. The mark of the default only comes: it goes when another address gets it. */
function entryOf({ label, notes, isDefault, isOneLine: _, ...place }: ReturnType<typeof formOf>): Partial<Entry> {
  const parts = place.city || place.state || place.zip ? place : {}
  return { label: label || NO_LABEL, notes, ...(isDefault && { isDefault }), ...parts, text: formatAddressLine(place) }
}
