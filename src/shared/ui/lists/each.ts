import { repeat } from 'lit-html/directives/repeat.js'
import { part } from './part.ts'

/**
 * Draws a list whose records come and go by themselves. Each keeps its own element, so that the focus stays with it and a
 * press never reaches the one that moved under the finger. Where a list is turned over as a whole, as a calendar's days,
 * elements that are used again are faster.
 */
export const each = <T extends { id: string }>(records: readonly T[], draw: (record: T) => unknown) =>
  repeat(
    records,
    ({ id }) => id,
    (record) => part(() => draw(record)),
  )
