import { objectOf } from '../values/stored.ts'

/**
 * Which catalog row has the price, and the duration, for a type of vehicle. Vehicles keep the type that they were stored
 * with, also when the business has given it another name since. What becomes of former names is decided in the database:
 * `app.former_types` in backend/schema/procedures/preferences.sql. Which type a new vehicle is offered: `suggestSize` in
 * src/shared/rules/vehicles/vehicle-info.ts.
 */

type Text = string | null | undefined

let formerNames: () => unknown = () => null

/** Tells the rules where the open business has the former names of its vehicle types, each with the one of today. */
export function readFormerNamesFrom(reader: () => unknown): void {
  formerNames = reader
}

const plain = (name: unknown) =>
  String(name ?? '')
    .trim()
    .toLowerCase()

/** What a vehicle's type is called by now, wherever people read or choose it. */
export function typeToday(vehicleType: Text): string {
  const now = Object.entries(objectOf(formerNames())).find(([former]) => plain(former) === plain(vehicleType))
  return String(now?.[1] ?? vehicleType ?? '')
}

/** Without a type it is the row of the single price. */
export function rowOfType<Row extends { vehicle_type?: Text }>(
  rows: readonly Row[],
  vehicleType: Text,
): Row | undefined {
  const type = plain(vehicleType)
  const same = rows.find((row) => plain(row.vehicle_type) === type)
  if (same || !type) return same
  const renamed = new Map(Object.entries(objectOf(formerNames())).map(([former, now]) => [plain(former), plain(now)]))
  const today = (name: unknown) => renamed.get(plain(name)) ?? plain(name)
  return (
    rows.find((row) => plain(row.vehicle_type) === today(type)) ??
    // A page that was opened before may have stored a price under the former name.
    rows.find((row) => today(row.vehicle_type) === today(type))
  )
}
