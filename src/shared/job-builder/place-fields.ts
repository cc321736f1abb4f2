import { html, nothing, type TemplateResult } from 'lit-html'
import { ref } from 'lit-html/directives/ref.js'
import { mayNotSeePrices } from '../business/money.ts'
import { activeShops, SHOP_PREFS } from '../business/store.ts'
import { initAddressAutocomplete } from '../platform/address-completion.ts'
import { toCents } from '../rules/cents.ts'
import { moneyField } from '../ui/amount-fields.ts'
import { field } from '../ui/edit-sheet.ts'
import { icon } from '../ui/icons.ts'
import { segmented } from '../ui/segmented.ts'
import type { BuilderView } from './sheet.ts'
import { placeOf } from './state.ts'

/** Where the job is done, and what the way there costs. */
export function placeFields(view: BuilderView): TemplateResult {
  const { state, refresh } = view
  const { kind, shopId } = placeOf(state)
  return html`
    ${
      activeShops().length
        ? segmented({
            label: 'Where',
            value: kind,
            segments: [
              { value: 'field', label: 'On field' },
              { value: 'shop', label: 'Shop' },
            ],
            onPick: (place) => {
              state.place = place
              refresh()
            },
          })
        : nothing
    }
    ${kind === 'shop' ? shopChoice(view, shopId) : [addressField(view), mayNotSeePrices() ? nothing : travelFee(view)]}
  `
}

function shopChoice({ state, refresh }: BuilderView, shopId: string): TemplateResult {
  const shops = activeShops()
  return field({
    id: 'jb-shop',
    label: 'Shop',
    value: shopId,
    options: [
      ...(shops.length > 1 ? [['', 'Choose a shop'] as const] : []),
      ...shops.map(({ id, name }) => [id, name] as const),
    ],
    help: shops.find(({ id }) => id === shopId)?.address ?? undefined,
    onInput: (id) => {
      state.shopId = id
      state.place = 'shop'
      refresh()
    },
  })
}

function addressField({ state }: BuilderView): TemplateResult {
  return html`<div ${ref(completeAddress)}>${field({
    id: 'jb-address',
    label: 'Service address',
    value: state.address,
    attrs: { placeholder: 'Street, city, state, ZIP', maxlength: 300, autocomplete: 'off' },
    onInput: (text) => {
      state.address = text
    },
  })}</div>`
}

function completeAddress(host?: Element): void {
  const input = host?.querySelector('input')
  if (input) void initAddressAutocomplete(input)
}

function travelFee({ state, refresh }: BuilderView): TemplateResult {
  const set = (cents: number | null | undefined, focusId: string) => {
    state.travelFee = cents
    refresh(focusId)
  }
  if (state.travelFee === undefined) {
    const usual = SHOP_PREFS.travel_fee_default
    const add = () => set(usual === null ? null : toCents(usual), 'jb-travel')
    return html`<button type="button" id="jb-add-travel" class="btn btn-text jb-add" @click=${add}>
      ${icon('plus', 'sm')} Add travel fee
    </button>`
  }
  return html`<div class="jb-travel">
    ${moneyField({
      id: 'jb-travel',
      label: 'Travel fee',
      cents: state.travelFee,
      onInput: (cents) => {
        state.travelFee = cents
      },
    })}
    <button
      type="button"
      class="btn btn-icon"
      aria-label="Remove travel fee"
      @click=${() => set(undefined, 'jb-add-travel')}
    >
      ${icon('x')}
    </button>
  </div>`
}
