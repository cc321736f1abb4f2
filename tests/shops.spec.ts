/*
 * Checks the Shops pane of the settings: adding a first shop, moving one, handing over the main
 * shop, and who gets to see the travel fee. Owners reach it through openShops, which opens the
 * pane and returns its element, so that later lookups stay inside it. The manager goes through the
 * Settings buttons instead and gets a dialog.
 */
import { openPane } from './console.ts'
import { expect, type Page, signIn, test } from './fixtures.ts'

async function openShops(page: Page) {
  await openPane(page, 'Shops')
  return page.locator('#settab-shops')
}

test('the first shop becomes the main one, and a second try adds no twin', async ({ page, local }) => {
  await signIn(page, 'harbor.owner')
  const shops = await openShops(page)
  await expect(shops).toContainText('No shops yet.')
  await shops.getByRole('button', { name: 'Add shop' }).click()
  const form = page.getByRole('dialog', { name: 'Add shop' })
  await expect(form.getByRole('switch', { name: 'Main shop' })).toBeChecked()
  await form.getByLabel('Name').fill('Pier Garage')
  await form.getByRole('button', { name: 'Save shop' }).click()
  await expect(form).toContainText("Add the shop's address.")
  await form.getByLabel('Address').fill('3 Pier Road')

  // Makes the call that sets the main shop answer with a 500, so the first save fails. The form
  // stays open with its entries, and the same form is saved again further down.
  await local('switches', { 'rpc:shop_set_main': '500' })
  await form.getByRole('button', { name: 'Save shop' }).click()
  await expect(form).toContainText("Couldn't save the shop:")
  // 25 lies above the allowed 1 to 20 and is refused; 20, the upper limit itself, is accepted.
  await form.getByLabel('Jobs per time slot').fill('25')
  await form.getByRole('button', { name: 'Save shop' }).click()
  await expect(form).toContainText('Enter a whole number from 1 to 20.')
  await form.getByLabel('Jobs per time slot').fill('20')
  await form.getByRole('button', { name: 'Save shop' }).click()
  await expect(page.getByText('Shop saved')).toBeVisible()
  // After one failed and one refused attempt there must be a single shop, so the retry did not add
  // another.
  await expect(shops.getByRole('group')).toHaveCount(1)
  await expect(shops.getByRole('group', { name: 'Pier Garage' })).toContainText('Main')
  await expect(shops.getByRole('group', { name: 'Pier Garage' })).toContainText('20 per time slot')
})

test('a shop that moves loses its old place on the map, and the main shop changes hands', async ({ page }) => {
  await signIn(page, 'owner')
  const shops = await openShops(page)
  const airport = shops.getByRole('group', { name: 'Airport Bay' })
  await airport.getByRole('button', { name: 'Edit' }).click()
  const form = page.getByRole('dialog', { name: 'Edit shop' })
  await form.getByLabel('Address').fill('2100 Terminal Drive, Port Ellery, NJ 08799')
  await form.getByRole('switch', { name: 'Main shop' }).click()
  // The wait is set up together with the click, since the request could be gone before a later
  // wait began.
  const [write] = await Promise.all([
    page.waitForRequest((request) => request.method() === 'PATCH' && request.url().includes('/shops?')),
    form.getByRole('button', { name: 'Save shop' }).click(),
  ])
  // The stored coordinates belong to the old address, so the same write that changes the address
  // has to clear them.
  expect(write.postDataJSON()).toMatchObject({ lat: null, lng: null })
  await expect(airport).toContainText('Main')
  await expect(airport).toContainText('Terminal Drive')
  await expect(shops.getByText('Main', { exact: true })).toHaveCount(1)

  await airport.getByRole('button', { name: 'Deactivate' }).click()
  await expect(airport.getByRole('button', { name: 'Reactivate' })).toBeVisible()
  await expect(shops.getByRole('group').first()).toContainText('Main Street Shop')
})

test('a travel fee that cannot be read is no "none"; Managers change shops without seeing it', async ({
  page,
  otherDevice,
}) => {
  await signIn(page, 'owner')
  const fee = (await openShops(page)).getByLabel('Default travel fee')
  const save = page.getByRole('button', { name: 'Save travel fee' })
  await fee.fill('')
  // A lone minus is not a number. It must bring up the message, and not be saved as if the field
  // had been left empty.
  await fee.pressSequentially('-')
  await save.click()
  await expect(page.getByText('Enter a number with at most 2 decimals.')).toBeVisible()
  await fee.fill('40')
  await save.click()
  await expect(page.getByText('Travel fee saved')).toBeVisible()
  await expect(fee).toHaveValue('40.00')

  const manager = await otherDevice()
  await signIn(manager, 'manager')
  await manager.getByRole('button', { name: 'Settings', exact: true }).click()
  await manager.getByRole('button', { name: 'Shops', exact: true }).click()
  const shops = manager.getByRole('dialog', { name: 'Shops', exact: true })
  // Waiting for a shop first makes sure the dialog is filled, so the missing fee below is not just
  // a matter of being too early.
  await expect(shops.getByRole('group', { name: 'Main Street Shop' })).toBeVisible()
  await expect(shops.getByLabel('Default travel fee')).toHaveCount(0)
})
