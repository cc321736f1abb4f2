/*
 * Covers the console from the sign-in form to its views, along with the technician app where a
 * sign-in leads there. A test enters through `signIn` or by typing into `fillForm`, and waits for
 * something visible before the next step. Failures are set up ahead of the action that meets them:
 * `local('switches', …)` makes the server fail, `page.route` changes or holds back single
 * requests. Where a waiting state matters, a gate keeps the answers until the test has looked at
 * it.
 */
import { JOB, PASSWORD, TOKEN } from '../backend/seed/ids.ts'
import { openJob } from './console.ts'
import { expect, gate, listening, type Page, signIn, test } from './fixtures.ts'

/**
 * Does not wait for the outcome, as callers expect anything from a refusal to another app. `fill`
 * replaces what a former try left, so it can be called repeatedly on the same form. `exact` keeps
 * the button apart from others whose label merely contains these words.
 */
async function fillForm(page: Page, email: string, password = PASSWORD): Promise<void> {
  await page.getByRole('textbox', { name: 'Email' }).fill(email)
  await page.getByLabel('Password').fill(password)
  await page.getByRole('button', { name: 'Sign In', exact: true }).click()
}

const sideMenu = (page: Page) => page.getByRole('complementary', { name: 'Menu' })

test('the Owner enters from the sign-in page, comes back without a form, and logs out', async ({ page }) => {
  await signIn(page, 'owner')
  await expect(sideMenu(page)).toContainText('Demo Detailing Co')
  await expect(sideMenu(page)).toContainText('Olivia Hart')
  await expect(page.getByRole('heading', { name: 'New Booking Requests' })).toBeVisible()

  await page.reload()
  await expect(sideMenu(page)).toContainText('Olivia Hart')
  // Waits for both globals, so that the press on Log out does not come before the scripts that set
  // them.
  await page.waitForFunction(() => 'TovrenaShell' in window && 'TovrenaEvents' in window)

  await page.getByRole('button', { name: 'Log out' }).first().click()
  await page.waitForURL('**/app/')
  // Asking for the console again proves that the session is gone, and not just that the page has
  // moved on.
  await page.goto('/admin/?b=demo')
  await expect(page.getByRole('button', { name: 'Sign In', exact: true })).toBeVisible()
})

test('logging out without a connection ends the session on this device all the same', async ({ page }) => {
  await signIn(page, 'owner')
  await expect(sideMenu(page)).toContainText('Olivia Hart')
  // The server never hears of the logout, so the device has to drop the session by itself.
  await page.route('**/auth/v1/logout*', (route) => route.abort())
  await page.getByRole('button', { name: 'Log out' }).first().click()
  await page.waitForURL('**/app/')
  // With `exact` the letter case counts: this is the button of the page at `/app/`, not the "Sign
  // In" of the console.
  await expect(page.getByRole('button', { name: 'Sign in', exact: true })).toBeVisible()
})

test('the form takes an address in any letter case, and says nothing about why it refuses', async ({ page }) => {
  await page.goto('/admin/?b=demo')
  await fillForm(page, 'owner@example.com', 'wrong')
  await expect(page.getByRole('alert')).toHaveText('Invalid email or password')
  // The address is unknown here, while the call before had a wrong password for a known one. Both
  // must read the same, or the form would tell which addresses exist.
  await fillForm(page, 'stranger@example.com')
  await expect(page.getByRole('alert')).toHaveText('Invalid email or password')
  // Whoever works elsewhere is led there.
  await fillForm(page, 'harbor.owner@example.com')
  await expect(page.getByText("You don't work for Demo Detailing Co.")).toBeVisible()
  await page.getByRole('button', { name: 'Sign in with another account' }).click()
  await fillForm(page, ' Owner@Example.com ')
  await expect(sideMenu(page)).toContainText('Olivia Hart')
})

for (const [business, message] of [
  ['waiting', 'under review'],
  ['paused', 'Account suspended'],
  ['closed', 'This account is not active'],
] as const) {
  test(`the business "${business}" is refused by restore and form, and says why`, async ({ page }) => {
    await signIn(page, `${business}.owner`)
    await expect(page.getByRole('alert')).toContainText(message)
    await fillForm(page, `${business}.owner@example.com`)
    await expect(page.getByRole('alert')).toContainText(message)
    // After a refusal nothing may be left to restore: the reload shows a plain form, without the
    // message.
    await page.reload()
    await expect(page.getByRole('button', { name: 'Sign In', exact: true })).toBeVisible()
    await expect(page.getByRole('alert')).toBeHidden()
  })
}

test('each app sends people of the other one on', async ({ page }) => {
  await page.goto('/admin/?b=demo')
  await fillForm(page, 'tech@example.com')
  // The session moves along, so the heading of the other app appears without a second form. The
  // logout afterwards is needed for the next part to start at a form again.
  await page.waitForURL('**/technician/?b=demo')
  await expect(page.getByRole('heading', { name: /Tessa$/ })).toBeVisible()
  await page.getByRole('button', { name: 'Open menu' }).click()
  await page.getByRole('button', { name: 'Log out' }).click()
  await page.waitForURL('**/app/')

  await page.goto('/technician/?b=demo')
  await fillForm(page, 'manager@example.com')
  await page.waitForURL('**/admin/?b=demo')
  await expect(sideMenu(page)).toContainText('Manager')
})

test('a Manager sees amounts, menus and Add actions by their rights', async ({ page, owner }) => {
  await signIn(page, 'manager')
  const deposit = page.locator('#booking-requests-panel .money').first()
  const analytics = sideMenu(page).getByRole('button', { name: 'Analytics' })
  await expect(deposit).toHaveText('$84.75')
  await expect(analytics).toBeVisible()
  const newEvent = page.getByRole('menuitem', { name: 'Event' })
  // Waits for an entry that both sets of rights allow. Without it, the later check that Event is
  // hidden would also pass on a menu that has not opened yet.
  const openAddMenu = async () => {
    await page.getByRole('button', { name: 'Create new' }).click()
    await expect(page.getByRole('menuitem', { name: 'Quote / Job' })).toBeVisible()
  }
  await openAddMenu()
  await expect(newEvent).toBeVisible()

  // An update that matches no row reports no error. Reading the changed rows back and counting one
  // shows that the rights were really stored.
  const setRoles = async (role_prefs: object | null) => {
    const { data } = await owner
      .from('business_settings')
      .update({ role_prefs })
      .eq('business_id', 'demo')
      .select('name')
    expect(data).toHaveLength(1)
  }
  await setRoles({ Manager: { misc: { pricing: false }, events: { create: false } } })
  await page.reload()
  await expect(deposit).toHaveText('••••')
  await expect(analytics).toBeHidden()
  await openAddMenu()
  await expect(newEvent).toBeHidden()
  await setRoles(null)
})

test('somebody with two businesses switches to the other one and its app', async ({ page }) => {
  await page.goto('/admin/?b=demo')
  await fillForm(page, 'both@example.com')
  await page.getByRole('button', { name: /^Switch business/ }).click()
  await page
    .getByRole('dialog')
    .getByRole('button', { name: /Harbor Auto Spa/ })
    .click()
  // The address changes in both parts: the business becomes `harbor`, and the app becomes the one
  // for this person's role there.
  await page.waitForURL('**/technician/?b=harbor')
  await page.getByRole('button', { name: 'Open menu' }).click()
  await expect(page.getByRole('dialog', { name: 'Menu' })).toContainText('Harbor Auto Spa')
})

test('an address opens its job after the first load and goes on without it', async ({ page }) => {
  await signIn(page, 'owner')
  // Leaves the console first. From `/admin/?b=demo`, going to the same address with `#job=…` would
  // only change the hash, and the page would not load anew.
  await page.goto('/app/offline.html')
  await openJob(page, JOB.quote)
  await expect(page.getByRole('dialog')).toContainText('Priya Raman')
  // The hash is used up once the job is open, so a later reload does not open the job again.
  expect(new URL(page.url()).hash).toBe('')

  await page.goto('/app/offline.html')
  await openJob(page, '00000000-0000-4000-8000-00000000dead')
  await expect(page.getByText('That job is not in this business, or it was deleted.')).toBeVisible()
})

test('a first load that fails says so, and the next try brings the business', async ({ page, local }) => {
  await local('switches', { 'rest:jobs': '500!' })
  await signIn(page, 'owner')
  await expect(page.getByText('Your business could not be loaded')).toBeVisible()
  // The failed load must not pass for a business without bookings, so the usual heading stays
  // away.
  await expect(page.getByRole('heading', { name: 'New Booking Requests' })).toBeHidden()
  await local('switches', undefined, 'DELETE')
  await page.getByRole('button', { name: 'Try again' }).click()
  await expect(page.getByRole('heading', { name: 'New Booking Requests' })).toBeVisible()
})

test('alerts that are read while somebody is already at another view stay folded there', async ({ page }) => {
  // Holds three reads back until the test has moved to Activity, so their alerts arrive while
  // another view is open.
  const answers = gate()
  await page.route(/\/(invoice_comments|gift_card_orders|customers)\?/, async (route) => {
    await answers.opened
    return route.continue()
  })
  await signIn(page, 'owner')
  await page.getByRole('button', { name: 'Activity', exact: true }).click()
  const alerts = page.getByRole('button', { name: /^New Booking Requests 2/ })
  await expect(alerts).toHaveAttribute('aria-expanded', 'false')
  answers.open()
  await expect(alerts).toContainText('New Customer Comments')
  await expect(alerts).toContainText('New Gift Card Sales')
  // Checked again only after both late alerts are in the label; before that it would prove nothing
  // about their arrival.
  await expect(alerts).toHaveAttribute('aria-expanded', 'false')
})

test('events that could not be read with the first days follow by themselves', async ({ page, local }) => {
  // No DELETE follows: the events have to appear although the test neither clears the switch nor
  // presses Try again.
  await local('switches', { 'rest:events': '500' })
  await signIn(page, 'owner')
  await expect(page.getByText('Could not reach the database')).toBeVisible()
  await page.getByRole('button', { name: 'Month', exact: true }).click()
  await expect(page.getByText('Team meeting').first()).toBeVisible()
})

test('what needs all jobs waits for them, says when they did not come, and tries again', async ({ page }) => {
  let answer: 'late' | 'broken' | 'right' = 'late'
  const jobs = gate()
  // The lookahead lets a read with `&or=` pass untouched: `jobs?select=id&or=(…)` goes straight to
  // the server, while `jobs?select=id` is held. The first days can thus be shown while the full
  // list is still missing.
  await page.route(/\/rest\/v1\/jobs\?(?!.*&or=)/, async (route) => {
    // `answer` is read again after the wait. A request held while it was `late` therefore gets
    // whatever value is set by the time the gate opens.
    if (answer === 'late') await jobs.opened
    return answer === 'broken' ? route.fulfill({ status: 500, json: {} }) : route.continue()
  })
  await signIn(page, 'owner')
  await page.getByRole('button', { name: 'Month', exact: true }).click()
  for (const _ of [1, 2]) await page.getByRole('button', { name: 'Next period' }).click()
  await expect(page.getByText('Still loading jobs on these days…')).toBeVisible()
  // A sum over part of the jobs would look like a real figure, so dots stand there until all are
  // in.
  await expect(page.locator('#cal-period-revenue')).toHaveText('…')
  await page.getByRole('button', { name: 'Analytics' }).click()
  await expect(page.getByText('Loading all jobs and customers…')).toBeVisible()

  // Has to be set before the gate opens, or the held requests would go through as good ones.
  answer = 'broken'
  jobs.open()
  await expect(page.getByText('Not all jobs and customers could be loaded.')).toBeVisible()
  await expect(page.locator('#an-kpis')).toBeHidden()
  answer = 'right'
  await page.getByRole('button', { name: 'Try again' }).click()
  await expect(page.locator('#an-kpis')).toBeVisible()
  await page.goBack()
  // Going back to the calendar shows that the successful retry in Analytics also filled the total
  // there.
  await expect(page.locator('#cal-period-revenue')).toHaveText(/^\$/)
})

test('an open job stays the same over a reload, and paid when it cannot be read', async ({ page, local, owner }) => {
  // Created before sign-in, so a feed that connects early is not missed, and awaited before the
  // first payment, which the page could otherwise fail to hear of.
  const paymentFeed = listening(page, 'tovrena-payment-events')
  await signIn(page, 'owner')
  await page.getByRole('button', { name: / commented/ }).click()
  const job = page.getByRole('dialog')
  const title = await job.getByRole('heading', { level: 2 }).textContent()
  const payments = job.getByRole('region', { name: 'Payments' })
  const pay = (amount: number) => local('pay', { token: TOKEN.invoiceOpened, step: 'pay', amount })

  // A job on an earlier day moves all others down the list; a payment whose job cannot be read reloads them all.
  const earlier = await owner.from('jobs').insert({ service_date: '2020-01-06', status: 'Completed' })
  expect(earlier.error).toBeNull()
  // Lets the reads that the new job may set off finish first, so that they do not run into the
  // failure switched on next.
  await page.waitForLoadState('networkidle')
  await local('switches', { 'rest:jobs': '500' })
  await paymentFeed
  await pay(25)
  await expect(payments).toContainText('$25.00')
  // The inserted job has shifted the list. An open job remembered by its position would now show a
  // different title.
  await expect(job.getByRole('heading', { level: 2 })).toHaveText(title!)

  await local('switches', { 'rest:jobs': '500!' })
  await pay(30)
  await expect(page.getByText('Could not reach the database — showing local data.')).toBeVisible()
  // With the reads failing, the page keeps what it had: the first payment must not vanish from the
  // open job.
  await expect(payments).toContainText('$25.00')
})

test('a failed read of the team does not end a good session', async ({ page, local }) => {
  await signIn(page, 'owner')
  await expect(sideMenu(page)).toContainText('Olivia Hart')
  // The session itself is still good. The page must offer another try instead of the form, and
  // that try brings the same person back without a password.
  await local('switches', { 'rest:employees': '500!' })
  await page.reload()
  await expect(page.getByText('Your business could not be reached.')).toBeVisible()
  await local('switches', undefined, 'DELETE')
  await page.getByRole('button', { name: 'Try again' }).click()
  await expect(sideMenu(page)).toContainText('Olivia Hart')
})

test('on a phone the drawer leads to the settings, and a customer is found by typing', async ({ page }) => {
  await page.setViewportSize({ width: 390, height: 844 })
  await signIn(page, 'owner')
  await page.getByRole('button', { name: 'Open menu' }).click()
  await page.getByRole('dialog', { name: 'Menu' }).getByRole('button', { name: 'Settings' }).click()
  await expect(page.getByText('Signed in as')).toBeVisible()
  await expect(page.locator('#aps-who')).toHaveText('Olivia Hart · owner@example.com')

  await page.getByRole('button', { name: 'Search customers and jobs' }).click()
  // Typed in lower case, while the name found begins with a capital.
  await page.getByRole('searchbox').fill('priya')
  await page.getByRole('button', { name: /^Priya Raman/ }).click()
  await expect(page.getByRole('dialog', { name: /Priya Raman/ })).toBeVisible()
})

test('Back closes what is open before it leaves a view, and a reload stays on the view', async ({ page }) => {
  await signIn(page, 'owner')
  const sections = page.getByRole('navigation', { name: 'Sections' })
  await sections.getByRole('button', { name: 'Jobs' }).click()
  await page.getByRole('button', { name: /^#\d+/ }).first().click()
  await expect(page.getByRole('button', { name: 'Close job' })).toBeVisible()
  // The steps so far are calendar, jobs, open job. The first Back takes off the job alone, the
  // reload keeps the list, and the second Back returns to the calendar.
  await page.goBack()
  await expect(page.getByRole('button', { name: 'Close job' })).toHaveCount(0)
  await page.reload()
  await expect(page.getByRole('heading', { name: 'All Jobs' })).toBeVisible()
  await page.goBack()
  await expect(sections.getByRole('button', { name: 'Calendar' })).toHaveAttribute('aria-current', 'page')
})
