/*
 * Turns a job into the card that tells what is done to which vehicle. Jobs with lines and jobs
 * without them are read by two different functions, but both return the same shape, so the card's
 * markup exists once. Amounts are drawn only where `rights().viewFinancials` holds, which is asked
 * for each line while it is drawn. Nothing is stored or changed here.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { jobMinutes, vehiclesOnFile } from '../../shared/business/job-view.ts'
import type { JobLine, JobRecord } from '../../shared/business/records/job.ts'
import { CATALOG_SERVICES } from '../../shared/business/store.ts'
import { formatDuration } from '../../shared/rules/jobs/job.ts'
import { groupByVehicle, saleRegular } from '../../shared/rules/jobs/job-items.ts'
import { round2 } from '../../shared/rules/values/cents.ts'
import { listOf } from '../../shared/rules/values/stored.ts'
import { joined } from '../../shared/rules/values/text.ts'
import { typeToday } from '../../shared/rules/vehicles/priced-type.ts'
import { besideName } from '../../shared/rules/vehicles/told-apart.ts'
import { card } from '../../shared/ui/lists/card.ts'
import { icon } from '../../shared/ui/page/icons.ts'
import { formatCurrency } from '../format.ts'
import { JOB_CATALOG, legacyCategory } from '../legacy-catalog.ts'
import { rights } from '../rights.ts'

/** What is done to which vehicle. Amounts of lines are for those who may see prices. */
export function serviceCard(job: JobRecord): TemplateResult {
  // A single line is enough to choose `byLines`; the job's category, service and own add-ons are
  // then not read.
  const { name, sizes, included, duration, lines } = job.items.length ? byLines(job) : byCategory(job)
  return card(
    { title: 'Service' },
    html`<dl class="dj-facts">
        ${fact('dj-category-package', 'Category / Package', name)} ${fact('dj-vehicletype', 'Vehicle Type', sizes)}
        ${fact('dj-duration', 'Est. Duration', duration)}
      </dl>
      <div id="dj-addons-wrap">${lines}</div>
      ${
        included.length
          ? html`<h3 class="dj-sub">What's Included</h3>
              <ul class="plain-list dj-included" id="dj-included-list">
                ${included.map((text) => html`<li class="line">${icon('check', 'sm')}<span>${text}</span></li>`)}
              </ul>`
          : nothing
      }`,
  )
}

/**
 * An empty text becomes a dash, so the row stays in place when, say, no vehicle type is known.
 */
const fact = (id: string, label: string, text: string) =>
  html`<div>
    <dt>${label}</dt>
    <dd id=${id}>${text || '—'}</dd>
  </div>`

/**
 * What both readers hand to the card. `included` has to be an array, because its length decides
 * whether the heading is drawn; `lines` may be whatever lit-html can render.
 */
interface Work {
  name: string
  sizes: string
  included: unknown[]
  duration: string
  lines: unknown
}

function byLines(job: JobRecord): Work {
  const known = vehiclesOnFile(job)
  const groups = groupByVehicle(job.items, known)
  const services = job.items.filter(({ kind }) => kind === 'service')
  // The catalog is filtered by this set instead of being looked up for each line. The same service
  // on two vehicles is therefore named twice in `name`, but its included items are listed once, in
  // the catalog's order. A service that the catalog lacks adds no items.
  const ids = new Set(services.map(({ service_id }) => service_id))
  return {
    name: services.map(({ name }) => name).join(', '),
    sizes: [...new Set(groups.flatMap(({ vehicle }) => vehicle?.type || []))].join(', '),
    included: CATALOG_SERVICES.filter(({ id }) => ids.has(id)).flatMap((service) => listOf(service.included_items)),
    duration: formatDuration(jobMinutes(job)),
    lines: groups.map(({ vehicle, items }) => {
      const name = vehicle?.label ?? 'No vehicle'
      // The small text beside the name draws on the vehicle on file, matched by id, and is left
      // out when it comes to nothing.
      const about = joined(
        besideName(
          name,
          known.find(({ id }) => id === vehicle?.id),
        ),
      )
      return html`<h3 class="line dj-vehicle">
          ${icon('car')}<span>${name}${about ? html` <small>${about}</small>` : nothing}</span>
        </h3>
        <ul class="plain-list dj-lines">
          ${items.map(line)}
        </ul>`
    }),
  }
}

function line(item: JobLine): TemplateResult {
  return html`<li class="sum-line">
    <span>${item.name}${item.qty > 1 ? ` × ${item.qty}` : ''} ${item.kind === 'addon' ? html`<small class="badge">Add-on</small>` : nothing}</span>
    ${rights().viewFinancials ? html`<span class="num dj-amount">${amount(item)}</span>` : nothing}
  </li>`
}

function amount(item: JobLine): TemplateResult | string {
  // Null means that there is no regular price to compare with, so the plain price is enough.
  const regular = saleRegular(item)
  // Rounding comes after multiplying: 3 × 33.333 gives 100.00, where rounding the unit price first
  // would give 99.99. With a quantity of 2, a unit price of 45 and a regular price of 60, the line
  // shows 120 struck through and then 90.
  const price = formatCurrency(round2(item.qty * item.unit_price))
  if (regular === null) return price
  return html`<span class="sr-only">Regular price </span><s>${formatCurrency(round2(item.qty * regular))}</s
    ><span class="sr-only">, now </span> ${price}`
}

/** Jobs from before lines existed tell their category, which stood for a fixed list of work. */
function byCategory(job: JobRecord): Work {
  // `legacyCategory` answers "full" for an empty or unknown category, so this lookup finds an
  // entry for whatever was stored.
  const { label, included, duration } = JOB_CATALOG[legacyCategory(job.category)]
  // A service that equals the label is told once, and an empty one leaves no stray dash.
  return {
    name: [...new Set([label, job.service])].filter(Boolean).join(' — '),
    sizes: typeToday(job.vehicleType),
    included,
    duration,
    lines: job.addons.length
      ? html`<ul class="plain-list dj-lines">
          ${job.addons.map(
            ({ name, price }) => html`<li class="sum-line">
              <span>${name}</span>
              ${rights().viewFinancials ? html`<span class="num dj-amount">${formatCurrency(price)}</span>` : nothing}
            </li>`,
          )}
        </ul>`
      : html`<p class="row-sub">No add-ons selected.</p>`,
  }
}
