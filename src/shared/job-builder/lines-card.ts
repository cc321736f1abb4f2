/*
 * Draws the lines of a job grouped by vehicle, with controls for price, quantity, services and
 * vehicles, and the total below. Handlers change the shared state through the functions of
 * lines.ts and then call refresh, often with the id of the control to go to next. Nothing is
 * stored here. Whoever may not see prices gets neither price fields nor amounts nor the total, but
 * can still add, remove and count services.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { fmtSale, fmtUsd, mayNotSeePrices } from '../business/money.ts'
import { screens } from '../business/screens.ts'
import { packageLabel } from '../rules/catalog/catalog-names.ts'
import { type JobLineItem, priceChanged, saleRegular, vehicleLabel } from '../rules/jobs/job-items.ts'
import { num, round2, toCents } from '../rules/values/cents.ts'
import { usd } from '../rules/values/usd.ts'
import { typeToday } from '../rules/vehicles/priced-type.ts'
import { markOf } from '../rules/vehicles/told-apart.ts'
import { moneyField } from '../ui/fields/amount-fields.ts'
import { badge } from '../ui/lists/badge.ts'
import { removes } from '../ui/lists/removes.ts'
import { icon } from '../ui/page/icons.ts'
import { vehicleIcon } from '../ui/page/vehicle-icon.ts'
import {
  addLine,
  type BuilderLine,
  chooseVehicles,
  type LinesState,
  MOST,
  priceId,
  removeLine,
  setPrice,
  setQty,
  totalOf,
  vehiclesOf,
} from './lines.ts'
import { pickService } from './pick-service.ts'
import { pickVehicles } from './pick-vehicles.ts'
import type { BuilderView } from './sheet.ts'

type View = BuilderView<LinesState>

interface LinesCardOptions {
  /** Of a new job. */
  travelFee?: number
  /** The total in dollars that holds in place of that of the lines. */
  byHand?: number | null
}

/** What is done to which vehicle, and what it comes to. */
export function linesCard(view: View, options: LinesCardOptions = {}): TemplateResult {
  const { state } = view
  // Takes in lines whose vehicle is no longer among the chosen ones. Without this they would count
  // in the total and yet appear nowhere.
  const loose = state.items.filter(({ vehicle_id }) => !vehicle_id || !state.vehicles.includes(vehicle_id))
  return html`
    ${repeat(
      state.vehicles,
      (id) => id,
      (id, at) => vehicleGroup(view, id, at === 0),
    )}
    ${
      loose.length
        ? html`<section class="jb-group" aria-label="No vehicle">
            ${state.vehicles.length ? html`<h4 class="jb-vehicle">No vehicle</h4>` : nothing}
            ${lines(view, loose)}
          </section>`
        : nothing
    }
    ${state.vehicles.length ? nothing : addButton(view, null, 'Add a service without a vehicle', true)}
    ${vehiclesButton(view)}
    ${state.items.length && !mayNotSeePrices() ? total(totalOf(state), options) : nothing}
  `
}

/**
 * With lines of 180 and a travel fee of 25 the total is 205, and the note leaves out the word
 * fees. A fee of 0 counts as known too; only undefined says that fees are still to come. A total
 * by hand replaces the sum without adding the fee, and 0 is a valid one, hence the test for null.
 */
function total(ofLines: number, { travelFee, byHand = null }: LinesCardOptions): TemplateResult {
  const [label, about, amount] =
    byHand === null
      ? ['Total', `before ${travelFee === undefined ? 'fees, ' : ''}tax and discounts`, ofLines + (travelFee ?? 0)]
      : ['Total set by hand', html`The services come to ${fmtUsd(ofLines)}`, byHand]
  return html`<p class="jb-total" role="status"><span>${label} <small>${about}</small></span> ${fmtUsd(round2(amount))}</p>`
}

/**
 * The id may belong to no vehicle on the customer's record. The group is drawn all the same, so
 * its lines stay within reach.
 */
function vehicleGroup(view: View, id: string, isFirst: boolean): TemplateResult {
  const vehicle = vehiclesOf(view.state).find((each) => each.id === id)
  const name = vehicleLabel(vehicle)
  // A fleet has several of one model.
  const about = [markOf(vehicle), typeToday(vehicle?.vehicle_type)].filter(Boolean).join(' · ')
  return html`<section class="jb-group" aria-label="${name} ${about}">
    <h4 class="jb-vehicle">${icon(vehicleIcon(vehicle))} <span>${name} <small>${about}</small></span></h4>
    ${lines(
      view,
      view.state.items.filter(({ vehicle_id }) => vehicle_id === id),
    )}
    ${addButton(view, id, 'Add service', isFirst)}
  </section>`
}

/** The first one takes the messages about lines. */
function addButton({ state, refresh }: View, vehicleId: string | null, text: string, isFirst: boolean): TemplateResult {
  const add = async () => {
    // Looked up on the press, so the picker gets the vehicle's type as it is then. Without a
    // vehicle, the picker gets no description of one.
    const vehicle = vehiclesOf(state).find(({ id }) => id === vehicleId)
    const type = typeToday(vehicle?.vehicle_type)
    const pick = await pickService(type, vehicle && [vehicleLabel(vehicle), type].filter(Boolean).join(' · '))
    if (!pick) return
    const item = addLine(state, pick, vehicleId)
    // A price that has to be asked for is the next thing to type.
    refresh(item.unit_price === null ? priceId(item) : undefined)
  }
  // One button on the card carries the id jb-add-service: that of the first vehicle, or the one
  // without a vehicle if none is chosen. lineProblems files its messages under this id, and
  // removing a line leads back to it, so it must neither be missing nor occur twice.
  return html`<div class="fld">
    <button type="button" id=${isFirst ? 'jb-add-service' : nothing} class="btn btn-text jb-add" @click=${add}>
      ${icon('plus', 'sm')} ${text}
    </button>
    <p class="fld-err" role="alert"></p>
  </div>`
}

function vehiclesButton({ state, refresh }: View): TemplateResult | typeof nothing {
  const onFile = vehiclesOf(state)
  // A customer with no vehicles on file still gets the button where the app has a screen to open
  // one.
  if (!state.customerId || !(onFile.length || screens.openVehicle)) return nothing
  const choose = async () => {
    const ids = await pickVehicles(state)
    // Null means that the person left the picker. An empty list passes this test: it clears the
    // chosen vehicles, and chooseVehicles takes their lines away too.
    if (!ids) return
    chooseVehicles(state, ids)
    refresh('jb-add-service')
  }
  return html`<button type="button" id="jb-vehicles" class="btn" @click=${choose}>
    ${icon('car', 'sm')} ${state.vehicles.length ? 'Change vehicles' : 'Select vehicles'}
  </button>`
}

/** Colleagues may add and remove some while somebody types the price of one. */
const lines = (view: View, items: readonly BuilderLine[]) =>
  repeat(
    items,
    ({ id }) => id,
    (item) => line(view, item),
  )

function line({ state, refresh }: View, item: BuilderLine): TemplateResult {
  const name = packageLabel(item.name)
  const price = moneyField({
    id: priceId(item),
    label: `Price for ${name}`,
    hiddenLabel: true,
    cents: item.unit_price === null ? null : toCents(item.unit_price),
    // An empty or unreadable amount makes the price null, not 0, so the line asks for a price
    // again. The refresh brings the badge, the amount and the total in step with what was typed.
    onInput: (cents) => {
      setPrice(item, cents)
      refresh()
    },
  })
  // setQty keeps the result between 1 and MOST. The buttons are disabled at the same limits, so at
  // 1 a line can't be counted down to nothing; it has to be removed.
  const step = (by: number) => {
    setQty(item, item.qty + by)
    refresh()
  }
  const remove = () => {
    removeLine(state, item)
    refresh('jb-add-service')
  }
  return html`<div class="jb-line" role="group" aria-label=${name}>
    <div class="line jb-line-head">
      <p class="jb-name">${name} ${item.kind === 'addon' ? html`<small>Add-on</small>` : nothing} ${marks(item)}</p>
      <button type="button" class="btn btn-icon" aria-label="Remove ${name}" @click=${removes(name, remove)}>${icon('x')}</button>
    </div>
    <div class="flow jb-figures">
      <div class="jb-qty">
        <button type="button" class="btn btn-icon" aria-label="Less" ?disabled=${item.qty <= 1} @click=${() => step(-1)}>
          ${icon('minus', 'sm')}
        </button>
        <span>${item.qty}</span>
        <button type="button" class="btn btn-icon" aria-label="More" ?disabled=${item.qty >= MOST} @click=${() => step(1)}>
          ${icon('plus', 'sm')}
        </button>
      </div>
      ${mayNotSeePrices() ? nothing : [price, html`<span class="jb-amount">${amount(item)}</span>`]}
    </div>
  </div>`
}

/** Where the price comes from. */
function marks(item: JobLineItem): TemplateResult | TemplateResult[] | typeof nothing {
  // The order decides. A missing price hides the other marks. Next comes the sale, with the
  // changed mark beside it if the price was altered too. A line that is neither shows auto if it
  // has a list price, and otherwise nothing.
  if (item.unit_price === null) return badge('Set price', 'danger')
  // The list price is a price as well, so those who may not see prices only read that it was
  // changed.
  const list = mayNotSeePrices() ? '' : ` (list ${usd(item.list_price)})`
  const changed = priceChanged(item) ? html`<span class="badge badge-inprogress">changed${list}</span>` : null
  if (saleRegular(item) !== null && !mayNotSeePrices()) return [badge('Sale', 'accent'), ...(changed ? [changed] : [])]
  return changed ?? (item.list_price === null ? nothing : badge('auto', 'ok'))
}

function amount(item: JobLineItem): TemplateResult | string {
  if (item.unit_price === null) return '—'
  const regular = saleRegular(item)
  // Rounded after multiplying: 3 at 19.99 come to 59.97. With a regular price of 25, the sale is
  // shown against 75.
  const total = round2(item.qty * num(item.unit_price))
  return regular === null ? fmtUsd(total) : fmtSale(round2(item.qty * regular), total, fmtUsd)
}
