/*
 * Draws the part of the estimate editor where items are listed, priced and totalled. The form
 * object is the one shared state: handlers write straight into it or its lines, and a redraw then
 * builds the template again from what it holds. Picking a vehicle or a size also hands the
 * affected lines to offerPrices, which may ask before it replaces prices. The totals are worked
 * out from the form at each drawing, so nothing here keeps a sum that could go stale.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { fmtUsd, mayNotSeePrices } from '../../shared/business/money.ts'
import { catalogOfLines } from '../../shared/business/package-names.ts'
import { currentPrefs } from '../../shared/business/preferences.ts'
import { CATALOG_SERVICES, findCustomer, VEHICLE_TYPES } from '../../shared/business/store.ts'
import { pickService } from '../../shared/job-builder/pick-service.ts'
import type { Row } from '../../shared/platform/database.ts'
import { discountRows, extrasTotal, taxOnTop } from '../../shared/rules/invoices/estimates.ts'
import { moneyField } from '../../shared/ui/fields/amount-fields.ts'
import { focusNext } from '../../shared/ui/layers/focus.ts'
import { removes } from '../../shared/ui/lists/removes.ts'
import { type TotalRow, totalsBlock } from '../../shared/ui/lists/totals.ts'
import { icon } from '../../shared/ui/page/icons.ts'
import { field, setFieldError } from '../../shared/ui/sheet/edit-sheet.ts'
import {
  addCatalogLine,
  addCustomLine,
  chooseVehicleOf,
  columnsOf,
  type EstimateForm,
  type FormLine,
  vehicleText,
} from './form.ts'
import { linesOfVehicle, offerPrices } from './offer-prices.ts'

/** What is offered: items that make the total, and extras that the customer may add. */
export function lineFields(form: EstimateForm, redraw: () => void): TemplateResult {
  const vehicles = findCustomer(form.customerId)?.vehicles ?? []
  // Wraps a handler so that the form is changed first and drawn afterwards. Fields that affect the
  // totals or the look of a line go through it; name and description write to the line without a
  // redraw.
  const change =
    <A extends unknown[]>(apply: (...args: A) => void) =>
    (...args: A) => {
      apply(...args)
      redraw()
    }
  const remove = (line: FormLine) =>
    change(() => {
      // Lines are compared as objects, so two items with the same name and price stay apart. The
      // form gets a new array, so an array taken from it earlier still holds the removed line.
      form.lines = form.lines.filter((other) => other !== line)
      // The pressed button disappears with its line, so focus moves to a button that stays on the
      // page.
      document.getElementById('est-add')?.focus()
    })
  const addCustom = change(() => {
    const { id } = addCustomLine(form)
    // The new line is not drawn until this handler returns and the redraw follows, so the field is
    // named by selector instead of being looked up here.
    focusNext(`#est-${id}`)
  })
  return html`
    <div>
      <h3 class="card-title">Items</h3>
      <p class="fld-help">
        Included items make the total. Optional extras are ones the customer can tick before approving.
      </p>
    </div>
    ${repeat(
      form.lines,
      ({ id }) => id,
      (line) => lineField(line, change, remove(line), vehicleField(form, line, vehicles, redraw)),
    )}
    ${typeField(form, redraw)}
    <div class="fld">
      <div class="buttons">
        <button type="button" class="btn" id="est-add" @click=${() => addService(form, redraw)}>
          ${icon('plus', 'sm')}Add from Products & Services
        </button>
        ${
          // Nobody can price an item without seeing prices.
          mayNotSeePrices()
            ? nothing
            : html`<button type="button" class="btn" @click=${addCustom}>${icon('plus', 'sm')}Custom item</button>`
        }
      </div>
      <p class="fld-err" role="alert"></p>
    </div>
    ${form.lines.length ? totals(form) : nothing}
  `
}

function lineField(
  line: FormLine,
  change: <A extends unknown[]>(apply: (...args: A) => void) => (...args: A) => void,
  remove: () => void,
  vehicle: TemplateResult | typeof nothing,
): TemplateResult {
  const { id, name } = line
  // The regular price is in dollars but the line's price is in cents, hence the factor of 100
  // below. A regular price of 120 against 9900 cents compares 12000 with 9900 and shows the sale
  // note; at 12000 cents the note is gone. Zero or no regular price never shows it.
  const regular = line.regular_price ?? 0
  const onQty = ({ target }: Event) => {
    // The quantity stays the text that was typed, so a half-finished entry is not rewritten by the
    // redraw that follows each keystroke.
    line.qty = (target as HTMLInputElement).value
  }
  return html`<div class="est-line ${line.optional ? 'is-optional' : ''}" role="group" aria-label=${name || 'New item'}>
    <div class="fld est-name">
      <input
        id="est-${id}"
        aria-label="Item"
        placeholder="Item"
        maxlength="200"
        autocomplete="off"
        .value=${name}
        @input=${({ target }: Event) => {
          line.name = (target as HTMLInputElement).value
        }}
      />
      <p class="fld-err" role="alert"></p>
    </div>
    <button type="button" class="btn btn-icon" aria-label="Remove ${name || 'item'}" @click=${removes(name || 'Item', remove)}>
      ${icon('trash')}
    </button>
    <div class="est-figures">
      <div class="fld est-qty">
        <label for="est-${id}-qty">Qty</label>
        <input
          id="est-${id}-qty"
          inputmode="numeric"
          autocomplete="off"
          maxlength="6"
          .value=${line.qty}
          @input=${change(onQty)}
        />
        <p class="fld-err" role="alert"></p>
      </div>
      ${
        mayNotSeePrices()
          ? nothing
          : moneyField({
              id: `est-${id}-price`,
              label: 'Price',
              cents: line.cents,
              onInput: change((cents) => {
                line.cents = cents
              }),
            })
      }
      <label class="est-optional">
        <input
          type="checkbox"
          .checked=${line.optional}
          @change=${change(({ target }: Event) => {
            line.optional = (target as HTMLInputElement).checked
          })}
        />
        Optional
      </label>
    </div>
    ${vehicle} ${regular && regular * 100 > (line.cents ?? 0) ? html`<p class="fld-help">Sale, regular price ${fmtUsd(regular)}</p>` : nothing}
    <div class="fld est-about">
      <textarea
        rows="1"
        aria-label="Description"
        placeholder="Description (optional)"
        maxlength="1000"
        .value=${line.description}
        @input=${({ target }: Event) => {
          line.description = (target as HTMLTextAreaElement).value
        }}
      ></textarea>
    </div>
  </div>`
}

/** A fleet's estimate names each vehicle with what is done to it. */
function vehicleField(
  form: EstimateForm,
  line: FormLine,
  vehicles: readonly Row<'vehicles'>[],
  redraw: () => void,
): TemplateResult | typeof nothing {
  const others = vehicles.filter(({ id }) => id !== form.vehicleId)
  // The choice appears only when there is something to choose. With a vehicle on the estimate, one
  // other is enough; without one, the customer needs at least two, so a single unpicked vehicle
  // shows no field.
  if (!others.length || (!form.vehicle && others.length < 2)) return nothing
  const choose = (id: string) => {
    const vehicle = others.find((each) => each.id === id)
    chooseVehicleOf(line, vehicle, vehicles)
    redraw()
    // The empty option finds no vehicle and so falls back to the estimate's own size. Only this
    // line is offered new prices, and the choice is already drawn while the question may still be
    // open. A vehicle without a type leaves the price as it is.
    void offerPrices(form, [line], vehicle ? vehicle.vehicle_type : form.vehicleType, redraw)
  }
  return field({
    id: `est-${line.id}-vehicle`,
    label: 'For',
    value: line.vehicle_id ?? '',
    options: [
      ['', form.vehicle || 'No vehicle'],
      ...others.map((each) => [each.id, vehicleText(each, vehicles)] as const),
    ],
    storedLabel: line.vehicle,
    onInput: choose,
  })
}

const TYPE = 'est-type'

/**
 * One active service with a vehicle type is enough to bring up the size field; inactive ones do
 * not count.
 */
const isPricedByType = () => CATALOG_SERVICES.some(({ vehicle_type, is_active }) => is_active && vehicle_type)

/** Most services cost as much as the vehicle is large. */
function typeField(form: EstimateForm, redraw: () => void): TemplateResult | typeof nothing {
  if (!isPricedByType()) return nothing
  return field({
    id: TYPE,
    label: 'Size for pricing',
    value: form.vehicleType,
    options: [['', 'Choose a size'], ...VEHICLE_TYPES.map((type) => [type, type] as const)],
    onInput: (type) => {
      form.vehicleType = type
      setFieldError(document.getElementById(TYPE), '')
      // Lines tied to another vehicle keep their prices, since the size chosen here is not theirs.
      // Going back to the empty choice changes no price, because offerPrices stops without a type.
      void offerPrices(form, linesOfVehicle(form), type, redraw)
    },
  })
}

async function addService(form: EstimateForm, redraw: () => void): Promise<void> {
  const type = document.getElementById(TYPE)
  // The size is demanded only if its field is on the page. When no active service is priced by
  // type, the field is missing and the picker opens without a size.
  if (type && !form.vehicleType) {
    setFieldError(type, 'Choose the size of the vehicle first.')
    type.focus()
    return
  }
  const pick = await pickService(form.vehicleType)
  if (!pick) return
  const { id, cents } = addCatalogLine(form, pick, catalogOfLines())
  redraw()
  // A service can come without a price for this size. The person is then taken to the price field,
  // while a price of zero counts as a price and leaves focus alone.
  if (cents === null) focusNext(`#est-${id}-price`)
}

function totals(form: EstimateForm): TemplateResult {
  const offer = columnsOf(form)
  const extras = extrasTotal(offer)
  const rows: TotalRow[] = [...discountRows(offer), { kind: 'total', label: 'Estimate total', amount: offer.price }]
  // Extras stay out of the estimate total and get a row of their own, which is left out when they
  // come to zero.
  if (extras) rows.push({ kind: 'extras', label: 'Optional extras up to', amount: extras })
  const tax = taxOnTop(offer, currentPrefs.tax)
  return totalsBlock(rows, {
    tells: true,
    fmt: (amount, { kind }) => {
      if (kind === 'extras') return html`+${fmtUsd(amount)}`
      // The tax wording belongs to the total alone, so discount rows show just their amount.
      return html`${fmtUsd(amount)}${kind === 'total' ? html`<small>${tax}</small>` : nothing}`
    },
  })
}
