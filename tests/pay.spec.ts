/*
 * Tests a job's pay card and the company's mileage in a browser, comparing what the page shows
 * with what the owner's client reads from the database. The pay tests open the same paid job
 * through `openPay`, change fields through `type` and then reload or query the tables. Several
 * change the same rows from both sides, or intercept requests, to see what is kept when others
 * write, rights are missing or answers don't come. The mileage tests start from `openMileage` and
 * check the chosen period, the exported file and the retry.
 */
import { randomUUID } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import { demoService } from '../backend/seed/catalog.ts'
import { EMPLOYEE, JOB } from '../backend/seed/ids.ts'
import { addDays } from '../src/shared/rules/time/days.ts'
import { openJob } from './console.ts'
import { today } from './days.ts'
import { expect, gate, type Page, signIn, test } from './fixtures.ts'

const payCard = (page: Page) => page.getByRole('region', { name: 'Pay', exact: true })
/**
 * The exact name matters, because the card can also hold a region called "Tessa Ruiz, sale".
 */
const tessa = (page: Page) => payCard(page).getByRole('region', { name: 'Tessa Ruiz', exact: true })
const theo = (page: Page) => payCard(page).getByRole('region', { name: 'Theo Grant', exact: true })

async function openPay(page: Page, person = 'owner'): Promise<void> {
  await signIn(page, person)
  await openJob(page, JOB.paidByCard)
  await expect(tessa(page)).toBeVisible()
}

/**
 * The blur is needed because a value is stored when its field is left, not while it is being
 * filled.
 */
async function type(field: ReturnType<Page['getByLabel']>, value: string): Promise<void> {
  await field.fill(value)
  await field.blur()
}

test('a manager shares out what a job brought, and it is still so after a reload', async ({ page, owner }) => {
  await openPay(page, 'manager')
  // $60.48 at 12% means that commissions are reckoned on $504. The later figures follow from it:
  // 8% is $40.32 and 5% is $25.20.
  await expect(tessa(page)).toContainText(/Commission\s*\$60.48\s*12%\s*Tip\s*\$20.00/)
  await expect(theo(page)).toContainText(/Commission\s*Not set/)
  await payCard(page).getByRole('radio', { name: 'Custom' }).click()
  // With the custom split no tip is worked out for Theo any more; it is unset until somebody types
  // it.
  await expect(theo(page)).toContainText(/Tip\s*Not set/)
  // The two typed tips, 25.50 and 14.50, make 40 together, twice the $20.00 that Tessa had before.
  await type(tessa(page).getByLabel('Tip'), '25.5')
  await type(theo(page).getByLabel('Tip'), '14.50')
  await type(theo(page).getByLabel('Commission %'), '8')
  await type(theo(page).getByLabel('Job hourly rate'), '31')
  await payCard(page).getByRole('button', { name: 'Choose who sold this job' }).click()
  await payCard(page)
    .getByRole('option', { name: /Tessa Ruiz/ })
    .click()
  await payCard(page).getByRole('button', { name: 'Done' }).click()
  // Appears once somebody is chosen as seller, and has its own percentage beside the one for the
  // work.
  const sale = payCard(page).getByRole('region', { name: 'Tessa Ruiz, sale' })
  await type(sale.getByLabel('Sale commission %'), '5')
  await expect(sale).toContainText('$25.20')

  await page.reload()
  await openJob(page, JOB.paidByCard)
  await expect(theo(page)).toContainText(/Commission\s*\$40.32\s*8%\s*Tip\s*\$14.50/)
  await expect(theo(page).getByLabel('Job hourly rate')).toHaveValue('31.00')
  await expect(sale).toContainText('$25.20')
  // The same row holds both: neither change took the other's column along.
  const { data } = await owner.from('job_pay').select('*').match({ job_id: JOB.paidByCard, employee_id: EMPLOYEE.tech })
  // The hourly rate is null here because the 31 was typed for Theo, whose row is another one.
  expect(data).toMatchObject([{ commission_pct: 12, tip_amount: 25.5, sale_commission_pct: 5, hourly_rate: null }])

  // Replaces the whole team_prefs column, and is sent only when awaited.
  const payCommissions = (calculate_commissions: boolean) =>
    owner.from('business_settings').update({ team_prefs: { calculate_commissions } }).eq('business_id', 'demo')
  await payCommissions(false)
  await page.reload()
  await openJob(page, JOB.paidByCard)
  // Tips don't depend on the switch, so they stay while commission and seller disappear from the
  // card.
  await expect(theo(page)).toContainText(/Tip\s*\$14.50/)
  await expect(payCard(page)).not.toContainText(/commission|sold by/i)
  await payCommissions(true)
})

test('what can’t be stored is said at its field, and a blank is not 0', async ({ page, owner }) => {
  await openPay(page)
  const percent = theo(page).getByLabel('Commission %')
  // Reads the value past the page, straight from the table. It gives undefined while there is no
  // row and null when the row holds a blank.
  const stored = async () => {
    const rows = owner.from('job_pay').select('commission_pct')
    return (await rows.match({ job_id: JOB.paidByCard, employee_id: EMPLOYEE.tech2 })).data?.[0]?.commission_pct
  }
  await type(percent, '12.345')
  await expect.poll(stored).toBe(12.345)
  await type(percent, '101')
  await expect(theo(page)).toContainText('A percent goes from 0 to 100.')
  // The refused 101 must not have replaced the last good value.
  expect(await stored()).toBe(12.345)
  // An emptied field is stored as null, which shows as "Not set"; a 0 would be a commission of
  // nothing.
  await type(percent, '')
  await expect.poll(stored).toBe(null)
  await expect(theo(page)).toContainText(/Commission\s*Not set/)

  // The right was taken away meanwhile: the back end answers without an error, but changes nothing.
  await page.route(/\/rest\/v1\/(job_pay|jobs)\?/, (route) =>
    route.request().method() === 'GET' ? route.continue() : route.fulfill({ json: [] }),
  )
  const expectRefusal = async () => {
    const note = page.getByText('Not saved — you may not have permission.')
    // A click puts the note away, so the next refusal has to bring a new one and can't be mistaken
    // for this.
    await note.click()
    await expect(note).toHaveCount(0)
  }
  await type(percent, '20')
  await expectRefusal()
  // The refused value stays in the field and is marked invalid, so the person can see and retry
  // it.
  await expect(percent).toHaveValue('20')
  await expect(percent).toHaveAttribute('aria-invalid', 'true')
  // Leaving the field is another try.
  await percent.focus()
  await percent.blur()
  await expectRefusal()
  // Doesn't assume which split the job has, but finds out and then clicks the other, so that there
  // is a change to refuse.
  const [chosen, other] = (await payCard(page).getByRole('radio', { name: 'Custom' }).isChecked())
    ? ['Custom', 'Equal']
    : ['Equal', 'Custom']
  await payCard(page).getByRole('radio', { name: other }).click()
  await expectRefusal()
  // Unlike the typed percentage, a refused choice goes back to what is stored.
  await expect(payCard(page).getByRole('radio', { name: chosen })).toBeChecked()
})

test.describe('on a device in another time zone', () => {
  test.use({ timezoneId: 'Asia/Tokyo' })

  test('the times of work are the business’s, and those that nobody touched keep their seconds', async ({
    page,
    owner,
  }) => {
    const session = { job_id: JOB.paidByCard, employee_id: EMPLOYEE.tech2 }
    const times = async () => (await owner.from('job_work_sessions').select('started_at,ended_at').match(session)).data
    // 13:00:42 UTC is 08:00 at the business, five hours behind on that day; on the device's own
    // clock it would be 22:00. The field shows only minutes, so the 42 seconds are easily lost.
    const before = { started_at: '2026-11-01T13:00:42+00:00', ended_at: '2026-11-01T15:00:00+00:00' }
    await owner.from('job_work_sessions').update(before).match(session)
    await openPay(page)
    const [start, end] = [theo(page).getByLabel('Started'), theo(page).getByLabel('Ended')]
    await expect(start).toHaveValue('2026-11-01T08:00')
    // Half an hour before the start, so it is refused at the field.
    await end.fill('2026-11-01T07:30')
    await expect(theo(page)).toContainText('The end has to be after the start.')
    await end.fill('')
    await expect(theo(page)).toContainText('Add the end time.')
    // After the blank is refused the field shows the stored end again, 15:00 UTC.
    await expect(end).toHaveValue('2026-11-01T10:00')
    // Neither of the two refused entries may have reached the table.
    expect(await times()).toEqual([before])
    // Browsers report each key as a change, and at a 0 the field is empty for a moment.
    await end.focus()
    // The digits fill month 11, day 01, year 2026, hour 11 and minute 15 in turn; the half of the
    // day stays AM.
    await page.keyboard.type('110120261115')
    await end.blur()
    await expect(payCard(page).getByText('Saved', { exact: true })).toBeVisible()
    // 11:15 at the business is 16:15 UTC. The start was not touched and keeps its 42 seconds.
    expect(await times()).toEqual([{ ...before, ended_at: '2026-11-01T16:15:00+00:00' }])
  })
})

test('two people work on one job’s pay and team, and everything that both changed stays', async ({ page, owner }) => {
  const session = { job_id: JOB.paidByCard, employee_id: EMPLOYEE.tech }
  const change = (times: object) => owner.from('job_work_sessions').update(times).match(session).throwOnError()
  // Without an end the session counts as still going on, which the card says.
  await change({ started_at: '2026-11-01T13:00:00+00:00', ended_at: null })
  await owner.from('jobs').update({ sold_by_ids: [] }).eq('id', JOB.paidByCard).throwOnError()
  await openPay(page)
  await expect(tessa(page)).toContainText('Still working')
  // The end is stored from elsewhere, and right after it the start is changed on the page, which
  // may not have heard of the end yet.
  await change({ ended_at: '2026-11-01T15:00:00+00:00' })
  await type(tessa(page).getByLabel('Started'), '2026-11-01T07:30')
  await expect(tessa(page).getByLabel('Ended')).toHaveValue('2026-11-01T10:00')
  const times = owner.from('job_work_sessions').select('started_at,ended_at').match(session)
  // 07:30 is 12:30 UTC. The end is still there, so the page's change didn't write back the blank
  // it had loaded.
  expect((await times).data).toEqual([
    { started_at: '2026-11-01T12:30:00+00:00', ended_at: '2026-11-01T15:00:00+00:00' },
  ])

  const add = { p_job: JOB.paidByCard, p_add: [EMPLOYEE.contractor], p_remove: [] }
  // Opens the list first, lets the owner add the contractor, and only then picks Marcus Bell. The
  // page may thus choose from an outdated list, and storing that list whole would drop the
  // contractor.
  const pick = async (region: string, opener: string) => {
    const card = page.getByRole('region', { name: region, exact: true })
    await card.getByRole('button', { name: opener }).click()
    await owner.rpc(region === 'Pay' ? 'job_sold_by' : 'job_assign', add).throwOnError()
    await card.getByRole('option', { name: /Marcus Bell/ }).click()
  }
  await pick('Pay', 'Choose who sold this job')
  await pick('Schedule', 'Assign another')
  const job = async () => {
    const { data } = await owner.from('jobs').select('sold_by_ids,assigned_employee_ids').eq('id', JOB.paidByCard)
    return data
  }
  // The contractor comes from the owner's calls and the manager from the clicks. Both have to be
  // in both lists, next to the team that was there before.
  await expect.poll(job).toEqual([
    {
      sold_by_ids: [EMPLOYEE.contractor, EMPLOYEE.manager],
      assigned_employee_ids: [EMPLOYEE.tech, EMPLOYEE.tech2, EMPLOYEE.contractor, EMPLOYEE.manager],
    },
  ])
})

test('a work time that was stored without an answer shows once the connection is back', async ({ page, owner }) => {
  const session = { job_id: JOB.paidByCard, employee_id: EMPLOYEE.tech }
  const times = { started_at: '2026-11-01T13:00:00+00:00', ended_at: '2026-11-01T15:00:00+00:00' }
  await owner.from('job_work_sessions').update(times).match(session).throwOnError()
  await openPay(page)
  const started = tessa(page).getByLabel('Started')
  await expect(started).toHaveValue('2026-11-01T08:00')
  await page.route('**/rest/v1/**', async (route) => {
    // A change is passed on to the back end, but its answer is thrown away and the page sees a
    // broken request. Other requests don't even get that far.
    if (route.request().method() === 'PATCH') await route.fetch()
    // The page asks again and again, also in the moment in which the connection is back.
    return route.abort().catch(() => undefined)
  })
  await type(started, '2026-11-01T07:30')
  await expect(page.getByText('No answer. It may have been saved.')).toBeVisible()
  // The page can't know whether the change was stored, so it goes back to the last time it is sure
  // of.
  await expect(started).toHaveValue('2026-11-01T08:00')
  await page.unroute('**/rest/v1/**')
  // Nothing is typed again: the stored 07:30 has to come from the page's own new reading.
  await expect(started).toHaveValue('2026-11-01T07:30')
})

test('a rate typed right before the page is closed is not lost', async ({ page, owner }) => {
  await openPay(page)
  // Selecting the old text lets the typed digits replace it. The field is deliberately not blurred
  // before Escape closes the job.
  await theo(page).getByLabel('Job hourly rate').selectText()
  await page.keyboard.type('27')
  await page.keyboard.press('Escape')
  // Once the dialog is gone there is no field left to store from, so the rate must already be on
  // its way.
  await expect(page.getByRole('dialog')).toHaveCount(0)
  const rate = async () => {
    const rows = owner.from('job_pay').select('hourly_rate')
    return (await rows.match({ job_id: JOB.paidByCard, employee_id: EMPLOYEE.tech2 })).data?.[0]?.hourly_rate
  }
  await expect.poll(rate).toBe(27)
})

async function openMileage(page: Page): Promise<void> {
  await signIn(page, 'owner')
  await page.getByRole('button', { name: 'Employees', exact: true }).click()
  await page.getByRole('tab', { name: 'Mileage' }).click()
}

const yearOf = (day: string) => Number(day.slice(0, 4))

test('the company’s miles are a table and a file for taxes', async ({ page }) => {
  await openMileage(page)
  // The demo business's last drive was three days ago.
  const year = yearOf(addDays(today(), -3))
  await page.getByRole('button', { name: year === yearOf(today()) ? 'This year' : 'Last year' }).click()
  const total = page.locator('#mi-total')
  await expect(total).toHaveText(/^[\d.]+ mi · \d+ trips$/)
  // A long table goes on as it is read.
  await page.getByText("Miles are Google's driving distance").scrollIntoViewIfNeeded()
  await expect(page.getByRole('table', { name: 'Trips' })).toContainText('back to the shop')
  // "12.3 mi · 45 trips" splits into five parts at the blanks, and the last but one is 45.
  const rows = Number((await total.innerText()).split(' ').at(-2))
  // The wait is set up before the click, so a quick download can't be missed.
  const download = page.waitForEvent('download')
  await page.getByRole('button', { name: 'Export CSV' }).click()
  const file = await download
  expect(file.suggestedFilename()).toBe(`mileage-${year}-01-01-to-${year}-12-31.csv`)
  const lines = (await readFile(await file.path(), 'utf8')).split('\n')
  // The first character is the byte order mark, by which spreadsheet programs recognise UTF-8.
  expect(lines[0]).toBe('\ufeffDate,From,To,Business purpose,Miles')
  // One line for each trip and one for the headings: 45 trips make 46 lines, with no empty line at
  // the end.
  expect(lines).toHaveLength(rows + 1)
})

test('only the period chosen last is shown, and a failed read is told', async ({ page }) => {
  await openMileage(page)
  // Holds back the answer for this year until the test opens it, so that it comes after the one
  // for last year.
  const yearAnswer = gate()
  const year = yearOf(today())
  await page.route(`**/drive_legs?*day=gte.${year}-01-01&day=lte.${year}-12-31*`, async (route) => {
    await yearAnswer.opened
    await route.continue()
  })
  // Last year is answered at once with no trips, which makes the two periods easy to tell apart.
  await page.route(`**/drive_legs?*day=gte.${year - 1}-01-01&*`, (route) => route.fulfill({ json: [] }))
  await page.getByRole('button', { name: 'This year' }).click()
  await page.getByRole('button', { name: 'Last year' }).click()
  await expect(page.getByText('No trips in this period.')).toBeVisible()
  const late = page.waitForResponse(/drive_legs/)
  yearAnswer.open()
  await late
  // The late answer belongs to a period no longer chosen, so the total has to stay at that of last
  // year.
  await expect(page.locator('#mi-total')).toHaveText('0.0 mi · 0 trips')

  // Playwright tries the route added last first, so this one also catches what the two above would
  // take.
  await page.route('**/drive_legs?*', (route) => route.abort())
  await page.getByRole('button', { name: 'Last month' }).click()
  await expect(page.getByRole('alert').filter({ hasText: "Couldn't load the trips:" })).toBeVisible()
  // Takes away only the route with this same pattern, so the next try gets an answer.
  await page.unroute('**/drive_legs?*')
  await page.getByRole('button', { name: 'Try again' }).click()
  await expect(page.getByText("Couldn't load the trips:")).toHaveCount(0)
})

test('a percentage that only one of the services has is not told as the usual one', async ({ page, owner }) => {
  // Leaves Theo as the only one on the job, so the whole commission for the work is his.
  await owner
    .from('jobs')
    .update({ assigned_employee_ids: [EMPLOYEE.tech2] })
    .eq('id', JOB.dayOne)
    .throwOnError()
  await signIn(page, 'owner')
  await openJob(page, JOB.dayOne)
  // With the job's first services there is a single usual percentage, which the card can name.
  await expect(theo(page)).toContainText('Usual: 12%. Blank uses it.')
  // Taken from the demo catalogue, so the line has the id, name and price of a service that exists
  // there.
  const { id: service_id, name, price: unit_price } = demoService('essential', 'Cars/Sedans')
  const line = { id: randomUUID(), kind: 'service', service_id, name, unit_price }
  await owner.rpc('job_save_items', { p_job: JOB.dayOne, p_items: [line], p_removed: [] }).throwOnError()
  await page.reload()
  await openJob(page, JOB.dayOne)
  await expect(theo(page)).toContainText('Usual: by service. Blank uses it.')
  // No percentage was typed for Theo, so the amount is worked out from what the services
  // themselves have.
  await expect(theo(page)).toContainText(/Commission\s*\$34.68/)
})
