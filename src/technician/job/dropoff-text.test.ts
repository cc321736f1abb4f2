/*
 * Runs one shop job through the drop-off wording with today fixed at 2026-01-05; each row changes
 * only the fields that lead to another branch.
 */
import { expect, it } from 'vitest'
import { dropoffText } from './dropoff-text.ts'

const job = { locationType: 'shop', date: '2026-01-05', time: '9:00 AM' }

it.each([
  ['Same as start', job],
  ['8:15 AM', { ...job, dropoffDate: '2026-01-05', dropoffTime: '8:15 AM' }],
  ['Today', { ...job, dropoffDate: '2026-01-05' }],
  ['Jan 4, 6:00 PM', { ...job, dropoffDate: '2026-01-04', dropoffTime: '6:00 PM' }],
  ['Jan 4', { ...job, dropoffDate: '2026-01-04' }],
  ['', { ...job, locationType: 'field', dropoffDate: '2026-01-04' }],
])('a planned drop-off reads "%s"', (text, job) => expect(dropoffText(job, '2026-01-05')).toBe(text))
