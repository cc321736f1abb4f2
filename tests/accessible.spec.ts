/*
 * Looks for accessibility faults with axe in the console and the Team app, and checks that an
 * empty list is announced only once. The journeys sign in, bring up a view, sheet or page and hand
 * it to `faults`, which gives one line of text for each element at fault, so an empty list means
 * that none was found. These checks are soft and named: a journey goes on after a failure and
 * reports each place by its name.
 */
import axe from 'axe-core'
import { CUSTOMER } from '../backend/seed/ids.ts'
import { VIEW_TITLES } from '../src/admin/core/view-titles.ts'
import { inEachPane } from './console.ts'
import { expect, listening, type Page, signIn, test } from './fixtures.ts'
import { SHEETS } from './sheets.ts'
import { goTo, goToOwn, jobCard, jobPage, openInspection, openTeamApp, openTeamAppAtHarbor } from './team.ts'

// Lets the tests of this file run in several workers at once, so none may count on what another
// has left behind.
test.describe.configure({ mode: 'parallel' })

/** What somebody could not read or use. Themes differ in their colours alone: all else is looked at once. */
async function faults(page: Page): Promise<string[]> {
  const inLight = await faultsIn(page, 'light')
  return [...inLight, ...(await faultsIn(page, 'dark', ['color-contrast']))]
}

async function faultsIn(page: Page, theme: 'light' | 'dark', rules?: string[]): Promise<string[]> {
  // The page takes up the theme by itself. Without waiting for the attribute, axe could still
  // measure the colours of the theme before.
  await page.emulateMedia({ colorScheme: theme })
  await expect(page.locator('html')).toHaveAttribute('data-theme', theme)
  // The program is half a megabyte: a page that has it keeps it.
  for (const frame of page.frames())
    if (!(await frame.evaluate(() => 'axe' in window))) await frame.evaluate(axe.source)
  // What passes is not described: that takes longer than the look itself.
  const violations = await page.evaluate(async (runOnly) => {
    // This function runs inside the page, where the import above doesn't exist: `axe` is the copy
    // put on the window, and the rules have to come in as an argument.
    const { axe } = window as unknown as { axe: typeof import('axe-core') }
    // Without `runOnly` axe applies its default rules, as in light; in dark it gets color-contrast
    // alone.
    return (await axe.run({ resultTypes: ['violations'], ...(runOnly && { runOnly }) })).violations
  }, rules)
  return violations.flatMap(({ id, nodes }) =>
    nodes.map(({ target, failureSummary }) => `${theme}: ${id} ${target}: ${failureSummary}`),
  )
}

test("everybody can read and use the console's views", async ({ page }) => {
  test.slow()
  await signIn(page, 'owner')
  for (const name of Object.values(VIEW_TITLES)) {
    // An entry may be a button or a tab, and more than one can bear the name. A click on several
    // matches would throw, hence the first.
    const entry = page.getByRole('button', { name, exact: true }).or(page.getByRole('tab', { name, exact: true }))
    await entry.first().click()
    await page.waitForLoadState('networkidle')
    expect.soft(await faults(page), name).toEqual([])
  }
  await page.getByRole('button', { name: 'Employees', exact: true }).first().click()
  await page.getByRole('tab', { name: 'Timesheets' }).click()
  await page.getByRole('button', { name: 'Shifts and jobs: Tessa Ruiz' }).click()
  expect.soft(await faults(page), 'Timesheets').toEqual([])
})

/** All of them in one journey would take a busy machine too long. */
const AT_ONCE = 4

// Ten sheets, for example, would make three tests, of four, four and two.
for (let from = 0; from < SHEETS.length; from += AT_ONCE) {
  const sheets = SHEETS.slice(from, from + AT_ONCE)
  test(`everybody can read and use these sheets: ${sheets.map(([name]) => name).join(', ')}`, async ({ page }) => {
    await signIn(page, 'owner')
    for (const [name, open] of sheets) {
      await open(page)
      await expect(page.getByRole('dialog').last()).toBeVisible()
      expect.soft(await faults(page), name).toEqual([])
      // A sheet may have opened on top of others, so Escape is pressed once for each dialog that
      // was open. The next sheet starts only when none is left.
      for (const _ of await page.getByRole('dialog').all()) await page.keyboard.press('Escape')
      await expect(page.getByRole('dialog')).toHaveCount(0)
    }
  })
}

test('everybody can read and use Preferences', async ({ page }) => {
  test.slow()
  await signIn(page, 'owner')
  await page.getByRole('button', { name: 'Preferences', exact: true }).click()
  await inEachPane(page, async (name) => expect.soft(await faults(page), name).toEqual([]))
})

test('everybody can read and use the Team app', async ({ page }) => {
  await openTeamApp(page)
  expect.soft(await faults(page), 'Today').toEqual([])
  await goTo(page, 'Jobs')
  expect.soft(await faults(page), 'Jobs').toEqual([])
  await jobCard(page, 'Nora Whitfield').click()
  await expect(jobPage(page)).toBeVisible()
  expect.soft(await faults(page), 'job').toEqual([])
  await page.keyboard.press('Escape')
  await jobCard(page, 'Siobhán').click()
  await jobPage(page).getByRole('button', { name: 'Collect Payment' }).click()
  await expect(page.getByRole('dialog', { name: 'Collect Payment' })).toBeVisible()
  expect.soft(await faults(page), 'collect payment').toEqual([])
  // The first Escape closes Collect Payment and the second the job beneath it, so that the list
  // can be clicked again.
  await page.keyboard.press('Escape')
  await page.keyboard.press('Escape')
  await jobCard(page, 'Nora Whitfield').click()
  await openInspection(page)
  expect.soft(await faults(page), 'inspection').toEqual([])
})

test('everybody can read what people know of themselves and of customers', async ({ page, otherDevice }) => {
  await openTeamApp(page)
  await goToOwn(page, 'My pay')
  await expect(page.locator('#mypay-root')).toContainText('Hourly pay')
  expect.soft(await faults(page), 'My pay').toEqual([])
  await goToOwn(page, 'My profile')
  expect.soft(await faults(page), 'My profile').toEqual([])
  // Customers is shown only to a role that has its tab, so this part uses a sign-in at Harbor on a
  // second device.
  const atHarbor = await otherDevice()
  await openTeamAppAtHarbor(atHarbor)
  await goTo(atHarbor, 'Customers')
  expect.soft(await faults(atHarbor), 'Customers').toEqual([])
  await atHarbor.locator('#customers-list').getByRole('button').first().click()
  expect.soft(await faults(atHarbor), 'customer').toEqual([])
})

test('lists that nothing is left of are read aloud once, not at every change of a colleague', async ({
  page,
  owner,
}) => {
  // Installed before the page loads, so that its timers obey the test and `runFor` can move them
  // on below.
  await page.clock.install()
  // Begun before signing in, else the page might be listening already and the moment would be
  // missed.
  const hears = listening(page, 'tovrena-records')
  await signIn(page, 'owner')
  await hears
  await page.getByRole('button', { name: 'Customers', exact: true }).click()
  await page.getByRole('searchbox', { name: 'Search customers' }).fill('nobody')
  await page.getByRole('button', { name: 'Create new' }).click()
  await page.getByRole('menuitem', { name: 'Job' }).click()
  await page.getByRole('button', { name: 'Select a customer' }).click()
  await page.getByRole('dialog').last().getByRole('searchbox').fill('nobody')
  const said = page.getByRole('status').getByText('No customers match. ')
  await expect(said).toBeAttached()
  // Emptying the region by hand makes a repeat visible: the text can only be there again if the
  // page has announced it anew.
  await said.evaluate((region) => region.replaceChildren())
  // The wait starts before the change is made, so a quick answer isn't missed. Once the customers
  // were read again, half a second of page time gives a delayed announcement its chance to appear.
  const read = page.waitForResponse('**/rest/v1/customers?*')
  await owner.from('customers').update({ notes: 'Ring twice' }).eq('id', CUSTOMER.nora).throwOnError()
  await read
  await page.clock.runFor(500)
  await expect(said).not.toBeAttached()
})
