/*
 * Drives the technician app in a browser through cash, card and gift card payments, then reads the
 * stored rows back with the owner's client. The usual path is to open the app, let `collect` bring
 * up the payment sheet, work it through `sheet` and `press`, and compare `paymentsOf` with what
 * should be there. Lost connections are staged by taking the browser offline, by aborting or
 * faking routes, or through the `local` switches. The owner's client runs outside the page, so
 * none of the page's routes or its offline state affect what it reads and writes. The sheet wants
 * a signature or the box for an absent customer before it takes money, so the tests provide one of
 * the two.
 */
import { randomUUID } from 'node:crypto'
import type { SupabaseClient } from '@supabase/supabase-js'
import { CUSTOMER, EMPLOYEE, JOB } from '../backend/seed/ids.ts'
import { today } from './days.ts'
import { expect, hearsNothing, type Page, test } from './fixtures.ts'
import { goTo, jobCard, jobPage, openTeamApp } from './team.ts'

/** Money is taken beside the car, with or without a signal, and only once. */

test.beforeEach(async ({ owner }) => {
  // With inspections not required, Start Job can lead straight to Collect Payment, which is the
  // path `collect` takes. The update writes the whole `job_prefs` value, not one key inside it.
  const prefs = { job_prefs: { require_inspections: false } }
  // The client returns a failed update as `error` instead of throwing, so without this check a
  // test would run on with the wrong settings.
  expect((await owner.from('business_settings').update(prefs).eq('business_id', 'demo')).error).toBeNull()
})

/**
 * The dialog changes its accessible name from step to step, and this pattern accepts each name
 * used here. A locator is looked up anew at every use, so the same call follows the sheet from
 * payment to result. The anchors keep other dialogs out, such as Send Receipt, which a test has to
 * find by itself.
 */
const sheet = (page: Page) =>
  page.getByRole('dialog', { name: /^(Collect Payment|Square|Customer signature|Payment Received|Payment Not Saved)$/ })
/**
 * Without `exact`, names match as substrings: "Square" would also find "Charge with Square", and
 * "Back" would find "Back to Jobs", and the click would fail on more than one match.
 */
const press = (page: Page, name: string) => sheet(page).getByRole('button', { name, exact: true }).click()

/**
 * Leaves the payment sheet open for the given customer's job. The job's card must be on the
 * current view, so a job outside today needs a `goTo` first. It works for jobs that are under way
 * and for those not yet started.
 */
async function collect(page: Page, customer: string): Promise<void> {
  await jobCard(page, customer).click()
  const start = jobPage(page).getByRole('button', { name: 'Start Job' })
  const button = jobPage(page).getByRole('button', { name: 'Collect Payment' })
  // `isVisible` below answers at once and doesn't wait. Without this wait, a page still being
  // drawn would count as having no Start Job, and the job would never be started.
  await expect(start.or(button)).toBeVisible()
  if (await start.isVisible()) await start.click()
  await button.click()
}

/**
 * Expects the sheet at the choice of payment method and stops with the card number filled in. The
 * charge itself is left to the caller, who first arranges how it is to fail.
 */
async function enterCard(page: Page): Promise<void> {
  await press(page, 'Square')
  await press(page, 'Square Reader')
  await sheet(page).getByLabel('Card number').fill('4111 1111 1111 1111')
}

/**
 * Draws one stroke on the pad with real mouse events: from 40 right and 60 down of its corner to
 * 160 and 90, so 120 pixels across and 30 down.
 */
async function sign(page: Page): Promise<void> {
  const pad = sheet(page).getByRole('img', { name: 'Customer signature' })
  // Mouse coordinates count from the visible viewport and moving the mouse doesn't scroll, so a
  // pad below the fold would be missed.
  await pad.scrollIntoViewIfNeeded()
  const { x, y } = (await pad.boundingBox())!
  await page.mouse.move(x + 40, y + 60)
  await page.mouse.down()
  // The five steps send moves in between, so the pad receives a drawn line and not a single jump.
  await page.mouse.move(x + 160, y + 90, { steps: 5 })
  await page.mouse.up()
}

/**
 * Oldest first, so callers can rely on position: `.at(-1)` is the latest payment. A read that
 * fails has null as `data` and comes back as an empty list.
 */
async function paymentsOf(owner: SupabaseClient, job: string) {
  const columns = 'amount,payment_method,payment_type'
  return (await owner.from('payments').select(columns).eq('job_id', job).order('created_at')).data ?? []
}

test('cash and a tip without a signal reach the office later, with the signed receipt', async ({
  page,
  context,
  owner,
}) => {
  // The deposit is stored before the app opens, so the sheet starts from a remaining balance, and
  // the cash taken later is expected with the type Balance.
  const deposit = { job_id: JOB.todayInProgress, amount: 50, payment_method: 'Cash', payment_type: 'Deposit' }
  expect((await owner.from('payments').insert(deposit)).error).toBeNull()
  await openTeamApp(page)
  await collect(page, 'Siobhán')
  // Read after the deposit, so the expected amounts below follow from the database and not from a
  // price repeated here.
  const { data: job } = await owner.from('jobs').select('balance_due').eq('id', JOB.todayInProgress).single()
  const received = sheet(page).getByLabel('Amount Received')
  await expect(received).toHaveValue(String(job!.balance_due.toFixed(2)))
  // What is above the price is change, not money that was taken.
  await received.fill(String(job!.balance_due + 11))
  // The balance plus 11 was typed in, so 11 shows as change. The row compared further down carries
  // the balance alone.
  await expect(sheet(page).getByRole('status').filter({ hasText: 'Change Due' })).toContainText('$11.00')
  // This first press comes without a signature and only brings up the request to sign. The exact
  // list of rows later on proves that it recorded nothing.
  await press(page, 'Record Cash Payment')
  await expect(sheet(page).getByText('Ask the customer to sign above')).toBeVisible()
  await sign(page)

  // The connection goes before the payment is confirmed, so the result on the sheet has to come
  // from the phone itself while the office has no row yet.
  await context.setOffline(true)
  // The button that leads away comes up under the second tap.
  await sheet(page).getByRole('button', { name: 'Record Cash Payment' }).dblclick()
  await expect(sheet(page).getByText('Balance is now $0.00 — job marked Paid in Full.')).toBeVisible()
  await expect(sheet(page).getByText('Not saved yet. It will be sent when you are connected.')).toBeVisible()
  // Three choices of tip in a row replace each other and don't add up: the total grows by 20, not
  // by 25, and one Tip row of 20 is expected once the phone is back online.
  await press(page, 'Custom')
  await expect(sheet(page).getByLabel('Custom tip amount')).toBeFocused()
  await press(page, '$5')
  await press(page, '$20')
  await expect(sheet(page).getByText(/New total collected/)).toContainText(`$${(job!.balance_due + 20).toFixed(2)}`)

  await context.setOffline(false)
  // The rows below are read once, without polling, so the test must first wait until the sheet no
  // longer says that something is unsent.
  await expect(sheet(page).getByText('Not saved yet.')).toBeHidden()
  // Exact equality covers two rules at once: the double tap made one Balance row, and the $5 that
  // was replaced left no row behind.
  expect(await paymentsOf(owner, JOB.todayInProgress)).toEqual([
    { amount: 50, payment_method: 'Cash', payment_type: 'Deposit' },
    { amount: job!.balance_due, payment_method: 'Cash', payment_type: 'Balance' },
    { amount: 20, payment_method: 'Cash', payment_type: 'Tip' },
  ])
  // Only the signed invoice counts here. It lists the balance paid now, without the earlier
  // deposit and without the tip.
  const receipt = owner.from('invoices').select('status,amount_paid,signature_png,invoice_payments(amount)')
  expect((await receipt.eq('job_id', JOB.todayInProgress).not('signed_at', 'is', null)).data).toEqual([
    {
      status: 'Paid',
      amount_paid: job!.balance_due,
      signature_png: expect.stringMatching(/^data:image\/png/),
      invoice_payments: [{ amount: job!.balance_due }],
    },
  ])
  // It was for somebody else.
  await press(page, 'Custom')
  // The chosen $20 appears as the custom amount. Emptying the field and leaving it withdraws the
  // tip.
  await expect(sheet(page).getByLabel('Custom tip amount')).toHaveValue('20.00')
  await sheet(page).getByLabel('Custom tip amount').fill('')
  await sheet(page).getByLabel('Custom tip amount').blur()
  await expect(sheet(page).getByText(/New total collected/)).toBeHidden()
  // A withdrawn tip keeps its row with the amount 0 and is not deleted, so the last row is still
  // the tip. Polling is needed because the change is saved after the sheet has already updated.
  await expect.poll(async () => (await paymentsOf(owner, JOB.todayInProgress)).at(-1)?.amount).toBe(0)
  await press(page, 'Back to Jobs')
  await expect(jobPage(page)).toBeHidden()
})

test('cash that a full phone can’t store asks to keep the app open, until the office has it', async ({
  page,
  context,
  owner,
}) => {
  await openTeamApp(page)
  await collect(page, 'Bayline Rentals')
  await sheet(page).getByLabel('Amount Received').fill('10')
  await sheet(page).getByLabel('Customer not present').check()
  // Makes each later `put` into IndexedDB fail as on a full disk. It is patched after the app has
  // opened, so starting up isn't disturbed, and it lasts only as long as this page does: a real
  // reload would bring the normal method back.
  await page.evaluate(() => {
    IDBObjectStore.prototype.put = () => {
      throw new DOMException('The disk is full.', 'QuotaExceededError')
    }
  })
  await context.setOffline(true)
  await press(page, 'Record Cash Payment')
  await expect(sheet(page).getByText('Not saved yet. This phone has no room to store your work.')).toBeVisible()
  await press(page, 'Back to Jobs')
  const notice = page.getByText('Keep the app open until it has reached the office.')
  await expect(notice).toBeVisible()
  let asked = 0
  // The handler must be in place before the reload, because Playwright closes dialogs by itself
  // when nobody listens. Dismissing the browser's question about leaving means staying, so the
  // page and the payment it holds survive.
  page.once('dialog', (question) => {
    asked++
    void question.dismiss()
  })
  // Reloading from inside the page lets the test go on. `page.reload()` would wait for a
  // navigation that the dismissed question prevents.
  await page.evaluate(() => location.reload())
  await expect.poll(() => asked).toBe(1)
  // Logging out is the other way to lose the payment, so it has to warn as well. Staying signed in
  // keeps the page alive for the sending below.
  await page.getByRole('button', { name: 'Open menu' }).click()
  await page.getByRole('button', { name: 'Log out' }).click()
  const leaving = page.getByRole('alertdialog')
  await expect(leaving).toContainText('some is lost if you leave now')
  await leaving.getByRole('button', { name: 'Stay signed in' }).click()

  await context.setOffline(false)
  await expect(notice).toBeHidden()
  expect(await paymentsOf(owner, JOB.todayCompany)).toMatchObject([{ amount: 10, payment_method: 'Cash' }])
})

test('cash for a job that was given away meanwhile stays in sight until the office knows', async ({
  page,
  context,
  owner,
}) => {
  await openTeamApp(page)
  await collect(page, 'Bayline Rentals')
  await sheet(page).getByLabel('Customer not present').check()
  await context.setOffline(true)
  await press(page, 'Record Cash Payment')
  await expect(sheet(page).getByText('Not saved yet.')).toBeVisible()
  await press(page, 'Back to Jobs')
  // The job changes hands while the phone is offline, so the phone learns of it only when its
  // payment is turned down. `p_people` names the whole new crew, which takes the technician off.
  await owner.rpc('job_assign', { p_job: JOB.todayCompany, p_people: [EMPLOYEE.manager] }).throwOnError()
  await context.setOffline(false)
  const notice = page.getByText(/^\$[\d.,]+ Cash for job #\d+ was not saved: .* Tell the office/)
  await expect(notice).toBeVisible()
  // The notice must outlast a reload, since it is the technician's reminder of cash already in
  // hand. Only the button below puts it away.
  await page.reload()
  await expect(notice).toBeVisible()
  await page.getByRole('button', { name: 'I told them' }).click()
  await expect(notice).toBeHidden()
  // Gives the seeded job back to the technician, for whom other tests here open it.
  await owner.rpc('job_assign', { p_job: JOB.todayCompany, p_people: [EMPLOYEE.tech] }).throwOnError()
})

test('cash that is refused stays owed and in sight, and is recorded once the right is back', async ({
  page,
  owner,
}) => {
  // Writes the technician's rights with `payments.create` switched on or off and the rest
  // unchanged, so the two calls differ in that one right.
  const allow = (create: boolean) => {
    const Technician = { jobs: { view: true }, payments: { view: true, create }, misc: { assigned_only: true } }
    const role_prefs = { Technician }
    return owner.from('business_settings').update({ role_prefs }).eq('business_id', 'demo').throwOnError()
  }
  const when = { status: 'In Progress', service_date: today(), service_time: '6:00 PM' }
  const job = { id: randomUUID(), customer_id: CUSTOMER.owen, assigned_employee_ids: [EMPLOYEE.tech], subtotal: 200 }
  await owner
    .from('jobs')
    .insert({ ...job, ...when })
    .throwOnError()
  await hearsNothing(page)
  await openTeamApp(page)
  await collect(page, 'Owen')
  await sheet(page).getByLabel('Amount Received').fill('12')
  await sign(page)
  // The right is withdrawn after the sheet is open and signed, so the button is still there and
  // the refusal comes as the answer to the payment.
  await allow(false)
  await press(page, 'Record Cash Payment')
  const refused = sheet(page).filter({ has: page.getByRole('heading', { name: 'Payment Not Saved' }) })
  // The lookahead rejects the sheet if any wording of success stands anywhere in it, and the `s`
  // flag lets the dot cross line breaks, so the whole text is covered.
  await expect(refused).toContainText(
    /^(?!.*(Paid in Full|Add a Tip|Send Receipt)).*\$12\.00 Cash for job #\d+ was not saved/s,
  )
  await press(page, 'Back to Jobs')
  await page.reload()
  await jobCard(page, 'Owen').click()
  const again = jobPage(page).getByRole('button', { name: 'Send again' })
  // The right is still missing, so this second attempt fails too. The job has to stay Unpaid and
  // the button has to remain for a third.
  await again.click()
  // What failed stands in front of what went well until somebody has read it.
  await page.getByText(/^A payment was not saved/).click()
  await expect(jobPage(page).getByText('Unpaid', { exact: true })).toBeVisible()
  await allow(true)
  await again.click()
  await expect(page.getByText(/^\$12\.00 Cash for job #\d+ was saved\.$/)).toBeVisible()
  await expect(again).toBeHidden()
  // 12 of 200 has been paid, so the job moves from Unpaid to Deposit Paid and not to Paid in Full.
  await expect(jobPage(page).getByText('Deposit Paid', { exact: true })).toBeVisible()
  // The payment was sent three times in all, and the list must hold exactly one row. The signed
  // receipt below shows that the signature drawn before the refusal outlived the reload.
  expect(await paymentsOf(owner, job.id)).toMatchObject([{ amount: 12, payment_method: 'Cash' }])
  const receipts = owner.from('invoices').select('amount_paid').eq('job_id', job.id)
  expect((await receipts.not('signature_png', 'is', null)).data).toEqual([{ amount_paid: 12 }])
})

test('a card whose answer got lost is charged once, and nobody pays again in cash unasked', async ({
  page,
  local,
  owner,
}) => {
  await openTeamApp(page)
  await collect(page, 'Nora Whitfield')
  await sheet(page).getByLabel('Customer not present').check()
  await enterCard(page)
  // The charge gets no answer while this switch is set. It has to be deleted before the charge is
  // finished, or the second attempt would be lost as well.
  await local('switches', { charge: 'lost!' })
  // Reads of the job are cut as well, otherwise the sheet could see from the job that the charge
  // had arrived and would stop asking.
  await page.route('**/rest/v1/jobs?*', (route) => route.abort())
  await press(page, 'Charge with Square')
  await expect(sheet(page).getByText('No answer. The card may have been charged.')).toBeVisible()

  await press(page, 'Back')
  await expect(sheet(page)).toBeFocused()
  // Cash is not recorded while a charge is open. The sheet names that charge and leads back to it,
  // so the customer doesn't pay twice.
  await press(page, 'Record Cash Payment')
  await expect(sheet(page).getByText(/^A card charge of \$[\d.]+ for job #\d+ got no answer/)).toBeVisible()
  await press(page, 'Finish that charge')
  await local('switches', undefined, 'DELETE')
  await press(page, 'Charge with Square')
  await expect(sheet(page).getByText(/job marked Paid in Full/)).toBeVisible()
  // Charge with Square was pressed twice, and one row is allowed. The cash attempt in between must
  // not have left one either.
  expect(await paymentsOf(owner, JOB.todayConfirmed)).toMatchObject([{ payment_method: 'Square' }])
})

test('a page that a network sends in place of the answer counts as none', async ({ page, owner }) => {
  // The high price makes sure that something is due, whatever has been paid on this job before.
  // For the same reason the rows are compared with `before` and not with a fixed list.
  await owner.from('jobs').update({ price_override: 900 }).eq('id', JOB.todayConfirmed).throwOnError()
  const before = await paymentsOf(owner, JOB.todayConfirmed)
  await openTeamApp(page)
  await collect(page, 'Nora Whitfield')
  await sheet(page).getByLabel('Customer not present').check()
  await enterCard(page)
  const signInOfHotel = { contentType: 'text/html', body: '<!doctype html><title>Welcome to our Wi-Fi</title>' }
  // `fulfill` answers with status 200 unless told otherwise, so the request looks successful. Only
  // the body shows that the answer didn't come from the office.
  await page.route(/\/(rest|functions)\/v1\//, (route) => route.fulfill(signInOfHotel))
  await press(page, 'Charge with Square')
  await expect(sheet(page).getByText('No answer. The card may have been charged.')).toBeVisible()
  expect(await paymentsOf(owner, JOB.todayConfirmed)).toEqual(before)

  await press(page, 'Back')
  await press(page, 'Record Cash Payment')
  await press(page, 'Finish that charge')
  // The false answers must end before the charge is finished. After that, exactly one more row
  // than before is expected.
  await page.unrouteAll()
  await press(page, 'Charge with Square')
  await expect(sheet(page).getByText(/job marked Paid in Full/)).toBeVisible()
  expect(await paymentsOf(owner, JOB.todayConfirmed)).toHaveLength(before.length + 1)
})

test('a card is charged only when the answer names its payment', async ({ page, owner }) => {
  const before = await paymentsOf(owner, JOB.todayCompany)
  await openTeamApp(page)
  await collect(page, 'Bayline Rentals')
  await sheet(page).getByLabel('Customer not present').check()
  await enterCard(page)
  // This answer is proper JSON with status 200 but names no payment. It has to be treated like no
  // answer and not as a completed charge.
  await page.route('**/functions/v1/square-payment', (route) => route.fulfill({ json: { status: 'signed out' } }))
  await press(page, 'Charge with Square')
  await expect(sheet(page).getByText('No answer. The card may have been charged.')).toBeVisible()
  expect(await paymentsOf(owner, JOB.todayCompany)).toEqual(before)
})

test('signing leads back to the card, and a charge that arrived after all asks nothing any more', async ({
  page,
  local,
  owner,
}) => {
  await owner.from('jobs').update({ price_override: 500 }).eq('id', JOB.todayInProgress).throwOnError()
  await openTeamApp(page)
  await collect(page, 'Siobhán')
  await enterCard(page)
  await press(page, 'Charge with Square')
  await expect(sheet(page).getByText('Ask the customer to sign above')).toBeVisible()
  await sign(page)
  // The card number is not typed again after signing: the next press charges at once, so the sheet
  // must have kept it.
  await press(page, 'Back to the card')

  await local('switches', { charge: 'lost!' })
  await page.route('**/rest/v1/jobs?*', (route) => route.abort())
  await press(page, 'Charge with Square')
  await expect(sheet(page).getByText('No answer. The card may have been charged.')).toBeVisible()
  await press(page, 'Back')
  await press(page, 'Record Cash Payment')
  await expect(sheet(page).getByRole('button', { name: 'Finish that charge' })).toBeVisible()
  // Nothing is pressed after this. Once the job can be read again, the sheet has to find the
  // arrived charge and move on to the result by itself.
  await page.unroute('**/rest/v1/jobs?*')
  await expect(sheet(page).getByText(/job marked Paid in Full/)).toBeVisible()
  await expect(sheet(page).getByText('Take it in cash.')).toBeVisible()
  // Other tests also put cash on this job, so only the Square rows are counted.
  const cards = (await paymentsOf(owner, JOB.todayInProgress)).filter((row) => row.payment_method === 'Square')
  expect(cards).toHaveLength(1)
})

test('less cash than is due leaves the rest to be paid, and has a receipt', async ({ page, owner, local }) => {
  // The preferred method decides what the sheet opens with: Check brings up the number field at
  // once. It is cleared again below, after the sheet is open, so the employee's row doesn't keep
  // it.
  const prefer = (preferred_payment_method: string | null) =>
    owner.from('employees').update({ preferred_payment_method }).eq('id', EMPLOYEE.tech).throwOnError()
  await prefer('Check')
  await openTeamApp(page)
  await goTo(page, 'Jobs')
  await collect(page, 'Leo Abernathy')
  await expect(sheet(page).getByLabel('Check #')).toBeVisible()
  await prefer(null)
  await press(page, 'Cash')
  await sheet(page).getByLabel('Customer not present').check()
  await sheet(page).getByLabel('Amount Received').fill('20')
  await press(page, 'Record Cash Payment')
  await expect(sheet(page).getByText(/job marked Deposit Paid/)).toBeVisible()
  await expect.poll(() => paymentsOf(owner, JOB.dayOne)).toMatchObject([{ amount: 20, payment_method: 'Cash' }])

  await press(page, '$5')
  // The tip has to be stored before the receipt is requested, because the mail checked below names
  // both the $20.00 and the $5.00.
  await expect.poll(() => paymentsOf(owner, JOB.dayOne)).toHaveLength(2)
  await press(page, 'Send Receipt')
  const receipt = page.getByRole('dialog', { name: 'Send Receipt' })
  await expect(receipt.getByLabel('Send To')).toHaveValue('leo@example.com')
  await receipt.getByRole('button', { name: 'Send Receipt' }).click()
  await expect(receipt).toBeHidden()
  const mails = (await local('outbox?kind=email&to=leo@example.com', undefined, 'GET')) as { body: string }[]
  expect(mails[0]?.body).toMatch(/We received \$20\.00 for .* and a tip of \$5\.00\./)
})

test('what changed on site, a code and a gift card make the amount', async ({ page, owner }) => {
  await openTeamApp(page)
  await goTo(page, 'Jobs')
  await collect(page, 'Leo Abernathy')
  // Turns the field's text into a number: "1,234.50" becomes 1234.5. Only the first comma is
  // removed, which is enough below a million.
  const due = async () => Number((await sheet(page).getByLabel('Amount Received').inputValue()).replace(',', ''))
  const before = await due()
  await sheet(page).getByText('Adjust Service & Total').click()
  await press(page, 'Add Charge')
  await sheet(page).getByLabel('Description').fill('Tar removal')
  await sheet(page).getByLabel('Amount', { exact: true }).fill('20')
  expect(await due()).toBe(before + 20)
  // The override asks for 50 more than before, of which 20 is already explained by the added
  // charge. The remaining 30 has to turn up as a charge of its own.
  await sheet(page)
    .getByLabel('Override Total')
    .fill((before + 50).toFixed(2))

  await press(page, 'Apply code')
  const code = page.getByRole('dialog', { name: 'Apply code' })
  await code.getByLabel('Code').fill('no-such-code')
  await code.getByRole('button', { name: 'Apply' }).click()
  await expect(code.getByText("This code isn't valid")).toBeVisible()
  await code.getByRole('button', { name: 'Cancel' }).click()

  await press(page, 'Gift card')
  await sheet(page).getByLabel('Customer not present').check()
  await sheet(page).getByLabel('Or type a code').fill('demaaaaaaaaa')
  // Two fields are labelled Amount by now, the added charge and the gift card. The last one
  // belongs to the gift card.
  await sheet(page).getByLabel('Amount', { exact: true }).last().fill('30')
  await press(page, 'Pay with Gift Card')
  await expect(sheet(page).getByText(/job marked Deposit Paid/)).toBeVisible()
  expect((await paymentsOf(owner, JOB.dayOne)).at(-1)).toMatchObject({ amount: 30, payment_method: 'Gift card' })
  const added = async () => {
    const charges = owner.from('job_charges').select('name,amount').eq('job_id', JOB.dayOne).eq('kind', 'site')
    return (await charges.order('amount')).data
  }
  // 50 more in total less the 20 for the named charge leaves 30. Sorting by amount puts the 20
  // first.
  const rest = { name: 'Additional charge', amount: 30 }
  await expect.poll(added).toEqual([{ name: 'Tar removal', amount: 20 }, rest])
})

test('a charge that could not be saved has to be acknowledged, and is not asked for again', async ({ page, local }) => {
  await openTeamApp(page)
  await collect(page, 'Bayline Rentals')
  await sheet(page).getByLabel('Customer not present').check()
  await enterCard(page)
  await local('switches', { charge: 'unrecorded' })
  await press(page, 'Charge with Square')
  await expect(sheet(page).getByText(/couldn't be saved on the job.* don't charge again/)).toBeVisible()
  // Escape must not get rid of this warning: the button that acknowledges it still has to be there
  // on the next line.
  await page.keyboard.press('Escape')
  await press(page, 'Understood')
  await press(page, 'Back to Jobs')
  // After the reload the job must still count as paid, so nobody is offered a second charge for
  // money already taken.
  await page.reload()
  await jobCard(page, 'Bayline Rentals').click()
  await expect(jobPage(page).getByText('Paid in Full')).toBeVisible()
  await expect(jobPage(page).getByRole('button', { name: 'Collect Payment' })).toBeHidden()
})

test('nobody records or asks for what the office took meanwhile', async ({ page, owner }) => {
  await owner.from('jobs').update({ price_override: 700 }).eq('id', JOB.todayCompany).throwOnError()
  await openTeamApp(page)
  await collect(page, 'Bayline Rentals')
  await sheet(page).getByLabel('Customer not present').check()
  const { data: job } = await owner.from('jobs').select('balance_due').eq('id', JOB.todayCompany).single()
  const check = { job_id: JOB.todayCompany, amount: job!.balance_due, payment_method: 'Check' }
  await owner.from('payments').insert(check).throwOnError()
  // Waits until the open sheet has heard of the check. The two dots step up to the element that
  // holds both the label and the amount.
  await expect(sheet(page).getByText('Balance Due').locator('..')).toContainText('$0.00')
  const before = await paymentsOf(owner, JOB.todayCompany)
  // The amount was filled in before the office took the money, so both ways of recording by hand
  // have to look at the balance again when pressed.
  for (const [method, button] of [
    ['Cash', 'Record Cash Payment'],
    ['Check', 'Mark as Received'],
  ] as const) {
    await press(page, method)
    await press(page, button)
    await expect(sheet(page).getByText('Nothing is due on this job.')).toBeVisible()
  }
  expect(await paymentsOf(owner, JOB.todayCompany)).toEqual(before)
})
