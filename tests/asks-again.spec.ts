/*
 * Refuses the database reads of a screen while it opens, lets them through again and expects the
 * screen to repeat them without a reload. In the first test a set holds the tables that were
 * refused, and a successful answer takes its table out, so an empty set means that all of them
 * were read after all. The other tests do the same for the work clock and for a text message
 * prepared offline, where controls stay disabled until the answer is known.
 */
import type { Page } from '@playwright/test'
import { JOB } from '../backend/seed/ids.ts'
import { VIEW_TITLES } from '../src/admin/core/view-titles.ts'
import { openJob } from './console.ts'
import { expect, restOf, signIn, test } from './fixtures.ts'
import { openTeamApp } from './team.ts'

/** What could not be read isn't "no" or "none": screens say that they don't know, and ask again by themselves. */

const networkIsBack = (page: Page) => page.evaluate(() => dispatchEvent(new Event('online')))

test('every view and the page of a job ask again for what they could not read', async ({ page }) => {
  // One test walks through all views and a job, which takes far longer than the usual limit for a
  // single test.
  test.setTimeout(180_000)
  const allIsRead = restOf(page)
  const unread = new Set<string>()
  // Estimates are known from the start: the view looks only whether there are newer ones.
  const reads = /\/rest\/v1\/(?!rpc|proposals)(\w+)/
  // A URL with /rest/v1/jobs?select=id gives "jobs"; one that the pattern leaves out gives an
  // empty string, which is never in the set.
  const tableOf = (url: string) => reads.exec(url)?.[1] ?? ''
  page.on('response', (answer) => answer.ok() && unread.delete(tableOf(answer.url())))
  const comesByItself = async (what: string, open: () => Promise<unknown>) => {
    // Reads still under way from the previous screen must end first, or their answers could clear
    // tables that this screen is about to miss.
    await allIsRead()
    await page.route(reads, (route) => {
      // Writes go through, as just the reading is under test.
      if (route.request().method() !== 'GET') return route.continue()
      unread.add(tableOf(route.request().url()))
      return route.fulfill({ status: 503, json: { code: 'PGRST000', message: 'No database' } })
    })
    await open()
    await allIsRead()
    await expect(page.getByText(/^(Not started|No activity yet\.)$/)).toHaveCount(0)
    // The order matters: with the route still in place, the repeated reads set off by the online
    // event would be refused again.
    await page.unroute(reads)
    await networkIsBack(page)
    await expect.poll(() => [...unread], { message: what }).toEqual([])
  }
  await signIn(page, 'owner')
  for (const view of Object.keys(VIEW_TITLES)) {
    await comesByItself(view, async () => {
      // pushState itself raises no popstate event, so one is sent by hand to make the app show the
      // view.
      await page.evaluate((view) => {
        history.pushState({ view }, '')
        dispatchEvent(new PopStateEvent('popstate', { state: { view } }))
      }, view)
      await expect(page.locator(`#view-${view} h1`)).toBeAttached()
    })
  }
  await comesByItself('job', () => openJob(page, JOB.twoInvoices))
  await expect(page.locator('#jd-pay')).toContainText('Only you and Managers see this.')
  // The same words that were forbidden while the reads failed are right now, because the answer is
  // known.
  await expect(page.locator('#jd-inspections')).toContainText('Not started')
})

test('nobody is off the clock before that is known', async ({ page, local, otherDevice }) => {
  await local('switches', { 'rest:time_entries': '500!' })
  const phone = await otherDevice()
  await Promise.all([signIn(page, 'owner'), openTeamApp(phone)])
  const [side, chip] = [page.locator('#side-clock'), phone.locator('#clock-chip')]
  await expect(side).toContainText('Checking…')
  await expect(side.getByRole('button')).toHaveCount(0)
  await expect(chip).toContainText('Checking your clock…')
  await expect(chip).toBeDisabled()
  await local('switches', undefined, 'DELETE')
  await expect(side).toContainText('Clocked out')
  await expect(chip).toContainText('Off the clock')
})

test('a text that was to be prepared without a network can be sent once there is one', async ({ page, context }) => {
  await context.clearPermissions()
  await signIn(page, 'owner')
  await openJob(page, JOB.todayConfirmed)
  // What the job page loads has to be in before the network goes, so that the text message is what
  // lacks a connection.
  await page.waitForLoadState('networkidle')
  await context.setOffline(true)
  await page.getByRole('button', { name: 'On my way' }).click()
  const dialog = page.getByRole('dialog', { name: 'On my way' })
  await expect(dialog).toContainText('No connection.')
  await expect(dialog.getByRole('button', { name: 'Send' })).toBeDisabled()
  await context.setOffline(false)
  await expect(dialog.getByRole('button', { name: 'Send' })).toBeEnabled()
  await expect(dialog).toContainText('on our way')
})
