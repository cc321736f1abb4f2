import { expect, type Page, signIn, test } from './fixtures.ts'

/** Hosts and networks that leave out a part of the site, for a moment or for good. */

const tryAgain = (page: Page) => page.getByRole('dialog', { name: 'This page didn’t load' }).getByRole('button')

for (const part of ['console-*.js', 'theme-*.css']) {
  test(`a start without ${part} is tried once more, and then told`, async ({ page }) => {
    await signIn(page, 'owner')
    await expect(page.getByRole('article').first()).toBeVisible()
    let missing = 1
    await page.route(`**/assets/${part}`, (route) => (missing-- > 0 ? route.abort() : route.continue()))
    await page.reload()
    await expect(page.getByRole('article').first()).toBeVisible()
    await expect(tryAgain(page)).toBeHidden()

    missing = 2
    await page.reload()
    await tryAgain(page).click()
    await expect(page.getByRole('article').first()).toBeVisible()
    await expect(tryAgain(page)).toBeHidden()
  })
}

test('what a new version took from the host is told, and loads with it', async ({ page }) => {
  const gone = '**/assets/{map-view,convert-booking}-*.js'
  await page.route(gone, (route) => route.fulfill({ status: 404 }))
  await signIn(page, 'owner')
  const map = page.getByRole('toolbar', { name: 'Calendar views and filters' }).getByRole('button', { name: 'Map' })
  const news = page.getByRole('alertdialog', { name: 'There is a new version' })
  await map.click()
  await expect(page.getByText('The map could not be opened. Check your connection and try again.')).toBeVisible()
  await expect(news).toBeHidden()

  await page.route('**/admin/', async (route) => {
    const answer = await route.fetch()
    const body = (await answer.text()).replace('/assets/console-', '/assets/console-of-the-next-version-')
    await route.fulfill({ response: answer, body })
  })
  await page.getByRole('button', { name: 'Convert to Job' }).first().click()
  await news.getByRole('button', { name: 'Later' }).click()

  await page.getByRole('button', { name: 'Campaigns' }).click()
  await page.getByLabel('Message', { exact: true }).fill('Spring is here')
  await page.getByRole('button', { name: 'Calendar', exact: true }).click()
  await page.getByRole('button', { name: 'Try again' }).click()
  const loaded = page.waitForEvent('popup')
  await news.getByRole('button', { name: 'Load in new tab' }).click()
  await expect((await loaded).getByRole('article').first()).toBeVisible()
  await page.getByRole('button', { name: 'Campaigns' }).click()
  await expect(page.getByLabel('Message', { exact: true })).toHaveValue('Spring is here')
  await page.getByLabel('Message', { exact: true }).fill('')
  await page.getByRole('button', { name: 'Calendar', exact: true }).click()

  await expect(page.getByRole('button', { name: 'Convert to Job' }).first()).toBeEnabled()
  await page.getByRole('button', { name: 'Convert to Job' }).first().click()
  await expect(news).toBeVisible()
  await page.unrouteAll()
  await news.getByRole('button', { name: 'Load it' }).click()
  await page.getByRole('button', { name: 'Convert to Job' }).first().click()
  await expect(page.getByText(/^Job #\d+ created from booking\.$/)).toBeVisible()
})
