/*
 * Draws the place of the job and, for a job in the field, its travel fee. Changes go straight into
 * the builder's state, and a refresh then draws the form again from it. The fee is offered as a
 * button until it is added, and as a money field from then on.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { mayNotSeePrices } from '../business/money.ts'
import { SHOP_PREFS } from '../business/store.ts'
import { toCents } from '../rules/values/cents.ts'
import { placeForm } from '../schedule/place-form.ts'
import { moneyField } from '../ui/fields/amount-fields.ts'
import { removes } from '../ui/lists/removes.ts'
import { icon } from '../ui/page/icons.ts'
import type { BuilderView } from './sheet.ts'
import { placeOf } from './state.ts'

/** Where the job is done, and what the way there costs. */
export function placeFields(view: BuilderView): TemplateResult {
  const { state, refresh } = view
  // What the form shows is the place as `placeOf` works it out, which isn't always what the person
  // set in the state.
  const { kind, shopId } = placeOf(state)
  return html`
    ${placeForm({
      idp: 'jb',
      place: { locationType: kind, shopId, address: state.address },
      onChange: ({ locationType, shopId, address }) => {
        if (address !== undefined) state.address = address
        // Who corrects the address leaves the place to the services; who chooses a shop does not.
        else state.place = locationType ?? 'shop'
        if (shopId !== undefined) state.shopId = shopId ?? ''
        refresh()
      },
    })}
    ${kind === 'shop' || mayNotSeePrices() ? nothing : travelFee(view)}
  `
}

/**
 * `undefined` means no fee and shows the button; null is a field without an amount; a number is
 * the fee in cents.
 */
function travelFee({ state, refresh }: BuilderView): TemplateResult {
  const set = (cents: number | null | undefined, focusId: string) => {
    state.travelFee = cents
    // The control just used disappears with the redraw, so the focus is sent to the one that takes
    // its place.
    refresh(focusId)
  }
  if (state.travelFee === undefined) {
    const usual = SHOP_PREFS.travel_fee_default
    // Without a usual fee the field opens empty. A usual fee of 25 dollars goes in as 2500 cents.
    const add = () => set(usual === null ? null : toCents(usual), 'jb-travel')
    return html`<button type="button" id="jb-add-travel" class="btn btn-text jb-add" @click=${add}>
      ${icon('plus', 'sm')} Add travel fee
    </button>`
  }
  // Removing sets `undefined` and not null, since null would leave an empty field standing.
  return html`<div class="jb-travel">
    ${moneyField({
      id: 'jb-travel',
      label: 'Travel fee',
      cents: state.travelFee,
      onInput: (cents) => {
        state.travelFee = cents
        refresh()
      },
    })}
    <button
      type="button"
      class="btn btn-icon"
      aria-label="Remove travel fee"
      @click=${removes('Travel fee', () => set(undefined, 'jb-add-travel'))}
    >
      ${icon('x')}
    </button>
  </div>`
}
