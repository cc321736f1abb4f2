import { objectOf } from '../values/stored.ts'

/** What customers did on the pay page of one invoice, as a person tells it: a start and its failure are one attempt. */

export interface PaymentEvent {
  event_type: string
  occurred_at: string
  metadata?: unknown
}

export interface PaymentStep {
  kind: 'failed_attempt' | 'payment_started' | 'payment_failed' | 'payment_completed'
  at: string
  metadata: Record<string, unknown>
}

const ALONE = ['payment_started', 'payment_failed', 'payment_completed'] as const

/** From the oldest event on. Openings of the link are counted on the invoice. */
export function groupPaymentAttempts(events: readonly PaymentEvent[]): PaymentStep[] {
  return events.flatMap((event, i) => {
    const hasStarted = events[i - 1]?.event_type === 'payment_started'
    const willFail = events[i + 1]?.event_type === 'payment_failed'
    if (event.event_type === 'payment_started' && willFail) return []
    const isFailedAttempt = event.event_type === 'payment_failed' && hasStarted
    const kind = isFailedAttempt ? 'failed_attempt' : ALONE.find((type) => type === event.event_type)
    return kind ? { kind, at: event.occurred_at, metadata: objectOf(event.metadata) } : []
  })
}
