/*
 * Tests what a job costs: line items, discounts, codes, fees, tax and store credit, and whether
 * the page, the database and the customer's messages agree on it. `newJob` gives a test a job with
 * known amounts, made directly in the database. `adjust` opens the menu of adjustments, `sheet`
 * finds the dialog that follows, and `totals` reads the result. Several tests change data through
 * `owner` while the page is open, to see that old amounts are not sent or saved. The `local`
 * helper sets up failures and empties or reads the outbox.
 */
import type { Locator } from '@playwright/test'
import type { SupabaseClient } from '@supabase/supabase-js'
import { ADDON, CUSTOMER, JOB } from '../backend/seed/ids.ts'
import { openJob, openPane } from './console.ts'
import { expect, hearsNothing, type Page, signIn, test } from './fixtures.ts'

/** A taxable detail of $240 and $40 of untaxed pet hair; only jobs that staff make get their discounts by themselves. */
async function newJob(owner: SupabaseClient, customer_id: string): Promise<string> {
  // Starts most sums in these tests at $280.00, with $240.00 of it taxable. The items follow in a
  // second call because they need the new job's id.
  const job = { customer_id, package: 'Full Detail', status: 'Confirmed', service_date: '2031-05-06', source: 'import' }
  const { data } = await owner.from('jobs').insert(job).select('id').single().throwOnError()
  const p_items = [
    { kind: 'service', name: 'Full Detail', qty: 1, unit_price: 240 },
    { kind: 'addon', addon_id: ADDON.untaxed, name: 'Pet hair', qty: 1, unit_price: 40 },
  ]
  await owner.rpc('job_save_items', { p_job: data.id, p_items }).throwOnError()
  return data.id
}

/**
 * The exact name matters because names match in part by default: 'Invoice' would also find 'Send
 * Invoice', which opens on top of it.
 */
const sheet = (page: Page, name: string) => page.getByRole('dialog', { name, exact: true })
const totals = (page: Page) => page.getByRole('region', { name: 'Line items' }).locator('.totals')

/**
 * Looks for the button within `place`, since the payment dialog has one too, but for the menu item
 * on the whole page. It stops when the item is pressed; filling in the dialog is left to the
 * caller.
 */
async function adjust(page: Page, name: string, place: Page | Locator = page): Promise<void> {
  await place.getByRole('button', { name: 'Apply adjustment' }).click()
  await page.getByRole('menuitem', { name, exact: true }).click()
}

test('a job gets a code, a fee and its tax, and the database agrees with every line', async ({ page, owner }) => {
  const job = await newJob(owner, CUSTOMER.priya)
  await signIn(page, 'owner')
  await openJob(page, job)
  await expect(totals(page)).toContainText('Subtotal $280.00')

  await adjust(page, 'Coupon')
  // The beginning of a code is not enough. The full code is accepted in small letters and with a
  // space, and appears as SPRING10.
  await sheet(page, 'Apply code').getByLabel('Code').fill('spr')
  await sheet(page, 'Apply code').getByRole('button', { name: 'Apply' }).click()
  await expect(sheet(page, 'Apply code')).toContainText("This code isn't valid")
  await sheet(page, 'Apply code').getByLabel('Code').fill('spring 10')
  await sheet(page, 'Apply code').getByRole('button', { name: 'Apply' }).click()
  await expect(totals(page)).toContainText('Code SPRING10 −$28.00')

  await adjust(page, 'Fee')
  await sheet(page, 'Fee').getByRole('button', { name: 'Travel fee · $25.00' }).click()
  await sheet(page, 'Fee').getByRole('button', { name: 'Add fee' }).click()
  await expect(totals(page)).toContainText('Travel fee +$25.00')

  // What is collected follows the price.
  await page.getByRole('button', { name: 'Collect Payment' }).click()
  const collect = sheet(page, 'Collect Payment')
  // $280.00 less the code's $28.00 plus the fee of $25.00.
  await expect(collect.getByLabel('Amount', { exact: true })).toHaveValue('277.00')
  await adjust(page, 'Tax rate', collect)
  await sheet(page, 'Tax rate').getByLabel('Rate (%)').fill('8')
  // Discount and fee are shared out over the lines, and $240 of $280 is taxable: $277.00 × 240 /
  // 280 is $237.43, and 8% of that is $18.99. Together with $277.00 this makes the $295.99 that
  // the dialog, the totals and the database must all show.
  await expect(sheet(page, 'Tax rate')).toContainText('Tax on this job: $18.99 (taxable lines only)')
  await sheet(page, 'Tax rate').getByRole('button', { name: 'Apply' }).click()
  await expect(collect.getByLabel('Amount', { exact: true })).toHaveValue('295.99')
  await page.keyboard.press('Escape')
  await expect(totals(page)).toContainText('Tax 8% +$18.99')
  await expect(totals(page)).toContainText('Total $295.99')
  await expect(totals(page)).toContainText('Amount due $295.99')

  const { data } = await owner.from('jobs').select('total,balance_due').eq('id', job).single()
  expect(data).toEqual({ total: 295.99, balance_due: 295.99 })
})

test('discounts by rule and by hand come once, also after a lost answer, and go with a reason', async ({
  page,
  owner,
  local,
}) => {
  const job = await newJob(owner, CUSTOMER.victor)
  await signIn(page, 'manager')
  await openJob(page, job)
  await page.getByText('Customer has a discount available · Regulars (10% off)').waitFor()
  await page.getByRole('button', { name: 'Apply', exact: true }).click()
  await expect(totals(page)).toContainText('Automatic · Regulars −$28.00')
  await expect(page.getByText('Customer has a discount available')).toHaveCount(0)

  await adjust(page, 'Discount')
  const discount = sheet(page, 'Add discount')
  await discount.getByRole('button', { name: 'Loyalty' }).click()
  // No value has been entered yet, so the form refuses. Its message speaks of a percent because
  // that is the kind selected before the next click.
  await discount.getByRole('button', { name: 'Apply' }).click()
  await expect(discount).toContainText('Enter a percent between 1 and 100.')
  await discount.getByRole('radio', { name: 'Amount off ($)' }).click()
  await discount.getByLabel('Value', { exact: true }).fill('20')
  // The answer to the new discount gets lost, and the job can't be read to find out whether it was
  // recorded. The page has to keep checking until the switches are lifted, and must not add it
  // twice: $280 − $28 − $20 is $232, while a second $20 would leave $212.
  await local('switches', { 'rpc:job_discount_add_manual': 'lost!', 'rest:jobs': '500!' })
  await discount.getByRole('button', { name: 'Apply' }).click()
  await expect(discount).toContainText('Checking whether it was recorded…')
  await local('switches', undefined, 'DELETE')
  await expect(totals(page)).toContainText('Manual · Loyalty (by manager) −$20.00')
  await expect(totals(page)).toContainText('Total $232.00')

  await totals(page).getByRole('button', { name: 'Remove Automatic · Regulars' }).click()
  const reason = page.getByRole('dialog', { name: /^Remove/ })
  await reason.getByLabel('Reason').fill('Not for fleets')
  await reason.getByRole('button', { name: 'Remove' }).click()
  await expect(totals(page)).toContainText('Total $260.00')
  // The comparison expects a single entry, so the removal is logged once, together with its
  // reason. The search ignores case.
  const { data } = await owner.from('activity_log').select('message').eq('entity_id', job).ilike('message', '%removed%')
  expect(data).toEqual([{ message: expect.stringContaining('Discount removed — Regulars: Not for fleets') }])
})

test('customers are told the price that holds now, whoever changed it', async ({ page, owner, local }) => {
  const job = await newJob(owner, CUSTOMER.priya)
  // The test depends on the page still holding $280.00 while the price changes elsewhere, so this
  // comes before the sign-in.
  await hearsNothing(page)
  await signIn(page, 'owner')
  await openJob(page, job)
  await expect(totals(page)).toContainText('Amount due $280.00')
  // On another console.
  const call = (name: string, values: object) => owner.rpc(name, { p_job: job, ...values }).throwOnError()
  // Ten percent of $280.00 is $28.00, and with the fee of $25.00 the price becomes $277.00. The
  // reminder must use that and not the amount on the page.
  await call('job_discount_add_manual', { p_name: 'Loyalty', p_kind: 'percent', p_value: 10 })
  await call('job_charge_add', { p_name: 'Travel fee', p_mode: 'fixed', p_value: 25 })

  // Empties the outbox so that the list compared below holds just the reminder sent next.
  await local('outbox', undefined, 'DELETE')
  await page.getByRole('button', { name: 'More actions' }).click()
  await page.getByRole('menuitem', { name: 'Send Reminder' }).click()
  await expect(page.getByText('Reminder email sent')).toBeVisible()
  const lines = 'Loyalty: -$28.00\nTravel fee: $25.00\n\nTotal: $277.00\nPaid: $0.00\nBalance: $277.00'
  expect(await local('outbox?kind=email', undefined, 'GET')).toMatchObject([{ body: expect.stringContaining(lines) }])

  // Each of the two dialogs reads the job when it opens; the price changes after that.
  const opening = async (press: () => Promise<void>) => {
    // Starts listening before the press; a quick response could otherwise be over before the wait
    // begins.
    const read = page.waitForResponse(/\/rest\/v1\/jobs\?/)
    await press()
    await read
  }
  await opening(() => page.getByRole('button', { name: 'View Invoice' }).click())
  await expect(page.frameLocator('iframe[title^="Invoice"]').getByText('$277.00').first()).toBeVisible()
  await opening(() => sheet(page, 'Invoice').getByRole('button', { name: 'Send Invoice' }).click())
  // The dialog has read $277.00, and the tax now makes it $295.99. The first press must send
  // nothing and show the new amount; the second sends it. The single invoice in the database shows
  // that the refused press left none behind.
  await call('job_tax_set', { p_rate: 8 })
  const send = sheet(page, 'Send Invoice')
  await send.getByRole('button', { name: 'Send Invoice' }).click()
  await expect(send).toContainText('What is due on this job has changed meanwhile.')
  await expect(send).toContainText('$295.99')
  await send.getByRole('button', { name: 'Send Invoice' }).click()
  await expect(page.getByText(/^Invoice INV-.* sent to priya@example.com$/)).toBeVisible()
  const { data } = await owner.from('invoices').select('final_amount').eq('job_id', job)
  expect(data).toEqual([{ final_amount: 295.99 }])

  // Pays $4.01 more than is due. The message must give the balance as $0.00 and not as a negative
  // amount.
  await owner.from('payments').insert({ job_id: job, amount: 300, payment_method: 'Cash' }).throwOnError()
  // Leaves the console's document, so that the job opens without anything the page held in memory.
  await page.goto('about:blank')
  await openJob(page, job)
  await local('outbox', undefined, 'DELETE')
  await page.getByRole('button', { name: 'More actions' }).click()
  await page.getByRole('menuitem', { name: 'Send Reminder' }).click()
  await expect(page.getByText('Reminder email sent')).toBeVisible()
  const paid = 'Total: $295.99\nPaid: $300.00\nBalance: $0.00'
  expect(await local('outbox?kind=email', undefined, 'GET')).toMatchObject([{ body: expect.stringContaining(paid) }])
})

test('an overpayment becomes store credit, pays another job and comes back', async ({ page, owner, local }) => {
  const other = await newJob(owner, CUSTOMER.walt)
  await signIn(page, 'owner')
  await openJob(page, JOB.overpaid)
  await page.getByRole('button', { name: 'Move $20.00 overpayment to credit' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Move to credit' }).click()
  await expect(page.getByText('$20.00 moved to store credit')).toBeVisible()
  await expect(page.getByRole('button', { name: /overpayment/ })).toHaveCount(0)

  await page.getByRole('button', { name: 'Resend Receipt' }).click()
  const receipt = sheet(page, 'Resend Receipt')
  await expect(receipt.getByRole('button', { name: 'Moved to store credit — $20.00' })).toBeVisible()
  await local('outbox', undefined, 'DELETE')
  await receipt.getByLabel('Send To').fill('walt@example.com')
  await receipt.getByRole('button', { name: 'Resend Receipt' }).click()
  await expect(page.getByText('Receipt sent to walt@example.com')).toBeVisible()
  expect(await local('outbox?kind=email', undefined, 'GET')).toMatchObject([
    { body: expect.stringMatching(/We moved \$20\.00 .* to your store credit\./) },
  ])

  await page.goto('about:blank')
  await openJob(page, other)
  await adjust(page, 'Credit')
  // Suggests the whole credit of $20.00, which is less than the $280.00 due. Using it brings the
  // amount due to $260.00, and returning it restores both sides.
  await expect(sheet(page, 'Use store credit').getByLabel('Amount to use')).toHaveValue('20.00')
  await sheet(page, 'Use store credit').getByRole('button', { name: 'Use credit' }).click()
  await expect(totals(page)).toContainText('Amount due $260.00')
  await page.getByRole('button', { name: 'Return to store credit' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Return it' }).click()
  await expect(totals(page)).toContainText('Amount due $280.00')

  await page.getByRole('button', { name: 'Walt Jernigan' }).click()
  const credit = page.getByRole('region', { name: 'Store credit' })
  await expect(credit).toContainText(/Balance\s+\$20.00/)
  await credit.getByRole('button', { name: 'Add store credit' }).click()
  await sheet(page, 'Add store credit').getByLabel('Amount').fill('12.5')
  await sheet(page, 'Add store credit').getByLabel('Reason').fill('Late by an hour')
  await sheet(page, 'Add store credit').getByRole('button', { name: 'Add credit' }).click()
  await expect(credit).toContainText(/Balance\s+\$32.50/)
  // No dollar sign may stand between the reason and the amount, so the two must belong together
  // and not come from separate entries.
  await expect(credit).toContainText(/Late by an hour[^$]*\+\$12.50/)
})

test('a Manager without pricing sees no amount, and changes only what they may', async ({ page, owner }) => {
  const Manager = { misc: { pricing: false }, jobs: { update: false }, payments: { create: false } }
  await owner.from('business_settings').update({ role_prefs: { Manager } }).eq('business_id', 'demo').throwOnError()
  // The settings row is shared with other tests that sign in as manager, so the rights are put
  // back even when an expectation fails.
  try {
    await signIn(page, 'manager')
    await openJob(page, JOB.travelAndTax)
    await expect(totals(page)).toContainText('Travel fee')
    // What the crew earns is theirs to settle.
    const cards = page.getByRole('dialog').locator('section:not(#jd-pay, #jd-pay *)')
    // Without this, the next check would also pass if the selector found no section.
    await expect(cards).not.toHaveCount(0)
    await expect(cards.filter({ hasText: /\$\d/ })).toHaveCount(0)
    await expect(totals(page).getByRole('button')).toHaveCount(0)
    await page.getByRole('button', { name: 'Apply adjustment' }).click()
    // Compares the complete menu in order, so an extra entry such as a fee, a tax rate or a credit
    // would fail the test.
    await expect(page.getByRole('menuitem')).toHaveText(['Discount', 'Coupon'])
  } finally {
    await owner.from('business_settings').update({ role_prefs: null }).eq('business_id', 'demo').throwOnError()
  }
})

test('the Owner sets the tax of new jobs and the fees to choose from', async ({ page, owner }) => {
  await signIn(page, 'owner')
  await openPane(page, 'Taxes, fees & referrals')
  const settings = page.locator('#settab-adjust')
  await settings.getByRole('switch', { name: 'Charge tax on new jobs' }).click()
  // Lies above the limit of 30, so the first Save is refused. The new fee has to stay in the form
  // until the second Save.
  await settings.getByLabel('Default rate (%)').fill('88.75')
  await settings.getByRole('button', { name: 'Add a fee' }).click()
  const fee = settings.getByRole('group', { name: 'New fee' })
  await fee.getByRole('radio', { name: '%' }).click()
  await fee.getByLabel('Value', { exact: true }).fill('3')
  await fee.getByLabel('Fee name').fill('Card fee')
  // Somebody else changed what this person leaves alone.
  const referral_prefs = { enabled: false }
  // Happens while the form is open. Saving taxes and fees must not write back the referral
  // settings that the page loaded earlier.
  await owner.from('business_settings').update({ referral_prefs }).eq('business_id', 'demo').throwOnError()
  await settings.getByRole('button', { name: 'Save' }).click()
  await expect(settings).toContainText('Enter a rate from 0 to 30%.')
  await settings.getByLabel('Default rate (%)').fill('8.875')
  await settings.getByRole('button', { name: 'Save' }).click()
  await expect(settings.getByText('Saved ✓')).toBeVisible()
  // Builds the query without sending it; the request goes out when `stored` is awaited.
  const stored = owner.from('business_settings').select('tax_prefs,referral_prefs').eq('business_id', 'demo')
  expect((await stored).data).toEqual([{ tax_prefs: { enabled: true, rate: 8.875, show_zero: false }, referral_prefs }])

  const job = await newJob(owner, CUSTOMER.priya)
  await openJob(page, job)
  // The job was made after the save and takes the default rate by itself: 8.875% of the taxable
  // $240.00 is $21.30, and the $40.00 line adds nothing.
  await expect(totals(page)).toContainText('Tax 8.875% +$21.30')
  await adjust(page, 'Fee')
  await expect(sheet(page, 'Fee').getByRole('button', { name: 'Card fee · 3%' })).toBeVisible()
})
