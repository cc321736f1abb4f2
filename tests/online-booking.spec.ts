/*
 * Sets up online booking and the Square account through the settings and checks the effect where
 * it counts. Booking rules are typed wrongly, corrected and saved, and then tried with real
 * booking requests. The card test connects and disconnects the account within one loaded page and
 * opens the payment sheet in between, so a stale connection would show. The last test makes sure
 * that an unused token does not outlive its pane.
 */
import { JOB } from '../backend/seed/ids.ts'
import { request } from './booking-request.ts'
import { openJob, openPane } from './console.ts'
import { choose, expect, type Page, signIn, test } from './fixtures.ts'

/** What a new business needs before customers book and pay online: its rules, and its account for cards. */

const pane = (page: Page) => page.getByRole('tabpanel', { name: 'Online booking' })
const save = (page: Page) => page.getByRole('button', { name: 'Save online booking' }).click()

async function openBooking(page: Page): Promise<void> {
  await openPane(page, 'Calendar')
  await page.getByRole('tab', { name: 'Online booking' }).click()
  await expect(pane(page)).toBeVisible()
}

test('what customers may book is decided here and holds on the booking page', async ({ page, local, owner }) => {
  await signIn(page, 'owner')
  await openBooking(page)
  await pane(page).getByLabel('Tue', { exact: true }).uncheck()
  await pane(page).getByLabel('10:00 AM').uncheck()
  // 500 lies outside 0 to 100, so this save is refused with a message and the two boxes unchecked
  // above are not stored yet.
  await pane(page).getByLabel('Deposit (%)').fill('500')
  await save(page)
  await expect(pane(page).getByText('Enter a percentage from 0 to 100.')).toBeVisible()
  await pane(page).getByLabel('Deposit (%)').fill('50')
  const notice = pane(page).getByLabel('Cancellation notice (hours)')
  // The letter makes this no whole number. The save is refused again and focus goes to the field
  // at fault.
  await notice.fill('48h')
  await save(page)
  await expect(notice).toBeFocused()
  await notice.fill('48')
  const most = pane(page).getByLabel('Jobs at one time (all places)')
  await most.fill('51')
  await save(page)
  await expect(most).toBeFocused()
  // One above the limit of 50. The count of one shows that just a single field complains.
  await expect(pane(page).getByText('Enter a whole number from 1 to 50')).toHaveCount(1)
  // An empty field is allowed here: the save further down goes through with it.
  await most.fill('')

  // The way to a shop and back takes nothing that was typed.
  await pane(page).getByRole('button', { name: 'Edit Main Street Shop in Shops' }).click()
  await expect(page.locator('#settab-shops')).toBeVisible()
  await page.getByRole('button', { name: 'Back to Preferences' }).click()
  await page.locator('[data-key="calendar"]').click()
  // No save has succeeded so far, so the unchecked day can only come from what the page kept while
  // the shop was open.
  await expect(pane(page).getByLabel('Tue', { exact: true })).not.toBeChecked()
  await save(page)
  await expect(pane(page).getByText('Saved ✓')).toBeVisible()

  // A Tuesday, then a Wednesday.
  const book = (more: object) => local('booking', request('Rosa Lindgren', more))
  await expect(book({})).rejects.toThrow('No bookings are taken for a Tuesday.')
  // The day is now open, which leaves the time as the reason for the refusal. The next request
  // changes the time as well and is accepted.
  await expect(book({ service_date: '2031-05-07' })).rejects.toThrow('This time is not offered.')
  const { bookingId } = (await book({ service_date: '2031-05-07', service_time: '1:00 PM' })) as { bookingId: string }
  const { data } = await owner.from('bookings').select('total,deposit').eq('id', bookingId).single().throwOnError()
  // Half the total, rounded to the cent: 301.25 times 50 is 15062.5, rounded to 15063, which gives
  // 150.63.
  expect(data.deposit).toBe(Math.round(data.total * 50) / 100)
})

test('cards are taken for as long as the Square account is connected', async ({ page }) => {
  const square = page.locator('#settab-payments')
  const disconnect = async () => {
    await square.getByRole('button', { name: 'Disconnect Square' }).click()
    // The question must name the open invoices that can no longer be paid online. The pattern
    // leaves their number open.
    await expect(page.getByRole('alertdialog')).toContainText(/can't pay \d+ open invoices online then: INV-/)
    await page.getByRole('alertdialog').getByRole('button', { name: 'Disconnect' }).click()
    await expect(square).toContainText('Not connected. Customers can still book')
  }
  const sheet = page.getByRole('dialog', { name: 'Collect Payment' })
  /** In the same page: nothing is loaded anew. */
  const payByCard = async () => {
    await openJob(page, JOB.dayOne)
    await page.getByRole('button', { name: 'Collect Payment' }).click()
    await sheet.getByRole('radio', { name: 'Square', exact: true }).click()
  }
  const backToPayments = async () => {
    // Two layers are open at this point, the payment sheet over the job, and each Escape closes
    // one.
    await page.keyboard.press('Escape')
    await page.keyboard.press('Escape')
    await openPane(page, 'Payments')
  }

  await signIn(page, 'owner')
  await openPane(page, 'Payments')
  await expect(square).toContainText('Location Port Ellery')
  await disconnect()
  await payByCard()
  await expect(sheet).toContainText("Square isn't connected yet")
  await backToPayments()

  const token = square.getByLabel('Access token', { exact: true })
  const connect = () => square.getByRole('button', { name: 'Connect Square' }).click()
  await square.getByRole('radio', { name: 'Sandbox (test)' }).click()
  await square.getByLabel('Application ID').fill('sandbox-sq0idb-new')
  // The token is still empty, so connecting only moves focus to it. The refused token below must
  // bring focus back to the same field and describe the error there.
  await connect()
  await expect(token).toBeFocused()
  await token.fill('bad')
  await connect()
  await expect(token).toHaveAccessibleDescription('Square did not accept this access token.')
  await expect(token).toBeFocused()

  await token.fill('two-locations')
  // This token belongs to an account with more than one location, so the first click only leads to
  // the choice. The second click connects with the chosen one.
  await connect()
  await choose(square.getByLabel('Location', { exact: true }), 'Second location')
  await connect()
  // Only the last four characters of the token are shown: two-locations ends in ions. The next
  // line checks that the full token is nowhere in the page's markup.
  await expect(square).toContainText('Sandbox (test cards only) · Location Second location · token …ions')
  expect(await page.content()).not.toContain('two-locations')

  // The sheet that refused cards before must now take one without a reload.
  await payByCard()
  await sheet.getByLabel('Card number').fill('4111 1111 1111 1111')
  await sheet.getByRole('button', { name: 'Charge with Square' }).click()
  await expect(page.getByText(/^Charged .* with Square\.$/)).toBeVisible()
  await backToPayments()
  await disconnect()
})

test('a token that was typed and not used is gone with its pane', async ({ page }) => {
  await signIn(page, 'harbor.owner')
  await openPane(page, 'Payments')
  const token = page.getByLabel('Access token', { exact: true })
  await token.fill('secret')
  // The handle holds on to this very input after the pane is gone, where a locator would search
  // the page again. That way the old field itself can be shown to be empty.
  const field = await token.elementHandle()
  await page.getByRole('button', { name: 'Calendar', exact: true }).first().click()
  expect(await field?.inputValue()).toBe('')
})
