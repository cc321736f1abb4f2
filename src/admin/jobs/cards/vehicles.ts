/*
 * Lists the vehicles of a job with their type, colour and plate, falling back to the stored size
 * for a job without vehicle rows.
 */
import { nothing, type TemplateResult } from 'lit-html'
import type { JobRecord } from '../../../shared/business/records/job.ts'
import { label } from '../../../shared/rules/vehicle-info.ts'
import { card } from '../../../shared/ui/card.ts'
import { row, rows } from '../../../shared/ui/row.ts'

export function vehiclesCard(job: JobRecord): TemplateResult | typeof nothing {
  // Missing details are dropped before joining, so a vehicle with only a colour shows just that.
  const vehicles = job.vehicleRows.map((row) => ({
    name: label(row),
    about: [row.vehicle_type, row.color, row.license_plate].filter(Boolean).join(' · '),
  }))
  // Old jobs name only the size that they were priced for.
  if (!vehicles.length && job.vehicleType) vehicles.push({ name: job.vehicleType, about: '' })
  // Reached with an empty list only if there is no size either.
  if (!vehicles.length) return nothing
  return card(
    { title: vehicles.length > 1 ? 'Vehicles' : 'Vehicle', level: 3 },
    rows(vehicles.map(({ name, about }) => row({ lead: 'car', title: name, sub: about }))),
  )
}
