/*
 * Checks that payments kept on a phone survive a sudden end of the browser and reach the database
 * exactly once. Phone stands for the device: its profile directory outlives the browser, so start,
 * runDry and another start act like switching off and on with the same storage. The tests keep a
 * payment, kill the browser, open the app again and compare the stored amounts through the owner's
 * client.
 */
import { execFileSync } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type BrowserContext, chromium, type Page } from '@playwright/test'
import type { SupabaseClient } from '@supabase/supabase-js'
import { EMPLOYEE, JOB } from '../backend/seed/ids.ts'
import { expect, test as journey, signIn } from './fixtures.ts'
import { moveClock } from './moved-clock.ts'
import { jobCard, jobPage, PHONE } from './team.ts'

/** A phone that runs dry, or whose system ends the app, still holds what it said it keeps. */

/** More of them for a closer look. */
const TIMES = Number(process.env.KILLS ?? 2)

class Phone {
  /**
   * Sign-in and kept payments live in this directory, so it stays the same for all starts and goes
   * only in throwAway.
   */
  private readonly disk = mkdtempSync(join(tmpdir(), 'phone-'))
  private context: BrowserContext | undefined

  constructor(private readonly settings: Parameters<typeof chromium.launchPersistentContext>[1]) {}

  /** Goes off as it should before, where it is on. */
  async start(): Promise<Page> {
    // Two browsers can't share one profile directory, so the earlier one has to be closed first.
    await this.context?.close()
    this.context = await chromium.launchPersistentContext(this.disk, this.settings)
    // Registered before the page is opened, so the clock is moved before any of the app's code
    // runs.
    await this.context.addInitScript(moveClock, Number(process.env.CLOCK_AHEAD))
    return this.context.newPage()
  }

  /**
   * Belongs to the running context and isn't kept on disk: the next start is online again.
   */
  goOffline = () => this.context!.setOffline(true)

  async runDry(): Promise<void> {
    // Waiting begins before the kill, otherwise the event could pass unnoticed.
    const closed = this.context!.waitForEvent('close')
    // Finds the browser by its profile directory in the command line. Its helper processes may
    // match as well, so -o takes the oldest, the one that started them. The minus sign below then
    // addresses its whole process group, and SIGKILL leaves no time to write anything more to
    // disk.
    const [pid] = execFileSync('pgrep', ['-o', '-f', `user-data-dir=${this.disk}`], { encoding: 'utf8' }).split('\n')
    // With all that belongs to the browser.
    process.kill(-Number(pid), 'SIGKILL')
    await closed
  }

  async throwAway(): Promise<void> {
    await this.context?.close()
    rmSync(this.disk, { recursive: true, force: true, maxRetries: 5 })
  }
}

const test = journey.extend<{ phone: Phone }>({
  phone: async ({ contextOptions, baseURL, launchOptions, timezoneId, locale }, use) => {
    // Later entries win, so the phone's viewport replaces one from the shared options.
    const phone = new Phone({ ...launchOptions, ...contextOptions, baseURL, timezoneId, locale, viewport: PHONE })
    await use(phone)
    await phone.throwAway()
  },
})

const openApp = async (page: Page) => {
  await page.goto('/technician/?b=demo')
  await expect(page.locator('#today-jobs-list')).toBeVisible()
}

/**
 * Sorted by amount, so the result doesn't depend on the order in which payments arrived.
 */
async function paidFor(owner: SupabaseClient, job: string): Promise<number[] | undefined> {
  const { data } = await owner.from('payments').select('amount').eq('job_id', job).order('amount')
  return data?.map(({ amount }) => amount)
}

test('cash that is kept on the phone reaches the office once, though the phone went off right after', async ({
  phone,
  owner,
}) => {
  // Each round starts a browser, so the limit grows with them: two rounds get 140 seconds.
  test.setTimeout(60_000 + TIMES * 40_000)
  const prefs = { job_prefs: { require_inspections: false } }
  await owner.from('business_settings').update(prefs).eq('business_id', 'demo').throwOnError()
  await signIn(await phone.start(), 'tech')
  // A different amount for each round, 1 and 2 for two rounds, so a lost or doubled payment can be
  // told from the list.
  const amounts = Array.from({ length: TIMES }, (_, n) => n + 1)
  for (const amount of amounts) {
    const page = await phone.start()
    await openApp(page)
    await jobCard(page, 'Siobhán').click()
    await jobPage(page).getByRole('button', { name: 'Collect Payment' }).click()
    await page.getByLabel('Customer not present').check()
    // The connection is cut only after the app and the payment form have loaded.
    await phone.goOffline()
    await page.getByLabel('Amount Received').fill(String(amount))
    await page.getByRole('button', { name: 'Record Cash Payment' }).click()
    // The kill follows this message directly: from the moment it appears, the payment has to be on
    // disk.
    await page.getByText(/change.* kept on this phone/).waitFor({ state: 'attached' })
    await phone.runDry()
  }
  const page = await phone.start()
  await openApp(page)
  const paid = () => paidFor(owner, JOB.todayInProgress)
  await expect.poll(paid).toEqual(amounts)
  await expect(page.getByText('kept on this phone')).toBeHidden()
  // Compared once more after the notice is gone, in case a payment was sent a second time.
  expect(await paid()).toEqual(amounts)
})

test('what the version before kept is taken over and sent once, also from a tab that still runs it', async ({
  phone,
  owner,
}) => {
  await signIn(await phone.start(), 'tech')
  const cash = (amount: number) => {
    const id = randomUUID()
    const row = { id, job_id: JOB.todayCompany, amount, payment_method: 'Cash', payment_type: 'Balance' }
    const about = { id: JOB.todayCompany, jobNumber: '080', service: 'Fleet Wash' }
    return { kind: 'insert', table: 'payments', id, jobId: JOB.todayCompany, row, about, log: 'Paid in cash' }
  }
  /** A page without the app stands for that version's. */
  const keep = async (page: Page, ...entries: object[]) => {
    await page.goto('/app/offline.html')
    const list = `tovrena.unsent.demo.${EMPLOYEE.tech}`
    await page.evaluate(([list, text]) => localStorage.setItem(list!, text!), [list, JSON.stringify(entries)])
  }
  const paid = () => paidFor(owner, JOB.todayCompany)
  const [first, second] = [cash(11), cash(12)]
  await keep(await phone.start(), first)

  const interrupted = await phone.start()
  // The payment can't leave while the app takes over the list, and then the browser dies: it has
  // to be held somewhere that lasts.
  await interrupted.route('**/rest/v1/payments*', (route) => route.abort())
  await openApp(interrupted)
  await phone.runDry()

  const page = await phone.start()
  const sent: unknown[] = []
  // Attached before the app opens, so that what it sends on starting is counted too.
  page.on('request', (request) => {
    if (request.method() === 'POST' && request.url().includes('/rest/v1/payments')) sent.push(request.postDataJSON().id)
  })
  await openApp(page)
  await expect.poll(paid).toEqual([11])
  // The other tab writes the first payment again although it has been sent; only the second may be
  // added.
  await keep(await page.context().newPage(), first, second)
  await expect(async () => {
    // Tells the app that it is online, which should make it look for unsent payments; repeated
    // until both amounts are stored.
    await page.evaluate(() => dispatchEvent(new Event('online')))
    expect(await paid()).toEqual([11, 12])
  }).toPass()
  await page.reload()
  await expect(page.locator('#today-jobs-list')).toBeVisible()
  await page.waitForLoadState('networkidle')
  // Counts requests, not rows: a repeat that the database turned away would still show here, even
  // one made after the reload.
  expect(sent).toEqual([first.id, second.id])
})
