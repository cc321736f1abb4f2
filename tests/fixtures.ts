import { test as base, expect, type Locator, type Page, type Request } from '@playwright/test'
import type { SupabaseClient } from '@supabase/supabase-js'
import { PASSWORD } from '../backend/seed/ids.ts'
import { PUBLIC_KEY } from '../backend/server/tokens.ts'
import { homeFor } from '../src/shared/platform/app-route.ts'
import type { Business } from '../src/shared/shell/business-switch.ts'
import { BLANK, Device } from './device.ts'
import { ownerClient } from './owner-client.ts'
import { RunningSystem } from './running-system.ts'

export type { Page }
export { expect }

interface Fixtures {
  /** Calls under `/local/v1/`: test switches, the outbox, and what customers do from outside. */
  local: RunningSystem['local']
  /** The demo business's Owner on another device: reads and changes rows past the page under test. */
  owner: SupabaseClient
  /** Opens a page on a device of its own, with nobody signed in. */
  otherDevice: () => Promise<Page>
  /** Runs for every test: each file begins with a fresh copy of the seeded database. */
  freshData: undefined
}

interface WorkerFixtures {
  /** For browsers whose clock can't be moved. */
  playsToday: boolean
  server: RunningSystem
  devices: Device[]
  /** The file whose data the server holds. */
  dataOf: { file: string }
}

export const test = base.extend<Fixtures, WorkerFixtures>({
  playsToday: [false, { option: true, scope: 'worker' }],
  server: [
    async ({ playsToday }, use) => {
      const server = await RunningSystem.start(playsToday ? { clockAhead: 0 } : {})
      await use(server)
      await server.stop()
    },
    { scope: 'worker', timeout: 180_000 },
  ],
  dataOf: [
    // biome-ignore lint/correctness/noEmptyPattern: the runner reads the needed fixtures from this pattern
    async ({}, use) => use({ file: '' }),
    { scope: 'worker' },
  ],
  freshData: [
    async ({ server, dataOf }, use, { file }) => {
      // A server that has just started holds fresh data already.
      if (dataOf.file && dataOf.file !== file) await server.local('reset', { seed: 'demo' })
      dataOf.file = file
      await server.local('switches', undefined, 'DELETE')
      await use(undefined)
    },
    { auto: true },
  ],
  baseURL: ({ server }, use) => use(server.url),
  devices: [
    // biome-ignore lint/correctness/noEmptyPattern: the runner reads the needed fixtures from this pattern
    async ({}, use) => {
      const devices: Device[] = []
      await use(devices)
      await Promise.all(devices.map((device) => device.throwAway()))
    },
    { scope: 'worker' },
  ],
  otherDevice: async (
    { devices, browser, server, contextOptions, timezoneId, serviceWorkers, viewport },
    use,
    journey,
  ) => {
    let used = 0
    await use(async () => {
      if (!devices[used]) devices.push(new Device(browser, server.url))
      const page = await devices[used++]!.open({ ...contextOptions, timezoneId, serviceWorkers })
      if (viewport) await page.setViewportSize(viewport)
      return page
    })
    // Closing it takes the picture of what went wrong.
    const hasFailed = journey.status !== journey.expectedStatus
    await Promise.all(devices.slice(0, used).map((device) => (hasFailed ? device.throwAway() : device.empty())))
  },
  context: ({ page }, use) => use(page.context()),
  page: async ({ otherDevice }, use) => {
    const page = await otherDevice()
    const refused: string[] = []
    page.on('console', (message) => {
      if (/Content Security Policy/.test(message.text())) refused.push(message.text())
    })
    await use(page)
    // A hosted page would lack whatever this is.
    expect(refused).toEqual([])
  },
  local: ({ server }, use) => use((path, body, method) => server.local(path, body, method)),
  owner: async ({ server }, use) => use(await ownerClient(server.url)),
})

/** Opens the app of one of the seeded people (`owner`, `tech`, …) on a device that holds their session. */
export async function signIn(page: Page, person: string): Promise<void> {
  const ask = async (path: string, token: string, data: object) => {
    const answer = await page.request.post(path, {
      headers: { apikey: PUBLIC_KEY, Authorization: `Bearer ${token}` },
      data,
      // The server may just be closing a connection that is left from an earlier journey.
      maxRetries: 2,
    })
    await expect(answer, path).toBeOK()
    return answer.json()
  }
  const known = { email: `${person}@example.com`, password: PASSWORD }
  const session = await ask('/auth/v1/token?grant_type=password', PUBLIC_KEY, known)
  const businesses: Business[] = await ask('/rest/v1/rpc/my_businesses', session.access_token, {})
  if (page.url() === 'about:blank') await page.goto(BLANK)
  // The client's own name for it, as in `src/shared/platform/client.ts`.
  await page.evaluate((session) => localStorage.setItem('sb-localhost-auth-token', session), JSON.stringify(session))
  const [only] = businesses.length === 1 ? businesses : []
  await page.goto(only ? homeFor(only.role, only.business_id) : '/app/')
  await page.waitForURL(/\/(admin|technician)\//)
}

export async function fillSignIn(page: Page, person: string, password = PASSWORD): Promise<void> {
  await page.getByRole('textbox', { name: 'Email', exact: true }).fill(`${person}@example.com`)
  await page.getByLabel('Password', { exact: true }).fill(password)
  await page.getByRole('button', { name: /^Sign in$/i }).click()
}

/** A page that neither hears of others' work nor is told of it when it asks. Say it before the page opens. */
export async function hearsNothing(page: Page): Promise<void> {
  await page.routeWebSocket(/\/realtime\//, () => undefined)
  const nothing = { at: new Date().toISOString(), records: [] }
  await page.route('**/rpc/changed_since', (route) => route.fulfill({ json: nothing }))
}

/** Holds up whoever waits for `opened`, such as an answer, until it is opened. */
export function gate(): { open: () => void; opened: Promise<void> } {
  let open = () => {}
  const opened = new Promise<void>((resolve) => {
    open = resolve
  })
  return { open, opened }
}

/** Settles once the page has shown what it knows by now. */
export const drawn = (page: Page) =>
  page.evaluate(() => new Promise((shown) => requestAnimationFrame(() => requestAnimationFrame(shown))))

/** Gives a wait that settles once the page has had all answers, and asks for nothing more. Say it before the page opens. */
export function restOf(page: Page): () => Promise<void> {
  const open = new Set<Request>()
  let last = 0
  page.on('request', (request) => open.add(request))
  const answered = (request: Request) => {
    open.delete(request)
    last = Date.now()
  }
  page.on('requestfinished', answered)
  page.on('requestfailed', answered)
  return () => expect.poll(() => open.size === 0 && Date.now() - last > 700, { timeout: 60_000 }).toBe(true)
}

/** Settles once the page hears of new rows of a channel. Ask before the page opens it, and wait before rows are made. */
export function listening(page: Page, channel: string): Promise<void> {
  return new Promise((resolve) => {
    page.on('websocket', (socket) =>
      socket.on('framereceived', ({ payload }) => {
        const text = String(payload)
        if (text.includes(`"realtime:${channel}"`) && text.includes('"extension":"postgres_changes"')) resolve()
      }),
    )
  })
}

/** Types into the field that a press brings, which gets the focus a moment later. */
export const typeInNext = (page: Page, text: string) =>
  page.locator(':is(input, textarea):focus').pressSequentially(text)

/** Chooses in a list by the text or value of an option, or by its place. */
export async function choose(list: Locator, wanted: string | number): Promise<void> {
  const placeOf = () =>
    list.evaluate((trigger, wanted) => {
      const select = trigger.parentElement?.previousElementSibling as HTMLSelectElement
      const options = [...select.options]
      return typeof wanted === 'number' ? wanted : options.findIndex((it) => it.text === wanted || it.value === wanted)
    }, wanted)
  await expect.poll(placeOf).toBeGreaterThan(-1)
  await list.click()
  const rows = list.locator('xpath=following-sibling::*[@role="listbox"]').getByRole('option')
  await rows.nth(await placeOf()).click()
}
