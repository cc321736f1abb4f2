/*
 * Settles which of two overlapping reads wins when the older answer arrives last, for the
 * preferences and for the catalog's lists. A faked database leaves each preferences call open
 * until a test resolves it, while the catalog test hands over finished reads that carry their own
 * tick.
 */
import { expect, it, vi } from 'vitest'

/**
 * Hoisted because vitest moves `vi.mock` above the imports, where an ordinary constant would not
 * exist yet.
 */
const server = vi.hoisted(() => ({ answers: [] as ((answer: object) => void)[] }))
vi.mock('./backend.ts', () => {
  const settings = {
    select: () => settings,
    eq: () => settings,
    single: () => settings,
    throwOnError: async () => ({}),
  }
  // Resolvers pile up in the order of the calls, so index 0 belongs to the older reading.
  const throwOnError = () => new Promise((resolve) => server.answers.push(resolve))
  return { BUSINESS_ID: 'demo', db: { from: () => settings, rpc: () => ({ throwOnError }) } }
})
vi.mock('../platform/config.ts', () => ({ APP_CONFIG: {}, takeSettings: () => undefined }))

import { readSettingsAgain, takeCatalog } from './answers.ts'
import { currentPrefs } from './preferences.ts'
import type { readCatalog } from './reads.ts'
import { CATALOG_ADDONS } from './store.ts'

it('preferences whose answer comes late do not bring back what was changed since', async () => {
  const readings = [readSettingsAgain(), readSettingsAgain()]
  server.answers[1]!({ data: { team_prefs: { track_hours: true } } })
  server.answers[0]!({ data: { team_prefs: { track_hours: false } } })
  await Promise.all(readings)
  expect(currentPrefs.team.track_hours).toBe(true)
})

it('a catalog whose answer comes late does not bring back what was changed since', async () => {
  const none = { asked: 0, rows: [], error: null }
  const answer = (asked: number, name: string) =>
    takeCatalog({
      services: Promise.resolve(none),
      addons: Promise.resolve({ asked, rows: [{ id: name }], error: null }),
      categories: Promise.resolve(none),
    } as unknown as ReturnType<typeof readCatalog>)
  // Tick 2 is remembered by the list, so the rows asked for at tick 1 are dropped.
  await answer(2, 'new')
  await answer(1, 'old')
  expect(CATALOG_ADDONS).toMatchObject([{ id: 'new' }])
})
