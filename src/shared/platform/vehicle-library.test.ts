/*
 * Tests the vehicle library, its search and its spelling of makes without a network. `setUp` gives
 * each library its own clock, storage and service, and records every path it asks, so the tests
 * can tell a kept list from a new request by counting. The tables below answer those paths with
 * deliberately untidy names.
 */
import { expect, it, vi } from 'vitest'
import { brand, create, niceMake } from './vehicle-library.ts'

const DAY = 24 * 60 * 60 * 1000

const MAKES: Record<string, string[]> = {
  car: ['BMW', 'MERCEDES-BENZ', 'HONDA', 'Some Kit Cars LLC'],
  mpv: ['HONDA', 'LAND ROVER'],
  truck: [],
  motorcycle: ['BMW MOTORRAD'],
}
const TYPE_NAMES: Record<string, string> = {
  car: 'Passenger Car',
  mpv: 'Multipurpose Passenger Vehicle (MPV)',
  truck: 'Truck',
  motorcycle: 'Motorcycle',
}
/**
 * The empty key answers requests that name no kind of vehicle. Its list holds a duplicate in other
 * case, a leading space, an empty name and numbers that plain text order would sort wrongly.
 */
const MODELS: Record<string, string[]> = {
  '': ['Pilot', 'Civic Type R', ' HR-V', 'pilot', 'CR 10', 'CR 2', ''],
  mpv: ['Pilot'],
  truck: ['Pilot', 'Ridgeline'],
}

function resultsOf(path: string): object[] {
  // The last part of the path is the kind only for makes and for models by kind; otherwise it is
  // the year, so the empty key is used.
  const type = path.split('/').at(-1)!
  if (path.startsWith('GetMakes')) {
    return MAKES[type]!.map((MakeName) => ({ MakeName, VehicleTypeName: TYPE_NAMES[type] }))
  }
  if (path.startsWith('DecodeVinValues')) return [{ Make: 'FREIGHTLINER-EV', Model: 'M2', ModelYear: 2020, Trim: null }]
  return (MODELS[path.includes('/vehicletype/') ? type : ''] ?? []).map((Model_Name) => ({ Model_Name }))
}

/** A library with a clock, a storage and a service of its own, and the paths that it asked. */
function setUp(answer: (path: string) => Promise<object[]> = async (path) => resultsOf(path)) {
  const entries = new Map<string, string>()
  const asked: string[] = []
  const clock = { now: Date.UTC(2026, 5, 12) }
  const library = create({
    now: () => clock.now,
    timeoutMs: 20,
    storage: {
      getItem: (key: string) => entries.get(key) ?? null,
      setItem: (key: string, value: string) => entries.set(key, value),
    } as unknown as Storage,
    fetch: async (url) => {
      const path = /\/api\/vehicles\/(.*)\?format=json$/.exec(url)![1]!
      asked.push(path)
      const Results = await answer(path)
      return { ok: true, json: async () => ({ Results }) }
    },
  })
  return { library, asked, clock }
}

it('offers known makes once, as they are written, and asks for them once', async () => {
  const { library, asked } = setUp()
  const makes = await Promise.all([library.makes(), library.makes()])
  expect(makes[0]).toEqual(['BMW', 'BMW Motorrad', 'Honda', 'Land Rover', 'Mercedes-Benz'])
  expect(makes[1]).toEqual(makes[0])
  // One request for each of the four kinds, not eight: the second caller shares the pending
  // promise.
  expect(asked).toHaveLength(4)
})

// A hit needs a year, a word boundary and more text. "2022honda" has no boundary; "2022-honda" has
// one, but leaves "-honda", which begins no make. The model text may start any word of the name,
// so "ty" finds "Civic Type R".
it.each([
  ['2022', []],
  ['honda pilot', []],
  ['2022honda', []],
  ['2022-honda', []],
  [' 2022  b ', ['BMW', 'BMW Motorrad']],
  ['2022 honda', ['Civic Type R', 'CR 2', 'CR 10', 'HR-V', 'Pilot']],
  ['2022 Honda ty', ['Civic Type R']],
])('finds by %o', async (typed, names) => {
  const { library } = setUp()
  const hits = await library.search(typed)
  expect(hits.map(({ make, model }) => model ?? make)).toEqual(names)
})

it('takes the longest make that a search names', async () => {
  const { library, asked } = setUp()
  // Both "BMW" and "BMW Motorrad" fit this text. Taking the shorter would leave "motorrad r" as
  // the start of a model.
  await library.search('2022 bmw motorrad r')
  expect(asked.at(-1)).toBe('GetModelsForMakeYear/make/bmw%20motorrad/modelyear/2022')
})

it('keeps lists for thirty days, also what it found nothing for', async () => {
  const { library, asked, clock } = setUp()
  // "Pilot" is listed as both mpv and truck, and the first kind in the library's order wins. Each
  // new question costs four requests, one for each kind.
  expect(await library.typeOf(2022, 'Honda', 'PILOT')).toBe('Multipurpose Passenger Vehicle (MPV)')
  expect(await library.typeOf(2022, 'Honda', 'Rebel')).toBe('')
  expect(asked).toHaveLength(8)
  clock.now += 30 * DAY - 1
  expect(await library.typeOf(2022, 'Honda', 'Rebel')).toBe('')
  expect(asked).toHaveLength(8)
  // Now the entry is exactly thirty days old, which no longer counts as fresh, so four more
  // requests follow.
  clock.now += 1
  await library.typeOf(2022, 'Honda', 'Rebel')
  expect(asked).toHaveLength(12)
})

it('fails alike whatever happens, and asks again the next time', async () => {
  const service = vi.fn<(path: string) => Promise<object[]>>().mockRejectedValueOnce(new Error('No network'))
  service.mockImplementation(async (path) => resultsOf(path))
  const { library } = setUp(service)
  await expect(library.makes()).rejects.toThrow('library_unavailable')
  await expect(library.makes()).resolves.toContain('Honda')

  // The makes are answered but the models never are, so only the time limit of 20 ms can end this
  // search.
  const silent = setUp((path) => (path.startsWith('GetMakes') ? service(path) : new Promise(() => {})))
  await expect(silent.library.search('2022 honda')).rejects.toThrow('library_unavailable')
})

it('reads a VIN, also of a make that the lists leave out', async () => {
  const { library, asked } = setUp()
  // The VIN is asked for in capitals without its space and hyphen. A null `Trim` and the fields
  // that the answer lacks become empty texts, and the numeric year becomes text.
  expect(await library.decodeVin('1hg cm-82633a004352')).toEqual({
    year: '2020',
    make: 'Freightliner-Ev',
    model: 'M2',
    trim: '',
    bodyClass: '',
    vehicleType: '',
    errorCode: '',
  })
  expect(asked).toEqual(['DecodeVinValues/1HGCM82633A004352'])
})

// Case, spaces and hyphens don't count when a make is looked up.
it.each([
  ['mercedes benz', 'Mercedes-Benz'],
  ['RAM', 'RAM'],
  ['Airstream', null],
])('knows the brand %o', (make, name) => expect(brand(make)).toBe(name))

it.each([
  [' srt ', 'SRT'],
  ['AM GENERAL', 'Am General'],
])('writes %o as %o', (make, name) => expect(niceMake(make)).toBe(name))
