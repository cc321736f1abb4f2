/*
 * Draws the choice between an address and a shop, and below it the one field that fits the choice.
 * It keeps no state: values come from `place`, and every input goes out through `onChange` as a
 * partial change that the caller has to merge and draw again.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { ref } from 'lit-html/directives/ref.js'
import { SHOPS } from '../business/store.ts'
import { initAddressAutocomplete } from '../platform/address-completion.ts'
import type { ChosenPlace } from '../rules/jobs/place.ts'
import { segmented } from '../ui/fields/segmented.ts'
import { field } from '../ui/sheet/edit-sheet.ts'

interface PlaceFormOptions {
  /** Begins the ids of the fields. */
  idp: string
  place: ChosenPlace
  /** The shop that the job has already: it stays a choice when it takes no new jobs. */
  ownShop?: string | null
  onChange: (change: Partial<ChosenPlace>) => void
}

/** Where a job happens: at an address or, if the business has any, at a shop. */
export function placeForm({ idp, place, ownShop, onChange }: PlaceFormOptions): TemplateResult {
  const { locationType, shopId, address } = place
  const shops = SHOPS.filter(({ id, is_active }) => is_active || id === ownShop)
  // `only` is the first active shop, and `others` is empty when there is no second one. An
  // inactive own shop is left out here although `shops` lists it.
  const [only, ...others] = shops.filter(({ is_active }) => is_active)
  const choice = segmented({
    label: 'Where',
    value: locationType,
    segments: [
      { value: 'field', label: 'On field' },
      { value: 'shop', label: 'Shop' },
    ],
    onPick: (locationType) => {
      // With a single active shop and none chosen yet, the switch to "Shop" picks it at once. With
      // two, or with a shop already set, only `locationType` changes.
      const usual = locationType === 'shop' && !shopId && only && !others.length
      onChange({ locationType, ...(usual && { shopId: only.id }) })
    },
  })
  const shopField = () =>
    field({
      id: `${idp}-shop`,
      label: 'Shop',
      value: shopId,
      options: [
        ...(shopId ? [] : [['', 'Choose a shop'] as const]),
        ...shops.map(({ id, name, is_active }) => [id, is_active ? name : `${name} (inactive)`] as const),
      ],
      help: shops.find(({ id }) => id === shopId)?.address ?? undefined,
      // The empty option exists only while no shop is chosen. Its value is an empty string, which
      // goes out as null.
      onInput: (id) => onChange({ shopId: id || null }),
    })
  const addressField = () =>
    html`<div ${ref(completeAddress)}>
      ${field({
        id: `${idp}-address`,
        label: 'Service address',
        value: address,
        attrs: { placeholder: 'Street, city, state, ZIP', maxlength: 300, autocomplete: 'off' },
        onInput: (address) => onChange({ address }),
      })}
    </div>`
  // Without a shop to offer the choice is left out, and `locationType` alone decides on the field.
  return html`${shops.length ? choice : nothing} ${locationType === 'shop' ? shopField() : addressField()}`
}

/**
 * lit-html calls a ref without an element when its element goes away, as on a switch from address
 * to shop, so `box` may be missing.
 */
function completeAddress(box?: Element): void {
  const input = box?.querySelector('input')
  if (input) void initAddressAutocomplete(input)
}
