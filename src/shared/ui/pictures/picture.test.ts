/*
 * Checks that fitting shrinks the longer side to 1600 and leaves smaller pictures alone.
 */
import { expect, it } from 'vitest'
import { fitWithin } from './picture.ts'

// In the last row 1 × 0.32 rounds to 0 and is raised to 1.
it.each([
  [4000, 3000, [1600, 1200]],
  [1200, 800, [1200, 800]],
  [1, 5000, [1, 1600]],
])('%i by %i becomes %o', (width, height, fitted) => expect(fitWithin(width, height, 1600)).toEqual(fitted))
