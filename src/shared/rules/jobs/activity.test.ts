/*
 * Pins how activity messages are sorted into actions, masked, given a badge and kept readable
 * beside right-to-left names. The inputs are whole log lines, since the rules go by their wording.
 */
import { expect, it } from 'vitest'
import { activityBadge, jobActivityAction, maskAmounts, setAmountsApart } from './activity.ts'

// The two status lines differ only in direction: the status after the arrow decides, so leaving
// Cancelled is no cancellation.
it.each([
  ['Status changed — Scheduled → Cancelled', 'canceled'],
  ['Status changed — Cancelled → Scheduled', 'status'],
  ['Job cancelled', 'canceled'],
  ['Refund — $20.00 returned to gift card', 'refund'],
  ['Payment recorded — $50.00 via Cash', 'payment'],
  ['Receipt resent — to ann@x.test', 'invoice'],
  ['Invoice sent — to ann@x.test', 'invoice'],
  ['Job created from online booking', 'created'],
  ['Code SPRING applied — −$5.00', 'updated'],
  ['Original booking preserved — Ann, $90.00, requested Mar 5 9:00 AM', 'updated'],
])('%o is %s', (message, action) => expect(jobActivityAction(message)).toBe(action))

// A minus sign is hidden with its amount, and numbers without a dollar sign stay.
it.each([
  ['Paid $275.00 by card', 'Paid $•••• by card'],
  ['Refund -$20.00', 'Refund $••••'],
  ['Total $12 345,67 (was $ 1.234,50)', 'Total $•••• (was $••••)'],
  ['Ann, $90.00, requested', 'Ann, $••••, requested'],
  ['Job #12 has 3 lines', 'Job #12 has 3 lines'],
])('%o reads %o without the pricing right', (message, masked) => expect(maskAmounts(message)).toBe(masked))

it('gives actions without a badge of their own the general one', () => {
  expect([activityBadge('sent'), activityBadge('refund')]).toEqual([
    { badge: 'Updated', tone: 'info' },
    { badge: 'Refund', tone: 'warn' },
  ])
})

// U+2066 and U+2069 isolate the amount as left-to-right text.
it('sets amounts apart only beside names written from right to left', () => {
  expect(setAmountsApart('Estimate for محمد ($1,378.99)')).toBe('Estimate for محمد (\u2066$1,378.99\u2069)')
  expect(setAmountsApart('Estimate for Nora ($1,378.99)')).toBe('Estimate for Nora ($1,378.99)')
})
