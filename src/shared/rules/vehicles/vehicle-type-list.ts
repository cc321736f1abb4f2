import { vehicleTypes } from '../catalog/catalog-names.ts'
import { newId } from '../values/new-id.ts'

/**
 * The business's list of vehicle types while somebody edits it, and what becomes of the prices that use them.
 * Decided in the database, too: `vehicle_types_save` in backend/schema/procedures/preferences.sql.
 * Which type a vehicle fits: vehicle-info.ts.
 */

export interface VehicleType {
  /** What the type is known by. It stays when the name changes, here and on other devices. */
  place: string
  name: string
  /**
   * The ids of the type's prices. They stay with the type whatever it is called, so that two types can trade names and
   * a repeated request moves nothing back.
   */
  prices: readonly string[]
}

interface Price {
  id: string
  vehicle_type?: string | null
}

/** Whether a stored type is the known one. Its name may have changed, its prices are the same ones. */
type IsSame = (known: VehicleType, type: Omit<VehicleType, 'place'>) => boolean
const hasName: IsSame = (known, { name }) => known.name.trim() === name
const hasPrices: IsSame = (known, { prices }) => known.prices.some((id) => prices.includes(id))
const SIGNS: readonly IsSame[] = [(...types) => hasName(...types) && hasPrices(...types), hasPrices, hasName]

/** The stored types. Those that are among the known ones keep their place. */
export function typesOf(saved: unknown, catalog: readonly Price[], known: readonly VehicleType[] = []): VehicleType[] {
  const types = vehicleTypes(saved, catalog).map((name) => ({
    place: '',
    name,
    prices: catalog.filter(({ vehicle_type }) => vehicle_type === name).map(({ id }) => id),
  }))
  const taken = new Set<string>()
  for (const isSame of SIGNS) {
    for (const type of types) {
      if (type.place) continue
      type.place = known.find((each) => !taken.has(each.place) && isSame(each, type))?.place ?? ''
      taken.add(type.place)
    }
  }
  for (const type of types) type.place ||= newId()
  return types
}

export const namesOf = (types: readonly VehicleType[]) => types.map(({ name }) => name.trim())

/**
 * Each price with the name of its type. Those that keep their name are among them: another Owner may have renamed the
 * type since, and a price must not stand under a name that the stored list lacks.
 */
export const namedPrices = (types: readonly VehicleType[]): Record<string, string> =>
  Object.fromEntries(types.flatMap(({ name, prices }) => prices.map((id) => [id, name.trim()])))

/** The new name of each type that is called differently from now on, by its former one. */
export const renamedTypes = (known: readonly VehicleType[], types: readonly VehicleType[]): Record<string, string> =>
  Object.fromEntries(
    known.flatMap(({ place, name: former }) => {
      const name = types.find((type) => type.place === place)?.name.trim()
      return name && name !== former ? [[former, name]] : []
    }),
  )

/** What is wrong with each type, in the order of the list; nothing where all is right. */
export function problemsOf(types: readonly VehicleType[], catalog: readonly Price[]): string[] {
  const names = namesOf(types).map((name) => name.toLowerCase())
  const owned = new Set(types.flatMap(({ prices }) => prices))
  const left = new Set(catalog.filter(({ id }) => !owned.has(id)).map(({ vehicle_type }) => vehicle_type))
  return types.map((type, at) => {
    const name = type.name.trim()
    if (!name) return 'Every vehicle type needs a name.'
    if (names.indexOf(names[at]!) < at) return 'Two vehicle types have the same name.'
    // Two sets of prices under one name could never be told apart again.
    const isRenamed = catalog.some(({ id, vehicle_type }) => vehicle_type !== name && type.prices.includes(id))
    if (left.has(name) && isRenamed)
      return `Prices for "${name}" still exist in Products & Services. Pick another name or delete those prices first.`
    return ''
  })
}
