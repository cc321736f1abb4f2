import { expect, it, vi } from 'vitest'
import { followRecords } from './followed-records.ts'

const feed = vi.hoisted(() => ({ hear: (_: object) => {} }))
vi.mock('./backend.ts', () => ({ db: {} }))
vi.mock('./feeds.ts', () => ({
  onRows: (_channel: string, _table: string, { UPDATE }: { UPDATE: typeof feed.hear }) => {
    feed.hear = UPDATE
  },
}))

it('a reading that never gets an answer does not keep the next changes from the page', async () => {
  vi.useFakeTimers()
  const jobs = vi.fn(async () => undefined)
  followRecords({ customers: () => new Promise(() => {}), jobs })
  feed.hear({ kind: 'customers', id: 'maya', changed_at: '1' })
  await vi.advanceTimersByTimeAsync(1000)
  feed.hear({ kind: 'jobs', id: 'wash', changed_at: '2' })
  await vi.advanceTimersByTimeAsync(25_000)
  expect(jobs).toHaveBeenCalledWith(['wash'], expect.anything())
})
