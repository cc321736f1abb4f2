/*
 * Follows the sender of a business's e-mails through the Notifications pane: a domain of its own,
 * a Resend account of its own, and the links and switches beside them. Settings are made in the
 * page, while bookings are sent to the server directly and the resulting mail is read from its
 * outbox. So the tests compare what the pane promises with what is really sent.
 */
import { openPane } from './console.ts'
import { expect, type Page, signIn, test } from './fixtures.ts'
import { clientOf } from './owner-client.ts'

/** Customers can only book, and get a mail about it, where an hour is offered. */
test.beforeEach(async ({ server }) => {
  const harbor = await clientOf(server.url, 'harbor.owner', 'harbor')
  const hours = { available_time_slots: ['9:00 AM'] }
  await harbor.from('business_settings').update(hours).eq('business_id', 'harbor').throwOnError()
})

const preview = (page: Page) => page.locator('#set-sender-preview')
const save = (page: Page) => page.getByRole('button', { name: 'Save Notification Settings' }).click()

test('e-mails go out from the own domain once its check succeeds, until it is removed', async ({ page, local }) => {
  // Emptying the outbox first makes the mail that is read the one of this booking. If none was
  // sent, reading its payload throws and the test fails.
  const sender = async () => {
    await local('outbox', undefined, 'DELETE')
    await local('booking', { businessId: 'harbor', full_name: 'Ida Brandt', email: 'ida@example.com' })
    const [mail] = (await local('outbox?kind=email&to=ida@example.com', undefined, 'GET')) as [
      { payload: { from: string } },
    ]
    return mail.payload.from
  }
  await signIn(page, 'harbor.owner')
  await openPane(page, 'Notifications')
  await page.getByLabel('From Name').fill('Harbor crew')
  await page.getByRole('button', { name: 'Connect domain' }).click()
  await expect(page.getByText('Enter your domain, like yourbusiness.com.')).toBeVisible()
  // The typing below goes to whatever has the focus, so the field must have it by now.
  await expect(page.getByLabel('Your domain')).toBeFocused()
  await page.keyboard.type('bad.harbor.example.com')
  await page.keyboard.press('Enter')
  await expect(page.getByRole('table', { name: 'DNS records' })).toContainText('send.bad.harbor.example.com')

  const check = page.getByRole('button', { name: 'Check DNS' })
  // The same button is pressed three times and meets failed, waiting and verified in this order.
  // Each message is awaited before the next press, and until the last one the preview keeps the
  // notifications@ address.
  await check.click()
  await expect(page.getByText('DNS check failed')).toBeVisible()
  await check.click()
  await expect(page.getByText('Waiting for DNS')).toBeVisible()
  await expect(preview(page)).toContainText('notifications@')
  await check.click()
  await expect(page.getByText('Verified. Emails now go out from bookings@bad.harbor.example.com.')).toBeVisible()

  // What was typed before is still there to be saved.
  await save(page)
  await expect(preview(page)).toContainText('Harbor crew <bookings@bad.harbor.example.com>')
  expect(await sender()).toBe('Harbor crew <bookings@bad.harbor.example.com>')

  await page.getByRole('button', { name: 'Remove domain' }).click()
  await page.getByRole('button', { name: 'Press again to remove' }).click()
  await expect(page.getByText(/^Domain removed\./)).toBeVisible()
  // The saved name outlives the domain; only the address falls back. What follows the @ is left
  // open here.
  await expect(preview(page)).toContainText('Harbor crew <notifications@')
  expect(await sender()).toContain('Harbor crew <notifications@')
})

test('an own Resend account is kept only once its test e-mail went out', async ({ page, local }) => {
  await signIn(page, 'harbor.owner')
  await openPane(page, 'Notifications')
  await page.getByText('Already use Resend?').click()
  await page.getByLabel('Resend API key').fill('re_12345678')
  // Labels match by part of their text unless exact is set.
  await page.getByLabel('Send from', { exact: true }).fill('crew@harbor.example.com')
  // Nothing resets the switch before the second press, which succeeds: the test counts on it to
  // fail a single sending.
  await local('switches', { email: 'fail' })
  const connect = page.getByRole('button', { name: 'Test & connect' })
  await connect.click()
  await expect(page.getByText('The email could not be sent.')).toBeVisible()
  await connect.click()
  // Of the key only its last four characters are shown: re_12345678 becomes …5678.
  await expect(page.getByText('(key …5678) from crew@harbor.example.com')).toBeVisible()
  await page.getByRole('button', { name: 'Disconnect my Resend account' }).click()
  await page.getByRole('button', { name: 'Press again to disconnect' }).click()
  await expect(page.getByRole('button', { name: 'Connect domain' })).toBeVisible()
  await expect(page.getByLabel('Resend API key')).toHaveValue('')
})

test('links are checked before they are saved, and an e-mail that is switched off stays off', async ({
  page,
  local,
}) => {
  await signIn(page, 'harbor.owner')
  await openPane(page, 'Notifications')
  // Both addresses are wrong on purpose, one for http and one for its path, and a single save has
  // to report both.
  await page.getByLabel('Google review link').fill('http://reviews.example.com')
  const website = page.getByLabel('Your website for payment links')
  await website.fill('https://harbor.example.com/pay')
  await save(page)
  await expect(page.getByText('The review link must start with https://')).toBeVisible()
  await expect(page.getByText('The website must look like')).toBeVisible()
  // An empty review link is accepted, and the slash at the end of the website is dropped on
  // saving, as the field shows afterwards.
  await page.getByLabel('Google review link').fill('')
  await website.fill('https://harbor.example.com/')
  await page.getByRole('switch', { name: 'Booking confirmation to customer' }).click()
  await save(page)
  await expect(page.getByText('Saved ✓')).toBeVisible()
  await expect(website).toHaveValue('https://harbor.example.com')

  await local('outbox', undefined, 'DELETE')
  await local('booking', { businessId: 'harbor', full_name: 'Ida Brandt', email: 'ida@example.com' })
  // Without a kind in the query, a message of any kind to this address would fail the check.
  expect(await local('outbox?to=ida@example.com', undefined, 'GET')).toEqual([])
})
