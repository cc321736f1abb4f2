/*
 * Draws the card that prices a job line by line, under the vehicle each line belongs to. A job
 * with items goes through `groups`, which sorts them by vehicle; a job without any goes through
 * `oldLines`, which takes its rows from `lineItems`. Both paths end in `line`, so the four columns
 * agree whichever way the job was stored. Nothing is kept between drawings: each one is built from
 * the job that is passed in.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { jobMinutes, vehiclesOnFile } from '../../../shared/business/job-view.ts'
import { fmt, fmtSale } from '../../../shared/business/money.ts'
import type { JobLine, JobRecord } from '../../../shared/business/records/job.ts'
import { screens } from '../../../shared/business/screens.ts'
import type { Row } from '../../../shared/platform/database.ts'
import { formatDuration, lineItems } from '../../../shared/rules/jobs/job.ts'
import { groupByVehicle, saleRegular } from '../../../shared/rules/jobs/job-items.ts'
import { num, round2 } from '../../../shared/rules/values/cents.ts'
import { typeToday } from '../../../shared/rules/vehicles/priced-type.ts'
import { besideName } from '../../../shared/rules/vehicles/told-apart.ts'
import { label } from '../../../shared/rules/vehicles/vehicle-info.ts'
import { card } from '../../../shared/ui/lists/card.ts'
import { icon } from '../../../shared/ui/page/icons.ts'
import { vehicleIcon } from '../../../shared/ui/page/vehicle-icon.ts'
import { jobPrice } from '../../core/slots/job-price.ts'
import { editButton } from '../editable-card.ts'

/** What is done to which vehicle, and what it costs. */
export function linesCard(job: JobRecord): TemplateResult {
  // Without an `editItems` screen the card has no edit button and is only for reading.
  const { editItems } = screens
  const duration = formatDuration(jobMinutes(job))
  return card(
    { title: 'Line items', level: 3, actions: editItems && editButton('Edit line items', () => editItems(job.id)) },
    html`<div class="jp-lines">${columns} ${job.items.length ? groups(job) : oldLines(job)}</div>
      ${duration ? html`<p class="jp-duration">Estimated duration: ${duration}</p>` : nothing} 
      <div class="jp-price">${jobPrice(job)}</div>`,
  )
}

/** Each figure says for itself what it is to those who hear the page. */
const columns = html`<div class="jp-line jp-columns-head" aria-hidden="true">
  <span>Line item</span><span>Qty</span><span>Unit price</span><span>Total</span>
</div>`

function groups(job: JobRecord): TemplateResult[] {
  const known = vehiclesOnFile(job)
  return groupByVehicle(job.items, known).map(({ vehicle, items }) => {
    // Items that belong to no vehicle come with none, so nothing is found here: the heading then
    // reads "No vehicle" and has no details beside it.
    const row = known.find(({ id }) => id === vehicle?.id)
    return html`${vehicleHead(vehicle?.label ?? 'No vehicle', row)} ${items.map(itemLine)}`
  })
}

function vehicleHead(name: string, row?: Row<'vehicles'>): TemplateResult {
  // Empty parts are dropped before joining, so a missing type leaves no stray dot.
  const about = [typeToday(row?.vehicle_type), ...besideName(name, row)].filter(Boolean).join(' · ')
  return html`<h4 class="jp-vehicle">
    ${icon(vehicleIcon(row))}<span>${name}${about ? html` <small>${about}</small>` : nothing}</span>
  </h4>`
}

function itemLine(item: JobLine): TemplateResult {
  // Null means that the line is not on sale. Otherwise both prices are handed to `fmtSale`, but
  // the total counts only the one charged: 3 at 20, regularly 25, come to 60.
  const regular = saleRegular(item)
  const unit = regular === null ? fmt(item.unit_price) : fmtSale(regular, item.unit_price)
  return line(item.name, item.qty, unit, round2(item.qty * num(item.unit_price)), regular !== null)
}

/** Jobs from before lines existed have a service, add-ons and perhaps only the size that they were priced for. */
function oldLines(job: JobRecord): TemplateResult {
  // Only the first vehicle heads the lines. A dash in `job.vehicle` counts as no name, so a job
  // with a dash, no vehicle rows and the type "SUV" is headed "SUV".
  const [vehicle] = job.vehicleRows
  const name = (job.vehicle !== '—' && job.vehicle) || (vehicle && label(vehicle)) || job.vehicleType || 'Vehicle'
  return html`${vehicleHead(name, vehicle)}
  ${lineItems(job).rows.map(({ name, qty, unit, total }) => line(name, qty, fmt(unit), total, false))}`
}

/** On phones the quantity and the unit price are shown only where the total does not tell them. */
function line(name: string, qty: number, unit: TemplateResult, total: number, onSale: boolean): TemplateResult {
  // One at 40 totals 40, so the line is plain. Two at 40, or one reduced from 50 to 40, are not.
  return html`<div class="jp-line ${qty === 1 && !onSale ? 'jp-line-plain' : ''}">
    <span>${name}</span>
    <span><span class="sr-only">Quantity </span>${qty}</span>
    <span>${unit}</span>
    <span><span class="sr-only">Total </span>${fmt(total)}</span>
  </div>`
}
