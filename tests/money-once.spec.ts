/*
 * Loses the answer to a payment on purpose and checks that the money is still booked once, for a
 * payment that is merely recorded and for one taken from a gift card. Every test makes its own
 * job, arms `loseAnswer`, pays with `take` and then leaves the app to find out what happened,
 * either after the network returns or after the server recovers. `standsOnce` closes each test by
 * comparing the page, the payments table and the activity log.
 */
import type { SupabaseClient } from '@supabase/supabase-js'
import { CUSTOMER } from '../backend/seed/ids.ts'
import { openJob } from './console.ts'
import { expect, type Page, signIn, test } from './fixtures.ts'

/** A payment whose answer gets lost is taken once, and nothing else is taken before that is known. */

const CHECKING = 'Checking whether it was recorded…'

const sheet = (page: Page) => page.getByRole('dialog', { name: 'Collect Payment' })

/** A job of $400, whose customer has a gift card of $300. */
async function newJob(owner: SupabaseClient): Promise<string> {
  // The job and the gift card share this id, each in its own table. A fresh one for every test
  // keeps payments and log lines apart.
  const id = crypto.randomUUID()
  const job = { id, customer_id: CUSTOMER.priya, package: 'Full Detail', status: 'Confirmed', source: 'import' }
  await owner.from('jobs').insert(job).throwOnError()
  const p_items = [{ kind: 'service', name: 'Full Detail', qty: 1, unit_price: 400 }]
  await owner.rpc('job_save_items', { p_job: id, p_items }).throwOnError()
  const card = { id, customer_id: CUSTOMER.priya, name: 'For the wait', initial_amount: 300 }
  await owner.from('gift_cards').insert(card).throwOnError()
  return id
}

const WAYS = [
  { method: 'Zelle', button: 'Record Payment', told: 'Payment of $300.00 synced to database.' },
  { method: 'Gift card', button: 'Pay with Gift Card', told: 'Gift card payment of $300.00 recorded.' },
]

async function take(page: Page, { method, button }: (typeof WAYS)[number]): Promise<void> {
  await page.getByRole('button', { name: 'Collect Payment' }).click()
  await sheet(page).getByRole('radio', { name: method, exact: true }).click()
  await sheet(page).getByRole('radio', { name: 'Custom amount' }).click()
  await sheet(page).getByLabel('Amount', { exact: true }).fill('300')
  // The card's balance has to be shown before paying, or the click could come before the card is
  // loaded.
  if (method === 'Gift card') await expect(sheet(page).getByLabel('Gift card', { exact: true })).toHaveText(/\$300/)
  await sheet(page).getByRole('button', { name: button }).click()
}

/**
 * The two ways of paying use different addresses: one writes to the payments table, the other
 * calls a function.
 */
const isPayment = /\/rest\/v1\/payments|\/functions\/v1\/gift-cards/

/** The server stores the next payment; nobody hears of it, and then that happens. */
const loseAnswer = (page: Page, next: () => Promise<unknown>) =>
  page.route(
    isPayment,
    async (route) => {
      // The order matters: the server handles the request first, then the trouble starts, and only
      // then does the page see its connection break. The route works once, so whatever the app
      // asks afterwards gets through to the real state of things.
      await route.fetch()
      await next()
      await route.abort('connectionreset')
    },
    { times: 1 },
  )

for (const way of WAYS) {
  const { method, told } = way

  const standsOnce = async (page: Page, owner: SupabaseClient, job: string) => {
    await expect(page.getByText(told).first()).toBeVisible()
    await expect(sheet(page)).toHaveCount(0)
    const payments = await owner.from('payments').select('amount,payment_method').eq('job_id', job)
    expect(payments.data).toEqual([{ amount: 300, payment_method: method }])
    // A Supabase query runs anew each time it is awaited, so every poll below fetches the log
    // afresh.
    const lines = owner.from('activity_log').select('message').eq('entity_id', job).ilike('message', '%payment%')
    await expect
      .poll(async () => (await lines).data)
      .toEqual([{ message: expect.stringContaining(`Payment recorded — $300.00 via ${method}`) }])
  }

  test(`${method}: the network goes with the answer, and comes back`, async ({ page, context, owner }) => {
    const job = await newJob(owner)
    await signIn(page, 'owner')
    await openJob(page, job)
    await loseAnswer(page, () => context.setOffline(true))
    await take(page, way)
    await expect(sheet(page).getByText(CHECKING)).toBeVisible()
    await expect(sheet(page).getByRole('button', { name: 'Processing…' })).toBeVisible()

    // Whoever closes it and begins anew doesn't take the money twice.
    await sheet(page).getByRole('button', { name: 'Close' }).click()
    await expect(sheet(page)).toHaveCount(0)
    await page.getByRole('button', { name: 'Collect Payment' }).click()
    await expect(sheet(page).getByText(CHECKING)).toBeVisible()
    await context.setOffline(false)
    await standsOnce(page, owner, job)
    // Of $400 the $300 is taken off once, which leaves $100. A second booking would have left
    // less.
    await expect(page.getByRole('region', { name: 'Line items' })).toContainText('Amount due $100.00')
  })

  test(`${method}: the server knows nothing for a while`, async ({ page, owner, local }) => {
    const job = await newJob(owner)
    await signIn(page, 'owner')
    await openJob(page, job)
    // Jobs, payments and gift cards all fail, so the app can neither learn the outcome nor try
    // again until the switches are cleared.
    const away = { 'rest:jobs': '500!', 'rest:payments': '500!', 'fn:gift-cards': '500!' }
    await loseAnswer(page, () => local('switches', away))
    await take(page, way)
    // Makes sure the app has asked at least once in vain. Without this wait the server might
    // recover before the first question.
    await page.waitForResponse((response) => isPayment.test(response.url()) && response.status() === 500)
    await expect(sheet(page).getByText(CHECKING)).toBeVisible()
    await local('switches', undefined, 'DELETE')
    await standsOnce(page, owner, job)
  })
}
