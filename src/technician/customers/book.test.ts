/*
 * Checks how the book brings together customers from jobs and those typed in by hand: who counts
 * as the same person, which details win, and how addresses and vehicles are kept. The book is one
 * map for the whole module, so each test starts from a map that was emptied and filled from the
 * same jobs.
 */
import { beforeEach, expect, it } from 'vitest'
import type { JobRecord } from '../../shared/business/records/job.ts'
import {
  CUSTOMER_PROFILES,
  getAllCustomerSummaries,
  getOrCreateCustomerProfile,
  jobsOf,
  saveAddress,
  saveVehicle,
  seedCustomerProfilesFromJobs,
} from './book.ts'

/**
 * Without a customerId the mail address becomes the key. The cast lets the job carry just the
 * fields that the book reads.
 */
const job = (email: string, name: string, total: number, address = '1 Main St, Salem', customerId = '') =>
  ({
    customerId,
    customer: { email, name, phone: '503' },
    total,
    address,
    vehicleNames: ['2020 Ford F-150'],
    vehicleType: 'Truck',
  }) as JobRecord

const JOBS = [
  job('a@x.test', 'Ann', 100),
  job('', 'No Mail', 50),
  job('A@x.test', 'Other Ann', 7),
  job('a@x.test', 'Ann', 20.5),
]

beforeEach(() => {
  CUSTOMER_PROFILES.clear()
  seedCustomerProfilesFromJobs(JOBS)
})

it('lists each customer once, those of jobs first', () => {
  getOrCreateCustomerProfile('new@x.test', { name: 'New', phone: '1' })
  // The jobs' own name stays on the list.
  getOrCreateCustomerProfile('a@x.test', { name: 'Renamed', phone: '' })
  // Ann's two jobs make 100 + 20.5 = 120.5. New has no job and comes last, with zeros.
  expect(getAllCustomerSummaries(JOBS).map((each) => [each.name, each.jobsCount, each.totalSpent])).toEqual([
    ['Ann', 2, 120.5],
    ['Other Ann', 1, 7],
    ['New', 0, 0],
  ])
  // The empty phone did not overwrite the "503" that the jobs brought.
  expect(CUSTOMER_PROFILES.get('a@x.test')).toMatchObject({ name: 'Renamed', phone: '503' })
  expect(CUSTOMER_PROFILES.size).toBe(3)
})

it('tells two people with one address apart, and knows who was noted here', () => {
  CUSTOMER_PROFILES.clear()
  getOrCreateCustomerProfile('us@x.test', { name: 'Ann', email: 'us@x.test' })!.notes = 'Gate 7'
  const jobs = [job('us@x.test', 'Ann', 100, '1 Main St', 'ann'), job('us@x.test', 'Bo', 30, '1 Main St', 'bo')]
  // Ann's job has the noted name and mail, so her profile moves from the mail to the key "ann"
  // with its notes. Bo finds nothing under the mail any more and gets a profile of his own.
  seedCustomerProfilesFromJobs(jobs)
  expect(getAllCustomerSummaries(jobs).map((each) => [each.name, each.totalSpent])).toEqual([
    ['Ann', 100],
    ['Bo', 30],
  ])
  expect(jobsOf('bo', jobs)).toEqual([jobs[1]])
  expect([...CUSTOMER_PROFILES.values()].map(({ notes }) => notes)).toEqual(['Gate 7', ''])
})

it('leaves one of a couple alone when a job of the other arrives', () => {
  CUSTOMER_PROFILES.clear()
  getOrCreateCustomerProfile('us@x.test', { name: 'Jane Smith', phone: '1', email: 'us@x.test' })
  // The mail is the same but the name is not, so Jane stays under the mail and Bob starts under
  // "bob".
  seedCustomerProfilesFromJobs([job('us@x.test', 'Bob Smith', 30, '1 Main St', 'bob')])
  expect([...CUSTOMER_PROFILES.values()].map(({ name }) => name)).toEqual(['Jane Smith', 'Bob Smith'])
})

it('keeps the name that was typed here until jobs bring another one', () => {
  const profile = getOrCreateCustomerProfile('a@x.test', { name: 'Ann Lee' })!
  // These jobs were already read before the test, so "Ann" is known and does not replace the typed
  // name. "Ann Berg" below is new, and does.
  seedCustomerProfilesFromJobs(JOBS)
  expect(profile.name).toBe('Ann Lee')
  seedCustomerProfilesFromJobs([job('a@x.test', 'Ann Berg', 5)])
  expect(profile.name).toBe('Ann Berg')
})

it('has each vehicle of a job as one of its own', () => {
  // The Ford is there from the first reading and is not added twice. Only the first vehicle takes
  // the job's type, so the Kia has none, and the bare word "Vehicle" makes no entry.
  seedCustomerProfilesFromJobs([{ ...JOBS[0]!, vehicleNames: ['2020 Ford F-150', 'Kia Soul', 'Vehicle'] }])
  const { vehicles } = getOrCreateCustomerProfile('a@x.test')!
  expect(vehicles.map(({ matchString, vehicleType }) => [matchString, vehicleType])).toEqual([
    ['2020 Ford F-150', 'Truck'],
    ['Kia Soul', ''],
  ])
})

it('keeps an address on its jobs until the place changes, and one default', () => {
  const profile = getOrCreateCustomerProfile('a@x.test')!
  const [home] = profile.addresses
  const data = { label: 'Home', street: '1 Main St', city: 'Salem', state: '', zip: '', notes: 'gate', isDefault: true }
  // With addressChanged false the line that ties the address to its jobs stays, though the other
  // fields are taken over.
  saveAddress(profile, home, { ...data, addressChanged: false })
  expect(home).toMatchObject({ matchString: '1 Main St, Salem', city: 'Salem', notes: 'gate' })
  expect(home).not.toHaveProperty('addressChanged')
  saveAddress(profile, home, { ...data, street: '2 Elm St', addressChanged: true })
  expect(home!.matchString).toBe('2 Elm St, Salem')

  // Without a vehicle to change, one is added. As the new default it takes that mark from the
  // Ford.
  saveVehicle(profile, undefined, { year: '', make: 'Kia', model: 'Soul', color: 'Red', plate: '', isDefault: true })
  expect(profile.vehicles.map(({ matchString, isDefault }) => [matchString, isDefault])).toEqual([
    ['2020 Ford F-150', false],
    ['Kia Soul (Red)', true],
  ])
})
