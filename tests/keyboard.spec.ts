/*
 * Works through the owner's console and the Team app largely by keyboard and checks where the
 * focus is after each kind of action. Two helpers carry this: one presses a named button through
 * the focus, the other repeats a key until a control is reached and returns the number of presses.
 * Some tests add those numbers up and hold them under a limit, so an extra tab stop can fail them.
 * Others change records through the owner's database client, either to prepare a case or to act as
 * a colleague.
 */
import type { Locator } from '@playwright/test'
import { CUSTOMER, JOB } from '../backend/seed/ids.ts'
import { dateOfDay, datePlusDays, dayOfDate, MONTHS } from '../src/shared/rules/time/days.ts'
import { openConversation, openJob } from './console.ts'
import { today } from './days.ts'
import { expect, fillSignIn, listening, type Page, signIn, test, typeInNext } from './fixtures.ts'
import { goToOwn, openTeamApp } from './team.ts'

/** Whoever works without a mouse goes on where they were, though the button that they pressed is gone or has no use any more. */

async function pressFocused(page: Page, name: string): Promise<void> {
  // Takes the last button of that name in document order. It is focused and not clicked, so that
  // Enter acts from the same place as it would for someone without a mouse.
  await page.getByRole('button', { name, exact: true }).last().focus()
  await page.keyboard.press('Enter')
}

/**
 * A button that was disabled while it had the focus does not count, and neither does the page
 * body, because :enabled matches form controls that can be used.
 */
const focused = (page: Page) => page.locator(':focus:enabled')

/** Presses a key until the control has the focus, and answers how often that was. */
async function pressUntil(page: Page, key: string, control: Locator): Promise<number> {
  // The key goes down before the check, so the answer is at least 1, even if the control had the
  // focus at the start. A control that is third in line gives 3.
  for (let presses = 1; presses <= 30; presses++) {
    await page.keyboard.press(key)
    if (await control.evaluate((element) => element === document.activeElement)) return presses
  }
  throw new Error(`30 times ${key} did not lead there.`)
}

test('a payment on a job of today takes a few keys', async ({ page }) => {
  await signIn(page, 'owner')
  const job = page.getByRole('button', { name: /^#\d+ Ceramic Coating, Victor Salas$/ })
  await expect(job).toBeVisible()
  // The sum counts the steps between controls; the Enter presses are left out. One call may use up
  // to 30 presses, but here the whole way has to stay below 30.
  let keys = await pressUntil(page, 'Tab', page.getByRole('link', { name: 'Skip to the list' }))
  await page.keyboard.press('Enter')
  keys += await pressUntil(page, 'ArrowDown', job)
  await page.keyboard.press('Enter')
  keys += await pressUntil(page, 'Tab', page.getByRole('button', { name: 'Collect Payment' }))
  await page.keyboard.press('Enter')
  const sheet = page.getByRole('dialog', { name: 'Collect Payment' })
  // Tab must start from the sheet. Pressed earlier, it could still walk through the page behind.
  await expect(sheet).toBeFocused()
  keys += await pressUntil(page, 'Tab', sheet.getByRole('radio', { name: 'Square' }))
  // The radios are one tab stop, so arrows move inside the group and the next Tab leaves it.
  keys += await pressUntil(page, 'ArrowRight', sheet.getByRole('radio', { name: 'Cash' }))
  keys += await pressUntil(page, 'Tab', sheet.getByRole('button', { name: 'Record Payment' }))
  await page.keyboard.press('Enter')
  await expect(page.getByText(/^Payment of \$[\d.,]+ synced/)).toBeVisible()
  expect(keys).toBeLessThan(30)
})

test('a view that is opened from a menu goes on at its heading, and its list is one stop', async ({ page }) => {
  await signIn(page, 'owner')
  const entry = (name: string) => page.getByRole('navigation').getByRole('button', { name, exact: true })
  const heading = (name: string) => page.getByRole('heading', { name, exact: true, level: 1 })
  await expect(entry('Employees')).toBeVisible()
  // Past both menus, with "Create new" and what stands above the side menu in between.
  let keys = await pressUntil(page, 'Tab', entry('Employees'))
  keys += await pressUntil(page, 'ArrowDown', entry('Activity'))
  await page.keyboard.press('Enter')
  await expect(heading('Activity')).toBeFocused()
  const lines = page.getByRole('main').getByRole('listitem').getByRole('button')
  // Waits for the sixth line, because the arrow presses below need it to be there.
  await expect(lines.nth(5)).toBeVisible()
  keys += await pressUntil(page, 'Tab', lines.first())
  keys += await pressUntil(page, 'ArrowDown', lines.nth(5))
  // From the sixth line straight back to the first, without counting towards the limit.
  await page.keyboard.press('Home')
  await expect(lines.first()).toBeFocused()
  expect(keys).toBeLessThan(32)
  await page.goBack()
  await expect(heading('Calendar')).toBeFocused()
  // This one may ask before it is left.
  await entry('Products & Services').press('Enter')
  await expect(heading('Products & Services')).toBeFocused()
  // Takes the focus off the heading, so that going back is also tried from inside a field.
  await page.getByRole('searchbox').first().focus()
  await page.goBack()
  await expect(heading('Calendar')).toBeFocused()
})

test('so does a view that stands in for one that is closed to the person', async ({ page }) => {
  await signIn(page, 'manager')
  await page.getByRole('navigation').getByRole('button', { name: 'Employees', exact: true }).press('Enter')
  // Headings of hidden views may be in the page too, so the one on the screen is picked, whichever
  // view it belongs to.
  await expect(page.getByRole('main').getByRole('heading', { level: 1 }).filter({ visible: true })).toBeFocused()
})

test('a day of next month leads to its jobs', async ({ page, owner }) => {
  const now = dateOfDay(today())!
  // Day 1 of the next month and day 0 of the one after, which is the last day of the next. On 31
  // January this gives 1 February and 28 or 29 February; in December the month number runs over
  // into the new year.
  const [first, last] = [
    new Date(now.getFullYear(), now.getMonth() + 1, 1),
    new Date(now.getFullYear(), now.getMonth() + 2, 0),
  ]
  const month = MONTHS[first.getMonth()]!
  const short = month.slice(0, 3)
  // The second of the month, which is the day that the arrow keys end on below.
  const service_date = dayOfDate(datePlusDays(first, 1))
  await owner.from('jobs').insert({ title: 'Polish', service_date }).throwOnError()
  await signIn(page, 'owner')
  await page.getByRole('button', { name: 'Month', exact: true }).press('Enter')
  await page.getByRole('button', { name: 'Next period' }).press('Enter')
  // The announced range, such as "Feb 1 – Feb 28", shows that the new month is in place before Tab
  // starts looking for its days.
  await expect(
    page.locator('[aria-live]', { hasText: new RegExp(`^${short} 1 – ${short} ${last.getDate()}$`) }),
  ).toBeVisible()
  // The comma keeps day 1 from matching day 11, while further words in the label are allowed.
  const day = (date: number) => page.getByRole('button', { name: `${month} ${date}, ${first.getFullYear()}` })
  await pressUntil(page, 'Tab', day(1))
  // Down is a week and right is a day: 1 to 8, back to 1, then on to 2, where the inserted job is.
  await page.keyboard.press('ArrowDown')
  await expect(day(8)).toBeFocused()
  await page.keyboard.press('ArrowUp')
  await page.keyboard.press('ArrowRight')
  await page.keyboard.press('Enter')
  const jobs = page.getByRole('group', { name: 'Jobs and events' })
  await expect(jobs.getByRole('button').first()).toBeFocused()
})

test('whoever searches hears how many were found, and Enter chooses whom to text', async ({ page }) => {
  await signIn(page, 'owner')
  await page.getByRole('button', { name: 'Customers', exact: true }).press('Enter')
  await page.getByRole('searchbox', { name: 'Search customers' }).press('S')
  // Goes to whatever has the focus, so the letters arrive only if the field keeps it while the
  // list is filtered after the "S".
  await page.keyboard.type('alas')
  await expect(page.getByRole('status').filter({ hasText: /^Found: 1$/ })).toBeAttached()
  await page.getByRole('button', { name: 'Message Center' }).press('Enter')
  await page.getByRole('button', { name: 'Select customer' }).press('Enter')
  await typeInNext(page, 'salas')
  await page.keyboard.press('Enter')
  await expect(page.getByRole('heading', { name: 'Victor Salas' })).toBeVisible()
  await expect(page.getByRole('textbox', { name: 'Message' })).toBeFocused()
})

test('a changed price is saved from its field, and whoever leaves before is asked', async ({ page, owner }) => {
  await signIn(page, 'owner')
  const open = (name: string) => page.getByRole('button', { name, exact: true }).first().click()
  await open('Products & Services')
  const detail = page.getByRole('region', { name: 'Essential Detail' })
  await detail.getByRole('heading').click()
  const price = detail.getByLabel('Price Small Trucks')
  await price.fill('333')
  // The price is typed but not saved, so both ways out, the menu and the browser's Back, have to
  // ask first.
  await open('Calendar')
  await page.getByRole('button', { name: 'Keep editing' }).click()
  await expect(price).toBeVisible()
  await page.goBack()
  await page.getByRole('button', { name: 'Keep editing' }).click()
  await price.press('Enter')
  await expect(page.getByText('Products & Services saved')).toBeVisible()
  await expect(price).toBeFocused()
  // Exactly one row may come back, so no other service may cost 333 in the seed.
  const { data } = await owner.from('business_services').select('vehicle_type').eq('price', 333)
  expect(data).toEqual([{ vehicle_type: 'Small Trucks' }])
  // With the price saved, the same way out no longer asks.
  await open('Calendar')
  await expect(price).toBeHidden()
})

test('whoever signs in goes on in the page, and hears whom Enter chose', async ({ page, owner }) => {
  // Makes a second Whitfield beside Nora. The pattern No\w+ below fits both first names, so the
  // test does not depend on which of them Enter chooses.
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
  // The pressed button has given way to a disabled one, so the focus must have moved to another
  // control in the dialog that still works.
  await expect(page.getByRole('button', { name: 'Paid in full' })).toBeDisabled()
  await expect(page.getByRole('dialog').locator(focused(page))).toHaveCount(1)
})

test('after a text', async ({ page }) => {
  await signIn(page, 'owner')
  await openConversation(page, CUSTOMER.victor)
  await page.getByRole('textbox', { name: 'Message' }).fill('See you at nine')
  await pressFocused(page, 'Send')
  // The emptied field shows that the text was taken; only then is the focus looked at.
  await expect(page.getByRole('textbox', { name: 'Message' })).toHaveValue('')
  await expect(page.getByRole('textbox', { name: 'Message' })).toBeFocused()
})

test('after a request became a job', async ({ page }) => {
  await signIn(page, 'owner')
  const requests = page.getByRole('article', { name: /^Request from/ })
  // Expects two requests at the start. After the second there is no further one to go to, yet the
  // focus must still be somewhere in the main part. It may be on something other than a control,
  // hence the plain :focus.
  for (const left of [1, 0]) {
    await pressFocused(page, 'Convert to Job')
    await expect(requests).toHaveCount(left)
    await expect(page.getByRole('main').locator(':focus')).toHaveCount(1)
  }
})

test('in notes that a colleague adds to', async ({ page, owner }) => {
  // Begun before signing in and awaited after it, so the page is listening before the colleague's
  // change is written.
  const hears = listening(page, 'tovrena-records')
  await signIn(page, 'owner')
  await hears
  await openJob(page, JOB.todayConfirmed)
  const notes = page.getByLabel('Internal notes')
  await notes.fill('Gate code 447')
  // The own text has to be stored first, or its late save could overwrite the colleague's line.
  await expect(page.getByText('Saved', { exact: true })).toBeVisible()
  const both = 'Gate code 447\nKey under mat.'
  await owner.from('jobs').update({ notes: both }).eq('id', JOB.todayConfirmed).throwOnError()
  await expect(notes).toHaveValue(both)
  // Typed where the caret is, not into a located field. The caret stood behind "447" and must stay
  // there, giving "4471"; had it jumped to the end, the 1 would follow "mat."
  await page.keyboard.type('1')
  await expect(notes).toHaveValue('Gate code 4471\nKey under mat.')
})

test('after another try to read the own pay', async ({ page }) => {
  await openTeamApp(page)
  const reports = '**/rest/v1/pay_reports*'
  // Makes reading the reports fail until the route is lifted, so the first retry fails as well and
  // its button has to keep the focus.
  await page.route(reports, (route) => route.abort())
  await goToOwn(page, 'My pay')
  const again = page.getByRole('button', { name: 'Try again' })
  await again.press('Enter')
  await expect(again).toBeFocused()
  await page.unroute(reports)
  await again.press('Enter')
  await expect(again).toBeHidden()
  // The retry button is gone after the successful read, so another usable control must have taken
  // over the focus.
  await expect(page.getByRole('main').locator(focused(page))).toHaveCount(1)
})
