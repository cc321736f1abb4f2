import { expect, it, vi } from 'vitest'
import { rtMine } from './feeds.ts'

vi.mock('./backend.ts', () => ({ BUSINESS_ID: 'demo', db: {} }))

it.each([
  ['its own row', { new: { business_id: 'demo' } }, true],
  ['its own row in other letters', { new: { business_id: 'Demo' } }, true],
  ["another business's row", { new: { business_id: 'harbor' } }, false],
  ['a row that names no business', { new: { id: 1 } }, true],
  ["another business's deleted row", { new: {}, old: { business_id: 'harbor' } }, false],
])('%s', (_, change, mine) => {
  expect(rtMine(change)).toBe(mine)
})
