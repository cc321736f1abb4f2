/*
 * Checks the figures, charts and tables of the analytics view against sums worked out here from
 * the completed jobs in the database. openAnalytics brings the page to rest first, then each range
 * is pressed and its expected count and revenue are compared with what is drawn. Amounts are added
 * in cents and formatted by money, so both sides are compared as the same kind of text. A second
 * test covers the keyboard, the tooltips and hidden amounts.
 */
import { addDays, type Day, weekdayOf } from '../src/shared/rules/time/days.ts'
import { today } from './days.ts'
import { expect, listening, type Page, restOf, signIn, test } from './fixtures.ts'

const TODAY = today()

/**
 * The first day counts as part of the range, so 30 days reach back 29 from today. For the week,
 * (weekday + 6) % 7 gives 0 for weekday 1 and 6 for weekday 0, which makes weekday 1 the start.
 */
const firstDays: [range: string, first: Day][] = [
  ['This week', addDays(TODAY, -((weekdayOf(TODAY) + 6) % 7))],
  ['This month', `${TODAY.slice(0, 8)}01`],
  ['Last 30 days', addDays(TODAY, -29)],
  ['Last 90 days', addDays(TODAY, -89)],
  ['This year', `${TODAY.slice(0, 4)}-01-01`],
]

const card = (page: Page, name: string) => page.getByRole('region', { name, exact: true })
const figure = (page: Page, name: string) =>
  page.locator('#an-kpis > div').filter({ has: page.getByText(name, { exact: true }) })
const money = (value: number) => `$${value.toLocaleString('en-US', { minimumFractionDigits: 2 })}`

async function openAnalytics(page: Page): Promise<void> {
  // Both watchers are set up before sign-in, since what happens during it would otherwise be
  // missed.
  const hears = listening(page, 'tovrena-records')
  const allIsRead = restOf(page)
  await signIn(page, 'owner')
  await page.getByRole('button', { name: 'Analytics', exact: true }).click()
  await expect(page.getByRole('button', { name: 'This month' })).toHaveAttribute('aria-pressed', 'true')
  // Once it hears, the page reads what it may have missed before, and draws anew.
  await hears
  await allIsRead()
}

/** The sum of the amounts that a chart's marks or a table's cells say. */
function total(texts: (string | null)[]): string {
  // "$1,234.50" becomes 123450 cents. A text without an amount becomes NaN and spoils the whole
  // sum, so a mark that lost its amount fails the comparison instead of counting as zero.
  const cents = texts.map((text) => Math.round(Number(text?.match(/\$([\d,.]+)/)?.[1]?.replaceAll(',', '')) * 100))
  return money(cents.reduce((sum, value) => sum + value, 0) / 100)
}

test('every range tells what the database holds, as chart and as table', async ({ page, owner }) => {
  const { data } = await owner.from('jobs').select('service_date,total').eq('status', 'Completed')
  const completed = data as { service_date: Day; total: number }[]

  await openAnalytics(page)
  const revenue = card(page, 'Revenue over time')
  const status = card(page, 'Jobs by status')
  for (const [range, first] of firstDays) {
    await page.getByRole('button', { name: range }).click()
    // Days are written year first with fixed widths, so comparing them as text orders them by
    // date.
    const jobs = completed.filter(({ service_date }) => service_date >= first)
    const earned = money(Math.round(jobs.reduce((sum, job) => sum + Number(job.total) * 100, 0)) / 100)
    await expect(figure(page, 'Revenue')).toContainText(earned)
    await expect(figure(page, 'Jobs completed').locator('.stat-value')).toHaveText(String(jobs.length))
    if (jobs.length === 0) continue

    const columns = revenue.getByRole('img')
    // evaluateAll reads the marks once without waiting. The retried checks of the figures above
    // come first, so the new range has been drawn by then.
    expect(total(await columns.evaluateAll((marks) => marks.map((mark) => mark.ariaLabel)))).toBe(earned)
    await expect(status.getByRole('img', { name: `Completed: ${jobs.length}` })).toBeVisible()
    // The demo's quotes have no day yet, so they are in no period.
    await expect(status.getByRole('img', { name: 'Quote: 0' })).toBeVisible()

    await revenue.getByRole('button', { name: 'Table' }).click()
    await status.getByRole('button', { name: 'Table' }).click()
    expect(total(await revenue.getByRole('cell').allTextContents())).toBe(earned)
    await expect(status.getByRole('row', { name: 'Completed' }).getByRole('cell')).toHaveText(String(jobs.length))
    // Back to the charts, because the next round looks for their marks again.
    await revenue.getByRole('button', { name: 'Chart' }).click()
    await status.getByRole('button', { name: 'Chart' }).click()
  }
})

test('charts are read with the keyboard; hidden amounts are neither in tooltips nor read aloud', async ({ page }) => {
  await openAnalytics(page)
  await page.getByRole('button', { name: 'Last 30 days' }).click()
  const tip = page.getByRole('tooltip')
  const services = card(page, 'Top services').getByRole('img')
  // Tab from this button enters the chart, and the arrows then move between its marks, so
  // ArrowDown lands on the second one.
  await card(page, 'Top services').getByRole('button', { name: 'Table' }).focus()
  await page.keyboard.press('Tab')
  await page.keyboard.press('ArrowDown')
  await expect(services.nth(1)).toBeFocused()
  await expect(tip).toContainText(/\$[\d,]+\.\d\d/)
  await page.keyboard.press('Escape')
  await expect(tip).toBeHidden()

  await page.evaluate(() => document.body.classList.add('hide-money'))
  await page.keyboard.press('ArrowUp')
  await expect(services.first()).toBeFocused()
  await expect(tip).toBeHidden()
  // This tooltip counts jobs and holds no amount, so it must still appear while amounts are
  // hidden.
  await card(page, 'Jobs by status')
    .getByRole('img', { name: /^Completed/ })
    .hover()
  await expect(tip).toContainText('Completed')
  await page.getByRole('button', { name: 'Last 30 days' }).click()
  await expect(services.first()).toHaveAccessibleName(/: ••••$/)
})
