import type { Row } from '../platform/database.ts'
import type { VinDecodeResult } from '../platform/vehicle-library.ts'
import { newId } from '../rules/values/new-id.ts'
import { objectOf } from '../rules/values/stored.ts'
import { typeToday } from '../rules/vehicles/priced-type.ts'
import {
  classOf,
  label,
  normalizeVin,
  suggestSize,
  toRow,
  type VehicleClass,
  type VehicleKind,
  type VehicleRow,
  vinCheck,
} from '../rules/vehicles/vehicle-info.ts'

/** What stands in the vehicle screen, and what each event changes in it. */

export interface Selection {
  year: string
  make: string
  model: string
  trim: string
}

export interface VehicleFormState {
  /** A new vehicle has it from the start, so that a repeated save makes no second one. */
  id: string
  cls: VehicleClass
  /** How a car or motorcycle is named. */
  mode: 'library' | 'typed'
  sel: Selection | null
  typed: string
  /** Of all other classes. */
  name: string
  vin: string
  /** What the library said about a VIN. It counts only while that VIN is the one in the field. */
  decoded: { vin: string; data: VinDecodeResult | null } | null
  /** What is known of the vehicle's kind since it was chosen here; it suggests a size. */
  kind: VehicleKind | null
  /** Tapped or stored; a suggestion never replaces it. */
  size: string
  hin: string
  tail: string
  storedAt: string
  plates: string[]
  color: string
  colorOther: string
  stock: string
  notes: string
  isDefault: boolean
}

type Change = Partial<VehicleFormState>

export const VIN_LENGTH = 17
export const MOST_PLATES = 5
export const COLORS = ['Black', 'White', 'Silver', 'Gray', 'Blue', 'Red', 'Beige', 'Green'] as const
export const OTHER_COLOR = 'Other'

export function blankVehicle({ cls, mode }: Pick<VehicleFormState, 'cls' | 'mode'>): VehicleFormState {
  return {
    id: newId(),
    cls,
    mode,
    sel: null,
    typed: '',
    name: '',
    vin: '',
    decoded: null,
    kind: kindOf(cls),
    size: '',
    hin: '',
    tail: '',
    storedAt: '',
    plates: [''],
    color: '',
    colorOther: '',
    stock: '',
    notes: '',
    isDefault: false,
  }
}

export function vehicleFrom(row: Row<'vehicles'>): VehicleFormState {
  const cls = classOf(row)
  const [year = '', make = '', model = '', trim = ''] = [row.year, row.make, row.model, row.trim].map(trimmed)
  const typed = trimmed(row.display_name)
  const vin = normalizeVin(row.vin)
  const color = trimmed(row.color)
  const known = COLORS.find((name) => name.toLowerCase() === color.toLowerCase())
  return {
    id: row.id,
    cls,
    mode: isFromLibrary(cls) && typed ? 'typed' : 'library',
    // Of a typed name the row holds parts as well, for readers that know nothing else.
    sel: !typed && (year || make || model) ? { year, make, model, trim } : null,
    typed: isFromLibrary(cls) ? typed : '',
    name: isFromLibrary(cls) ? '' : typed || [year, model].filter(Boolean).join(' '),
    vin,
    decoded: row.vin_decoded ? { vin, data: objectOf(row.vin_decoded) as unknown as VinDecodeResult } : null,
    kind: null,
    size: isFromLibrary(cls) ? typeToday(trimmed(row.vehicle_type)) : '',
    hin: trimmed(row.hin),
    tail: trimmed(row.tail_number),
    storedAt: trimmed(row.stored_at),
    plates: [trimmed(row.license_plate), ...row.extra_plates.filter(trimmed)],
    color: known ?? (color && OTHER_COLOR),
    colorOther: known ? '' : color,
    stock: row.stock_numbers.join(', '),
    notes: trimmed(row.notes),
    isDefault: row.is_default,
  }
}

/** Cars and motorcycles: they are in the library and priced by size. */
const isFromLibrary = (cls: VehicleClass) => cls === 'auto' || cls === 'moto'

export const hasVin = (cls: VehicleClass) => isFromLibrary(cls) || cls === 'rv'

export function canSave({ cls, mode, sel, typed, name }: VehicleFormState): boolean {
  if (!isFromLibrary(cls)) return Boolean(name.trim())
  return mode === 'typed' ? Boolean(typed.trim()) : sel !== null
}

export function rowOf(state: VehicleFormState, sizes: readonly string[]): VehicleRow {
  const withVin = hasVin(state.cls)
  return toRow({
    ...state,
    ...state.sel,
    typed: state.mode === 'typed' ? state.typed : '',
    vin: withVin ? state.vin : '',
    vinDecoded: withVin ? decodedData(state) : null,
    plates: state.plates.map((plate) => plate.toUpperCase()),
    stockNumbers: state.stock.split(','),
    color: state.color === OTHER_COLOR ? state.colorOther : state.color,
    size: sizeOf(state, sizes),
  })
}

/** How an edit is followed: who the vehicle is changes as a whole, by the names of the state and of the row. */
export const EDIT = {
  together: [
    ['cls', 'mode', 'sel', 'typed', 'name'],
    ['vehicle_class', 'display_name', 'year', 'make', 'model', 'trim'],
    ['vin', 'decoded', 'vin_decoded'],
    ['color', 'colorOther'],
  ],
  notes: ['notes'],
} as const

export function suggestedSize({ cls, kind }: VehicleFormState, sizes: readonly string[]): string {
  return (kind && suggestSize(sizes, { ...kind, cls })) || ''
}

export const sizeOf = (state: VehicleFormState, sizes: readonly string[]) => state.size || suggestedSize(state, sizes)

/** Nothing is said of a VIN that is still being typed or that the library has not answered about. */
export function vinState(state: VehicleFormState): '' | 'check' | 'verified' {
  if (state.vin.length < VIN_LENGTH) return ''
  if (!vinCheck(state.vin).valid) return 'check'
  if (state.decoded?.vin !== state.vin) return ''
  return state.decoded.data ? 'verified' : 'check'
}

function decodedData({ decoded, vin }: VehicleFormState): VinDecodeResult | null {
  return decoded?.vin === vin ? decoded.data : null
}

/** Everything stays for the way back, but only cars and motorcycles keep a size. */
export function chooseClass(state: VehicleFormState, cls: VehicleClass): Change {
  const kind = state.kind ?? kindOf(cls)
  if (!isFromLibrary(state.cls) || isFromLibrary(cls)) return { cls, kind }
  return { cls, kind, size: '', name: state.name.trim() ? state.name : nameOf(state) }
}

export function chooseMode(state: VehicleFormState, mode: VehicleFormState['mode']): Change {
  return mode === 'typed' && !state.typed.trim() ? { mode, typed: nameOf(state) } : { mode }
}

/** The VIN stays, but what it stood for may be another vehicle. */
export function chooseVehicle({ cls }: VehicleFormState, sel: Selection): Change {
  return { sel, mode: 'library', decoded: null, kind: kindOf(cls) }
}

export function takeDecoded({ cls }: VehicleFormState, vin: string, data: VinDecodeResult): Change {
  const { year, make, model, trim, bodyClass, vehicleType, errorCode } = data
  if (!errorCode.startsWith('0') || !make || !model) return { decoded: { vin, data: null } }
  const found = { decoded: { vin, data }, kind: { bodyClass, vehicleType } }
  return isFromLibrary(cls) ? { ...found, mode: 'library', sel: { year, make, model, trim } } : found
}

/** The class alone tells the size of a motorcycle. */
const kindOf = (cls: VehicleClass): VehicleKind | null => (cls === 'moto' ? {} : null)

function nameOf({ mode, typed, sel }: VehicleFormState): string {
  return mode === 'typed' ? typed : sel ? label(sel) : ''
}

const trimmed = (text: string | null | undefined): string => text?.trim() ?? ''
