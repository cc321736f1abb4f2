import { expect, it, vi } from 'vitest'

vi.useFakeTimers()
const page = new EventTarget()
vi.stubGlobal('addEventListener', page.addEventListener.bind(page))
const { askAgain } = await import('./ask-again.ts')

const lost = new TypeError('Failed to fetch')

it('what got no answer is asked for once more after a while, however often it failed meanwhile', () => {
  const ask = vi.fn()
  for (const error of [lost, { status: 503 }]) askAgain(error, ask)
  vi.advanceTimersByTime(60_000)
  expect(ask).toHaveBeenCalledTimes(1)
})

it('as soon as the network is back, and again when that failed, too', () => {
  const ask = vi.fn(() => askAgain(lost, ask))
  askAgain(lost, ask)
  page.dispatchEvent(new Event('online'))
  expect(ask).toHaveBeenCalledTimes(1)
  vi.advanceTimersByTime(15_000)
  expect(ask).toHaveBeenCalledTimes(2)
})

it('what the back end refused is not asked for again', () => {
  const ask = vi.fn()
  askAgain({ code: '42501' }, ask)
  vi.advanceTimersByTime(60_000)
  expect(ask).not.toHaveBeenCalled()
})
