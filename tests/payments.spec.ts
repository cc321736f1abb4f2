/*
 * Drives the Payments page in a browser as the owner and checks the outcome both on screen and in
 * the database. A test usually has settledJob build a fully paid job through the owner's client,
 * looks up its number with numberOf, and lets refund find that job in the list and open its refund
 * dialog. The database client runs outside the page, so requests blocked in the browser leave it
 * working. Switches set through local make a server function misbehave and have to be cleared
 * before the page can recover.
 */
import { randomUUID } from 'node:crypto'
import type { SupabaseClient } from '@supabase/supabase-js'
import { ADDON, GIFT_CARD, JOB, SERVICE } from '../backend/seed/ids.ts'
import { moneyExample } from '../src/shared/rules/invoices/money-example.ts'
import { choose, expect, type Page, signIn, test } from './fixtures.ts'

const dialog = (page: Page) => page.getByRole('dialog', { name: 'Refund Payment' })
/**
 * Finds the job by its id rather than by the text shown, so it still points at the same card once
 * the amounts on it have changed.
 */
const card = (page: Page, job: string) => page.locator(`#payments-list [data-job-id="${job}"]`)
const search = (page: Page, text: string) => page.getByRole('searchbox', { name: 'Search payments' }).fill(text)

/**
 * Signs in as the owner and returns once the list is visible, so the caller can search at once.
 * first() is there because a click needs exactly one element, even where several buttons bear this
 * name.
 */
async function openPayments(page: Page): Promise<void> {
  await signIn(page, 'owner')
  await page.getByRole('button', { name: 'Payments', exact: true }).first().click()
  await expect(page.locator('#payments-list')).toBeVisible()
}

/**
 * Reads the number from the database and pads it to three digits, the form in which the page shows
 * and searches it: 80 becomes "080", while 1234 stays as it is.
 */
async function numberOf(owner: SupabaseClient, job: string): Promise<string> {
  const { data } = await owner.from('jobs').select('job_number').eq('id', job).single().throwOnError()
  return String(data.job_number).padStart(3, '0')
}

/**
 * Opens the refund dialog for one job by searching for its payment number. It doesn't wait for the
 * dialog, because some callers expect a message in its place.
 */
async function refund(page: Page, number: string): Promise<void> {
  await search(page, `pay-${number}`)
  const found = page.locator('#payments-list').getByRole('article')
  // Waits until the search has narrowed the list to one article. Without this the next steps could
  // read or press a button while other jobs are still listed.
  await expect(found).toHaveCount(1)
  const job = found.getByRole('button').first()
  // A click toggles the card, so it is pressed only when closed. Tests that refund the same job
  // twice may find it still open, and another click would hide the Refund button.
  if ((await job.getAttribute('aria-expanded')) === 'false') await job.click()
  await found.getByRole('button', { name: 'Refund', exact: true }).click()
}

/** A job that came to $295.99: $74.00 paid by card, the rest in cash, and a tip. */
async function settledJob(owner: SupabaseClient): Promise<string> {
  // One random id serves as job id, customer id and part of the email address, so repeated calls
  // don't collide with each other.
  const job = randomUUID()
  const items = [
    { kind: 'service', service_id: SERVICE.ceramic, name: 'Full Detail', unit_price: 240 },
    { kind: 'addon', addon_id: ADDON.untaxed, name: 'Pet hair', unit_price: 40 },
  ]
  // throwOnError stops the test at the step that failed, instead of letting it go on with a wrong
  // total.
  const call = (name: string, values: object) => owner.rpc(name, { p_job: job, ...values }).throwOnError()
  await owner
    .from('customers')
    .insert({ id: job, full_name: 'Maya Torres', email: `${job}@example.com` })
    .throwOnError()
  await owner.from('jobs').insert({ id: job, status: 'Completed', customer_id: job }).throwOnError()
  await call('job_save_items', { p_items: items })
  await call('job_discount_apply_code', { p_code: 'SPRING10' })
  await call('job_charge_add', { p_name: 'Travel fee', p_mode: 'fixed', p_value: 25 })
  await call('job_tax_set', { p_rate: 8 })
  // The amount is in cents: 7400 is the $74.00 that the dialog later shows as the original
  // payment.
  const charge = { action: 'charge', businessId: 'demo', sourceId: 'cnon:card-nonce-ok', amount: 7400 }
  const body = { ...charge, jobId: await numberOf(owner, job), attemptId: randomUUID() }
  const { error } = await owner.functions.invoke('square-payment', { body })
  // invoke hands back an error instead of throwing it, so it has to be checked here.
  expect(error).toBeNull()
  // The first payment of the example is skipped because the card charge above has already made it.
  // The other two are entered as cash.
  const [, balance, tip] = moneyExample.settled.payments
  const cash = [balance, tip].map((payment) => ({
    job_id: job,
    amount: payment?.amount,
    payment_type: payment?.label,
    payment_method: 'Cash',
  }))
  await owner.from('payments').insert(cash).throwOnError()
  return job
}

// Both cases give back $30.00 of the $74.00 card payment, so Paid falls from $295.99 to $265.99.
// Lowering the price takes the total down too and leaves a balance of 0; otherwise the total stays
// and $30.00 is due again.
for (const { mode, said, money } of [
  {
    mode: 'Lower the price',
    said: 'Refunded $30.00 — the job price was lowered.',
    money: ['Total$265.99', 'Paid$265.99', 'Balance$0.00'],
  },
  {
    mode: 'Customer still owes it',
    said: 'Refunded $30.00 — the customer owes it again.',
    money: ['Total$295.99', 'Paid$265.99', 'Balance$30.00'],
  },
]) {
  test(`part of a card payment goes back: ${mode}`, async ({ page, owner }) => {
    const job = await settledJob(owner)
    await openPayments(page)
    const number = await numberOf(owner, job)
    await refund(page, number)
    await expect(dialog(page)).toContainText('Original Payment $74.00')
    await dialog(page).getByLabel('Amount to Refund').fill('30')
    await dialog(page).getByRole('radio', { name: mode }).click()
    await dialog(page).getByRole('button', { name: 'Confirm Refund' }).click()
    // The first confirmation is refused for want of a reason. The amount and the mode aren't
    // entered again afterwards, so the dialog has to keep them.
    await expect(dialog(page).getByText('A reason is required.')).toBeVisible()
    await dialog(page).getByLabel('Reason').fill('A scratch on the door')
    await dialog(page).getByRole('button', { name: 'Confirm Refund' }).click()
    await expect(page.getByText(said)).toBeVisible()

    // Given a list, toHaveText compares the number of rows and their order as well as their text.
    await expect(card(page, job).locator('.pay-money > div')).toHaveText(money)
    await expect(card(page, job)).toContainText('Square, Cash')
    await refund(page, number)
    // 74 less the 30 already returned leaves 44, which the dialog also offers as the next amount.
    await expect(dialog(page)).toContainText('Original Payment $74.00 · $44.00 left to refund')
    await expect(dialog(page).getByLabel('Amount to Refund')).toHaveValue('44.00')
  })
}

test('a job that is cancelled, refunded and restored costs what it did', async ({ page, owner }) => {
  const job = await settledJob(owner)
  const move = (status: string) => owner.from('jobs').update({ status }).eq('id', job).throwOnError()
  await move('Cancelled')
  await openPayments(page)
  // No amount is filled in for this refund: the dialog's own proposal, the whole $74.00, is what
  // gets confirmed.
  await refund(page, await numberOf(owner, job))
  await dialog(page).getByLabel('Reason').fill('Cancelled')
  await dialog(page).getByRole('button', { name: 'Confirm Refund' }).click()
  await expect(page.getByText('Refunded $74.00 — nothing is due on the cancelled job.')).toBeVisible()
  await expect(card(page, job)).toContainText(/Balance\s*Cancelled/)
  await expect(page.locator('#payments-stats')).toContainText(/\$[\d,.]+ on cancelled jobs/)
  await move('Quote')
  const { data } = await owner.from('jobs').select('total,balance_due').eq('id', job).single()
  // The total comes back unchanged. The cash of 221.99 still counts as paid, so 295.99 - 221.99
  // leaves the refunded 74 due.
  expect(data).toEqual({ total: 295.99, balance_due: 74 })
})

test('a refund without an answer is not followed by another one unseen', async ({ page, owner, local }) => {
  const job = await settledJob(owner)
  await openPayments(page)
  await refund(page, await numberOf(owner, job))
  await dialog(page).getByLabel('Amount to Refund').fill('30')
  await dialog(page).getByLabel('Reason').fill('A scratch on the door')
  // The card gets its money, but neither the answer nor the job arrives.
  await local('switches', { 'fn:square-refund': 'lost!' })
  // This blocks job requests of the page alone; numberOf asks through the owner's client and still
  // gets its answer.
  await page.route('**/rest/v1/jobs?*', (route) => route.abort())
  await dialog(page).getByRole('button', { name: 'Confirm Refund' }).click()
  await expect(dialog(page).getByText('Checking whether it was recorded…')).toBeVisible()
  await dialog(page).getByRole('button', { name: 'Close' }).click()
  // With the outcome unknown and the job unreadable, a second attempt must end in a message, not
  // in a dialog that offers the old amount.
  await refund(page, await numberOf(owner, job))
  await expect(page.getByText('Could not load payment info for refund.')).toBeVisible()

  await local('switches', undefined, 'DELETE')
  await page.unroute('**/rest/v1/jobs?*')
  // Nothing is pressed between restoring the connection and this message: the page has to find out
  // by itself that the first refund was recorded.
  await expect(page.getByText('Refunded $30.00 — the job price was lowered.')).toBeVisible()
  await refund(page, await numberOf(owner, job))
  await expect(dialog(page)).toContainText('$44.00 left to refund')
  const { data } = await owner.from('payments').select('amount').eq('job_id', job).eq('payment_type', 'Refund')
  // One row of -30 shows that the card was refunded a single time; refunds are stored as negative
  // payments.
  expect(data).toEqual([{ amount: -30 }])
})

test('a gift card gets its money back once, and the card payment stays', async ({ page, owner, local }) => {
  const balance = async () => {
    const { data } = await owner.from('gift_cards').select('balance').eq('id', GIFT_CARD.partial).single()
    return data?.balance
  }
  const before = await balance()
  await openPayments(page)
  await refund(page, await numberOf(owner, JOB.cardAndGift))
  // The answer of the gift card function gets lost, yet the page must still report the $80.00 as
  // returned.
  await local('switches', { 'fn:gift-cards': 'lost!' })
  await dialog(page).getByRole('button', { name: 'Return to card' }).click()
  await expect(page.getByText('$80.00 returned to the gift card.')).toBeVisible()
  await expect(dialog(page).getByText('Gift card payments')).toHaveCount(0)
  await expect(dialog(page).getByLabel('Amount to Refund')).toBeVisible()
  // Compared with the balance read at the start, so a return booked twice would show up as 160
  // more instead of 80.
  expect(await balance()).toBe(before + 80)
})

test('jobs are found by what they paid, and the chosen chip stays on the device', async ({ page, owner }) => {
  await openPayments(page)
  // A chip's name ends in a count that depends on the data, such as "All 12". The pattern
  // therefore accepts any number, but nothing before or after it.
  const chip = (name: string) =>
    page.getByRole('toolbar', { name: 'Filter payments' }).getByRole('button', { name: new RegExp(`^${name} \\d+$`) })
  await chip('Past due').click()
  await expect(card(page, JOB.pastDue)).toContainText('Unpaid')
  await page.reload()
  await expect(chip('Past due')).toHaveAttribute('aria-pressed', 'true')
  // The chip outlives a reload, so it is set back to All before the method filter is tried on its
  // own.
  await chip('All').click()

  await page.getByRole('button', { name: 'Filters' }).click()
  await choose(page.getByLabel('Method'), 'Check')
  await expect(page.getByRole('button', { name: 'Filters (1)' })).toBeVisible()
  await expect(page.locator('#payments-list article').filter({ hasNotText: 'Check' })).toHaveCount(0)
  // The filter has to go before the next search: a job with no payment wouldn't be listed under
  // Check, and refund waits for exactly one article.
  await page.getByRole('button', { name: 'Clear filters' }).click()

  await refund(page, await numberOf(owner, JOB.todayConfirmed))
  await expect(page.getByText('There is nothing to refund for this job yet.')).toBeVisible()
  await expect(dialog(page)).toHaveCount(0)
})

test('a payment that begins without a job is collected for the one that is picked', async ({ page, owner }) => {
  await signIn(page, 'owner')
  await page.getByRole('button', { name: 'Create new' }).click()
  await page.getByRole('menuitem', { name: 'Payment' }).click()
  const picker = page.getByRole('dialog', { name: 'Record Payment' })
  await picker.getByRole('searchbox', { name: 'Select Job' }).fill('nobody at all')
  // The search matches no job, so there is nothing to continue with.
  await expect(picker.getByRole('button', { name: 'Continue' })).toBeDisabled()
  // Nothing is on its way any more.
  await expect(picker.getByText('No jobs match.')).toBeVisible()
  await expect(picker.locator('.loading')).toHaveCount(0)
  const number = await numberOf(owner, JOB.pastDue)
  await picker.getByRole('searchbox', { name: 'Select Job' }).fill('ruth')
  await picker.getByRole('button', { name: `#${number} — Ruth` }).click()
  await picker.getByRole('button', { name: 'Continue' }).click()
  // The number in the second dialog proves that the picked job was carried over from the first.
  await expect(page.getByRole('dialog', { name: 'Collect Payment' })).toContainText(`Job #${number}`)
})
