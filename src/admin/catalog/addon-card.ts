/*
 * Draws an add-on of the catalog as a foldable line with its price, and as a form once it is
 * opened. The fields write straight into the draft object they are given, and each change is
 * wrapped so that a redraw follows it. Nothing here stores anything; deleting just takes the
 * object out of the draft's list.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import type { DraftAddon } from '../../shared/rules/catalog/catalog.ts'
import { switchRow } from '../../shared/ui/fields/switch.ts'
import { tickBox } from '../../shared/ui/fields/tick-box.ts'
import * as TovrenaEditSheet from '../../shared/ui/sheet/edit-sheet.ts'
import { deleteMenu, edit, focusOn, nameField, offline, priceField, priceText } from './controls.ts'
import { foldable } from './fold.ts'
import { canEdit, editor } from './load.ts'
import { saleLine } from './sale-line.ts'

export function addonCard(addon: DraftAddon): TemplateResult {
  const id = `addon-${addon.id}`
  const name = addon.name || 'New add-on'
  const remove = edit(() => {
    // Compares the objects themselves, so the add-on passed in has to be the very one in the draft
    // and not a copy.
    editor.edit.form.addons = editor.edit.form.addons.filter((each) => each !== addon)
    // The wrapper redraws after this function has returned, so the focus waits for the next frame
    // instead of going to a button that is about to be drawn again.
    requestAnimationFrame(() => focusOn('addon-add'))
  })
  // Shown while the card is folded; the open form has the price and the switches themselves.
  const summary = html`${addon.price_varies ? 'From ' : nothing}<b>${priceText(addon.price)}</b> ${offline(addon.is_active)}`
  // The form is passed as a function, so its fields are built only for a card that is open.
  return foldable({ key: addon.id, name, summary }, () => form(addon, id, name, remove))
}

const form = (addon: DraftAddon, id: string, name: string, remove: () => void) => html`<div class="stack-4 cat-form">
    <header class="cat-name">
      ${nameField(`${id}-name`, 'Add-on name', addon)}
      ${canEdit() ? deleteMenu(name, 'Delete add-on', { onDelete: remove }) : nothing}
    </header>
    <div class="es-grid2">
      ${priceField({
        id: `${id}-price`,
        label: 'Price',
        price: addon.price,
        onInput: edit((price) => {
          addon.price = price
        }),
      })}
      ${TovrenaEditSheet.field({
        id: `${id}-group`,
        label: 'Group',
        value: addon.category,
        options: [
          ['interior', 'Interior'],
          ['exterior', 'Exterior'],
        ],
        onInput: edit((group) => {
          addon.category = group
        }),
      })}
    </div>
    ${saleLine(addon, addon.price, id, addon.name || 'Add-on')}
    <div>
      ${flag(addon, 'price_varies', `${id}-varies`, 'Price varies')}
      ${flag(addon, 'is_active', `${id}-active`, 'Bookable online')}
      ${flag(addon, 'taxable', `${id}-taxable`, 'Taxable')}
    </div>
    ${TovrenaEditSheet.field({
      id: `${id}-description`,
      label: 'Description',
      tag: 'textarea',
      value: addon.description,
      attrs: { rows: 3, maxlength: 1000 },
      onInput: edit((text) => {
        addon.description = text
      }),
    })}
    ${showsWith(addon)}
  </div>`

/**
 * The key is limited to the three yes-or-no fields, so one function can read and write each of
 * them.
 */
const flag = (addon: DraftAddon, key: 'price_varies' | 'is_active' | 'taxable', id: string, label: string) =>
  switchRow({
    id,
    label,
    checked: addon[key],
    onChange: edit((on) => {
      addon[key] = on
    }),
  })

/**
 * An empty list stands for all categories. Ticking one category in that state limits the add-on to
 * it, and unticking the last one empties the list, which ticks the first box again. The first box
 * empties the list whichever way it is turned.
 */
const showsWith = (addon: DraftAddon) => html`<fieldset class="cat-shows">
  <legend class="fld-label">Shows with</legend>
  ${tickBox({
    label: 'All categories',
    checked: !addon.category_ids.length,
    onChange: edit(() => {
      addon.category_ids = []
    }),
  })}
  ${editor.edit.form.categories.map(({ id, name }) =>
    tickBox({
      label: name || 'New category',
      checked: addon.category_ids.includes(id),
      onChange: edit((on) => {
        addon.category_ids = on ? [...addon.category_ids, id] : addon.category_ids.filter((each) => each !== id)
      }),
    }),
  )}
</fieldset>`
