import { db } from '../../shared/business/backend.ts'
import { type Tick, tick } from '../../shared/business/collections.ts'
import { onNewRows } from '../../shared/business/feeds.ts'
import { mapBookingRow } from '../../shared/business/records/booking.ts'
import { changed, pendingBookings, records } from '../../shared/business/store.ts'
import type { Row } from '../../shared/platform/database.ts'
import { showToast } from '../../shared/ui/layers/toast.ts'
import { whenEntered } from '../core/entry.ts'
import { provideAlerts } from '../core/slots/alerts.ts'
import { requestCard } from './request-card.ts'

/** Requests from the public booking page: they arrive live, wait above the views, and become jobs. */
export function install(): void {
  provideAlerts({
    id: 'booking-requests',
    title: 'New Booking Requests',
    ids: () => pendingBookings().map(({ id }) => id),
    cards: () => pendingBookings().map(requestCard),
  })
  whenEntered(() => onNewRows('bookings', 'bookings', announce, readMissed))
}

function announce(row: Row<'bookings'>): void {
  add([row])
  showToast(`New booking request from ${row.full_name}!`, 'success')
}

async function readMissed(): Promise<void> {
  const asked = tick()
  // In the order of the first load: at the start either may be the one that brings them.
  const pending = db.from('bookings').select('*').eq('status', 'Pending')
  const { data, error } = await pending.order('created_at', { ascending: false }).order('id')
  if (error) console.error('[Supabase] Failed to load bookings:', error)
  else add(data, asked)
}

/** The feed and the loads may both bring a request. */
function add(rows: Row<'bookings'>[], asked?: Tick): void {
  records.bookings.take(rows.map(mapBookingRow), asked)
  changed()
}
