/*
 * Runs `OwnRows` against sources held in memory. The first three cases page through a numbered
 * list whose ends move between readings; the last two set how long an answer takes, so that
 * readings overlap. `redraw` does nothing, because the assertions look at `rows` and `done`
 * directly.
 */
import { expect, it } from 'vitest'
import { OwnRows } from './own-rows.ts'

/** A list that grows at its newest end, read three rows at a time. */
function list(newest: number) {
  const table = { newest, oldest: 1 }
  const rows = new OwnRows<{ id: string }>({
    pageRows: 3,
    redraw: () => undefined,
    read: async (shown, pageRows) => {
      // Ids fall by one from row to row: after 7 6 5 the next page starts at 4.
      const from = shown.length ? Number(shown.at(-1)?.id) - 1 : table.newest
      return Array.from({ length: Math.min(pageRows, from - table.oldest + 1) }, (_, i) => ({ id: String(from - i) }))
    },
  })
  return { table, rows, ids: () => rows.rows.map(({ id }) => id).join(' ') }
}

it('keeps older pages when it reads what is new, and begins anew after a gap', async () => {
  const { table, rows, ids } = list(7)
  await rows.readFirst()
  await rows.readMore()
  expect(ids()).toBe('7 6 5 4 3 2')
  table.newest = 9
  await rows.readAgain()
  expect(ids()).toBe('9 8 7 6 5 4 3 2')
  table.newest = 20
  // The page 20 19 18 shares no row with the shown ones, and keeping 9 and older would hide that
  // 17 to 10 are missing.
  await rows.readAgain()
  expect(ids()).toBe('20 19 18')
  expect(rows.done).toBe(false)
})

it('adds older rows to what is there when they arrive', async () => {
  const { table, rows, ids } = list(7)
  await rows.readFirst()
  const more = rows.readMore()
  table.newest = 8
  await Promise.all([rows.readAgain(), more])
  expect(ids()).toBe('8 7 6 5 4 3 2')
})

it('forgets a last row that is gone', async () => {
  const { table, rows, ids } = list(2)
  await rows.readFirst()
  // One row is less than a page of three, so it counts as the whole list and row 1 goes.
  table.oldest = 2
  await rows.readAgain()
  expect(ids()).toBe('2')
})

it('drops an answer for the choice before, however late it comes', async () => {
  let chosen = 'jobs'
  let delay = 0
  const rows = new OwnRows<{ id: string }>({
    pageRows: 3,
    redraw: () => undefined,
    read: async () => {
      // Taken before the wait, so that a late answer still carries the earlier choice.
      const found = [{ id: chosen }]
      await new Promise((resolve) => setTimeout(resolve, delay))
      return found
    },
  })
  await rows.readFirst()
  delay = 20
  const late = rows.readAgain()
  chosen = 'payments'
  delay = 0
  await rows.readFirst()
  await late
  expect(rows.rows).toEqual([{ id: 'payments' }])
})

it('has a row that was just stored once it was read again, though a colleague sets off another reading', async () => {
  let stored = ['a']
  let delay = 0
  const rows = new OwnRows<{ id: string }>({
    pageRows: 3,
    redraw: () => undefined,
    read: async () => {
      const found = stored.map((id) => ({ id }))
      await new Promise((resolve) => setTimeout(resolve, delay))
      return found
    },
  })
  await rows.readFirst()
  stored = ['a', 'mine']
  const mine = rows.readAgain()
  delay = 20
  // This overtakes `mine`, whose promise then settles only with this slower reading, when the row
  // is there.
  void rows.readAgain()
  await mine
  expect(rows.rows).toContainEqual({ id: 'mine' })
})
