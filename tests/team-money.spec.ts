/*
 * Sends invoices, creates payment links and refunds part of a card payment, and compares the
 * amounts on screen with the mails in the outbox and with the pay page. The tests of the first
 * group sign in through openHarbor and work on a job with $335.58 due, to which one of them adds.
 * The last test is set at the demo business: it widens the technician's rights and takes a payment
 * through the database client before the app is opened.
 */
import { randomUUID } from 'node:crypto'
import { EMPLOYEE, HARBOR_JOB, JOB } from '../backend/seed/ids.ts'
import { expect, fillSignIn, type Page, test } from './fixtures.ts'
import { goTo, jobCard, jobPage, openTeamApp, PHONE } from './team.ts'

/** What technicians do with money beyond collecting it, at a business that lets them. */

const openHarbor = async (page: Page) => {
  await page.setViewportSize(PHONE)
  await page.goto('/technician/?b=harbor')
  await fillSignIn(page, 'both')
  // Returning once the list shows means that callers can click a job right away.
  await expect(page.locator('#today-jobs-list')).toBeVisible()
}

test.describe('at a business that lets them', () => {
  test.use({ timezoneId: 'America/Los_Angeles' })

  test('an invoice for what is due goes out once, also when an answer gets lost', async ({ page, local }) => {
    await openHarbor(page)
    await page.locator(`[data-job-id="${HARBOR_JOB.running}"]`).click()
    await jobPage(page).getByRole('button', { name: 'Send Invoice' }).click()
    const sheet = page.getByRole('dialog', { name: 'Send Invoice' })
    await expect(sheet).toContainText('$335.58')
    await expect(sheet.getByLabel('Comment')).toHaveValue(/^You may proceed with payment/)
    await sheet.getByLabel('Title').fill('Truck')
    // The outbox is emptied before the first of the two attempts, so the count at the end covers
    // both.
    await local('outbox', undefined, 'DELETE')
    await local('switches', { 'fn:send-email': 'lost!' })
    await sheet.getByRole('button', { name: 'Send Invoice' }).click()
    await expect(sheet.locator('.es-form-err')).toBeVisible()
    // The first attempt has shown an error, and the sheet is still open with its fields filled.
    // The second press therefore repeats the same invoice, this time with the answer let through.
    await local('switches', undefined, 'DELETE')
    await sheet.getByRole('button', { name: 'Send Invoice' }).click()
    await expect(page.getByText(/^Invoice INV-\d{4}-\d{4} sent to ben@example\.com$/)).toBeVisible()
    // Send was pressed twice, yet one mail may have gone out.
    expect(await local('outbox?kind=email', undefined, 'GET')).toHaveLength(1)
    await expect(jobPage(page).getByRole('textbox', { name: 'Payment link' })).toHaveValue(/\/pay\/\?token=/)
  })

  test('the list of payments tells what is due, and leads to an invoice to be paid later', async ({ page }) => {
    await openHarbor(page)
    await goTo(page, 'Payments')
    await expect(page.locator('#pay-today-revenue')).toHaveText('$0.00')
    await expect(page.locator('#payments-jobs-list')).toContainText('#001 — Ada Lindgren')
    await expect(page.locator('#payments-history-list')).toContainText('No payments recorded yet.')

    const jobs = page.locator('#payments-jobs-list')
    // The button is looked up within the customer's group, as other jobs in the list can have one
    // with the same name.
    await jobs
      .getByRole('group', { name: /Ben Okafor/ })
      .getByRole('button', { name: 'Collect Payment' })
      .click()
    const sheet = page.getByRole('dialog')
    await sheet.getByText('Square', { exact: true }).click()
    await sheet.getByText('Send Payable Invoice').click()
    await expect(sheet).toContainText('$335.58')
    // The same sheet is used twice: first it makes a link, then it mails the invoice. Making the
    // link must leave it open, and sending must close it.
    await sheet.getByRole('radio', { name: 'Copy link' }).click()
    await sheet.getByRole('button', { name: 'Create link' }).click()
    await expect(sheet.getByRole('textbox', { name: /^Payment link/ })).toHaveValue(/\/pay\/\?token=/)
    await sheet.getByRole('radio', { name: 'Email' }).click()
    await sheet.getByRole('button', { name: 'Send Invoice' }).click()
    await expect(page.getByText(/^Invoice INV-.* sent to ben@example\.com$/).first()).toBeVisible()
    await expect(sheet).toHaveCount(0)
  })

  test('the phone, the mail and the pay page ask for what was added on site', async ({ page, local, otherDevice }) => {
    await openHarbor(page)
    await page.locator(`[data-job-id="${HARBOR_JOB.running}"]`).click()
    await jobPage(page).getByRole('button', { name: 'Collect Payment' }).click()
    // The dialog changes its title from step to step. The pattern covers three titles, so one
    // locator serves the whole way.
    const sheet = page.getByRole('dialog', { name: /^(Collect Payment|Square|Send Payable Invoice)$/ })
    await sheet.getByText('Adjust Service & Total').click()
    await sheet.getByRole('button', { name: 'Add Charge' }).click()
    await sheet.getByLabel('Description').fill('Pet hair')
    await sheet.getByLabel('Amount', { exact: true }).fill('20')
    await sheet.getByText('Square', { exact: true }).click()
    await sheet.getByText('Send Payable Invoice').click()
    const request = sheet.getByLabel('Payment Request')
    // 335.58 was due and 20 is added for the pet hair, which makes 355.58.
    await expect(request).toHaveValue('355.58')
    // More than is due must be refused. The sheet stays open with the reason, and the field can be
    // corrected in place.
    await request.fill('400')
    await sheet.getByRole('button', { name: 'Send Invoice' }).click()
    await expect(sheet.getByText('Only $355.58 is due on this job.')).toBeVisible()
    await request.fill('355.58')
    await local('outbox', undefined, 'DELETE')
    await sheet.getByRole('button', { name: 'Send Invoice' }).click()
    await expect(page.getByText(/^Invoice INV-.* sent to ben@example\.com$/)).toBeVisible()

    // The outbox was emptied after the refused attempt, so the first mail is the one for $355.58.
    const [mail] = (await local('outbox?kind=email', undefined, 'GET')) as { body: string }[]
    expect(mail!.body).toContain('is ready: $355.58.')
    const customer = await otherDevice()
    // The link is cut out of the mail's text and opened on the other device, so the amount there
    // cannot come from what the technician's page holds.
    await customer.goto(/\/pay\/\?token=[\w-]+/.exec(mail!.body)![0])
    await expect(customer.getByText('$355.58')).toBeVisible()

    // From here on the job owes it, whoever asks next.
    await expect(jobPage(page).locator('.totals-due')).toContainText('$355.58')
    await jobPage(page).getByRole('button', { name: 'Collect Payment' }).click()
    await sheet.getByText('Adjust Service & Total').click()
    // 400 was refused as a request above, but is accepted as a new total: it changes what the job
    // costs, and with it what is due.
    await sheet.getByLabel('Override Total').fill('400')
    await sheet.getByText('Square', { exact: true }).click()
    await sheet.getByText('Send Payable Invoice').click()
    await sheet.getByRole('button', { name: 'Send Invoice' }).click()
    await expect(sheet).toHaveCount(0)
    const mails = (await local('outbox?kind=email', undefined, 'GET')) as { body: string }[]
    // The mail for $355.58 is still in the outbox, so the new one is searched for instead of taken
    // by position.
    expect(mails.some(({ body }) => body.includes('is ready: $400.00.'))).toBe(true)
  })
})

test('part of a card payment that was taken on this phone goes back', async ({ page, owner }) => {
  // The present rights are read first and spread into the new object, so the other roles keep
  // theirs. The Technician entry is replaced as a whole.
  const { data } = await owner.from('business_settings').select('role_prefs').eq('business_id', 'demo').single()
  const payments = { view: true, create: true, update: true }
  const role_prefs = {
    ...data?.role_prefs,
    Technician: { jobs: { view: true }, payments, misc: { assigned_only: true } },
  }
  await owner.from('business_settings').update({ role_prefs }).eq('business_id', 'demo').throwOnError()
  const { data: job } = await owner.from('jobs').select('job_number').eq('id', JOB.todayInProgress).single()
  // The same id goes into the charge as `attemptId` and into the phone's own record further down;
  // it ties the two together.
  const id = randomUUID()
  // The charge counts in cents and the phone's record in dollars: 10_000 here and 100 there are
  // both $100.00. The `sourceId` is a Square sandbox value for a card that is accepted.
  const charge = { action: 'charge', businessId: 'demo', sourceId: 'cnon:card-nonce-ok', amount: 10_000, attemptId: id }
  // Numbers are padded to three digits: 7 becomes '007', while 1234 stays as it is.
  const jobId = String(job?.job_number).padStart(3, '0')
  expect((await owner.functions.invoke('square-payment', { body: { ...charge, jobId } })).error).toBeNull()

  await openTeamApp(page)
  await jobCard(page, 'Siobhán').click()
  const refund = jobPage(page).getByRole('button', { name: 'Refund' })
  // Waits for a button that must be there before checking for one that must not. On a page still
  // loading, a count of zero would prove nothing.
  await expect(jobPage(page).getByRole('button', { name: 'Send Invoice' })).toBeVisible()
  await expect(refund).toHaveCount(0)
  const taken = [{ id, jobId: JOB.todayInProgress, amount: 100, created_at: new Date().toISOString() }]
  // The key names the business and the employee, so the record belongs to this person at this
  // business.
  const key = `tovrena.taken.demo.${EMPLOYEE.tech}`
  // The function runs in the browser and cannot see the test's variables, so key and value are
  // passed in. After the reload the refund button is there, though the payment itself has not
  // changed.
  await page.evaluate(([key, value]) => localStorage.setItem(key!, value!), [key, JSON.stringify(taken)])
  await page.reload()
  await jobCard(page, 'Siobhán').click()
  await refund.click()
  const sheet = page.getByRole('dialog', { name: 'Refund Payment' })
  await expect(sheet).toContainText('Original Payment $100.00')
  await sheet.getByLabel('Amount to Refund').fill('30')
  await sheet.getByRole('radio', { name: 'Customer still owes it' }).click()
  await sheet.getByLabel('Reason').fill('Wrong card')
  await sheet.getByRole('button', { name: 'Confirm Refund' }).click()
  await expect(page.getByText('Refunded $30.00 — the customer owes it again.')).toBeVisible()
  await refund.click()
  // 100 paid less 30 refunded leaves 70, which is what a further refund may still take.
  await expect(sheet).toContainText('$100.00 · $70.00 left')
})
