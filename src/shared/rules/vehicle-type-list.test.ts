import { expect, it } from 'vitest'
import { movedPrices, namesOf, problemsOf, typesOf, type VehicleType } from './vehicle-type-list.ts'

const CATALOG = [
  { id: 'car-1', vehicle_type: 'Car' },
  { id: 'suv-1', vehicle_type: 'SUV' },
  { id: 'truck-1', vehicle_type: 'Truck' },
  { id: 'car-2', vehicle_type: 'Car' },
  { id: 'single', vehicle_type: null },
]
const [car, suv, truck] = typesOf(['Car', 'SUV', 'Truck'], CATALOG) as [VehicleType, VehicleType, VehicleType]
const added = (name: string): VehicleType => ({ key: 'new', name, prices: [] })

it('keeps each price with its type when types trade names, also after the change was stored', () => {
  const swapped = [{ ...car, name: 'SUV ' }, { ...suv, name: 'Car' }, truck]
  const moved = { 'car-1': 'SUV', 'car-2': 'SUV', 'suv-1': 'Car' }
  expect(movedPrices(swapped, CATALOG)).toEqual(moved)
  expect(namesOf(swapped)).toEqual(['SUV', 'Car', 'Truck'])
  const stored = CATALOG.map((row) => ({
    ...row,
    vehicle_type: moved[row.id as keyof typeof moved] ?? row.vehicle_type,
  }))
  expect(movedPrices(swapped, stored)).toEqual({})
  expect(movedPrices([{ ...car, name: 'Car' }, suv], stored)).toEqual({
    'car-1': 'Car',
    'car-2': 'Car',
    'suv-1': 'SUV',
  })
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
