/*
 * Edits a business's vehicle types, details and branding in the browser and follows the change to
 * the places that show it: stored prices, the side card, a colleague's open page, a customer's
 * page and an invoice. The tests sign in, fill fields found by their labels, press the pane's
 * button through `save`, and read the outcome from the page or, for prices and settings, from the
 * database through `owner`. Failures are staged with a dropped answer or a `local` switch, and the
 * edits must survive them so that a second save succeeds.
 */
import { JOB } from '../backend/seed/ids.ts'
import { openJob, openPane } from './console.ts'
import { expect, type Page, signIn, test } from './fixtures.ts'

const save = (page: Page, label: string) => page.getByRole('button', { name: label, exact: true }).click()
const businessCard = (page: Page) => page.locator('#side-business')

test('vehicle types trade names and keep their prices, also when the answer is lost', async ({ page, owner }) => {
  // Keyed by service id, so the comparison at the end does not depend on the order of rows.
  // Services without a vehicle type are left out.
  const prices = async (): Promise<Record<string, string>> => {
    const { data } = await owner.from('business_services').select('id,vehicle_type').not('vehicle_type', 'is', null)
    return Object.fromEntries(data!.map(({ id, vehicle_type }) => [id, vehicle_type as string]))
  }
  // Read before anything is edited, because the expected result is worked out from these values.
  const before = await prices()
  await signIn(page, 'owner')
  await openPane(page, 'Vehicle types')
  const names = page.getByLabel('Vehicle type', { exact: true })
  await expect(names).toHaveCount(5)
  // The row below is already called Minivans, so this first half of a swap makes a duplicate and
  // must be refused. Renaming row 3 to Small Trucks then completes the swap.
  await names.nth(2).fill('Minivans')
  await save(page, 'Save Vehicle types')
  await expect(page.getByText('Two vehicle types have the same name.')).toBeVisible()
  await names.nth(3).fill('Small Trucks')
  await names.nth(0).fill('Sedans')
  // Sedans goes from position 0 to 1, so one save carries renames and a new order together.
  // Matching old and new names by position would move prices to the wrong type.
  await page.getByRole('button', { name: 'Move Sedans down' }).click()

  // Stored, but no answer arrives, whatever the browser tries.
  await page.route('**/rpc/vehicle_types_save', async (route) => {
    // The fetch really reaches the server, so the change is stored; the abort afterwards leaves
    // the browser with a network failure.
    await route.fetch()
    await route.abort()
  })
  await save(page, 'Save Vehicle types')
  await expect(page.getByText('No answer. It may have been saved.')).toBeVisible()
  await page.unroute('**/rpc/vehicle_types_save')
  await expect(names.nth(1)).toHaveValue('Sedans')
  // The same edit is sent a second time. Applying the swap twice would exchange the prices back,
  // so the repeat must change nothing more.
  await save(page, 'Save Vehicle types')
  await expect(page.getByText('Saved ✓')).toBeVisible()

  // From old name to new. A price stored under Small Trucks is expected under Minivans and the
  // reverse; a type that is not listed keeps its name.
  const renamed = new Map([
    ['Cars/Sedans', 'Sedans'],
    ['Small Trucks', 'Minivans'],
    ['Minivans', 'Small Trucks'],
  ])
  const expected = Object.entries(before).map(([id, type]) => [id, renamed.get(type) ?? type])
  expect(await prices()).toEqual(Object.fromEntries(expected))
  const { data } = await owner.from('business_settings').select('vehicle_types').eq('business_id', 'demo').single()
  expect(data?.vehicle_types.slice(0, 4)).toEqual(['Mid-Size/Compact SUVs', 'Sedans', 'Minivans', 'Small Trucks'])

  await page.getByRole('button', { name: 'Remove Sedans' }).click()
  const question = page.getByRole('alertdialog')
  await expect(question).toContainText(/Sedans has \d+ prices in your packages/)
  await question.getByRole('button', { name: 'Remove' }).click()
  // After the removal another type stands first. Giving it the freed name would let it take over
  // prices that are still stored for Sedans, so the save is refused.
  await names.nth(0).fill('Sedans')
  await save(page, 'Save Vehicle types')
  await expect(page.getByText('Prices for "Sedans" still exist in Products & Services.')).toBeVisible()
})

test('the business card leads to Business Info, whose edits outlast a refused save', async ({ page, local }) => {
  await signIn(page, 'owner')
  await businessCard(page).click()
  // A lone space counts as no name.
  await page.getByLabel('Business Name').fill(' ')
  await save(page, 'Save Business Info')
  await expect(page.getByText('Enter the name of your business.')).toBeVisible()
  await page.getByLabel('Business Name').fill('Shine & Sons')
  await page.getByLabel('Phone').fill('')
  await local('switches', { 'rest:business_settings': '500!' })
  await save(page, 'Save Business Info')
  await expect(page.getByText('Save failed:')).toBeVisible()
  await local('switches', undefined, 'DELETE')
  // Leaving the pane and coming back shows that the unsaved draft lives longer than the form on
  // screen.
  await page.getByRole('button', { name: 'Back to Preferences' }).click()
  await page
    .locator('#prefs-grid')
    .getByRole('button', { name: /^Business Info/ })
    .click()
  await expect(page.getByLabel('Business Name')).toHaveValue('Shine & Sons')
  await save(page, 'Save Business Info')
  await expect(page.getByText('Saved ✓')).toBeVisible()
  await expect(businessCard(page)).toContainText('Shine & Sons')
  await page.setViewportSize({ width: 390, height: 844 })
  await page.getByRole('button', { name: 'Open menu' }).click()
  await expect(page.locator('#shell-business')).toContainText('Shine & Sons')
})

test('a new logo and new colours show at once, and on the pages of customers', async ({ page, otherDevice }) => {
  // The view box is 3 wide and 9 high; the invoice check at the end needs a logo of this upright
  // shape.
  const drawing =
    '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 3 9"><circle cx="2" cy="2" r="1" fill="red"/></svg>'
  // Lower case on both sides, because the owner types #12AB34 and the comparison is with #12ab34.
  const accent = (page: Page) =>
    page.evaluate(() => getComputedStyle(document.documentElement).getPropertyValue('--brand-accent').toLowerCase())
  await signIn(page, 'owner')
  await openPane(page, 'Branding')
  await page
    .getByLabel('Upload logo')
    .setInputFiles({ name: 'notes.txt', mimeType: 'text/plain', buffer: Buffer.from('') })
  await expect(page.getByText('Choose a PNG, JPG, WEBP or SVG image.')).toBeVisible()
  await page
    .getByLabel('Upload logo')
    .setInputFiles({ name: 'l.svg', mimeType: 'image/svg+xml', buffer: Buffer.from(drawing) })
  await expect(page.getByText('Logo uploaded — press Save to apply.')).toBeVisible()
  await expect(page.getByRole('img', { name: 'Your logo' })).toBeVisible()
  // An unfinished colour must not reach the picker, which stays at #ffaa00 until the six digits
  // are complete.
  await page.getByLabel('Accent Color', { exact: true }).fill('#12')
  await expect(page.getByLabel('Pick: Accent Color')).toHaveValue('#ffaa00')
  await page.getByLabel('Accent Color', { exact: true }).fill('#12AB34')
  await expect(page.getByLabel('Pick: Accent Color')).toHaveValue('#12ab34')
  // Signed in before the save and never reloaded, so the new colour has to reach a page that is
  // already open. Polling allows for the delay.
  const colleague = await otherDevice()
  await signIn(colleague, 'manager')
  await save(page, 'Save & Apply Branding')
  await expect(page.getByText('Saved & applied ✓')).toBeVisible()
  expect(await accent(page)).toBe('#12ab34')
  await expect.poll(() => accent(colleague)).toBe('#12ab34')
  const link = await page.getByLabel('Logo link').inputValue()
  await expect(page.locator('#side-business img')).toHaveAttribute('src', link)

  const customer = await otherDevice()
  // Nobody is signed in: this is what every page of customers begins with.
  await customer.goto('/admin/?b=demo')
  await expect.poll(() => accent(customer)).toBe('#12ab34')
  const logo = await customer.request.get(link)
  // An SVG went in, yet the stored logo is served as a PNG.
  expect(logo.headers()['content-type']).toBe('image/png')

  // Higher than wide, and still whole on the invoice.
  await openJob(page, JOB.todayConfirmed)
  await page.getByRole('button', { name: 'View Invoice' }).click()
  const onInvoice = page.frameLocator('iframe[title^="Invoice"]').locator('.idoc-logo')
  await expect(onInvoice.locator('img')).toHaveAttribute('src', link)
  // An image larger than its holder, or squeezed inside it, would have a different box.
  expect(await onInvoice.locator('img').boundingBox()).toEqual(await onInvoice.boundingBox())
})
