/*
 * Checks a customer's profile as it is filled by hand and from jobs, and the conversion between a
 * vehicle and its text. The list tests change one profile step by step, so each expectation
 * depends on the calls before it.
 */
import { expect, it } from 'vitest'
import {
  addAddress,
  addFromJob,
  formatVehicleLine,
  newProfile,
  parseVehicleString,
  removeEntry,
  setDefault,
} from './customer-profile.ts'

const defaults = (list: { isDefault: boolean }[]) => list.map((entry) => entry.isDefault)

it('keeps exactly one default through adding and removing', () => {
  const profile = newProfile('a@x.test')
  const first = addAddress(profile, { street: '1 Main St', city: 'Salem' })
  expect(first).toMatchObject({ label: 'Other', isDefault: true, matchString: '1 Main St, Salem' })
  const second = addAddress(profile, { street: '2 Elm St', isDefault: true })
  expect(defaults(profile.addresses)).toEqual([false, true])
  removeEntry(profile.addresses, second.id)
  expect(defaults(profile.addresses)).toEqual([true])
  // No entry has the id -1, so the mark is taken from the only one and none is left.
  setDefault(profile.addresses, -1)
  expect(defaults(profile.addresses)).toEqual([false])
  removeEntry(profile.addresses, first.id)
  expect(profile.addresses).toEqual([])
})

it('takes each address and vehicle of the jobs once', () => {
  const profile = newProfile('a@x.test')
  const job = { address: '1 Main St', vehicle: '2020 Ford F-150 XL', vehicleType: 'Truck' }
  // The repeated job adds nothing, the blank address and the dash are skipped, and the last job
  // brings a new address with a known vehicle.
  for (const each of [job, job, { address: '', vehicle: '—' }, { ...job, address: '2 Elm St' }])
    addFromJob(profile, each)
  expect(profile.addresses.map((entry) => [entry.label, entry.street])).toEqual([
    ['Home', '1 Main St'],
    ['Other', '2 Elm St'],
  ])
  expect(profile.vehicles).toMatchObject([{ year: '2020', make: 'Ford', model: 'F-150 XL', vehicleType: 'Truck' }])
})

// Four leading digits count as the year, even alone; repeated spaces inside the model shrink to
// one.
it.each([
  ['2020 Ford F-150  XL', '2020', 'Ford', 'F-150 XL'],
  ['Ford Focus', '', 'Ford', 'Focus'],
  ['2020', '2020', '', ''],
  [null, '', '', ''],
])('parses the vehicle text %o', (text, year, make, model) => {
  expect(parseVehicleString(text)).toEqual({ year, make, model })
})

it('shows a vehicle by its name, with its colour', () => {
  expect(formatVehicleLine({ make: 'Ford', color: 'Red' })).toBe('Ford (Red)')
  expect(formatVehicleLine({ make: 'Ford', display_name: 'Beast' })).toBe('Beast')
  // Two vehicles that are both just 'Ford' are told apart by plate once the list is passed along.
  const [van, other] = ['BAY 1', 'BAY 2'].map((license_plate) => ({ id: license_plate, make: 'Ford', license_plate }))
  expect(formatVehicleLine({ ...van, color: 'Red' }, [van!, other!])).toBe('Ford (BAY 1) (Red)')
})
