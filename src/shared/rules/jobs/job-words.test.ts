/*
 * Checks what a job and its vehicles are called, for staff, for customers and in short lists. The
 * vehicle cases run against one small fleet, in which two vans differ only by plate or unit
 * number.
 */
import { expect, it } from 'vitest'
import {
  type JobOfVehicles,
  jobName,
  nameForCustomer,
  vehiclesInShort,
  vehiclesOfJob,
  vehiclesText,
} from './job-words.ts'

const service = (name: string) => ({ kind: 'service', name })
const wax = { kind: 'addon', name: 'Wax' }

// A blank title counts as none. The first service names the job even when an add-on stands before
// it, and a line's name goes before the job's own package.
it.each([
  ['New car protection', { title: ' New car protection ', package: 'premium' }, [service('premium'), wax]],
  ['Premium Detail +2 more', { title: ' ', package: 'premium' }, [wax, service('premium'), service('Wash')]],
  ['Essential Detail', { package: 'old' }, [service('essential')]],
  ['Interior Only', { package: null, category: 'interior' }, []],
  ['', {}, []],
])('a job is called %o', (name, job, lines) => expect(jobName(job, lines)).toBe(name))

it('a customer reads the title of their estimate, and none that staff gave the job', () => {
  const names = [true, false].map((title_agreed) => nameForCustomer({ title: 'Redo, complained', title_agreed }, [wax]))
  expect(names).toEqual(['Redo, complained', 'Wax'])
})

const van = (id: string, license_plate: string | null, stock_numbers: string[] = []) => ({
  id,
  year: '2022',
  make: 'Ford',
  model: 'Transit',
  license_plate,
  stock_numbers,
})
const FLEET = [van('a', 'DEMO 31'), van('b', null, ['Unit 7']), { id: 'c', make: 'Kia' }, { id: 'd' }]
const PLATED = '2022 Ford Transit (DEMO 31)'

// The stored name replaces today's only on a finished job without deleted vehicles on its lines.
// In "Audi, Golf" the plate goes before the first comma, since it belongs to the first vehicle.
// With `firstIsGone` the stored name is put in front instead, and Kia stays.
it.each<[string, Partial<JobOfVehicles>, string[]]>([
  ['vans of one fleet by plate or unit', { vehicleIds: ['a', 'b'] }, [PLATED, '2022 Ford Transit (Unit 7)']],
  [
    'a single van of the fleet, too',
    { vehicleIds: ['a'], vehicle: '2022 Ford Transit', status: 'Completed' },
    [PLATED],
  ],
  ['one that has no like by its name', { vehicleIds: ['c', 'd'] }, ['Kia', 'Vehicle']],
  ['those deleted since', { vehicleIds: ['c'], lines: [{ vehicle: 'Golf' }, { vehicle: 'Golf' }] }, ['Kia', 'Golf']],
  ['what was worked on', { vehicleIds: ['c', 'a'], vehicle: 'Audi', status: 'Completed' }, ['Audi', PLATED]],
  [
    'its plate beside that',
    { vehicleIds: ['a'], vehicle: 'Audi, Golf', status: 'Completed' },
    ['Audi (DEMO 31), Golf'],
  ],
  [
    'the first one, deleted since, too',
    { vehicleIds: ['c'], vehicle: 'Audi', status: 'Completed', firstIsGone: true },
    ['Audi', 'Kia'],
  ],
  ['what it is called by now', { vehicleIds: ['c'], vehicle: 'Audi' }, ['Kia']],
  ['one that is only named', { vehicle: 'Audi' }, ['Audi']],
  ['none', {}, []],
])('a job names %s', (_, job, names) => {
  // The default status is an unfinished one, so a stored name is ignored unless the case finishes
  // the job or has no vehicles.
  const given = { status: 'Confirmed', vehicleIds: [], firstIsGone: false, vehicle: null, lines: [], ...job }
  expect(vehiclesOfJob(given, FLEET)).toEqual(names)
})

// "Vehicle" is the label of a vehicle without a name, so it gives empty text when it stands alone.
it('lists have room for one vehicle, and nobody reads of a nameless one', () => {
  expect([['Kia', 'Golf', 'Audi'], ['Kia'], ['Vehicle'], []].map(vehiclesInShort)).toEqual([
    'Kia +2 more',
    'Kia',
    '',
    '',
  ])
  expect([vehiclesText(['Kia', 'Golf'], ' and '), vehiclesText(['Vehicle'])]).toEqual(['Kia and Golf', ''])
})
