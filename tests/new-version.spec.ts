/*
 * Takes built files away from the browser, or holds them up, and checks what the page tells its
 * user and how it recovers. The built assets folder is read first to learn which file holds a
 * given text, and routes then abort or refuse requests for that file. The routes stay in place
 * while a test goes on, so counters and flags outside the handlers decide when a file is back.
 * Waits for a response, a failed request or a new tab are set up before the step that causes them.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { drawn, expect, type Page, signIn, test } from './fixtures.ts'
import { SITE } from './running-system.ts'

/** Hosts and networks that leave out a part of the site, for a moment or for good. */

const tryAgain = (page: Page) => page.getByRole('dialog', { name: 'This page didn’t load' }).getByRole('button')
const message = (page: Page) => page.getByRole('textbox', { name: 'Message' })

/** The built file that brings this text to the page: files are named after none of their parts. */
function partWith(text: string): string {
  // Exactly one built script may hold the text. With none there would be nothing to block, and
  // with two the blocked file might not be the one the page needs.
  const files = readdirSync(join(SITE, 'assets')).filter((name) => name.endsWith('.js'))
  const found = files.filter((name) => readFileSync(join(SITE, 'assets', name), 'utf8').includes(text))
  expect(found, text).toHaveLength(1)
  return `/assets/${found[0]}`
}

async function openMessage(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Message Center' }).filter({ visible: true }).click()
  await page
    .getByRole('dialog', { name: 'Message Center' })
    .getByRole('button', { name: /Victor/ })
    .first()
    .click()
}

for (const part of ['console-*.js', 'theme-*.css']) {
  test(`a start without ${part} is tried once more, and then told`, async ({ page }) => {
    await signIn(page, 'owner')
    await expect(page.getByRole('article').first()).toBeVisible()
    // The count goes down with each matching request: at 1 the first is aborted and the second
    // passes, so the article can only appear if the page asked again by itself.
    let missing = 1
    await page.route(`**/assets/${part}`, (route) => (missing-- > 0 ? route.abort() : route.continue()))
    await page.reload()
    await expect(page.getByRole('article').first()).toBeVisible()
    await expect(tryAgain(page)).toBeHidden()

    // Now the first request and the page's own second try both fail, which brings up the dialog.
    // The click causes the third request, and that one passes.
    missing = 2
    await page.reload()
    await tryAgain(page).click()
    await expect(page.getByRole('article').first()).toBeVisible()
    await expect(tryAgain(page)).toBeHidden()
  })
}

test('what a new version took from the host is told, and loads with it', async ({ page, context }) => {
  // The pattern reads like **{/assets/a.js,/assets/b.js} and matches either file on any host. It
  // is set on the context, so it also covers the tab that is opened later.
  const gone = `**{${partWith('Map unavailable')},${partWith('Job created from online booking')}}`
  await context.route(gone, (route) => route.fulfill({ status: 404 }))
  const isVersionAsked = page.waitForResponse((answer) => /\/admin\/$/.test(answer.url()))
  await signIn(page, 'owner')
  // What is only fetched ahead is missed by nobody.
  await isVersionAsked
  await drawn(page)
  await expect(page.getByRole('alertdialog')).toBeHidden()
  const map = page.getByRole('toolbar', { name: 'Calendar views and filters' }).getByRole('button', { name: 'Map' })
  const news = page.getByRole('alertdialog', { name: 'There is a new version' })
  await map.click()
  await expect(page.getByText('The map could not be opened. Check your connection and try again.')).toBeVisible()
  // The same version may have it after another load.
  const missing = page.getByRole('alertdialog', { name: 'A part of this page is missing' })
  await missing.getByRole('button', { name: 'Later' }).click()

  // Only this page gets the changed answer, so a new tab still receives the real one. The first
  // console file name in it is altered, for example /assets/console-x.js to
  // /assets/console-of-the-next-version-x.js, which makes the host look as if it had moved on.
  await page.route('**/admin/', async (route) => {
    const answer = await route.fetch()
    const body = (await answer.text()).replace('/assets/console-', '/assets/console-of-the-next-version-')
    await route.fulfill({ response: answer, body })
  })
  await page.getByRole('button', { name: 'Convert to Job' }).first().click()
  await news.getByRole('button', { name: 'Later' }).click()

  await openMessage(page)
  await message(page).fill('See you at nine')
  await page.keyboard.press('Escape')
  await page.getByRole('button', { name: 'Try again' }).click()
  // The new tab must show its articles while the old one keeps its half-written message, which is
  // why the old page is opened and read again below.
  const loaded = page.waitForEvent('popup')
  await news.getByRole('button', { name: 'Load in new tab' }).click()
  await expect((await loaded).getByRole('article').first()).toBeVisible()
  await openMessage(page)
  await expect(message(page)).toHaveValue('See you at nine')
  await message(page).fill('')
  await page.keyboard.press('Escape')

  // A host that answers late is not taken for a new version.
  await expect(async () => {
    // Each round clicks again, since a round without the dialog leaves nothing to wait for.
    await page.getByRole('button', { name: 'Convert to Job' }).first().click()
    await expect(news).toBeVisible({ timeout: 5_000 })
  }).toPass()
  // Both sets of routes have to go before the load: the page's would still name a console file
  // that does not exist, and the context's would still answer 404 for the two parts.
  await page.unrouteAll()
  await context.unrouteAll()
  await news.getByRole('button', { name: 'Load it' }).click()
  await page.getByRole('button', { name: 'Convert to Job' }).first().click()
  await expect(page.getByText(/^Job #\d+ created from booking\.$/)).toBeVisible()
})

test('what a weak signal held up at the start is fetched once it is better', async ({ page }) => {
  const part = partWith('It was given to somebody else, or it was deleted.')
  let isWeak = true
  await page.route(
    (url) => url.pathname.startsWith(part) || url.pathname === '/technician/',
    (route) => (isWeak && route.request().resourceType() !== 'document' ? route.abort() : route.continue()),
  )
  const failed = page.waitForEvent('requestfailed', (request) => request.url().includes(part))
  await signIn(page, 'tech')
  await failed
  isWeak = false
  // Nothing is clicked after the flag changes, so this answer can only come from the page trying
  // again on its own.
  await page.waitForResponse((answer) => answer.url().includes(part) && answer.ok())
})
