import { expect, it, vi } from 'vitest'
import type { Db } from '../platform/client.ts'
import { showToast } from '../ui/layers/toast.ts'
import { OwnClock } from './own-clock.ts'

vi.mock('../ui/layers/toast.ts', () => ({ showToast: vi.fn() }))

const SHIFT = { id: 'shift', clock_in: '2026-03-02T14:00:00Z', clock_out: null }

/** A clock whose readings of shifts are answered by hand. */
function clockAndAnswers() {
  const answers: ((answer: object) => void)[] = []
  const shifts = (limit: AbortSignal) =>
    new Promise((resolve) => {
      answers.push(resolve)
      limit.addEventListener('abort', () => resolve({ data: null, error: { message: 'given up' } }))
    })
  const request = {
    select: () => request,
    eq: () => request,
    or: () => request,
    is: () => request,
    order: () => ({ abortSignal: shifts }),
    limit: () => ({ abortSignal: async () => ({ data: [], error: null }) }),
  }
  const clock = new OwnClock({
    db: { from: () => request } as unknown as Db,
    employeeId: () => 'ann',
    draw: () => undefined,
    leftBehindText: '',
    onClockOut: () => undefined,
  })
  return { clock, answers }
}

it.each([
  ['counts, though a later one hangs', [{ of: 0, shifts: [SHIFT] }]],
  [
    'counts no more after that of a later one',
    [
      { of: 1, shifts: [SHIFT] },
      { of: 0, shifts: [] },
    ],
  ],
])('the answer to a reading %s', async (_, given) => {
  const { clock, answers } = clockAndAnswers()
  const readings = [clock.load(), clock.load()]
  for (const { of, shifts } of given) {
    answers[of]!({ data: shifts, error: null })
    await readings[of]
  }
  expect(clock.since).not.toBeNull()
})

it('a reading without an answer is given up', async () => {
  vi.useFakeTimers()
  vi.spyOn(AbortSignal, 'timeout').mockImplementation((ms) => {
    const limit = new AbortController()
    setTimeout(() => limit.abort(), ms)
    return limit.signal
  })
  const read = vi.fn()
  void clockAndAnswers().clock.load().then(read)
  await vi.advanceTimersByTimeAsync(30_000)
  expect(read).toHaveBeenCalled()
})

it('a tap that a phone slept through changes nothing hours later', async () => {
  const { clock, answers } = clockAndAnswers()
  const reading = clock.load()
  answers[0]!({ data: [SHIFT], error: null })
  await reading
  vi.useFakeTimers({ toFake: ['Date'] })
  const press = clock.toggle()
  vi.setSystemTime(Date.now() + 3 * 3_600_000)
  answers[1]!({ data: [SHIFT], error: null })
  // There is nothing here that could clock out.
  await press
  expect(showToast).toHaveBeenLastCalledWith('That tap had no connection. Tap again.', 'error')
})
