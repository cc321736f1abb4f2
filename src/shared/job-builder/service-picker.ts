/*
 * Opens a sheet in which one service package or add-on is picked, and hands that pick to the
 * caller. Services stand in groups by category, add-ons in a group of their own below them. The
 * amounts are worked out for the given vehicle type while the sheet is drawn, but the caller gets
 * only the pick and no price.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { fmt, fmtSale, mayNotSeePrices } from '../business/money.ts'
import { CATALOG_ADDONS, CATALOG_CATEGORIES, CATALOG_SERVICES } from '../business/store.ts'
import { activeRows, catalogOf } from '../rules/catalog-index.ts'
import { type CatalogPick, priceInEffect } from '../rules/job-items.ts'
import * as TovrenaEditSheet from '../ui/edit-sheet.ts'
import { emptyState } from '../ui/empty-state.ts'
import { row, rows } from '../ui/row.ts'

/** The catalog, at the prices for one type of vehicle. */
export function pickService(vehicleType: string, onPick: (pick: CatalogPick) => void): void {
  // `sheet` is declared further down, which works because a pick can only come from a sheet that
  // is already open.
  const choose = (pick: CatalogPick) => {
    sheet.close('picked')
    onPick(pick)
  }
  // Who may not see prices gets no end to the row at all, not even the words about a missing
  // price.
  const entry = (title: string, pick: CatalogPick, noPrice: string) =>
    row({
      title,
      end: mayNotSeePrices() ? undefined : price(pick, vehicleType, noPrice),
      onPick: () => choose(pick),
    })
  const addons = activeRows(CATALOG_ADDONS)
  const categories = [...(catalogOf(CATALOG_SERVICES, CATALOG_CATEGORIES)?.values() ?? [])]
  const sheet = TovrenaEditSheet.open({
    title: 'Add service',
    body: html`
      ${categories.map(({ label, packages = new Map() }) =>
        group(
          label,
          [...packages].map(([name, { label }]) =>
            entry(label, { kind: 'service', package: name }, `no price for ${vehicleType || 'this vehicle'}`),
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
      ${categories.length || addons.length ? nothing : emptyState({ icon: 'tag', title: 'No services in the catalog yet.' })}
    `,
  })
  sheet.setFooterHidden(true)
}

const group = (title: string, entries: TemplateResult[]) => html`<section class="fld">
  <h3 class="fld-label">${title}</h3>
  ${rows(entries)}
</section>`

/**
 * Only null counts as no price, so a price of 0 is still shown as an amount. With a regular price
 * of 80 and a price of 70 both are shown as a sale; with a null regular price the amount stands
 * alone.
 */
function price(pick: CatalogPick, vehicleType: string, noPrice: string): TemplateResult {
  const catalog = { services: CATALOG_SERVICES, addons: CATALOG_ADDONS }
  const { price, regular } = priceInEffect(catalog, pick, vehicleType)
  if (price === null) return html`<span class="nj-quiet">${noPrice}</span>`
  return html`<span class="nj-amount">${regular === null ? fmt(price) : fmtSale(regular, price)}</span>`
}
