/*
 * Checks that an invoice number is padded to four digits, never cut, and carries the business's
 * year.
 */
import { expect, it } from 'vitest'
import { invoiceNumber } from './invoice-number.ts'

// 02:00 UTC on January 1 is still 2026 in New York, while 18:00 UTC on December 31 is already 2027
// in Tokyo.
it.each([
  [4, '2026-06-12T10:00:00Z', 'America/New_York', 'INV-2026-0004'],
  [12345, '2027-01-01T02:00:00Z', 'America/New_York', 'INV-2026-12345'],
  [5, '2026-12-31T18:00:00+00:00', 'Asia/Tokyo', 'INV-2027-0005'],
  [null, '2026-06-12T10:00:00Z', 'America/New_York', ''],
])('number %o made at %s in %s reads "%s"', (invoice_number, created_at, zone, shown) => {
  expect(invoiceNumber({ invoice_number, created_at }, zone)).toBe(shown)
})
