import { html, nothing, type TemplateResult } from 'lit-html'
import type { JobLine, JobRecord } from '../../shared/business/records/job.ts'
import { findCustomer } from '../../shared/business/store.ts'
import { round2 } from '../../shared/rules/cents.ts'
import { groupByVehicle, saleRegular } from '../../shared/rules/job-items.ts'
import { card } from '../../shared/ui/card.ts'
import { icon } from '../../shared/ui/icons.ts'
import { formatCurrency } from '../format.ts'
import { JOB_CATALOG, legacyCategory } from '../legacy-catalog.ts'
import { rights } from '../rights.ts'
import { vehicleText } from '../schedule/cards.ts'

/** What is done to which vehicle. Amounts of lines are for those who may see prices. */
export const serviceCard = (job: JobRecord) =>
  card({ title: 'Service' }, job.items.length ? groups(job) : oldLines(job))

function groups(job: JobRecord): TemplateResult[] {
  const known = [...job.vehicleRows, ...(findCustomer(job.customerId)?.vehicles ?? [])]
  return groupByVehicle(job.items, known).map(
    ({ vehicle, items }) =>
      html`${vehicleHead(vehicle?.label ?? 'No vehicle', vehicle?.type)}
        <ul class="dj-lines">
          ${items.map(line)}
        </ul>`,
  )
}

const vehicleHead = (name: string, about?: string) =>
  html`<h3 class="dj-vehicle">${icon('car')}<span>${name}${about ? html` <small>${about}</small>` : nothing}</span></h3>`

function line(item: JobLine): TemplateResult {
  return html`<li>
    <span>${item.name}${item.qty > 1 ? ` × ${item.qty}` : ''} ${item.kind === 'addon' ? html`<small class="badge">Add-on</small>` : nothing}</span>
    ${rights().viewFinancials ? html`<span class="dj-amount">${amount(item)}</span>` : nothing}
  </li>`
}

function amount(item: JobLine): TemplateResult | string {
  const regular = saleRegular(item)
  const price = formatCurrency(round2(item.qty * item.unit_price))
  if (regular === null) return price
  return html`<span class="sr-only">Regular price </span><s>${formatCurrency(round2(item.qty * regular))}</s
    ><span class="sr-only">, now </span> ${price}`
}

/** Jobs from before lines existed tell their category, which stood for a fixed list of work. */
function oldLines(job: JobRecord): TemplateResult {
  const { included, duration } = JOB_CATALOG[legacyCategory(job.category)]
  const work = [...job.addons.map(({ name }) => name), ...included]
  return html`${vehicleHead(vehicleText(job) || job.vehicleType || 'No vehicle', job.service)}
    <ul class="dj-lines">
      ${work.map((name) => html`<li>${name}</li>`)}
    </ul>
    <p class="row-sub">Est. Duration: ${duration}</p>`
}
