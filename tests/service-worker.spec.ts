/*
 * Checks the service worker in a real browser: the offline page it serves, the hash that ties it
 * to that page, and where a tapped notification leads. Two tests first load a page that registers
 * the worker and wait until it is ready. The last one then runs code inside the worker, playing
 * push and click events to its handlers and recording the windows they ask for.
 */
import { createHash } from 'node:crypto'
import { installedChromium } from '../scripts/chromium.ts'
import { expect, type Page, test } from './fixtures.ts'

const DEVICE_PAGE = '/patterns/device/'

test.use({
  serviceWorkers: 'allow',
  // The lighter browser of the other journeys shows no notifications.
  launchOptions: { executablePath: installedChromium() },
})

/**
 * Ready resolves once a worker is active, so the context has one to return. This must happen while
 * there is still a network.
 */
async function worker(page: Page) {
  await page.goto(`${DEVICE_PAGE}?b=b1`)
  await page.evaluate(() => navigator.serviceWorker.ready)
  return page.context().serviceWorkers()[0]!
}

test('shows the offline page with its styles until there is a network', async ({ page }) => {
  await worker(page)
  await page.context().setOffline(true)
  // Without the worker's answer this navigation would fail, as the context is offline.
  await page.goto('/app/')
  await expect(page.getByRole('heading', { name: 'No connection' })).toBeVisible()
  await expect(page.getByRole('button', { name: 'Try again' })).toHaveCSS('min-height', '48px')
  // The page that comes is looked at, not the one that goes.
  await Promise.all([page.waitForEvent('load'), page.getByRole('button', { name: 'Try again' }).click()])
  await expect(page.getByRole('heading', { name: 'No connection' })).toBeVisible()
  // Nobody presses the button this time: the page has to notice the network by itself.
  await page.context().setOffline(false)
  await expect(page.locator('#sign-in')).toBeAttached()
})

test('a changed offline page makes browsers install the worker that keeps it', async ({ page }) => {
  const read = async (path: string) => (await page.request.get(path)).text()
  const [script, offline] = [await read('/sw.js'), await read('/app/offline.html')]
  // Browsers install a worker again when its script changes. With the page's hash in the script, a
  // change to the page changes the script too.
  expect(script).toContain(createHash('sha256').update(offline).digest('hex'))
})

test('a tapped notice opens its thread on the open page of that business, else on a new page', async ({ page }) => {
  await page.context().grantPermissions(['notifications'])
  const sw = await worker(page)
  await expect(page.getByRole('log')).toContainText('ready')
  const tap = (notice: object) =>
    sw.evaluate(async (payload) => {
      const scope = self as unknown as {
        registration: ServiceWorkerRegistration
        clients: { openWindow(url: string): Promise<null> }
      }
      const opened: string[] = []
      // A played click is no user gesture, for which browsers refuse to open windows, so the call
      // is replaced and its address kept.
      scope.clients.openWindow = async (url) => {
        opened.push(url)
        return null
      }
      const waiting: Promise<unknown>[] = []
      const play = (type: string, more: object) => {
        // A plain Event has no waitUntil; this one collects the handlers' promises, so that the
        // notification is shown before it is looked up.
        const event = Object.assign(new Event(type), more, {
          waitUntil: (work: Promise<unknown>) => waiting.push(work),
        })
        self.dispatchEvent(event)
      }
      play('push', { data: { json: () => payload } })
      await Promise.all(waiting)
      const [notification] = await scope.registration.getNotifications()
      play('notificationclick', { notification })
      await Promise.allSettled(waiting)
      return { title: notification?.title, body: notification?.body, opened }
    }, notice)

  const text = { title: 'Ann', body: 'Hello' }
  // The open page has b=b1 and the notice B1: case must not matter, and no window is opened.
  expect(await tap({ ...text, url: '/patterns/?b=B1', thread: 't1' })).toEqual({ ...text, opened: [] })
  await expect(page.getByRole('log')).toContainText('conversation t1')
  const origin = new URL(page.url()).origin
  expect((await tap({ ...text, url: '/patterns/?b=b2', thread: 't2' })).opened).toEqual([
    `${origin}/patterns/?b=b2&mc=t2`,
  ])
  // An address of another origin is replaced by the app's own page, while the thread is kept.
  expect((await tap({ ...text, url: 'https://evil.example/', thread: 't3' })).opened).toEqual([`${origin}/app/?mc=t3`])
  expect((await tap(text)).opened).toEqual([`${origin}/app/`])
})
