/*
 * Stores rights for a role in the demo business's settings as its owner, signs in as that role and
 * checks what the pages leave out and what they say instead. Four tests come from one table of
 * title, rights and check, run by a loop; the other two stand alone because they also prepare
 * events or prices. The settings are written before the sign-in, so the pages start with them.
 */
import type { SupabaseClient } from '@supabase/supabase-js'
import { openCatalogForms } from './console.ts'
import { today } from './days.ts'
import { expect, type Page, signIn, test } from './fixtures.ts'
import { PHONE } from './team.ts'

/** What a role without a right is offered, and what it is told of what it may not see. */

const setRoles = (owner: SupabaseClient, role_prefs: object | null) =>
  owner.from('business_settings').update({ role_prefs }).eq('business_id', 'demo').throwOnError()

const request = (page: Page) => page.getByRole('article', { name: 'Request from Angela Pruitt' })
const open = (page: Page, view: string) => page.getByRole('button', { name: view, exact: true }).click()

const CONSOLE: [string, object, (page: Page) => Promise<void>][] = [
  [
    'whoever may not create customers makes no job of a stranger’s request',
    { customers: { create: false } },
    async (page) => {
      // Waiting for this button first shows that the request is drawn; a count of zero would also
      // pass on a page that is still loading.
      await expect(request(page).getByRole('button', { name: 'Dismiss' })).toBeVisible()
      await expect(request(page).getByRole('button', { name: 'Convert to Job' })).toHaveCount(0)
    },
  ],
  [
    'whoever may not see jobs is not told that there are none',
    { jobs: { view: false } },
    async (page) => {
      await expect(page.getByText('· without jobs')).toBeVisible()
      await expect(page.locator('#cal-kpis')).toHaveCount(0)
      await open(page, 'Payments')
      await expect(page.locator('#payments-empty')).toHaveText("You can't see all payments.")
    },
  ],
  [
    'whoever may not see prices finds none in the catalog',
    { misc: { pricing: false } },
    async (page) => {
      await open(page, 'Products & Services')
      const catalog = page.locator('#view-products')
      // A missing dollar sign proves something only once the view has content, hence this wait.
      // The sign is looked for again below because the opened forms add content of their own.
      await expect(catalog.getByText('Gift cards for sale')).toBeVisible()
      await expect(catalog).not.toContainText('$')
      await openCatalogForms(page)
      await expect(catalog.getByRole('group', { name: 'Prices of Premium Detail' })).toContainText('••••')
      await expect(catalog.getByRole('textbox', { name: /price/i })).toHaveCount(0)
      await expect(catalog).not.toContainText('$')
    },
  ],
  [
    'whoever sees only their own jobs is proposed for a new one',
    { misc: { assigned_only: true } },
    async (page) => {
      await open(page, 'Create new')
      await page.getByRole('menuitem', { name: 'Quote / Job' }).click()
      const assigned = page.getByRole('dialog', { name: 'New job' }).getByRole('group', { name: 'Assigned' })
      await expect(assigned).toContainText('Marcus Bell')
    },
  ],
]

// The variable's name becomes the key in role_prefs: { Manager } stores, for example, { Manager: {
// jobs: { view: false } } }.
for (const [title, Manager, look] of CONSOLE) {
  test(title, async ({ page, owner }) => {
    await setRoles(owner, { Manager })
    await signIn(page, 'manager')
    await look(page)
  })
}

test('a Technician who may not see jobs is not sent home', async ({ page, owner }) => {
  await setRoles(owner, { Technician: { jobs: { view: false } } })
  // On Mondays the team meets.
  const { data } = await owner.from('events').select('id').eq('event_date', today())
  // The list's text is compared as a whole below, so an event of today beside the sentence would
  // fail the check.
  for (const { id } of data!) await owner.rpc('event_delete', { p_id: id, p_scope: 'one' }).throwOnError()
  await page.setViewportSize(PHONE)
  await signIn(page, 'tech')
  await expect(page.locator('#today-jobs-list')).toHaveText("You can't see jobs.")
  // A dash, since a 0 would claim that there are no jobs.
  await expect(page.locator('#sum-jobs-today')).toHaveText('—')
})

test('a request far below what its service costs by now is marked', async ({ page, owner }) => {
  await setRoles(owner, null)
  await signIn(page, 'manager')
  await expect(request(page)).toBeVisible()
  await expect(request(page)).not.toContainText('Low price')
  const dearer = { price: 900, sale_on: false }
  await owner.from('business_services').update(dearer).eq('package', 'premium').throwOnError()
  // The page is not reloaded: the click waits until the new price has reached it and the button
  // appears.
  await request(page)
    .getByRole('button', { name: /Low price/ })
    .click()
  await expect(request(page)).toContainText(/It costs today\s*\$900\.00/)
})
