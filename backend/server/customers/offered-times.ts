/*
 * Holds a customer's booking request against the settings of the business and what already stands
 * in its calendar, and throws a Refusal with status 409 at the first rule that is broken. The
 * weekday and the lead time come first, then blocking events; the offered slots and the room left
 * follow, since they need a time. Returning without a throw means that no rule was broken.
 */
import { offeredDays, offeredSlots } from '../../../src/shared/rules/settings/prefs-booking.ts'
import { minutesOf } from '../../../src/shared/rules/time/clock.ts'
import { addDays, isDay, WEEKDAYS, weekdayOf } from '../../../src/shared/rules/time/days.ts'
import { type Call, Refusal } from '../../functions/call.ts'
import { type Business, todayOf } from '../../functions/lib/business.ts'
import { text } from '../../functions/lib/fields.ts'
import { rowOf } from '../../functions/lib/rows.ts'

/** The booking page shows only what its business offers, and takes nothing else. */
export async function requireOffered(call: Call, business: Business): Promise<void> {
  const { service_date: day, service_time, shop_id: shop } = call.body
  // The checks below all reckon with a day, so without one nothing is refused here.
  if (!isDay(day)) return
  const weekday = WEEKDAYS[weekdayOf(day)]!
  if (!offeredDays(business.available_days).includes(weekday.slice(0, 3))) {
    throw new Refusal(409, `No bookings are taken for a ${weekday}.`)
  }
  // With 2 days ahead, on the 10th, the 11th is refused and the 12th is the first day taken.
  if (day < addDays(todayOf(business), business.booking_min_days_ahead)) {
    throw new Refusal(409, 'This day is too soon.')
  }
  const time = text(service_time)
  if (await isBlocked(call, business, day, time)) throw new Refusal(409, 'No bookings are taken at this time.')
  // Without a time, what was checked is the day and the events that block it whole.
  if (!time) return
  if (!offeredSlots(business.available_time_slots).includes(time)) {
    throw new Refusal(409, 'This time is not offered.')
  }
  const limit = shop
    ? (await rowOf<{ capacity_per_slot: number }>(call.db, 'shops', shop)).capacity_per_slot
    : business.booking_capacity
  // "union all" keeps equal rows: two jobs at one place and time would otherwise melt into one and
  // count once. "is not distinct from" lets requests without a shop match rows without one, which
  // "=" would not.
  const { rows } = await call.db.query<{ here: number; all: number }>(
    `select count(*) filter (where shop_id is not distinct from $4)::int as here, count(*)::int as all from (
        select business_id, service_date, service_time, shop_id from jobs where status <> 'Cancelled'
        union all select business_id, service_date, service_time, shop_id from bookings where status = 'Pending') taken
      where business_id = $1 and service_date = $2 and service_time = $3`,
    [business.business_id, day, time, shop ?? null],
  )
  const { here, all } = rows[0]!
  if (here >= limit || all >= (business.booking_total_capacity ?? Number.POSITIVE_INFINITY)) {
    throw new Refusal(409, 'This time is taken.')
  }
}

interface BlockingEvent {
  all_day: boolean
  event_time: string | null
  end_time: string | null
}

/** Whether an event keeps customers from booking the hour, or the whole day. */
async function isBlocked({ db, body }: Call, { business_id }: Business, day: string, time: string): Promise<boolean> {
  const { rows } = await db.query<BlockingEvent>(
    `select all_day, event_time, end_time from events
      where business_id = $1 and blocks_booking and $2 between event_date and coalesce(end_date, event_date)
        and coalesce(block_place, $3) = $3`,
    [business_id, day, body.shop_id ?? 'field'],
  )
  const hour = minutesOf(time)
  return rows.some(({ all_day, event_time, end_time }) => {
    const from = minutesOf(event_time)
    if (all_day || from === null) return true
    // An event without an end, or with one before its start, lasts one minute. Starting at 10:00
    // it is 600 to 601, which blocks bookings at 9:30 and 10:00, but not at 9:00 or 10:30.
    const to = Math.max(minutesOf(end_time) ?? 0, from + 1)
    return hour !== null && from < hour + 60 && to > hour
  })
}
