/*
 * Drives the console in a browser through the life of an invoice: sent by mail, text or link,
 * opened, commented and paid, refused when nothing is due, then shared, printed and receipted. The
 * tests sign in, open a seeded job and act through its dialogs. What follows is checked on the
 * page and often in the database through `owner` or in the outbox through `local`. The outbox is
 * emptied shortly before the step in question, so that what it holds afterwards comes from that
 * step. Switches make a named back end function fail, and the `pay` calls play the customer's
 * part.
 */
import { JOB } from '../backend/seed/ids.ts'
import { addDays } from '../src/shared/rules/time/days.ts'
import { openJob } from './console.ts'
import { today } from './days.ts'
import { FakePhone } from './fake-phone.ts'
import { expect, hearsNothing, listening, type Page, signIn, test } from './fixtures.ts'

/**
 * The answers of `local` are cast to this type, so nothing checks them: a field that goes missing
 * shows up as `undefined` in an assertion, not as a type error.
 */
type Sent = { to_address: string; subject: string; body: string }

const payments = (page: Page) => page.getByRole('region', { name: 'Payments' })
const invoices = (page: Page) => page.getByRole('region', { name: 'Invoices' })
/**
 * Names match as substrings by default, so without `exact` the sheet “Invoice” would also be found
 * as “Send Invoice”, and a locator with two matches makes a click fail.
 */
const sheet = (page: Page, name: string) => page.getByRole('dialog', { name, exact: true })

/**
 * Goes the long way round, through the sheet “Invoice”, and returns only when “Send Invoice” is
 * visible, so callers can fill it in at once. Two buttons may carry the name “Send Invoice”; this
 * one is looked up in the first sheet, the one that sends in the second.
 */
async function openSendInvoice(page: Page, job: string) {
  await openJob(page, job)
  await payments(page).getByRole('button', { name: 'View Invoice' }).click()
  await sheet(page, 'Invoice').getByRole('button', { name: 'Send Invoice' }).click()
  await expect(sheet(page, 'Send Invoice')).toBeVisible()
}

test('an invoice is sent once, then opened, commented and paid while the console looks on', async ({
  page,
  local,
  owner,
}) => {
  // Listening starts before the sign-in and is awaited after it; started later, it could miss a
  // feed that was set up in between. The checks further down need both feeds, since the page
  // learns of payments and comments without a reload.
  const feeds = ['tovrena-payment-events', 'tovrena-invoice-comments'].map((feed) => listening(page, feed))
  await signIn(page, 'owner')
  await Promise.all(feeds)
  await openSendInvoice(page, JOB.pastDue)
  const send = sheet(page, 'Send Invoice')
  await send.getByLabel('Email').fill('ruth@home')
  await send.getByRole('button', { name: 'Send Invoice' }).click()
  // “ruth@home” has nothing after a dot in its domain. The dialog refuses it and stays open, so
  // the corrected address goes into the same form.
  await expect(send.getByText("That email doesn't look right.")).toBeVisible()
  await send.getByLabel('Email').fill('ruth@home.example.com')
  await send.getByLabel('Title').fill('After the storm')

  await local('outbox', undefined, 'DELETE')
  // The switch is not cleared before the second click, and that click succeeds: “500” fails a
  // single call. It makes the first try fail and leaves the retry alone.
  await local('switches', { 'fn:send-email': '500' })
  await send.getByRole('button', { name: 'Send Invoice' }).click()
  // Any text will do here. What counts is that the failure is told before the next click, not how
  // it is worded.
  await expect(send.getByRole('alert').last()).toHaveText(/.+/)
  await send.getByRole('button', { name: 'Send Invoice' }).click()
  await expect(page.getByText(/^Invoice INV-\d{4}-\d+ sent to ruth@home.example.com$/)).toBeVisible()
  const columns = 'public_token,title,final_amount'
  const { data } = await owner.from('invoices').select(columns).eq('job_id', JOB.pastDue).order('created_at')
  // In order of creation, index 1 is the later invoice, the one just sent. A retry that made a
  // further invoice after the failed try would bring the count to three.
  expect(data).toHaveLength(2)
  const { public_token: token, final_amount: amount } = data![1]!
  expect(data![1]).toMatchObject({ title: 'After the storm' })
  const mails = (await local('outbox?kind=email', undefined, 'GET')) as Sent[]
  // An array given to `toMatchObject` must match in length too, so this also says that the failed
  // try and the retry left one mail between them, carrying the token of the later invoice.
  expect(mails).toMatchObject([{ to_address: 'ruth@home.example.com', body: expect.stringContaining(token) }])
  expect(mails[0]!.body).toContain('After the storm')

  const activity = invoices(page)
  await expect(activity).toContainText('Link not opened yet')
  // From here on the customer acts from outside, and the page isn't reloaded. Each new text has to
  // arrive while the console is open. Every step waits for its text before the next begins, so two
  // openings are seen as “once” and then “×2”.
  await local('pay', { token, step: 'open' })
  await expect(activity).toContainText('Opened once')
  await local('pay', { token, step: 'open' })
  await expect(activity).toContainText('Link opened ×2')
  await local('pay', { token, step: 'fail' })
  // Unfolds the entry to reach the reason. It is left open on purpose: the payment further down
  // redraws this list, and the reason is looked for again afterwards.
  await activity.getByText('Failed attempt').click()
  await expect(activity.getByText('Card was declined.')).toBeVisible()
  // The comment carries markup. The check compares visible text, so the tags are found only if
  // they were shown as typed; drawn as HTML, they would be gone and “Friday” would merely be bold.
  await local('pay', { token, step: 'comment', body: 'Is <b>Friday</b> fine?' })
  await expect(page.getByRole('region', { name: 'Comments', exact: true })).toContainText('Is <b>Friday</b> fine?')

  await payments(page).getByRole('button', { name: 'View Invoice' }).click()
  // The invoice is drawn in a frame of its own, which page locators don't look into. The title is
  // matched by its beginning because the number differs from run to run.
  const paper = page.frameLocator('iframe[title^="Invoice INV-"]')
  await expect(paper.getByText('AMOUNT DUE', { exact: true })).toBeVisible()
  // Paid while the sheet is still open: the invoice in the frame has to change from “AMOUNT DUE”
  // to “PAID” under the reader's eyes, and the button for sending it has to go.
  await local('pay', { token, step: 'pay' })
  await expect(paper.getByText('PAID', { exact: true })).toBeVisible()
  await expect(sheet(page, 'Invoice').getByRole('button', { name: 'Send Invoice' })).toHaveCount(0)
  await page.keyboard.press('Escape')
  await expect(activity.getByText(`Payment received — $${amount}`)).toBeVisible()
  // What was opened stays open while the page is drawn anew.
  await expect(activity.getByText('Card was declined.')).toBeVisible()
  await expect(payments(page)).toContainText('Paid in Full')
})

test('an invoice goes out as a text, or as a link to hand on', async ({ page, context, local, owner }) => {
  // Reading the clipboard from a page needs this permission; without it `readText` below is
  // refused.
  await context.grantPermissions(['clipboard-read', 'clipboard-write'])
  await signIn(page, 'owner')
  await local('outbox', undefined, 'DELETE')
  await openSendInvoice(page, JOB.todayConfirmed)
  const send = sheet(page, 'Send Invoice')
  await send.getByRole('radio', { name: 'Copy link' }).click()
  await send.getByRole('button', { name: 'Create link' }).click()
  await expect(page.getByText(/^Payment link for INV-\d{4}-\d+ copied$/)).toBeVisible()
  const link = await send.getByLabel(/^Payment link/).inputValue()
  expect(await page.evaluate(() => navigator.clipboard.readText())).toBe(link)
  // Creating a link hands it to the user and sends nothing, so the outbox, emptied before the
  // dialog was opened, is still empty.
  expect(await local('outbox', undefined, 'GET')).toEqual([])

  await send.getByRole('radio', { name: 'SMS' }).click()
  await send.getByRole('button', { name: 'Send Invoice' }).click()
  await expect(page.getByText(/^Invoice INV-\d{4}-\d+ sent by text$/)).toBeVisible()
  const { data } = await owner.from('invoices').select('public_token').eq('job_id', JOB.todayConfirmed)
  const tokens = data!.map(({ public_token }) => public_token)
  expect(tokens).toHaveLength(2)
  // Link and text each made an invoice. The rows come without an order, so the one sent by text is
  // found by exclusion: it is the token that the copied link doesn't contain.
  const other = tokens.find((token) => !link.includes(token))
  expect(await local('outbox', undefined, 'GET')).toMatchObject([{ kind: 'sms', body: expect.stringContaining(other) }])
  await expect(invoices(page).getByLabel('Share payment link')).toHaveValue(new RegExp(other))
})

test('nobody gets a bill for what they paid meanwhile', async ({ page, local, owner }) => {
  // The page must not hear of the cash payment by itself. If it did, the dialog would show the new
  // balance before the click, and the check made on sending would go untested.
  await hearsNothing(page)
  await signIn(page, 'owner')
  await openSendInvoice(page, JOB.todayUnassigned)
  const send = sheet(page, 'Send Invoice')
  // The dialog reads the job when it opens.
  await page.waitForLoadState('networkidle')
  await local('outbox', undefined, 'DELETE')
  const { data: job } = await owner.from('jobs').select('balance_due').eq('id', JOB.todayUnassigned).single()
  // Pays exactly what is due, so the balance falls to zero while the open dialog still offers the
  // old amount. A smaller payment would leave something to bill.
  const cash = { job_id: JOB.todayUnassigned, amount: job!.balance_due, payment_method: 'Cash' }
  await owner.from('payments').insert(cash).throwOnError()
  await send.getByRole('button', { name: 'Send Invoice' }).click()
  await expect(send.getByText(/has changed meanwhile/)).toBeVisible()
  await expect(send.getByText('Nothing is due on this job.')).toBeVisible()
  expect(await local('outbox', undefined, 'GET')).toEqual([])
})

test('Collect Payment asks for the deposit; what went out by mail is not repeated for a text that failed', async ({
  page,
  local,
}) => {
  await signIn(page, 'owner')
  await openJob(page, JOB.travelAndTax)
  await page.getByRole('button', { name: 'Collect Payment' }).click()
  const collect = sheet(page, 'Collect Payment')
  // The deposit shows up below as $127.68, which is 25% of about $510.72 (510.72 × 0.25 = 127.68).
  await collect.getByRole('radio', { name: 'Deposit (25%)' }).click()
  await collect.getByRole('radio', { name: 'Invoice', exact: true }).click()
  await collect.getByRole('radio', { name: 'Both' }).click()
  await local('outbox', undefined, 'DELETE')
  await collect.getByRole('button', { name: 'Send Invoice' }).click()
  const refusal = 'Emailed, but the text was not sent (the customer replied STOP to texts).'
  await expect(collect.getByText(refusal)).toBeVisible()
  // After the half failure only the mail is asked for, and that one is out already. The click must
  // end in the usual success message without mailing again.
  await collect.getByRole('radio', { name: 'Email' }).click()
  await collect.getByRole('button', { name: 'Send Invoice' }).click()
  await expect(page.getByText(/^Invoice INV-\d{4}-\d+ sent to dale@example.com$/)).toBeVisible()
  // The outbox was not emptied between the two clicks, so one entry covers both: a mail from the
  // first, nothing from the second. The list of invoices, too, has to show the deposit only once.
  expect(await local('outbox', undefined, 'GET')).toMatchObject([{ kind: 'email' }])
  await expect(invoices(page).getByText(/^INV-.* — \$127.68$/)).toHaveCount(1)
})

test('a company has the days of its terms to pay, however it is asked', async ({ page, owner }) => {
  await signIn(page, 'owner')
  await openSendInvoice(page, JOB.todayCompany)
  await sheet(page, 'Send Invoice').getByRole('button', { name: 'Send Invoice' }).click()
  await expect(page.getByText(/^Invoice INV-\d{4}-\d+ sent to /)).toBeVisible()
  await openJob(page, JOB.fleetUnpaid)
  await page.getByRole('button', { name: 'Collect Payment' }).click()
  const collect = sheet(page, 'Collect Payment')
  await collect.getByRole('radio', { name: 'Invoice', exact: true }).click()
  await collect.getByRole('button', { name: 'Send Invoice' }).click()
  await expect(page.getByText(/^Invoice INV-\d{4}-\d+ sent to /)).toBeVisible()
  const jobs = [JOB.todayCompany, JOB.fleetUnpaid]
  // Both ways of asking, from the sheet and through Collect Payment, must give 30 days. This is a
  // function so that each poll sends a new query, and the filter on `due_by` leaves out invoices
  // with another date.
  const due = () => owner.from('invoices').select('job_id').in('job_id', jobs).eq('due_by', addDays(today(), 30))
  // The note about the first one may still stand there.
  await expect.poll(async () => (await due()).data).toHaveLength(2)
})

test('an invoice asks for no more than the job owes', async ({ page, owner, local }) => {
  await signIn(page, 'owner')
  await openJob(page, JOB.dayOne)
  await page.getByRole('button', { name: 'Collect Payment' }).click()
  const collect = sheet(page, 'Collect Payment')
  await collect.getByRole('radio', { name: 'Invoice', exact: true }).click()
  await collect.getByRole('radio', { name: 'Custom amount' }).click()
  // Far above what the job owes. The refusal names the amount that is really due, so the user can
  // correct the entry.
  await collect.getByLabel('Amount', { exact: true }).fill('5000')
  await local('outbox', undefined, 'DELETE')
  await collect.getByRole('button', { name: 'Send Invoice' }).click()
  await expect(collect.getByText(/^Only \$[\d.]+ is due on this job\.$/)).toBeVisible()

  const { data: job } = await owner.from('jobs').select('balance_due').eq('id', JOB.dayOne).single()
  const cash = { job_id: JOB.dayOne, amount: job!.balance_due, payment_method: 'Cash' }
  await owner.from('payments').insert(cash).throwOnError()
  // Waits until the payment has reached the dialog, which goes back from the custom amount to the
  // remaining balance. If 50 were typed earlier, that change could overwrite it.
  await expect(collect.getByRole('radio', { name: /^Remaining balance/ })).toBeChecked()
  await collect.getByLabel('Amount', { exact: true }).fill('50')
  await collect.getByRole('button', { name: 'Send Invoice' }).click()
  await expect(collect.getByText('Nothing is due on this job.')).toBeVisible()
  // Neither refused try may leave an invoice behind: 5000 was too much, and 50 came when nothing
  // was due any more.
  expect((await owner.from('invoices').select('id').eq('job_id', JOB.dayOne)).data).toEqual([])
  expect(await local('outbox', undefined, 'GET')).toEqual([])
})

test('the receipt of one payment is mailed, and saved as a file', async ({ page, local }) => {
  await signIn(page, 'owner')
  await openJob(page, JOB.cardAndGift)
  await payments(page).getByRole('button', { name: 'Resend Receipt' }).click()
  const receipt = sheet(page, 'Resend Receipt')
  // The job has more than one payment. Picking the gift card shows that the receipt is for that
  // payment alone, which the mail confirms by naming $80.00.
  await receipt.getByRole('button', { name: 'Gift card — $80.00' }).click()
  await local('outbox', undefined, 'DELETE')
  await receipt.getByRole('button', { name: 'Resend Receipt' }).click()
  await expect(page.getByText('Receipt sent to victor@example.com')).toBeVisible()
  await expect(page.getByRole('region', { name: 'Activity' })).toContainText('Receipt resent — to victor@example.com')
  const [mail] = (await local('outbox?kind=email', undefined, 'GET')) as Sent[]
  expect(mail!.body).toContain('We received $80.00')

  // The wait begins before the click; a download that starts at once would otherwise be over
  // before anybody listened.
  const download = page.waitForEvent('download')
  await payments(page)
    .getByRole('group', { name: /^Balance/ })
    .getByRole('button', { name: 'Download receipt' })
    .click()
  expect((await download).suggestedFilename()).toMatch(/^receipt-[\da-f]{8}\.pdf$/)
  // Set only now, after the first file has arrived, so that the failure hits the second download.
  await local('switches', { 'fn:generate-receipt-pdf': '500' })
  await payments(page).getByRole('button', { name: 'Download receipt' }).first().click()
  await expect(page.getByText('Could not generate receipt PDF.')).toBeVisible()
})

test('the phone shell shares receipts and invoices', async ({ page }) => {
  // The fake phone is put around the page before the sign-in loads the console, so that the
  // console finds it in place when it starts.
  const phone = await FakePhone.around(page)
  // The address that the fake file system returns for a written file. It has to come back in the
  // call to share, which ties the two steps together.
  phone.answers['Filesystem.writeFile'] = { uri: 'file:///cache/file' }
  await signIn(page, 'owner')
  await openJob(page, JOB.cardAndGift)
  await payments(page).getByRole('button', { name: 'Download receipt' }).first().click()
  await expect.poll(() => phone.asked('Share', 'share')).toMatchObject([{ files: ['file:///cache/file'] }])
  const [file] = phone.asked('Filesystem', 'writeFile')
  // The file is handed over as base64. Decoded, its first five bytes must be “%PDF-”, the mark
  // every PDF starts with, so an error page saved under the name of a receipt would be noticed.
  expect(Buffer.from(String(file!.data), 'base64').subarray(0, 5).toString()).toBe('%PDF-')
  await payments(page).getByRole('button', { name: 'View Invoice' }).click()
  await page.getByRole('button', { name: 'Share Invoice' }).click()
  // The list of calls keeps growing: one share for the receipt, a second for the invoice.
  await expect.poll(() => phone.asked('Share', 'share')).toHaveLength(2)
})

test('printing the page prints the invoice alone, on as many sheets as it needs', async ({ page, owner }) => {
  // `n` runs from 0 to 59, so the names run from “Panel 1” to “Panel 60”. Waiting for the last
  // name further down makes sure that the long list is drawn before it is printed.
  const p_items = Array.from({ length: 60 }, (_, n) => ({
    kind: 'addon',
    name: `Panel ${n + 1}`,
    qty: 1,
    unit_price: 10,
  }))
  await owner.rpc('job_save_items', { p_job: JOB.todayInProgress, p_items }).throwOnError()
  const pdf_prefs = { memo: 'x\n'.repeat(900) }
  await owner.from('business_settings').update({ pdf_prefs }).eq('business_id', 'demo').throwOnError()
  await signIn(page, 'owner')
  await openJob(page, JOB.todayInProgress)
  await payments(page).getByRole('button', { name: 'View Invoice' }).click()
  await expect(page.frameLocator('iframe[title^="Invoice"]').getByText('Panel 60')).toBeVisible()
  // `preferCSSPageSize` lets the sheet size come from the page's own styles. A copy is written
  // only when `KEEP_PDF` holds a path; otherwise the PDF stays in memory.
  const pdf = await page.pdf({ preferCSSPageSize: true, printBackground: true, path: process.env.KEEP_PDF })
  // The lines alone take a few sheets, the terms many more.
  expect(pdf.toString('latin1').match(/\/Type \/Page\n/g)?.length).toBeGreaterThan(10)
  // Print styles also apply on screen now, so the controls of the sheet can be checked as hidden
  // without reading the PDF.
  await page.emulateMedia({ media: 'print' })
  await expect(page.getByRole('button', { name: 'Print Invoice' })).toBeHidden()
})

test('a draft is marked as sent, and who may not see prices sees none on it', async ({ page, otherDevice }) => {
  await signIn(page, 'owner')
  await openJob(page, JOB.todayInProgress)
  await payments(page).getByRole('button', { name: 'View Invoice' }).click()
  await expect(page.frameLocator('iframe[title^="Invoice"]').getByText('AMOUNT DUE', { exact: true })).toBeVisible()
  await sheet(page, 'Invoice').getByRole('button', { name: 'Mark as Sent' }).click()
  await expect(page.getByText(/^Sent on /)).toBeVisible()

  const manager = await otherDevice()
  // Set before the manager signs in, so it is there when the preferences are read. The real answer
  // is fetched and only `role_prefs` replaced, which takes the prices from this one device and
  // leaves the stored settings alone.
  await manager.route('**/rpc/get_business_prefs', async (route) => {
    const response = await route.fetch()
    const prefs = { ...(await response.json()), role_prefs: { Manager: { misc: { pricing: false } } } }
    await route.fulfill({ response, json: prefs })
  })
  await signIn(manager, 'manager')
  await openJob(manager, JOB.todayInProgress)
  await payments(manager).getByRole('button', { name: 'View Invoice' }).click()
  const invoice = manager.frameLocator('iframe[title^="Invoice"]').locator('.idoc')
  // The customer's name is awaited first. An invoice that is still empty has no “$” either, and
  // the next check would pass too early.
  await expect(invoice).toContainText('Siobhán')
  await expect(invoice).not.toContainText('$')
})
