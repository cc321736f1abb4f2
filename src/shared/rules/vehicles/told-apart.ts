import { listOf, textOf } from '../values/stored.ts'
import { label, type VehicleName } from './vehicle-info.ts'

/** How the vehicles of one customer are told apart. A fleet has many of one model. */

type Text = string | null | undefined

export interface KnownVehicle extends VehicleName {
  id?: Text
  license_plate?: Text
  /** The numbers that a company gives its vehicles. */
  stock_numbers?: unknown
}

/** The plate, else the unit number. */
export const markOf = (vehicle: KnownVehicle | null | undefined): string =>
  textOf(vehicle?.license_plate).trim() || textOf(listOf(vehicle?.stock_numbers)[0]).trim()

/** Names vehicles among all of their customer. Those that would read alike say their plate or unit number, too. */
export function vehicleNamer(vehicles: readonly KnownVehicle[] | null | undefined): (one?: KnownVehicle) => string {
  const alike = new Map<string, Set<Text>>()
  for (const vehicle of vehicles ?? []) {
    const name = label(vehicle)
    alike.set(name, (alike.get(name) ?? new Set()).add(vehicle.id))
  }
  return (vehicle) => {
    const name = label(vehicle)
    const mark = (alike.get(name)?.size ?? 0) > 1 ? markOf(vehicle) : ''
    return mark ? `${name} (${mark})` : name
  }
}

/** What stands beside a vehicle's name: its colour and plate, as far as the name doesn't say them. */
export const besideName = (name: string, vehicle?: KnownVehicle & { color?: Text }): string[] =>
  [textOf(vehicle?.color), markOf(vehicle)].filter((text) => text && !name.endsWith(`(${text})`))
