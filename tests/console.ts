import { expect, type Page } from '@playwright/test'

/** Ways through the console that several journeys take. */

export async function openCalendarView(page: Page, name: string): Promise<void> {
  const toolbar = page.getByRole('toolbar', { name: 'Calendar views and filters' })
  await toolbar.getByRole('button', { name, exact: true }).click()
}

export async function openTeamSchedule(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Employees', exact: true }).click()
  // The tab is there as soon as the team has more than one view.
  const heading = page.getByRole('heading', { name: /^Week of/ })
  await page.getByRole('tab', { name: 'Schedule' }).or(heading).first().click()
  await expect(heading).toBeVisible()
}

/** A part of Preferences, by the name of its card. */
export async function openPane(page: Page, name: string): Promise<void> {
  await page.getByRole('button', { name: 'Preferences', exact: true }).click()
  const card = new RegExp(`^${name}\\b`)
  await page.locator('#prefs-grid').getByRole('button', { name: card }).click()
}

export async function openJob(page: Page, id: string): Promise<void> {
  await page.goto(`/admin/?b=demo#job=${id}`)
}

/** Opens the lines of a saved job as any other screen does. */
export async function openLines(page: Page, id: string): Promise<void> {
  await page.waitForFunction(() => 'JobBuilder' in window)
  await page.evaluate((id) => {
    const { JobBuilder } = window as unknown as {
      JobBuilder: typeof import('../src/shared/job-builder/job-builder.ts')
    }
    void JobBuilder.editItems(id)
  }, id)
}

/** In the picker that every screen opens for it. */
export async function pickCustomer(page: Page, search: string, name: RegExp): Promise<void> {
  const picker = page.getByRole('dialog', { name: 'Select a customer' })
  await picker.getByRole('searchbox', { name: 'Search customers' }).fill(search)
  await picker.getByRole('button', { name }).click()
}

export async function openConversation(page: Page, customerId: string): Promise<void> {
  await page.goto(`/admin/?b=demo&mc=${customerId}`)
  await expect(page.getByRole('region', { name: /^Messages with/ })).toBeVisible()
}

/** Looks at every pane of Preferences in turn. Cards that lead to a view of their own are passed over. */
export async function inEachPane(page: Page, look: (name: string) => Promise<void>): Promise<void> {
  const cards = page.locator('#prefs-grid').getByRole('button')
  await expect(cards.first()).toBeVisible()
  const names = await cards.allInnerTexts()
  for (const [at, name] of names.entries()) {
    await cards.nth(at).click()
    const pane = page.locator('.prefs-pane').filter({ visible: true })
    await expect(pane.or(page.locator('#view-products:not([hidden])'))).toBeVisible()
    if (await pane.isVisible()) {
      await expect(pane.getByRole('button').first()).toBeVisible()
      await look(name)
      const next = page.locator('#view-preferences').getByRole('tab', { selected: false })
      if (await next.count()) {
        await next.click()
        await expect(next).toHaveCount(1)
        await look(`${name}, other tab`)
      }
      await page.getByRole('button', { name: 'Back to Preferences' }).click()
    } else await page.goBack()
  }
}

/** Packages and add-ons are lines until somebody opens them; most journeys work in their forms. */
export const openCatalogForms = (page: Page) =>
  page.locator('.cat-item > :not([open]) > .cat-fold').evaluateAll((lines: HTMLElement[]) => {
    for (const line of lines) line.click()
  })
