import { listOf, objectOf } from '../rules/values/stored.ts'
import { keepMake, LIBRARY_TYPES, normalizeVin } from '../rules/vehicles/vehicle-info.ts'
import { DeviceStore, deviceStore } from './device-store.ts'
import { VEHICLE_DATA_URL } from './settings.ts'
import { brand, niceMake } from './vehicle-makes.ts'
import { within } from './within.ts'

export { brand, niceMake }

export interface SearchHit {
  year: string
  make: string
  /** Once the text names a make. */
  model?: string
}

/** Kept with a vehicle whose VIN it explains. A text is empty where the service says nothing. */
export interface VinDecodeResult {
  year: string
  make: string
  model: string
  trim: string
  bodyClass: string
  vehicleType: string
  /** Begins with "0" for a VIN without a fault. */
  errorCode: string
}

interface LibraryOptions {
  fetch?: (url: string) => Promise<Pick<Response, 'ok' | 'json'>>
  storage?: Storage
  now?: () => number
  timeoutMs?: number
}

type Year = string | number

const OLDEST_YEAR = 1981
const KEPT_MS = 30 * 24 * 60 * 60 * 1000
const LIMIT_MS = 8_000
const MOST_MAKES = 20
/** A model that is listed as two kinds is the first of them. */
const TYPE_ORDER = ['mpv', 'truck', 'car', 'motorcycle'] as const

const byText = new Intl.Collator()
const byTextAndNumber = new Intl.Collator('en', { numeric: true })

export const create = (options?: LibraryOptions) => new VehicleLibrary(options)

/**
 * The public vehicle database: makes, models and what a VIN stands for. Lists are kept on the device for a month. When
 * it can't be reached, every question fails with the same error after eight seconds at most.
 */
export class VehicleLibrary {
  private readonly fetch
  private readonly store
  private readonly now
  private readonly timeoutMs
  private pendingMakes: Promise<string[]> | null = null

  constructor({ fetch, storage, now = Date.now, timeoutMs }: LibraryOptions = {}) {
    this.fetch = fetch ?? ((url: string) => globalThis.fetch(url))
    this.store = storage ? new DeviceStore(() => storage) : deviceStore
    this.now = now
    this.timeoutMs = timeoutMs || LIMIT_MS
  }

  /** Newest first. */
  years(): number[] {
    const newest = new Date(this.now()).getFullYear() + 1
    return Array.from({ length: newest - OLDEST_YEAR + 1 }, (_, age) => newest - age)
  }

  /** The same for every year. Whoever asks while they are being read gets the same answer. */
  makes(): Promise<string[]> {
    this.pendingMakes ??= this.kept('makes', () => this.readMakes()).finally(() => {
      this.pendingMakes = null
    })
    return this.pendingMakes
  }

  models(year: Year, make: string): Promise<string[]> {
    return this.kept(`models.${year}.${make}`, async () =>
      unique(await this.readModels(year, make)).sort(byTextAndNumber.compare),
    )
  }

  /** The service lists none; a trim comes only from a VIN. */
  async trims(): Promise<string[]> {
    return []
  }

  /** The name of the model's kind of vehicle, or an empty text. */
  typeOf(year: Year, make: string, model: string): Promise<string> {
    return this.kept(`type.${year}.${make}.${model}`, async () => {
      const lists = await Promise.all(TYPE_ORDER.map((type) => this.readModels(year, make, type)))
      const isListed = (names: string[]) => names.some((name) => name.toLowerCase() === model.toLowerCase())
      const type = TYPE_ORDER[lists.findIndex(isListed)]
      return type ? LIBRARY_TYPES[type] : ''
    })
  }

  /** Finds by a year, a make and the start of a model. */
  search(typed: string): Promise<SearchHit[]> {
    return this.inTime(() => this.find(typed))
  }

  async decodeVin(vin: string): Promise<VinDecodeResult> {
    const [found = {}] = await this.ask(`DecodeVinValues/${encodeURIComponent(normalizeVin(vin))}`)
    const make = textIn(found.Make)
    return {
      year: textIn(found.ModelYear),
      make: brand(make) ?? niceMake(make),
      model: textIn(found.Model),
      trim: textIn(found.Trim),
      bodyClass: textIn(found.BodyClass),
      vehicleType: textIn(found.VehicleType),
      errorCode: textIn(found.ErrorCode),
    }
  }

  private async find(typed: string): Promise<SearchHit[]> {
    const text = typed.trim().replace(/\s+/g, ' ').toLowerCase()
    const [, year = '', rest = ''] = /^((?:19|20)\d\d)\b ?(.+)$/.exec(text) ?? []
    if (!rest) return []
    const makes = await this.makes()
    const named = makes.filter((make) => `${rest} `.startsWith(`${make.toLowerCase()} `))
    const [make] = named.sort((a, b) => b.length - a.length)
    if (!make) {
      const beginning = makes.filter((name) => name.toLowerCase().startsWith(rest))
      return beginning.slice(0, MOST_MAKES).map((name) => ({ year, make: name }))
    }
    const start = rest.slice(make.length).trim()
    const fits = (model: string) => ` ${model.toLowerCase()}`.includes(` ${start}`)
    return (await this.models(year, make)).filter(fits).map((model) => ({ year, make, model }))
  }

  private async readMakes(): Promise<string[]> {
    const types = Object.keys(LIBRARY_TYPES)
    const answers = await Promise.all(types.map((type) => this.ask(`GetMakesForVehicleType/${type}`)))
    const names = answers.flat().filter(keepMake)
    return [...new Set(names.flatMap(({ MakeName }) => brand(textIn(MakeName)) ?? []))].sort(byText.compare)
  }

  private async readModels(year: Year, make: string, type?: string): Promise<string[]> {
    const path = `GetModelsForMakeYear/make/${encodeURIComponent(make.toLowerCase())}/modelyear/${encodeURIComponent(year)}`
    const answers = await this.ask(type ? `${path}/vehicletype/${type}` : path)
    return answers.map(({ Model_Name }) => textIn(Model_Name)).filter(Boolean)
  }

  private ask(path: string): Promise<Record<string, unknown>[]> {
    return this.inTime(async () => {
      const response = await this.fetch(`${VEHICLE_DATA_URL}/api/vehicles/${path}?format=json`)
      if (!response.ok) throw new Error('The vehicle database refused.')
      return listOf(objectOf(await response.json()).Results).map(objectOf)
    })
  }

  private async inTime<T>(work: () => Promise<T>): Promise<T> {
    const answer = await within(this.timeoutMs, work)
    if (answer === null) throw new Error('library_unavailable')
    return answer
  }

  private async kept<T>(key: string, read: () => Promise<T>): Promise<T> {
    const name = `tovrena.vlib.${key.toLowerCase()}`
    const { t, v } = objectOf(this.store.getJson(name))
    if (typeof t === 'number' && t > this.now() - KEPT_MS && v !== undefined) return v as T
    const value = await read()
    this.store.setJson(name, { t: this.now(), v: value })
    return value
  }
}

const textIn = (value: unknown): string => String(value ?? '').trim()

/** Each name once, however it is written. */
function unique(names: string[]): string[] {
  const known = names.map((name) => name.toLowerCase())
  return names.filter((name, at) => known.indexOf(name.toLowerCase()) === at)
}
