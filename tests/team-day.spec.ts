/*
 * Checks what the technician app shows of a day and a week: the list for today, single jobs and
 * events, search, notices and the time clock. The owner's client changes the database, often while
 * the app is open, and the page has to follow without being told. Where time matters, the
 * browser's clock is moved instead of waiting. Jobs are dated with `today()`, so the tests can run
 * on any day.
 */
import { CUSTOMER, EMPLOYEE, EVENT, JOB, SHOP } from '../backend/seed/ids.ts'
import { instantOf } from '../src/shared/rules/time/zones.ts'
import { today, ZONE } from './days.ts'
import { expect, listening, test } from './fixtures.ts'
import { goTo, jobCard, jobPage, openTeamApp } from './team.ts'

/** What a technician sees of their day and their week. */

test('the day stands in one list, and a job tells who, where, what and what is owed', async ({ page, owner }) => {
  const event = { title: 'Deliver the towels', event_type: 'Reminder', event_time: '9:00 AM' }
  const on = { event_date: today(), end_date: today(), employee_ids: [EMPLOYEE.tech] }
  expect((await owner.rpc('event_save', { p_event: { ...event, ...on }, p_scope: 'one' })).error).toBeNull()
  // Paid somewhere else: the technician asks for the rest only.
  const deposit = { job_id: JOB.todayConfirmed, amount: 100, payment_method: 'Cash', payment_type: 'Deposit' }
  // With 100 paid, the list and the job page must both show 411.18 as what is left.
  expect((await owner.from('payments').insert(deposit)).error).toBeNull()

  await openTeamApp(page)
  await expect(page.getByRole('heading', { name: /^Good (morning|afternoon|evening), Tessa$/ })).toBeVisible()
  // On Mondays the team meets, too.
  const entries = page.locator('#today-jobs-list').getByRole('button').filter({ hasNotText: 'Team meeting' })
  // An array checks number and order together: exactly four entries, with the event sorted by its
  // time between the jobs of eight and ten o'clock.
  await expect(entries).toHaveText([
    /8:00 AM.*Nora Whitfield.*Bal: \$411\.18/s,
    /9:00 AM.*Deliver the towels/s,
    /10:00 AM.*Siobhán O'Keefe/s,
    /3:00 PM.*Bayline Rentals/s,
  ])
  // The list has four entries but the count says 3, because an event is not a job.
  await expect(page.locator('#sum-jobs-today')).toHaveText('3')

  await jobCard(page, 'Bayline Rentals').click()
  await expect(jobPage(page)).toContainText('Dispatch')
  await page.keyboard.press('Escape')
  await jobCard(page, 'Nora Whitfield').click()
  const job = jobPage(page)
  await expect(job.getByRole('link', { name: 'Call' })).toHaveAttribute('href', /^tel:\d+$/)
  await expect(job.getByRole('link', { name: 'Navigate' })).toHaveAttribute('href', /maps\/search.*Juniper/)
  await expect(job).toContainText('Pet Hair Removal')
  await expect(job.getByRole('textbox', { name: 'Notes' })).toHaveValue('Please start with the blue SUV.')
  await expect(job.getByText(/Deposit Paid/).first()).toBeVisible()
  await expect(job).toContainText('$411.18')
  // Browsers' Back closes the job before it leaves the view.
  await page.goBack()
  await expect(job).toBeHidden()
  await expect(page.locator('#today-jobs-list')).toBeVisible()
})

test('a phone that slept for whole hours tells the time at once', async ({ page }) => {
  // The clock is replaced before the app loads, so the app's own timers run on it. 9 × 60 + 10 is
  // 550 minutes after midnight, which is 9:10 AM in `ZONE`.
  await page.clock.install({ time: instantOf(today(), 9 * 60 + 10, ZONE)! })
  await openTeamApp(page)
  await expect(page.getByText(/ · 9:10 AM$/)).toBeVisible()
  await page.waitForLoadState('networkidle')
  // A jump fires each overdue timer at most once, like a device waking up. A display that added a
  // minute per tick would fall hours behind; reading the clock anew gives 1:10 PM.
  await page.clock.fastForward('04:00:00')
  await expect(page.getByText(/ · 1:10 PM$/)).toBeVisible()
})

test('the week holds jobs and events of the person alone, and the shell finds and opens them', async ({ page }) => {
  await openTeamApp(page)
  await goTo(page, 'Jobs')
  const list = page.locator('#alljobs-list')
  // Something that belongs in the list has to be seen first. The checks below for what must be
  // absent would also pass on a list that is still empty.
  await expect(list.getByRole('button').filter({ hasText: 'Leo Abernathy' })).toBeVisible()
  // Of a colleague, private, and beyond the week.
  for (const other of ['Ruth', 'Dentist', 'Ready for the road trip']) await expect(list).not.toContainText(other)
  await list.getByRole('button').filter({ hasText: 'Team meeting' }).first().click()
  const event = page.getByRole('dialog', { name: 'Team meeting' })
  await expect(event).toContainText('Repeats')
  await expect(event).toContainText('Tessa Ruiz')
  // The technician may read this event but not change it, so the dialog has no Save.
  await expect(event.getByRole('button', { name: 'Save' })).toBeHidden()
  await page.keyboard.press('Escape')

  await page.getByRole('tab', { name: 'Completed' }).click()
  await expect(list).toContainText('No completed jobs in the next 7 days.')
  await page.getByRole('button', { name: /^Search/ }).click()
  await page.getByRole('searchbox').fill('mustang')
  // Digits typed without punctuation find the phone number, and an accented letter finds the plain
  // one. Each search must give this one customer and nobody else.
  for (const search of ['5550130', 'Ábernathy']) {
    await page.getByRole('searchbox').fill(search)
    await expect(page.locator('#shell-search-results').getByRole('button')).toHaveText([/Leo Abernathy/])
  }
  await page.getByRole('button', { name: /#\d+ · Leo Abernathy/ }).click()
  await expect(jobPage(page)).toContainText('Leo Abernathy')
})

test('a contractor without rights to money still knows what is owed', async ({ page, owner }) => {
  // The 150 paid here leaves the 200.00 expected below. That figure has to appear even though the
  // page shows this person no amount elements.
  const payment = { job_id: JOB.daySix, amount: 150, payment_method: 'Cash', payment_type: 'Balance' }
  expect((await owner.from('payments').insert(payment)).error).toBeNull()
  await openTeamApp(page, 'contractor')
  await goTo(page, 'Jobs')
  await jobCard(page, 'Victor').click()
  await expect(jobPage(page)).toContainText('$200.00')
  await expect(jobPage(page).locator('.dj-amount')).toHaveCount(0)
})

test('a tapped notice opens its job or event from outside the week, and says when it is no longer theirs', async ({
  page,
}) => {
  await openTeamApp(page)
  // Opens the app the way a tapped notice does: `mc` carries the kind and the id, such as
  // `assign:job:` followed by a job's id. Each call navigates anew, so the target has to be found
  // without the list having been visited.
  const open = (thread: string) => page.goto(`/technician/?b=demo&mc=${thread}`)
  await open(`assign:job:${JOB.nextWeek}`)
  await expect(jobPage(page)).toContainText('Nora Whitfield')
  await open(`assign:event:${EVENT.closed}`)
  await expect(page.getByRole('dialog', { name: 'Inventory day' })).toContainText('Whole team')
  await open(`assign:job:${JOB.overridden}`)
  await expect(page.getByText('You are no longer on this job.')).toBeVisible()
  await open(`assign:event:${EVENT.timeOff}`)
  await expect(page.getByText('This event is no longer on your calendar.')).toBeVisible()
})

test('a new job arrives with its lines while another one is open, and a job given away says so', async ({
  page,
  owner,
}) => {
  // Taken before the app opens and awaited before the job is inserted: the notice below has to
  // come from a change made while the page is already listening.
  const hears = listening(page, 'tovrena-records')
  await openTeamApp(page)
  await jobCard(page, 'Siobhán').click()
  const open = jobPage(page)
  await expect(open).toContainText("Siobhán O'Keefe")
  await hears

  const assigned = { assigned_to: EMPLOYEE.tech, assigned_employee_ids: [EMPLOYEE.tech] }
  const place = { location_type: 'shop', shop_id: SHOP.main, service_date: today(), service_time: '11:00 AM' }
  const row = { customer_id: CUSTOMER.owen, status: 'Confirmed', ...place, ...assigned }
  // The job is stored without lines and gets them in a second call, after the phone has announced
  // it. The card therefore has to take up a later change to a job it already knows.
  const { data } = await owner.from('jobs').insert(row).select('id')
  const id = data![0]!.id as string
  const line = { kind: 'service', name: 'Headlights', qty: 1, unit_price: 90 }
  await expect(page.getByText('New job assigned!')).toBeVisible()
  expect((await owner.rpc('job_save_items', { p_job: id, p_items: [line] })).error).toBeNull()
  await expect(open).toContainText("Siobhán O'Keefe")
  await open.getByRole('button', { name: 'Back' }).click()
  await expect(jobCard(page, 'Owen')).toContainText('Headlights')
  // The line costs 90 but 85.50 is owed. The payment below matches the amount owed, and so turns
  // the card to Paid in Full.
  await expect(jobCard(page, 'Owen')).toContainText('Bal: $85.50')

  await owner.from('payments').insert({ job_id: id, amount: 85.5, payment_method: 'Cash', payment_type: 'Balance' })
  await expect(jobCard(page, 'Owen')).toContainText('Paid in Full')

  await jobCard(page, 'Owen').click()
  const others = { assigned_to: EMPLOYEE.tech2, assigned_employee_ids: [EMPLOYEE.tech2] }
  await owner.from('jobs').update(others).eq('id', id)
  await expect(page.getByRole('dialog')).toContainText('You are no longer on this job.')
})

test('hours are clocked from Today, and the drive back from the last job is noted', async ({ page, owner }) => {
  await openTeamApp(page)
  const chip = page.locator('#clock-chip')
  await expect(chip).toHaveText('Off the clock — tap to clock in')
  // A double tap must count as one. If the second tap were taken by itself, it would clock the
  // technician out again.
  await chip.dblclick()
  await expect(chip).toHaveText(/On the clock since \d+:\d\d [AP]M/)
  await page.getByRole('button', { name: 'Start lunch' }).click()
  await expect(chip).toHaveText(/On lunch since/)
  // Lunch has to be read back from what was stored, because the reload leaves the page no memory
  // of it.
  await page.reload()
  await page.getByRole('button', { name: 'End lunch' }).click()
  await expect(chip).toHaveText(/On the clock since/)
  await chip.click()
  await expect(chip).toHaveText('Off the clock — tap to clock in')
  const trips = async () =>
    (
      await owner
        .from('drive_legs')
        .select('job_id')
        .eq('kind', 'return')
        .eq('employee_id', EMPLOYEE.tech)
        .eq('day', today())
    ).data
  // Clocking out leaves one drive back, tied to the job that stands last in today's list. It is
  // polled because it may be written after the chip has changed.
  await expect.poll(trips).toEqual([{ job_id: JOB.todayCompany }])

  // 30 hours back is never today, but it can be one or two days ago: at 10 AM it is 4 AM
  // yesterday, at 3 AM it is 9 PM the day before that. The pattern below therefore accepts
  // "yesterday" or a date.
  const forgotten = new Date(Date.now() - 30 * 3_600_000).toISOString()
  await owner.from('time_entries').delete().eq('employee_id', EMPLOYEE.tech).throwOnError()
  await owner.from('time_entries').insert({ employee_id: EMPLOYEE.tech, clock_in: forgotten }).throwOnError()
  await page.reload()
  await expect(chip).toHaveText(/Shift still open since (yesterday|\w{3}, \w{3} \d+), \d+:\d\d [AP]M/)
  // On a forgotten shift one tap leads to being on the clock, while the tap on an ordinary shift
  // above ended it.
  await chip.click()
  await expect(chip).toHaveText(/On the clock since/)
})

test('a phone that stays on overnight shows the new day', async ({ page }) => {
  await openTeamApp(page)
  await expect(page.locator('#today-jobs-list')).not.toContainText('Leo Abernathy')
  // Moves the date on by one day, 86,400,000 ms, while the page's timers keep running. There is no
  // reload, so the open page has to notice the new day by itself.
  await page.clock.setFixedTime(Date.now() + 86_400_000)
  await expect(page.locator('#today-jobs-list')).toContainText('Leo Abernathy')
  await expect(page.locator('#today-jobs-list')).not.toContainText('Nora Whitfield')
})
