/*
 * Drives the owner's gift card screen in a browser and checks the results on the page, in the
 * database and in the mail outbox. The tests click through the page as the owner, while payments
 * and online orders arrive from the side through `payWith` and the `local` fixture, so the screen
 * has to catch up with changes it did not make. Steps within a test build on one another: an
 * expected balance is what the earlier payments and adjustments have left.
 */
import type { SupabaseClient } from '@supabase/supabase-js'
import { GIFT_CODE, GIFT_PRODUCT, JOB } from '../backend/seed/ids.ts'
import { expect, listening, type Page, signIn, test } from './fixtures.ts'

const sheet = (page: Page, name: string) => page.getByRole('dialog', { name })
const card = (page: Page, name: string) => page.locator('#gc-list').getByRole('group', { name, exact: true })

async function openGiftCards(page: Page): Promise<void> {
  await signIn(page, 'owner')
  await page.getByRole('button', { name: 'eGift Cards' }).click()
  await expect(page.locator('#gc-list')).toBeVisible()
}

async function choose(page: Page, name: string, action: string): Promise<void> {
  await card(page, name)
    .getByRole('button', { name: `More actions for ${name}` })
    .click()
  // Names match by substring regardless of case unless `exact` is set, so "Void" would also fit
  // "Refund & void".
  await page.getByRole('menuitem', { name: action, exact: true }).click()
}

/** The customer pays a job with a code, as on the pay page or in the driveway. */
async function payWith(owner: SupabaseClient, code: string, amount: number): Promise<void> {
  const { data } = await owner.from('jobs').select('job_number').eq('id', JOB.travelAndTax).single().throwOnError()
  const body = { action: 'redeem_job', businessId: 'demo', jobNumber: data.job_number, amount, code }
  // `invoke` hands a failure back in `error` instead of throwing, so it has to be checked here.
  // Requiring the full amount as applied lets the callers rely on the balance they expect next.
  expect(await owner.functions.invoke('gift-cards', { body })).toMatchObject({ data: { applied: amount }, error: null })
}

test('a card is given and sent; once it was used, the rest is adjusted and voided', async ({ page, owner, local }) => {
  await signIn(page, 'owner')
  await page.getByRole('button', { name: 'Create new' }).click()
  await page.getByRole('menuitem', { name: 'eGift Card' }).click()
  const form = sheet(page, 'New eGift Card')
  await form.getByLabel('Name').fill('For the scratch')
  await form.getByLabel('Amount').fill('80')
  await form.getByRole('radio', { name: 'Thank You' }).click()
  await form.getByRole('button', { name: 'Create eGift Card' }).click()
  await expect(form.getByText('Choose a customer.')).toBeVisible()
  await form.getByLabel('Customer').fill('nora')
  await form.getByRole('button', { name: /Nora Whitfield/ }).click()
  // It is stored, but the answer gets lost: the browser asks again, which makes no second card.
  await local('switches', { 'rest:gift_cards': 'lost' })
  await form.getByRole('button', { name: 'Create eGift Card' }).click()

  // With the focus on "Later", Enter pressed out of habit sends nothing.
  await expect(page.getByRole('button', { name: 'Later' })).toBeFocused()
  await page.getByRole('button', { name: 'Send now' }).click()
  const sending = sheet(page, 'Send eGift Card')
  await expect(sending.getByLabel('Email', { exact: true })).toHaveValue('nora@example.com')
  // Emptied first, so that the first mail read below is the one this sending produced.
  await local('outbox', undefined, 'DELETE')
  await sending.getByRole('button', { name: 'Send', exact: true }).click()
  await expect(page.getByText('eGift card sent to nora@example.com.')).toBeVisible()
  const { data } = await owner.from('gift_cards').select('code').eq('name', 'For the scratch')
  // Two rows would mean that the repeated request had stored the card again.
  expect(data).toHaveLength(1)
  const code = String(data?.[0]?.code)
  const [mail] = (await local('outbox?kind=email', undefined, 'GET')) as { body: string }[]
  // The mail may show the code in groups with hyphens, while the stored code is compared without
  // them. If no mail went out, the value is undefined and the check fails as well.
  expect(mail?.body.replaceAll('-', '')).toContain(code)

  await payWith(owner, code, 30)
  await page.reload()
  await page.getByRole('searchbox', { name: 'Search gift cards' }).fill(code.toLowerCase())
  await expect(page.locator('#gc-list').getByRole('group', { name: 'For the scratch' })).toHaveCount(1)
  await expect(card(page, 'For the scratch')).toContainText('Partially used')
  await expect(card(page, 'For the scratch')).toContainText('$50.00of $80.00')

  await choose(page, 'For the scratch', 'Adjust balance')
  // Taking 60 from the 50 that are left would go below zero. The change is refused and the sheet
  // stays open for the second try.
  await sheet(page, 'Adjust balance').getByLabel('Change').fill('-60')
  await sheet(page, 'Adjust balance').getByRole('button', { name: 'Save change' }).click()
  await expect(page.getByText('Only $50.00 is left on this gift card.')).toBeVisible()
  await sheet(page, 'Adjust balance').getByLabel('Change').fill('-10')
  // This switch stays on until the page says that it is checking, and is then taken back so that
  // an answer can get through.
  await local('switches', { 'fn:gift-cards': 'lost!' })
  await sheet(page, 'Adjust balance').getByRole('button', { name: 'Save change' }).click()
  await expect(sheet(page, 'Adjust balance').getByText('Checking whether it was recorded…')).toBeVisible()
  await local('switches', undefined, 'DELETE')
  // 50 − 10 = 40. A change recorded twice would show $30.00.
  await expect(page.getByText('New balance $40.00.')).toBeVisible()

  await choose(page, 'For the scratch', 'Void')
  await sheet(page, 'Void eGift Card').getByLabel('Reason').fill('Paid back in cash')
  await sheet(page, 'Void eGift Card').getByRole('button', { name: 'Void card' }).click()
  await expect(card(page, 'For the scratch')).toContainText('Void')
  await card(page, 'For the scratch')
    .getByRole('button', { name: /^Open For the scratch/ })
    .click()
  const moves = sheet(page, 'For the scratch').getByRole('group', { name: 'Redemptions' })
  // An array demands exactly these rows in this order, and together they use up the card: 30 + 10
  // + 40 = 80. The `s` flag lets `.*` run across line breaks within a row.
  await expect(moves.locator('.row')).toHaveText([
    /Used · .*−\$30/s,
    /Adjusted · .*−\$10/s,
    /Voided · .*Paid back in cash.*−\$40/s,
  ])
})

test('an open card follows what is paid with it elsewhere', async ({ page, owner }) => {
  const hears = listening(page, 'tovrena-records')
  await openGiftCards(page)
  await hears
  await card(page, 'Thank you card').getByRole('button', { name: /^Open/ }).click()
  const open = sheet(page, 'Thank you card')
  await expect(open).toContainText('$120.00 of $200.00')
  await payWith(owner, GIFT_CODE.partial, 15)
  // 120 − 15 = 105. The page is not reloaded, so the open sheet must pick up the payment by
  // itself.
  await expect(open).toContainText('$105.00 of $200.00')
  await expect(open.getByRole('group', { name: 'Redemptions' })).toContainText('−$15.00')
})

test('a card bought online is told at once, refunded and voided', async ({ page, owner, local }) => {
  const hears = listening(page, 'tovrena-gift-orders')
  await openGiftCards(page)
  await hears
  const order = {
    productId: GIFT_PRODUCT.egift,
    amount: 100,
    recipientName: 'Ida Moss',
    recipientEmail: 'ida@example.com',
    purchaserName: 'Sol Moss',
  }
  await local('gift-order', order)
  await expect(page.getByText('Gift card sold — $100.00 to Ida Moss', { exact: true })).toBeVisible()
  const alerts = page.getByRole('region', { name: 'New Gift Card Sales' })
  await alerts.getByRole('button', { name: /To Ida Moss/ }).click()
  await expect(alerts).toHaveCount(0)

  // A new name leaves the present with whom it was bought for.
  const sold = page.locator('#gc-list .row').filter({ hasText: 'Ida Moss' })
  await sold.getByRole('button', { name: /^More actions/ }).click()
  await page.getByRole('menuitem', { name: 'Edit' }).click()
  await sheet(page, 'Edit eGift Card').getByLabel('Name').fill('Ida’s present')
  await sheet(page, 'Edit eGift Card').getByRole('button', { name: 'Save' }).click()
  await expect(card(page, 'Ida’s present')).toContainText('Ida Moss')

  await choose(page, 'Ida’s present', 'Refund & void')
  const refund = sheet(page, 'Refund & void')
  await refund.getByLabel('Refund amount').fill('60')
  // 100 − 60 = 40, worked out while typing and before anything is sent.
  await expect(refund.getByRole('status')).toHaveText('The other $40.00 on the card is cancelled (no refund).')
  await refund.getByLabel('Refund amount').fill('100')
  await local('switches', { refund: 'fail' })
  // The first press meets the failing refund and must leave the card as it is, so that the second
  // press can still refund all of it.
  await refund.getByRole('button', { name: 'Refund & void' }).click()
  await expect(refund.getByRole('alert').filter({ hasText: 'refused the refund' })).toBeVisible()
  await refund.getByRole('button', { name: 'Refund & void' }).click()
  await expect(page.getByText('Refunded $100.00 and voided the card.')).toBeVisible()
  await expect(card(page, 'Ida’s present')).toContainText('Void')
  const { data } = await owner.from('gift_card_orders').select('refunded_amount').eq('recipient_name', 'Ida Moss')
  expect(data).toEqual([{ refunded_amount: 100 }])

  await page.reload()
  // The card is awaited first, because a page that is still loading shows no alerts either and the
  // next check would pass too early.
  await expect(card(page, 'Ida’s present')).toBeVisible()
  await expect(alerts).toHaveCount(0)
})

test('a card is downloaded as a picture', async ({ page }) => {
  await openGiftCards(page)
  // Waiting starts before the click, or a quick download could be missed. It must not be awaited
  // yet, since nothing has asked for the file.
  const download = page.waitForEvent('download')
  await choose(page, 'Birthday card', 'Download eGift Card')
  expect((await download).suggestedFilename()).toBe('gift-card-AAAA.png')
})
