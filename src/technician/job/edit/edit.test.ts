import { expect, it } from 'vitest'
import { customerColumns, customerFormOf, jobColumns, missingFields, vehicleColumns } from './customer-form.ts'
import { movedTo } from './move.ts'
import { choiceLines, choiceOf, choiceTotal, withVehicle } from './service-choice.ts'

const person = {
  customer: { name: 'Ada May Lindgren', phone: '619', email: 'a@example.com', stage: null, createdAt: null },
  customerType: 'person',
  address: '14 Gull Street',
  notes: '',
  locationType: 'field' as const,
}

it('writes only what was changed of a customer, their vehicle and the job', () => {
  const opened = customerFormOf(person, { year: '2021', make: 'Subaru', model: 'Outback', color: null })
  expect(opened).toMatchObject({ first: 'Ada', last: 'May Lindgren' })
  expect([customerColumns(opened, { ...opened }, false), vehicleColumns(opened, opened)]).toEqual([null, null])
  expect(customerColumns(opened, { ...opened, last: '' }, false)).toEqual({ full_name: 'Ada', last_name: null })
  expect(customerColumns(opened, { ...opened, phone: '555' }, false)).toEqual({ phone: '555' })
  expect(vehicleColumns(opened, { ...opened, color: 'Red' })).toEqual({ color: 'Red' })
  expect(vehicleColumns(opened, { ...opened, model: 'Forester' })).toEqual({
    ...{ model: 'Forester', display_name: null, trim: null },
  })
  expect(jobColumns(opened, { ...opened, address: '9 Pier' }, '9 Pier')).toEqual({ service_address: null })
  expect(jobColumns(opened, { ...opened, address: '9 Pier' }, '1 Pier')).toEqual({ service_address: '9 Pier' })
})

it('keeps the name of a company whole, and asks it for no more than that and a place', () => {
  const company = { ...person, customerType: 'business', customer: { ...person.customer, phone: '', email: '' } }
  const opened = customerFormOf(company)
  expect(opened).toMatchObject({ first: 'Ada May Lindgren', last: '' })
  expect(Object.values(missingFields(opened, company)).join('')).toBe('')
  expect(missingFields(opened, person)['ec-phone']).toBe('Please complete all required fields.')
})

it('moves the planned drop-off along with the job, never behind its start', () => {
  const before = { date: '2026-01-05', time: '2:00 PM', allDay: false, duration: 60, shop: true }
  const evening = { ...before, dropoffDate: '2026-01-04', dropoffTime: '6:00 PM' }
  expect(movedTo(evening, '2026-01-07', '2:00 PM')).toMatchObject({ dropoffDate: '2026-01-06', dropoffTime: '6:00 PM' })
  const noon = { ...before, dropoffDate: '2026-01-05', dropoffTime: '12:00 PM' }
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
  const waxOf = (vehicle: string) => choiceLines({ ...choice, vehicle }, null).at(-1)
  expect(waxOf('Cars/Sedans')).toMatchObject({ kind: 'addon', name: 'Machine Wax', unit_price: 50 })
  expect(waxOf('Large Trucks')).toMatchObject({ unit_price: 70 })
  expect(choiceTotal(choice)).toBeGreaterThan(50)
  expect(choiceLines(withVehicle({ ...choice, category: 'interior' }), null)[0]?.name).toBe('Interior Only')
})
