/*
 * Drives one feed of feeds.ts through breaks, silence and returns with a fake client library and
 * fake time. The mocked `db` records each channel that is opened, and the tests play the server by
 * calling the callbacks of the newest one. The feed is registered once, while the tests load, and
 * feeds.ts keeps its list, timer and wait between tests, so the step before each test must bring
 * it back to a hearing state.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { onNewRows, rtMine } from './feeds.ts'

/** The client library's side of a feed, as far as the page hears of it. */
interface Channel {
  system: (message: { extension: string; status: string }) => void
  told: (status: string) => void
}

/**
 * Mock factories run before the imports of this module, so what they share with the tests has to
 * be hoisted too.
 */
const realtime = vi.hoisted(() => ({ channels: [] as Channel[], removed: 0, connections: 1, isOpen: true }))
const page = vi.hoisted(() => ({ comesBack: () => {} }))

vi.mock('../platform/page-person.ts', () => ({
  // Chained, because feeds.ts registers both its own look and the feed's `catchUp`, and a return
  // must run both.
  onReturn: (work: () => void) => {
    const before = page.comesBack
    page.comesBack = () => [before(), work()]
  },
}))
vi.mock('./backend.ts', () => {
  const channel = () => {
    const made = {} as Channel
    realtime.channels.push(made)
    return {
      on: (type: string, _: object, use: Channel['system']) =>
        type === 'system' && Object.assign(made, { system: use }),
      subscribe: (told: Channel['told']) => Object.assign(made, { told }),
    }
  }
  const connection = {
    isConnected: () => realtime.isOpen,
    disconnect: async () => undefined,
    connect: () => realtime.connections++,
  }
  return { BUSINESS_ID: 'demo', db: { channel, removeChannel: () => realtime.removed++, realtime: connection } }
})

const newest = () => realtime.channels.at(-1)!
const hears = (status = 'ok') => newest().system({ extension: 'postgres_changes', status })
const seconds = (count: number) => vi.advanceTimersByTimeAsync(count * 1000)

const catchUp = vi.fn()
// Must precede the registration below, which already starts the first timer.
vi.useFakeTimers()
vi.stubGlobal('document', { hidden: false })
vi.spyOn(console, 'error').mockReturnValue()
onNewRows('test', 'bookings', () => undefined, catchUp)

beforeEach(async () => {
  vi.stubGlobal('document', { hidden: false })
  realtime.isOpen = true
  newest().told('SUBSCRIBED')
  hears()
  // Outlasts the longest wait of 300 seconds, so a pending look fires, finds nothing deaf and sets
  // the wait back to 5 seconds.
  await seconds(600)
  // The newest channel stays in the list, since it is the one the feed still holds.
  Object.assign(realtime, { channels: [newest()], removed: 0, connections: 1 })
  catchUp.mockClear()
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
  newest().told('SUBSCRIBED')
  expect(catchUp).not.toHaveBeenCalled()
  for (const status of ['ok', 'error', 'ok']) hears(status)
  expect(catchUp).toHaveBeenCalledTimes(2)
})

it('a feed that the client library lost begins anew soon after the last break, and asks ever less where it is in vain', async () => {
  // Each break starts the 5 seconds over, so breaks 2 seconds apart open nothing. The look comes 5
  // seconds after the last one, within the 2 + 4 seconds that pass.
  for (let breaks = 0; breaks < 5; breaks++) {
    newest().told('SUBSCRIBED')
    newest().told('CHANNEL_ERROR')
    await seconds(2)
  }
  await seconds(4)
  expect(realtime).toMatchObject({ channels: { length: 2 }, removed: 1 })
  expect(catchUp).toHaveBeenCalledTimes(1)

  // The waits double from 10 to 160 seconds and then stay at 300, which makes 15 more looks in
  // this hour.
  await seconds(3600)
  expect(catchUp.mock.calls.length).toBeLessThan(20)
  expect(realtime.removed).toBe(realtime.channels.length - 1)
  newest().told('SUBSCRIBED')
  newest().told('CHANNEL_ERROR')
  const before = realtime.channels.length
  await seconds(6)
  expect(realtime.channels).toHaveLength(before + 1)
})

it('without a connection that is made anew, and no channel', async () => {
  realtime.isOpen = false
  newest().told('CHANNEL_ERROR')
  // Looks come after 5, 15 and 35 seconds, and each one only connects.
  await seconds(60)
  expect(realtime.channels).toHaveLength(1)
  expect(realtime.connections).toBeGreaterThan(2)
})

it('nothing is asked while nobody looks, and soon once somebody does', async () => {
  vi.stubGlobal('document', { hidden: true })
  newest().told('CHANNEL_ERROR')
  await seconds(8 * 3600)
  expect(catchUp).not.toHaveBeenCalled()
  vi.stubGlobal('document', { hidden: false })
  page.comesBack()
  await seconds(6)
  expect(realtime.channels).toHaveLength(2)
})
