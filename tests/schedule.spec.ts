/*
 * Checks the team schedule in the console: which job a chip opens, the filter by employee, the
 * room for names, and how views follow the calendar. The tests change rows through the owner's
 * client or move the page's clock, and then wait for the open page to catch up without reloading
 * it. Dates are counted from today, so the expectations have to hold on whatever weekday the tests
 * run.
 */
import { EMPLOYEE, JOB, seedId, TOKEN } from '../backend/seed/ids.ts'
import { addDays, weekdayOf, weekStartOf } from '../src/shared/rules/time/days.ts'
import { instantOf } from '../src/shared/rules/time/zones.ts'
import { openTeamSchedule } from './console.ts'
import { today, ZONE } from './days.ts'
import { choose, expect, listening, type Page, signIn, test } from './fixtures.ts'

/**
 * The row is found by its header, so a name that appears only inside a chip does not match.
 */
const rowOf = (page: Page, name: string) => page.getByRole('row').filter({ has: page.getByRole('rowheader', { name }) })

test('a chip opens its own job, also after everything was loaded anew', async ({ page, local, owner }) => {
  const wednesday = addDays(weekStartOf(today(), 'mon'), 2)
  const change = async (id: string, values: object) => {
    // An update that matches no row is no error for Supabase; selecting the changed ids makes such
    // a miss fail here.
    const { data } = await owner.from('jobs').update(values).eq('id', id).select('id')
    expect(data).toHaveLength(1)
  }
  await change(JOB.todayInProgress, { service_date: wednesday })
  // Four days after Wednesday is the Sunday of the same week, which gives the grid its seventh
  // column.
  await change(JOB.todayUnassigned, { service_date: addDays(wednesday, 4) })

  // Listening begins before the sign-in, so that the subscription cannot be missed; it is awaited
  // just before the payment.
  const paymentFeed = listening(page, 'tovrena-payment-events')
  await signIn(page, 'owner')
  await openTeamSchedule(page)
  // The work days, and the Sunday for which a job is planned.
  await expect(page.getByRole('columnheader')).toHaveCount(7)
  for (const person of ['Tessa Ruiz', 'Theo Grant']) {
    await expect(rowOf(page, person).getByRole('button', { name: "10:00 AM — Siobhán O'Keefe" })).toBeVisible()
  }

  // The first load reads all jobs in the background: the failure below is not meant for it.
  await page.waitForLoadState('networkidle')
  await change(JOB.todayInProgress, { service_time: '11:30 AM' })
  // Another place in the list of all jobs, so that positions no longer fit.
  await change(seedId(10, 101), { service_date: addDays(today(), 200) })
  const chip = rowOf(page, 'Theo Grant').getByRole('button', { name: "11:30 AM — Siobhán O'Keefe" })
  // A payment whose job cannot be read alone makes the console load everything.
  await paymentFeed
  // The switch has to be set before the payment, whose news makes the console read the job.
  await local('switches', { 'rest:jobs': '500' })
  await local('pay', { token: TOKEN.invoiceOpened, step: 'pay', amount: 5 })
  await chip.click()
  await expect(page.getByRole('dialog')).toContainText("Siobhán O'Keefe")
  await expect(page.getByRole('dialog')).toContainText('11:30 AM')
})

test('one person can be looked at alone', async ({ page }) => {
  await signIn(page, 'owner')
  await openTeamSchedule(page)
  await choose(page.getByLabel('Filter by Employee'), 'Cody Lane')
  // A list of one pattern also demands that there is exactly one row header.
  await expect(page.getByRole('rowheader')).toHaveText([/Cody Lane/])
  await choose(page.getByLabel('Filter by Employee'), 'All Employees')
  await expect(page.getByRole('rowheader', { name: 'Tessa Ruiz' })).toBeVisible()
})

test('names as long as most stand whole beside the week', async ({ page, owner }) => {
  const name = { first_name: 'Christopher', last_name: 'Washington' }
  await owner.from('employees').update(name).eq('id', EMPLOYEE.tech).throwOnError()
  await signIn(page, 'owner')
  await openTeamSchedule(page)
  const person = page.getByRole('rowheader', { name: 'Christopher Washington' }).getByText('Christopher Washington')
  for (const width of [1024, 1440]) {
    await page.setViewportSize({ width, height: 800 })
    // A range over the text yields a rectangle for each line the text takes, where a block element
    // itself would give just one. Two lines mean that the first and last name each stand whole; a
    // third would mean a broken word.
    const lines = await person.evaluate((element) => {
      const name = document.createRange()
      name.selectNodeContents([...element.childNodes].find((node) => node.textContent?.includes('Christopher'))!)
      return name.getClientRects().length
    })
    expect(lines, `${width} px`).toBe(2)
  }
})

test('a console that was left on any view shows the present week and plans on the present day', async ({ page }) => {
  // The clock is installed before the page loads, so that its scripts meet the replaced one from
  // the start.
  await page.clock.install()
  let weeks = 0
  // Each call goes one week further from the real today: 7 days, then 14, 21 and 28, at 8 * 60
  // minutes, which is 8:00 in ZONE. The fixed time stops only the date; the page's timers run on
  // and can notice the change.
  const aWeekLater = () => page.clock.setFixedTime(instantOf(addDays(today(), 7 * ++weeks), 8 * 60, ZONE)!)
  await signIn(page, 'owner')
  await openTeamSchedule(page)
  const shown = page.locator('#schedule-week-range-label')
  const week = await shown.textContent()
  await aWeekLater()
  await expect(shown).not.toHaveText(week!)
  // Weekday 0 is Sunday, which has no column in a week without a job on it, so no day is marked
  // then. Seven days later it is the same weekday as today.
  await expect(page.locator('#schedule-grid .is-today')).toHaveCount(weekdayOf(today()) ? 1 : 0)
  await page.getByRole('button', { name: /^(Add|Create)/ }).click()
  await page.getByRole('menuitem', { name: 'Event' }).click()
  await expect(page.getByRole('dialog', { name: 'New event' }).getByLabel('Start date')).toHaveValue(
    addDays(today(), 7),
  )
  await page.keyboard.press('Escape')

  await page.getByRole('tab', { name: 'Timesheets' }).click()
  const worked = page.locator('#ts-week-label')
  const present = await worked.textContent()
  await aWeekLater()
  await expect(worked).not.toHaveText(present!)
  await expect(page.locator('#ts-bottom')).toBeAttached()
  // A week that somebody went to stays.
  await page.getByRole('button', { name: 'Previous week' }).click()
  // The clock stands two weeks ahead here, so one step back leads to the week read above, when it
  // stood one week ahead.
  await expect(worked).toHaveText(present!)
  await aWeekLater()
  await expect(page.locator('#ts-this-week')).toHaveAttribute('data-now', 'false')
  await expect(worked).toHaveText(present!)

  await page.getByRole('button', { name: 'Analytics', exact: true }).click()
  await page.getByRole('button', { name: 'This Week' }).click()
  const range = page.locator('#an-range-label')
  const until = await range.textContent()
  await aWeekLater()
  await expect(range).not.toHaveText(until!)
})
