import { CUSTOMER, JOB } from '../backend/seed/ids.ts'
import { openConversation, openJob } from './console.ts'
import { expect, listening, type Page, signIn, test } from './fixtures.ts'
import { goToOwn, openTeamApp } from './team.ts'

/** Whoever works without a mouse goes on where they were, though the button that they pressed is gone or has no use any more. */

async function pressFocused(page: Page, name: string): Promise<void> {
  await page.getByRole('button', { name, exact: true }).last().focus()
  await page.keyboard.press('Enter')
}

const focused = (page: Page) => page.locator(':focus:enabled')

test('after a payment in full', async ({ page }) => {
  await signIn(page, 'owner')
  await openJob(page, JOB.todayConfirmed)
  await pressFocused(page, 'Collect Payment')
  const sheet = page.getByRole('dialog', { name: 'Collect Payment' })
  await sheet.getByRole('radio', { name: 'Cash' }).click()
  await pressFocused(page, 'Record Payment')
  await expect(page.getByRole('button', { name: 'Paid in full' })).toBeDisabled()
  await expect(page.getByRole('dialog').locator(focused(page))).toHaveCount(1)
})

test('after a text', async ({ page }) => {
  await signIn(page, 'owner')
  await openConversation(page, CUSTOMER.victor)
  await page.getByRole('textbox', { name: 'Message' }).fill('See you at nine')
  await pressFocused(page, 'Send')
  await expect(page.getByRole('textbox', { name: 'Message' })).toHaveValue('')
  await expect(page.getByRole('textbox', { name: 'Message' })).toBeFocused()
})

test('after a request became a job', async ({ page }) => {
  await signIn(page, 'owner')
  const requests = page.getByRole('article', { name: /^Request from/ })
  for (const left of [1, 0]) {
    await pressFocused(page, 'Convert to Job')
    await expect(requests).toHaveCount(left)
    await expect(page.getByRole('main').locator(':focus')).toHaveCount(1)
  }
})

test('in notes that a colleague adds to', async ({ page, owner }) => {
  const hears = listening(page, 'tovrena-records')
  await signIn(page, 'owner')
  await hears
  await openJob(page, JOB.todayConfirmed)
  const notes = page.getByLabel('Internal notes')
  await notes.fill('Gate code 447')
  await expect(page.getByText('Saved', { exact: true })).toBeVisible()
  const both = 'Gate code 447\nKey under mat.'
  await owner.from('jobs').update({ notes: both }).eq('id', JOB.todayConfirmed).throwOnError()
  await expect(notes).toHaveValue(both)
  await page.keyboard.type('1')
  await expect(notes).toHaveValue('Gate code 4471\nKey under mat.')
})

test('after another try to read the own pay', async ({ page }) => {
  await openTeamApp(page)
  const reports = '**/rest/v1/pay_reports*'
  await page.route(reports, (route) => route.abort())
  await goToOwn(page, 'My pay')
  const again = page.getByRole('button', { name: 'Try again' })
  await again.press('Enter')
  await expect(again).toBeFocused()
  await page.unroute(reports)
  await again.press('Enter')
  await expect(again).toBeHidden()
  await expect(page.getByRole('main').locator(focused(page))).toHaveCount(1)
})
