import { AxeBuilder } from '@axe-core/playwright'
import { CUSTOMER, JOB } from '../backend/seed/ids.ts'
import { VIEW_TITLES } from '../src/admin/core/view-titles.ts'
import { inEachPane, openConversation, openJob, openLines } from './console.ts'
import { expect, type Page, signIn, test } from './fixtures.ts'
import { goTo, goToOwn, jobCard, jobPage, openInspection, openTeamApp, openTeamAppAtHarbor } from './team.ts'

test.describe.configure({ mode: 'parallel' })

/** The sheets that most work happens in. New ones join the list. */
const SHEETS: [name: string, open: (page: Page) => Promise<void>][] = [
  ['job page', (page) => openJob(page, JOB.todayConfirmed)],
  ['customer', openNora],
  ['collect payment', collectPayment],
  ['job with invoices', (page) => openJob(page, JOB.twoInvoices)],
  ['new job', (page) => create(page, 'Quote / Job')],
  ['estimate', openEstimate],
  ['new estimate', (page) => create(page, 'Proposal')],
  ['line items', (page) => openLines(page, JOB.overridden)],
  ['refund', openRefund],
  ['new event', (page) => create(page, 'Event')],
  ['new customer', (page) => create(page, 'Customer')],
  ['conversation', (page) => openConversation(page, CUSTOMER.priya)],
  ['new gift card', (page) => create(page, 'eGift Card')],
  ['gift card', openGiftCard],
  ['new code', openNewCode],
  ['employee', (page) => openPerson(page, 'View profile')],
  ['edit employee', (page) => openPerson(page, 'Edit')],
]

async function openNora(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Customers', exact: true }).first().click()
  await page.getByRole('button', { name: 'Nora Whitfield' }).click()
}

async function openGiftCard(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'eGift Cards' }).click()
  await page.getByRole('button', { name: /^Open Thank you card/ }).click()
}

async function openNewCode(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Discounts', exact: true }).click()
  await page.getByRole('tab', { name: 'Codes' }).click()
  await page.getByRole('button', { name: 'New', exact: true }).click()
}

async function create(page: Page, what: string): Promise<void> {
  await page.getByRole('button', { name: 'Create new' }).click()
  await page.getByRole('menuitem', { name: what }).click()
}

async function collectPayment(page: Page): Promise<void> {
  await openJob(page, JOB.travelAndTax)
  await page.getByRole('button', { name: 'Collect Payment' }).click()
  await page.getByRole('radio', { name: 'Check' }).click()
}

async function openEstimate(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Proposals', exact: true }).click()
  await page.getByRole('button', { name: /Ready for the road trip/ }).click()
}

async function openRefund(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Payments', exact: true }).click()
  await page.getByRole('searchbox', { name: 'Search payments' }).fill('victor')
  await page.locator(`[data-job-id="${JOB.cardAndGift}"]`).getByRole('button').first().click()
  await page.getByRole('button', { name: 'Refund', exact: true }).click()
}

async function openPerson(page: Page, button: string): Promise<void> {
  await page.getByRole('button', { name: 'Employees', exact: true }).click()
  await page.getByRole('article', { name: 'Theo Grant' }).getByRole('button', { name: button }).click()
}

type Theme = 'light' | 'dark'

/** Themes differ in their colours alone: all else is looked at once. */
async function faults(page: Page, theme: Theme): Promise<string[]> {
  const axe = new AxeBuilder({ page })
  if (theme === 'dark') axe.withRules('color-contrast')
  const { violations } = await axe.analyze()
  return violations.flatMap(({ id, nodes }) =>
    nodes.map(({ target, failureSummary }) => `${id} ${target}: ${failureSummary}`),
  )
}

async function useTheme(page: Page, theme: Theme): Promise<void> {
  await page.addInitScript((theme) => localStorage.setItem('tovrena.theme', theme), theme)
  // A page that is still fading in has no contrast yet.
  await page.emulateMedia({ reducedMotion: 'reduce' })
}

for (const theme of ['light', 'dark'] as const) {
  test(`everybody can read and use the console's views in the ${theme} theme`, async ({ page }) => {
    test.slow()
    await useTheme(page, theme)
    await signIn(page, 'owner')
    for (const name of Object.values(VIEW_TITLES)) {
      const entry = page.getByRole('button', { name, exact: true }).or(page.getByRole('tab', { name, exact: true }))
      await entry.first().click()
      await page.waitForLoadState('networkidle')
      expect.soft(await faults(page, theme), name).toEqual([])
    }
    await page.getByRole('button', { name: 'Employees', exact: true }).first().click()
    await page.getByRole('tab', { name: 'Timesheets' }).click()
    await page.getByRole('button', { name: 'Shifts and jobs: Tessa Ruiz' }).click()
    expect.soft(await faults(page, theme), 'Timesheets').toEqual([])
  })

  test(`everybody can read and use the console's sheets in the ${theme} theme`, async ({ page }) => {
    test.slow()
    await useTheme(page, theme)
    await signIn(page, 'owner')
    for (const [name, open] of SHEETS) {
      await open(page)
      await expect(page.getByRole('dialog').last()).toBeVisible()
      expect.soft(await faults(page, theme), name).toEqual([])
      for (const _ of await page.getByRole('dialog').all()) await page.keyboard.press('Escape')
      await expect(page.getByRole('dialog')).toHaveCount(0)
    }
  })

  test(`everybody can read and use Preferences in the ${theme} theme`, async ({ page }) => {
    test.slow()
    await useTheme(page, theme)
    await signIn(page, 'owner')
    await page.getByRole('button', { name: 'Preferences', exact: true }).click()
    await inEachPane(page, async (name) => expect.soft(await faults(page, theme), name).toEqual([]))
  })

  test(`everybody can read and use the Team app in its ${theme} theme`, async ({ page }) => {
    await useTheme(page, theme)
    await openTeamApp(page)
    expect.soft(await faults(page, theme), 'Today').toEqual([])
    await goTo(page, 'Jobs')
    expect.soft(await faults(page, theme), 'Jobs').toEqual([])
    await jobCard(page, 'Nora Whitfield').click()
    await expect(jobPage(page)).toBeVisible()
    expect.soft(await faults(page, theme), 'job').toEqual([])
    await page.keyboard.press('Escape')
    await jobCard(page, 'Siobhán').click()
    await jobPage(page).getByRole('button', { name: 'Collect Payment' }).click()
    await expect(page.getByRole('dialog', { name: 'Collect Payment' })).toBeVisible()
    expect.soft(await faults(page, theme), 'collect payment').toEqual([])
    await page.keyboard.press('Escape')
    await page.keyboard.press('Escape')
    await jobCard(page, 'Nora Whitfield').click()
    await openInspection(page)
    expect.soft(await faults(page, theme), 'inspection').toEqual([])
  })

  test(`everybody can read what people know of themselves and of customers, in ${theme}`, async ({ page }) => {
    await useTheme(page, theme)
    await openTeamApp(page)
    await goToOwn(page, 'My pay')
    await expect(page.locator('#mypay-root')).toContainText('Hourly pay')
    expect.soft(await faults(page, theme), 'My pay').toEqual([])
    await goToOwn(page, 'My profile')
    expect.soft(await faults(page, theme), 'My profile').toEqual([])
    await page.context().clearCookies()
    await page.evaluate(() => localStorage.clear())
    await openTeamAppAtHarbor(page)
    await goTo(page, 'Customers')
    expect.soft(await faults(page, theme), 'Customers').toEqual([])
    await page.locator('#customers-list').getByRole('button').first().click()
    expect.soft(await faults(page, theme), 'customer').toEqual([])
  })
}
