import { expect, it } from 'vitest'
import { namedPrices, namesOf, problemsOf, renamedTypes, typesOf, type VehicleType } from './vehicle-type-list.ts'

const CATALOG = [
  { id: 'car-1', vehicle_type: 'Car' },
  { id: 'suv-1', vehicle_type: 'SUV' },
  { id: 'truck-1', vehicle_type: 'Truck' },
  { id: 'car-2', vehicle_type: 'Car' },
  { id: 'single', vehicle_type: null },
]
const [car, suv, truck] = typesOf(['Car', 'SUV', 'Truck'], CATALOG) as [VehicleType, VehicleType, VehicleType]
const price = (id: string, vehicle_type: string) => ({ id, vehicle_type })
const added = (name: string): VehicleType => ({ place: 'new', name, prices: [] })

it('keeps each price with its type when types trade names', () => {
  const swapped = [{ ...car, name: 'SUV ' }, { ...suv, name: 'Car' }, truck]
  expect(namesOf(swapped)).toEqual(['SUV', 'Car', 'Truck'])
  expect(namedPrices(swapped)).toEqual({ 'car-1': 'SUV', 'car-2': 'SUV', 'suv-1': 'Car', 'truck-1': 'Truck' })
  expect(renamedTypes([car, suv, truck], swapped)).toEqual({ Car: 'SUV', SUV: 'Car' })
})

it.each<[what: string, types: VehicleType[], problems: string[]]>([
  ['a name of blanks', [car, added('  ')], ['', 'Every vehicle type needs a name.']],
  ['one name in two letter cases', [suv, added(' suv')], ['', 'Two vehicle types have the same name.']],
  [
    'a renamed type on the prices of a removed one',
    [{ ...car, name: 'Truck' }, suv],
    [expect.stringContaining('Prices for "Truck" still exist'), ''],
  ],
  ['a new type, which takes over the prices of a removed one', [car, suv, added('Truck')], ['', '', '']],
  [
    'types that trade names',
    [
      { ...car, name: 'SUV' },
      { ...suv, name: 'Car' },
    ],
    ['', ''],
  ],
])('judges %s', (_, types, problems) => {
  expect(problemsOf(types, CATALOG)).toEqual(problems)
})

it.each<[what: string, saved: string[], catalog: { id: string; vehicle_type: string }[], places: string[]]>([
  ['another name', ['SUV', 'Sedan'], [price('s', 'SUV'), price('c', 'Sedan')], ['suv', 'car']],
  ['the name of the other', ['Car', 'SUV'], [price('s', 'Car'), price('c', 'SUV')], ['suv', 'car']],
  ['no prices any more', ['SUV', 'Car'], [], ['suv', 'car']],
  ['a price of the other', ['SUV', 'Car'], [price('s', 'SUV'), price('c', 'SUV')], ['suv', 'car']],
])('a type stays the same one with %s', (_, saved, catalog, places) => {
  const known = [
    { place: 'car', name: 'Car', prices: ['c'] },
    { place: 'suv', name: 'SUV', prices: ['s'] },
  ]
  expect(typesOf(saved, catalog, known).map(({ place }) => place)).toEqual(places)
})
