/*
 * Works on a job's page while others change the same job: status, schedule, people, notes, title,
 * reminders, cancelling and restoring. The page acts for one user, and `owner` writes to the
 * database in the part of a colleague or the technician. Routes delay, fake or drop answers, so
 * that a race runs in a set order each time. Results are looked for on the page, in the stored row
 * and in the outbox, since a change can look right in one and be wrong in another. Where a second
 * person must see the console too, `otherDevice` gives them a page of their own.
 */
import { randomUUID } from 'node:crypto'
import type { Route } from '@playwright/test'
import { CUSTOMER, JOB, TOKEN } from '../backend/seed/ids.ts'
import { addDays } from '../src/shared/rules/time/days.ts'
import { openJob } from './console.ts'
import { today } from './days.ts'
import { choose, expect, gate, hearsNothing, listening, type Page, signIn, test } from './fixtures.ts'

/**
 * The dialog is named after the job, and the name is matched in part, so a service, a title or a
 * job number is enough to find it.
 */
const jobPage = (page: Page, name: RegExp | string) => page.getByRole('dialog', { name })

/**
 * Finds a step within its own group, since words like “Scheduled” also occur on other buttons of
 * the console. The step a job is in has `aria-pressed` set to true, which the tests read as the
 * status shown.
 */
const step = (page: Page, name: string) =>
  page.getByRole('group', { name: 'Job status' }).getByRole('button', { name, exact: true })

/**
 * The step opens a question, and the change is made only on its confirmation. This returns right
 * after that click, before anything is stored, so callers wait for a message before they go on.
 */
async function markScheduled(page: Page): Promise<void> {
  await step(page, 'Scheduled').click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Mark as Scheduled' }).click()
}

async function pickMore(page: Page, name: string): Promise<void> {
  await page.getByRole('button', { name: 'More actions' }).click()
  await page.getByRole('menuitem', { name }).click()
}

test('a job confirmed on its page stays so, and its customer is written to', async ({ page, local }) => {
  await signIn(page, 'owner')
  await openJob(page, JOB.quote)
  const job = jobPage(page, /Essential Detail/)
  await expect(job.getByRole('region', { name: 'Customer' })).toContainText('Priya Raman')
  await expect(job.getByRole('link', { name: 'Call customer' })).toHaveAttribute('href', /^tel:\d+$/)

  await markScheduled(page)
  await expect(page.getByText('Status updated to Scheduled')).toBeVisible()
  // The quote had no day: the customer is told of the job only when there is one.
  const confirmations = async () => {
    // The outbox was not emptied here, so the mails are filtered by the start of their subject. It
    // is read anew at each call, before and after the day is set.
    const mails = (await local('outbox?kind=email', undefined, 'GET')) as { subject: string; body: string }[]
    return mails.filter(({ subject }) => subject.startsWith('Confirmed:'))
  }
  expect(await confirmations()).toHaveLength(0)
  await job.getByLabel('Start date').fill('2031-05-06')
  await job.getByRole('button', { name: 'Save' }).click()
  await expect(page.getByText('Confirmation email sent')).toBeVisible()
  // The mail has to carry the day that was just saved, not merely exist; 2031 comes from the date
  // typed above.
  expect(await confirmations()).toMatchObject([{ body: expect.stringContaining('2031') }])

  // After a reload the status and the log can only come from what was stored, not from what the
  // page remembered.
  await page.reload()
  await openJob(page, JOB.quote)
  await expect(step(page, 'Scheduled')).toHaveAttribute('aria-pressed', 'true')
  await expect(job.getByRole('region', { name: 'Activity' })).toContainText('Status changed — Quote → Scheduled')
})

test('a confirmation email is promised only where one goes out', async ({ page, owner }) => {
  const settings = (job_confirmed: boolean) =>
    owner
      .from('business_settings')
      .update({ email_toggles: { job_confirmed } })
      .eq('business_id', 'demo')
      .throwOnError()
  const asked = async (customer_id: string, answer: string) => {
    // A new job for each case, without a status of its own, so that “Scheduled” is still a step to
    // take. The question is only read and never confirmed, so no case sends a mail or changes the
    // next.
    const { data } = await owner.from('jobs').insert({ customer_id, service_date: '2031-05-06' }).select('id').single()
    // Leaves the console, so that the next opening loads it afresh with the preferences as they
    // are stored by then. This matters for the last case, where the toggle was changed behind its
    // back.
    await page.goto('about:blank')
    await openJob(page, data?.id)
    await step(page, 'Scheduled').click()
    await expect(page.getByRole('alertdialog')).toContainText(answer)
  }
  await signIn(page, 'owner')
  await asked(CUSTOMER.nora, 'The customer gets a confirmation email.')
  await asked(CUSTOMER.walt, 'No confirmation email: Walt Jernigan has no email address.')
  await settings(false)
  try {
    await asked(CUSTOMER.nora, 'No confirmation email: it is switched off in Preferences.')
  } finally {
    // The toggle belongs to the business and not to one job, so it is put back even when the check
    // above fails.
    await settings(true)
  }
})

test('a status that could not be stored is told, taken back and not mailed', async ({ page, local }) => {
  await signIn(page, 'owner')
  await openJob(page, JOB.oldQuote)
  // Waits for the true status first. Otherwise “Quote” at the end could be the first drawing of
  // the page and say nothing about a step taken back.
  await expect(step(page, 'Quote')).toHaveAttribute('aria-pressed', 'true')
  await local('outbox', undefined, 'DELETE')
  // The right was taken away meanwhile: the back end answers without an error, but changes nothing.
  await page.route('**/rest/v1/jobs?id=*', (route) =>
    route.request().method() === 'PATCH' ? route.fulfill({ json: [] }) : route.continue(),
  )
  await markScheduled(page)
  await expect(page.getByText(/was not changed/)).toBeVisible()
  await expect(step(page, 'Quote')).toHaveAttribute('aria-pressed', 'true')
  // Looked for after the message of failure has appeared, so its absence doesn't just mean that it
  // was too early.
  await expect(page.getByText('Status updated')).toHaveCount(0)
  expect(await local('outbox?kind=email', undefined, 'GET')).toEqual([])
})

test('the page stays on its job while everything is read again', async ({ page, local }) => {
  const paymentFeed = listening(page, 'tovrena-payment-events')
  await signIn(page, 'owner')
  // The wait is set up before the job is opened and finished after it, so that the read of this
  // single job is over before the routes below begin to fail such reads.
  const readAlone = page.waitForResponse(/\/rest\/v1\/jobs\?.*id=eq\./)
  await openJob(page, JOB.todayCompany)
  await readAlone
  const job = jobPage(page, /Fleet Wash/)
  await expect(job).toContainText('Bayline Rentals')
  // The other jobs follow after the first days.
  await page.waitForLoadState('networkidle')

  // The route below looks at this at each request, so one handler serves both halves of the test:
  // first the job comes back changed, then it is missing.
  let deleted = false
  await page.route(/\/rest\/v1\/jobs\?select=/, async (route) => {
    // When the job of a payment cannot be read alone, the console reads the whole working set.
    if (/[?&]id=(eq|in)\./.test(route.request().url())) return route.fulfill({ status: 500, json: {} })
    const response = await route.fetch()
    // An answer with an error holds no list of rows, so it is passed on as it is rather than
    // parsed.
    if (!response.ok()) return route.fulfill({ response })
    // The rows come back in reverse order. A page that held on to a position in the list, not to
    // the id of its job, would now show another one.
    const rows = ((await response.json()) as { id: string; notes: string | null }[]).reverse()
    const own = rows.find(({ id }) => id === JOB.todayCompany)
    // The changed note shows that the new list has arrived. Without it, the page could look
    // unchanged simply because nothing had been read yet.
    if (own) own.notes = 'Gate code 4411'
    await route.fulfill({ response, json: deleted ? rows.filter((row) => row !== own) : rows })
  })
  // Paying an invoice of another job is what sets off the reading: the console wants the job of
  // that payment, gets a 500 from the route above and falls back to all of them. The second round
  // takes another invoice, since the first is paid by then.
  const readAllAgain = (token: string) => local('pay', { token, step: 'pay' })
  // The payment goes out only when the page is listening; before that its event would be lost and
  // nothing would be read again.
  await paymentFeed
  await readAllAgain(TOKEN.invoicePastDue)
  await expect(job.getByLabel('Internal notes')).toHaveValue('Gate code 4411')
  await expect(job).toContainText('Bayline Rentals')

  deleted = true
  await readAllAgain(TOKEN.invoiceOpened)
  await expect(page.getByText('This job is no longer here')).toBeVisible()
  await page.keyboard.press('Escape')
  await expect(page.getByRole('dialog')).toHaveCount(0)
})

test('a Manager without rights sees neither amounts nor payments, and changes nothing', async ({ page }) => {
  await page.route('**/rpc/get_business_prefs', async (route) => {
    const response = await route.fetch()
    const prefs = await response.json()
    // Three rights are taken at once: amounts turn into dots, the steps and the edit buttons are
    // out of reach, and payments are left out. The route stands before the sign-in, so the page
    // never works with the fuller rights.
    prefs.role_prefs = {
      Manager: { misc: { pricing: false }, jobs: { update: false }, payments: { view: false } },
    }
    await route.fulfill({ response, json: prefs })
  })
  await signIn(page, 'manager')
  await openJob(page, JOB.paidByCard)
  const due = page.getByRole('region', { name: 'Line items' }).locator('.money').last()
  await expect(due).toHaveText('••••')
  await expect(step(page, 'Quote')).toBeDisabled()
  // Payments that were not loaded don't make the job look unpaid.
  await expect(page.getByRole('region', { name: 'Payments' })).toHaveCount(0)
  await expect(page.getByText('Amount due')).toHaveCount(0)
  await expect(page.getByRole('button', { name: /^Edit|^More/ })).toHaveCount(0)
  // The log may well mention a payment, but not how much: `\$\d` finds a dollar sign followed by a
  // digit.
  await expect(page.getByRole('region', { name: 'Activity' })).not.toContainText(/\$\d/)
})

test('on a phone the page fits, and leads to the customer and their other jobs', async ({ page }) => {
  await page.setViewportSize({ width: 390, height: 844 })
  await signIn(page, 'owner')
  await openJob(page, JOB.todayConfirmed)
  const opened = await page.getByRole('dialog').getByRole('heading', { level: 2 }).textContent()
  await page.getByRole('dialog').getByRole('button', { name: 'Nora Whitfield' }).click()
  const customer = page.getByRole('dialog', { name: 'Nora Whitfield' })
  // Has to come before the buttons are collected: `all()` takes what is there at that moment and
  // doesn't wait for the customer's jobs to load.
  await expect(customer).toContainText('2023 Toyota Highlander')
  const jobs = await customer.getByRole('button', { name: /^#\d+/ }).all()
  const numbers = await Promise.all(jobs.map(async (job) => /#\d+/.exec((await job.textContent()) ?? '')![0]))
  // Takes the first job whose number is not in the heading read before. The way must lead to
  // another job, or the page could have stayed where it was and still pass.
  const other = numbers.findIndex((number) => !opened?.includes(number))
  await jobs[other]?.click()
  await expect(customer).toHaveCount(0)
  const body = page.getByRole('dialog', { name: numbers[other] })
  await expect(body).toBeVisible()
  // Content wider than its box has a `scrollWidth` above its `clientWidth`. Equal or less means
  // that nothing has to be scrolled sideways at 390 pixels.
  expect(await body.evaluate((element) => element.scrollWidth <= element.clientWidth)).toBe(true)
})

test('people are assigned on the job page, and a refused choice is taken back', async ({ page, local }) => {
  await signIn(page, 'owner')
  await openJob(page, JOB.quote)
  const schedule = page.getByRole('region', { name: 'Schedule' })
  await schedule.getByRole('button', { name: 'Choose who works this job' }).click()
  await schedule.getByRole('option', { name: /Tessa Ruiz/ }).click()
  await expect(page.getByText('assignment synced')).toBeVisible()
  // Set after the first assignment has gone through, so that only the second choice is refused.
  await local('switches', { 'rpc:job_assign': '500' })
  await schedule.getByRole('option', { name: /Theo Grant/ }).click()
  await expect(page.getByText(/were not changed/)).toBeVisible()
  // A single text asks for a single match, so this says both that Theo Grant is no longer selected
  // and that Tessa Ruiz still is.
  await expect(schedule.getByRole('option', { selected: true })).toHaveText(/Tessa Ruiz/)

  await page.reload()
  await openJob(page, JOB.quote)
  await expect(schedule.getByRole('button', { name: 'Remove Tessa Ruiz' })).toBeVisible()
  await expect(schedule.getByRole('button', { name: /^Remove/ })).toHaveCount(1)
})

test('a step chosen before a colleague took the job further undoes nothing', async ({ page, owner, local }) => {
  // Writes through `owner`, not through the page, so the routes set on the page don't see it and
  // it can be called from within one.
  const take = async (id: string, status: string) => owner.from('jobs').update({ status }).eq('id', id).throwOnError()
  await signIn(page, 'owner')
  await local('outbox', undefined, 'DELETE')
  const badge = page.locator(`[data-status-of="${JOB.todayInProgress}"]`).first()
  // The dialog is opened while the job is still in progress, and a colleague completes it before a
  // step is picked. The choice thus rests on a status that is out of date and must not put the job
  // back.
  await badge.click()
  await take(JOB.todayInProgress, 'Completed')
  await page
    .getByRole('dialog', { name: 'Update Status' })
    .getByRole('button', { name: /^Scheduled/ })
    .click()
  await expect(page.getByText(/^Job #\d+ is Completed now, so “Scheduled” was not saved\.$/)).toBeVisible()
  await expect(badge).toHaveText('Completed')

  // Of two who do the same, the faster one tells the customer and the log.
  const quote = { id: randomUUID(), customer_id: CUSTOMER.nora, service_date: '2031-05-06' }
  await owner.from('jobs').insert(quote).throwOnError()
  await openJob(page, quote.id)
  await page.route('**/rest/v1/jobs?*', async (route) => {
    // Runs just before the page's own change is let through, so the colleague is always first.
    // “Confirmed” is what the step “Scheduled” stores: both want the same, the page finds it done,
    // reports success and leaves log and mail to the other.
    if (route.request().method() === 'PATCH') await take(quote.id, 'Confirmed')
    await route.continue()
  })
  await markScheduled(page)
  await expect(page.getByText('Status updated to Scheduled')).toBeVisible()
  await page.unroute('**/rest/v1/jobs?*')
  await expect(page.getByRole('region', { name: 'Activity' })).not.toContainText('Status changed')

  await openJob(page, JOB.todayUnassigned)
  await pickMore(page, 'Cancel job')
  // The question about cancelling is already open when the job is started. Its confirmation has to
  // be judged by the status stored now, not by the one it was opened with.
  await take(JOB.todayUnassigned, 'In Progress')
  await page.getByRole('alertdialog').getByRole('button', { name: 'Cancel job' }).click()
  await expect(page.getByText(/is In Progress now, so “Cancelled” was not saved/)).toBeVisible()
  await expect(step(page, 'In Progress')).toHaveAttribute('aria-pressed', 'true')
  await expect(page.getByRole('region', { name: 'Activity' })).not.toContainText('Cancelled')
  // The outbox was emptied at the start, so this covers all three parts: neither a refused step
  // nor one that a colleague took first may write to a customer.
  expect(await local('outbox?kind=email', undefined, 'GET')).toEqual([])
})

test('what was stored without an answer is still logged, and the customer told once', async ({
  page,
  owner,
  local,
}) => {
  await signIn(page, 'owner')
  // Without a day the first step promises no mail yet. The mail is due only with the schedule
  // saved later, which lets the lost answers hit both changes separately.
  const job = { status: 'Quote', service_date: null, service_time: null }
  await owner.from('jobs').update(job).eq('id', JOB.dayOne).throwOnError()
  await openJob(page, JOB.dayOne)
  await expect(step(page, 'Quote')).toHaveAttribute('aria-pressed', 'true')
  await local('outbox', undefined, 'DELETE')
  // How many of the next changes are to lose their answer. It is assigned anew for the second
  // half, not added to, as it drops below zero in between.
  let lost = 1
  await page.route('**/rest/v1/jobs?*', async (route) => {
    // Reads pass without being counted. With `lost` at 1, the first change finds 1, lowers it to 0
    // and loses its answer; the next finds 0 and goes through. With 2, the first two are lost and
    // the third goes through.
    if (route.request().method() !== 'PATCH' || lost-- <= 0) return route.continue()
    // The request does reach the back end and is stored there; only then is the connection
    // dropped. To the page this looks like a failure, although the row has changed.
    await route.fetch()
    return route.abort()
  })
  await markScheduled(page)
  await expect(page.getByText('Status updated to Scheduled')).toBeVisible()
  await page.getByLabel('Start date').fill('2031-05-06')
  // Two lost answers in a row: the save has to get over more than one repeat and still send a
  // single mail.
  lost = 2
  await page.locator('.jp-editor').getByRole('button', { name: 'Save' }).click()
  await expect(page.getByText('Confirmation email sent')).toBeVisible()
  expect(await local('outbox?kind=email', undefined, 'GET')).toHaveLength(1)
  // The newest entry stands first, so the schedule comes before the status. The `s` flag lets the
  // dot run across line breaks between the two entries.
  await expect(page.getByRole('region', { name: 'Activity' })).toContainText(/Schedule changed to.*Quote → Scheduled/s)
})

test('a colleague picks the day of a job that was scheduled without one, and its customer is told once', async ({
  page,
  otherDevice,
  owner,
  local,
}) => {
  // Made without a day, so that scheduling it leaves the confirmation waiting for one.
  const quote = { id: randomUUID(), customer_id: CUSTOMER.nora }
  await owner.from('jobs').insert(quote).throwOnError()
  const colleague = await otherDevice()
  await Promise.all([signIn(page, 'owner'), signIn(colleague, 'manager')])
  await openJob(page, quote.id)
  await markScheduled(page)
  await expect(page.getByText('Pick the day. The customer gets the confirmation email once it is saved.')).toBeVisible()
  // Emptied after the job was scheduled and before the day is picked, so the count at the end is
  // about the colleague's save.
  await local('outbox', undefined, 'DELETE')
  await openJob(colleague, quote.id)
  await colleague.getByRole('button', { name: 'Not scheduled yet' }).click()
  await colleague.getByLabel('Start date').fill('2031-05-06')
  await colleague.locator('.jp-editor').getByRole('button', { name: 'Save' }).click()
  await expect(colleague.getByText('Confirmation email sent')).toBeVisible()
  // The first page hears of the new day too. It was the one that promised the mail, so this is
  // where a second one could come from.
  await expect(page.getByRole('region', { name: 'Schedule' })).toContainText('May 6, 2031')
  await expect(page.getByText('Confirmation email sent')).toBeHidden()
  const awaited = async () => (await owner.from('jobs').select('to_confirm').eq('id', quote.id)).data
  // `to_confirm` must be empty again once the customer has been told, or the mail would still
  // count as owed. It is polled because it may be cleared a little after the message appears.
  await expect.poll(awaited).toEqual([{ to_confirm: null }])
  expect(await local('outbox?kind=email', undefined, 'GET')).toHaveLength(1)
})

test('a new start time keeps the length and the drop-off that a colleague planned, and fits them', async ({
  page,
  owner,
}) => {
  await signIn(page, 'owner')
  await openJob(page, JOB.todayShop)
  await page.getByRole('button', { name: /^Scheduled for/ }).click()
  // The query is sent anew each time it is awaited, so this one object reads the row both before
  // the change and after it.
  const job = owner
    .from('jobs')
    .select('service_date,dropoff_date,dropoff_time,planned_minutes')
    .eq('id', JOB.todayShop)
  const day = (await job.single()).data?.service_date
  // Written while the form is already open, so the form doesn't show it as the user's own choice.
  // The drop-off is at 8:00: a start at 7:00 clashes with it, a start at 9:00 fits.
  const plan = { dropoff_date: day, dropoff_time: '8:00 AM', planned_minutes: 95 }
  await owner.from('jobs').update(plan).eq('id', JOB.todayShop).throwOnError()
  const save = page.locator('.jp-editor').getByRole('button', { name: 'Save' })
  await choose(page.getByLabel('Start time'), '7:00 AM')
  await save.click()
  await expect(page.getByText('Drop-off is after the start.')).toBeVisible()
  await expect(page.getByLabel('Drop-off date')).toBeFocused()
  await choose(page.getByLabel('Start time'), '9:00 AM')
  // It also fits what a colleague plans while the save is on its way.
  const dropOffAt = (dropoff_time: string) =>
    owner.from('jobs').update({ dropoff_time }).eq('id', JOB.todayShop).throwOnError()
  // Kept under a name because `unroute` removes a handler only when it is given the same matcher
  // again.
  const written = (url: URL) => url.pathname.endsWith('/jobs')
  await page.route(written, async (route) => {
    // The form was checked against a drop-off at 8:00 when it was sent. Now it is 10:00, later
    // than the start at 9:00, so the save has to be refused although the form saw nothing wrong.
    if (route.request().method() === 'PATCH') await dropOffAt('10:00 AM')
    await route.continue()
  })
  await save.click()
  await expect(page.getByLabel('Drop-off date')).toBeFocused()
  await page.unroute(written)
  // Back to 8:00, so that the same start time, unchanged in the form, can be saved at the next
  // click.
  await dropOffAt(plan.dropoff_time)
  // Holds the save until `open` is called. Without it the request could be over before the form is
  // looked at in its locked state.
  const sending = gate()
  await page.route(written, async (route) => {
    await sending.opened
    await route.continue()
  })
  await save.click()
  // What is chosen while it is on its way would be lost.
  await expect(page.locator('.jp-editor [inert]').getByLabel('Start time')).toBeAttached()
  sending.open()
  await expect(save).toBeHidden()
  // Day, drop-off and the 95 minutes are as the colleague left them. Only the start time was the
  // user's to change, and it isn't among the columns read here.
  expect((await job.single()).data).toEqual({ service_date: day, ...plan })
})

// What was typed last, and what of it must be added at the end. The first goes on from “Gate 12
// dog”, so only “bites” is new; the second shares nothing with it, so it is added whole.
for (const [typed, added] of [
  ['Gate 12 dog bites', 'bites'],
  ['Call first', 'Call first'],
] as const) {
  test(`who types “${typed}” during a save keeps what a colleague wrote and says nothing twice`, async ({
    page,
    owner,
  }) => {
    await signIn(page, 'manager')
    await openJob(page, JOB.quote)
    const notes = page.getByLabel('Internal notes')
    const stored = async () => (await owner.from('jobs').select('notes').eq('id', JOB.quote).single()).data?.notes
    // Two gates for two saves: `goesOn` holds back the answer to the first, which is stored
    // already; `answer` holds back each later one before it reaches the back end.
    const [goesOn, answer] = [gate(), gate()]
    let isFirst = true
    await page.route('**/rest/v1/jobs?*', async (route) => {
      if (route.request().method() !== 'PATCH') return route.continue()
      if (!isFirst) {
        await answer.opened
        return route.continue()
      }
      // Set before anything is awaited. Otherwise a second change arriving during the fetch would
      // also be taken for the first.
      isFirst = false
      const response = await route.fetch()
      await goesOn.opened
      return route.fulfill({ response })
    })
    await notes.fill('Gate 12')
    // Reads the database, not the page: the first text is stored while its answer is still
    // withheld, so the page believes that it is still saving.
    await expect.poll(stored).toBe('Gate 12')
    const meanwhile = async (route: Route) => {
      await owner.from('jobs').update({ notes: 'Gate 12 code 7' }).eq('id', JOB.quote).throwOnError()
      await route.continue()
    }
    // The colleague writes just before the page reads the notes again, so that read brings “Gate
    // 12 code 7”. Once only: at a later read the same write would wipe out what had been merged by
    // then. A route added later is asked before the earlier ones.
    await page.route('**/rest/v1/jobs?select=notes&*', meanwhile, { times: 1 })
    // The first change has gone out already, so the next one seen is the second. The wait is set
    // up before the text that causes it.
    const sent = page.waitForRequest((request) => request.method() === 'PATCH')
    await notes.fill('Gate 12 dog')
    goesOn.open()
    await sent
    // Typed while the second save, with “Gate 12 dog”, is still under way. The page must remember
    // what it sent to know what is new now.
    await notes.fill(typed)
    answer.open()
    // The colleague's line stays first. “dog” was added to “Gate 12” by the second save and stands
    // once below it, and then comes what was typed after that.
    await expect.poll(stored).toBe(`Gate 12 code 7\ndog\n${added}`)
  })
}

test('notes save themselves, and unsaved ones win over loaded ones', async ({ page, local, owner }) => {
  // Keeps the colleague's note from arriving by itself, so that the page finds out about it only
  // when it saves its own.
  await hearsNothing(page)
  await signIn(page, 'owner')
  await openJob(page, JOB.daySix)
  const notes = page.getByLabel('Internal notes')
  await expect(notes).toHaveValue('')
  // Somebody on the job writes while the page is open here.
  await owner.from('jobs').update({ notes: 'Gate sticks' }).eq('id', JOB.daySix).throwOnError()
  await notes.fill('Bring the long hose')
  await expect(page.getByText('Saved', { exact: true })).toBeVisible()
  // The page had not known of “Gate sticks” when the text was typed, so it can't have been removed
  // on purpose: it is kept, and the new text goes below it.
  await expect(notes).toHaveValue('Gate sticks\nBring the long hose')
  const stored = async () => (await owner.from('jobs').select('notes').eq('id', JOB.daySix).single()).data?.notes

  // Closed before the pause is over.
  await notes.fill('Bring the long hose and the ladder')
  await page.keyboard.press('Escape')
  // This time “Gate sticks” is gone, and rightly so: it stood in the field before the text was
  // replaced, so leaving it out was the user's own change.
  await expect.poll(stored).toBe('Bring the long hose and the ladder')

  // The whole page is left before that.
  await openJob(page, JOB.daySix)
  // Typed rather than filled in, since `fill` would replace the text that is there.
  await notes.pressSequentially('!')
  await page.goto('about:blank')
  await expect.poll(stored).toBe('Bring the long hose and the ladder!')

  await openJob(page, JOB.daySix)
  await expect(notes).toHaveValue(/!$/)
  // With the exclamation mark the failure lasts until the switches are deleted. It has to: both
  // the save during typing and the one on closing must fail.
  await local('switches', { 'rest:jobs': '500!' })
  await notes.fill('Ring twice')
  await expect(page.getByText('Not saved', { exact: true })).toBeVisible()
  await page.keyboard.press('Escape')
  await expect(page.getByText(/^The notes of job #\d+ were not saved/)).toBeVisible()
  await local('switches', undefined, 'DELETE')

  await openJob(page, JOB.daySix)
  // The back end still has the older text, yet the field shows what could not be saved. It is then
  // stored without another keystroke, as the next check tells.
  await expect(notes).toHaveValue('Ring twice')
  await expect.poll(stored).toBe('Ring twice')
})

test('a job shows what a colleague changed, and recorded work times survive a new schedule', async ({
  page,
  owner,
}) => {
  await signIn(page, 'owner')
  await openJob(page, JOB.todayConfirmed)
  // Opened and closed once, so the console already holds this job with its old title. Opening it
  // again has to show the new one.
  await page.keyboard.press('Escape')
  const stored = () => owner.from('jobs').select('service_time,start_time').eq('id', JOB.todayConfirmed).single()
  await owner.from('jobs').update({ title: 'Before the wedding' }).eq('id', JOB.todayConfirmed)
  await openJob(page, JOB.todayConfirmed)
  await expect(jobPage(page, /Before the wedding/)).toBeVisible()

  const pencil = page.getByRole('button', { name: 'Edit schedule' })
  // The form opens below the edge of the page.
  await pencil.evaluate((button) => button.scrollIntoView({ block: 'end' }))
  await pencil.click()
  // A ratio of 1 asks for the whole field to be in view, so the form must have scrolled itself up
  // after it opened below the edge.
  await expect(page.getByLabel('End time')).toBeInViewport({ ratio: 1 })
  await choose(page.getByLabel('Start time'), '10:00 AM')
  // The technician starts while the form is open.
  const began = '2031-05-06T12:34:00+00:00'
  await owner.from('jobs').update({ status: 'In Progress', start_time: began }).eq('id', JOB.todayConfirmed)
  await page.getByRole('button', { name: 'Save' }).click()
  await expect(page.getByRole('region', { name: 'Activity' })).toContainText('Schedule changed')
  // Both changes stand: the new start from the form and the time at which work began, which came
  // in while it was open. A save that wrote back all the times it had loaded would erase the
  // second.
  expect((await stored()).data).toEqual({ service_time: '10:00 AM', start_time: began })
})

test('an all-day job that is to last some hours needs a start time', async ({ page, owner }) => {
  // Without any time the job counts as an all-day one, whatever the seed had planned for it.
  const times = { service_time: null, start_time: null, end_time: null, planned_minutes: null }
  await owner.from('jobs').update(times).eq('id', JOB.dayOne).throwOnError()
  await signIn(page, 'owner')
  await openJob(page, JOB.dayOne)
  await page.getByRole('button', { name: 'Edit schedule' }).click()
  await page.getByRole('radio', { name: /^Estimated duration/ }).click()
  await page.getByRole('button', { name: 'Save' }).click()
  await expect(page.getByText('Pick a start time.')).toBeVisible()
  // Escape doesn't throw away a changed form but asks first. After “Keep editing” the form and the
  // chosen duration are still there, so adding a start time is enough.
  await page.keyboard.press('Escape')
  await page
    .getByRole('alertdialog', { name: 'Discard changes?' })
    .getByRole('button', { name: 'Keep editing' })
    .click()
  await choose(page.getByLabel('Start time'), '10:00 AM')
  await page.getByRole('button', { name: 'Save' }).click()
  await expect(page.getByRole('region', { name: 'Activity' })).toContainText(/Schedule changed to .* 10:00 AM/)
})

test('a job gets a title of its own, and loses it again', async ({ page }) => {
  await signIn(page, 'owner')
  await openJob(page, JOB.dayOne)
  const heading = page.getByRole('dialog').getByRole('heading', { level: 2 })
  // Remembered before anything is changed: a job without a title shows this text, and it has to
  // come back both after Escape and after the title is removed.
  const service = (await heading.textContent())?.trim()
  const edit = page.getByRole('button', { name: 'Edit job title' })
  const title = page.getByLabel('Job title', { exact: true })

  await edit.click()
  await title.fill('Thrown away')
  await page.keyboard.press('Escape')
  // Focus returns to the button that opened the form, so someone using the keyboard can go on from
  // there.
  await expect(edit).toBeFocused()
  await expect(heading).toHaveText(service!)

  await edit.click()
  await title.fill(' Before the wedding ')
  await page.keyboard.press('Enter')
  await expect(heading).toHaveText(/Before the wedding/)
  await expect(page.getByRole('region', { name: 'Activity' })).toContainText('Title changed — Before the wedding')

  await edit.click()
  // A title of spaces alone counts as none, so saving it removes the title.
  await title.fill(' ')
  await page.getByRole('button', { name: 'Save' }).click()
  // The heading changes as soon as the title is stored; the form stays until it is noted, too.
  await expect(edit).toBeFocused()
  await expect(heading).toHaveText(service!)
  await page.reload()
  await openJob(page, JOB.dayOne)
  await expect(page.getByRole('region', { name: 'Activity' })).toContainText('Title removed')
})

test('a company is reminded of a time to come at the addresses of its people, and the log names them', async ({
  page,
  local,
  owner,
}) => {
  const moveTo = (service_date: string) =>
    owner.from('jobs').update({ service_date }).eq('id', JOB.todayCompany).throwOnError()
  // Yesterday first: a reminder of a time that has passed must reach nobody and has to say so.
  await moveTo(addDays(today(), -1))
  await signIn(page, 'owner')
  await openJob(page, JOB.todayCompany)
  // Its contact takes no texts.
  await expect(page.getByRole('link', { name: 'Call customer' })).toBeVisible()
  await expect(page.getByRole('button', { name: 'Text customer' })).toHaveCount(0)
  await local('outbox', undefined, 'DELETE')
  await pickMore(page, 'Send Reminder')
  await expect(page.getByText('Nobody was reminded: the time of this job has passed.')).toBeVisible()
  // The page is not reloaded in between, so the second try has to go by the day that is stored now
  // and not by the one it opened with.
  await moveTo(addDays(today(), 1))
  await pickMore(page, 'Send Reminder')
  await expect(page.getByText('Reminder email sent')).toBeVisible()
  const mails = (await local('outbox?kind=email', undefined, 'GET')) as { to_address: string }[]
  const people = ['accounts@bayline.example.com', 'dispatch@bayline.example.com']
  // The addresses are sorted because the mails may be sent in either order; `people` is written in
  // that sorted order. The log below names them in an order of its own.
  expect(mails.map(({ to_address }) => to_address).sort()).toEqual(people)
  await expect(page.getByRole('region', { name: 'Activity' })).toContainText(
    'Reminder sent — to dispatch@bayline.example.com, accounts@bayline.example.com',
  )
})

test('a job is cancelled and restored as a quote', async ({ page }) => {
  await signIn(page, 'owner')
  await openJob(page, JOB.nextWeek)
  await pickMore(page, 'Cancel job')
  await page.getByRole('alertdialog').getByRole('button', { name: 'Cancel job' }).click()
  await expect(page.getByText(/Was scheduled for/)).toBeVisible()
  const restore = page.getByRole('button', { name: 'Restore' })
  // The question that had the focus is gone. It must land on the button that undoes the step, and
  // after restoring on the step the job is in.
  await expect(restore).toBeFocused()
  await restore.click()
  await expect(step(page, 'Quote')).toBeFocused()
  await expect(step(page, 'Quote')).toHaveAttribute('aria-pressed', 'true')
})

test('whoever restores a job hears of the code that another one used meanwhile', async ({ page, owner }) => {
  await signIn(page, 'owner')
  await openJob(page, JOB.pastDue)
  await pickMore(page, 'Cancel job')
  await page.getByRole('alertdialog').getByRole('button', { name: 'Cancel job' }).click()
  const restore = page.getByRole('button', { name: 'Restore' })
  await expect(restore).toBeFocused()
  // While the first job is cancelled its code is free, and another job takes it. The check of `ok`
  // matters: if the code had been refused here, the rest would test nothing.
  const elsewhere = await owner.rpc('job_discount_apply_code', { p_job: JOB.nextWeek, p_code: 'LAUNCH5' })
  expect(elsewhere.data).toMatchObject({ ok: true })
  await restore.click()
  await expect(page.getByText(/^No longer free for job #\d+: LAUNCH5\. Check its price\.$/)).toBeVisible()
  await expect(page.getByText('Code LAUNCH5')).toHaveCount(0)
  // The job comes back without its discount, so its price is no longer the one agreed before. That
  // is why the message asks for a look at it and the log keeps the removal.
  await expect(page.getByRole('region', { name: 'Activity' })).toContainText('Discount removed — LAUNCH5')
})

test('without texting, ready texts name the job for the device, and a drive is recorded; its address can be copied', async ({
  page,
  context,
  owner,
}) => {
  const body = { action: 'set_enabled', businessId: 'demo', enabled: false }
  // Texting is switched off before the sign-in, so the console starts without it and offers links
  // that open the device's own messages.
  await owner.functions.invoke('manage-twilio', { body })
  await context.grantPermissions(['clipboard-read', 'clipboard-write'])
  await signIn(page, 'owner')
  await openJob(page, JOB.todayConfirmed)
  await page.getByRole('button', { name: 'Text customer' }).click()
  const texts = page.getByRole('menu', { name: 'Text customer' })
  await expect(texts.getByRole('menuitem', { name: 'New message' })).toHaveAttribute('href', 'sms:7325550121')
  // The ready text must say which job it is about. “Juniper” is part of the job's address, which
  // is copied in full further down.
  await expect(texts.getByRole('menuitem', { name: 'On my way' })).toHaveAttribute('href', /body=.*Juniper/)
  await page.keyboard.press('Escape')
  await page.getByRole('button', { name: 'Copy address' }).click()
  await expect(page.getByText('Address copied')).toBeVisible()
  expect(await page.evaluate(() => navigator.clipboard.readText())).toContain('48 Juniper Court')

  // The same step as with texting.
  const { count: before } = await owner.from('drive_legs').select('id', { count: 'exact' }).eq('kind', 'omw')
  await page.getByRole('link', { name: 'On my way' }).click()
  await expect(page.getByRole('region', { name: 'Activity' })).toContainText('On my way sent — to')
  const drives = () => owner.from('drive_legs').select('job_id').eq('kind', 'omw').order('sent_at')
  // Compared with the count taken before the click, so earlier drives don't matter. It is polled
  // because following the link doesn't wait for the record to be stored.
  await expect.poll(async () => (await drives()).data?.length).toBe(before! + 1)
  // Sorted by the time of sending, the last drive is the new one, and it has to belong to this
  // job.
  expect((await drives()).data?.at(-1)).toEqual({ job_id: JOB.todayConfirmed })
})

/**
 * Used twice in the same inspection below. Both have the same place and type and no id, so a page
 * that needs a distinct key for each mark finds none in them.
 */
const MARK = { x: 0.2, y: 0.2, type: 'dent' }

test('marks that nobody can tell apart leave the page as it is', async ({ page, owner }) => {
  await page.route(/rest\/v1\/job_inspections/, (route) =>
    route.fulfill({ json: [{ id: 'x', phase: 'before', marks: [MARK, MARK], photos: [], checklist: {} }] }),
  )
  await signIn(page, 'owner')
  await openJob(page, JOB.todayConfirmed)
  await expect(page.getByText('Dent').first()).toBeVisible()
  // A payment makes the page draw itself again while both marks are on it. The odd amount is easy
  // to tell from others, and its appearance shows that the page still takes in changes.
  await owner
    .from('payments')
    .insert({ job_id: JOB.todayConfirmed, amount: 12.34, payment_method: 'Cash' })
    .throwOnError()
  await expect(page.getByText('$12.34').first()).toBeVisible()
})
