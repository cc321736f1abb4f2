/*
 * Edits a vehicle that the caller holds, without reading or writing the store itself. The values
 * are copied once into a form of strings, the fields write into that form, and a save hands a
 * plain object to the caller's onSave. Whether the vehicle is the default is kept in an object of
 * its own, which the shared sheet changes.
 */
import { html, nothing } from 'lit-html'
import type { ProfileVehicle } from '../rules/customers/customer-profile.ts'
import type { SheetHandle, Work } from '../ui/sheet/edit-sheet.ts'
import { fieldsOf } from './entry-fields.ts'
import { openEntry } from './entry-sheet.ts'

export interface VehicleSheetData {
  year: string
  make: string
  model: string
  color: string
  plate: string
  isDefault: boolean
  /** Only where the caller gave types. */
  vehicleType?: string
  /** Only where the caller asked for notes. */
  notes?: string
}

interface VehicleOptions {
  /** None for a new one. */
  vehicle?: Partial<ProfileVehicle> | null
  /**
   * With none or an empty list the type field isn't drawn and the saved data has no vehicleType.
   */
  types?: readonly string[] | null
  withNotes?: boolean
  canDelete?: boolean
  /** What the delete question calls the vehicle. */
  label?: string
  onSave: (data: VehicleSheetData) => ReturnType<Work>
  onDelete?: Work
}

/** A vehicle in a few plain fields, for places that keep no full record of it. */
export function openVehicle(options: VehicleOptions): SheetHandle {
  const { vehicle, types, withNotes, canDelete, onSave, onDelete } = options
  // Missing, null and blank values all become an empty string, so the form never holds undefined.
  const textOf = (key: 'year' | 'make' | 'model' | 'color' | 'plate' | 'notes') => vehicle?.[key]?.trim() ?? ''
  // A vehicle without a type starts with the first one offered, so saving it untouched gives it
  // that type.
  const form = {
    year: textOf('year'),
    make: textOf('make'),
    model: textOf('model'),
    color: textOf('color'),
    plate: textOf('plate'),
    vehicleType: vehicle?.vehicleType || types?.[0] || '',
    notes: textOf('notes'),
  }
  const wasDefault = Boolean(vehicle?.isDefault)
  // The switch changes this object, while wasDefault keeps the state at opening, by which the
  // switch is locked.
  const mark = { isDefault: wasDefault }
  const input = fieldsOf('pv', form)

  return openEntry({
    thing: 'vehicle',
    prefix: 'pv',
    isNew: !vehicle,
    form: mark,
    wasDefault: () => wasDefault,
    fields: () => html`
      <div class="es-grid2">
        ${input('year', 'Year', { attrs: { inputmode: 'numeric', maxlength: 4 } })} ${input('make', 'Make')}
      </div>
      ${input('model', 'Model')}
      <div class="es-grid2">
        ${input('color', 'Color')}
        ${input('plate', 'Plate', { optional: true, attrs: { autocapitalize: 'characters' } })}
      </div>
      ${types?.length ? input('vehicleType', 'Vehicle type', { options: types }) : nothing}
      ${withNotes ? input('notes', 'Notes', { optional: true, help: 'For example: lifted truck, dog hair' }) : nothing}
    `,
    // The fields store trimmed text, so a make of nothing but spaces is refused as empty.
    validate: () => ({
      'pv-make': form.make ? '' : 'Enter the make.',
      'pv-model': form.model ? '' : 'Enter the model.',
    }),
    onSave: () => {
      // Both are taken out and put back only if their field was shown. The caller can thus tell a
      // field that was emptied from one that nobody saw.
      const { vehicleType, notes, ...always } = form
      return onSave({
        ...always,
        ...mark,
        ...(types?.length && { vehicleType }),
        ...(withNotes && { notes }),
      })
    },
    deleteName: options.label,
    onDelete: canDelete ? onDelete : undefined,
  })
}
