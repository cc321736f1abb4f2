/*
 * Takes money for a job through the payment sheet and compares what the screen says with the rows
 * in `payments`. The usual path is `collect`, which opens the job and its sheet, then a method and
 * a press inside the sheet, and last `paymentsOf`. Whatever disturbs a payment, such as a lost
 * answer, a second tab or a change from elsewhere, is put between opening the sheet and pressing,
 * so the order of the lines is the scenario.
 */
import type { SupabaseClient } from '@supabase/supabase-js'
import { JOB } from '../backend/seed/ids.ts'
import { openJob } from './console.ts'
import { expect, hearsNothing, type Page, signIn, test } from './fixtures.ts'

const GOOD_CARD = '4111 1111 1111 1111'

const sheet = (page: Page) => page.getByRole('dialog', { name: 'Collect Payment' })
const method = (page: Page, name: string) => sheet(page).getByRole('radio', { name, exact: true })
const press = (page: Page, name: string) => sheet(page).getByRole('button', { name }).click()

async function collect(page: Page, job: string): Promise<void> {
  await openJob(page, job)
  await page.getByRole('button', { name: 'Collect Payment' }).click()
}

/**
 * Needs an open sheet and does not wait for the outcome; the caller does. It picks the method and
 * fills the card anew each time, so it also serves for a second try after a refusal.
 */
async function charge(page: Page, card = GOOD_CARD): Promise<void> {
  await method(page, 'Square').click()
  await sheet(page).getByLabel('Card number').fill(card)
  await press(page, 'Charge with Square')
}

/**
 * Sorted by creation, so expected rows can be listed in the order they were paid. `toMatchObject`
 * on an array also compares its length, so an extra payment makes those tests fail.
 */
async function paymentsOf(owner: SupabaseClient, job: string) {
  const columns = 'id,amount,payment_method,payment_type,reference_number'
  const { data } = await owner.from('payments').select(columns).eq('job_id', job).order('created_at')
  return data ?? []
}

test('a deposit by card, and the rest in cash', async ({ page, owner }) => {
  await signIn(page, 'owner')
  await collect(page, JOB.travelAndTax)
  await expect(sheet(page).getByLabel('Amount', { exact: true })).toHaveValue('510.72')
  await sheet(page).getByRole('radio', { name: 'Deposit (25%)' }).click()
  // A quarter of 510.72 is 127.68, which leaves 383.04 for the cash payment. The declined try must
  // leave the sheet open with the deposit still chosen, because the next `charge` does not choose
  // it again.
  await charge(page, '4000 0000 0000 0002')
  await expect(sheet(page).getByRole('alert').filter({ hasText: 'Card was declined.' })).toBeVisible()
  await charge(page)
  await expect(page.getByText('Charged $127.68 with Square.')).toBeVisible()
  await expect(sheet(page)).toHaveCount(0)
  await expect(page.getByRole('region', { name: 'Invoices' })).toContainText('Not sent to the customer.')

  await page.getByRole('button', { name: 'Collect Payment' }).click()
  await expect(sheet(page).getByRole('radio', { name: 'Remaining balance' })).toBeChecked()
  await method(page, 'Cash').click()
  await sheet(page).getByLabel('Notes').fill('Paid in the driveway')
  // Sent with status 200, so only the body tells that this is no answer from the database. It
  // meets one request; the payment must still end up stored, and once.
  const signInOfHotel = { json: { status: 'signed out' } }
  await page.route('**/rest/v1/payments*', (route) => route.fulfill(signInOfHotel), { times: 1 })
  await press(page, 'Record Payment')
  await expect(page.getByText('Payment of $383.04 synced to database.')).toBeVisible()
  await expect(page.getByRole('button', { name: 'Paid in full' })).toBeDisabled()
  expect(await paymentsOf(owner, JOB.travelAndTax)).toMatchObject([
    { amount: 127.68, payment_method: 'Square', payment_type: 'Deposit' },
    { amount: 383.04, payment_method: 'Cash', payment_type: 'Balance' },
  ])
})

test('a card charge without an answer is finished, not made twice', async ({ page, local, owner }) => {
  await signIn(page, 'owner')
  await collect(page, JOB.dayOne)
  // The card is charged, but neither the answer nor the job arrives.
  await local('switches', { charge: 'lost!' })
  await page.route('**/rest/v1/jobs?*', (route) => route.abort())
  await charge(page)
  // The job is asked for again and again before that.
  const timeout = 30_000
  await expect(sheet(page).getByText('No answer. The card may have been charged.')).toBeVisible({ timeout })

  // While the outcome of the charge is unknown, cash is refused as well: the customer might
  // otherwise pay twice.
  await method(page, 'Cash').click()
  await press(page, 'Record Payment')
  await expect(sheet(page).getByText(/^A card charge of \$[\d.]+ for job #\d+ got no answer/)).toBeVisible()
  // The switch goes before the charge is finished, but reads of the job stay cut off to the end of
  // the test. That is why the last message gets the long timeout too.
  await local('switches', undefined, 'DELETE')
  await press(page, 'Finish that charge')
  await charge(page)
  await expect(page.getByText(/^Charged \$[\d.]+ with Square\.$/)).toBeVisible({ timeout })
  expect(await paymentsOf(owner, JOB.dayOne)).toMatchObject([{ payment_method: 'Square' }])
})

test('two tabs that collect the same money charge the card once', async ({ page, context, local, owner }) => {
  await signIn(page, 'owner')
  await collect(page, JOB.daySix)
  // A page of the same context shares the session, so the second tab needs no sign-in.
  const other = await context.newPage()
  await collect(other, JOB.daySix)
  await method(other, 'Square').click()
  // Keeps the first charge under way long enough to try Escape, which must not close the sheet,
  // and to charge from the other tab.
  await local('switches', { charge: 'slow' })
  await charge(page)
  await expect(sheet(page).getByRole('button', { name: 'Processing…' })).toBeVisible()
  await page.keyboard.press('Escape')
  await expect(sheet(page)).toBeVisible()
  await charge(other)
  await expect(page.getByText(/^Charged/)).toBeVisible()
  await expect(other.getByText(/^Charged/)).toBeVisible()

  // Both tabs report a charge, so only the single payment and the single line in the log prove
  // that they share one.
  expect(await paymentsOf(owner, JOB.daySix)).toHaveLength(1)
  const lines = owner.from('activity_log').select('message').eq('entity_id', JOB.daySix)
  expect((await lines.like('message', '%Payment recorded%')).data).toHaveLength(1)
})

test('what another device collected meanwhile is not asked for again', async ({ page, owner }) => {
  await hearsNothing(page)
  await signIn(page, 'owner')
  await collect(page, JOB.todayUnassigned)
  await method(page, 'Zelle').click()
  const deposit = { job_id: JOB.todayUnassigned, amount: 50, payment_method: 'Cash', payment_type: 'Deposit' }
  // Inserted after the sheet has read the job, and the page hears nothing of it. The press must
  // therefore find the deposit itself, record nothing and move the choice to the remaining
  // balance.
  await owner.from('payments').insert(deposit)
  await press(page, 'Record Payment')
  await expect(sheet(page).getByText(/has changed meanwhile/)).toBeVisible()
  await expect(sheet(page).getByRole('radio', { name: 'Remaining balance' })).toBeChecked()
  expect(await paymentsOf(owner, JOB.todayUnassigned)).toHaveLength(1)
})

test('whoever collects hears first that the job was cancelled meanwhile', async ({ page, owner }) => {
  await hearsNothing(page)
  await signIn(page, 'owner')
  await collect(page, JOB.nextWeek)
  // Kept for comparison, so the test does not depend on whether the job already has payments.
  const before = await paymentsOf(owner, JOB.nextWeek)
  await owner.from('jobs').update({ status: 'Cancelled' }).eq('id', JOB.nextWeek).throwOnError()
  await charge(page)
  await expect(sheet(page).getByText(/^This job was cancelled meanwhile/)).toBeVisible()
  expect(await paymentsOf(owner, JOB.nextWeek)).toEqual(before)
  // The first press only brought the notice. This one goes through with the card details still in
  // the form.
  await press(page, 'Charge with Square')
  await expect(page.getByText(/^Charged/)).toBeVisible()
})

test('a charge that the job does not show is recorded by hand', async ({ page, local, owner }) => {
  await signIn(page, 'owner')
  await collect(page, JOB.overridden)
  await local('switches', { charge: 'unrecorded' })
  await charge(page)
  await expect(sheet(page).getByText(/couldn't be saved on the job.* don't charge again/)).toBeVisible()
  // The sheet moves to Other by itself and brings the reference of the charge along, so the
  // recorded row can be traced back to it.
  await expect(method(page, 'Other')).toBeChecked()
  await press(page, 'Record Payment')
  await expect(sheet(page)).toHaveCount(0)
  expect(await paymentsOf(owner, JOB.overridden)).toMatchObject([
    { payment_method: 'Other', reference_number: expect.stringMatching(/^sqp_/) },
  ])
})

test("the customer's gift card pays what it holds", async ({ page, owner }) => {
  await signIn(page, 'owner')
  await collect(page, JOB.todayInProgress)
  await method(page, 'Gift card').click()
  await expect(sheet(page).getByLabel('Gift card', { exact: true })).toHaveText(/Birthday card · AAAA · \$100\.00/)
  await press(page, 'Pay with Gift Card')
  await expect(page.getByText('Gift card payment of $100.00 recorded.')).toBeVisible()
  expect(await paymentsOf(owner, JOB.todayInProgress)).toMatchObject([{ amount: 100, payment_method: 'Gift card' }])

  await page.getByRole('button', { name: 'Collect Payment' }).click()
  await method(page, 'Gift card').click()
  // The card held $100.00 and has paid all of it, so it is no longer offered although the job
  // still has a balance to collect.
  await expect(sheet(page).getByLabel('Gift card', { exact: true })).toHaveText(/No cards on file/)
  await press(page, 'Pay with Gift Card')
  await expect(sheet(page).getByText('Pick a gift card or type its code.')).toBeVisible()
  await sheet(page).getByLabel('Or type a code').fill('demc-cccc-cccc')
  await press(page, 'Pay with Gift Card')
  await expect(sheet(page).getByText('Nothing is left on this gift card.')).toBeVisible()
})
