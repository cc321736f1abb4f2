/*
 * Draws the services of a new job with their prices, the button that adds one, and the total. The
 * items shown are worked out from form.lines at each drawing, while the handlers change form.lines
 * itself through apply. Item and line are matched by position alone, so both lists need the same
 * order and length.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { fmt, mayNotSeePrices } from '../business/money.ts'
import { packageLabel } from '../rules/catalog.ts'
import { type JobLineItem, saleRegular } from '../rules/job-items.ts'
import { icon } from '../ui/icons.ts'
import type { FormView } from './new-job.ts'
import { itemsOf, totalOf, vehicleOf } from './new-job-form.ts'
import { pickService } from './service-picker.ts'

/** What is done, and what it comes to. */
export function lineFields(view: FormView): TemplateResult {
  const { form, apply } = view
  const items = itemsOf(form)
  const add = () =>
    pickService(
      vehicleOf(form)?.vehicle_type ?? '',
      apply((pick) => {
        // A null price means that nobody has typed one, so the item's own price is shown.
        form.lines.push({ pick, price: null })
      }),
    )
  return html`
    ${items.map((item, at) => line(view, item, at))}
    <div class="fld">
      <button type="button" id="nj-add-service" class="btn" @click=${add}>${icon('plus', 'sm')} Add service</button>
      <p class="fld-err" role="alert"></p>
    </div>
    ${
      items.length && !mayNotSeePrices()
        ? html`<p class="nj-total" role="status">
            <span>Total <small>before tax and discounts</small></span> ${fmt(totalOf(items))}
          </p>`
        : nothing
    }
  `
}

function line({ form, apply }: FormView, item: JobLineItem, at: number): TemplateResult {
  const name = packageLabel(item.name)
  const regular = saleRegular(item)
  const remove = apply(() => {
    form.lines.splice(at, 1)
  }, 'nj-add-service')
  return html`<div class="fld">
    <div class="nj-line">
      <span class="row-main nj-name">
        ${name}
        ${item.kind === 'addon' ? html`<small>Add-on</small>` : nothing}
        ${regular === null || mayNotSeePrices() ? nothing : html`<small>Sale, regular price ${fmt(regular)}</small>`}
      </span>
      ${mayNotSeePrices() ? nothing : priceInput(item, at, name)}
      <button type="button" class="btn btn-icon" aria-label="Remove ${name}" @click=${remove}>${icon('x')}</button>
    </div>
    <p class="fld-err" role="alert"></p>
  </div>`

  function priceInput({ unit_price }: JobLineItem, at: number, name: string): TemplateResult {
    // The typed text wins over the item's price, even when it is empty. With null, a price of 50
    // shows as 50.00; after the field is cleared it stays blank instead of jumping back to 50.00.
    const typed = form.lines[at]!.price
    return html`<span class="nj-price">
      <span aria-hidden="true">$</span>
      <input
        id="nj-price-${at}"
        inputmode="decimal"
        autocomplete="off"
        aria-label="Price for ${name}"
        placeholder="0.00"
        .value=${typed ?? unit_price?.toFixed(2) ?? ''}
        @input=${apply((event: Event) => {
          form.lines[at]!.price = (event.target as HTMLInputElement).value
        })}
      />
    </span>`
  }
}
