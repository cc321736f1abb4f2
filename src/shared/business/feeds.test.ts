import { expect, it, vi } from 'vitest'
import { onNewRows, rtMine } from './feeds.ts'

type System = (message: { extension: string; status: string }) => void
const heard: System[] = []

vi.mock('../platform/page-person.ts', () => ({ onReturn: () => undefined }))
vi.mock('./backend.ts', () => {
  const channel = {
    on: (type: string, _: object, use: System) => type === 'system' && heard.push(use),
    subscribe: (told: (status: string) => void) => told('SUBSCRIBED'),
  }
  return { BUSINESS_ID: 'demo', db: { channel: () => channel } }
})

it.each([
  ['its own row', { new: { business_id: 'demo' } }, true],
  ['its own row in other letters', { new: { business_id: 'Demo' } }, true],
  ["another business's row", { new: { business_id: 'harbor' } }, false],
  ['a row that names no business', { new: { id: 1 } }, true],
  ["another business's deleted row", { new: {}, old: { business_id: 'harbor' } }, false],
])('%s', (_, change, mine) => {
  expect(rtMine(change)).toBe(mine)
})

it('catches up whenever the changes of the database begin, which is not when the channel stands', () => {
  const catchUp = vi.fn()
  onNewRows('test', 'bookings', () => undefined, catchUp)
  expect(catchUp).not.toHaveBeenCalled()
  vi.spyOn(console, 'error').mockReturnValue()
  for (const status of ['ok', 'error', 'ok']) heard[0]?.({ extension: 'postgres_changes', status })
  expect(catchUp).toHaveBeenCalledTimes(2)
})
