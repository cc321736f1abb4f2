import type { Row } from '../../shared/platform/database.ts'
import { showToast } from '../../shared/ui/toast.ts'
import { provideAlerts } from '../core/alerts.ts'
import { db } from '../core/backend.ts'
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
  whenEntered(() => onNewRows('bookings', 'bookings', announce, readMissed))
}

function announce(row: Row<'bookings'>): void {
  add([row])
  showToast(`New booking request from ${row.full_name}!`, 'success')
}

async function readMissed(): Promise<void> {
  const { data, error } = await db.from('bookings').select('*').eq('status', 'Pending').order('created_at')
  if (error) console.error('[Supabase] Failed to load bookings:', error)
  else add(data)
}

/** The feed and the loads may both bring a request. */
function add(rows: Row<'bookings'>[]): void {
  const known = new Set(BOOKINGS.map(({ supabaseId }) => supabaseId))
  for (const row of rows) if (!known.has(row.id)) BOOKINGS.unshift(mapBookingRow(row))
  changed()
}
