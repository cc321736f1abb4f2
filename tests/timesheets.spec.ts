/*
 * Drives the Timesheets pane of the console against a real database: shifts are approved, added,
 * corrected and deleted, and pay is reported, exported and read back. Tests change rows directly
 * through the owner's client to play a colleague or an earlier state, then check both the screen
 * and the stored rows. Most of them start from last week, whose seeded shifts they adjust. Where
 * timing matters, requests are slowed, failed or held, and those switches must be set before the
 * click that sends the request and lifted before the retry.
 */
import { readFile } from 'node:fs/promises'
import { EMPLOYEE, JOB, SHIFT } from '../backend/seed/ids.ts'
import { addDays, weekStartOf } from '../src/shared/rules/time/days.ts'
import { instantOf } from '../src/shared/rules/time/zones.ts'
import { openPane } from './console.ts'
import { today, ZONE } from './days.ts'
import { choose, expect, hearsNothing, type Page, signIn, test } from './fixtures.ts'
import { goToOwn, openTeamApp } from './team.ts'

const card = (page: Page, name: string) => page.locator('.ts-card').filter({ hasText: `Shifts and jobs: ${name}` })
/**
 * Finds the row of the card's list by its label and returns the value beside it. The label matches
 * as part of the row's text, so a word that occurs in several rows yields several values, and the
 * caller has to choose.
 */
const figure = (page: Page, name: string, label: string) =>
  card(page, name).locator('dl > div').filter({ hasText: label }).locator('dd')
/**
 * Takes the first dollar amount and ignores what follows: "$1,234.50 + not set" becomes 1234.5.
 * The comma has to go because Number would give NaN. One comma is removed, which is enough below a
 * million.
 */
const total = async (page: Page, name: string) =>
  Number((await figure(page, name, 'Total').innerText()).match(/\$([\d,.]+)/)![1]!.replace(',', ''))
const sheet = (page: Page, name: string) => page.getByRole('dialog', { name })
const toast = (page: Page, text: string) => page.locator('.toast').filter({ hasText: text })

async function openTimesheets(page: Page, person = 'owner'): Promise<void> {
  await signIn(page, person)
  await page.getByRole('button', { name: 'Employees', exact: true }).click()
  // Depending on the person, Timesheets is a tab or just a heading. A click on the heading does no
  // harm, and first() keeps the locator to one element if both are there.
  await page
    .getByRole('tab', { name: 'Timesheets' })
    .or(page.getByRole('heading', { name: 'Timesheets' }))
    .first()
    .click()
}

async function openLastWeek(page: Page, person = 'owner'): Promise<void> {
  await openTimesheets(page, person)
  await page.getByRole('button', { name: 'Previous week' }).click()
  await expect(card(page, 'Theo Grant')).toBeVisible()
}

test('an estimated shift is approved, reported, corrected and reported again; the person reads the same', async ({
  page,
  otherDevice,
  owner,
}) => {
  // On Mondays it is last week's, and goes on earning.
  await owner.from('time_entries').delete().eq('id', SHIFT.leftOpen)
  // Monday of this week less six days is Tuesday of last week: from Monday the 15th it gives the
  // 9th.
  const lastTuesday = addDays(weekStartOf(today(), 'mon'), -6)
  const shared = {
    service_date: lastTuesday,
    // During Theo's shift: elsewhere it would ask for one.
    start_time: instantOf(lastTuesday, 13 * 60, ZONE)!.toISOString(),
    end_time: instantOf(lastTuesday, 15 * 60, ZONE)!.toISOString(),
    assigned_employee_ids: [EMPLOYEE.contractor, EMPLOYEE.tech2],
  }
  // Theo now shares a job for which no commission is set. That keeps "+ not set" beside his total,
  // and it is what the question of "Report all" names later.
  await owner.from('jobs').update(shared).eq('id', JOB.fleetUnpaid).throwOnError()
  await openLastWeek(page)
  await expect(card(page, 'Tessa Ruiz')).toContainText('Reported')
  await expect(card(page, 'Tessa Ruiz').getByRole('button', { name: 'Report pay' })).toBeDisabled()

  // The estimated shift is not in this sum yet. The amounts below are therefore differences from
  // it, and do not depend on what else the seed holds for Theo.
  const before = await total(page, 'Theo Grant')
  await expect(figure(page, 'Theo Grant', 'Total')).toContainText('+ not set')
  const open = page.locator('#ts-notset').getByRole('group', { name: /^Estimated shift/ })
  await open.filter({ hasText: 'Theo Grant' }).getByRole('button', { name: 'Review shift' }).click()
  await card(page, 'Theo Grant')
    .getByRole('button', { name: /^Review estimated shift/ })
    .click()
  await page.getByRole('button', { name: 'Approve shift' }).click()
  await expect(toast(page, 'Shift approved.')).toBeVisible()
  // 7:45 to 4:00 less half an hour, at $20.
  await expect.poll(() => total(page, 'Theo Grant')).toBe(before + 155)

  await card(page, 'Theo Grant').getByRole('button', { name: 'Report pay' }).click()
  await expect(toast(page, 'Pay reported. Theo sees it in the Team app.')).toBeVisible()
  await expect(card(page, 'Theo Grant').getByRole('button', { name: 'Report pay' })).toBeDisabled()

  // This is the first shift on the card, which need not be the one just approved. Its later
  // clock-out adds $10, from 155 to 165 above the starting sum.
  await card(page, 'Theo Grant')
    .getByRole('button', { name: /^Edit shift/ })
    .first()
    .click()
  await sheet(page, 'Edit shift').getByLabel('Clock out').fill('17:00')
  await page.getByRole('button', { name: 'Save shift' }).click()
  await expect.poll(() => total(page, 'Theo Grant')).toBe(before + 165)
  // A correction does not reach Theo by itself: he keeps the reported sum until the pay is
  // reported again.
  await expect(card(page, 'Theo Grant')).toContainText('Changed since reported · Theo still sees the')
  await expect(card(page, 'Theo Grant').getByTitle('Changed by owner@example.com')).toBeVisible()

  await page.getByRole('button', { name: 'Report all' }).click()
  // Something not set does not block the report, but "Report all" names it and asks first.
  await expect(page.getByRole('alertdialog')).toContainText(/Not set yet.*Theo Grant: Job #\d{3} · Commission not set/s)
  await page.getByRole('alertdialog').getByRole('button', { name: 'Report pay' }).click()
  await expect(toast(page, 'Pay reported for')).toBeVisible()

  // The wait starts before the click, or a quick download could be missed.
  const download = page.waitForEvent('download')
  await page.getByRole('button', { name: 'Export CSV' }).click()
  const csv = await readFile(await (await download).path(), 'utf8')
  // The file has plain numbers with two decimals and no thousands comma, unlike the screen: 1234.5
  // is "1234.50" here and "$1,234.50" on the phone. The m flag ties the pattern to a single line
  // of the file.
  const sum = (before + 165).toFixed(2)
  expect(csv).toMatch(new RegExp(`^Theo Grant,.*,${sum},\\d$`, 'm'))

  const { data } = await owner.from('pay_reports').select('version').eq('employee_id', EMPLOYEE.tech2)
  // The second report raised the version of the same row instead of adding another.
  expect(data).toEqual([{ version: 2 }])
  const phone = await otherDevice()
  await openTeamApp(phone, 'tech2')
  await goToOwn(phone, 'My pay')
  const shown = (before + 165).toLocaleString('en-US', { style: 'currency', currency: 'USD' })
  await expect(phone.locator('#mypay-root')).toContainText(shown)
})

test('a shift added while the answer is lost exists once, as it was typed last', async ({ page, owner }) => {
  await openLastWeek(page)
  await page.getByRole('button', { name: 'Shifts and jobs: Bea Sandoval' }).click()
  await page.getByRole('button', { name: 'Add shift' }).click()
  const form = sheet(page, 'Add shift')
  await form.getByRole('button', { name: 'Save shift' }).click()
  await expect(form).toContainText('Add the clock-out time too.')
  await form.getByLabel('Clock in').fill('22:00')
  // A clock-out earlier than the clock-in belongs to the next day, so this shift runs over
  // midnight.
  await form.getByLabel('Clock out').fill('01:30')
  await form.getByLabel('Hourly rate').fill('abc')
  await form.getByRole('button', { name: 'Save shift' }).click()
  await expect(form).toContainText('Enter the hourly rate as a number, or leave it blank.')
  await form.getByLabel('Hourly rate').fill('24')

  let isAway = false
  // Reads pass. The first write is really carried out by route.fetch, but its answer is thrown
  // away, so the row exists while the page sees a failure. Later writes are dropped before they
  // reach the server.
  await page.route(/\/time_entries/, async (route) => {
    if (route.request().method() === 'GET') return route.continue()
    if (!isAway) await route.fetch()
    isAway = true
    return route.abort()
  })
  await form.getByRole('button', { name: 'Save shift' }).click()
  await expect(form.getByRole('alert').last()).toContainText('No answer. It may have been saved.')
  await page.unroute(/\/time_entries/)
  // The row already stored ends at 01:30. Typing another time shows whether the second save
  // corrects that row or merely finds it there.
  await form.getByLabel('Clock out').fill('02:00')
  await form.getByRole('button', { name: 'Save shift' }).click()
  // From 22:00 to 02:00 is 4 hours, at $24 makes $96. Had the first version stayed, it would be
  // 3.5 hours and $84.
  await expect(figure(page, 'Bea Sandoval', 'Hourly pay')).toContainText('$96.00')
  const { data } = await owner.from('time_entries').select('clock_in').eq('employee_id', EMPLOYEE.both)
  // Bea has no other entries, so a single row proves that the retry made no duplicate.
  expect(data).toHaveLength(1)

  await card(page, 'Bea Sandoval')
    .getByRole('button', { name: /^Edit shift/ })
    .click()
  await page.getByRole('button', { name: 'Delete shift' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete shift' }).click()
  await expect(toast(page, 'Shift deleted.')).toBeVisible()
  await expect(card(page, 'Bea Sandoval')).toContainText('No shifts this week.')
})

test('a new rate leaves the times of a shift as they are', async ({ page, owner }) => {
  const times = async () => {
    const { data } = await owner.from('time_entries').select('clock_in,clock_out').eq('id', SHIFT.corrected)
    return data?.[0]
  }
  const { data } = await owner.from('time_entries').select('clock_in').eq('id', SHIFT.corrected)
  // Seventeen seconds are added because the form's time fields are filled in hours and minutes. A
  // save that rebuilt the times from those fields would lose the seconds, and the comparison at
  // the end would show it.
  const begun = new Date(Date.parse(data![0]!.clock_in) + 17_000).toISOString()
  await owner.from('time_entries').update({ clock_in: begun }).eq('id', SHIFT.corrected)
  const before = await times()
  await openLastWeek(page)
  await page.getByRole('button', { name: 'Shifts and jobs: Tessa Ruiz' }).click()
  await page.locator(`#ts-s-${SHIFT.corrected}`).click()
  await sheet(page, 'Edit shift').getByLabel('Hourly rate').fill('30')
  await page.getByRole('button', { name: 'Save shift' }).click()
  // Waiting for the new rate on screen makes sure the save is done before the times are compared.
  await expect(figure(page, 'Tessa Ruiz', 'Hourly pay')).toContainText('× $30.00')
  expect(await times()).toEqual(before)
})

test('a week that could not be read shows no pay, and a late answer never replaces a newer week', async ({
  page,
  local,
}) => {
  await openLastWeek(page)
  // An answer about the week that was passed may still come, and is as good as one that is asked for now.
  await page.waitForLoadState('networkidle')
  const label = page.locator('#ts-week-label')
  const lastWeek = await label.innerText()
  // Shortens the label to the weekday and number of its first day, as the company figures show it:
  // "Mon, Jun 9 – …" becomes "Mon 9".
  const firstDay = lastWeek.replace(/^(\w+), \w+ (\d+).*/, '$1 $2')
  // One failed read is enough to withhold the whole week: no partial pay appears, and reporting is
  // disabled.
  await local('switches', { 'rest:job_alerts': '500' })
  await page.getByRole('button', { name: 'Next week' }).click()
  await expect(page.locator('#ts-list')).toContainText('Could not load the timesheet. Try again.')
  await expect(page.getByRole('button', { name: 'Report all' })).toBeDisabled()
  // The retry has to be sent while the switch is slow. The switch is removed right after, so that
  // the step back to last week is answered first.
  await local('switches', { 'rest:job_alerts': 'slow' })
  const lateAnswer = page.waitForResponse(/job_alerts/)
  await page.getByRole('button', { name: 'Try again' }).click()
  await local('switches', undefined, 'DELETE')
  await page.getByRole('button', { name: 'Previous week' }).click()
  const revenue = page.locator('#ts-company')
  await expect(revenue).toContainText(firstDay)
  // The answer for the newer week arrives now, after last week is already on screen. Neither the
  // label nor the figures may move.
  await lateAnswer
  await expect(label).toHaveText(lastWeek)
  await expect(revenue).toContainText(firstDay)
})

test('what is reported is the pay of now, and never what an older page showed', async ({
  page,
  owner,
  local,
  otherDevice,
}) => {
  const { data: before } = await owner.from('time_entries').select('clock_in').eq('id', SHIFT.corrected).single()
  const begun = Date.parse(before!.clock_in)
  // Sets the length of Tessa's shift in the database at $30 an hour, behind the back of the open
  // page. Each hour more or less moves her total by $30.
  const endsAfter = (hours: number) =>
    owner
      .from('time_entries')
      .update({ clock_out: new Date(begun + hours * 3_600_000).toISOString(), hourly_rate: 30 })
      .eq('id', SHIFT.corrected)
      .throwOnError()
  const report = () => card(page, 'Tessa Ruiz').getByRole('button', { name: 'Report pay' })
  // Sorted by week, the last row is the report of her latest reported week, and its total is what
  // she was last told.
  const reported = async () => {
    const { data } = await owner.from('pay_reports').select('data').eq('employee_id', EMPLOYEE.tech).order('week_start')
    return data!.at(-1)!.data.total
  }
  // The page must not learn of the changes made below by itself. It would show the new pay at
  // once, and there would be no outdated sum to report.
  await hearsNothing(page)
  await endsAfter(9)
  await openLastWeek(page)
  const nine = await total(page, 'Tessa Ruiz')

  await endsAfter(5)
  await local('switches', { 'rest:job_alerts': '500' })
  const first = await reported()
  // Reporting reads the week again first. As that read fails, the stored report has to stay
  // exactly as it was.
  await report().click()
  await expect(toast(page, 'The week could not be read again, so no pay was reported.')).toBeVisible()
  expect(await reported()).toBe(first)
  await local('switches', undefined, 'DELETE')
  // Back to nine hours, so that the retry shows the earlier sum again and the next step starts
  // from a page known to be outdated.
  await endsAfter(9)
  await page.getByRole('button', { name: 'Try again' }).click()
  await expect.poll(() => total(page, 'Tessa Ruiz')).toBe(nine)

  await endsAfter(5)
  await report().click()
  const question = page.getByRole('alertdialog', { name: 'The pay changed meanwhile.' })
  // The question carries the freshly read sum. Nine hours less five is 4 × $30 = $120 of
  // difference, and the sum of five hours is the one stored after consent.
  const five = Number((await question.innerText()).match(/Tessa Ruiz: \$([\d.,]+)/)![1]!.replace(',', ''))
  expect(nine - five).toBeCloseTo(4 * 30)
  await question.getByRole('button', { name: 'Report pay' }).click()
  await expect(toast(page, 'Pay reported. Tessa sees it in the Team app.')).toBeVisible()
  expect(await reported()).toBe(five)

  // Both read the week; then the colleague is faster.
  const colleague = await otherDevice()
  await hearsNothing(colleague)
  await endsAfter(6)
  await openLastWeek(colleague, 'manager')
  // Leaving the week and coming back makes this page read the six hours, as the colleague's page
  // just did.
  await page.getByRole('button', { name: 'Next week' }).click()
  await page.getByRole('button', { name: 'Previous week' }).click()
  // Holds this page's save at the last moment, after its own reread found nothing new. Meanwhile
  // the shift grows to seven hours and the colleague, whose requests are not held, reports it.
  // Waiting for the colleague's toast ensures that the held save arrives second and is refused.
  await page.route('**/rpc/pay_report_save', async (route) => {
    await endsAfter(7)
    await colleague.getByRole('button', { name: 'Report pay of Tessa Ruiz' }).click()
    await colleague.getByRole('alertdialog').getByRole('button', { name: 'Report pay' }).click()
    await expect(toast(colleague, 'Pay reported.')).toBeVisible()
    await route.continue()
  })
  await report().click()
  await expect(toast(page, 'manager@example.com reported this pay meanwhile.')).toBeVisible()
  // Seven hours are two more than five, so the total is $60 higher. That is what the colleague
  // reported, which leaves nothing to report here.
  await expect.poll(() => total(page, 'Tessa Ruiz')).toBe(five + 60)
  await expect(report()).toBeDisabled()
  expect(await reported()).toBe(five + 60)
})

test('a shift that a colleague deleted leaves the screen with the refusal, and an estimate is approved as it was seen', async ({
  page,
  owner,
}) => {
  await hearsNothing(page)
  // The id is chosen here so that the row can be found on screen by it. The clock-in is borrowed
  // from a seeded shift, which puts the new one in last week.
  const id = crypto.randomUUID()
  const { data } = await owner.from('time_entries').select('clock_in').eq('id', SHIFT.corrected).single()
  const hoursLater = (hours: number) => new Date(Date.parse(data!.clock_in) + hours * 3_600_000).toISOString()
  const whose = { business_id: 'demo', employee_id: EMPLOYEE.both, estimated: true }
  await owner
    .from('time_entries')
    .insert({ id, ...whose, clock_in: data!.clock_in, clock_out: hoursLater(8) })
    .throwOnError()
  await openLastWeek(page)
  await page.getByRole('button', { name: 'Shifts and jobs: Bea Sandoval' }).click()
  await page.locator(`#ts-s-${id}`).click()
  const form = sheet(page, 'Estimated shift')
  const clockOut = form.getByLabel('Clock out')
  await expect(clockOut).toHaveValue('15:45')
  // The page has to finish reading before the row changes, or it would already know the new end.
  await page.waitForLoadState('networkidle')
  await owner
    .from('time_entries')
    .update({ clock_out: hoursLater(4) })
    .eq('id', id)
    .throwOnError()
  await form.getByRole('button', { name: 'Approve shift' }).click()
  // Approval is refused when the stored times differ from those the form opened with. The form
  // then takes over the stored ones: eight hours from 7:45 ended at 15:45, four end at 11:45.
  await expect(form).toContainText('Somebody changed its times meanwhile.')
  await expect(clockOut).toHaveValue('11:45')

  await owner.from('time_entries').delete().eq('id', id).throwOnError()
  await clockOut.fill('13:00')
  await form.getByRole('button', { name: 'Approve shift' }).click()
  await expect(form).toContainText('it is gone')
  // The refusal also takes the deleted shift off the list, so nobody goes on editing a row that no
  // longer exists.
  await expect(page.locator(`#ts-s-${id}`)).toHaveCount(0)
})

test('a manager who sees only some jobs reports no pay, and revenue needs its own right', async ({ page, owner }) => {
  await openLastWeek(page, 'manager')
  await expect(page.getByRole('button', { name: 'Report all' })).toBeVisible()
  await expect(page.locator('#ts-company')).toContainText('Tips this week')
  await expect(page.locator('#view-timesheets')).not.toContainText('Revenue')
  // This manager gains the right to revenue, but loses prices and the jobs of others. The reload
  // below makes the page take up the new rights.
  const role_prefs = { Manager: { misc: { assigned_only: true, timesheet_revenue: true, pricing: false } } }
  await owner.from('business_settings').update({ role_prefs }).eq('business_id', 'demo')
  await page.reload()
  await expect(page.locator('#view-timesheets')).toContainText("You can't see every job")
  await expect(page.locator('#ts-company')).toContainText('Revenue without tips')
  // With some jobs out of sight the sums could be incomplete, so the buttons that report or export
  // pay are absent, not just disabled.
  await expect(page.getByRole('button', { name: /^(Report all|Report pay|Export CSV)/ })).toHaveCount(0)
  // Pay is no price.
  await expect(card(page, 'Tessa Ruiz')).toContainText('$22.00/h')
})

test('what is set on the job counts as soon as the job is left', async ({ page, owner }) => {
  const shared = { status: 'Completed', assigned_employee_ids: [EMPLOYEE.tech, EMPLOYEE.tech2], price_override: 200 }
  await owner.from('jobs').update(shared).eq('id', JOB.todayConfirmed)
  await openTimesheets(page)
  const open = page.locator('#ts-notset').getByRole('group', { name: /Commission not set/ })
  await open.filter({ hasText: 'Theo Grant' }).getByRole('button', { name: 'Set on the job' }).last().click()
  const theo = page.getByRole('region', { name: 'Pay', exact: true }).getByRole('region', { name: 'Theo Grant' })
  await theo.getByLabel('Commission %').fill('10')
  // There is no save click after the rate is typed, so closing the job must not lose it.
  await page.getByRole('button', { name: 'Close job' }).click()
  // The customer has 10 % off.
  await expect(figure(page, 'Theo Grant', 'Commission').first()).toContainText('$18.00')
})

test('work that nobody ended on its day waits to be confirmed, and then counts at the job’s rate in both weeks', async ({
  page,
  owner,
}) => {
  const { clock_in } = (await owner.from('time_entries').select('clock_in').eq('id', SHIFT.corrected).single()).data!
  // From the Saturday before last week to its Monday.
  const after = (days: number) => new Date(Date.parse(clock_in) + days * 86_400_000).toISOString()
  const id = crypto.randomUUID()
  const plan = { service_date: after(-3).slice(0, 10), service_time: '8:00 AM', planned_minutes: 120 }
  const job = { id, business_id: 'demo', status: 'Confirmed', assigned_employee_ids: [EMPLOYEE.tech], ...plan }
  await owner.from('jobs').insert(job).throwOnError()
  // The job goes through its states one after the other, each update awaited, with the start
  // stored before the end.
  for (const step of [
    { status: 'In Progress', start_time: after(-3) },
    { status: 'Completed', end_time: after(-0.75) },
  ])
    await owner.from('jobs').update(step).eq('id', id).throwOnError()
  await owner.from('job_pay').insert({ job_id: id, employee_id: EMPLOYEE.tech, hourly_rate: 90 }).throwOnError()

  await openLastWeek(page)
  const hourly = figure(page, 'Tessa Ruiz', 'Hourly pay')
  // Unconfirmed time is flagged but not paid: the job's $90 rate must not appear before somebody
  // has checked the times.
  await expect(hourly).toContainText('+ not set')
  await expect(hourly).not.toContainText('$90.00')
  const open = page.locator('#ts-notset').getByRole('group', { name: /Work time not confirmed/ })
  await open.getByRole('button', { name: 'Check the times' }).click()
  await page.getByRole('button', { name: 'Confirm times' }).click()
  // The confirmation has to be stored before the job is closed and the week is looked at again.
  await expect(page.getByRole('region', { name: 'Pay', exact: true })).toContainText('Saved')
  await page.getByRole('button', { name: 'Close job' }).click()
  await expect(hourly).toContainText('× $90.00')
  await page.getByRole('button', { name: 'Previous week' }).click()
  // The locator is evaluated afresh on the earlier week. One confirmation settles the job there
  // too, so nothing is left to check.
  await expect(open).toHaveCount(0)
})

test('an open week is read again, and shown in the new time zone, after that was changed', async ({ page }) => {
  await openLastWeek(page)
  await page.getByRole('button', { name: 'Shifts and jobs: Tessa Ruiz' }).click()
  const shift = page.locator(`#ts-s-${SHIFT.corrected}`)
  const before = await shift.innerText()
  await openPane(page, 'Locale')
  await choose(page.getByRole('combobox', { name: 'Time zone' }), 'America/Los_Angeles')
  await page.getByRole('button', { name: 'Save Locale' }).click()
  await expect(page.getByText('Saved ✓')).toBeVisible()
  // Listening starts before the click. The answer proves that the week was fetched again and not
  // just redrawn from what the page held.
  const readAgain = page.waitForResponse(/time_entries/)
  await page.getByRole('button', { name: 'Employees', exact: true }).click()
  await page.getByRole('tab', { name: 'Timesheets' }).click()
  await readAgain
  const hour = (text: string) => Number(text.match(/(\d+):\d\d/)![1])
  // The new zone is three hours behind. Adding 12 and taking the remainder keeps this right on a
  // 12-hour clock: 7:45 to 4:45 gives 15 % 12 = 3, and 1:00 to 10:00 gives 3 as well.
  await expect.poll(async () => (12 + hour(before) - hour(await shift.innerText())) % 12).toBe(3)
})
