/*
 * Doubles the root text size and walks through the Team app, the business chooser and the owner's
 * console at phone and laptop sizes, measuring the layout at each stop. The larger size comes from
 * a script that runs when a document loads, so a reload or a first visit has to follow before
 * anything is measured. Console views are opened by writing their name into the history state and
 * reloading, which saves the way through the menus.
 */
import { CUSTOMER, JOB } from '../backend/seed/ids.ts'
import { VIEW_TITLES } from '../src/admin/core/view-titles.ts'
import { inEachPane, openConversation, openLines } from './console.ts'
import { expect, fillSignIn, type Page, signIn, test } from './fixtures.ts'
import { outOfReach, overlappingTexts } from './overlaps.ts'
import { goTo, goToOwn, jobCard, jobPage, openInspection, openTeamApp, openTeamAppAtHarbor } from './team.ts'

/** People who read at twice the usual size find everything in its place. */
async function expectRoom(page: Page, place: string): Promise<void> {
  // Overlaps are polled, since a view may still be moving into place. The two checks after it are
  // read once and rely on that wait.
  await expect.poll(() => overlappingTexts(page), { message: place }).toEqual([])
  expect(await outOfReach(page), place).toEqual([])
  // Content 340 pixels wide on a 320 pixel screen gives 20 and fails, because the page would
  // scroll sideways.
  expect(await page.evaluate(() => document.documentElement.scrollWidth - innerWidth), place).toBeLessThanOrEqual(0)
}

/** What scrolls up and down must not hide half of a button beside its edge. */
const widerThanTheirSheet = (page: Page) =>
  page.evaluate(() => {
    const sheets = document.querySelectorAll('[role="dialog"], [role="dialog"] .fp-body')
    // Answers with the text of the sheets that are too wide, so that a failed comparison with the
    // empty list shows which one it was.
    return [...sheets].filter((sheet) => sheet.scrollWidth > sheet.clientWidth).map((sheet) => sheet.textContent)
  })

/**
 * Takes effect from the next load on and then on each later one, so it is called once per page.
 * The document that is open at the time stays as it is.
 */
const readLarge = (page: Page) =>
  page.addInitScript(() =>
    document.addEventListener('DOMContentLoaded', () => {
      document.documentElement.style.fontSize = '200%'
    }),
  )

test('at twice the text size nothing overlaps in the Team app', async ({ page }) => {
  await openTeamApp(page)
  await readLarge(page)
  // The smallest phones have the least room.
  await page.setViewportSize({ width: 320, height: 640 })
  // Brings in the large text, which the document loaded by the sign-in does not have yet.
  await page.reload()
  await jobCard(page, 'Nora Whitfield').waitFor()
  await expectRoom(page, 'Today')
  await goTo(page, 'Jobs')
  await expectRoom(page, 'Jobs')
  await jobCard(page, 'Nora Whitfield').click()
  await expect(jobPage(page)).toBeVisible()
  await expectRoom(page, 'job')
  await page.keyboard.press('Escape')
  await jobCard(page, 'Siobhán').click()
  await jobPage(page).getByRole('button', { name: 'Collect Payment' }).click()
  await expectRoom(page, 'collect payment')
  // One Escape for the payment sheet and one for the job page below it, to get back to the list.
  await page.keyboard.press('Escape')
  await page.keyboard.press('Escape')
  await jobCard(page, 'Nora Whitfield').click()
  await openInspection(page)
  await expectRoom(page, 'inspection')
  // Leaves the inspection by loading anew; the large text comes back with the page.
  await page.reload()
  await page.getByRole('button', { name: 'Open menu' }).click()
  await page.getByRole('button', { name: /^Message/ }).click()
  await page.getByRole('button', { name: /^Nora Whitfield/ }).click()
  await expect(page.getByRole('region', { name: /^Messages with/ })).toBeVisible()
  await expectRoom(page, 'conversation')
})

test('at twice the text size nothing overlaps in what people know of themselves and of customers', async ({ page }) => {
  await openTeamAppAtHarbor(page)
  await readLarge(page)
  await page.setViewportSize({ width: 320, height: 640 })
  await page.reload()
  await goToOwn(page, 'My pay')
  // Waits for the pay itself, so that the filled page is measured and not an empty frame.
  await expect(page.locator('#mypay-root')).toContainText('Last week')
  await expectRoom(page, 'My pay')
  await goToOwn(page, 'My profile')
  await expectRoom(page, 'My profile')
  await goTo(page, 'Customers')
  await expectRoom(page, 'Customers')
  await page.locator('#customers-list').getByRole('button').first().click()
  await expectRoom(page, 'customer')
})

test('at twice the text size people read whole names where they choose their business', async ({ page }) => {
  // Nothing has been loaded yet, so the visit below is already large and needs no reload.
  await readLarge(page)
  await page.setViewportSize({ width: 390, height: 844 })
  await page.goto('/app/')
  await fillSignIn(page, 'both')
  const names = page.locator('.bs-name')
  await expect(names).toHaveText(['Demo Detailing Co', 'Harbor Auto Spa'])
  // The text check above passes even for a name that is cut off on the screen, as it reads the
  // document. A name wider than its box shows the cut.
  const cut = await names.evaluateAll((all) => all.filter((name) => name.scrollWidth > name.clientWidth).length)
  expect(cut).toBe(0)
})

test('at twice the text size nothing overlaps in the settings of the business', async ({ page }) => {
  test.slow()
  await page.setViewportSize({ width: 390, height: 844 })
  await signIn(page, 'owner')
  await expect(page.locator('#view-calendar')).toBeVisible()
  await readLarge(page)
  // The history state outlives a reload, and the app opens the view that it names.
  await page.evaluate(() => history.replaceState({ view: 'preferences' }, ''))
  await page.reload()
  await inEachPane(page, (name) => expectRoom(page, name))
})

// Both tests below are registered once per size, which makes four.
for (const [device, width, height] of [
  ['phone', 390, 844],
  ['laptop', 1366, 768],
] as const) {
  const enter = async (page: Page) => {
    await page.setViewportSize({ width, height })
    await signIn(page, 'owner')
    await expect(page.locator('#view-calendar')).toBeVisible()
    // Comes last, so signing in happens at the usual size, and the caller's reload is what makes
    // the text large.
    await readLarge(page)
  }

  test(`at twice the text size nothing overlaps in the views on a ${device}`, async ({ page }) => {
    test.slow()
    await enter(page)
    // Runs over the keys of the titles, so a view added there is measured too; its element must
    // have the id "view-" and that key.
    for (const view of Object.keys(VIEW_TITLES)) {
      // The name is handed over as an argument because the function runs in the browser, where the
      // loop's variable does not exist.
      await page.evaluate((view) => history.replaceState({ view }, ''), view)
      await page.reload()
      await expect(page.locator(`#view-${view} h1`)).toBeAttached()
      await page.locator(`#view-${view}`).scrollIntoViewIfNeeded()
      await expectRoom(page, view)
      // Three quarters of a screen, 633 of 844 pixels on the phone, so the second look shares a
      // quarter with the first and skips nothing in between.
      await page.evaluate(() => scrollBy(0, innerHeight * 0.75))
      await expectRoom(page, `${view}, further down`)
    }
  })

  test(`at twice the text size nothing overlaps in what opens over the views on a ${device}`, async ({ page }) => {
    await enter(page)
    await page.evaluate(() => history.replaceState({ view: 'jobs' }, ''))
    await page.reload()
    // This way of creating is tried on the phone alone; the laptop goes straight to the job.
    if (device === 'phone') {
      await page.getByRole('button', { name: 'Add', exact: true }).click()
      await expect(page.getByRole('dialog', { name: 'Create' })).toBeVisible()
      expect(await widerThanTheirSheet(page), 'create').toEqual([])
      await page.keyboard.press('Escape')
    }
    await page.locator('#jobs-list').getByRole('article').first().getByRole('button').first().click()
    await expectRoom(page, 'job page')
    await page.getByRole('button', { name: 'Edit schedule' }).click()
    await expect(page.getByRole('radio', { name: /^Estimated duration/ })).toBeVisible()
    expect(await widerThanTheirSheet(page), 'schedule').toEqual([])
    await page.getByRole('button', { name: 'Cancel', exact: true }).click()
    await page.getByRole('button', { name: 'Collect Payment' }).click()
    await page.getByRole('radio', { name: 'Gift card' }).click()
    await expectRoom(page, 'collect payment')
    await page.keyboard.press('Escape')
    await openLines(page, JOB.overridden)
    await expect(page.getByLabel('Total price')).toBeVisible()
    await expectRoom(page, 'line items')
    await page.evaluate(() => history.replaceState({ view: 'customers' }, ''))
    await page.reload()
    await page.locator('#customers-list').getByRole('rowheader').first().getByRole('button').click()
    await expectRoom(page, 'customer')
    await openConversation(page, CUSTOMER.priya)
    await expectRoom(page, 'conversation')
    // On the phone the list has to be brought back first, while the laptop is measured again as it
    // stands.
    if (device === 'phone') await page.getByRole('button', { name: 'Back to conversations' }).click()
    await expectRoom(page, 'conversations')
  })
}
