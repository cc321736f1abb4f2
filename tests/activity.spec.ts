/*
 * Drives the activity list through its paging, its filters and the way from a line to its job. The
 * tests start in openActivity, which signs in and waits for 50 lines, so what follows begins with
 * a full first page. Server failures are switched on and off through the local fixture while the
 * page stays open, and the database gives the number of lines to expect.
 */
import { addDays } from '../src/shared/rules/time/days.ts'
import { today } from './days.ts'
import { expect, hearsNothing, type Page, signIn, test } from './fixtures.ts'

const rows = (page: Page) => page.locator('#act-list > li')
const loadMore = (page: Page) => page.getByRole('button', { name: 'Load more' })
const chip = (page: Page, name: string) =>
  page.getByRole('toolbar', { name: 'Filter activity' }).getByRole('button', { name, exact: true })

async function openActivity(page: Page, person = 'owner'): Promise<void> {
  await signIn(page, person)
  await page.getByRole('button', { name: 'Activity', exact: true }).click()
  await expect(rows(page)).toHaveCount(50)
}

test('a second page that fails keeps its button, and comes without repeating a line', async ({
  page,
  local,
  owner,
}) => {
  // Counted before the dismissal further down adds a line of its own, so that line is not in the
  // number.
  const { count } = await owner.from('activity_log').select('id', { count: 'exact', head: true })
  // Some networks let no live changes through, which would show it at once.
  await hearsNothing(page)
  await openActivity(page)
  // Set after the first page is in, so that the failure meets the second one.
  await local('switches', { 'rest:activity_log': '500!' })
  await loadMore(page).click()
  await expect(page.getByText('More activity could not be loaded.')).toBeVisible()
  await expect(rows(page)).toHaveCount(50)

  // What happened meanwhile pushes the first page's last line down.
  await local('switches', undefined, 'DELETE')
  await page.getByRole('button', { name: /New Booking Requests/ }).click()
  await page.getByRole('button', { name: 'Dismiss' }).first().click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Dismiss' }).click()
  await expect(page.getByRole('button', { name: 'Dismiss' })).toHaveCount(1)
  for (let shown = 50; shown < count!; shown += 50) {
    await loadMore(page).click()
    await expect(rows(page)).toHaveCount(Math.min(shown + 50, count!))
  }
  await expect(loadMore(page)).toBeHidden()
  await expect(page.getByText('More activity could not be loaded.')).toBeHidden()
})

test('chips and days narrow the list', async ({ page }) => {
  await openActivity(page)
  await chip(page, 'Payments').click()
  await expect(rows(page).filter({ hasText: 'Job created' })).toHaveCount(0)
  await expect(rows(page).first()).toContainText(/Payment recorded — \$\d+/)
  await chip(page, 'Team').click()
  await expect(rows(page)).toHaveText([/Cody Lane added as Contractor\s.* by Olivia Hart\s+Created/])

  const fourDaysAgo = addDays(today(), -4)
  await page.getByLabel('From', { exact: true }).fill(fourDaysAgo)
  await page.getByLabel('To', { exact: true }).fill(fourDaysAgo)
  await expect(rows(page)).toHaveCount(1)
  // The Team chip is still on and To is still four days ago, so From now lies after To and no line
  // can match.
  await page.getByLabel('From', { exact: true }).fill(today())
  await expect(page.getByText('Nothing matches these filters.')).toBeVisible()
  await page.getByRole('button', { name: 'Clear dates' }).click()
  await expect(page.getByLabel('From', { exact: true })).toBeFocused()
  await expect(rows(page)).toHaveCount(1)
})

test('a line opens its job, and amounts keep hidden where they are', async ({ page }) => {
  // An init script runs before the page's own scripts, so it has to be registered before
  // openActivity loads the page.
  await page.addInitScript(() => localStorage.setItem('tovrena.hideMoney', '1'))
  await openActivity(page)
  await chip(page, 'Payments').click()
  await expect(rows(page).filter({ hasText: 'Job created' })).toHaveCount(0)
  const paid = rows(page).filter({ hasText: 'Payment recorded' }).first()
  await expect(paid).toContainText('$••••')
  // Taken before the click, because the dialog must show the same job. textContent reads once and
  // does not retry.
  const number = (await paid.textContent())?.match(/#\d+/)?.[0]
  await paid.getByRole('button').click()
  await expect(page.getByRole('dialog')).toContainText(number!)

  await page.keyboard.press('Escape')
  await chip(page, 'Settings').click()
  await expect(rows(page)).toHaveCount(1)
  await expect(rows(page).getByRole('button')).toHaveCount(0)
})
