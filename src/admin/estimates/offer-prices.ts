import { html, nothing } from 'lit-html'
import { fmtUsd, mayNotSeePrices } from '../../shared/business/money.ts'
import { CATALOG_ADDONS, CATALOG_SERVICES } from '../../shared/business/store.ts'
import { typeToday } from '../../shared/rules/vehicles/priced-type.ts'
import { confirm } from '../../shared/ui/sheet/edit-sheet.ts'
import { type EstimateForm, type FormLine, pricesFor } from './form.ts'

/** The lines that are for the estimate's own vehicle. */
export const linesOfVehicle = ({ lines }: EstimateForm) => lines.filter(({ vehicle_id }) => !vehicle_id)

/** Prices are agreed by hand as often as not, so they follow another vehicle only when the person says so. */
export async function offerPrices(
  form: EstimateForm,
  lines: readonly FormLine[],
  vehicleType: string | null,
  redraw: () => void,
): Promise<void> {
  if (!vehicleType) return
  const prices = pricesFor(lines, vehicleType, { services: CATALOG_SERVICES, addons: CATALOG_ADDONS })
  const differing = lines.flatMap((line) => {
    const price = prices.find(({ id }) => id === line.id)
    return price && price.cents !== line.cents ? [{ line, price }] : []
  })
  const amount = (cents: number | null) => (cents === null ? 'no price' : fmtUsd(cents / 100))
  const isWanted =
    !differing.length ||
    (await confirm({
      title: `Use the prices for ${typeToday(vehicleType)}?`,
      message: mayNotSeePrices()
        ? undefined
        : html`${differing.map(
            ({ line, price }, at) =>
              html`${at ? html`<br />` : nothing}${line.name}: ${amount(line.cents)} → ${amount(price.cents)}`,
          )}`,
      confirmLabel: 'Use them',
      cancelLabel: 'Keep the prices',
    }))
  if (!isWanted) return
  // Others may have changed the items while the question stood there.
  for (const line of form.lines)
    Object.assign(
      line,
      prices.find(({ id }) => id === line.id),
    )
  redraw()
}
