/*
 * Exercises the app's phone shell on a pattern page of its own, without signing in. The shell
 * calls back into the page, which writes a line to #log for such calls, so a test can read what
 * the app was asked to do and how often. In the other direction, tests call the global
 * TovrenaShell as the app would. Much of the rest is about focus: where it goes when something
 * opens, and that it returns to the button that opened it.
 */
import type { Page } from '@playwright/test'
import { FakePhone } from './fake-phone.ts'
import { expect, test } from './fixtures.ts'

const PHONE = { width: 390, height: 844 }

test.use({ viewport: PHONE })

/**
 * The query selects a variant of the pattern page, and the wait makes sure the bar has been drawn
 * before a test uses it.
 */
async function openShell(page: Page, query = ''): Promise<void> {
  await page.goto(`/patterns/shell.html${query}`)
  await page.locator('#shell-bar').waitFor()
}

const log = (page: Page) => page.locator('#log')
const drawer = (page: Page) => page.getByRole('dialog', { name: 'Menu' })
const menuButton = (page: Page) => page.getByRole('button', { name: 'Open menu' })

test('the drawer keeps Tab inside and gives the focus back on Escape', async ({ page }) => {
  await openShell(page)
  await menuButton(page).click()
  await expect(menuButton(page)).toHaveAttribute('aria-expanded', 'true')
  await expect(page.locator('#shell-theme-switch')).toBeFocused()
  // The theme switch comes first in the drawer and the log-out last. Stepping back from the first
  // must land on the last, and one step forward must return, instead of leaving for the page
  // behind.
  await page.keyboard.press('Shift+Tab')
  await expect(page.locator('#shell-logout')).toBeFocused()
  await page.keyboard.press('Tab')
  await expect(page.locator('#shell-theme-switch')).toBeFocused()

  // The theme is read first, so the test holds whether the page starts light or dark.
  const theme = await page.locator('html').getAttribute('data-theme')
  await page.keyboard.press('Enter')
  await expect(page.locator('html')).not.toHaveAttribute('data-theme', theme!)
  await expect(drawer(page)).toBeVisible()

  await page.keyboard.press('Escape')
  await expect(drawer(page)).toBeHidden()
  await expect(menuButton(page)).toBeFocused()
  await expect(menuButton(page)).toHaveAttribute('aria-expanded', 'false')
})

test('a drawer section opens its view; cards close the drawer and call the app', async ({ page }) => {
  await openShell(page)
  await menuButton(page).click()
  await drawer(page).getByRole('button', { name: 'Discounts' }).click()
  await expect(drawer(page)).toBeHidden()
  await expect(menuButton(page)).toBeFocused()
  await expect(page.locator('#shell-section-label')).toHaveText('Discounts')
  await expect(page.locator('[data-shell-view][aria-current=page]')).toHaveText('Discounts')

  for (const id of ['shell-business', 'shell-msgcenter', 'shell-logout']) {
    await menuButton(page).click()
    await page.locator(`#${id}`).click()
    await expect(drawer(page)).toBeHidden()
  }
  // The log grows over the whole test, so this one check proves the order of the four calls and
  // that none ran twice. toHaveText folds white space, so the line breaks compare as spaces.
  await expect(log(page)).toHaveText('go discounts\nbusiness\nmessages\nlog out\n')
})

test('the section menu moves by arrow keys and switches the view', async ({ page }) => {
  await openShell(page)
  const section = page.locator('#shell-section-btn')
  await section.click()
  await page.keyboard.press('ArrowDown')
  await expect(page.getByRole('menuitem', { name: 'Jobs' })).toBeFocused()
  await page.keyboard.press('Enter')
  await expect(page.getByRole('menu')).toBeHidden()
  await expect(section).toHaveText('Jobs')
  await expect(section).toBeFocused()

  await section.click()
  // This point lies near the lower right corner of the 390 by 844 screen, outside the menu.
  await page.mouse.click(350, 800)
  await expect(page.getByRole('menu')).toBeHidden()
  await expect(section).toBeFocused()
})

test('an Add action closes the sheet and runs', async ({ page }) => {
  await openShell(page)
  await page.getByRole('button', { name: 'Add', exact: true }).click()
  await page.getByRole('dialog', { name: 'Create new' }).getByRole('button', { name: 'Quote / Job' }).click()
  await expect(page.getByRole('dialog')).toBeHidden()
  await expect(log(page)).toHaveText('add quote-job\n')
})

test('the Add button never covers the end of the page, with the install hint neither', async ({ page }) => {
  await openShell(page)
  // Scrolls to the very end and returns the free pixels between the list and the Add button. With
  // the list ending at 700 and the button starting at 760 it gives 60; zero or less means they
  // touch or overlap. It scrolls anew on each call, because the install hint may change the height
  // of the page.
  const roomAboveAdd = () =>
    page.evaluate(() => {
      scrollTo(0, document.documentElement.scrollHeight)
      const bottom = document.querySelector('.lists-grid')!.getBoundingClientRect().bottom
      return document.getElementById('shell-add-btn')!.getBoundingClientRect().top - bottom
    })
  expect(await roomAboveAdd()).toBeGreaterThan(0)
  await page.evaluate(() =>
    document.body.insertAdjacentHTML('beforeend', '<section class="tv-install">Install</section>'),
  )
  expect(await roomAboveAdd()).toBeGreaterThan(0)
})

test('search shows hint, results and the no-match line as plain text', async ({ page }) => {
  await page.clock.install()
  await openShell(page)
  const results = page.locator('#shell-search-results')
  const field = page.getByRole('searchbox', { name: 'Search customers and jobs' })
  await page.locator('#shell-search-btn').click()
  await expect(field).toBeFocused()
  await field.fill('t')
  // Time is moved on before the hint is checked, so a search for the single letter would have had
  // its chance to start. Without this the check could pass merely because it came too early.
  await page.clock.runFor(200)
  await expect(results).toHaveText('Search customers and jobs')
  // The spaces around the two letters must not count. The customer found has markup characters in
  // the name, which have to appear as typed and not turn into bold text.
  await field.fill(' bo ')
  await expect(results.getByRole('button')).toHaveText(/Tom <b>Bold<\/b> & Sons/)
  await field.fill('<img src=x>')
  await expect(results).toHaveText('No matches for “<img src=x>”')

  await field.fill('1042')
  await results.getByRole('button').click()
  await expect(page.getByRole('dialog')).toBeHidden()
  await expect(log(page)).toHaveText('open #1042 · Maya Ortiz\n')

  await page.locator('#shell-search-btn').click()
  await expect(field).toHaveValue('')
  await expect(results).toHaveText('Search customers and jobs')
})

test('the bell sheet replaces an open drawer and holds what the app draws', async ({ page }) => {
  await openShell(page)
  await expect(page.locator('#shell-bell-dot')).toBeVisible()
  await menuButton(page).click()
  await page.evaluate('TovrenaShell.openBell()')
  const sheet = page.getByRole('dialog', { name: 'Notifications' })
  await expect(drawer(page)).toBeHidden()
  await expect(sheet.getByRole('heading')).toBeFocused()
  // The heading holds the focus but comes first in the sheet, so one step back wraps round to the
  // last button.
  await page.keyboard.press('Shift+Tab')
  await expect(sheet.getByRole('button', { name: 'Priya Shah' })).toBeFocused()
  await page.keyboard.press('Enter')
  await expect(log(page)).toHaveText('request\n')
  await expect(sheet).toBeVisible()
})

test('the clock offers the next action and keeps the focus on it', async ({ page }) => {
  await openShell(page)
  await menuButton(page).click()
  const clock = page.locator('#shell-clock')
  await expect(clock).toContainText('Clocked out')
  await page.locator('#shell-clock-in').click()
  await page.keyboard.press('Enter') // still busy: a second press does nothing
  await expect(clock).toContainText('Since 8:02 AM')
  await expect(page.locator('#shell-clock-out')).toBeFocused()
  await page.getByRole('button', { name: 'Start lunch' }).click()
  await expect(clock).toContainText('On lunch')
  await expect(clock).toContainText('Since 12:10 PM')
  await expect(page.getByRole('button', { name: 'End lunch' })).toBeFocused()
  // A single line after two presses on clock-in shows that the second one was dropped while the
  // first was under way.
  await expect(log(page)).toHaveText('clock\n')

  await page.evaluate('TovrenaShell.setClock({ hidden: true })')
  await expect(clock).toBeHidden()
  await page.evaluate('TovrenaShell.setClock({ hidden: false, on: false })')
  await expect(page.locator('#shell-clock-in')).toBeVisible()
})

test('turning the tablet to its wide side closes what is open', async ({ page }) => {
  await page.setViewportSize({ width: 800, height: 1100 })
  await openShell(page)
  await page.locator('#shell-add-btn').click()
  await page.setViewportSize({ width: 1100, height: 800 })
  await expect(page.locator('#shell-bar')).toBeHidden()
  // Going back to the narrow size tells a sheet that was closed from one that was merely out of
  // sight: the latter would appear again here.
  await page.setViewportSize({ width: 800, height: 1100 })
  await expect(page.locator('#shell-bar')).toBeVisible()
  await expect(page.getByRole('dialog')).toBeHidden()
})

test('only what the role may open is listed, only what the app hands over is drawn', async ({ page }) => {
  await openShell(page, '?team&without=payments&without=mypay&single')
  await page.setViewportSize({ width: 1440, height: 900 })
  await expect(page.locator('#shell-bar')).toBeVisible()
  // A count of zero means the elements are not in the document at all, which is stricter than
  // being hidden. The business switch further down is checked just for being out of sight.
  await expect(page.locator('#shell-add-btn, #shell-add-sheet, #shell-bell-btn')).toHaveCount(0)
  await page.locator('#shell-section-btn').click()
  await expect(page.getByRole('menuitem')).toHaveText(['Today', 'Jobs', 'Customers'])
  await page.keyboard.press('Escape')
  await menuButton(page).click()
  await expect(drawer(page).locator('[data-shell-view]')).toHaveText(['My profile'])
  await expect(page.locator('#shell-bizswitch')).toBeHidden()
})

test('a new identity shows in the drawer, also after a logo that did not load', async ({ page }) => {
  await openShell(page)
  await menuButton(page).click()
  const card = page.locator('#shell-business')
  await page.evaluate(`TovrenaShell.setIdentity({ businessName: 'Harbor Boats', businessLogoUrl: '/missing.png' })`)
  await expect(card.locator('.seal')).toHaveText('HB')
  await page.evaluate(`TovrenaShell.setIdentity({ businessLogoUrl: '/brand/icon.svg' })`)
  await expect(card.locator('img')).toBeVisible()
  // The address is pasted between single quotes in the script below, so it must not contain one
  // itself; the SVG uses double quotes for that reason.
  const tall = `data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg" width="40" height="90"/>`
  await page.evaluate(`TovrenaShell.setIdentity({ businessLogoUrl: '${tall}' })`)
  // The previous logo is visible too, so visibility would prove nothing. A natural height of 90
  // shows that the new picture has loaded.
  await expect.poll(() => card.locator('img').evaluate((logo: HTMLImageElement) => logo.naturalHeight)).toBe(90)
  // In one look, because the drawer may still be moving.
  const [square, logo] = await card.evaluate((card) =>
    ['.seal', '.seal img'].map((part) => JSON.stringify(card.querySelector(part)?.getBoundingClientRect())),
  )
  // Both are rectangles as JSON text, so equality covers position and size: a logo of 40 by 90
  // must still fill exactly the square of its seal. A missing picture gives undefined and fails.
  expect(logo).toBe(square)
})

test('the business switch opens over the closed drawer and returns to the menu button', async ({ page }) => {
  await openShell(page)
  await menuButton(page).click()
  await page.getByRole('button', { name: /^Switch business/ }).click()
  await expect(drawer(page)).toBeHidden()
  await page.keyboard.press('Escape')
  await expect(page.getByRole('dialog')).toBeHidden()
  // The button that opened the switch is inside the drawer, now closed, so the focus goes to the
  // button that opened the drawer.
  await expect(menuButton(page)).toBeFocused()
})

test("the phone's back button closes what is open before it leaves the app", async ({ page }) => {
  const phone = await FakePhone.around(page)
  await openShell(page)
  await menuButton(page).click()
  await phone.pressBack()
  await expect(drawer(page)).toBeHidden()
  // Checked between the two presses, as the first may close the drawer but must not also minimize
  // the app.
  expect(phone.asked('App', 'minimizeApp')).toHaveLength(0)
  await phone.pressBack()
  await expect.poll(() => phone.asked('App', 'minimizeApp').length).toBe(1)
})
