import type { BookingRequest } from '../../shared/business/records/booking.ts'
import { packageRows } from '../../shared/rules/catalog/packages.ts'
import { inEffect } from '../../shared/rules/catalog/price.ts'
import { bookingItems, fittingRow, type JobLineItem, type PriceList } from '../../shared/rules/jobs/job-items.ts'
import type { Day } from '../../shared/rules/time/days.ts'

/** What was booked, at the booked prices. */
export const bookedLines = (request: BookingRequest, catalog: PriceList): JobLineItem[] =>
  bookingItems(
    {
      service_id: request.serviceId,
      package: request.package,
      category: request.category,
      subtotal: request.subtotal,
      addons_total: request.addonsTotal,
      service_regular_price: request.serviceRegularPrice,
      addons: request.addons,
    },
    catalog,
  )

/**
 * What the service costs today, where the request pays less than half of that; else null. Its amounts came from a public
 * page.
 */
export function priceFarAbove(request: BookingRequest, catalog: PriceList, day: Day): number | null {
  // What was booked may not be offered any more; it still has its price.
  const row = fittingRow(packageRows(catalog.services, request), request.vehicleType)
  const price = row ? inEffect(row, day).price : null
  return price !== null && request.subtotal < price / 2 ? price : null
}
