/*
 * Draws one package of the catalog editor as a foldable entry: a line of prices as its summary,
 * and a form with prices, duration, commission, switches, photo and description. The handlers
 * change the draft package or its rows in place, wrapped in edit, and those changes reach the
 * database with the catalog's save. Element ids are built from the package's key and the price
 * row's id, because handlers that add or remove something use them to place the focus afterwards.
 * Whoever can't edit gets no buttons for adding, deleting or photos.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { activeShops, VEHICLE_TYPES } from '../../shared/business/store.ts'
import { APP_CONFIG } from '../../shared/platform/config.ts'
import type { DraftCategory, DraftPackage, DraftRow } from '../../shared/rules/catalog/catalog.ts'
import { listOf } from '../../shared/rules/values/stored.ts'
import { percentField } from '../../shared/ui/fields/amount-fields.ts'
import { segmented } from '../../shared/ui/fields/segmented.ts'
import { switchRow } from '../../shared/ui/fields/switch.ts'
import { icon } from '../../shared/ui/page/icons.ts'
import * as TovrenaEditSheet from '../../shared/ui/sheet/edit-sheet.ts'
import { deleteMenu, durationField, edit, focusOn, nameField, offline, priceField, priceText } from './controls.ts'
import { addPrice, setPricing } from './edits.ts'
import { foldable } from './fold.ts'
import { canEdit, editor } from './load.ts'
import { choosePhoto } from './photo.ts'
import { saleLine } from './sale-line.ts'

/**
 * The summary is passed ready-made and the form as a function, so the form's fields are built only
 * if foldable calls for them.
 */
export function packageCard(category: DraftCategory, pack: DraftPackage): TemplateResult {
  const id = `pkg-${pack.key}`
  const name = pack.name || 'New package'
  const remove = edit(() => {
    // Compares the objects themselves, so another package of the same name stays. The pressed
    // button goes away with the package, which is why the focus moves to the category's add button
    // in the next frame.
    category.packages = category.packages.filter((each) => each !== pack)
    requestAnimationFrame(() => focusOn(`cat-${category.id}-add`))
  })
  return foldable({ key: pack.key, name, summary: summary(pack) }, () => form(pack, id, name, remove))
}

/**
 * Gives one entry for each price row. With single pricing the vehicle type is left out, even if
 * the row still carries one.
 */
const summary = ({ pricing, rows, active }: DraftPackage) =>
  html`${rows.map(
    ({ vehicle_type, price }) =>
      html`<span>${pricing === 'single' ? nothing : vehicle_type} <b>${priceText(price)}</b></span> `,
  )}${offline(active)}`

/**
 * The commission field depends on commission rows being there. They start as null in load.ts and
 * are read only for an Owner or Manager, so for others, or after a first read that failed, the
 * field is left out instead of looking unset.
 */
const form = (
  pack: DraftPackage,
  id: string,
  name: string,
  remove: () => void,
) => html`<div class="cat-form cat-halves">
  <div class="stack-4">
    <header class="cat-name">
      ${nameField(`${id}-name`, 'Package name', pack)}
      ${canEdit() ? deleteMenu(name, 'Delete package', { onDelete: remove }) : nothing}
    </header>
    ${prices(pack, id, name)}
  </div>
  <div class="stack-4">
    <div class="es-grid2">
      ${durationField({
        id: `${id}-duration`,
        label: 'Default duration',
        none: '—',
        minutes: pack.duration,
        onPick: edit((minutes) => {
          pack.duration = minutes
        }),
      })}
      ${editor.edit.rows.commissions ? commission(pack, id) : nothing}
    </div>
    <div>${switches(pack, id)}</div>
    ${photo(pack, id, name)}
    ${TovrenaEditSheet.field({
      id: `${id}-description`,
      label: 'Description',
      tag: 'textarea',
      value: pack.description,
      attrs: {
        rows: 6,
        maxlength: 4000,
        placeholder: "What's included — one item per line, e.g.\n• Hand wash\n• Wheels & tires\n1. Clay bar",
      },
      onInput: edit((text) => {
        pack.description = text
      }),
    })}
  </div>
</div>`

function prices(pack: DraftPackage, id: string, name: string): TemplateResult {
  const isSingle = pack.pricing === 'single'
  const add = edit(() => {
    const row = addPrice(pack, VEHICLE_TYPES)
    // Where types are typed by hand, a new row without a type gets the focus in its type field.
    // Otherwise the focus goes to the price: a row that comes as "SUV" is ready for its amount.
    const needsName = !row.vehicle_type && !hasTypeList()
    requestAnimationFrame(() => focusOn(needsName ? `price-${row.id}-type` : `price-${row.id}`))
  })
  // The rows are keyed by id, so when one is removed the inputs of the others stay with their own
  // rows instead of shifting up by one.
  return html`${segmented({
    id: `${id}-pricing`,
    label: `Pricing of ${name}`,
    value: pack.pricing,
    segments: [
      { value: 'vehicle', label: 'By vehicle' },
      { value: 'single', label: 'Single price' },
    ],
    onPick: (pricing) => void changePricing(pack, pricing, id),
  })}
    <div class="stack-3 cat-prices" role="group" aria-label="Prices of ${name}">
      ${repeat(
        pack.rows,
        (row) => row.id,
        (row) => priceRow(pack, row, id),
      )}
      ${isSingle || !canEdit() ? nothing : html`<button type="button" class="btn btn-text" id="${id}-add" @click=${add}>${icon('plus')}Add vehicle price</button>`}
    </div>`
}

async function changePricing(pack: DraftPackage, pricing: DraftPackage['pricing'], id: string): Promise<void> {
  // Asks only where prices would be lost: going from 3 rows to a single price needs a yes, while 1
  // row, or a change to pricing by vehicle, goes through directly.
  const losesPrices = pricing === 'single' && pack.rows.length > 1
  const isSure =
    !losesPrices ||
    (await TovrenaEditSheet.confirm({
      title: `Use a single price for ${pack.name || 'this package'}?`,
      message: 'Only the first price is kept.',
      confirmLabel: 'Use a single price',
    }))
  // After a refusal edit still runs, but setPricing is skipped and the draft keeps its pricing and
  // all its rows.
  edit(() => isSure && setPricing(pack, pricing, VEHICLE_TYPES))()
  // Looks for the checked segment rather than for the one that was picked, since a refusal leaves
  // the former pricing in place.
  document.querySelector<HTMLElement>(`#${id}-pricing [aria-checked="true"]`)?.focus()
}

/**
 * With single pricing the type is blank, and trim then turns "Price " into "Price"; by vehicle the
 * label reads "Price SUV". The last row of a single price can't be removed, but if such a package
 * holds several rows, each has its remove button so that the extra ones can go.
 */
function priceRow(pack: DraftPackage, row: DraftRow, packId: string): TemplateResult {
  const id = `price-${row.id}`
  const isSingle = pack.pricing === 'single'
  const type = isSingle ? '' : row.vehicle_type
  const remove = edit(() => {
    pack.rows = pack.rows.filter((each) => each !== row)
    requestAnimationFrame(() => focusOn(`${packId}-add`))
  })
  return html`<div class="cat-price">
    <div class="cat-price-type">${isSingle ? 'Any vehicle' : vehicleField(row, id)}</div>
    ${priceField({
      id,
      label: `Price ${type}`.trim(),
      hiddenLabel: true,
      price: row.price,
      onInput: edit((price) => {
        row.price = price
      }),
    })}
    ${durationField({
      id: `${id}-duration`,
      label: 'Duration',
      hiddenLabel: true,
      none: 'Default',
      minutes: row.duration,
      onPick: edit((minutes) => {
        row.duration = minutes
      }),
    })}
    ${
      (isSingle && pack.rows.length === 1) || !canEdit()
        ? nothing
        : html`<button type="button" class="btn btn-icon" aria-label="Remove the ${type || 'vehicle'} price" @click=${remove}>
            ${icon('x')}
          </button>`
    }
    ${saleLine(row, row.price, id, `${pack.name || 'Package'} ${type}`.trim())}
  </div>`
}

/** A business without a list of vehicle types makes one with its first prices. */
const hasTypeList = () => listOf(APP_CONFIG.settings?.vehicle_types).length > 0

/**
 * With a stored list the type is chosen from VEHICLE_TYPES, and the empty value stands for no
 * choice yet. Without one it is free text of at most 60 characters.
 */
function vehicleField(row: DraftRow, id: string): TemplateResult {
  const hasList = hasTypeList()
  return TovrenaEditSheet.field({
    id: `${id}-type`,
    label: 'Vehicle type',
    hiddenLabel: true,
    value: row.vehicle_type,
    options: hasList ? [['', 'Choose…'], ...VEHICLE_TYPES.map((type) => [type, type] as const)] : undefined,
    attrs: hasList ? {} : { maxlength: 60, placeholder: 'Vehicle type, e.g. SUV' },
    onInput: edit((type) => {
      row.vehicle_type = type
    }),
  })
}

/**
 * The shop switch is locked only when there is no active shop and it is off. A package that is
 * already on can thus still be switched off after the last shop has gone. Taxable shows as off
 * while the rows differ, because only a plain true counts as on; the first change then sets one
 * value and clears the mixed mark, which also removes the help text.
 */
function switches(pack: DraftPackage, id: string): TemplateResult {
  const hasShop = activeShops().length > 0
  return html`${switchRow({
    id: `${id}-active`,
    label: 'Bookable online',
    checked: pack.active,
    onChange: edit((on) => {
      pack.active = on
    }),
  })}
  ${switchRow({
    id: `${id}-shop`,
    label: 'Done at the shop',
    help: !hasShop
      ? 'Add a shop in Preferences → Shops first to offer it at the shop.'
      : pack.atShop
        ? 'Booked online as a shop job.'
        : undefined,
    checked: pack.atShop,
    disabled: !hasShop && !pack.atShop,
    onChange: edit((on) => {
      pack.atShop = on
    }),
  })}
  ${switchRow({
    id: `${id}-taxable`,
    label: 'Taxable',
    help: pack.taxableMixed
      ? "Rows differ: some vehicle types are taxed and some aren't. Switch it to use one setting for every vehicle type."
      : undefined,
    checked: pack.taxable === true,
    onChange: edit((on) => {
      pack.taxable = on
      pack.taxableMixed = false
    }),
  })}`
}

/**
 * Rows with different percentages have no single value to show, so the placeholder and the help
 * text say so.
 */
function commission(pack: DraftPackage, id: string): TemplateResult {
  const mixed = 'Rows have different %. Type a value to use it for every vehicle type. '
  return percentField({
    id: `${id}-commission`,
    label: 'Commission %',
    placeholder: pack.commissionMixed ? 'Different' : 'Not set',
    help: `${pack.commissionMixed ? mixed : ''}Paid to whoever does it alone. Only you and Managers see this.`,
    percent: pack.commissionPct as number | null,
    onInput: edit((percent) => {
      // The value and the mark change together: with the mark left on, the field would go on
      // saying that the rows differ after one value was typed for them all.
      pack.commissionPct = percent
      pack.commissionMixed = false
    }),
  })
}

/**
 * Removing a photo clears just the draft's link. The stored picture stays until a save has gone
 * through and no package shows it, so discarded edits don't lose it. A newly chosen file goes to
 * choosePhoto, which sets the link once the upload is done.
 */
function photo(pack: DraftPackage, id: string, name: string): TemplateResult {
  const remove = edit(() => {
    pack.photo = null
  })
  return html`<div class="beside cat-photo">
    ${pack.photo ? html`<img src=${pack.photo} alt="Photo of ${name}" loading="lazy" />` : html`<span>No photo</span>`}
    ${
      canEdit()
        ? html`<div>
            <label class="btn">
              ${pack.photo ? 'Change photo' : 'Add photo'}
              <input type="file" accept="image/*" class="sr-only" id="${id}-photo" @change=${(event: Event) => choosePhoto(pack, event)} />
            </label>
            ${pack.photo ? html`<button type="button" class="btn btn-text" @click=${remove}>Remove</button>` : nothing}
          </div>`
        : nothing
    }
  </div>`
}
