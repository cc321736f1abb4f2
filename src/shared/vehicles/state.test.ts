/*
 * Tests the functions that turn a stored row into form state, change that state and turn it back
 * into a row. They are called directly, without a screen or a lookup. Most changes come back as
 * partial states, which the tests merge over a state before they look at the result. The writes
 * helper goes the whole way from row to changed columns, using the same EDIT groups as the real
 * form.
 */
import { describe, expect, it } from 'vitest'
import type { Row } from '../platform/database.ts'
import type { VinDecodeResult } from '../platform/vehicle-library.ts'
import { Changes } from '../rules/values/changes-since.ts'
import {
  blankVehicle,
  canSave,
  chooseClass,
  chooseMode,
  chooseVehicle,
  EDIT,
  rowOf,
  sizeOf,
  takeDecoded,
  type VehicleFormState,
  vehicleFrom,
  vinState,
} from './state.ts'

/**
 * Both must pass vinCheck, or vinState would say 'check' where the tests expect an empty text or
 * 'verified'.
 */
const VIN = '1HGCM82633A004352'
const OTHER_VIN = '1M8GDM9AXKP042788'
const SIZES = ['Car', 'SUV', 'Truck', 'Motorcycle']
/**
 * An answer of use: its error code starts with 0, and make and model are filled. Tests spoil one
 * field to get a doubtful one.
 */
const ACCORD: VinDecodeResult = {
  year: '2003',
  make: 'Honda',
  model: 'Accord',
  trim: 'EX',
  bodyClass: 'Coupe',
  vehicleType: 'PASSENGER CAR',
  errorCode: '0',
}
const PILOT = { year: '2022', make: 'Honda', model: 'Pilot', trim: '' }

function stored(row: Partial<Row<'vehicles'>>): Row<'vehicles'> {
  const columns = ['display_name', 'year', 'make', 'model', 'trim', 'vin', 'hin', 'tail_number', 'stored_at', 'notes']
  const none = Object.fromEntries([...columns, 'license_plate', 'color', 'vehicle_type'].map((name) => [name, null]))
  // The given columns come last, so they replace the nulls.
  return { ...none, id: 'v1', extra_plates: [], stock_numbers: [], vin_decoded: null, ...row } as Row<'vehicles'>
}

/**
 * A function, because some tests change the state in place.
 */
const blank = () => blankVehicle({ cls: 'auto', mode: 'library' })

/** What a save writes after a change of a stored vehicle. */
function writes(row: Partial<Row<'vehicles'>>, change?: (state: VehicleFormState) => Partial<VehicleFormState>) {
  const edit = new Changes(vehicleFrom(stored(row)), { ...EDIT, columns: (state) => rowOf(state, SIZES) })
  // Without a change this assigns nothing, which stands for a save of an untouched form.
  Object.assign(edit.form, change?.(edit.form))
  return edit.columns()
}

describe('an edited vehicle', () => {
  // The rows hold text that the form spells differently, such as 'abc 1' for 'ABC 1' or 'black'
  // for 'Black'. Opening and saving must not count that as a change.
  it.each<Partial<Row<'vehicles'>>>([
    { year: '2015', make: 'Ford', model: 'F-150', color: 'black', license_plate: 'abc 1' },
    { vehicle_class: 'marine', year: '2010', model: 'Sea Ray 320', hin: 'abc123' },
    { vehicle_class: 'moto', display_name: 'The Beast', color: 'Nardo gray', extra_plates: ['B 2'], vin: 'short' },
    { vehicle_class: 'auto', make: 'Honda', vin: VIN.toLowerCase(), vin_decoded: { ...ACCORD } },
  ])('%o is not written by a save that changed nothing', (row) => expect(writes(row)).toEqual({}))

  it('writes what was changed and nothing beside it', () => {
    const row = { year: '2015', make: 'Ford', model: 'F-150', color: 'black' }
    expect(writes(row, () => ({ color: 'Red' }))).toEqual({ color: 'Red' })
    // The blank plate is skipped, and the color stays out although the form would spell it
    // 'Black'.
    expect(writes(row, () => ({ plates: [' ', 'abc 1'] }))).toEqual({ license_plate: 'ABC 1' })
  })

  it('drops what its VIN stood for together with the VIN', () => {
    const row = { vehicle_class: 'auto', make: 'Honda', vin: VIN, vin_decoded: { ...ACCORD } }
    // The old answer belongs to another VIN, so rowOf gives null for it, and EDIT ties both
    // columns together.
    expect(writes(row, () => ({ vin: OTHER_VIN }))).toEqual({ vin: OTHER_VIN, vin_decoded: null })
    // A boat has no VIN in its row, so both columns are emptied.
    expect(writes(row, (state) => chooseClass(state, 'marine'))).toMatchObject({ vin: null, vin_decoded: null })
  })
})

describe('a VIN', () => {
  it('is verified only while the answer is about the VIN in the field', () => {
    const state = { ...blank(), vin: VIN }
    expect(vinState(state)).toBe('')
    Object.assign(state, takeDecoded(state, VIN, ACCORD))
    expect(vinState(state)).toBe('verified')
    // Cut to 16 characters, it counts as still being typed.
    expect(vinState({ ...state, vin: VIN.slice(1) })).toBe('')
    expect(vinState({ ...state, vin: OTHER_VIN })).toBe('')
    expect(rowOf({ ...state, vin: OTHER_VIN }, SIZES).vin_decoded).toBeNull()
  })

  it('names a car but not an RV, and nothing when the answer is of no use', () => {
    const rv = { ...blank(), cls: 'rv' as const, vin: VIN }
    // An RV is named by its own name field, so the answer gives it a kind but no selection.
    expect(takeDecoded(rv, VIN, ACCORD)).not.toHaveProperty('sel')
    expect(takeDecoded(blank(), VIN, ACCORD).sel).toEqual({ year: '2003', make: 'Honda', model: 'Accord', trim: 'EX' })
    // The code '1' makes the answer useless: decoded keeps the VIN with null data, which reads as
    // 'check'.
    const doubtful = takeDecoded(blank(), VIN, { ...ACCORD, errorCode: '1' })
    expect(vinState({ ...blank(), vin: VIN, ...doubtful })).toBe('check')
    expect(doubtful).not.toHaveProperty('sel')
  })

  it('stays when another vehicle is picked, without what it stood for', () => {
    const decoded = { ...blank(), vin: VIN, ...takeDecoded(blank(), VIN, ACCORD) }
    // chooseVehicle clears decoded but leaves the VIN alone.
    const picked = { ...decoded, ...chooseVehicle(decoded, PILOT) }
    expect(rowOf(picked, SIZES)).toMatchObject({ vin: VIN, vin_decoded: null, model: 'Pilot', trim: null })
  })
})

describe('the size', () => {
  it('follows the newest suggestion until somebody taps one', () => {
    const state = { ...blank(), kind: { vehicleType: 'Truck' } }
    expect(sizeOf(state, SIZES)).toBe('Truck')
    // The kind stays, but the new class goes into the suggestion and turns Truck into Motorcycle.
    Object.assign(state, chooseClass(state, 'moto'))
    expect(sizeOf(state, SIZES)).toBe('Motorcycle')
    expect(sizeOf({ ...state, size: 'Car' }, SIZES)).toBe('Car')
    // Two sizes fit an SUV here, so none is suggested.
    expect(sizeOf({ ...state, kind: { bodyClass: 'SUV' }, cls: 'auto' }, ['Small SUVs', 'Large SUVs'])).toBe('')
  })

  it('is not suggested for a stored vehicle that nobody touched', () => {
    // vehicleFrom leaves kind null, while a blank motorcycle gets an empty kind and with it a
    // suggestion.
    expect(sizeOf(vehicleFrom(stored({ vehicle_class: 'moto', make: 'KTM' })), SIZES)).toBe('')
  })
})

it('takes its name along to a class without the library, and leaves the size behind', () => {
  const car = { ...blank(), sel: PILOT, size: 'SUV', vin: VIN }
  // Leaving the library classes empties the size and fills the empty name from the selection.
  const rv = { ...car, ...chooseClass(car, 'rv') }
  expect(rowOf(rv, SIZES)).toMatchObject({
    vehicle_class: 'rv',
    display_name: '2022 Honda Pilot',
    vehicle_type: null,
    vin: VIN,
  })
  // The selection was kept in the state, so the way back needs no new search.
  expect({ ...rv, ...chooseClass(rv, 'auto') }.sel).toEqual(PILOT)
})

it('can be saved as soon as it has a name of its kind', () => {
  const typed = { ...blank(), ...chooseMode(blank(), 'typed') }
  expect(canSave(typed)).toBe(false)
  expect(canSave({ ...typed, typed: 'The Beast' })).toBe(true)
  // In library mode a typed name does not count; a selection is needed.
  expect(canSave({ ...blank(), typed: 'The Beast' })).toBe(false)
  // An empty typed name is filled from the selection, so switching loses nothing.
  expect(chooseMode({ ...blank(), sel: PILOT }, 'typed').typed).toBe('2022 Honda Pilot')
})
