/*
 * Sends promotional texts to chosen customers and sets up the texting account they depend on. The
 * campaign tests pick recipients, write a message and confirm through `send`, then compare what
 * the page reports with the outbox read through `local`. The account tests connect, test, switch
 * off and disconnect Twilio, and check that saving without the account's answer leaves stored
 * choices alone. Failing or lost answers are staged with switches that later steps clear or
 * override where they must not last.
 */
import { CUSTOMER } from '../backend/seed/ids.ts'
import { openPane } from './console.ts'
import { expect, type Page, signIn, test } from './fixtures.ts'

async function openCampaigns(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Campaigns', exact: true }).click()
}

/**
 * Hands back the pane, so that lookups stay inside it and do not meet equal labels elsewhere on
 * the page.
 */
async function openTexting(page: Page) {
  await openPane(page, 'Text Messages')
  return page.locator('#settab-sms')
}

/**
 * Without `exact`, longer labels containing the word would match too.
 */
const message = (page: Page) => page.getByLabel('Message', { exact: true })

/**
 * Sending takes two steps: the button, whose label includes the number of recipients, and the
 * confirmation.
 */
async function send(page: Page, label: string): Promise<void> {
  await page.getByRole('button', { name: label, exact: true }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Send now' }).click()
}

test('an offer goes to a chosen group, once, though its first answer got lost', async ({ page, local, owner }) => {
  // Consent for these two brings the group of possible recipients to the four expected below.
  await owner.from('customers').update({ sms_marketing_opt_in: true }).in('id', [CUSTOMER.hannah, CUSTOMER.leo])
  await signIn(page, 'manager')
  await openCampaigns(page)
  await page.getByRole('radio', { name: 'Promotional' }).click()
  const counter = page.locator('#cp-count')
  // The opt-out sentence adds 23 characters with its leading space: 298 + 23 = 321, one over the
  // limit. A long text is sent in parts of 153 characters, so 321 needs three. The short offer
  // makes 18 + 23 = 41.
  await message(page).fill('x'.repeat(298))
  await page.getByLabel('Select all (4)').check()
  await expect(counter).toHaveText('321 / 320 characters · 3 segments')
  await expect(page.getByRole('button', { name: 'Send now to 4' })).toBeDisabled()
  await message(page).fill('15% off this week.')
  await expect(page.locator('#cp-preview')).toHaveText('15% off this week. Reply STOP to opt out.')
  await expect(counter).toHaveText('41 / 320 characters · 1 segment')

  await page.getByLabel('Select all (4)').uncheck()
  // The group buttons filter the list, not the selection: the lead ticked here stays chosen when
  // the list shows everybody again. With one more tick, two of four are selected.
  await page.getByRole('button', { name: 'Lead', exact: true }).click()
  await page.getByLabel('Select all (1)').check()
  await page.getByRole('button', { name: 'All', exact: true }).click()
  await page.getByRole('checkbox', { name: 'Dale Kowalski' }).check()
  await expect(page.getByLabel('Select all (4)')).not.toBeChecked()

  await local('switches', { 'fn:send-campaign': 'lost!' })
  await send(page, 'Send now to 2')
  await expect(page.getByText('No answer. It may have been saved.')).toBeVisible()
  await local('switches', undefined, 'DELETE')
  // The draft stays after a lost answer, so the same offer can be sent again without retyping.
  await expect(message(page)).toHaveValue('15% off this week.')
  await send(page, 'Send now to 2')
  await expect(page.getByText('Sent to 1 · 1 skipped (STOP or limit)')).toBeVisible()
  await expect(message(page)).toHaveValue('')
  await expect(page.getByRole('region', { name: 'Sent', exact: true })).toContainText('1 of 2 sent')
  // The arrays must agree in length too, so a second copy from the repeated send would fail here.
  expect(await local('outbox?kind=sms', undefined, 'GET')).toMatchObject([
    { to_address: '+17325550129', body: '15% off this week. Reply STOP to opt out.' },
  ])
})

test('everybody who agreed is there, however many they are', async ({ page, owner }) => {
  // Enough people that a list cut off at 1,000 or 2,000 rows would show in the count. Padding
  // gives distinct ten-digit numbers, from 7325560000 to 7325562099.
  const fans = Array.from({ length: 2100 }, (_, n) => ({
    full_name: `Fan ${n}`,
    phone: `732556${String(n).padStart(4, '0')}`,
    sms_marketing_opt_in: true,
  }))
  await owner.from('customers').insert(fans).throwOnError()
  await signIn(page, 'owner')
  await openCampaigns(page)
  // The last digit is left open because seeded customers who agreed are counted as well.
  await page.getByLabel(/Select all \(2,10\d\)/).check()
  await message(page).fill('We are closed on Monday.')
  await expect(page.getByRole('button', { name: /Send now to 2,10\d/ })).toBeEnabled()
})

test('on a phone a long name stands beside its tick', async ({ page, owner }) => {
  const full_name = 'Christopher Alexander Montgomery-Cholmondeley'
  await owner.from('customers').update({ full_name }).eq('id', CUSTOMER.dale).throwOnError()
  await signIn(page, 'owner')
  await openCampaigns(page)
  await page.setViewportSize({ width: 390, height: 844 })
  const tick = await page.getByRole('checkbox', { name: full_name }).boundingBox()
  const recipients = page.getByRole('group', { name: 'Recipients' })
  const name = await recipients.getByText(full_name).boundingBox()
  // The name has to start to the right of the tick's outer edge; wrapped below it, it would begin
  // further left.
  expect(name!.x).toBeGreaterThan(tick!.x + tick!.width)
})

test('the texting account is connected, tested and turned off, on every screen at once', async ({ page, local }) => {
  await signIn(page, 'harbor.owner')
  await openCampaigns(page)
  await page.getByRole('button', { name: 'Open Text Messages' }).click()
  const pane = page.locator('#settab-sms')
  const connect = pane.getByRole('button', { name: 'Connect Twilio' })
  await connect.click()
  await expect(pane.getByRole('alert').filter({ hasText: 'Paste the Account SID' })).toBeVisible()
  await pane.getByLabel('Account SID').fill('AC123')
  await pane.getByLabel('Auth Token').fill('bad')
  await pane.getByLabel('Twilio phone number').fill('(888) 555-0100')
  await connect.click()
  await expect(pane.getByText('Twilio did not accept')).toBeVisible()
  // The token alone is replaced: the other fields must have kept their values after the refusal.
  await pane.getByLabel('Auth Token').fill('good')
  await connect.click()
  await expect(pane.getByText('Connected ✓ — turn on "Send text messages" when you are ready.')).toBeVisible()
  // The address ends in the id of the business, which tells whose incoming messages arrive there.
  await expect(pane.locator('#tx-webhook')).toHaveText(/\/webhooks\/sms\/harbor$/)

  // What was flipped but not saved goes back when the account answers.
  const reminder = pane.getByRole('switch', { name: 'Reminder about 24 hours' })
  // Flipped on purpose without saving. The next switch takes effect at once, and its answer
  // restores this one.
  await reminder.click()
  await pane.getByRole('switch', { name: 'Send text messages' }).click()
  await expect(page.getByText('Text messages on', { exact: true })).toBeVisible()
  await expect(reminder).toBeChecked()

  await pane.getByLabel('Send a test to').fill('555-1234')
  await pane.getByRole('button', { name: 'Send test' }).click()
  await expect(page.getByText('Enter a US mobile number.')).toBeVisible()
  await pane.getByLabel('Send a test to').fill('(555) 123-4567')
  await pane.getByRole('button', { name: 'Send test' }).click()
  await expect(page.getByText('Test sent')).toBeVisible()
  // %2B is an encoded plus sign; a bare + in a query would be read as a space. The ten digits
  // typed above are expected with the country code 1 in front.
  expect(await local('outbox?kind=sms&to=%2B15551234567', undefined, 'GET')).toHaveLength(1)

  await openCampaigns(page)
  // The campaign screen was opened before the account existed and has to know of the change
  // without a reload.
  await expect(page.getByText('Text messages are off.')).toBeHidden()
  await page.reload()
  await openTexting(page)
  await expect(pane.getByRole('switch', { name: 'Send text messages' })).toBeVisible()
  await local('switches', { 'fn:manage-twilio': '500' })
  await pane.getByRole('switch', { name: 'Send text messages' }).click()
  // Turning off failed on the server, so the switch must show the state that still holds.
  await expect(pane.getByRole('switch', { name: 'Send text messages' })).toBeChecked()
  await pane.getByRole('button', { name: 'Disconnect Twilio' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Disconnect' }).click()
  await expect(connect).toBeVisible()
  // The secret must not linger in the form after disconnecting.
  await expect(pane.getByLabel('Auth Token')).toHaveValue('')
})

test('without the account’s answer, saving keeps own legal texts and switches that were off', async ({
  page,
  local,
  owner,
}) => {
  // Two switches are off and the privacy text is empty, so defaults written over stored values
  // would be noticed.
  const toggles = { booking_confirmation: true, payment_receipt: false, reminder_24h: false, review_request: true }
  const legal_prefs = { terms_text: 'Our own terms.', privacy_text: '' }
  // Names just the table; the update and the selects below build their own queries from it.
  const settings = owner.from('business_settings')
  await settings.update({ sms_toggles: toggles, legal_prefs }).eq('business_id', 'demo').throwOnError()
  await signIn(page, 'owner')
  await local('switches', { 'fn:manage-twilio': '500!', 'rest:business_settings': '500!' })
  const pane = await openTexting(page)
  await expect(pane.getByText('Could not check the Twilio connection.')).toBeVisible()
  // With the stored settings unread, saving could overwrite them, so no button is offered.
  await expect(pane.getByRole('button', { name: 'Save' })).toHaveCount(0)
  // The settings can be read again, and that is enough to edit and save here.
  await local('switches', { 'rest:business_settings': 'ok' })
  await pane.getByRole('button', { name: 'Try again' }).click()

  await expect(pane.getByLabel('Terms of Service')).toHaveValue('Our own terms.')
  await expect(pane.getByRole('switch', { name: 'Reminder about 24 hours' })).not.toBeChecked()
  await pane.getByRole('switch', { name: 'Thank-you' }).click()
  await pane.getByRole('button', { name: 'Save' }).click()
  await expect(pane.getByText('Saved ✓')).toBeVisible()
  const { data } = await settings.select('sms_toggles, legal_prefs').eq('business_id', 'demo').single()
  // Just the flipped switch differs. The other three and both legal texts, the empty one included,
  // must come back as they were stored.
  expect(data).toEqual({ sms_toggles: { ...toggles, review_request: false }, legal_prefs })

  await pane.getByRole('switch', { name: 'Use my own text' }).click()
  await pane.getByRole('button', { name: 'Save' }).click()
  await expect(pane.getByText('Saved ✓')).toBeVisible()
  const { data: after } = await settings.select('legal_prefs').eq('business_id', 'demo').single()
  // Giving up the own text removes both entries and does not leave empty strings behind.
  expect(after).toEqual({ legal_prefs: {} })
})
