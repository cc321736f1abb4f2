/*
 * Checks the work clock through the browser and, where the screen alone proves too little, through
 * rows in `time_entries` and `drive_legs`. A test signs in, before or after it prepares rows and
 * routes, then presses a button by its label and waits for the state line or a toast before it
 * reads the database. The two helpers at the bottom are constants, which works because test bodies
 * run after the module has loaded.
 */
import type { Route } from '@playwright/test'
import { EMPLOYEE, JOB } from '../backend/seed/ids.ts'
import { expect, hearsNothing, listening, type Page, signIn, test } from './fixtures.ts'

const state = (page: Page) => page.locator('#side-clock-state')
const press = (page: Page, name: string) => page.locator('#side-clock').getByRole('button', { name }).click()

test('a day on the clock with a lunch is still there after a reload', async ({ page }) => {
  await signIn(page, 'manager')
  await expect(state(page)).toHaveText('Clocked out')
  const toggles: string[] = []
  page.on('request', (request) => request.url().endsWith('/rpc/clock_toggle') && toggles.push(request.method()))
  // Two quick clicks must send one request: a second toggle would clock straight out again. The
  // listener has to be in place first.
  await page.locator('#side-clock-in').dblclick()
  await expect(page.getByText('Clocked in', { exact: true }).and(page.locator('.toast'))).toBeVisible()
  expect(toggles).toHaveLength(1)
  await press(page, 'Start lunch')
  await expect(page.getByText('Lunch started')).toBeVisible()

  await page.reload()
  await expect(state(page)).toHaveText(/On lunch\s+Since \d+:\d\d [AP]M/)
  await press(page, 'End lunch')
  await expect(page.getByText('Lunch ended')).toBeVisible()
  await expect(state(page)).toHaveText(/Clocked in\s+Since \d+:\d\d [AP]M/)

  await page.setViewportSize({ width: 390, height: 844 })
  await page.getByRole('button', { name: 'Open menu' }).click()
  await page.locator('#shell-clock-out').click()
  await expect(page.getByText('Clocked out').and(page.locator('.toast'))).toBeVisible()
  await page.reload()
  await page.getByRole('button', { name: 'Open menu' }).click()
  await expect(page.locator('#shell-clock-state')).toHaveText('Clocked out')
})

test('a shift left behind is closed for review and a new one begins, also when the answer is lost', async ({
  page,
  owner,
}) => {
  await owner.from('time_entries').delete().eq('employee_id', EMPLOYEE.manager).throwOnError()
  const shift = { business_id: 'demo', employee_id: EMPLOYEE.manager, clock_in: hoursAgo(30) }
  const { error } = await owner.from('time_entries').insert(shift)
  expect(error).toBeNull()
  await signIn(page, 'manager')
  // Thirty hours back is never today: at 10:00 it gives 04:00 yesterday, at 03:00 it gives 21:00
  // two days ago. The pattern takes both forms.
  await expect(state(page)).toHaveText(/Since (yesterday|\w{3}, \w{3} \d+), \d+:\d\d/)
  await page.route('**/rpc/clock_toggle', loseAnswer)
  await press(page, 'Clock-out')
  await expect(page.getByText('Your last shift had no clock-out')).toBeVisible()
  await expect(state(page)).toContainText('Clocked in')
  const { data } = await owner
    .from('time_entries')
    .select('clock_in')
    .eq('employee_id', EMPLOYEE.manager)
    .is('clock_out', null)
  // One open row means that the old shift was closed; a start within the last hour tells the new
  // one from the old.
  expect(data).toHaveLength(1)
  expect(Date.parse(data![0]!.clock_in)).toBeGreaterThan(Date.parse(hoursAgo(1)))
})

test('the trip back to the main shop is noted at clock-out, and nothing waits for it', async ({
  page,
  context,
  local,
  owner,
}) => {
  const assigned = { assigned_to: EMPLOYEE.owner, assigned_employee_ids: [EMPLOYEE.owner] }
  await owner.from('jobs').update(assigned).eq('id', JOB.todayUnassigned)
  const trips = async () => {
    const legs = owner.from('drive_legs').select('job_id,miles').eq('kind', 'return')
    return (await legs.eq('employee_id', EMPLOYEE.owner)).data
  }
  // The way is measured from the job's address: where the person is stays their own business.
  await context.clearPermissions()
  await signIn(page, 'owner')

  await local('switches', { maps: 'down!' })
  await press(page, 'Clock-in')
  // Waiting starts before the press and is awaited later, or a quick answer would be missed.
  const asked = page.waitForResponse(/\/local\/maps\//)
  await press(page, 'Clock-out')
  await expect(state(page)).toHaveText('Clocked out')
  expect((await asked).status()).toBe(503)
  expect(await trips()).toEqual([])

  await local('switches', undefined, 'DELETE')
  await press(page, 'Clock-in')
  await press(page, 'Clock-out')
  // Polled, since the leg may be written after the clock already says out. The single row also
  // shows that the failed round left none.
  await expect.poll(trips).toEqual([{ job_id: JOB.todayUnassigned, miles: expect.any(Number) }])
})

test('a press never does the opposite of what its button says', async ({ page, owner }) => {
  // Some networks let no live changes through; a page there shows what it read last.
  await hearsNothing(page)
  await signIn(page, 'owner')
  // If the page simply sent the lost toggle again, the second one would undo the first: on, then
  // off.
  await page.route('**/rpc/clock_toggle', loseAnswer, { times: 2 })
  await press(page, 'Clock-in')
  await expect(page.getByText('Clocked in', { exact: true }).and(page.locator('.toast'))).toBeVisible()
  await expect(page.getByText('Could not update the clock:')).toHaveCount(0)
  await expect(state(page)).toContainText('Clocked in')

  // Toggles behind the page's back. The page still offers Clock-out, and a plain toggle at that
  // press would start a new shift.
  expect((await owner.rpc('clock_toggle')).data).toMatchObject({ on: false })
  await press(page, 'Clock-out')
  await expect(page.getByText('This was already changed on another device.')).toBeVisible()
  await expect(state(page)).toHaveText('Clocked out')
  const open = owner.from('time_entries').select('id').eq('employee_id', EMPLOYEE.owner).is('clock_out', null)
  expect((await open).data).toEqual([])
})

test('a reading that never gets an answer holds up no press', async ({ page, owner }) => {
  const hears = listening(page, 'tovrena-records')
  await signIn(page, 'owner')
  await hears
  const read = page.waitForRequest('**/rest/v1/time_entries*')
  // The handler neither continues nor answers, so this one read hangs; later ones pass.
  await page.route('**/rest/v1/time_entries*', () => undefined, { times: 1 })
  const shift = { business_id: 'demo', employee_id: EMPLOYEE.owner, clock_in: hoursAgo(50), clock_out: hoursAgo(49) }
  expect((await owner.from('time_entries').insert(shift)).error).toBeNull()
  await read
  await press(page, 'Clock-in')
  await expect(state(page)).toContainText('Clocked in')
})

test('a business that does not track hours has no clock', async ({ page, owner }) => {
  const prefs = { team_prefs: { track_hours: false } }
  const { error } = await owner.from('business_settings').update(prefs).eq('business_id', 'demo')
  expect(error).toBeNull()
  await signIn(page, 'owner')
  // Waits for the loaded menu, as a count of zero would also hold on an empty page.
  await expect(page.locator('#side-emp-name')).toBeVisible()
  await expect(page.getByRole('button', { name: 'Clock-in' })).toHaveCount(0)
})

/**
 * `fetch` comes first so that the server does its work; `abort` then shows the page a broken
 * connection. With `abort` alone the toggle would never reach the server.
 */
const loseAnswer = async (route: Route) => {
  await route.fetch()
  await route.abort()
}

const hoursAgo = (hours: number) => new Date(Date.now() - hours * 3_600_000).toISOString()
