/*
 * Checks the rules behind the edit sheets on plain literal records, without opening a sheet. The
 * first tests cover what the customer form shows and which columns it gives back. The others cover
 * moving a schedule along with its drop-off, pricing a service choice, and matching that choice to
 * catalog rows.
 */
import { expect, it } from 'vitest'
import type { CustomerRecord } from '../../../shared/business/records/customer.ts'
import {
  missingFields,
  personColumns,
  personOf,
  vehicleColumns,
  vehicleOf,
  visitColumns,
  withFurtherPhone,
} from './customer-form.ts'
import { movedTo } from './move.ts'
import { catalogRow, choiceLines, choiceOf, choiceTotal, withVehicle } from './service-choice.ts'

/**
 * A company by default; a test that needs a private customer overrides `customer_type`.
 */
const company = { full_name: 'Ada May Lindgren', customer_type: 'business', phone: null, email: null }

it('keeps both first names when the last one is corrected, and the name of a company whole', () => {
  const person = personOf({ ...company, customer_type: 'person', last_name: 'Lindgren' })
  expect(person).toMatchObject({ first: 'Ada May', last: 'Lindgren' })
  expect(personColumns({ ...person, last: 'Lund' })).toMatchObject({ full_name: 'Ada May Lund', last_name: 'Lund' })
  // A last name of spaces counts as none: it becomes null, and the full name gets no space at its
  // end.
  expect(personColumns({ ...person, last: ' ' })).toMatchObject({ full_name: 'Ada May', last_name: null })
  expect(personOf(company)).toMatchObject({ first: 'Ada May Lindgren', last: '' })
  // The column has to be absent, not null, so that saving a company leaves its `last_name` as it
  // is.
  expect(personColumns(personOf(company), company)).not.toHaveProperty('last_name')
})

it('corrects the number that the job shows, and leaves the main one', () => {
  const [main, further, now] = ['(732) 555-0181', '(732) 555-0182', '(732) 555-0183']
  const listed = (...numbers: string[]) => ({ phone: main, phones: numbers.map((number) => ({ label: null, number })) })
  const bob = listed(main, further) as unknown as CustomerRecord
  // The further number is second in the list and is shown. The main one is first, and the last one
  // isn't the customer's at all, so both of these fall back to the main number.
  expect([further, main, '(732) 555-0199'].map((shown) => personOf(bob, shown).phone)).toEqual([further, main, main])
  // `phone` keeps the main number; only the second entry of `phones` is replaced.
  expect(withFurtherPhone({ full_name: 'Bob', phone: now }, bob, [further])).toEqual({
    full_name: 'Bob',
    ...listed(main, now),
  })
  // The first answer got lost.
  expect(withFurtherPhone({ phone: now }, listed(main, now) as unknown as CustomerRecord, [further])).toEqual({})
})

it('takes the trim off a vehicle that turns out to be another one, and only then', () => {
  const found = { year: '2021', make: 'Subaru', model: 'Outback', color: null, trim: 'Sport', display_name: null }
  const form = vehicleOf(found)
  // The color doesn't tell one vehicle from another, so the trim stays.
  expect(vehicleColumns({ ...form, color: 'Red' }, found)).toEqual({ ...found, color: 'Red' })
  expect(vehicleColumns({ ...form, model: 'Forester' }, found)).toMatchObject({ model: 'Forester', trim: null })
  const typed = { ...found, make: '', model: 'Beast', display_name: '2021 Beast' }
  // With a typed name stored, a new one is put together from the parts: "2021" and "Monster", with
  // the empty make left out.
  expect(vehicleColumns({ ...vehicleOf(typed), model: 'Monster' }, typed).display_name).toBe('2021 Monster')
})

it('stores no address where the job is at its customer', () => {
  const form = { address: '9 Pier ', notes: '' }
  // The space after "9 Pier" is trimmed before comparing, so the job follows its customer.
  expect(visitColumns(form, { address: '9 Pier' })).toEqual({ service_address: null, notes: null })
  expect(visitColumns(form, { address: '1 Pier' }).service_address).toBe('9 Pier')
  // The third argument is the address that the job had before. Being its own already, it stays,
  // although the customer's is the same.
  expect(visitColumns(form, { address: '9 Pier' }, '9 Pier').service_address).toBe('9 Pier')
})

it('asks a company for no more than its name and a place', () => {
  const [visit, job] = [{ address: '9 Pier' }, { customerType: 'business', locationType: 'field' as const }]
  // Each field that was checked has an entry, with an empty text if it is fine; joined, they show
  // that none complains.
  expect(Object.values(missingFields(personOf(company), visit, job)).join('')).toBe('')
  // The same data without a phone number, now judged as a private customer's.
  const ofPerson = missingFields(personOf(company), visit, { ...job, customerType: 'person' })
  expect(ofPerson['ec-phone']).toBe('Please complete all required fields.')
})

it('moves the planned drop-off along with the job, never behind its start', () => {
  const before = { date: '2026-01-05', time: '2:00 PM', allDay: false, duration: 60, shop: true }
  const evening = { ...before, dropoffDate: '2026-01-04', dropoffTime: '6:00 PM' }
  // From the 5th to the 7th is two days, so the drop-off goes from the 4th to the 6th and keeps
  // its hour.
  expect(movedTo(evening, '2026-01-07', '2:00 PM')).toMatchObject({ dropoffDate: '2026-01-06', dropoffTime: '6:00 PM' })
  const noon = { ...before, dropoffDate: '2026-01-05', dropoffTime: '12:00 PM' }
  // The day stays, so the drop-off would still be at noon, four hours after the new start; both of
  // its fields are cleared.
  expect(movedTo(noon, '2026-01-05', '8:00 AM')).toMatchObject({ dropoffDate: null, dropoffTime: null })
})

it('prices the wax by the vehicle, and takes the first size where the old one is not offered', () => {
  const old = { category: 'Full', service: 'Essential Detail', vehicleType: 'Zeppelin', vehicleIds: [] }
  const choice = choiceOf({
    ...old,
    addons: [
      { name: 'Machine Wax', price: 50 },
      { name: 'Gone', price: 1 },
    ],
  })
  expect(choice.vehicle).not.toBe('Zeppelin')
  // The addon comes after the service, so the last line is the wax.
  const waxOf = (vehicle: string) => choiceLines({ ...choice, vehicle }, null).at(-1)
  expect(waxOf('Cars/Sedans')).toMatchObject({ kind: 'addon', name: 'Machine Wax', unit_price: 50 })
  // The job came with a wax price of 50, yet a large truck pays 70: the vehicle decides, not the
  // price that was handed in.
  expect(waxOf('Large Trucks')).toMatchObject({ unit_price: 70 })
  // More than the wax alone, so the service is in the total as well.
  expect(choiceTotal(choice)).toBeGreaterThan(50)
  expect(choiceLines(withVehicle({ ...choice, category: 'interior' }), null)[0]?.name).toBe('Interior Only')
})

it('knows what it chose in the catalog of the business', () => {
  const job = { category: 'full', service: 'Essential Detail', vehicleType: 'Cars/Sedans', vehicleIds: [] }
  const choice = choiceOf({ ...job, addons: [] })
  // Four rows, one for each pair of category and vehicle type. Only one has both right, and it
  // isn't the first.
  const services = ['boats', 'full'].flatMap((category) =>
    ['Large Trucks', 'Cars/Sedans'].map((vehicle_type) => ({
      id: `${category} ${vehicle_type}`,
      category,
      package: 'essential',
      vehicle_type,
    })),
  )
  // Two addons of the same name with the inactive one first, so a search by name alone would find
  // the wrong one.
  const addons = [false, true].map((is_active) => ({ id: String(is_active), name: 'Pet hair', is_active }))
  const rowOf = (kind: string, name: string) => catalogRow(choice, { kind, name }, { services, addons })
  expect(rowOf('service', 'Essential Detail')).toEqual({ service_id: 'full Cars/Sedans' })
  expect(rowOf('addon', 'Pet hair')).toEqual({ addon_id: 'true' })
  // An addon that the catalog lacks still gets its key, with null for the id.
  expect(rowOf('addon', 'Machine Wax')).toEqual({ addon_id: null })
})
