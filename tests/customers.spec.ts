/*
 * Walks through the customer list and the profile dialog: search, export, stages, notes, addresses
 * and vehicles. `openCustomers` signs in and waits for the list, `openProfile` opens a person from
 * it, and `goTo` switches the section inside the profile. What the screen shows is compared with
 * rows read through `owner`, which also makes the changes that come from elsewhere.
 * `refuseChanges` stays in force on its page until it is unrouted, so the steps after it count on
 * updates being refused.
 */
import { readFile } from 'node:fs/promises'
import { CUSTOMER, JOB, VEHICLE } from '../backend/seed/ids.ts'
import { FakePhone } from './fake-phone.ts'
import { choose, expect, type Page, signIn, test } from './fixtures.ts'

async function openCustomers(page: Page, person = 'owner'): Promise<void> {
  await signIn(page, person)
  await page.getByRole('button', { name: 'Customers', exact: true }).first().click()
  await expect(names(page).first()).toBeVisible()
  // The list may still be loading after its first row appears. Waiting for the network to fall
  // silent keeps those requests apart from the ones that a test causes or waits for later.
  await page.waitForLoadState('networkidle')
}

const list = (page: Page) => page.getByRole('table', { name: 'Customers' })
const names = (page: Page) => list(page).getByRole('rowheader')
const profile = (page: Page, name: string) => page.getByRole('dialog', { name })
const stageOf = (page: Page, name: string) =>
  page.getByRole('group', { name: 'Customer stage' }).getByRole('button', { name })

async function openProfile(page: Page, name: string): Promise<void> {
  await names(page).getByRole('button', { name }).click()
  await expect(profile(page, name)).toBeVisible()
}

async function goTo(page: Page, section: string): Promise<void> {
  await page.locator('#pf-section-btn').click()
  await page.getByRole('menuitem', { name: section, exact: true }).click()
}

/** The person's right was taken away meanwhile: the back end answers without an error, but changes nothing. */
const refuseChanges = (page: Page) =>
  page.route('**/rest/v1/customers?id=*', (route) =>
    route.request().method() === 'PATCH' ? route.fulfill({ json: [] }) : route.fallback(),
  )

test('customers are found by digits, names without accents and stage, and exported as they are listed', async ({
  page,
}) => {
  await openCustomers(page)
  const search = page.getByRole('searchbox', { name: 'Search customers' })
  const count = page.locator('#customers-count')
  await expect(count).toHaveText('All 15')
  for (const [text, found] of [
    ['0122', ["Siobhán O'Keefe"]],
    ['siobhan', ["Siobhán O'Keefe"]],
    // Two records with one mail address.
    ['delgado.family', ['Marco Delgado', 'Grace Delgado']],
  ] as const) {
    await search.fill(text)
    // The count is checked before the names: a name could also be visible in the longer list from
    // before the search, so only the right number shows that the filter has been applied.
    await expect(names(page)).toHaveCount(found.length)
    for (const name of found) await expect(names(page).filter({ hasText: name })).toBeVisible()
  }
  await search.fill('')

  // A large business is long to read: only those on the screen, and what changed.
  const asked = [/customers\?.*id=in/, /changed_since/].map((part) => page.waitForRequest(part))
  // Both waits have to be set up before this click, because waitForRequest sees only the requests
  // sent after it was called.
  await page.getByRole('button', { name: 'Refresh customers' }).click()
  await Promise.all(asked)
  await count.click()
  await page.getByRole('menuitemradio', { name: 'Lead' }).click()
  await expect(count).toHaveText('Lead 2')
  await expect(names(page).filter({ hasText: 'Hannah Lindqvist' })).toBeVisible()

  // The wait starts before the click for the same reason, and is awaited only afterwards.
  const download = page.waitForEvent('download')
  await page.getByRole('button', { name: 'Export' }).click()
  const file = await download
  expect(file.suggestedFilename()).toMatch(/^customers-\d{4}-\d\d-\d\d\.csv$/)
  const lines = (await readFile(await file.path(), 'utf8')).split('\r\n')
  // Just the two leads appear, so the export follows the chosen stage. The file starts with a byte
  // order mark and has no line break at its end, which would give an empty last element here.
  // Terry's address is quoted, and Hannah, who has none, gets a dash.
  expect(lines).toEqual([
    '\ufeffName,Phone,Email,Address,Stage,Spent,First job,Last job,Jobs',
    expect.stringMatching(/^Terry Voss,\(732\) 555-0128,terry@example.com,".+",Lead,0.00,/),
    'Hannah Lindqvist,(732) 555-0129,hannah@example.com,—,Lead,0.00,,,1',
  ])
})

test('only the Owner exports', async ({ page }) => {
  await openCustomers(page, 'manager')
  // A count of zero would also hold on a page that is not drawn yet. Seeing the neighbouring
  // button first makes the absence of "Export" mean something.
  await expect(page.getByRole('button', { name: 'Refresh customers' })).toBeVisible()
  await expect(page.getByRole('button', { name: 'Export' })).toHaveCount(0)
})

test('whoever sees only their own jobs is told so, and takes nobody for a lead', async ({ page, owner }) => {
  const rights = (role_prefs: object | null) =>
    owner.from('business_settings').update({ role_prefs }).eq('business_id', 'demo').throwOnError()
  // Limits the Manager role to assigned jobs, and does so before the manager signs in.
  await rights({ Manager: { misc: { assigned_only: true } } })
  await openCustomers(page, 'manager')
  const told = page.getByText("You can't see every job, so only your own are counted here.")
  await expect(told).toBeVisible()
  const stage = (name: string) => list(page).getByRole('row', { name }).getByRole('cell').last()
  // An automatic stage depends on the jobs, and this person can't see them all, so a dash stands
  // in its place. A stage chosen by hand needs no jobs and is still shown.
  await expect(stage('Grace Delgado')).toHaveText('—')
  // Chosen by hand.
  await expect(stage('Imani Brooks')).toHaveText('Contacted')
  await page.locator('#customers-count').click()
  // The filter offers only what can be known here: "Contacted", which was set by hand, and "All".
  // The campaigns page must follow the same rule.
  await expect(page.getByRole('menuitemradio')).toHaveText(['All', 'Contacted'])
  await page.keyboard.press('Escape')
  await openProfile(page, 'Grace Delgado')
  await expect(profile(page, 'Grace Delgado')).toContainText('only your own are counted')
  await expect(page.locator('#pf-stage [aria-pressed="true"]')).toHaveCount(0)
  await page.keyboard.press('Escape')

  await page.getByRole('button', { name: 'Campaigns', exact: true }).click()
  await expect(page.getByRole('toolbar', { name: 'Customer stage' }).getByRole('button')).toHaveText([
    'All',
    'Contacted',
  ])
  await page.getByRole('button', { name: 'Analytics', exact: true }).click()
  // The customer page uses the same sentence, so more than one copy may be in the document by now;
  // the last one is checked.
  await expect(told.last()).toBeVisible()
  await expect(page.locator('#an-kpis > div', { hasText: 'New customers' }).locator('.stat-value')).toHaveText('—')
  await page.getByRole('button', { name: 'Calendar', exact: true }).first().click()
  await expect(page.locator('#cal-kpis')).toContainText('Your Jobs Today')
  // The settings row belongs to the whole demo business, so the restriction has to be taken back.
  await rights(null)
})

test('the phone shell shares the exported file, and says when it could not', async ({ page }) => {
  const phone = await FakePhone.around(page)
  // The fake answers are keyed by plugin and method. The uri given here as the result of writing
  // must turn up again in the files to share, which shows that the second call uses the outcome of
  // the first.
  phone.answers['Filesystem.writeFile'] = { uri: 'file:///cache/customers.csv' }
  await openCustomers(page)
  const exportAll = page.getByRole('button', { name: 'Export' })
  await exportAll.click()
  await expect.poll(() => phone.asked('Share', 'share')).toMatchObject([{ files: ['file:///cache/customers.csv'] }])
  expect(phone.asked('Filesystem', 'writeFile')).toMatchObject([
    { directory: 'CACHE', encoding: 'utf8', data: expect.stringContaining('Siobhán') },
  ])
  phone.answers['Share.share'] = new Error('Share canceled')
  await exportAll.click()
  // Two calls prove that the second export got as far as sharing. Without this wait, the check for
  // no message would pass before anything had happened. A share that the person cancels is no
  // failure, while a file that can't be written is.
  await expect.poll(() => phone.asked('Share', 'share')).toHaveLength(2)
  await expect(page.getByText('Export failed')).toHaveCount(0)
  phone.answers['Filesystem.writeFile'] = new Error('No room')
  await exportAll.click()
  await expect(page.getByText('Export failed')).toBeVisible()
})

test('a stage is set by hand and given back; what was refused goes back by itself', async ({ page, owner }) => {
  await openCustomers(page)
  await openProfile(page, 'Victor Salas')
  const victor = profile(page, 'Victor Salas')
  await expect(victor.getByText('Automatic stage')).toBeVisible()
  await stageOf(page, 'Contacted').click()
  await expect(page.getByText('Customer stage saved.')).toBeVisible()
  await expect(victor.getByText('Set by hand')).toBeVisible()
  await victor.getByRole('button', { name: 'Use automatic' }).click()
  await expect(stageOf(page, 'Existing')).toBeFocused()
  await expect(victor.getByText('Automatic stage')).toBeVisible()
  // Null is what marks a stage as automatic. "Existing" is worked out for display and must not be
  // stored, or it would count as set by hand.
  const stored = await owner.from('customers').select('stage').eq('id', CUSTOMER.victor).single()
  expect(stored.data).toEqual({ stage: null })

  // From here on an update gets an empty list instead of the changed row, while reads still pass.
  // The page has to notice that nothing was changed, although there is no error.
  await refuseChanges(page)
  await stageOf(page, 'Lead').click()
  await expect(page.getByText(/^Customer stage was not saved\. /)).toBeVisible()
  await expect(stageOf(page, 'Existing')).toHaveAttribute('aria-pressed', 'true')
  const reminders = victor.getByRole('switch', { name: 'Receive automated reminders' })
  await reminders.click()
  await expect(page.getByText(/^Reminders preference was not saved\. /)).toBeVisible()
  // The switch was on before the click, so it has to return to on after the refusal.
  await expect(reminders).toBeChecked()
})

test('notes save themselves, keep what could not be saved, and show what a colleague wrote', async ({
  page,
  owner,
}) => {
  const stored = async () =>
    (await owner.from('customers').select('notes').eq('id', CUSTOMER.walt).single()).data?.notes
  await openCustomers(page)
  // Changed after the list was loaded, so the profile must show the newer text and not the one
  // that came with the list.
  await owner.from('customers').update({ notes: 'Call after noon.' }).eq('id', CUSTOMER.walt)
  await openProfile(page, 'Walt Jernigan')
  await goTo(page, 'Notes')
  const notes = page.getByLabel('Internal notes')
  await expect(notes).toHaveValue('Call after noon.')
  await notes.fill('Call at noon.')
  // The field is left by closing the profile, not by a blur beforehand, so closing must save what
  // was typed. The store is polled because the write may end after the dialog is gone.
  await page.keyboard.press('Escape')
  await expect.poll(stored).toBe('Call at noon.')

  await refuseChanges(page)
  await openProfile(page, 'Walt Jernigan')
  await goTo(page, 'Notes')
  await notes.fill('Has a new truck.')
  await notes.blur()
  await expect(page.getByText('Not saved', { exact: true })).toBeVisible()
  await page.keyboard.press('Escape')
  await openProfile(page, 'Terry Voss')
  await goTo(page, 'Notes')
  // Walt's unsaved text is still being kept at this point, and it must not appear in the notes of
  // somebody else.
  await expect(notes).toHaveValue('')
  // The pattern must be the same as in `refuseChanges`, or the refusal stays in place. Once it is
  // lifted, closing Terry's profile is enough to send Walt's kept notes.
  await page.unroute('**/rest/v1/customers?id=*')
  await page.keyboard.press('Escape')
  await expect.poll(stored).toBe('Has a new truck.')
})

test('an address edited on the profile keeps what else is known of it', async ({ page, owner }) => {
  await owner.from('jobs').update({ service_address: '5 Dock Road, Port Ellery' }).eq('id', JOB.todayConfirmed)
  const stored = async () =>
    (await owner.from('customers').select('address,addresses').eq('id', CUSTOMER.nora).single()).data!
  // The two entries as they were before any edit. Spreading them into the expected rows checks
  // that fields the sheet doesn't show survive a save.
  const [home, office] = (await stored()).addresses
  await openCustomers(page)
  await openProfile(page, 'Nora Whitfield')
  await goTo(page, 'Addresses')
  const nora = profile(page, 'Nora Whitfield')

  await nora.getByRole('button', { name: /^Office/ }).click()
  // The first save changes nothing, and it must not lose anything either. The sheet has to be gone
  // before the same entry is opened again.
  await page.getByRole('button', { name: 'Save address' }).click()
  await expect(page.getByRole('button', { name: 'Save address' })).toHaveCount(0)
  await nora.getByRole('button', { name: /^Office/ }).click()
  await page.getByLabel('Notes (optional)').fill('Park in bay 4.')
  // There is one default at a time: switching it on for the office must turn it off for the home
  // address.
  await page.getByRole('switch', { name: 'Default address' }).click()
  await page.getByRole('button', { name: 'Save address' }).click()
  await expect(nora.getByRole('button', { name: /^Office Default/ })).toContainText('Park in bay 4.')
  expect((await stored()).addresses).toEqual([
    { ...home, isDefault: false },
    { ...office, notes: 'Park in bay 4.', isDefault: true },
  ])

  // Only a job names it; it is stored once somebody edits it.
  await nora.getByRole('button', { name: /5 Dock Road/ }).click()
  // An address known only from a job isn't stored with the customer, so there is nothing to delete
  // yet. Giving it a label makes it the third stored entry, still matched with its job.
  await expect(page.getByRole('button', { name: 'Delete address' })).toHaveCount(0)
  await page.getByLabel('Label').fill('Boat')
  await page.getByRole('button', { name: 'Save address' }).click()
  await expect(nora.getByRole('button', { name: /^Boat/ })).toContainText('1 job(s) performed here')
  expect((await stored()).addresses).toHaveLength(3)

  await nora.getByRole('button', { name: /^Boat/ }).click()
  await page.getByRole('button', { name: 'Delete address' }).click()
  const question = page.getByRole('alertdialog')
  // Deleting removes the stored entry only. The job still names the place, so the question has to
  // say that the address stays in the list.
  await expect(question).toHaveAccessibleDescription(/^1 job .* the address stays in the list/)
  await question.getByRole('button', { name: 'Delete address' }).click()
  await expect.poll(async () => (await stored()).addresses).toHaveLength(2)
  // The single `address` column still holds the home address, even though the office is now the
  // default in the list.
  expect((await stored()).address).toBe(home.address)
})

test('a vehicle is edited from the profile, and only a change is logged', async ({ page, owner }) => {
  const logged = async () =>
    (await owner.from('activity_log').select('message').eq('action', 'vehicle_edited')).data!.map(
      ({ message }) => message,
    )
  await openCustomers(page)
  await openProfile(page, 'Victor Salas')
  await goTo(page, 'Vehicles')
  const truck = profile(page, 'Victor Salas').getByRole('button', { name: /^2020 Ford F-150/ })
  await truck.click()
  await page.getByRole('button', { name: 'Save vehicle' }).click()
  await expect(page.getByRole('button', { name: 'Save vehicle' })).toHaveCount(0)
  await truck.click()
  await page.getByLabel('License plate 1').fill('VIC 1')
  await page.getByRole('button', { name: 'Save vehicle' }).click()
  await expect(truck).toContainText('Plate: VIC 1')
  // The vehicle was saved twice, first unchanged and then with a new plate. Exactly one entry
  // shows that the first save wasn't logged.
  await expect.poll(logged).toEqual(['Vehicle edited: 2020 Ford F-150'])
  const { data } = await owner.from('vehicles').select('license_plate').eq('id', VEHICLE.victorTruck).single()
  expect(data).toEqual({ license_plate: 'VIC 1' })
})

test('the profile leads to jobs and back, and Escape closes one thing at a time', async ({ page }) => {
  await openCustomers(page)
  await openProfile(page, 'Nora Whitfield')
  const nora = profile(page, 'Nora Whitfield')
  await page.locator('#pf-section-btn').click()
  // The menu lies over the profile, and one Escape may close only the menu.
  await page.keyboard.press('Escape')
  await expect(page.getByRole('menu')).toHaveCount(0)
  await expect(nora).toBeVisible()

  await nora.getByRole('button', { name: 'See all' }).click()
  const jobs = nora.getByRole('article')
  const all = await jobs.count()
  expect(all).toBeGreaterThan(3)
  await choose(nora.getByLabel('Status', { exact: true }), 'Completed')
  // The filtered list may take a moment to redraw, so the count is polled until it falls below the
  // number taken before filtering.
  await expect.poll(() => jobs.count()).toBeLessThan(all)
  await jobs.first().getByRole('button').first().click()
  await expect(nora).toHaveCount(0)
  await expect(page.getByRole('button', { name: 'Close job' })).toBeVisible()
  await page.keyboard.press('Escape')
  // The job was opened from the profile, which is gone by now. Closing the job must therefore
  // bring the focus back to the row where it all began.
  await expect(names(page).getByRole('button', { name: 'Nora Whitfield' })).toBeFocused()

  await openProfile(page, 'Nora Whitfield')
  await nora.getByRole('button', { name: 'More actions' }).click()
  await page.getByRole('menuitem', { name: 'View Jobs' }).click()
  await expect(page.getByText('Showing jobs for Nora Whitfield')).toBeVisible()
})
