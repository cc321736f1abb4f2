import { expect, test, vi } from 'vitest'
import { readSettingsFrom } from '../rules/time/tz.ts'

test('a new day is told while the page is seen, and at once when somebody comes back to it', async () => {
  vi.useFakeTimers({ now: new Date(2026, 10, 20, 23, 59, 58) })
  const document = Object.assign(new EventTarget(), { hidden: false })
  vi.stubGlobal('document', document)
  readSettingsFrom(() => ({ locale_prefs: { timezone: 'America/Los_Angeles' } }))
  const { whenDayBegins } = await import('./today.ts')
  const told: string[] = []
  whenDayBegins((before) => told.push(before.toDateString()))

  vi.advanceTimersByTime(1000)
  expect(told).toEqual([])
  vi.advanceTimersByTime(2000)
  expect(told).toEqual(['Fri Nov 20 2026'])
  // Midnight on the clock of a business three hours behind.
  vi.advanceTimersByTime(3 * 3_600_000)
  expect(told.splice(0)).toEqual(['Fri Nov 20 2026', 'Sat Nov 21 2026'])

  document.hidden = true
  vi.advanceTimersByTime(48 * 3_600_000)
  expect(told).toEqual([])
  document.hidden = false
  document.dispatchEvent(new Event('visibilitychange'))
  expect(told).toEqual(['Sat Nov 21 2026'])
})
