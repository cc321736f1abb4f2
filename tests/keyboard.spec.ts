import type { Locator } from '@playwright/test'
import { CUSTOMER, JOB } from '../backend/seed/ids.ts'
import { openConversation, openJob } from './console.ts'
import { expect, fillSignIn, listening, type Page, signIn, test } from './fixtures.ts'
import { goToOwn, openTeamApp } from './team.ts'

/** Whoever works without a mouse goes on where they were, though the button that they pressed is gone or has no use any more. */

async function pressFocused(page: Page, name: string): Promise<void> {
  await page.getByRole('button', { name, exact: true }).last().focus()
  await page.keyboard.press('Enter')
}

const focused = (page: Page) => page.locator(':focus:enabled')

/** Presses a key until the control has the focus, and answers how often that was. */
async function pressUntil(page: Page, key: string, control: Locator): Promise<number> {
  for (let presses = 1; presses <= 30; presses++) {
    await page.keyboard.press(key)
    if (await control.evaluate((element) => element === document.activeElement)) return presses
  }
  throw new Error(`30 times ${key} did not lead there.`)
}

test('a payment on a job of today takes a few keys', async ({ page }) => {
  await signIn(page, 'owner')
  const job = page.getByRole('button', { name: /^#\d+ .*, Victor Salas$/ })
  await expect(job).toBeVisible()
  let keys = await pressUntil(page, 'Tab', page.getByRole('link', { name: 'Skip to the list' }))
  await page.keyboard.press('Enter')
  keys += await pressUntil(page, 'ArrowDown', job)
  await page.keyboard.press('Enter')
  keys += await pressUntil(page, 'Tab', page.getByRole('button', { name: 'Collect Payment' }))
  await page.keyboard.press('Enter')
  const sheet = page.getByRole('dialog', { name: 'Collect Payment' })
  await expect(sheet).toBeFocused()
  keys += await pressUntil(page, 'Tab', sheet.getByRole('radio', { name: 'Square' }))
  keys += await pressUntil(page, 'ArrowRight', sheet.getByRole('radio', { name: 'Cash' }))
  keys += await pressUntil(page, 'Tab', sheet.getByRole('button', { name: 'Record Payment' }))
  await page.keyboard.press('Enter')
  await expect(page.getByText(/^Payment of \$[\d.,]+ synced/)).toBeVisible()
  expect(keys).toBeLessThan(30)
})

test('a changed price is saved from its field, and whoever leaves before is asked', async ({ page, owner }) => {
  await signIn(page, 'owner')
  const open = (name: string) => page.getByRole('button', { name, exact: true }).first().click()
  await open('Products & Services')
  const detail = page.getByRole('region', { name: 'Essential Detail' })
  await detail.getByRole('heading').click()
  const price = detail.getByLabel('Price Small Trucks')
  await price.fill('333')
  await open('Calendar')
  await page.getByRole('button', { name: 'Keep editing' }).click()
  await expect(price).toBeVisible()
  await page.goBack()
  await page.getByRole('button', { name: 'Keep editing' }).click()
  await price.press('Enter')
  await expect(page.getByText('Products & Services saved')).toBeVisible()
  await expect(price).toBeFocused()
  const { data } = await owner.from('business_services').select('vehicle_type').eq('price', 333)
  expect(data).toEqual([{ vehicle_type: 'Small Trucks' }])
  await open('Calendar')
  await expect(price).toBeHidden()
})

test('whoever signs in goes on in the page, and hears whom Enter chose', async ({ page, owner }) => {
  await owner.from('customers').insert({ business_id: 'demo', full_name: 'Noah Whitfield' }).throwOnError()
  await page.goto('/admin/?b=demo')
  await fillSignIn(page, 'owner')
  await expect(page.locator('#content')).toBeFocused()
  await page.getByRole('button', { name: 'Create new' }).click()
  await page.getByRole('menuitem', { name: 'Event' }).click()
  await page.getByRole('radio', { name: 'Consultation' }).click()
  await page.getByRole('dialog').getByLabel('Customer').fill('whitfield')
  await page.keyboard.press('Enter')
  await expect(page.getByText(/^2 customers match\. Chosen: No\w+ Whitfield/)).toBeVisible()
})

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
