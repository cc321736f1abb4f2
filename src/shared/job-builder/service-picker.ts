import { html, nothing, type TemplateResult } from 'lit-html'
import { fmt, fmtSale, mayNotSeePrices } from '../business/money.ts'
import { CATALOG_ADDONS, CATALOG_CATEGORIES, CATALOG_SERVICES } from '../business/store.ts'
import { activeRows, catalogOf } from '../rules/catalog-index.ts'
import { type CatalogPick, priceInEffect } from '../rules/job-items.ts'
import * as TovrenaEditSheet from '../ui/edit-sheet.ts'

/** The catalog, at the prices for one type of vehicle. */
export function pickService(vehicleType: string, onPick: (pick: CatalogPick) => void): void {
  const choose = (pick: CatalogPick) => {
    sheet.close('picked')
    onPick(pick)
  }
  const row = (name: string, pick: CatalogPick, noPrice: string) => html`<button
    type="button"
    class="row"
    @click=${() => choose(pick)}
  >
    <span class="row-main nj-name">${name}</span>
    ${mayNotSeePrices() ? nothing : price(pick, vehicleType, noPrice)}
  </button>`
  const addons = activeRows(CATALOG_ADDONS)
  const categories = [...(catalogOf(CATALOG_SERVICES, CATALOG_CATEGORIES)?.values() ?? [])]
  const sheet = TovrenaEditSheet.open({
    title: 'Add service',
    body: html`
      ${categories.map(({ label, packages = new Map() }) =>
        group(
          label,
          [...packages].map(([name, { label }]) =>
            row(label, { kind: 'service', package: name }, `no price for ${vehicleType || 'this vehicle'}`),
          ),
        ),
      )}
      ${
        addons.length
          ? group(
              'Add-ons',
              addons.map(({ id, name }) => row(name, { kind: 'addon', addonId: id }, 'price varies')),
            )
          : nothing
      }
      ${categories.length || addons.length ? nothing : html`<p class="empty">No services in the catalog yet.</p>`}
    `,
  })
  sheet.setFooterHidden(true)
}

const group = (title: string, rows: TemplateResult[]) => html`<section class="fld">
  <h3 class="fld-label">${title}</h3>
  <div class="lists-grid">${rows}</div>
</section>`

function price(pick: CatalogPick, vehicleType: string, noPrice: string): TemplateResult {
  const catalog = { services: CATALOG_SERVICES, addons: CATALOG_ADDONS }
  const { price, regular } = priceInEffect(catalog, pick, vehicleType)
  if (price === null) return html`<span class="nj-quiet">${noPrice}</span>`
  return html`<span class="nj-amount">${regular === null ? fmt(price) : fmtSale(regular, price)}</span>`
}
