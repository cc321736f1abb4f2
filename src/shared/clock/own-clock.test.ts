import { expect, it } from 'vitest'
import type { Db } from '../platform/client.ts'
import { OwnClock } from './own-clock.ts'

const SHIFT = { id: 'shift', clock_in: '2026-03-02T14:00:00Z', clock_out: null }

it.each([
  ['counts, though a later one hangs', [{ of: 0, shifts: [SHIFT] }], true],
  [
    'counts no more after that of a later one',
    [
      { of: 1, shifts: [SHIFT] },
      { of: 0, shifts: [] },
    ],
    true,
  ],
])('the answer to a reading %s', async (_, answers, isOn) => {
  const asked: ((answer: object) => void)[] = []
  const request = {
    select: () => request,
    eq: () => request,
    or: () => request,
    is: () => request,
    order: () => new Promise((resolve) => asked.push(resolve)),
    limit: async () => ({ data: [], error: null }),
  }
  const clock = new OwnClock({
    db: { from: () => request } as unknown as Db,
    employeeId: () => 'ann',
    draw: () => undefined,
    leftBehindText: '',
    onClockOut: () => undefined,
  })
  const readings = [clock.load(), clock.load()]
  for (const { of, shifts } of answers) {
    asked[of]!({ data: shifts, error: null })
    await readings[of]
  }
  expect(clock.since !== null).toBe(isOn)
})
