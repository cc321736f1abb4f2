import type { BookingRequest } from '../../shared/business/records/booking.ts'
import { bookingItems, type Catalog, type JobLineItem } from '../../shared/rules/jobs/job-items.ts'

/** What was booked, at the booked prices. */
export const bookedLines = (request: BookingRequest, catalog: Catalog): JobLineItem[] =>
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
