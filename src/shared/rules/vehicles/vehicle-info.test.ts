import { describe, expect, it } from 'vitest'
import {
  classOf,
  keepMake,
  label,
  legacy,
  parseTyped,
  sizeFits,
  suggestSize,
  toRow,
  vinCheck,
  vinFrom,
} from './vehicle-info.ts'

it.each([
  [null, 'Vehicle'],
  [{}, 'Vehicle'],
  [{ display_name: ' The Beast ', year: '2020', make: 'Ford' }, 'The Beast'],
  [{ year: '2020', make: ' Ford ', model: '', trim: null }, '2020 Ford'],
])('%o reads as %s', (vehicle, text) => expect(label(vehicle)).toBe(text))

it('reads unknown classes as a car and knows the rows from before classes', () => {
  expect([classOf({ vehicle_class: 'boat' }), classOf(null), classOf({ vehicle_class: 'rv' })]).toEqual([
    'auto',
    'auto',
    'rv',
  ])
  expect([legacy({}), legacy({ display_name: 'Van' }), legacy({ vehicle_class: 'auto' }), legacy(null)]).toEqual([
    true,
    false,
    false,
    false,
  ])
})

it.each([
  ['  2019   Ford  F-150 ', '2019', 'Ford F-150'],
  ['2019', '', '2019'],
  ['1899 Benz', '', '1899 Benz'],
  ['20195 X', '', '20195 X'],
])('parses %o', (name, year, model) => expect(parseTyped(name)).toEqual({ year, make: '', model }))

it.each([
  [' 1hgcm-82633 a004352', null],
  ['1M8GDM9AXKP042788', null],
  ['1M8GDM9A1KP042788', 'checkdigit'],
  ['1HGCM82633A00435', 'length'],
  ['1HGCM82633A0043522', 'length'],
  ['1HGCM82633AO04352', 'letters'],
])('checks the VIN %o: %o', (vin, reason) => expect(vinCheck(vin)).toEqual({ valid: reason === null, reason }))

describe('size for pricing', () => {
  const sizes = ['Car', ' SUV ', 'Truck', '']
  it.each([
    [{ bodyClass: 'Pickup' }, sizes, 'Truck'],
    [{ cls: 'auto', bodyClass: 'Sedan/Saloon' }, sizes, 'Car'],
    [{ vehicleType: 'Multipurpose Passenger Vehicle (MPV)' }, sizes, 'SUV'],
    [{ bodyClass: 'Sport Utility Vehicle' }, ['Small SUV', 'Large SUV'], null],
    [{ bodyClass: 'Minivan', vehicleType: 'Multipurpose Passenger Vehicle (MPV)' }, ['SUV', 'Van'], 'Van'],
    [{ cls: 'moto' }, ['Car', 'Motorcycle'], 'Motorcycle'],
    [{ cls: 'rv', bodyClass: 'Truck' }, sizes, null],
    [{}, sizes, null],
  ])('%o among %o: %o', (kind, among, size) => expect(suggestSize(among, kind)).toBe(size))

  it('fits whatever the class', () => {
    expect([sizeFits('Big Truck', { cls: 'rv', bodyClass: 'Pickup' }), sizeFits('Car', {})]).toEqual([true, false])
  })
})

it('keeps the makes of cars, trucks and motorcycles', () => {
  const make = (type: string, name = 'Ford') => ({ MakeName: name, VehicleTypeName: type })
  expect([make('Truck '), make('Trailer'), make('Truck', ' '), null].map(keepMake)).toEqual([true, false, false, false])
})

describe('stored row', () => {
  it('writes a typed name, its year and no trim for a class without library', () => {
    const row = toRow({ cls: 'rv', name: '2015  Winnebago Vista', trim: 'LX', size: 'Truck', hin: 'abc' })
    expect(row).toMatchObject({
      vehicle_class: 'rv',
      display_name: '2015  Winnebago Vista',
      year: '2015',
      make: '',
      model: 'Winnebago Vista',
      trim: null,
      vehicle_type: null,
      hin: null,
    })
  })
  it('writes a library pick with its plates in order', () => {
    const fields = { cls: 'spaceship', year: '2020', make: 'Ford', model: 'Focus', trim: ' SE ', size: 'Car' }
    expect(toRow({ ...fields, plates: [' ', ' AB 1 ', 'CD2'], vin: 'x-1 y', stockNumbers: 'no list' })).toMatchObject({
      vehicle_class: 'auto',
      display_name: null,
      make: 'Ford',
      trim: 'SE',
      license_plate: 'AB 1',
      extra_plates: ['CD2'],
      stock_numbers: [],
      vin: 'X1Y',
      vehicle_type: 'Car',
    })
  })
  it('writes an empty car for no fields', () => {
    expect(toRow(null)).toEqual(toRow({}))
    expect(toRow(null)).toMatchObject({ vehicle_class: 'auto', make: '', extra_plates: [] })
  })
  it('keeps what only boats and aircraft have', () => {
    const fields = { name: 'Sea', hin: 'us-1', tail: 'n12', storedAt: ' Dock 4 ' }
    expect(toRow({ ...fields, cls: 'marine' })).toMatchObject({ hin: 'US-1', tail_number: null, stored_at: 'Dock 4' })
    expect(toRow({ ...fields, cls: 'aviation' })).toMatchObject({ hin: null, tail_number: 'N12', stored_at: 'Dock 4' })
  })
})

it.each([
  ['I1HGCM82633A004352', '1HGCM82633A004352'],
  ['https://x.test/?v=1hgcm-8263 3a004352', '1HGCM82633A004352'],
  ['1HGCM82633A0043521HG', '1HGCM82633A004352'],
  ['1HGCM82633A00435', null],
  [null, null],
])('finds in the code %o the VIN %o', (code, vin) => expect(vinFrom(code)).toBe(vin))
