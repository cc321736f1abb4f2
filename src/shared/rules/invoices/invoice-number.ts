import * as TovrenaTZ from '../time/tz.ts'

const HOURS = 60 * 60 * 1000

/** "INV-2026-0042", with the year in which the business made the invoice; empty until the database gave a number (`app.number_invoice`). */
export function invoiceNumber(
  { invoice_number, created_at }: { invoice_number: number | null; created_at: string },
  zone?: string,
): string {
  return invoice_number ? `INV-${yearOf(Date.parse(created_at), zone)}-${String(invoice_number).padStart(4, '0')}` : ''
}

/** Pages number thousands of invoices at once, and only around New Year does the zone make a difference. */
function yearOf(at: number, zone?: string): string {
  const [before, after] = [at - 14 * HOURS, at + 14 * HOURS].map((moment) => new Date(moment).getUTCFullYear())
  return before === after ? String(before) : TovrenaTZ.businessDay(zone, at).slice(0, 4)
}
