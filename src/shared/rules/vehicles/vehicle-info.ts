/**
 * A customer's vehicle: its classes, how it reads everywhere, its VIN, its size for pricing and its stored row.
 * How it reads is decided in the database, too: `app.vehicle_label` in backend/schema/procedures/customers.sql.
 */

export const CLASSES = ['auto', 'moto', 'rv', 'marine', 'aviation'] as const
export type VehicleClass = (typeof CLASSES)[number]

type Text = string | null | undefined

export interface VehicleName {
  display_name?: Text
  year?: string | number | null
  make?: Text
  model?: Text
  trim?: Text
}

export interface VehicleKind {
  cls?: Text
  bodyClass?: Text
  vehicleType?: Text
}

export function label(vehicle: VehicleName | null | undefined): string {
  if (!vehicle) return 'Vehicle'
  const parts = [vehicle.year, vehicle.make, vehicle.model, vehicle.trim].map(trimmed).filter(Boolean)
  return trimmed(vehicle.display_name) || parts.join(' ') || 'Vehicle'
}

export function classOf(vehicle: { vehicle_class?: Text } | null | undefined): VehicleClass {
  return knownClass(vehicle?.vehicle_class)
}

/** Rows written before classes and display names existed; an edit must not restamp their identity. */
export function legacy(vehicle: { vehicle_class?: Text; display_name?: Text } | null | undefined): boolean {
  return Boolean(vehicle) && !trimmed(vehicle?.vehicle_class) && !trimmed(vehicle?.display_name)
}

/** Readers that know only year, make and model keep working with a typed name: its year is split off the front. */
export function parseTyped(name: unknown): { year: string; make: string; model: string } {
  const text = trimmed(name).replace(/\s+/g, ' ')
  const [, year = '', model = text] = /^((?:19|20)\d\d) (.+)$/.exec(text) ?? []
  return { year, make: '', model }
}

export function normalizeVin(text: unknown): string {
  return trimmed(text).toUpperCase().replace(/[\s-]/g, '')
}

const VIN_CHARACTERS = /[0-9A-HJ-NPR-Z]{17}/

/** The VIN in the text of a barcode: some labels put an "I" before it, stickers hide it in a link. */
export function vinFrom(code: unknown): string | null {
  return VIN_CHARACTERS.exec(normalizeVin(code))?.[0] ?? null
}

export interface VinCheck {
  valid: boolean
  reason: 'length' | 'letters' | 'checkdigit' | null
}

/** Letter values and position weights of the North American check digit (49 CFR Part 565). */
const VIN_LETTERS = 'ABCDEFGH..JKLMN.P.R..STUVWXYZ'
const VIN_WEIGHTS = [8, 7, 6, 5, 4, 3, 2, 10, 0, 9, 8, 7, 6, 5, 4, 3, 2]

export function vinCheck(text: unknown): VinCheck {
  const vin = normalizeVin(text)
  if (vin.length !== 17) return { valid: false, reason: 'length' }
  if (!VIN_CHARACTERS.test(vin)) return { valid: false, reason: 'letters' }
  const sum = VIN_WEIGHTS.reduce((total, weight, at) => total + weight * vinValue(vin.charAt(at)), 0)
  const expected = sum % 11 === 10 ? 'X' : String(sum % 11)
  return vin[8] === expected ? { valid: true, reason: null } : { valid: false, reason: 'checkdigit' }
}

/** The letters run through the values 1 to 9 in three rows; the dots keep the places that the rule leaves out. */
function vinValue(character: string): number {
  const place = VIN_LETTERS.indexOf(character)
  if (place < 0) return Number(character)
  return (place % 10) + 1
}

/** The first rule that fits the library's wording names the words a size of that kind carries. */
const KIND_WORDS: readonly [RegExp, readonly string[]][] = [
  [/\bvan\b|minivan/, ['van']],
  [/sport utility|\bsuv\b|crossover|multi-?purpose|\bmpv\b/, ['suv']],
  [/pickup|\btruck\b/, ['truck', 'pickup']],
  [/motorcycle/, ['motorcycle', 'moto']],
  [/sedan|saloon|coupe|hatchback|convertible|cabriolet|wagon|passenger car/, ['sedan', 'car', 'coupe']],
]

function kindWords(kind: VehicleKind | null | undefined): readonly string[] {
  const text = `${trimmed(kind?.bodyClass)} ${trimmed(kind?.vehicleType)}`.toLowerCase()
  return KIND_WORDS.find(([wording]) => wording.test(text))?.[1] ?? []
}

function hasWord(size: string, words: readonly string[]): boolean {
  const text = size.toLowerCase()
  return words.some((word) => text.includes(word))
}

/** The one size of the vehicle's kind. Between two tiers of the same kind the person chooses. */
export function suggestSize(sizes: readonly Text[] | null | undefined, kind?: VehicleKind | null): string | null {
  const cls = trimmed(kind?.cls) || 'auto'
  const words = cls === 'moto' ? ['motorcycle', 'moto'] : cls === 'auto' ? kindWords(kind) : []
  const fitting = (sizes ?? []).map(trimmed).filter((size) => size && hasWord(size, words))
  return fitting.length === 1 ? (fitting[0] ?? null) : null
}

export function sizeFits(size: unknown, kind?: VehicleKind | null): boolean {
  return hasWord(trimmed(size), kindWords(kind))
}

/** The kinds of vehicle that the library shows, by the code it is asked with. */
export const LIBRARY_TYPES = {
  car: 'Passenger Car',
  truck: 'Truck',
  mpv: 'Multipurpose Passenger Vehicle (MPV)',
  motorcycle: 'Motorcycle',
} as const

/** Leaves trailers, buses and incomplete vehicles out of the library's makes. */
export function keepMake(make: { MakeName?: Text; VehicleTypeName?: Text } | null | undefined): boolean {
  return trimmed(make?.MakeName) !== '' && Object.values<string>(LIBRARY_TYPES).includes(trimmed(make?.VehicleTypeName))
}

/** The vehicle screen's fields: a library pick, a typed name in its place, or the free name of the other classes. */
export interface VehicleFields {
  cls?: Text
  year?: string | number | null
  make?: Text
  model?: Text
  trim?: Text
  typed?: Text
  name?: Text
  vin?: Text
  hin?: Text
  tail?: Text
  storedAt?: Text
  plates?: unknown
  stockNumbers?: unknown
  color?: Text
  notes?: Text
  size?: Text
  vinDecoded?: object | null
}

export interface VehicleRow {
  vehicle_class: VehicleClass
  display_name: string | null
  year: string | null
  make: string
  model: string | null
  trim: string | null
  vin: string | null
  hin: string | null
  tail_number: string | null
  stored_at: string | null
  license_plate: string | null
  extra_plates: string[]
  stock_numbers: string[]
  color: string | null
  notes: string | null
  vehicle_type: string | null
  vin_decoded: object | null
}

/** Every column the vehicle screen writes. Callers add the customer, the business and the default mark on insert. */
export function toRow(given: VehicleFields | null | undefined): VehicleRow {
  const fields = given ?? {}
  const cls = knownClass(fields.cls)
  const fromLibrary = cls === 'auto' || cls === 'moto'
  const stored = cls === 'marine' || cls === 'aviation'
  const name = trimmed(fromLibrary ? fields.typed : fields.name)
  const picked = { year: trimmed(fields.year), make: trimmed(fields.make), model: trimmed(fields.model) }
  const { year, make, model } = name ? parseTyped(name) : picked
  const [plate = null, ...extraPlates] = texts(fields.plates)
  return {
    vehicle_class: cls,
    display_name: name || null,
    year: year || null,
    make,
    model: model || null,
    trim: name ? null : trimmed(fields.trim) || null,
    vin: normalizeVin(fields.vin) || null,
    hin: cls === 'marine' ? trimmed(fields.hin).toUpperCase() || null : null,
    tail_number: cls === 'aviation' ? trimmed(fields.tail).toUpperCase() || null : null,
    stored_at: stored ? trimmed(fields.storedAt) || null : null,
    license_plate: plate,
    extra_plates: extraPlates,
    stock_numbers: texts(fields.stockNumbers),
    color: trimmed(fields.color) || null,
    notes: trimmed(fields.notes) || null,
    vehicle_type: fromLibrary ? trimmed(fields.size) || null : null,
    vin_decoded: fields.vinDecoded ?? null,
  }
}

function trimmed(value: unknown): string {
  return String(value ?? '').trim()
}

function texts(list: unknown): string[] {
  return Array.isArray(list) ? list.map(trimmed).filter(Boolean) : []
}

function knownClass(cls: Text): VehicleClass {
  return CLASSES.find((known) => known === cls) ?? 'auto'
}
