/*
 * Keeps one page open in a browser while a second client, signed in as the owner, writes to the
 * database, then waits for the page to show the change. The usual order is: start waiting for the
 * page's live channel, sign in, await that channel, and only then let the other person write. A
 * change made earlier could come with the first load and would prove nothing about live updates.
 * Two tests cut the live connection with switches and check that the page catches up. Others count
 * or record the page's own requests, to see how much it reads again.
 */
import type { SupabaseClient } from '@supabase/supabase-js'
import { BOOKING, CUSTOMER, EMPLOYEE, ESTIMATE, JOB, SERVICE } from '../backend/seed/ids.ts'
import { VIEW_TITLES } from '../src/admin/core/view-titles.ts'
import { KINDS } from '../src/shared/business/followed-kinds.ts'
import { addDays } from '../src/shared/rules/time/days.ts'
import { openJob, openLines } from './console.ts'
import { today } from './days.ts'
import { expect, listening, type Page, restOf, signIn, test } from './fixtures.ts'
import { goTo, openTeamApp, PHONE } from './team.ts'

/** A page that stays open shows what others do meanwhile. */

const RECORDS = 'tovrena-records'

/** What a colleague makes at another desk. */
async function newJob(owner: SupabaseClient, name: string, more: object = {}, about: object = {}) {
  // Both ids are made here, so nothing has to be read back after the inserts and the caller can
  // name the job and the customer in later changes.
  const [customer_id, id] = [crypto.randomUUID(), crypto.randomUUID()]
  // The customer goes in first, because the job row refers to it by customer_id.
  await owner
    .from('customers')
    .insert({ id: customer_id, full_name: name, ...about })
    .throwOnError()
  // The caller's fields come last and win over the defaults: with a service_date 300 days ahead,
  // the job keeps 9:00 AM but no longer stands on today.
  const row = { id, customer_id, status: 'Confirmed', service_date: today(), service_time: '9:00 AM', ...more }
  await owner.from('jobs').insert(row).throwOnError()
  return { id, customer_id }
}

/**
 * Fields in `more` win over the defaults, and a new_id lets a test choose the id it will later
 * change or delete. The call is sent only when the result is awaited.
 */
const newEvent = (owner: SupabaseClient, title: string, more: object = {}) =>
  owner
    .rpc('event_save', {
      p_event: { title, event_type: 'Meeting', event_date: today(), event_time: '10:00 AM', ...more },
      p_scope: 'one',
    })
    .throwOnError()

/**
 * A title may stand in several places, so the first one is enough to see it. With a count of 0 the
 * same locator still means that no match is left.
 */
const onCalendar = (page: Page, title: string) => page.locator('#views').getByText(title).first()

test('the jobs of a day stand in the same order before and after a load', async ({ page, owner }) => {
  // The wait starts before the sign-in and is awaited after it, so what it waits for can't slip by
  // while the page loads.
  const hears = listening(page, RECORDS)
  await signIn(page, 'owner')
  await hears
  await page.getByRole('button', { name: 'Payments', exact: true }).first().click()
  const numbers = () => page.locator('#payments-list .jc-number').allInnerTexts()
  // Both jobs share this day and the default 9:00 AM, so neither date nor time can decide which of
  // them comes first.
  const far = { service_date: addDays(today(), 300) }
  const made = [await newJob(owner, 'Una Berg', far), await newJob(owner, 'Vera Holt', far)]
  // The order is read only when both rows are there; otherwise the list compared after the reload
  // could be a shorter one.
  for (const { id } of made) await expect(page.locator(`#payments-list [data-job-id="${id}"]`)).toBeVisible()
  const before = await numbers()
  // The top two numbers have to be ascending as text. Each slice is a copy, so the sort leaves
  // `before` as the page showed it.
  expect(before.slice(0, 2)).toEqual(before.slice(0, 2).sort())
  await page.reload()
  // After the reload the list fills up again in its own time, hence a poll and not a single look.
  await expect.poll(numbers).toEqual(before)
  for (const { id } of made) await owner.rpc('job_discard_new', { p_job: id }).throwOnError()
})

test('jobs, events and customers of others show and are found, and what they delete goes', async ({ page, owner }) => {
  const hears = listening(page, RECORDS)
  await signIn(page, 'manager')
  await hears
  const { id, customer_id } = await newJob(owner, 'Wanda Fisk')
  // Chosen here and handed over as new_id, so that the deletion at the end can name the event.
  const event = crypto.randomUUID()
  await newEvent(owner, 'Glass course', { new_id: event })
  await expect(onCalendar(page, 'Wanda Fisk')).toBeVisible()
  await expect(onCalendar(page, 'Glass course')).toBeVisible()

  await page.setViewportSize(PHONE)
  await page.getByRole('button', { name: 'Search customers and jobs' }).click()
  await page.getByRole('searchbox').fill('wanda')
  const found = page.getByRole('dialog').getByRole('button', { name: /Wanda Fisk/ })
  // The name is found twice, and only one of the buttons carries a job number such as #12. The
  // filter on that number opens the job.
  await expect(found).toHaveCount(2)
  await found.filter({ hasText: /#\d+/ }).click()
  const job = page.getByRole('dialog')
  await expect(job).toContainText('Wanda Fisk')

  const line = { kind: 'service', name: 'Headlights', qty: 1, unit_price: 90 }
  // The job's dialog stays open during both writes. One changes its lines, the other a row of
  // another table, and the dialog has to follow both.
  await owner.rpc('job_save_items', { p_job: id, p_items: [line] }).throwOnError()
  await owner.from('customers').update({ full_name: 'Wanda Fisk-Lund' }).eq('id', customer_id).throwOnError()
  await expect(job).toContainText('Headlights')
  await expect(job).toContainText('Wanda Fisk-Lund')
  await page.keyboard.press('Escape')
  await owner.rpc('event_delete', { p_id: event, p_scope: 'one' }).throwOnError()
  // Waits until no such text is left in the calendar at all, not merely until it is hidden.
  await expect(onCalendar(page, 'Glass course')).toHaveCount(0)
})

test('prices, requests, estimates, colleagues and rights are those of now', async ({ page, owner }) => {
  const hears = listening(page, RECORDS)
  await signIn(page, 'manager')
  await hears
  const request = page.getByText('Curtis Wyman')
  await expect(request).toBeVisible()
  // An invoked function hands its error back and doesn't throw, so the next line has to check it.
  const dismissed = await owner.functions.invoke('dismiss-booking', { body: { bookingId: BOOKING.shop } })
  expect(dismissed.error).toBeNull()
  await expect(request).toBeHidden()

  await owner.from('business_services').update({ price: 123.45 }).eq('id', SERVICE.fleetWash).throwOnError()
  const nina = { first_name: 'Nina', last_name: 'Novak', email: 'nina@example.com', role: 'Technician' }
  await owner.from('employees').insert(nina).throwOnError()
  // Each try opens the menu, looks once and closes the menu before it judges. A failed try
  // therefore leaves the page as the next one needs it, and the menu is opened afresh until the
  // new colleague is in it.
  await expect(async () => {
    await page.getByRole('button', { name: 'Assigned: All' }).click()
    // This looks at the present moment without waiting; the waiting is done by the repeated tries.
    const isThere = await page.getByText('Nina Novak').isVisible()
    await page.keyboard.press('Escape')
    expect(isThere).toBe(true)
  }).toPass()
  await openLines(page, JOB.todayConfirmed)
  const lines = page.getByRole('dialog', { name: 'Line items' })
  await lines.getByRole('button', { name: 'Add service' }).first().click()
  await page
    .getByRole('dialog', { name: 'Add service' })
    .getByRole('button', { name: /^Fleet Wash/ })
    .click()
  // The price was changed after the page had loaded, so 123.45 can only come from what the page
  // heard or read since.
  await expect(lines.getByLabel('Price for Fleet Wash')).toHaveValue('123.45')
  await lines.getByRole('button', { name: 'Cancel' }).click()
  // A line was added, so leaving the editor asks first. Discarding keeps the job as it was.
  await page.getByRole('alertdialog').getByRole('button', { name: 'Discard' }).click()

  await page.getByRole('button', { name: 'Proposals', exact: true }).click()
  const estimate = page.getByRole('article').filter({ hasText: 'Walt Jernigan' })
  // The old status is seen first, so that the next one is known to be a change on the open page.
  await expect(estimate).toContainText('Draft')
  await owner.from('proposals').update({ status: 'Declined' }).eq('id', ESTIMATE.draft).throwOnError()
  await expect(estimate).toContainText('Declined')

  await owner.from('business_settings').update({ name: 'Shine & Co' }).eq('business_id', 'demo').throwOnError()
  await expect(page.getByText('Shine & Co').first()).toBeVisible()
  // Writes the whole column, so null takes back everything that an earlier call set.
  const setRights = (role_prefs: object | null) =>
    owner.from('business_settings').update({ role_prefs }).eq('business_id', 'demo').throwOnError()
  // The page is signed in as a manager and still stands on Proposals, which managers now may not
  // view. The calendar's toolbar shows that the page has gone there by itself.
  await setRights({ Manager: { misc: { assigned_only: true }, proposals: { view: false } } })
  await expect(page.getByRole('toolbar', { name: 'Calendar views and filters' })).toBeVisible()
  await page.getByRole('button', { name: 'Jobs', exact: true }).click()
  const others = page.locator('#view-jobs').getByText("Siobhán O'Keefe").first()
  // With assigned_only the manager no longer sees this job. Once the rights are back the same
  // locator has to find it again, without a reload.
  await expect(others).toBeHidden()
  await setRights(null)
  await expect(others).toBeVisible()
})

test('what happened while the connection was away shows once it stands again', async ({ page, owner, local }) => {
  const hears = listening(page, RECORDS)
  const event = crypto.randomUUID()
  // Made before the sign-in, so the event is on the calendar from the first load and its later
  // absence has to be learnt.
  await newEvent(owner, 'Glass course', { new_id: event })
  await signIn(page, 'owner')
  await expect(onCalendar(page, 'Glass course')).toBeVisible()
  await hears
  // The new job and the deletion both fall between setting this switch and removing it, so the
  // page can't hear of them as they happen. It has to ask for what it missed.
  await local('switches', { realtime: 'drop!' })
  await newJob(owner, 'Hidden Harry')
  await owner.rpc('event_delete', { p_id: event, p_scope: 'one' }).throwOnError()
  await local('switches', undefined, 'DELETE')
  // The page first has to notice that it can connect again, which may take longer than the usual
  // wait.
  await expect(onCalendar(page, 'Hidden Harry')).toBeVisible({ timeout: 20_000 })
  await expect(onCalendar(page, 'Glass course')).toHaveCount(0)
})

test('a connection that breaks five times in ten seconds brings the next change within ten more', async ({
  page,
  owner,
  local,
}) => {
  const hears = listening(page, RECORDS)
  await signIn(page, 'owner')
  await hears
  // Each round lasts 1300 ms away and 700 ms back, so five rounds fill about ten seconds and end
  // with the connection allowed.
  for (let breaks = 0; breaks < 5; breaks++) {
    await local('switches', { realtime: 'drop!' })
    await page.waitForTimeout(1300)
    await local('switches', undefined, 'DELETE')
    await page.waitForTimeout(700)
  }
  // The limit is fixed before the job is written, so the writing counts too: if it takes 400 ms,
  // 9600 ms are left for the job to appear.
  const until = Date.now() + 10_000
  await newJob(owner, 'Fifth Fiona')
  await expect(onCalendar(page, 'Fifth Fiona')).toBeVisible({ timeout: until - Date.now() })
})

test('a whole series is read in a few questions, and leaves the person where they are', async ({ page, owner }) => {
  const hears = listening(page, RECORDS)
  // Made before the sign-in and called near the end, where it waits until the page has finished
  // reading.
  const allIsRead = restOf(page)
  await signIn(page, 'owner')
  await page.getByRole('button', { name: 'Customers', exact: true }).first().click()
  await hears
  await page.waitForLoadState('networkidle')
  const search = page.locator('#views').getByRole('searchbox')
  // Typed key by key, which leaves the focus in the field. The letter also fits Aaron Late, so the
  // search won't hide the new customer.
  await search.pressSequentially('a')
  await page.mouse.wheel(0, 300)
  // Scrolling takes a moment. The page has to be well away from the top, or a jump back to the top
  // would go unnoticed.
  await expect.poll(() => page.evaluate(() => scrollY)).toBeGreaterThan(100)
  const scrolled = await page.evaluate(() => scrollY)

  const questions: string[] = []
  // Counting starts only now, after the network has gone quiet, so the first load isn't included.
  page.on('request', (request) => questions.push(request.url()))
  // Weekly on all seven weekdays is in effect daily, so up to 150 days ahead the series has about
  // 150 events.
  const repeat_rule = { freq: 'weekly', interval: 1, weekdays: [0, 1, 2, 3, 4, 5, 6], until: addDays(today(), 150) }
  await newEvent(owner, 'Morning round', { repeat_rule })
  // Written after the series, so that this customer's appearance tells when to count the reads.
  await newJob(owner, 'Aaron Late')
  await expect(page.locator('#views').getByText('Aaron Late')).toBeVisible()
  const reads = () => questions.filter((url) => url.includes('/rest/v1/events')).length
  // One read for each event would be about 150 requests; fewer than 8 means they are fetched
  // together.
  expect(reads()).toBeLessThan(8)
  const before = reads()
  // The wait is set up before the event is sent, or a quick answer could be over before anybody
  // looked for it.
  const caughtUp = page.waitForResponse('**/rpc/changed_since')
  // Sent by hand, this event makes the page ask what has changed since, as on a return to the tab.
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
  await caughtUp
  // Reads that follow from the answer must be finished before they are counted. None may concern
  // events, as these were already known.
  await allIsRead()
  expect(reads()).toBe(before)
  await expect(search).toBeFocused()
  expect(await page.evaluate(() => scrollY)).toBe(scrolled)
})

test('a year that somebody types is taken whole, also while a colleague changes the job', async ({ page, owner }) => {
  const hears = listening(page, RECORDS)
  await signIn(page, 'owner')
  await hears
  await openJob(page, JOB.daySix)
  await page.getByRole('button', { name: 'Edit schedule' }).click()
  const day = page.getByLabel('Start date')
  // Focus lands in the first part of the date field, and each Tab moves one part on. Two of them
  // reach the year.
  await day.focus()
  await page.keyboard.press('Tab')
  await page.keyboard.press('Tab')
  // Only half the year is there when the colleague's change comes in.
  await page.keyboard.type('20')
  await owner.from('jobs').update({ title: 'Wash and wax' }).eq('id', JOB.daySix).throwOnError()
  // Waits until the page has taken up the change, so the remaining digits are really typed after
  // it.
  await expect(page.getByRole('heading', { name: 'Wash and wax' })).toBeVisible()
  // These digits have to join the first two to 2031. If the field had been redrawn or had lost the
  // focus, they would start a new year or go nowhere.
  await page.keyboard.type('31')
  await day.blur()
  await expect(page.locator('#jd-schedule')).toContainText('2031')
})

test('on the phone, what is given to the person appears, and what is private to others does not', async ({
  page,
  owner,
}) => {
  const hears = listening(page, RECORDS)
  await openTeamApp(page, 'tech')
  await hears
  const list = page.locator('#today-jobs-list')
  const { id } = await newJob(owner, 'Somebody Else', { assigned_employee_ids: [EMPLOYEE.tech2] })
  await newEvent(owner, 'Pay talk', { is_private: true, employee_ids: [EMPLOYEE.tech2] })
  const own = crypto.randomUUID()
  // Written last: once it shows on the phone, the two entries before it have had their chance to
  // appear, so their absence means something.
  await newEvent(owner, 'Own talk', { new_id: own, is_private: true, employee_ids: [EMPLOYEE.tech] })
  await expect(list).toContainText('Own talk')
  await expect(list).not.toContainText(/Pay talk|Somebody Else/)
  // The same job now comes into the person's list and then leaves it again, through nothing but a
  // change of its team.
  await owner.rpc('job_assign', { p_job: id, p_add: [EMPLOYEE.tech] }).throwOnError()
  await expect(list).toContainText('Somebody Else')
  await owner.rpc('job_assign', { p_job: id, p_remove: [EMPLOYEE.tech] }).throwOnError()
  await expect(list).not.toContainText('Somebody Else')

  await list.getByRole('button').filter({ hasText: 'Own talk' }).click()
  const changes = { notes: 'Bring the keys' }
  // Sends only the changed field under the event's id, while its dialog is open on the phone.
  await owner.rpc('event_save', { p_event: { id: own, changes }, p_scope: 'one' }).throwOnError()
  await expect(page.getByRole('dialog', { name: 'Own talk' })).toContainText('Bring the keys')
})

test('a shift that the office ends is over on the phone, and an open job tells what was recorded there', async ({
  page,
  owner,
  otherDevice,
}) => {
  const phone = await otherDevice()
  // Both waits start before either device signs in, and both are awaited before the first change.
  const [hears, phoneHears] = [listening(page, RECORDS), listening(phone, RECORDS)]
  const { id } = await newJob(owner, 'Ivy Marsh', { assigned_employee_ids: [EMPLOYEE.tech] })
  await openTeamApp(phone, 'tech')
  await signIn(page, 'owner')
  await openJob(page, id)
  await Promise.all([hears, phoneHears])

  const clock = phone.locator('#clock-chip')
  await clock.click()
  await expect(clock).toContainText('On the clock since')
  // This only builds the update; it is sent when awaited below, with the filters added there.
  const shifts = owner.from('time_entries').update({ clock_out: new Date().toISOString() })
  // The filter on an empty clock_out leaves shifts that ended earlier with their own times.
  await shifts.eq('employee_id', EMPLOYEE.tech).is('clock_out', null).throwOnError()
  await expect(clock).toContainText('Off the clock')

  const card = page.locator('#jd-inspections')
  await expect(card).toContainText('Not started')
  await owner.from('job_inspections').insert({ job_id: id, phase: 'before' }).throwOnError()
  await expect(card).toContainText('Draft — not finished')
  const line = { entity: 'job', entity_id: id, action: 'updated', message: 'Job #1 — Keys are with the neighbour' }
  // The entry belongs to the job through entity_id, and the dialog that is open on that job has to
  // show it.
  await owner.from('activity_log').insert(line).throwOnError()
  await expect(page.getByRole('dialog')).toContainText('Keys are with the neighbour')
})

test('every view reads again what others change, whatever it reads', async ({ page }) => {
  test.setTimeout(120_000)
  const hears = listening(page, RECORDS)
  // Holds the tables read since it was last cleared. A GET to /rest/v1/jobs adds "jobs"; requests
  // with another method, such as a POST to a function, add nothing.
  const tables = new Set<string>()
  const allIsRead = restOf(page)
  page.on('request', (request) => {
    const [, table] = /\/rest\/v1\/(\w+)/.exec(request.url()) ?? []
    if (table && request.method() === 'GET') tables.add(table)
  })
  let moment = 0
  await page.route('**/rpc/changed_since', (route) => {
    // The counter adds one more millisecond with each answer, so two answers within the same
    // millisecond still get different, rising times.
    const changed_at = new Date(Date.now() + ++moment).toISOString()
    // Tells the page that one record of each kind has changed. The ids are made up, so it can't
    // settle the matter from records it already holds.
    const records = KINDS.map((kind) => ({ id: crypto.randomUUID(), business_id: 'demo', kind, changed_at }))
    return route.fulfill({ json: { at: changed_at, records } })
  })
  await signIn(page, 'owner')
  await hears
  for (const view of Object.keys(VIEW_TITLES)) {
    // Waits for late reads of the view before, or the cleared set would count them for this one.
    await allIsRead()
    tables.clear()
    // pushState alone tells the page nothing, so the event that a step through the history would
    // bring is sent by hand.
    await page.evaluate((view) => {
      history.pushState({ view }, '')
      dispatchEvent(new PopStateEvent('popstate', { state: { view } }))
    }, view)
    await expect(page.locator(`#view-${view} h1`)).toBeAttached()
    await allIsRead()
    // A copy, because the set is cleared and filled anew by the second reading.
    const read = [...tables]
    tables.clear()
    await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
    // Lists the tables not yet read again: if opening read jobs and customers and only jobs has
    // come back, customers is left. The poll ends when nothing is left, and a failure names the
    // view.
    await expect.poll(() => read.filter((table) => !tables.has(table)), { message: view }).toEqual([])
  }
})

test('a customer whose job comes later stands in the phone’s book with name and place, and what is deleted stays away', async ({
  page,
  owner,
}) => {
  const hears = listening(page, RECORDS)
  const Technician = { customers: { view: true } }
  // Set before the phone signs in, so its customer list is open to technicians from the start.
  await owner.from('business_settings').update({ role_prefs: { Technician } }).eq('business_id', 'demo').throwOnError()
  await openTeamApp(page, 'tech')
  await hears
  await goTo(page, 'Customers')
  const list = page.locator('#customers-list')
  await expect(list).toContainText('Nora Whitfield')

  // The customer is stored without an address, so the Home entry seen below can only come from the
  // job.
  const more = { assigned_employee_ids: [EMPLOYEE.tech], service_address: '4 Elm Street, Salem, NJ' }
  const { customer_id } = await newJob(owner, 'Gina Lund', more, { email: 'gina@example.com' })
  await list.getByRole('button', { name: /Gina Lund/ }).click()
  const home = page.getByRole('dialog', { name: 'Gina Lund', exact: true }).getByRole('button', { name: /^Home/ })
  await expect(home).toContainText('4 Elm Street')
  await owner.from('customers').update({ full_name: 'Gina Berg' }).eq('id', customer_id).throwOnError()
  // The open dialog bears the customer's name, so after the renaming it has to be looked up under
  // the new one.
  const profile = page.getByRole('dialog', { name: 'Gina Berg', exact: true })
  await profile.getByRole('button', { name: /^Home/ }).click()
  await page.getByRole('button', { name: 'Delete address' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click()
  // A second job with the same address, which must not bring the deleted address back.
  await owner
    .from('jobs')
    .insert({ ...more, customer_id, status: 'Confirmed', service_date: today() })
    .throwOnError()
  await profile.getByRole('tab', { name: 'Jobs' }).click()
  // Two entries show that the second job has arrived. Only then does the look at the addresses
  // prove anything.
  await expect(profile.locator('#cust-panel').getByRole('button')).toHaveCount(2)
  await profile.getByRole('tab', { name: 'Addresses' }).click()
  await expect(profile).toContainText('No saved addresses.')
})

test('the gift cards name a customer as they are called now', async ({ page, owner }) => {
  const hears = listening(page, RECORDS)
  await signIn(page, 'owner')
  await hears
  await page.getByRole('button', { name: 'eGift Cards', exact: true }).click()
  const cards = page.locator('#gc-list')
  await expect(cards).toContainText('Nora Whitfield')
  // Only the customer's row is changed and no gift card, so the list has to follow the customer to
  // show the new name.
  await owner.from('customers').update({ full_name: 'Nora Ray' }).eq('id', CUSTOMER.nora).throwOnError()
  await expect(cards).toContainText('Nora Ray')
})
