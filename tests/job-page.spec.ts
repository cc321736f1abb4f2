import { JOB, TOKEN } from '../backend/seed/ids.ts'
import { openJob } from './console.ts'
import { expect, listening, type Page, signIn, test } from './fixtures.ts'

const jobPage = (page: Page, name: RegExp | string) => page.getByRole('dialog', { name })

async function chooseStatus(page: Page, label: RegExp): Promise<void> {
  await page
    .getByRole('dialog')
    .getByRole('button', { name: /^Status of job/ })
    .click()
  await page.getByRole('dialog', { name: 'Update Status' }).getByRole('button', { name: label }).click()
}

test('a job confirmed on its page stays so, and its customer is written to', async ({ page, local }) => {
  await signIn(page, 'owner')
  await openJob(page, JOB.quote)
  const job = jobPage(page, /Essential Detail/)
  await expect(job.getByRole('region', { name: 'Customer' })).toContainText('Priya Raman')
  await expect(job.getByRole('link', { name: 'Call customer' })).toHaveAttribute('href', /^tel:\d+$/)

  await chooseStatus(page, /^Scheduled/)
  await expect(page.getByText('Status updated to Scheduled')).toBeVisible()
  // The quote had no day: the customer is told of the job only when there is one.
  const confirmations = async () => {
    const mails = (await local('outbox?kind=email', undefined, 'GET')) as { subject: string; body: string }[]
    return mails.filter(({ subject }) => subject.startsWith('Confirmed:'))
  }
  expect(await confirmations()).toHaveLength(0)
  await job.getByLabel('Start date').fill('2031-05-06')
  await job.getByRole('button', { name: 'Save' }).click()
  await expect(page.getByText('Confirmation email sent')).toBeVisible()
  expect(await confirmations()).toMatchObject([{ body: expect.stringContaining('2031') }])

  await page.reload()
  await openJob(page, JOB.quote)
  await expect(job.getByRole('button', { name: /Status of job #\d+: Scheduled/ })).toBeVisible()
  await expect(job.getByRole('region', { name: 'Activity' })).toContainText('Status changed — Quote → Scheduled')
})

test('a status that could not be stored is told, taken back and not mailed', async ({ page, local }) => {
  await signIn(page, 'owner')
  await openJob(page, JOB.oldQuote)
  const status = page.getByRole('dialog').getByRole('button', { name: /^Status of job/ })
  await expect(status).toHaveText('Quote')
  await local('outbox', undefined, 'DELETE')
  // The right was taken away meanwhile: the back end answers without an error, but changes nothing.
  await page.route('**/rest/v1/jobs?id=*', (route) =>
    route.request().method() === 'PATCH' ? route.fulfill({ json: [] }) : route.continue(),
  )
  await chooseStatus(page, /^Scheduled/)
  await expect(page.getByText(/was not changed/)).toBeVisible()
  await expect(status).toHaveText('Quote')
  await expect(page.getByText('Status updated')).toHaveCount(0)
  expect(await local('outbox?kind=email', undefined, 'GET')).toEqual([])
})

test('the page stays on its job while everything is read again', async ({ page, local }) => {
  const paymentFeed = listening(page, 'tovrena-payment-events')
  await signIn(page, 'owner')
  await openJob(page, JOB.todayCompany)
  const job = jobPage(page, /Fleet Wash/)
  await expect(job).toContainText('Bayline Rentals')
  // The other jobs follow after the first days.
  await page.waitForLoadState('networkidle')

  let deleted = false
  await page.route(/\/rest\/v1\/jobs\?select=/, async (route) => {
    const response = await route.fetch()
    if (!response.ok()) return route.fulfill({ response })
    const rows = ((await response.json()) as { id: string; notes: string | null }[]).reverse()
    const own = rows.find(({ id }) => id === JOB.todayCompany)
    if (own) own.notes = 'Gate code 4411'
    await route.fulfill({ response, json: deleted ? rows.filter((row) => row !== own) : rows })
  })
  // When the job of a payment cannot be read alone, the console reads the whole working set.
  const readAllAgain = async (token: string) => {
    await local('switches', { 'rest:jobs': '500' })
    await local('pay', { token, step: 'pay' })
  }
  await paymentFeed
  await readAllAgain(TOKEN.invoicePastDue)
  await expect(job).toContainText('Gate code 4411')
  await expect(job).toContainText('Bayline Rentals')

  deleted = true
  await readAllAgain(TOKEN.invoiceOpened)
  await expect(page.getByText('This job is no longer here')).toBeVisible()
  await page.keyboard.press('Escape')
  await expect(page.getByRole('dialog')).toHaveCount(0)
})

test('a Manager without prices sees neither amounts nor a way to change the status', async ({ page }) => {
  await page.route('**/rpc/get_business_prefs', async (route) => {
    const response = await route.fetch()
    const prefs = await response.json()
    prefs.role_prefs = { Manager: { misc: { pricing: false }, jobs: { update: false } } }
    await route.fulfill({ response, json: prefs })
  })
  await signIn(page, 'manager')
  await openJob(page, JOB.paidByCard)
  const due = page.getByRole('region', { name: 'Line items' }).locator('.money').last()
  await expect(due).toHaveCSS('color', 'rgba(0, 0, 0, 0)')
  await expect(page.getByRole('dialog').getByRole('button', { name: /^Status of job/ })).toHaveCount(0)
  await expect(page.getByRole('region', { name: 'Activity' })).not.toContainText(/\$\d/)
})

test('on a phone the page fits, and leads to the customer and their other jobs', async ({ page }) => {
  await page.setViewportSize({ width: 390, height: 844 })
  await signIn(page, 'owner')
  await openJob(page, JOB.todayConfirmed)
  const opened = await page.getByRole('dialog').getByRole('heading', { level: 2 }).textContent()
  await page.getByRole('button', { name: 'Nora Whitfield' }).click()
  const customer = page.getByRole('dialog', { name: 'Nora Whitfield' })
  await expect(customer).toContainText('2023 Toyota Highlander')
  const jobs = await customer.getByRole('button', { name: /#\d+/ }).all()
  const numbers = await Promise.all(jobs.map(async (job) => /#\d+/.exec((await job.textContent()) ?? '')![0]))
  const other = numbers.findIndex((number) => !opened?.includes(number))
  await jobs[other]?.click()
  await expect(customer).toHaveCount(0)
  const body = page.getByRole('dialog', { name: numbers[other] })
  await expect(body).toBeVisible()
  expect(await body.evaluate((element) => element.scrollWidth <= element.clientWidth)).toBe(true)
})

test('people are assigned on the job page, and a refused choice is taken back', async ({ page, local }) => {
  await signIn(page, 'owner')
  await openJob(page, JOB.quote)
  const schedule = page.getByRole('region', { name: 'Schedule' })
  await schedule.getByRole('button', { name: 'Choose who works this job' }).click()
  await schedule.getByRole('option', { name: /Tessa Ruiz/ }).click()
  await expect(page.getByText('assignment synced')).toBeVisible()
  await local('switches', { 'rest:jobs': '500' })
  await schedule.getByRole('option', { name: /Theo Grant/ }).click()
  await expect(page.getByText(/were not changed/)).toBeVisible()
  await expect(schedule.getByRole('option', { selected: true })).toHaveText(/Tessa Ruiz/)

  await page.reload()
  await openJob(page, JOB.quote)
  await expect(schedule.getByRole('button', { name: 'Remove Tessa Ruiz' })).toBeVisible()
  await expect(schedule.getByRole('button', { name: /^Remove/ })).toHaveCount(1)
})
