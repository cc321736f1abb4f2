/*
 * Cuts the connection, makes the server fail or holds single requests back, and checks that what
 * was done on the phone still arrives once and in the right form. Most tests follow one path: load
 * the job, break the signal, act, restore it, then read the database through a client that stays
 * connected. The job has to be on screen before the signal goes. Tests on notes also let the
 * office write in between, so that two versions have to be joined.
 */
import type { Locator, Route } from '@playwright/test'
import { EMPLOYEE, HARBOR_JOB, JOB } from '../backend/seed/ids.ts'
import { expect, gate, hearsNothing, type Page, test } from './fixtures.ts'
import { clientOf } from './owner-client.ts'
import { goTo, jobCard, jobPage, openTeamApp, openTeamAppAtHarbor } from './team.ts'

/** Nothing that was done on the phone is lost where there is no signal. */

test.beforeEach(async ({ owner }) => {
  // Lets jobs at the demo business be completed without an inspection. It does not reach the
  // second business, where a test that needs the same sets it itself.
  const prefs = { job_prefs: { require_inspections: false } }
  expect((await owner.from('business_settings').update(prefs).eq('business_id', 'demo')).error).toBeNull()
})

test('a job started and completed without a signal counts from when it was, once there is one', async ({
  page,
  context,
  owner,
}) => {
  await openTeamApp(page)
  await jobCard(page, 'Nora Whitfield').click()
  await expect(jobPage(page)).toContainText('Nora Whitfield')
  await context.setOffline(true)
  const job = jobPage(page)
  // The double click must count as one step: neither a second start nor a press on the 'Complete
  // Job' button that takes its place.
  await job.getByRole('button', { name: 'Start Job' }).dblclick()
  await expect(page.getByText('Status saved locally — sync will retry later.')).toBeVisible()
  await job.getByRole('button', { name: 'Complete Job' }).click()
  await expect(job.getByText('Completed', { exact: true })).toBeVisible()
  // Taken while still offline, as the latest moment at which the job can have ended.
  const done = Date.now()
  await job.getByRole('button', { name: 'Back' }).click()
  await expect(page.getByText('2 changes are kept on this phone')).toBeVisible()

  // Puts a gap between the work and its arrival. With `done` at 10:00:00 the signal is back no
  // earlier than 10:00:01.5, so an end time stamped on arrival would be later than `done` and fail
  // below.
  await page.waitForTimeout(1500)
  await context.setOffline(false)
  await expect(page.getByText('kept on this phone')).toBeHidden()
  await expect(jobCard(page, 'Nora Whitfield')).toContainText('Completed')
  const { data } = await owner.from('jobs').select('status,end_time').eq('id', JOB.todayConfirmed).single()
  expect(data).toMatchObject({ status: 'Completed' })
  expect(Date.parse(data!.end_time)).toBeLessThanOrEqual(done)
  const sessions = owner.from('job_work_sessions').select('employee_id,ended_at').eq('job_id', JOB.todayConfirmed)
  // Exactly one work session, and a closed one: start and completion must both arrive, and neither
  // twice.
  expect((await sessions).data).toEqual([{ employee_id: EMPLOYEE.tech, ended_at: expect.any(String) }])
  const log = owner
    .from('activity_log')
    .select('message')
    .eq('entity_id', JOB.todayConfirmed)
    .like('message', '%Status%')
  // Awaiting the query sends it again each time, so the poll sees new rows. Two are expected, one
  // for the start and one for the completion.
  await expect.poll(async () => (await log).data).toHaveLength(2)
})

test('without a signal the phone answers at once also when its session ended, and renews it later', async ({
  page,
  context,
}) => {
  // Installed before the app opens, so that its timers and dates run on the clock that is moved
  // later.
  await page.clock.install()
  await openTeamApp(page)
  await jobCard(page, 'Siobhán').click()
  await jobPage(page).getByRole('button', { name: 'Request Adjustment' }).click()
  const request = page.getByRole('dialog', { name: 'Request Adjustment' })
  await request.getByRole('textbox').fill('The van is a large one')
  await context.setOffline(true)
  // Two hours pass for the page but not for the server. The Send that follows must come back with
  // a message, not wait for a session that cannot be renewed offline.
  await page.clock.fastForward('02:00:00')
  await request.getByRole('button', { name: 'Send' }).click()
  await expect(request.getByText('No answer. It may have been saved.')).toBeVisible()
  await context.setOffline(false)
  // The dialog has kept its text, so pressing Send again is enough once there is a connection.
  await request.getByRole('button', { name: 'Send' }).click()
  await expect(page.getByText('Adjustment request sent to manager.')).toBeVisible()
})

test('what waited is sent once, however many tabs are open', async ({ page, context, owner }) => {
  await openTeamApp(page)
  // A page of the same context shares its storage, as a second tab in one browser does, so both
  // tabs can see what waits.
  const second = await context.newPage()
  await second.goto(page.url())
  // The second tab must be fully loaded, or it would not compete for sending and the test would
  // prove little.
  await expect(jobCard(second, 'Siobhán')).toBeVisible()
  await jobCard(page, 'Siobhán').click()
  await context.setOffline(true)
  await jobPage(page).getByRole('button', { name: 'Collect Payment' }).click()
  await page.getByLabel('Customer not present').check()
  await page.getByRole('button', { name: 'Record Cash Payment' }).click()
  await expect(page.getByText('Not saved yet.')).toBeVisible()
  await context.setOffline(false)
  await expect(page.getByText('Not saved yet.')).toBeHidden()
  // A second copy could come from the slower tab. Both must have gone quiet before the rows are
  // counted.
  await Promise.all([page, second].map((tab) => tab.waitForLoadState('networkidle')))
  const log = owner.from('activity_log').select('message').eq('entity_id', JOB.todayInProgress)
  expect((await log.like('message', '%Payment recorded%')).data).toHaveLength(1)
})

test('a step is dropped, and the person told, when the office was faster', async ({ page, context, owner }) => {
  await openTeamApp(page)
  await jobCard(page, 'Bayline Rentals').click()
  await expect(jobPage(page)).toContainText('Bayline Rentals')
  await context.setOffline(true)
  await jobPage(page).getByRole('button', { name: 'Start Job' }).click()
  // The office cancels while the phone still holds 'In Progress'. When the signal returns, the
  // cancellation stands, the waiting step is given up and a message names both states.
  await owner.from('jobs').update({ status: 'Cancelled' }).eq('id', JOB.todayCompany)
  await context.setOffline(false)
  await expect(page.getByText(/Job #\d+ is Cancelled now, so “In Progress” was not saved\./)).toBeVisible()
  await expect(jobPage(page).getByText('Cancelled', { exact: true })).toBeVisible()
})

test('what waits stays on the phone over a restart, and logging out asks first', async ({ page, local }) => {
  await openTeamApp(page)
  await jobCard(page, 'Siobhán').click()
  // Here the connection is up and the server answers with an error. The step has to be kept just
  // as it is offline.
  await local('switches', { 'rest:jobs': '500!' })
  await jobPage(page).getByRole('button', { name: 'Complete Job' }).click()
  await expect(page.getByText('Status saved locally — sync will retry later.')).toBeVisible()
  await jobPage(page).getByRole('button', { name: 'Back' }).click()

  await page.getByRole('button', { name: 'Open menu' }).click()
  await page.getByRole('button', { name: 'Log out' }).click()
  // Staying signed in must leave the waiting step in place; the reload that follows shows whether
  // it did.
  await page.getByRole('alertdialog').getByRole('button', { name: 'Stay signed in' }).click()
  await page.reload()
  // The switch is still on, so loading fails as well. The step has to outlast this too and be sent
  // once the jobs can be read again.
  await expect(page.getByText('Your business could not be loaded')).toBeVisible()
  await local('switches', undefined, 'DELETE')
  await page.evaluate(() => window.dispatchEvent(new Event('online')))
  await expect(jobCard(page, 'Siobhán')).toContainText('Completed')
  await expect(page.getByText('kept on this phone')).toBeHidden()
})

test.describe('at the second business', () => {
  test.use({ timezoneId: 'America/Los_Angeles' })

  /** The notes of the person's next job, once they show the text. */
  async function openNotes(page: Page, text: string): Promise<Locator> {
    await openTeamAppAtHarbor(page)
    await page.locator(`[data-job-id="${HARBOR_JOB.next}"]`).click()
    const notes = jobPage(page).getByRole('textbox', { name: 'Notes' })
    await expect(notes).toHaveValue(text)
    return notes
  }

  test('notes typed without a signal follow what the office corrected meanwhile', async ({ page, context, server }) => {
    const office = await clientOf(server.url, 'harbor.owner', 'harbor')
    // A function, because each call has to begin a new query.
    const job = () => office.from('jobs')
    await job().update({ notes: 'Gate 1234' }).eq('id', HARBOR_JOB.next).throwOnError()
    const notes = await openNotes(page, 'Gate 1234')
    await context.setOffline(true)
    await notes.fill('Gate 1234. Dog bites')
    await expect(jobPage(page).getByText('Kept on this phone until you are connected')).toBeVisible()
    await job().update({ notes: 'Gate 1243' }).eq('id', HARBOR_JOB.next).throwOnError()
    await context.setOffline(false)
    // The typed text is compared with the 'Gate 1234' it started from, which leaves 'Dog bites' as
    // the addition. It goes below the office's 'Gate 1243', without the '. ' that had joined it to
    // the old text.
    await expect(notes).toHaveValue('Gate 1243\nDog bites')
  })

  // In both cases 'Gate 12 dog' is already on its way when the typing goes on. 'Gate 12 dog bites'
  // continues that text, so 'bites' alone is new; 'Call first' shares nothing with it and counts
  // as a whole.
  for (const [typed, added] of [
    ['Gate 12 dog bites', 'bites'],
    ['Call first', 'Call first'],
  ] as const) {
    test(`notes like “${typed}” while a weak signal holds the first keep the office’s and say nothing twice`, async ({
      page,
      server,
    }) => {
      const office = await clientOf(server.url, 'harbor.owner', 'harbor')
      const write = (notes: string) => office.from('jobs').update({ notes }).eq('id', HARBOR_JOB.next).throwOnError()
      await write('Gate 12')
      await hearsNothing(page)
      const notes = await openNotes(page, 'Gate 12')
      // Writes the office's text at the very moment the page asks for the stored notes, so the
      // answer already differs from what the page had shown.
      const meanwhile = async (route: Route) => {
        await write('Gate 12 code 7')
        await route.continue()
      }
      const answer = gate()
      // Holds back changes, which are sent as PATCH, until the gate opens. Reading goes on
      // undisturbed.
      await page.route('**/rest/v1/jobs?*', async (route) => {
        if (route.request().method() === 'PATCH') await answer.opened
        await route.continue()
      })
      // Playwright tries the route registered last first, so this one takes the request for the
      // notes before the general one above.
      await page.route('**/rest/v1/jobs?select=notes*', meanwhile, { times: 1 })
      // The wait is set up before the typing and awaited after it; otherwise the request could be
      // gone before anyone looked.
      const sent = page.waitForRequest((request) => request.method() === 'PATCH')
      await notes.fill('Gate 12 dog')
      await sent
      // Typed while the first save is still held, so the app has one text under way and a newer
      // one in the box.
      await notes.fill(typed)
      await notes.blur()
      answer.open()
      // The office's line comes first, then 'dog' from the held save, then what was added after
      // it. 'dog' must not appear again with the third line.
      await expect(notes).toHaveValue(`Gate 12 code 7\ndog\n${added}`)
    })
  }

  test('stored notes show what the office adds, though a step taken after them still hangs', async ({
    page,
    server,
  }) => {
    const office = await clientOf(server.url, 'harbor.owner', 'harbor')
    const job_prefs = { require_inspections: false }
    await office.from('business_settings').update({ job_prefs }).eq('business_id', 'harbor').throwOnError()
    const job = () => office.from('jobs')
    await job().update({ notes: 'Gate 12' }).eq('id', HARBOR_JOB.next).throwOnError()
    const notes = await openNotes(page, 'Gate 12')
    const answer = gate()
    await page.route('**/rest/v1/jobs?*', async (route) => {
      const change = route.request().postData() ?? ''
      // Returning without an answer leaves the request hanging for good. The status is looked at
      // first, so a change that carries both status and notes would hang as well.
      if (change.includes('status')) return
      if (change.includes('notes')) await answer.opened
      await route.continue()
    })
    const sent = page.waitForRequest((request) => request.method() === 'PATCH')
    await notes.fill('Gate 12 d')
    await sent
    await notes.fill('Gate 12 dog')
    await notes.blur()
    await jobPage(page).getByRole('button', { name: 'Start Job' }).click()
    // The button changes although the new status never gets through: the page shows the step
    // without waiting for the server.
    await expect(jobPage(page).getByRole('button', { name: 'Complete Job' })).toBeVisible()
    answer.open()
    const stored = async () => (await job().select('notes').eq('id', HARBOR_JOB.next).single()).data?.notes
    // The office may write only after this text is stored. Before that, its change would meet
    // unsent notes, which is another case.
    await expect.poll(stored).toBe('Gate 12 dog')
    await job().update({ notes: 'Gate 12 dog\nCode 7' }).eq('id', HARBOR_JOB.next).throwOnError()
    // The phone has no unsent notes left, so it takes the office's text as it is and does not add
    // 'dog' a second time.
    await expect(notes).toHaveValue('Gate 12 dog\nCode 7')
  })
})

test('what a weak signal held up goes out by itself', async ({ page, local, owner }) => {
  await openTeamApp(page)
  await goTo(page, 'Jobs')
  await jobCard(page, 'Leo Abernathy').click()
  await local('switches', { 'rest:jobs': '500!' })
  await jobPage(page).getByRole('button', { name: 'Start Job' }).click()
  await expect(page.getByText('Status saved locally — sync will retry later.')).toBeVisible()
  await local('switches', undefined, 'DELETE')
  // Moves the page's clock a minute ahead while its timers keep running, so a pause measured by
  // the time of day is over at once. No 'online' event is sent here: the retry has to come from
  // the app itself.
  await page.clock.setFixedTime(Date.now() + 60_000)
  const status = async () => (await owner.from('jobs').select('status').eq('id', JOB.dayOne).single()).data?.status
  await expect.poll(status).toBe('In Progress')
})

test('a reload that fails leaves the day as it was', async ({ page, local }) => {
  await openTeamApp(page)
  await local('switches', { 'rest:jobs': '500!' })
  // Makes the app load again while the server fails. The message must appear and the cards already
  // shown must remain.
  await page.evaluate(() => window.dispatchEvent(new Event('online')))
  await expect(page.getByText('Could not load your jobs. Check your connection and try again.').first()).toBeVisible()
  await expect(jobCard(page, 'Nora Whitfield')).toBeVisible()
})

test('two tabs keep what was done in either, also when both are closed', async ({ page, context, owner }) => {
  const jobs = { 'Nora Whitfield': JOB.todayConfirmed, 'Bayline Rentals': JOB.todayCompany }
  // Both jobs are brought to the same state, so that each tab offers 'Start Job'.
  await owner.from('jobs').update({ status: 'Confirmed' }).in('id', Object.values(jobs)).throwOnError()
  await openTeamApp(page)
  const second = await context.newPage()
  await second.goto(page.url())
  const tabs = [page, second]
  // The index pairs tab and customer: the first tab opens the first job, the second tab the other.
  for (const [n, customer] of Object.keys(jobs).entries()) await jobCard(tabs[n]!, customer).click()
  await context.setOffline(true)
  // Pressed at the same time on purpose: both tabs write to the storage they share, and neither
  // may overwrite the other's step.
  await Promise.all(tabs.map((tab) => jobPage(tab).getByRole('button', { name: 'Start Job' }).click()))
  for (const tab of tabs) await expect(tab.getByText('Status saved locally — sync will retry later.')).toBeVisible()
  // Opened blank, so the app is not running in it yet. The other two close while still offline and
  // cannot have sent anything; both steps have to be found in storage by the tab that comes after
  // them.
  const third = await context.newPage()
  for (const tab of tabs) await tab.close()
  await context.setOffline(false)
  await third.goto('/technician/?b=demo')
  const started = () => owner.from('jobs').select('status').in('id', Object.values(jobs))
  // Both rows must read the same, so the order in which they come back does not matter.
  await expect.poll(async () => (await started()).data).toEqual(Array(2).fill({ status: 'In Progress' }))
})
