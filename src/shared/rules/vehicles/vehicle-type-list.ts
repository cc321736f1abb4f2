import { vehicleTypes } from '../catalog/catalog-names.ts'

/**
 * The business's list of vehicle types while somebody edits it, and what becomes of the prices that use them.
 * Decided in the database, too: `vehicle_types_save` in backend/schema/procedures/preferences.sql.
 */

export interface VehicleType {
  /** Stays while the name is typed. */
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

export function typesOf(saved: unknown, catalog: readonly Price[]): VehicleType[] {
  return vehicleTypes(saved, catalog).map((name) => ({
    place: name,
    name,
    prices: catalog.filter(({ vehicle_type }) => vehicle_type === name).map(({ id }) => id),
  }))
}

export const namesOf = (types: readonly VehicleType[]) => types.map(({ name }) => name.trim())

/**
 * Each price with the name of its type. Those that keep their name are among them: another Owner may have renamed the
 * type since, and a price must not stand under a name that the stored list lacks.
 */
export const namedPrices = (types: readonly VehicleType[]): Record<string, string> =>
  Object.fromEntries(types.flatMap(({ name, prices }) => prices.map((id) => [id, name.trim()])))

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
