import { mergeLocale } from '../../../src/shared/rules/settings/prefs.ts'
import { type Day, dateOfDay } from '../../../src/shared/rules/time/days.ts'
import * as TovrenaTZ from '../../../src/shared/rules/time/tz.ts'
import * as Locale from '../../../src/shared/rules/values/locale.ts'
import { Refusal } from '../call.ts'
import { text } from './fields.ts'
import { type Database, find } from './rows.ts'

type Text = string | null

/** The settings of a business that its messages are made from. */
export interface Business {
  business_id: string
  status: 'pending' | 'approved' | 'suspended' | 'rejected'
  name: string
  email: Text
  phone: Text
  address: Text
  city: Text
  state: Text
  zip: Text
  notification_email: Text
  primary_color: Text
  link_domain: Text
  locale_prefs: unknown
  former_vehicle_types: unknown
  job_prefs: unknown
  shop_prefs: unknown
  tax_prefs: unknown
  pdf_prefs: unknown
  legal_prefs: { terms_text?: string; privacy_text?: string }
  email_toggles: unknown
  sms_toggles: unknown
  deposit_percentage: number | null
  available_days: string[] | null
  available_time_slots: string[] | null
  booking_capacity: number
  booking_total_capacity: number | null
  booking_min_days_ahead: number
  resend_from_name: Text
  resend_from_email: Text
  email_mode: 'platform' | 'own_key'
  email_domain: Text
  email_domain_status: string
  email_domain_records: unknown[]
  square_enabled: boolean
  square_app_id: Text
  square_location_id: Text
  square_environment: string
  twilio_enabled: boolean
  twilio_phone: Text
}

/** The business that a request names by its id. */
export async function businessOf(db: Database, given: unknown): Promise<Business> {
  const [row] = await find<Business>(db, 'business_settings', 'business_id = $1', [text(given).toLowerCase()])
  if (!row) throw new Refusal(404, 'Not found.')
  return row
}

/** One that is suspended or still under review charges no cards and writes to nobody. */
export function requireApproved({ status }: Business): void {
  if (status !== 'approved') {
    throw new Refusal(403, 'This business is not active, so no card is charged and no message is sent.')
  }
}

export const inFormatsOf = (business: Business) => Locale.set(mergeLocale(business.locale_prefs))

/** A day, or the business's day at a moment, as the console writes it: this year's days go without their year. */
export function dayText(business: Business, day: unknown, thisYear = Number(todayOf(business).slice(0, 4))): string {
  inFormatsOf(business)
  const moment = typeof day === 'string' && day.length > 10 ? Date.parse(day) : Number.NaN
  const date = dateOfDay(Number.isNaN(moment) ? day : todayOf(business, moment))
  return Locale.formatListDate(date, thisYear)
}

/** The same without a year, for the business's own text templates. */
export function shortDayText(business: Business, day: unknown): string {
  inFormatsOf(business)
  return Locale.formatDate(dateOfDay(day), 'short')
}

/** With its year always, for papers that are kept. */
export const datedText = (business: Business, day: unknown) => dayText(business, day, 0)

export const todayOf = (business: Business, at?: number): Day => TovrenaTZ.businessDay(TovrenaTZ.of(business), at)

export function timeText(business: Business, label: string | null | undefined): string {
  inFormatsOf(business)
  return Locale.formatTime(label)
}
