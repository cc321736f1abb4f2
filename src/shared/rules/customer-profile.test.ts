/*
 * Checks how a customer's profile is gathered from jobs and from the stored row, and how its
 * default entries are kept. The functions change the profile they are given, so each step in a
 * test builds on the ones before it. The last cases cover the vehicle texts that are read and
 * shown.
 */
import { describe, expect, it } from 'vitest'
import {
  addAddress,
  addFromJob,
  addFromRow,
  formatVehicleLine,
  newProfile,
  parseVehicleString,
  removeEntry,
  setDefault,
  storedAddresses,
} from './customer-profile.ts'

const defaults = (list: { isDefault: boolean }[]) => list.map((entry) => entry.isDefault)

it('keeps exactly one default through adding and removing', () => {
  const profile = newProfile('a@x.test')
  const first = addAddress(profile, { street: '1 Main St', city: 'Salem' })
  expect(first).toMatchObject({ label: 'Other', isDefault: true, matchString: '1 Main St, Salem' })
  // A new default takes the mark from the first address; once it is removed, the mark goes back to
  // the one that is left.
  const second = addAddress(profile, { street: '2 Elm St', isDefault: true })
  expect(defaults(profile.addresses)).toEqual([false, true])
  removeEntry(profile.addresses, second.id)
  expect(defaults(profile.addresses)).toEqual([true])
  // -1 picks no entry, which leaves the list without a default.
  setDefault(profile.addresses, -1)
  expect(defaults(profile.addresses)).toEqual([false])
  removeEntry(profile.addresses, first.id)
  expect(profile.addresses).toEqual([])
})

describe('gathering', () => {
  it('takes each address and vehicle of the jobs once', () => {
    const profile = newProfile('a@x.test')
    const job = { address: '1 Main St', vehicle: '2020 Ford F-150 XL', vehicleType: 'Truck' }
    // The second job repeats the first, the third has an empty address and a dash for its vehicle,
    // and the fourth brings a new address with the known vehicle. That makes two addresses and one
    // vehicle.
    for (const each of [job, job, { address: '', vehicle: '—' }, { ...job, address: '2 Elm St' }])
      addFromJob(profile, each)
    expect(profile.addresses.map((entry) => [entry.label, entry.street])).toEqual([
      ['Home', '1 Main St'],
      ['Other', '2 Elm St'],
    ])
    expect(profile.vehicles).toMatchObject([{ year: '2020', make: 'Ford', model: 'F-150 XL', vehicleType: 'Truck' }])
  })

  it('makes a vehicle known from a job the stored one when its row arrives', () => {
    const profile = newProfile('a@x.test')
    addFromJob(profile, { vehicle: '2020 Ford' })
    addFromRow(profile, { vehicles: [{ id: 'v1', year: '2020', make: 'Ford', license_plate: 'AB1' }] })
    // The array must match in length too, so this also proves that the row was merged into the
    // job's vehicle and not added beside it.
    expect(profile.vehicles).toMatchObject([{ supabaseId: 'v1', plate: 'AB1', isDefault: true }])
  })

  it('takes a customers row over, and a second load adds nothing', () => {
    // Holds the awkward cases: an address without a street, an empty and a null entry, and two
    // vehicles that both claim to be the default.
    const row = {
      notes: 'Dog',
      addresses: [
        { label: 'Home', address: 'Here', place_id: 'p' },
        { address: '1 Main St, Salem', street: '1 Main St', city: 'Salem', notes: 'Gate 5', isDefault: true },
        { address: '' },
        null,
      ],
      vehicles: [
        { id: 'v1', year: '2020', make: 'Ford', license_plate: 'AB1', is_default: true },
        { id: 'v2', display_name: 'Boat', is_default: true },
      ],
    }
    const profile = newProfile('a@x.test')
    addFromRow(profile, row)
    // The second load has other notes and a sparser vehicle. The notes first taken stay, and so
    // does the plate, while `raw` shows the newer row.
    addFromRow(profile, { ...row, notes: 'Cat', vehicles: [{ id: 'v1', color: 'Red' }] })
    expect(profile.notes).toBe('Dog')
    // The text "Here" also serves as the street, missing parts are written as null, and the empty
    // and null entries are gone.
    expect(storedAddresses(profile)).toEqual([
      {
        label: 'Home',
        address: 'Here',
        street: 'Here',
        city: null,
        state: null,
        zip: null,
        notes: null,
        isDefault: false,
      },
      {
        label: 'Other',
        address: '1 Main St, Salem',
        street: '1 Main St',
        city: 'Salem',
        state: null,
        zip: null,
        notes: 'Gate 5',
        isDefault: true,
      },
    ])
    // Of two claimed defaults the later one, v2, keeps the mark.
    expect(profile.vehicles).toMatchObject([
      { supabaseId: 'v1', plate: 'AB1', isDefault: false, raw: { color: 'Red' } },
      { supabaseId: 'v2', matchString: 'Boat', isDefault: true },
    ])
  })
})

// Without a leading year the first word is the make. Double spaces in the model shrink to one.
it.each([
  ['2020 Ford F-150  XL', '2020', 'Ford', 'F-150 XL'],
  ['Ford Focus', '', 'Ford', 'Focus'],
  ['2020', '2020', '', ''],
  [null, '', '', ''],
])('parses the vehicle text %o', (text, year, make, model) => {
  expect(parseVehicleString(text)).toEqual({ year, make, model })
})

it('shows a vehicle by its row, with its colour', () => {
  expect(formatVehicleLine({ make: 'Ford', color: 'Red' })).toBe('Ford (Red)')
  // A display name in the stored row takes the place of the text built from make and colour.
  expect(formatVehicleLine({ make: 'Ford', raw: { id: 'v', display_name: 'Beast' } })).toBe('Beast')
})
