/*
 * Sends the customer the text that the crew is on its way, with and without an arrival time.
 * Location permission and service switches are set before the dialog opens, since its content
 * depends on them. The tests then look at the request that leaves the page, and two of them count
 * the texts in the local outbox to show that exactly one went out.
 */
import { JOB } from '../backend/seed/ids.ts'
import { openJob } from './console.ts'
import { expect, type Page, signIn, test } from './fixtures.ts'

async function openOnMyWay(page: Page) {
  await signIn(page, 'owner')
  await openJob(page, JOB.todayConfirmed)
  await page.getByRole('button', { name: 'On my way' }).click()
  return page.getByRole('dialog', { name: 'On my way' })
}

/** What the page asks the server to send. */
const sending = (page: Page) =>
  page.waitForRequest((request) => {
    // Requests to other addresses give null, and a request marked as a preview is passed over.
    // Only a body such as { jobId, etaMinutes: null } counts as sending.
    const data = request.url().endsWith('/send-sms') ? request.postDataJSON().data : null
    return data !== null && !data.preview
  })

test('the customer reads when the crew arrives, from the real drive', async ({ page, context, local }) => {
  await context.grantPermissions(['geolocation'])
  await context.setGeolocation({ latitude: 39.9028, longitude: -74.2266 })
  const dialog = await openOnMyWay(page)
  await expect(dialog).toContainText(/Arriving in about \d+ min\./)
  // The outbox is emptied just before the click, so the count at the end covers this text alone.
  await local('outbox', undefined, 'DELETE')
  const [request] = await Promise.all([sending(page), dialog.getByRole('button', { name: 'Send' }).click()])
  expect(request.postDataJSON().data).toMatchObject({ miles: expect.any(Number), fromLat: 39.9028, fromLng: -74.2266 })
  await expect(page.getByText('On my way sent')).toBeVisible()
  await expect(dialog).toHaveCount(0)
  await expect(page.getByRole('region', { name: 'Activity' })).toContainText(/On my way texted — arriving in \d+ min/)
  expect(await local('outbox?kind=sms', undefined, 'GET')).toHaveLength(1)
})

test('a text whose answer got lost is not sent twice', async ({ page, context, local }) => {
  await context.clearPermissions()
  const dialog = await openOnMyWay(page)
  const send = dialog.getByRole('button', { name: 'Send' })
  await expect(send).toBeFocused()
  await local('outbox', undefined, 'DELETE')
  await local('switches', { 'fn:send-sms': 'lost!' })
  // The failed request is awaited together with the click. The switch may only be taken back after
  // the loss, or the first answer could still get through.
  await Promise.all([page.waitForEvent('requestfailed'), send.click()])
  await local('switches', undefined, 'DELETE')
  await send.click()
  await expect(page.getByText('On my way sent')).toBeVisible()
  // Two clicks and one text: the second attempt succeeds for the user without sending again.
  expect(await local('outbox?kind=sms', undefined, 'GET')).toHaveLength(1)
})

test('without the location the text goes out without an arrival time', async ({ page, context }) => {
  await context.clearPermissions()
  const dialog = await openOnMyWay(page)
  await expect(dialog.getByRole('button', { name: 'Send' })).toBeFocused()
  // The wording is checked first because a check for missing text passes at once, even on a dialog
  // that is still empty.
  await expect(dialog).toContainText('on our way')
  await expect(dialog).not.toContainText('Arriving')
  const [request] = await Promise.all([sending(page), dialog.getByRole('button', { name: 'Send' }).click()])
  // The whole body is compared, so a stray coordinate or distance would fail here.
  expect(request.postDataJSON().data).toEqual({ jobId: JOB.todayConfirmed, etaMinutes: null })
  await expect(page.getByText('On my way sent')).toBeVisible()
})

test('a maps service that finds no way costs only the arrival time', async ({ page, context, local }) => {
  await context.grantPermissions(['geolocation'])
  await context.setGeolocation({ latitude: 39.9028, longitude: -74.2266 })
  await local('switches', { maps: 'none!' })
  const dialog = await openOnMyWay(page)
  // A location is known here and only the route is missing. Send must still become usable, and
  // waiting for it keeps the next check from passing too early.
  await expect(dialog.getByRole('button', { name: 'Send' })).toBeEnabled()
  await expect(dialog).not.toContainText('Arriving')
})
