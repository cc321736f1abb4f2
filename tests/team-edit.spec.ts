/*
 * Checks what happens when people with the right to do so change a job from the phone: its
 * customer, time, price, service and crew. The first group works on one job of a second business
 * and opens it before each test; the others set the technician's rights first and use the demo
 * business. Several tests let the office change the same job while a sheet is open, or cut the
 * connection, and then compare the stored rows. They guard the rule that a save touches only what
 * the person saw and typed.
 */
import type { Route } from '@playwright/test'
import { CUSTOMER, EMPLOYEE, HARBOR_JOB, JOB } from '../backend/seed/ids.ts'
import { addDays } from '../src/shared/rules/time/days.ts'
import { today } from './days.ts'
import { choose, expect, fillSignIn, type Page, test } from './fixtures.ts'
import { clientOf } from './owner-client.ts'
import { jobCard, jobPage, openTeamApp, PHONE } from './team.ts'

/** Changing a job on the phone, by people who may. */

const edit = async (page: Page, what: string) => {
  const entry = jobPage(page).getByRole('button', { name: what })
  // The section is unfolded only if the wanted entry isn't in sight, since it may still be open
  // from the edit before. `isVisible` doesn't wait, so the job page has to be open already.
  if (!(await entry.isVisible())) await jobPage(page).getByText('Edit Job').click()
  await entry.click()
}
const sheet = (page: Page, name: string) => page.getByRole('dialog', { name, exact: true })

test.describe('at a business whose technicians may', () => {
  test.use({ timezoneId: 'America/Los_Angeles' })

  test.beforeEach(async ({ page }) => {
    // The size is set before the page loads, so the app starts in its phone layout.
    await page.setViewportSize(PHONE)
    await page.goto('/technician/?b=harbor')
    await fillSignIn(page, 'both')
    await page.locator(`[data-job-id="${HARBOR_JOB.next}"]`).click()
  })

  test('a quote is scheduled before it can be started', async ({ page, baseURL }) => {
    // A second client signed in as this business's owner. It changes the job from outside while
    // the technician's page is open.
    const office = await clientOf(baseURL!, 'harbor.owner', 'harbor')
    const change = (row: object) => office.from('jobs').update(row).eq('id', HARBOR_JOB.next).throwOnError()
    // One whose time has passed gets a new one first.
    await change({ status: 'Quote', service_date: addDays(today(), 1) })
    const job = jobPage(page)
    const schedule = job.getByRole('button', { name: 'Schedule Job' })
    await expect(schedule).toBeVisible()
    // Checked only after Schedule Job is visible: on a page still loading, a missing Start Job
    // would prove nothing.
    await expect(job.getByRole('button', { name: 'Start Job' })).toHaveCount(0)
    await schedule.click()
    await page.getByRole('alertdialog').getByRole('button', { name: 'Schedule job' }).click()
    await expect(job.getByRole('button', { name: 'Start Job' })).toBeVisible()
    // Puts the shared job back to Confirmed and today, because the other tests in this group open
    // the same one.
    await change({ status: 'Confirmed', service_date: today() })
  })

  test('customer, vehicle, place, time and lines are corrected, and show at once', async ({ page, baseURL }) => {
    const office = await clientOf(baseURL!, 'harbor.owner', 'harbor')
    await office.from('customers').update({ email: null, emails: [] }).eq('full_name', 'Cleo Marsh')
    await edit(page, 'Edit Customer')
    const customer = sheet(page, 'Edit Customer')
    await expect(customer.getByLabel('Email')).toHaveValue('')
    await expect(customer.getByLabel('Last Name')).toHaveValue('Marsh')
    // The phone would offer the technician's own name and number.
    await expect(customer.getByLabel('Phone')).toHaveAttribute('autocomplete', 'off')
    // The phone number is required while the email may stay empty, as the later save shows. The
    // refused save must leave the sheet open so that the entry can be completed.
    await customer.getByLabel('Phone').fill('')
    await customer.getByRole('button', { name: 'Save' }).click()
    await expect(customer.getByText('Please complete all required fields.')).toBeVisible()
    await customer.getByLabel('Phone').fill('(619) 555-0999')
    await customer.getByLabel('Last Name').fill('Marsh-Lee')
    await customer.getByLabel('Service Address').fill('77 Pier Road, Bellmar, CA 92199')
    await customer.getByLabel('Vehicle Model').fill('Sorento')
    await customer.getByLabel('Notes').fill('Ring twice')
    await customer.getByRole('button', { name: 'Save' }).click()
    // Each sheet has to be gone before the next edit begins, as the next entry sits on the job
    // page behind it.
    await expect(customer).toBeHidden()

    await edit(page, 'Edit Date/Time')
    const date = sheet(page, 'Edit Date & Time')
    await choose(date.getByLabel('Time'), '4:00 PM')
    await date.getByRole('button', { name: 'Save' }).click()
    await expect(date).toBeHidden()

    // On a job that has lines, Edit Price opens the line items. A job without lines gets a sheet
    // with one override price, as in the last test.
    await edit(page, 'Edit Price')
    const lines = sheet(page, 'Line items')
    await lines.getByLabel('Price for Wash & Wax').fill('150')
    await lines.getByRole('button', { name: 'Save line items' }).click()
    await expect(lines).toBeHidden()

    const job = jobPage(page)
    // The page is not reloaded after any of the three saves, so all these values must arrive on
    // the job that is already open.
    for (const text of ['Cleo Marsh-Lee', '(619) 555-0999', '77 Pier Road', '2023 Kia Sorento', '4:00 PM', '$150.00']) {
      await expect(job).toContainText(text)
    }
    await expect(job.getByRole('textbox', { name: 'Notes' })).toHaveValue('Ring twice')
  })

  test('a job given to somebody else leaves the phone', async ({ page }) => {
    await edit(page, 'Reassign Technician')
    const people = sheet(page, 'Reassign Technician')
    // The check mark shows who is on the job now. Here that is the person signed in, so choosing
    // somebody else takes the job off this phone.
    await expect(people.getByRole('button', { name: /Bea Sandoval ✓/ })).toBeVisible()
    await people.getByRole('searchbox').fill('zz')
    await expect(people.getByText('No employees found.')).toBeVisible()
    await people.getByRole('searchbox').fill('hugo')
    await people.getByRole('button', { name: /Hugo Mercer/ }).click()
    await expect(page.getByText('Assigned to Hugo Mercer')).toBeVisible()
    await expect(page.getByRole('dialog')).toContainText('You are no longer on this job.')
    await page.getByRole('button', { name: 'Back', exact: true }).click()
    await expect(page.locator(`[data-job-id="${HARBOR_JOB.next}"]`)).toHaveCount(0)
  })
})

test('reassigning a job takes it from those whom the sheet showed, not from a person who was added since', async ({
  page,
  owner,
}) => {
  const Technician = { jobs: { view: true, update: true }, misc: { assigned_only: true } }
  await owner.from('business_settings').update({ role_prefs: { Technician } }).eq('business_id', 'demo').throwOnError()
  await openTeamApp(page)
  await jobCard(page, 'Siobhán').click()
  await edit(page, 'Reassign Technician')
  const people = sheet(page, 'Reassign Technician')
  await expect(people.getByRole('button', { name: /✓/ })).toHaveCount(2)
  await page.waitForLoadState('networkidle')
  // From here on the page can't read jobs again, so the sheet goes on showing the two people it
  // knew. A call under `/rest/v1/rpc/` doesn't match the pattern and still gets through.
  await page.route(/rest\/v1\/jobs/, (route) => route.abort())
  // `p_add` adds one person to the crew, while `p_people`, used elsewhere, names the whole crew.
  const added = { p_job: JOB.todayInProgress, p_add: [EMPLOYEE.contractor] }
  await owner.rpc('job_assign', added).throwOnError()
  await people.getByRole('searchbox').fill('marcus')
  await people.getByRole('button', { name: /Marcus Bell/ }).click()
  await expect(people).toBeHidden()
  const { data } = await owner.from('jobs').select('assigned_employee_ids').eq('id', JOB.todayInProgress).single()
  // Two people were on the sheet, a contractor joined unseen, and the manager was chosen. The two
  // give way to the manager, and the contractor stays because the sheet never showed them.
  expect(data).toEqual({ assigned_employee_ids: [EMPLOYEE.contractor, EMPLOYEE.manager] })
})

test('a name that is corrected goes to whom it was typed for, also when the job is another customer’s by then', async ({
  page,
  owner,
}) => {
  const Technician = { jobs: { view: true, update: true }, customers: { view: true, update: true } }
  await owner.from('business_settings').update({ role_prefs: { Technician } }).eq('business_id', 'demo').throwOnError()
  const when = { status: 'Confirmed', service_date: today(), service_time: '6:00 PM' }
  const row = { id: crypto.randomUUID(), customer_id: CUSTOMER.ruth, assigned_employee_ids: [EMPLOYEE.tech], ...when }
  await owner.from('jobs').insert(row).throwOnError()
  // Sorted by id, so the two names come back in the same order each time: the second customer's
  // first, then the name of the one being edited.
  const names = async () => {
    const { data } = await owner
      .from('customers')
      .select('last_name')
      .in('id', [CUSTOMER.ruth, CUSTOMER.walt])
      .order('id')
    return data?.map(({ last_name }) => last_name)
  }
  await openTeamApp(page)
  await jobCard(page, 'Ruth').click()
  await edit(page, 'Edit Customer')
  const customer = sheet(page, 'Edit Customer')
  await customer.getByLabel('Last Name').fill('Lindgren')
  const [walt] = (await names())!
  // The job moves to another customer while the corrected name stands typed but unsaved. The page
  // behind the sheet must show the new customer before Save is pressed, or the conflict wouldn't
  // be tested.
  await owner.from('jobs').update({ customer_id: CUSTOMER.walt }).eq('id', row.id).throwOnError()
  await expect(jobPage(page)).toContainText('Walt')
  await customer.getByRole('button', { name: 'Save' }).click()
  await expect(customer).toBeHidden()
  // The correction lands on the customer for whom the sheet was opened, and the job's new customer
  // keeps the old name.
  expect(await names()).toEqual([walt, 'Lindgren'])
})

test('a job from before lines existed gets its price, then a service from the fixed catalog', async ({
  page,
  owner,
}) => {
  const { data: settings } = await owner.from('business_settings').select('role_prefs').eq('business_id', 'demo')
  const Technician = { jobs: { view: true, update: true }, misc: { pricing: true, assigned_only: true } }
  // Copies the other roles from the stored settings and replaces only the technician's, since the
  // update writes the whole column.
  const role_prefs = { ...(settings?.[0]?.role_prefs as object), Technician }
  expect((await owner.from('business_settings').update({ role_prefs }).eq('business_id', 'demo')).error).toBeNull()
  const people = { assigned_to: EMPLOYEE.tech, assigned_employee_ids: [EMPLOYEE.tech] }
  // An older kind of job: category, package and subtotal stand on the job itself, and no lines are
  // added to it.
  const old = { customer_id: CUSTOMER.owen, category: 'Full Detail', package: 'Essential Detail', subtotal: 200 }
  const when = { status: 'Confirmed', service_date: today(), service_time: '1:00 PM' }
  const { data, error } = await owner
    .from('jobs')
    .insert({ ...old, ...when, ...people })
    .select('id')
  expect(error).toBeNull()
  const stored = async () => {
    const columns = 'total,price_override,price_override_reason,job_items(name,sort)'
    return (await owner.from('jobs').select(columns).eq('id', data![0]!.id)).data?.[0]
  }

  await openTeamApp(page)
  await jobCard(page, 'Owen').click()
  await edit(page, 'Edit Price')
  const price = sheet(page, 'Edit Price')
  // Zero is refused as an override, so a price can't be wiped out by accident; the sheet stays
  // open for a proper one.
  await price.getByLabel('Override Price').fill('0')
  await price.getByRole('button', { name: 'Save' }).click()
  await expect(price.getByText('Please enter a valid override price.')).toBeVisible()
  await price.getByLabel('Override Price').fill('175.50')
  await choose(price.getByLabel('Reason'), 'Other')
  await price.getByLabel('Please specify').fill('Neighbour')
  await price.getByRole('button', { name: 'Save' }).click()
  await expect(jobPage(page)).toContainText('Overridden — Neighbour')
  expect(await stored()).toMatchObject({ price_override: 175.5, total: 175.5 })

  await edit(page, 'Edit Service')
  const service = sheet(page, 'Edit Service')
  await service.getByRole('radio', { name: 'Interior Only' }).click()
  const jobs = '**/rest/v1/jobs?*'
  // The order matters: `fetch` passes the save on to the server first, and only then is the answer
  // dropped. The job may therefore be saved while the page sees a failure, and with reads of jobs
  // aborted it can't look it up.
  const loseAnswer = async (route: Route) => {
    await route.fetch()
    await page.route(jobs, (read) => read.abort())
    await route.abort()
  }
  // The handler takes the first two calls and then steps aside, so a later save gets its answer.
  await page.route('**/rpc/job_save_items', loseAnswer, { times: 2 })
  await expect(service).toContainText('Total set by hand')
  await service.getByRole('button', { name: 'Save' }).click()
  // The job carries a total set by hand, 175.50, so a new service raises the question which price
  // counts. Taking the new one clears the override, which is why null is expected at the end.
  await page.getByRole('alertdialog').getByRole('button', { name: 'Use the new one' }).click()
  await expect(service.getByText('No answer. It may have been saved.')).toBeVisible()
  // Without a handler as second argument this removes every route for the pattern, even if
  // `loseAnswer` has added it twice.
  await page.unroute(jobs)
  // The selection changes between the unanswered save and the next one. The second save therefore
  // has to store the lines as they are now and not repeat the first.
  await service.getByRole('switch', { name: 'Machine Wax' }).click()
  await service.getByRole('button', { name: 'Save' }).click()
  await expect(service).toBeHidden()
  await expect(jobPage(page)).toContainText('Machine Wax')
  // The service comes first with sort 0 and the extra follows with 1. `arrayContaining` ignores
  // the order of the rows read, so the order is checked through `sort`.
  expect(await stored()).toMatchObject({
    price_override: null,
    job_items: expect.arrayContaining([
      { name: 'Interior Only', sort: 0 },
      { name: 'Machine Wax', sort: 1 },
    ]),
  })
})
