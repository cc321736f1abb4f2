/*
 * Follows people whose role or business changes while cash, photos or notes are still unsent on
 * their phone. A test typically blocks the writes, leaves work behind with helpers such as
 * takeCash, changes the employee's row through a database client and then opens an address. What
 * counts is whether the work is sent, or the person asked or told, before they go on. Demo data is
 * loaded afresh before each test, so changed roles need not be put back.
 */
import { EMPLOYEE, HARBOR_JOB, JOB } from '../backend/seed/ids.ts'
import { drawnPhoto } from '../backend/seed/photo.ts'
import { today } from './days.ts'
import { expect, fillSignIn, type Page, test } from './fixtures.ts'
import { clientOf } from './owner-client.ts'
import { jobCard, jobPage, openTeamApp, openTeamAppAtHarbor, PHONE } from './team.ts'

/** People change roles and businesses, while their work waits on the phone and links lead them elsewhere. */

test.beforeEach(({ local }) => local('reset', { seed: 'demo' }))

/**
 * Questions about unsent or unsaved work come as an alert dialog, which keeps them apart from the
 * ordinary dialogs and sheets.
 */
const question = (page: Page) => page.getByRole('alertdialog')
const sideMenu = (page: Page) => page.getByRole('complementary', { name: 'Menu' })

/**
 * Leaves one cash payment unsent. Writes of payments must be blocked beforehand, because it waits
 * for the notice that the payment is not saved yet. It ends on the list of jobs, so another job
 * can follow.
 */
async function takeCash(page: Page, customer: string): Promise<void> {
  await jobCard(page, customer).click()
  await jobPage(page).getByRole('button', { name: 'Collect Payment' }).click()
  await page.getByLabel('Customer not present').check()
  await page.getByRole('button', { name: 'Record Cash Payment', exact: true }).click()
  await expect(page.getByText('Not saved yet. It will be sent when you are connected.')).toBeVisible()
  await page.getByRole('button', { name: 'Back to Jobs' }).click()
}

/**
 * Leaves an inspection photo unsent, with the sheet still open. It waits for the photo to fail, so
 * uploads must be blocked, and whoever calls it can leave the page right afterwards.
 */
async function inspect(page: Page): Promise<void> {
  await jobCard(page, 'Nora Whitfield').click()
  await jobPage(page).getByRole('button', { name: 'Start Job' }).click()
  const sheet = page.getByRole('dialog', { name: 'Before inspection' })
  await sheet.locator('#insp-photos').setInputFiles({ name: 'a.png', mimeType: 'image/png', buffer: drawnPhoto() })
  await expect(sheet.getByRole('button', { name: /^Photo 1, Failed/ })).toBeVisible()
}

/**
 * Covers the tables and the photo bucket that the work goes to. Tests abort what matches unless it
 * is a GET, so the app can still read its jobs while nothing it writes gets through.
 */
const NO_SIGNAL = /\/(payments|invoices|job_inspections|inspection-photos)\b/

// Makes one test for each way back in: the general entrance, and the address of the Team app
// itself.
for (const [address, way] of [
  ['/app/', 'signs in as one'],
  ['/technician/?b=demo', 'opens the Team app again'],
] as const) {
  test(`what a Technician left on the phone reaches the office when they are a Manager by now and ${way}`, async ({
    page,
    owner,
  }) => {
    await openTeamApp(page)
    await page.route(NO_SIGNAL, (route) => (route.request().method() === 'GET' ? route.continue() : route.abort()))
    await takeCash(page, 'Siobhán')
    await inspect(page)
    // Leaves the app before the role changes, so that it cannot react to the change while it is
    // still open.
    await page.goto('about:blank')
    await owner.from('employees').update({ role: 'Manager' }).eq('id', EMPLOYEE.tech).throwOnError()

    await page.goto(address)
    // Writes are still blocked at this point. The first attempt to send fails, and that brings up
    // the question; with a connection the work could go out unasked.
    await expect(question(page)).toContainText('Some of your work was not sent')
    await page.unroute(NO_SIGNAL)
    await question(page).getByRole('button', { name: 'Try again' }).click()
    await page.waitForURL('/admin/?b=demo')
    const { data: cash } = await owner.from('payments').select('payment_method').eq('job_id', JOB.todayInProgress)
    // Exactly one payment, although sending was tried more than once.
    expect(cash).toEqual([{ payment_method: 'Cash' }])
    const { data: inspections } = await owner.from('job_inspections').select('photos').eq('job_id', JOB.todayConfirmed)
    // Given as a PNG and stored under a name that ends in .jpg.
    expect(inspections).toEqual([{ photos: [expect.stringMatching(/\.jpg$/)] }])
    await expect(page.locator('#shell-menu-btn')).toBeVisible()
  })
}

test('photos of a job that a new Manager left on the phone are stored before they go on', async ({ page, owner }) => {
  // Begun without an inspection.
  await owner.from('jobs').update({ status: 'In Progress' }).eq('id', JOB.todayConfirmed).throwOnError()
  await openTeamApp(page)
  const bucket = '**/storage/v1/object/job-photos/**'
  await page.route(bucket, (route) => route.abort())
  await jobCard(page, 'Nora Whitfield').click()
  const file = { name: 'front.png', mimeType: 'image/png', buffer: drawnPhoto() }
  await jobPage(page).locator('#photo-input-before').setInputFiles(file)
  // Left while the upload is still being tried, so the phone has to keep the photo itself and not
  // just a note of a failure.
  await expect(jobPage(page).getByRole('button', { name: /^Photo 1, Uploading/ })).toBeVisible()
  await page.goto('about:blank')
  await page.unroute(bucket)
  await owner.from('employees').update({ role: 'Manager' }).eq('id', EMPLOYEE.tech).throwOnError()
  // Watched from before the visit, since the upload may be over by the time the page has loaded.
  const stored = page.waitForResponse((answer) => answer.url().includes('/job-photos/') && answer.ok())
  await page.goto('/app/')
  await stored
  await page.waitForURL('/admin/?b=demo')
})

test('money that the back end refuses is told before a new Manager goes on, and once only', async ({ page, owner }) => {
  await openTeamApp(page)
  await page.route(NO_SIGNAL, (route) => (route.request().method() === 'GET' ? route.continue() : route.abort()))
  await takeCash(page, 'Siobhán')
  await page.goto('about:blank')
  // Lifted once the app is closed, so nothing is sent in between. What follows is to be a refusal
  // and not a missing connection.
  await page.unroute(NO_SIGNAL)
  const json = { code: 'P0001', message: 'This job is closed.' }
  // Here the back end does answer, and says no. Sending again cannot help, so the user must be
  // told the amount and the job in order to pass them on.
  await page.route('**/rest/v1/payments*', (route) => route.fulfill({ status: 400, json }))
  await owner.from('employees').update({ role: 'Manager' }).eq('id', EMPLOYEE.tech).throwOnError()
  await page.goto('/app/')
  await expect(question(page)).toContainText(/\$[\d.]+ Cash for job #\d+ .* Tell the office/)
  // The second attempt is refused like the first, and the question stays until the user confirms
  // having told the office.
  await question(page).getByRole('button', { name: 'Send again' }).click()
  await question(page).getByRole('button', { name: 'I told them' }).click()
  await page.waitForURL('/admin/?b=demo')
  // A second visit goes straight through: what was confirmed may not be asked again.
  await page.goto('/app/')
  await expect(page.locator('#shell-menu-btn')).toBeVisible()
  await expect(page).toHaveURL('/admin/?b=demo')
})

test('who went on without what waits for one business still sends what waits for the other', async ({
  page,
  owner,
  server,
}) => {
  const atHarbor = await clientOf(server.url, 'harbor.owner', 'harbor')
  // One person has an employee row in each business, and both have to change, or one of the two
  // would still take them for what they were.
  const become = async (role: string) => {
    await owner.from('employees').update({ role }).eq('id', EMPLOYEE.both).throwOnError()
    await atHarbor.from('employees').update({ role }).eq('id', EMPLOYEE.bothAtHarbor).throwOnError()
  }
  await become('Technician')
  // Both businesses stand in one phone's day, also when their own days differ.
  await atHarbor.from('jobs').update({ service_date: today() }).eq('id', HARBOR_JOB.done).throwOnError()
  // The job is given to this person, so that it is on their list for takeCash.
  const mine = { assigned_employee_ids: [EMPLOYEE.both] }
  await owner.from('jobs').update(mine).eq('id', JOB.todayInProgress).throwOnError()
  await page.route(NO_SIGNAL, (route) => (route.request().method() === 'GET' ? route.continue() : route.abort()))
  await openTeamAppAtHarbor(page)
  // From here on the phone holds one payment for each business: Ada's for Harbor, and below it
  // Siobhán's for Demo.
  await takeCash(page, 'Ada Lindgren')
  await page.goto('/technician/?b=demo')
  await takeCash(page, 'Siobhán')
  await become('Manager')

  await page.goto('/admin/?b=demo')
  // Goes on with Demo's payment still unsent, as writes are blocked. This choice must not drop or
  // hold back what waits for Harbor.
  await question(page).getByRole('button', { name: 'Go on' }).click()
  await page.waitForURL('/admin/?b=demo')
  await page.unroute(NO_SIGNAL)
  // Status 201 means that a payment row was created, so a mere read of payments does not count.
  const stored = page.waitForResponse((answer) => answer.url().includes('/rest/v1/payments') && answer.status() === 201)
  await page.goto('/admin/?b=harbor')
  await stored
  await page.waitForURL('/admin/?b=harbor')
})

test('who may not enter any more hears that the phone still holds their work', async ({ page, owner }) => {
  await openTeamApp(page)
  await page.route(NO_SIGNAL, (route) => (route.request().method() === 'GET' ? route.continue() : route.abort()))
  await takeCash(page, 'Siobhán')
  await page.goto('about:blank')
  // An employee who is no longer active cannot get in, and so cannot send the work either.
  await owner.from('employees').update({ is_active: false }).eq('id', EMPLOYEE.tech).throwOnError()
  for (const address of ['/app/', '/technician/?b=demo']) {
    await page.goto(address)
    // Neither attempt lets them in, so the form is there again at the second address, and the
    // notice has to come there too.
    await fillSignIn(page, 'tech')
    await expect(page.getByRole('alert')).toContainText('This phone holds work for Demo Detailing Co')
  }
})

test.describe('at the second business', () => {
  test.use({ timezoneId: 'America/Los_Angeles' })

  test('who leaves a business with unsent work is asked, also when they log out at another one', async ({ page }) => {
    await openTeamAppAtHarbor(page)
    // Blocks changes to jobs and nothing else; the list and the job can still be read.
    await page.route(/\/rest\/v1\/jobs\b/, (route) =>
      route.request().method() === 'PATCH' ? route.abort() : route.continue(),
    )
    await jobCard(page, 'Ada Lindgren').click()
    const notes = jobPage(page).getByRole('textbox', { name: 'Notes' })
    await notes.fill('Gate code 12')
    // Waits until the phone has the note. Leaving earlier could leave nothing to ask about.
    await expect(jobPage(page).getByText('Kept on this phone until you are connected')).toBeVisible()
    await jobPage(page).getByRole('button', { name: 'Back' }).click()

    const toDemo = async () => {
      await page.getByRole('button', { name: 'Open menu' }).click()
      await page.getByRole('button', { name: /^Switch business/ }).click()
      await page.getByRole('button', { name: /^Demo Detailing/ }).click()
    }
    await toDemo()
    await question(page).getByRole('button', { name: 'Stay here' }).click()
    await expect(page).toHaveURL('/technician/?b=harbor')
    // toDemo begins by opening the menu, so what is still open after "Stay here" is closed first.
    await page.getByRole('button', { name: 'Close' }).click()
    await toDemo()
    await question(page).getByRole('button', { name: 'Switch' }).click()
    await page.waitForURL('/admin/?b=demo')

    await page.getByRole('button', { name: 'Open menu' }).click()
    await page.getByRole('button', { name: 'Log out' }).click()
    // Asked while Demo is open, about work for Harbor: logging out looks at what waits for the
    // other business too, and names it.
    await expect(question(page)).toContainText('Some of your work for Harbor Auto Spa has not reached the office yet.')
    await question(page).getByRole('button', { name: 'Stay signed in' }).click()
    await expect(page).toHaveURL('/admin/?b=demo')
  })
})

test('the switch asks before it drops a message and changes in Preferences', async ({ page, owner }) => {
  await owner.from('employees').update({ role: 'Owner' }).eq('id', EMPLOYEE.both).throwOnError()
  await page.goto('/admin/?b=demo')
  await fillSignIn(page, 'both')
  await page.getByRole('button', { name: 'Preferences' }).click()
  await page.getByRole('button', { name: /^Business Info/ }).click()
  await page.getByLabel('Phone').fill('(732) 555-0199')
  await page.getByRole('button', { name: /^Message Center/ }).click()
  const center = page.getByRole('dialog', { name: 'Message Center' })
  await center.getByRole('button', { name: /Nora Whitfield/ }).click()
  // Half a message, left unsent when the center closes. It is one of two drafts that the switch
  // would drop.
  await center.getByRole('textbox', { name: 'Message' }).fill('On my w')
  await center.getByRole('button', { name: 'Close Message Center' }).click()

  await page.getByRole('button', { name: /^Switch business/ }).click()
  await page.getByRole('button', { name: /^Harbor Auto Spa/ }).click()
  // One question names both drafts, so the user does not agree to lose one without knowing of the
  // other.
  await expect(question(page)).toContainText('a message')
  await expect(question(page)).toContainText('changes in Preferences')
  await question(page).getByRole('button', { name: 'Keep editing' }).click()
  await expect(page.getByLabel('Phone')).toHaveValue('(732) 555-0199')
})

test('a link to somebody else’s business says so, and nobody is signed out', async ({ page, context }) => {
  await page.goto('/admin/?b=demo')
  await fillSignIn(page, 'manager')
  await expect(sideMenu(page)).toContainText('Marcus Bell')
  // A second tab in the same context shares the sign-in, so no form is filled in here. For the
  // same reason, signing out in this tab would reach the first one.
  const linked = await context.newPage()
  await linked.goto('/admin/?b=harbor')
  await expect(linked.getByText("You don't work for Harbor Auto Spa.")).toBeVisible()
  await expect(linked.getByRole('heading', { name: 'Choose a business' })).toBeFocused()
  await linked.getByRole('button', { name: /^Demo Detailing/ }).click()
  await expect(sideMenu(linked)).toContainText('Marcus Bell')
  // Without the reload the name could just be left over from before; now the session has to be
  // valid still.
  await page.reload()
  await expect(sideMenu(page)).toContainText('Marcus Bell')
})

test('who signs in where they have no place is told with which account they came', async ({ page }) => {
  await page.goto('/technician/?b=harbor')
  await fillSignIn(page, 'tech')
  await expect(page.getByText("You don't work for Harbor Auto Spa.")).toBeVisible()
  await page.getByRole('button', { name: 'Sign in with another account' }).click()
  // This account has no employee profile at all, and gets another message than one that works for
  // a different business.
  await fillSignIn(page, 'nobody')
  await expect(page.getByRole('alert')).toHaveText(/^No active employee profile matches this account\./)
})

test('a link opens its job or message in the app of whoever follows it', async ({ page }) => {
  await page.setViewportSize(PHONE)
  // The link names Harbor, where this person has no place, but the job is one of Demo's. The job
  // decides what opens.
  await page.goto(`/?b=harbor#job=${JOB.nextWeek}`)
  await fillSignIn(page, 'tech')
  await expect(jobPage(page)).toContainText('Nora Whitfield')
  // An address of the office app leads a Technician to the same job in the Team app.
  await page.goto(`/admin/?b=demo#job=${JOB.todayInProgress}`)
  await expect(jobPage(page)).toContainText('Siobhán')
  await expect(page).toHaveURL('/technician/?b=demo')
  await page.goto(`/admin/?b=demo&mc=assign:job:${JOB.nextWeek}`)
  await expect(jobPage(page)).toContainText('Nora Whitfield')
})
