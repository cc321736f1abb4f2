/*
 * Follows a business with nothing set up from its first sign-in to its first job. The checklist
 * leads through four steps, and each is saved in the browser before the next begins, since the
 * counter and finally the vanishing list depend on it. The catalog made on the way then serves a
 * booking request from outside, which is turned into a job. The stored rows are read through a
 * client of the same owner, so page and database are compared for one business.
 */
import { addDays, weekdayOf } from '../src/shared/rules/time/days.ts'
import { request } from './booking-request.ts'
import { today } from './days.ts'
import { expect, signIn, test, typeInNext } from './fixtures.ts'
import { clientOf } from './owner-client.ts'

test('a new business sets itself up from its checklist and turns its first booking into a priced job', async ({
  page,
  local,
  server,
}) => {
  await signIn(page, 'fresh.owner')
  const checklist = page.getByRole('region', { name: /^Complete your setup/ })
  // The checklist is on the calendar page and every step leads away from it, so each call goes
  // back there first.
  const go = async (step: string) => {
    await page.getByRole('button', { name: 'Calendar', exact: true }).first().click()
    await checklist.getByRole('button', { name: `Go: ${step}` }).click()
  }
  await expect(checklist).toContainText('(0/4)')
  // The size is kept because the narrow one is only for a look at the compact button. The
  // remaining steps run at the original size, where that button must be hidden again.
  const desktop = page.viewportSize()!
  await page.setViewportSize({ width: 390, height: 844 })
  await expect(page.getByRole('button', { name: 'Setup 0/4' })).toBeInViewport({ ratio: 1 })
  await page.setViewportSize(desktop)
  await expect(page.getByRole('button', { name: 'Setup 0/4' })).toBeHidden()

  await go('Branding')
  await page.getByLabel('Accent Color').last().fill('#2fb36f')
  await page.getByRole('button', { name: 'Save & Apply Branding' }).click()
  await expect(page.getByText('Saved & applied ✓')).toBeVisible()

  await go('Services')
  await page.getByRole('button', { name: 'Add category' }).click()
  await typeInNext(page, 'Washes')
  await page
    .getByRole('region', { name: 'Category Washes', exact: true })
    .getByRole('button', { name: 'Add package' })
    .click()
  await typeInNext(page, 'Hand Wash')
  const wash = page.getByRole('region', { name: 'Hand Wash', exact: true })
  await wash.getByLabel('Vehicle type').fill('Car')
  await wash.getByLabel('Price Car').fill('80')
  // What is typed next names the type, and does not end in the price.
  await wash.getByRole('button', { name: 'Add vehicle price' }).click()
  await expect(wash.getByLabel('Vehicle type').last()).toBeFocused()
  // The second price row was only added to see where the focus goes. It is taken out, so the
  // catalog is saved with the one price of $80.
  await wash.getByRole('button', { name: 'Remove the vehicle price' }).click()
  await page.getByRole('button', { name: 'Save catalog' }).click()
  await expect(page.getByText('Products & Services saved')).toBeVisible()

  await go('Availability')
  await page.getByLabel('10:00 AM').check()
  await page.getByRole('button', { name: 'Save online booking' }).click()
  await expect(page.getByText('Saved ✓')).toBeVisible()
  await page.getByRole('button', { name: 'Calendar', exact: true }).first().click()
  await expect(checklist).toContainText('(3/4)')

  await go('Payments')
  await page.getByRole('radio', { name: 'Sandbox (test)' }).click()
  await page.getByLabel('Application ID').fill('sandbox-sq0idb-fresh')
  await page.getByLabel('Access token', { exact: true }).fill('fresh-token')
  await page.getByRole('button', { name: 'Connect Square' }).click()
  await expect(page.getByText('Saved ✓')).toBeVisible()
  await page.getByRole('button', { name: 'Calendar', exact: true }).first().click()
  await expect(checklist).toHaveCount(0)

  const owner = await clientOf(server.url, 'fresh.owner', 'fresh')
  // `single` fails unless there is exactly one row, so this also shows that the client sees the
  // settings of one business and no other.
  const { data: settings } = await owner.from('business_settings').select('setup_complete').single().throwOnError()
  expect(settings).toEqual({ setup_complete: true })

  // The service got its id when the catalog was saved, so it has to be read back before a booking
  // can refer to it.
  const { data: service } = await owner.from('business_services').select('id').single<{ id: string }>().throwOnError()
  const name = 'Paula Whitfield'
  // A day of next week that is offered.
  const service_date = addDays(today(), weekdayOf(today()) === 0 ? 6 : 7)
  await local(
    'booking',
    request(name, { businessId: 'fresh', service_id: service.id, vehicle_type: 'Car', service_date }),
  )
  const card = page.getByRole('article', { name: `Request from ${name}` })
  await card.getByRole('button', { name: 'Convert to Job' }).click()
  await expect(page.getByText(/Job #\d+ created from booking\./)).toBeVisible()
  // The booking is for next week, so its card is not in the period shown at first.
  await page.getByRole('button', { name: 'Next period' }).click()
  await expect(page.locator('#view-calendar').getByRole('article').filter({ hasText: name })).toContainText(
    '$60.00 due',
  )
  // The total of 80 comes from the price typed into the catalog, and 60 of it is still due, as the
  // card says. `single` also proves that the request became one job and not two.
  const { data: job } = await owner.from('jobs').select('total,balance_due,job_items(name)').single().throwOnError()
  expect(job).toEqual({ total: 80, balance_due: 60, job_items: [{ name: 'Hand Wash' }] })
})
