/*
 * Lists the business's shops and lets the user add, edit, deactivate or reactivate them. The same
 * list serves the settings pane, which adds the travel fee, and a sheet of its own. Both start a
 * load through read and draw from the shared SHOPS. When the load ends, well or badly, changed
 * announces it, and the open sheet redraws through its subscription.
 */
import './shops.css'
import { html, nothing, render, type TemplateResult } from 'lit-html'
import { loadShops } from '../../shared/business/answers.ts'
import { db } from '../../shared/business/backend.ts'
import { changed, onChange, SHOPS } from '../../shared/business/store.ts'
import type { Row } from '../../shared/platform/database.ts'
import { changedRows, failureText, messageOf } from '../../shared/platform/rows.ts'
import { showToast } from '../../shared/ui/layers/toast.ts'
import { badge } from '../../shared/ui/lists/badge.ts'
import { row, rows } from '../../shared/ui/lists/row.ts'
import { busyClick } from '../../shared/ui/page/busy.ts'
import { icon } from '../../shared/ui/page/icons.ts'
import * as TovrenaEditSheet from '../../shared/ui/sheet/edit-sheet.ts'
import type { PaneView } from '../core/slots/panes.ts'
import { editShop } from './shop-editor.ts'
import { isFeeUnsaved, travelFee } from './travel-fee.ts'

type Shop = Row<'shops'>

/**
 * The message of the last failed load, shared by pane and sheet; empty again after the next load
 * that read completes.
 */
let failure = ''

/** The shops of the business and its travel fee, for the Owner. */
export const shopsPane: PaneView = {
  opened: read,
  isUnsaved: isFeeUnsaved,
  draw: (host) => render(html`<div class="stack-4 sh-pane">${shops()} ${travelFee()}</div>`, host),
}

/** Managers have no page for the business's settings. */
export function openShops(): void {
  // The subscription is made only after the sheet exists, so stop is wrapped in a function to be
  // looked up on closing. Without it, a closed sheet would go on being redrawn.
  const sheet = TovrenaEditSheet.open({ title: 'Shops', className: 'sh-pane', body: shops, onClose: () => stop() })
  // There is nothing to save here: each button acts by itself.
  sheet.setFooterHidden(true)
  const stop = onChange(() => sheet.redraw())
  read()
}

function read(): void {
  // Both outcomes are handled in the same then, so changed runs after either and a failure gets
  // drawn too.
  void loadShops()
    .then(
      () => {
        failure = ''
      },
      (error) => {
        failure = messageOf(error)
      },
    )
    .then(changed)
}

/**
 * A failed load hides the list even if SHOPS still has rows.
 */
const shops = () => (failure ? html`<p class="fld-err">Couldn't load your shops: ${failure}</p>` : list())

/** Shops are never deleted: old jobs were done there. */
const list = () => html`
  <p class="muted">
    Shops are where customers can bring their vehicle. Mark services "Done at the shop" in Products & Services.
  </p>
  ${
    SHOPS.length
      ? rows([...SHOPS].sort(byImportance).map(shopRow))
      : html`<p class="muted">No shops yet. Add one if customers can bring their vehicle to you.</p>`
  }
  <button type="button" class="btn btn-block" @click=${() => editShop()}>${icon('plus')}Add shop</button>
`

/**
 * Being active outweighs being the main shop: an active side shop comes before an inactive main
 * one, and names decide only between equals.
 */
function byImportance(a: Shop, b: Shop): number {
  return (
    Number(b.is_active) - Number(a.is_active) || Number(b.is_main) - Number(a.is_main) || a.name.localeCompare(b.name)
  )
}

function shopRow(shop: Shop): TemplateResult {
  // A missing phone drops out together with its dot, leaving "2 per time slot".
  const about = [`${shop.capacity_per_slot} per time slot`, shop.phone].filter(Boolean).join(' · ')
  return row({
    group: shop.name,
    title: html`${shop.name} ${shop.is_main ? badge('Main', 'accent') : nothing}
    ${shop.is_active ? nothing : badge('Inactive')}`,
    sub: html`${shop.address}<br />${about}`,
    actions: html`<button type="button" class="btn btn-text" @click=${() => editShop(shop)}>Edit</button>
      <button
        type="button"
        class="btn btn-text"
        @click=${busyClick(() => switchActive(shop))}
      >
        ${shop.is_active ? 'Deactivate' : 'Reactivate'}
      </button>`,
  })
}

/**
 * Turns round the state this row was drawn with. If the write fails, the list stays as it is and
 * no load follows.
 */
async function switchActive(shop: Shop): Promise<void> {
  try {
    await changedRows(db.from('shops').update({ is_active: !shop.is_active }).eq('id', shop.id).select('id'))
  } catch (error) {
    return showToast(failureText("Couldn't change the shop:", error), 'error')
  }
  // The change is stored by now, so a failed load gets a message of its own rather than one that
  // says the change didn't work.
  await loadShops().catch((error) => showToast(`Couldn't load your shops: ${messageOf(error)}`, 'error'))
}
