/*
 * Draws the sale controls that belong to one price: the lower price, its error, and below them
 * either a switch or a status with dates. The shared catalog rules decide what holds, through
 * saleState, saleError and saleStatus; the code here draws their answers and writes what is typed
 * into the sale object it was given. Dates are changed through setSaleDate, never by assigning the
 * fields directly.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { mayNotSeePrices } from '../../shared/business/money.ts'
import { type SaleFields, saleError, saleState, saleStatus, setSaleDate } from '../../shared/rules/catalog/catalog.ts'
import * as TovrenaTZ from '../../shared/rules/time/tz.ts'
import { datePicker } from '../../shared/ui/fields/date-time-fields.ts'
import { labelled } from '../../shared/ui/fields/labelled.ts'
import { switchRow } from '../../shared/ui/fields/switch.ts'
import { badge } from '../../shared/ui/lists/badge.ts'
import { edit, focusOn, priceField } from './controls.ts'
import { canEdit } from './load.ts'

/**
 * Narrows SaleFields to what the inputs work with: a missing price is an empty string instead of
 * null, and so is a date that was cleared.
 */
interface Sale extends SaleFields {
  sale_price: number | ''
  sale_on: boolean
  sale_start: string
  sale_end: string
}

/** The lower price of a price or an add-on, and when it holds: by a switch or, once there are dates, by them. */
export function saleLine(sale: Sale, regular: number | '', id: string, name: string): TemplateResult | typeof nothing {
  if (mayNotSeePrices()) return nothing
  // One day serves both the state and the status text, so the two can't disagree when midnight
  // passes between the calls.
  const today = TovrenaTZ.businessDay()
  // A scheduled sale brings up the dates even when show is false, and its status text is what
  // makes the lower part leave out the switch.
  const { show, scheduled, onSale } = saleState(sale, regular, today)
  const error = saleError(sale, regular)
  return html`<div class="stack-2 cat-sale" role="group" aria-label="Sale of ${name}">
    <div class="flow line cat-sale-price">
      ${priceField({
        id: `${id}-sale`,
        label: 'Sale price',
        placeholder: 'None',
        price: sale.sale_price,
        invalid: Boolean(error),
        onInput: edit((price) => {
          sale.sale_price = price
          // A price typed later must not be on sale at once.
          if (price === '') sale.sale_on = false
        }),
      })}
      ${onSale ? badge('On sale', 'ok') : nothing}
    </div>
    <p class="fld-err" role="status">${error}</p>
    ${show || scheduled ? when(sale, id, scheduled ? saleStatus(sale, regular, today) : null) : nothing}
  </div>`
}

/**
 * With a status the dates are in charge, so the switch gives way to a badge and a button that
 * clears them. With null the switch is drawn. The date fields stay in both cases, as they are the
 * way from one to the other.
 */
const when = (sale: Sale, id: string, status: string | null) => html`
  ${
    status
      ? html`<p class="flow line cat-sale-status">
          ${badge(status)}
          ${canEdit() ? html`<button type="button" class="btn btn-text" @click=${edit(() => clearDates(sale, id))}>Clear dates</button>` : nothing}
        </p>`
      : switchRow({
          id: `${id}-on`,
          label: 'On sale',
          checked: sale.sale_on,
          onChange: edit((on) => {
            sale.sale_on = on
          }),
        })
  }
  <div class="es-grid2">${dateField(sale, 'sale_start', id, 'Starts')}${dateField(sale, 'sale_end', id, 'Ends')}</div>
  <p class="fld-help">
    ${
      status
        ? 'The dates turn the sale on and off. Clear them to use the switch.'
        : 'Optional dates turn the sale on and off by themselves.'
    }
  </p>
`

const dateField = (sale: Sale, key: 'sale_start' | 'sale_end', id: string, label: string) =>
  labelled(
    { id: `${id}-${key}`, label },
    datePicker({ id: `${id}-${key}`, value: sale[key], onPick: edit((day) => setSaleDate(sale, key, day)) }),
  )

/**
 * Both dates go in one edit, since a single one left behind would still count as a date. The
 * pressed button disappears with them, so the focus moves in the next frame to the switch that
 * takes its place.
 */
function clearDates(sale: Sale, id: string): void {
  setSaleDate(sale, 'sale_start', '')
  setSaleDate(sale, 'sale_end', '')
  requestAnimationFrame(() => focusOn(`${id}-on`))
}
