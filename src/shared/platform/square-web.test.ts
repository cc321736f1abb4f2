/*
 * Runs the card form module against a stubbed `document` and a stubbed `Square` global, so no real
 * script is fetched. Script elements that the module appends collect in `scripts`, and each test
 * decides whether one loads or fails by calling its handlers. The module keeps its script promise
 * and its forms between calls, so it is imported anew before each test. Elements are appended a
 * few promise steps after a call, which is why the tests wait for `settled` before they look at
 * `scripts`.
 */
import { beforeEach, expect, it, vi } from 'vitest'

vi.mock('./config.ts', () => ({ APP_CONFIG: { settings: null } }))
vi.mock('./settings.ts', () => ({ CARD_FORM_URL: 'live.js', CARD_FORM_TEST_URL: 'test.js' }))

interface Script {
  src: string
  onload: () => void
  onerror: () => void
  remove: () => void
}

const shop = { square_enabled: true, square_app_id: 'app', square_location_id: 'here', square_environment: 'sandbox' }
/**
 * A timer runs after the promise callbacks that are already queued, so the module has gone as far
 * as it can without a script event.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve))

let scripts: Script[]
let TovrenaSquare: typeof import('./square-web.ts')
const card = { attach: vi.fn(async () => {}), tokenize: vi.fn(), destroy: vi.fn(async () => {}) }

/** The script arrives and takes the one global name. */
async function arrive(script: Script | undefined): Promise<void> {
  // Must stand before `onload`, whose handler reads the global. `from` carries the script's
  // address, so a test can tell whose global a caller received.
  vi.stubGlobal('Square', { payments: () => ({ from: script?.src, card: async () => card }) })
  script?.onload()
  await settled()
}

beforeEach(async () => {
  // Without it, a script promise left by one test would be handed to the next, which would then
  // append nothing.
  vi.resetModules()
  vi.clearAllMocks()
  scripts = []
  vi.stubGlobal('document', {
    createElement: () => ({ remove: () => {} }),
    head: { append: (script: Script) => scripts.push(script) },
  })
  TovrenaSquare = await import('./square-web.ts')
})

// Only the exact text "sandbox" selects the sandbox: "Sandbox" and missing settings both give
// production. Likewise `square_enabled` has to be `true` itself, so "yes" is not ready.
it.each([
  [shop, true, 'sandbox'],
  [{ ...shop, square_environment: 'Sandbox' }, true, 'production'],
  [{ ...shop, square_location_id: '' }, false, 'sandbox'],
  [{ ...shop, square_enabled: 'yes' }, false, 'sandbox'],
  [null, false, 'production'],
])('%o: ready %o for %s', (settings, ready, environment) => {
  expect([TovrenaSquare.ready(settings), TovrenaSquare.env(settings)]).toEqual([ready, environment])
})

it('loads the script once for all who ask, and again after a failure or for the other environment', async () => {
  const failed = [TovrenaSquare.payments(shop), TovrenaSquare.payments(shop)]
  await settled()
  expect(scripts).toHaveLength(1)
  scripts[0]!.onerror()
  for (const one of failed) await expect(one).rejects.toThrow('The Square payment form could not load.')

  // Once the rejections have been seen, the module has forgotten the failed promise, so this call
  // appends a second element.
  const sandbox = TovrenaSquare.payments(shop)
  const live = { ...shop, square_environment: 'production' }
  const production = TovrenaSquare.payments(live)
  await settled()
  // One after the other: both take the same global name.
  expect(scripts.map(({ src }) => src)).toEqual(['test.js', 'test.js'])
  await arrive(scripts[1])
  await arrive(scripts[2])
  expect(await sandbox).toMatchObject({ from: 'test.js' })
  expect(await production).toMatchObject({ from: 'live.js' })
  // The production script came last and holds the global name, so the sandbox needs a fourth
  // element although its script has loaded before.
  void TovrenaSquare.payments(shop)
  await settled()
  expect(scripts).toHaveLength(4)
})

it('mounts one form in a box, and none when the panel closed while it loaded', async () => {
  const box = {} as HTMLElement
  const form = TovrenaSquare.mountCardForm(box, shop)
  expect(TovrenaSquare.mountCardForm(box, shop)).toBe(form)
  await settled()
  await arrive(scripts[0])
  await form.ready
  expect(card.attach).toHaveBeenCalledOnce()
  card.tokenize.mockResolvedValueOnce({ status: 'Invalid', errors: [{ message: 'Enter a card number.' }] })
  await expect(form.token()).rejects.toThrow('Enter a card number.')
  card.tokenize.mockResolvedValueOnce({ status: 'OK', token: 'once' })
  expect(await form.token()).toBe('once')
  form.destroy()

  // Destroyed before its card exists: the card is still made, but the box no longer belongs to
  // this form, so it is not attached. It is destroyed all the same, hence two destroys against one
  // attach.
  TovrenaSquare.mountCardForm(box, shop).destroy()
  await settled()
  expect(card.attach).toHaveBeenCalledOnce()
  expect(card.destroy).toHaveBeenCalledTimes(2)
})

it('gives a form that could not load another try', async () => {
  const box = {} as HTMLElement
  const form = TovrenaSquare.mountCardForm(box, shop)
  await settled()
  scripts[0]!.onerror()
  await expect(form.ready).rejects.toThrow('could not load')
  expect(TovrenaSquare.mountCardForm(box, shop)).not.toBe(form)
})
