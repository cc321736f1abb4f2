/*
 * Drives the discounts page in a browser as the Owner and compares what it shows with what the
 * database holds. Each journey begins with `openDiscounts`, which signs in and picks a tab;
 * `sheet`, `entry` and `menu` then find things by name. The `owner` client works past the page, to
 * store what the page doesn't know of or to read the rows it left. Through `local` some journeys
 * make requests for one table fail until the switch is deleted.
 */
import { CUSTOMER, DISCOUNT, JOB } from '../backend/seed/ids.ts'
import { expect, type Page, signIn, test } from './fixtures.ts'

const sheet = (page: Page, name: string) => page.getByRole('dialog', { name })
const entry = (page: Page, name: string) => page.locator('#dc-panel').getByRole('group', { name, exact: true })
const menu = (page: Page, name: string) => page.getByRole('button', { name: `More actions for ${name}` })

async function openDiscounts(page: Page, tab: 'Discounts' | 'Codes'): Promise<void> {
  await signIn(page, 'owner')
  await page.getByRole('button', { name: 'Discounts', exact: true }).click()
  await page.getByRole('tab', { name: tab }).click()
}

test('a code for a group is made, mailed and used, and then stays', async ({ page, owner, local }) => {
  await openDiscounts(page, 'Codes')
  await page.getByRole('button', { name: 'New', exact: true }).click()
  const form = sheet(page, 'New code')
  await form.getByRole('button', { name: 'Generate' }).click()
  await expect(form.getByLabel('Code', { exact: true })).not.toHaveValue('')
  // SPRING10 exists already, so the check has to see through the lower-case spelling.
  await form.getByLabel('Code', { exact: true }).fill('spring10')
  await form.getByLabel('Value', { exact: true }).fill('15')
  await form.getByLabel('Total uses').fill('1')
  await form.getByRole('button', { name: 'Save' }).click()
  await expect(form.getByText('You already have this code.')).toBeVisible()
  // Listed as ROTARY15: the space goes and the letters become capitals.
  await form.getByLabel('Code', { exact: true }).fill('rotary 15')
  await form.getByRole('button', { name: 'Save' }).click()
  await expect(entry(page, 'ROTARY15')).toContainText('0 / 1 used')
  await expect(entry(page, 'ROTARY15')).toContainText('Active')

  await menu(page, 'ROTARY15').click()
  await page.getByRole('menuitem', { name: 'Send by email' }).click()
  // Emptied before sending, because the check below wants exactly one mail in the outbox.
  await local('outbox', undefined, 'DELETE')
  await sheet(page, 'Send code ROTARY15').getByLabel('Email').fill('club@example.com')
  await sheet(page, 'Send code ROTARY15').getByRole('button', { name: 'Send' }).click()
  await expect(page.getByText('Code sent to club@example.com')).toBeVisible()
  expect(await local('outbox?kind=email', undefined, 'GET')).toMatchObject([{ to_address: 'club@example.com' }])

  // Uses the code past the page, which therefore has to be reloaded. One use of one allowed turns
  // 0 / 1 into 1 / 1, and Active into Used up.
  await owner.rpc('job_discount_apply_code', { p_job: JOB.travelAndTax, p_code: 'ROTARY15' }).throwOnError()
  await page.reload()
  await page.getByRole('tab', { name: 'Codes' }).click()
  await expect(entry(page, 'ROTARY15')).toContainText('1 / 1 used')
  await expect(entry(page, 'ROTARY15')).toContainText('Used up')
  await menu(page, 'ROTARY15').click()
  // Waits for the open menu. With the menu still closed, the count of 0 below would pass at once.
  await expect(page.getByRole('menuitem', { name: 'Deactivate' })).toBeVisible()
  await expect(page.getByRole('menuitem', { name: 'Delete' })).toHaveCount(0)
})

test('a code that somebody else made first leaves nothing behind', async ({ page, owner }) => {
  await openDiscounts(page, 'Codes')
  // Once this entry shows, the page has read its codes, and TWICE, made afterwards, is unknown to
  // it.
  await expect(entry(page, 'SPRING10')).toBeVisible()
  const id = crypto.randomUUID()
  await owner
    .from('discounts')
    .insert({ id, name: 'TWICE', kind: 'percent', value: 5, is_code_only: true })
    .throwOnError()
  await owner.from('discount_codes').insert({ code: 'TWICE', discount_id: id, scope: 'group' }).throwOnError()
  await page.getByRole('button', { name: 'New', exact: true }).click()
  const form = sheet(page, 'New code')
  await form.getByLabel('Code', { exact: true }).fill('TWICE')
  await form.getByLabel('Value', { exact: true }).fill('10')
  await form.getByRole('button', { name: 'Save' }).click()
  await expect(form.getByText('You already have this code.')).toBeVisible()
  // Only the row inserted above may bear the name. A discount that the page stored for its refused
  // code would be a second one.
  expect((await owner.from('discounts').select('id').eq('name', 'TWICE')).data).toEqual([{ id }])
})

test('an automatic discount keeps its customers when a step fails', async ({ page, owner, local }) => {
  // Sorted, as are the expected ids, so the order in which the rows come back doesn't matter.
  const customers = async () => {
    const { data } = await owner.from('discount_customers').select('customer_id').eq('discount_id', DISCOUNT.regulars)
    return data?.map(({ customer_id }) => customer_id).sort()
  }
  await openDiscounts(page, 'Discounts')
  await entry(page, 'Regulars')
    .getByRole('button', { name: /^Regulars/ })
    .click()
  const form = sheet(page, 'Edit discount')
  await form.getByRole('button', { name: 'Remove Nora Whitfield' }).click()
  await form.getByRole('textbox', { name: /^Customers/ }).fill('grace')
  await form.getByRole('button', { name: /Grace/ }).click()
  await form.getByLabel('Company email domains').fill('@acme.example')
  await local('switches', { 'rest:discount_customers': '500!' })
  await form.getByRole('button', { name: 'Save' }).click()
  await expect(form.getByText('The server could not answer this request.')).toBeVisible()
  await local('switches', undefined, 'DELETE')
  // Nora was removed in the form only: the failed step must not have cost the discount its old
  // customers.
  expect(await customers()).toEqual([CUSTOMER.nora, CUSTOMER.victor].sort())

  // Nothing is filled in again, so the form must have kept its entries through the failure.
  await form.getByRole('button', { name: 'Save' }).click()
  await expect(entry(page, 'Regulars')).toContainText('2 customers · @acme.example')
  expect(await customers()).toEqual([CUSTOMER.grace, CUSTOMER.victor].sort())
})

test('nothing can be deleted while its uses are not known', async ({ page, local }) => {
  await openDiscounts(page, 'Discounts')
  await menu(page, 'Neighbours').click()
  // Shows that Delete is offered normally; its absence further down is then due to the failing
  // uses.
  await expect(page.getByRole('menuitem', { name: 'Delete' })).toBeVisible()
  await local('switches', { 'rest:job_discounts': '500!' })
  await page.reload()
  await menu(page, 'Neighbours').click()
  await expect(page.getByRole('menuitem', { name: 'Activate' })).toBeVisible()
  await expect(page.getByRole('menuitem', { name: 'Delete' })).toHaveCount(0)
})

test('a discount whose answer got lost is there after Cancel, once, as it was last worded', async ({ page, owner }) => {
  await openDiscounts(page, 'Discounts')
  await page.getByRole('button', { name: 'New', exact: true }).click()
  const form = sheet(page, 'New discount')
  await form.getByLabel('Name (customers see it)').fill('Firefighters')
  await form.getByLabel('Value', { exact: true }).fill('10')
  // The word boundary after the plural keeps `discount_codes` and `discount_customers` out.
  const writes = /rest\/v1\/discounts\b/
  await page.route(writes, async (route) => {
    if (route.request().method() === 'GET') return route.continue()
    // The server gets the write and stores it; only the answer is withheld from the page.
    await route.fetch()
    return route.abort()
  })
  await form.getByRole('button', { name: 'Save' }).click()
  await expect(form.getByText('No answer. It may have been saved.')).toBeVisible()
  await form.getByLabel('Name (customers see it)').fill('Fire department')
  await form.getByRole('button', { name: 'Save' }).click()
  await expect(form.getByText('No answer. It may have been saved.')).toBeVisible()
  await form.getByRole('button', { name: 'Cancel' }).click()
  await expect(entry(page, 'Fire department')).toBeVisible()
  // The pattern fits both Firefighters and Fire department, so one row means that the second Save
  // changed the first record instead of adding another.
  expect((await owner.from('discounts').select('name').ilike('name', 'Fire%')).data).toHaveLength(1)
})
