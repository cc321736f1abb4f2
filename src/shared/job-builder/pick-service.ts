/*
 * Shows the active catalog as rows grouped by category, add-ons last, and resolves with the one
 * that is picked. `catalogRows` reads the catalog anew at each draw, and the subscription to the
 * store triggers such draws while the sheet is open. A tap stores the pick and closes the sheet;
 * `onClose` then resolves the promise, with null if nothing was picked.
 */
import './job-builder.css'
import { html, nothing, type TemplateResult } from 'lit-html'
import { fmtSale, fmtUsd, mayNotSeePrices } from '../business/money.ts'
import { CATALOG_ADDONS, CATALOG_CATEGORIES, CATALOG_SERVICES, onChange } from '../business/store.ts'
import { catalogOf } from '../rules/catalog/catalog-index.ts'
import { activeRows } from '../rules/catalog/packages.ts'
import { type CatalogPick, priceInEffect } from '../rules/jobs/job-items.ts'
import { businessDay } from '../rules/time/tz.ts'
import { badge } from '../ui/lists/badge.ts'
import { emptyState } from '../ui/lists/empty-state.ts'
import { row, rows } from '../ui/lists/row.ts'
import { stepped } from '../ui/lists/stepped.ts'
import * as TovrenaEditSheet from '../ui/sheet/edit-sheet.ts'

/**
 * Lets the person choose from the catalog, at the prices for a type of vehicle; null when they leave without anything.
 * `about` says which vehicle it is for.
 */
export function pickService(vehicleType?: string | null, about = ''): Promise<CatalogPick | null> {
  return new Promise((resolve) => {
    let picked: CatalogPick | null = null
    const sheet = TovrenaEditSheet.open({
      title: 'Add service',
      className: 'jb-pick',
      body: () =>
        catalogRows(vehicleType, about, (pick) => {
          // Must be set before the sheet closes, because `onClose` resolves with whatever stands
          // here.
          picked = pick
          sheet.close('picked')
        }),
      onClose: () => {
        stop()
        resolve(picked)
      },
    })
    const stop = onChange(() => sheet.redraw())
    sheet.setFooterHidden(true)
  })
}

type OnPick = (pick: CatalogPick) => void

/**
 * Draws the whole list for one vehicle type. The placeholder text shows only if there are neither
 * categories nor active add-ons; either one alone is enough for a list.
 */
function catalogRows(type: string | null | undefined, about: string, onPick: OnPick): TemplateResult {
  const addons = activeRows(CATALOG_ADDONS)
  const categories = [...(catalogOf(CATALOG_SERVICES, CATALOG_CATEGORIES)?.values() ?? [])]
  if (!categories.length && !addons.length) return nothingToPick
  // Read once per draw, so that all rows are priced for the same day.
  const day = businessDay()
  // With the type "SUV" this reads "no price for SUV"; with only `about` given, "no price for this
  // vehicle"; with neither, "price by vehicle", since no vehicle is known yet.
  const noPrice = type || about ? `no price for ${type || 'this vehicle'}` : 'price by vehicle'
  // Who may not see prices gets the row without its end, but can still pick it. The `noPrice`
  // parameter hides the outer one, because add-ons bring their own text.
  const entry = (title: string, pick: CatalogPick, noPrice: string) =>
    row({ title, end: mayNotSeePrices() ? undefined : price(pick, type, day, noPrice), onPick: () => onPick(pick) })
  // A package's key in the map goes into the pick, while its label is only what the row shows.
  return html`
    ${about ? html`<p class="muted">For ${about}</p>` : nothing}
    <div ${stepped('Services')}>
    ${categories.map(({ label, packages = new Map() }) =>
      group(
        label,
        [...packages].map(([name, { label, serviceId }]) =>
          entry(label, { kind: 'service', serviceId, package: name }, noPrice),
        ),
      ),
    )}
    ${
      addons.length
        ? group(
            'Add-ons',
            addons.map(({ id, name }) => entry(name, { kind: 'addon', addonId: id }, 'price varies')),
          )
        : nothing
    }
    </div>
  `
}

const nothingToPick = emptyState({
  icon: 'tag',
  title: 'No services yet',
  hint: 'Services and their prices are made under Products & Services.',
})

const group = (title: string, entries: TemplateResult[]) => html`<section class="fld">
  <h3 class="fld-label">${title}</h3>
  ${rows(entries)}
</section>`

/**
 * Both checks are against null, so a price of 0 still shows as an amount. A price of 80 with a
 * regular one of 100 gets the sale badge and both amounts; with no regular price, the 80 stands
 * alone.
 */
function price(pick: CatalogPick, vehicleType: string | null | undefined, day: string, noPrice: string) {
  const catalog = { services: CATALOG_SERVICES, addons: CATALOG_ADDONS }
  const { price, regular } = priceInEffect(catalog, pick, vehicleType, day)
  if (price === null) return noPrice
  if (regular === null) return fmtUsd(price)
  return html`<span class="jb-sale">${badge('Sale', 'accent')} ${fmtSale(regular, price, fmtUsd)}</span>`
}
