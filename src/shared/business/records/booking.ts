/*
 * Turns a stored row of `bookings` into the request that the apps work with. The mapping writes
 * nothing and depends on nothing but the row and, where that has no usable day, the device's
 * today. Missing texts become empty ones and amounts go through `num`, while missing ids stay
 * null.
 */
import type { Row } from '../../platform/database.ts'
import { dateOfDay } from '../../rules/time/days.ts'
import { num } from '../../rules/values/cents.ts'
import { deviceToday } from '../today.ts'

/**
 * Entries are taken over from the row's `addons` as they are stored, without renaming, hence the
 * underscore in `regular_price`.
 */
export interface BookedAddon {
  id: string | null
  name: string | null
  price: number | null
  regular_price?: number | null
}

/** A customer's request from the public booking page. */
export interface BookingRequest {
  id: string
  /** The job it became, or is just becoming. */
  jobId: string | null
  fullName: string
  phone: string
  email: string
  address: string
  /**
   * Whatever isn't exactly 'shop' becomes 'field', null included.
   */
  locationType: 'shop' | 'field'
  shopId: string | null
  vehicle: string
  vehicleType: string
  category: string
  package: string
  serviceId: string | null
  /**
   * Null is kept apart from 0: no regular price was stored, which `num` alone would not be asked
   * to tell.
   */
  serviceRegularPrice: number | null
  serviceDate: Date
  serviceTime: string
  subtotal: number
  addonsTotal: number
  total: number
  /** What it takes off is known once the job is made. */
  discountCode: string
  deposit: number
  addons: BookedAddon[]
  /**
   * Only pairs with both texts filled: a question with the answer '' is left out.
   */
  answers: { q: string; a: string }[]
  receiveOffers: boolean
  status: string
  squarePaymentId: string | null
  giftRedemptionId: string | null
  giftAmount: number
}

/**
 * Lists that aren't arrays become empty ones, and an empty status becomes 'Pending', so callers
 * can loop and compare without checking first.
 */
export function mapBookingRow(row: Row<'bookings'>): BookingRequest {
  const answers = Array.isArray(row.answers) ? (row.answers as { q?: string; a?: string }[]) : []
  return {
    id: row.id,
    jobId: row.job_id,
    fullName: row.full_name || '',
    phone: row.phone || '',
    email: row.email || '',
    address: row.address || '',
    locationType: row.location_type === 'shop' ? 'shop' : 'field',
    shopId: row.shop_id,
    vehicle: row.vehicle || '',
    vehicleType: row.vehicle_type || '',
    category: row.category || '',
    package: row.package || '',
    serviceId: row.service_id,
    serviceRegularPrice: row.service_regular_price === null ? null : num(row.service_regular_price),
    serviceDate: dateOfDay(row.service_date) ?? deviceToday(),
    serviceTime: row.service_time || '',
    subtotal: num(row.subtotal),
    addonsTotal: num(row.addons_total),
    total: num(row.total),
    discountCode: row.discount_code || '',
    deposit: num(row.deposit),
    addons: Array.isArray(row.addons) ? (row.addons as BookedAddon[]) : [],
    answers: answers.flatMap(({ q, a }) => (q && a ? [{ q, a }] : [])),
    receiveOffers: Boolean(row.receive_offers),
    status: row.status || 'Pending',
    squarePaymentId: row.square_payment_id,
    giftRedemptionId: row.gift_card_redemption_id,
    giftAmount: num(row.gift_card_amount),
  }
}
