/*
 * Feeds short event names through `groupPaymentAttempts` and compares the kinds of the steps that
 * come out, in order.
 */
import { expect, it } from 'vitest'
import { groupPaymentAttempts } from './payment-attempts.ts'

// Only direct neighbours pair up: in the second row an opening lies between start and failure, so
// both stand alone.
it.each([
  ['open start fail start fail start complete', 'failed_attempt failed_attempt payment_started payment_completed'],
  ['fail start open fail', 'payment_failed payment_started payment_failed'],
  ['start fail fail refund', 'failed_attempt payment_failed'],
  ['', ''],
])('%s reads as %s', (events, steps) => {
  const types: Record<string, string> = {
    open: 'link_opened',
    start: 'payment_started',
    fail: 'payment_failed',
    complete: 'payment_completed',
  }
  // A name without an entry, such as `refund`, stays as it is and yields no step.
  const rows = events.split(' ').map((name, i) => ({ event_type: types[name] ?? name, occurred_at: `${i}` }))
  const told = groupPaymentAttempts(rows)
  expect(told.map(({ kind }) => kind).join(' ')).toBe(steps)
})
