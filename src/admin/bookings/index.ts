import { showToast } from '../../shared/ui/toast.ts'
import { provideAlerts } from '../core/alerts.ts'
import { whenEntered } from '../core/entry.ts'
import { onNewRows } from '../core/feeds.ts'
import { mapBookingRow } from '../core/records/booking.ts'
import { BOOKINGS, changed, pendingBookings } from '../core/store.ts'
import { requestCard } from './request-card.ts'

/** Requests from the public booking page: they arrive live, wait above the views, and become jobs. */
export function install(): void {
  provideAlerts({
    id: 'booking-requests',
    title: 'New Booking Requests',
    count: () => pendingBookings().length,
    cards: () => pendingBookings().map(requestCard),
  })
  whenEntered(() =>
    onNewRows('bookings', 'bookings', (row) => {
      const request = mapBookingRow(row)
      // A load at the same time may have brought it already.
      if (!BOOKINGS.some(({ supabaseId }) => supabaseId === row.id)) BOOKINGS.unshift(request)
      changed()
      showToast(`New booking request from ${request.fullName}!`, 'success')
    }),
  )
}
