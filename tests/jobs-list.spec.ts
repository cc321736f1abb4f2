/*
 * Signs in as the owner and checks the jobs list in a real page: filter chips, search, sort order,
 * and what survives a reload. The numbers printed on the chips serve as the expected values, so
 * the tests hold no fixed totals. Steps build on each other, since a chosen chip and a typed
 * search stay in force until the test changes them.
 */
import { expect, type Page, signIn, test } from './fixtures.ts'

async function openJobs(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Jobs', exact: true }).first().click()
  await expect(page.getByRole('heading', { name: 'All Jobs' })).toBeVisible()
}

const cards = (page: Page) => page.locator('#jobs-list').getByRole('article')
/**
 * The pattern is anchored and wants a number after the name, so "All 24" fits while a plain "All"
 * does not.
 */
const chip = (page: Page, name: string) =>
  page.getByRole('toolbar', { name: 'Filter jobs' }).getByRole('button', { name: new RegExp(`^${name} \\d+$`) })
const countOn = async (page: Page, name: string) => Number((await chip(page, name).textContent())?.match(/\d+/)?.[0])

/**
 * Scrolling to the last card brings in further cards, so scroll and count are retried together
 * until the list is complete.
 */
const scrollToAll = (page: Page, all: number) =>
  expect(async () => {
    await cards(page).last().scrollIntoViewIfNeeded()
    expect(await cards(page).count()).toBe(all)
  }).toPass()

test('jobs are found by status, by names without accents and by towns, in both orders', async ({ page }) => {
  await signIn(page, 'owner')
  await openJobs(page)

  const all = await countOn(page, 'All')
  const shown = await cards(page).count()
  // Needs more seeded jobs than the list first shows; otherwise the scrolling would prove nothing.
  expect(shown).toBeLessThan(all)
  await scrollToAll(page, all)

  await chip(page, 'Cancelled').click()
  await expect(cards(page)).toHaveCount(await countOn(page, 'Cancelled'))
  await expect(cards(page)).toContainText(['Dale Kowalski'])

  const search = page.getByRole('searchbox', { name: 'Search jobs' })
  // The Cancelled chip still applies here, so the name finds nothing until All is chosen.
  await search.fill('siobhan')
  await expect(page.locator('#jobs-empty')).toHaveText('No jobs match this filter')
  await expect(page.getByRole('status').getByText('No jobs match this filter')).toBeAttached()
  await chip(page, 'All').click()
  await expect(cards(page).first()).toContainText('Siobhán')
  await expect(cards(page).filter({ hasNotText: 'Siobhán' })).toHaveCount(0)
  await search.fill('pine hollow')
  await expect(cards(page).first()).toContainText('Pine Hollow')

  await search.fill('')
  await expect(cards(page)).toHaveCount(shown)
  // Kept to recognise this card again: it must leave the top and end up last once the reversed
  // list is loaded to its end.
  const newest = await cards(page).first().textContent()
  await page.getByRole('button', { name: 'Sort: newest first' }).click()
  await expect(page.getByRole('button', { name: 'Sort: oldest first' })).toBeVisible()
  await expect(cards(page).first()).not.toHaveText(newest!)
  await scrollToAll(page, all)
  await expect(cards(page).last()).toHaveText(newest!)
})

test('the chosen chip stays on the device, and requests are answered in the list', async ({ page }) => {
  await signIn(page, 'owner')
  await openJobs(page)
  await page.getByRole('button', { name: 'Sort: newest first' }).click()
  await chip(page, 'Online bookings').click()
  const request = page.getByRole('article', { name: 'Request from Curtis Wyman' }).filter({ visible: true })
  await page.getByRole('button', { name: 'Calendar', exact: true }).first().click()
  // The list takes the alerts' place only while it is on the screen.
  await expect(request).toHaveCount(1)
  await page.reload()
  await openJobs(page)
  // The order has gone back to newest first, whereas the chip is not pressed again before the
  // request is answered.
  await expect(page.getByRole('button', { name: 'Sort: newest first' })).toBeVisible()

  const waiting = await countOn(page, 'Online bookings')
  await request.getByRole('button', { name: 'Dismiss' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Dismiss' }).click()
  await expect(request).toHaveCount(0)
  // Read once, so the card must have gone first; a chip at 2 now has to say 1.
  expect(await countOn(page, 'Online bookings')).toBe(waiting - 1)
})
