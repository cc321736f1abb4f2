/*
 * Checks the calendar's map view in a browser, where a job is found by one label both in the list
 * and on the canvas. Each test spoils one thing, such as a stored address, the coordinates, the
 * map script or the key, and then looks at which pins and rows are left. Whatever shapes the first
 * drawing is set up before `openMap`, because signing in and opening the view already loads the
 * jobs.
 */
import { JOB } from '../backend/seed/ids.ts'
import { PLACES } from '../backend/seed/places.ts'
import { WEEKDAYS, weekdayOf } from '../src/shared/rules/time/days.ts'
import { openCalendarView } from './console.ts'
import { today } from './days.ts'
import { expect, type Page, signIn, test } from './fixtures.ts'

async function openMap(page: Page): Promise<void> {
  await signIn(page, 'owner')
  await openCalendarView(page, 'Map')
}

// Other jobs of the week may have the same customers.
const TODAY = WEEKDAYS[weekdayOf(today())]?.slice(0, 3)
const NORA = `${TODAY} 8:00 AM · Nora Whitfield`
const IMANI = `${TODAY} 5:00 PM · Imani Brooks`
const VICTOR = `${TODAY} 1:00 PM · Victor Salas`

/**
 * Rows and pins share one label, the row as its accessible name and the pin as its title, so the
 * same constant finds both.
 */
const row = (page: Page, job: string) => page.locator('#calview-map').getByRole('button', { name: job })
const pin = (page: Page, job: string) => page.locator('.cm-canvas').getByTitle(job)

test('a job that moved is pinned at its new address, and the place is kept', async ({ page, owner }) => {
  const { address, lat, lng } = PLACES.terry
  await owner.from('jobs').update({ service_address: address }).eq('id', JOB.todayConfirmed)
  await openMap(page)
  await expect(row(page, NORA)).toContainText('Pine Hollow')
  await expect(row(page, 'Hannah Lindqvist')).toContainText('No location')
  await expect(row(page, VICTOR)).toContainText('Main Street Shop')
  // The row's text shows no coordinates, so the database is polled until the new place and the
  // address it was found for are stored together.
  await expect
    .poll(async () => (await owner.from('jobs').select('lat,lng,geocoded_address').eq('id', JOB.todayConfirmed)).data)
    .toEqual([{ lat, lng, geocoded_address: address }])

  await pin(page, NORA).click()
  await expect(row(page, NORA)).toHaveClass(/is-on/)
  await row(page, NORA).click()
  await expect(page.getByRole('dialog')).toContainText('Nora Whitfield')
})

for (const [answer, does, until] of [
  ['slow', 'stays silent', 'map is opened again'],
  ['down', 'refuses', 'map is opened again'],
  ['none', 'does not know the address', 'page is loaded anew'],
] as const) {
  test(`a service that ${does} costs one job its pin until the ${until}`, async ({ page, local, owner }) => {
    // Without coordinates both jobs must be looked up again. The switch spoils one lookup, and the
    // other job must still get its pin.
    await owner.from('jobs').update({ lat: null, lng: null }).in('id', [JOB.todayConfirmed, JOB.todayUnassigned])
    await local('switches', { maps: answer })
    await openMap(page)
    await expect(pin(page, IMANI)).toBeVisible({ timeout: 15_000 })
    await expect(row(page, NORA)).toContainText('No location')
    await openCalendarView(page, 'Week')
    await openCalendarView(page, 'Map')
    // An address the service does not know stays without a pin when the view is reopened, and only
    // a reload asks again. After the other two answers, reopening is enough.
    if (answer === 'none') {
      await expect(pin(page, IMANI)).toBeVisible()
      await expect(row(page, NORA)).toContainText('No location')
      await page.reload()
      await openCalendarView(page, 'Map')
    }
    await expect(pin(page, NORA)).toBeVisible()
  })
}

test('without the maps service the view says so, and its list still leads to the jobs', async ({ page }) => {
  await page.route('**/local/maps.js*', (route) => route.abort())
  await openMap(page)
  await expect(page.getByText('Map unavailable')).toBeVisible()
  await row(page, NORA).click()
  await expect(page.getByRole('dialog')).toContainText('Nora Whitfield')
})

test('a key that the service does not take leaves no broken map', async ({ page }) => {
  await openMap(page)
  await expect(pin(page, NORA)).toBeVisible()
  // Google Maps calls this global function when it refuses a key. Passed as a string, the call is
  // evaluated on the page, where the function lives.
  await page.evaluate('gm_authFailure()')
  await expect(page.getByText('Map unavailable')).toBeVisible()
  await openCalendarView(page, 'Week')
  await openCalendarView(page, 'Map')
  await expect(page.getByText('Map unavailable')).toBeVisible()
  await expect(pin(page, NORA)).toBeHidden()
})
