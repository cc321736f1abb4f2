import { html, nothing, type TemplateResult } from 'lit-html'
import type { JobRecord } from '../../../shared/business/records/job.ts'
import { label } from '../../../shared/rules/vehicle-info.ts'
import { icon } from '../../../shared/ui/icons.ts'

export function vehiclesCard(job: JobRecord): TemplateResult | typeof nothing {
  const vehicles = job.vehicleRows.map((row) => ({
    name: label(row),
    about: [row.vehicle_type, row.color, row.license_plate].filter(Boolean).join(' · '),
  }))
  // Old jobs name only the size that they were priced for.
  if (!vehicles.length && job.vehicleType) vehicles.push({ name: job.vehicleType, about: '' })
  if (!vehicles.length) return nothing
  return html`<section class="card jp-card" aria-label="Vehicles">
    <h3 class="card-title">${vehicles.length > 1 ? 'Vehicles' : 'Vehicle'}</h3>
    ${vehicles.map(
      ({ name, about }) => html`<div class="jp-row">
        <span class="jp-sign">${icon('car')}</span>
        <div class="row-main"><div class="row-title">${name}</div><div class="row-sub">${about}</div></div>
      </div>`,
    )}
  </section>`
}
