import { addDays, weekStartOf } from '../src/shared/rules/days.ts'
import { openTeamSchedule } from './console.ts'
import { today } from './days.ts'
import { expect, type Page, signIn, test } from './fixtures.ts'

const sheetOf = (page: Page) => page.getByRole('dialog', { name: 'New job' })

async function addService(page: Page, name: string | RegExp): Promise<void> {
  await sheetOf(page).getByRole('button', { name: 'Add service' }).click()
  await page.getByRole('dialog', { name: 'Add service' }).getByRole('button', { name }).click()
}

async function startFromAddButton(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Add', exact: true }).click()
  await page.getByText('Quote / Job').click()
}

test('an empty cell of the team schedule becomes a job', async ({ page, owner }) => {
  const saturday = addDays(weekStartOf(today(), 'mon'), 5)
  // A known free cell, whatever the seeded week looks like.
  const { data: cody } = await owner.from('employees').select('id').eq('last_name', 'Lane').single()
  await owner
    .from('jobs')
    .update({ service_date: addDays(today(), 200) })
    .eq('service_date', saturday)
    .select('id')
  await signIn(page, 'owner')
  await openTeamSchedule(page)
  await page.getByRole('button', { name: /^New job for Cody Lane on Saturday/ }).click()

  const sheet = sheetOf(page)
  await expect(sheet.getByLabel('Start date')).toHaveValue(saturday)
  await sheet.getByRole('button', { name: 'Save job' }).click()
  await expect(sheet.getByText('Choose a customer.')).toBeVisible()
  await sheet.getByLabel('Customer').fill('siobh')
  await sheet.getByRole('button', { name: /Siobhán O'Keefe/ }).click()
  await addService(page, /^Fleet Wash/)
  await addService(page, /^Child Seat Cleaning/)
  await expect(sheet.getByRole('status')).toContainText('$124.00')
  await sheet.getByLabel('Price for Fleet Wash').fill('100')
  await expect(sheet.getByRole('status')).toContainText('$135.00')
  await sheet.getByLabel('Start time').selectOption('2:00 PM')
  await sheet.getByRole('button', { name: 'Save job' }).dblclick()

  await expect(page.getByText(/^Job #\d+ created$/)).toBeVisible()
  await expect(sheet).toBeHidden()
  await expect(page.getByRole('dialog')).toContainText("Siobhán O'Keefe")
  await expect(page.getByRole('dialog')).toContainText('Fleet Wash')
  const { data: made } = await owner.from('jobs').select('status,assigned_to,subtotal').eq('service_date', saturday)
  expect(made).toEqual([{ status: 'Confirmed', assigned_to: cody!.id, subtotal: 100 }])

  await page.reload()
  await page.getByRole('button', { name: 'Calendar', exact: true }).click()
  const card = page.getByRole('article').filter({ hasText: 'Fleet Wash' }).filter({ hasText: 'Siobhán' })
  // On a Sunday that Saturday is folded away with the days before.
  const earlier = page.locator('summary', { hasText: 'Earlier this week' })
  await expect(card.or(earlier).first()).toBeVisible()
  if (!(await card.isVisible())) await earlier.click()
  await expect(card).toBeVisible()
  await openTeamSchedule(page)
  const row = page.getByRole('row').filter({ has: page.getByRole('rowheader', { name: 'Cody Lane' }) })
  await expect(row.getByRole('button', { name: "2:00 PM — Siobhán O'Keefe" })).toBeVisible()
})

test('on a phone, a new customer with a typed vehicle gets a job; a save that breaks off leaves none', async ({
  page,
  local,
  owner,
}) => {
  await page.setViewportSize({ width: 390, height: 844 })
  await signIn(page, 'manager')
  await startFromAddButton(page)
  const sheet = sheetOf(page)
  await sheet.getByLabel('Customer').fill('Nadia Brandt')
  await sheet.getByRole('button', { name: 'New customer' }).click()
  await expect(sheet.getByLabel('Name', { exact: true })).toHaveValue('Nadia Brandt')
  await sheet.getByLabel('Phone').fill('7325550177')
  await sheet.getByLabel('Vehicle', { exact: true }).fill('2021 Honda Civic')
  await addService(page, /^Essential Detail/)
  // The price is that of the vehicle's type.
  await expect(sheet.getByLabel('Price for Essential Detail')).toHaveValue('')
  await sheet.getByLabel('Type', { exact: true }).selectOption({ index: 1 })
  await expect(sheet.getByLabel('Price for Essential Detail')).not.toHaveValue('')
  await sheet.getByLabel('Service address').fill('12 Harbor Road, Red Bank, NJ')

  const countJobs = async () => (await owner.from('jobs').select('id', { count: 'exact', head: true })).count
  const before = await countJobs()
  await local('switches', { 'rpc:job_save_items': '500' })
  await sheet.getByRole('button', { name: 'Save job' }).click()
  await expect(sheet.getByText(/^Couldn't save the services:/)).toBeVisible()
  expect(await countJobs()).toBe(before)
  await expect(sheet.getByText('Nadia Brandt')).toBeVisible()

  // Written, but the answer is lost: the next try must not make a second one.
  await local('switches', { 'rpc:job_discard_new': '500' })
  await page.route(
    /rest\/v1\/jobs/,
    async (route) => {
      await route.fetch()
      await route.abort()
    },
    { times: 1 },
  )
  await sheet.getByRole('button', { name: 'Save job' }).click()
  await expect(sheet.getByText(/^Couldn't save the job:/)).toBeVisible()
  await sheet.getByRole('button', { name: 'Save job' }).click()
  await expect(page.getByText(/^Job #\d+ created$/)).toBeVisible()
  expect(await countJobs()).toBe(before! + 1)
  const { data } = await owner.from('customers').select('phone,address,vehicles(model)').eq('full_name', 'Nadia Brandt')
  expect(data).toEqual([
    { phone: '(732) 555-0177', address: '12 Harbor Road, Red Bank, NJ', vehicles: [{ model: 'Honda Civic' }] },
  ])
})
