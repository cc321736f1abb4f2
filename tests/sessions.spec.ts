/*
 * Opens the app in one or more browser pages and checks what an open page does when its session is
 * ended, swapped or renewed, or when live updates stop. The disturbance comes from outside the
 * page's own controls: a second tab, another device, a separate client, the page's localStorage,
 * its clock or the local server's switches. The outcome is read from the page, and from the
 * database where a write matters. The tests that reschedule a seeded job or change an address
 * reset the demo data first.
 */
import type { Page } from '@playwright/test'
import { EMPLOYEE, JOB, PASSWORD, SHIFT, TOKEN } from '../backend/seed/ids.ts'
import { request } from './booking-request.ts'
import { openJob } from './console.ts'
import { expect, fillSignIn, listening, restOf, signIn, test } from './fixtures.ts'
import { clientOf } from './owner-client.ts'

/** What becomes of an open page when its session ends, changes person, or its live connection was away. */

const sideMenu = (page: Page) => page.getByRole('complementary', { name: 'Menu' })

/** The browser's stored session, which all its tabs share. */
const SESSION = () => Object.keys(localStorage).find((key) => key.endsWith('-auth-token'))!
/**
 * The source text of SESSION is pasted into the string and called inside the page, so that
 * function may use browser globals but nothing from this module. The result is the stored session
 * as raw text, ready to be put into another page.
 */
const takeSession = (page: Page) => page.evaluate(`localStorage.getItem((${SESSION})())`) as Promise<string>

test('a tab whose person logged out elsewhere leaves, and another person finds their own app', async ({
  page,
  context,
}) => {
  await signIn(page, 'manager')
  await expect(sideMenu(page)).toContainText('Marcus Bell')
  const second = await context.newPage()
  await second.goto('/admin/?b=demo')
  await second.getByRole('button', { name: 'Log out' }).first().click()
  await page.waitForURL('**/app/')
  await second.waitForURL('**/app/')
  await fillSignIn(second, 'owner')
  await expect(sideMenu(second)).toContainText('Olivia Hart')
})

test('nothing is done with the rights of somebody who signed in behind the page', async ({
  page,
  otherDevice,
  owner,
}) => {
  const elsewhere = await otherDevice()
  await Promise.all([signIn(page, 'manager'), signIn(elsewhere, 'owner')])
  await expect(sideMenu(page)).toContainText('Marcus Bell')
  await expect(page.getByRole('button', { name: 'Clock-in' })).toBeVisible()
  await page.waitForLoadState('networkidle')
  // A tab that slept hears of no change before the press.
  const session = await takeSession(elsewhere)
  // Storage write and press share one synchronous script, so no timer or event of the page can run
  // between them. The browser sends a storage event to other tabs but not to the one that wrote,
  // so that gives no hint either. JSON.stringify makes the session text, itself JSON, a quoted
  // literal.
  await page.evaluate(`{
    localStorage.setItem((${SESSION})(), ${JSON.stringify(session)})
    for (const button of document.querySelectorAll('button')) if (button.innerText === 'Clock-in') button.click()
  }`)
  await expect(sideMenu(page)).toContainText('Olivia Hart')
  // An open time entry begun within the last hour is what a wrongful clock-in would leave. The
  // seeded shift is excluded by its id, and a failed query cannot pass, since its data would be
  // null and not an empty list.
  const begun = owner.from('time_entries').select('id').is('clock_out', null).gte('clock_in', anHourAgo())
  expect((await begun.neq('id', SHIFT.today)).data).toEqual([])
})

// The first case has no second entry, so expires_at is undefined and the stored session keeps its
// own expiry. The second writes 1, a moment in 1970, so the stored session counts as long expired.
for (const [how, expires_at] of [['was ended everywhere'], ['cannot be renewed', 1]] as const) {
  test(`a session that ${how} is asked for again, and what was typed is saved after all`, async ({
    page,
    server,
    owner,
    local,
  }) => {
    await local('reset', { seed: 'demo' })
    // What the page asks for by itself would bring the question before the press does.
    const allIsRead = restOf(page)
    // Both waits begin before the sign-in, because an answer that came earlier would be missed.
    const hasCaughtUp = page.waitForResponse('**/rpc/changed_since')
    await signIn(page, 'manager')
    await openJob(page, JOB.quote)
    const job = page.getByRole('dialog', { name: /Essential Detail/ })
    await job.getByRole('button', { name: 'Edit schedule' }).click()
    await job.getByLabel('Start date').fill('2031-05-06')
    await hasCaughtUp
    await allIsRead()

    const manager = await clientOf(server.url, 'manager')
    await manager.auth.signOut({ scope: 'global' })
    if (expires_at) {
      await page.evaluate(`{
        const key = (${SESSION})()
        localStorage.setItem(key, JSON.stringify({ ...JSON.parse(localStorage.getItem(key)), expires_at: ${expires_at} }))
      }`)
    }
    await job.getByRole('button', { name: 'Save' }).click()

    const question = page.getByRole('dialog', { name: 'Sign in to go on' })
    await expect(question.getByLabel('Email')).toHaveValue('manager@example.com')
    const answer = async (password: string) => {
      await question.getByLabel('Password').fill(password)
      await question.getByRole('button', { name: 'Sign in', exact: true }).click()
    }
    await answer('wrong')
    await expect(question.getByRole('alert')).toHaveText('Invalid email or password')
    await answer(PASSWORD)
    await expect(question).toBeHidden()
    // Nobody presses Save again: the write that was held up goes through once the question is
    // answered, and the form closes.
    await expect(job.getByRole('button', { name: 'Save' })).toBeHidden()
    const { data } = await owner.from('jobs').select('service_date').eq('id', JOB.quote)
    expect(data).toEqual([{ service_date: '2031-05-06' }])
    await local('booking', request('Live Again'))
    await expect(page.getByText('New booking request from Live Again!')).toBeVisible()
  })
}

test('whose address was corrected signs in with the new one and stays, and nobody else does', async ({
  page,
  owner,
  local,
}) => {
  await local('reset', { seed: 'demo' })
  await signIn(page, 'manager')
  await expect(sideMenu(page)).toContainText('Marcus Bell')
  const email = 'marcus@example.com'
  const body = { action: 'change_email', businessId: 'demo', employeeId: EMPLOYEE.manager, email }
  expect((await owner.functions.invoke('manage-employee-auth', { body })).error).toBeNull()
  const mails = (await local(`outbox?to=${email}`, undefined, 'GET')) as { subject: string }[]
  expect(mails.map(({ subject }) => subject)).toEqual([
    expect.stringMatching(/^You now sign in to .* with this address$/),
  ])

  const question = page.getByRole('dialog', { name: 'Sign in to go on' })
  const answer = async (address: string) => {
    await question.getByLabel('Email').fill(address)
    await question.getByLabel('Password').fill(PASSWORD)
    await question.getByRole('button', { name: 'Sign in', exact: true }).click()
  }
  await answer('manager@example.com')
  await expect(question.getByRole('alert')).toHaveText('Invalid email or password')
  await answer('owner@example.com')
  await expect(question.getByRole('alert')).toContainText('This is the account of somebody else.')
  await answer(email)
  await expect(question).toBeHidden()
  await page.getByRole('button', { name: 'Clock-in' }).click()
  await expect(sideMenu(page)).toContainText('Clocked in')
})

for (const [clock, hours] of [
  ['a day ahead', 24],
  ['two hours behind', -2],
] as const) {
  test(`on a device that is ${clock} a session is renewed once an hour, and once more when the clock is set right`, async ({
    page,
  }) => {
    let renewals = 0
    page.on('request', (request) => {
      if (request.url().includes('grant_type=refresh_token')) renewals++
    })
    // Opening Employees makes the page show data that needs a working session. The renewals are
    // compared after the network has gone quiet, so one too many is noticed as well as one
    // missing.
    const worksAfter = async (expected: number) => {
      await expect(sideMenu(page)).toContainText('Olivia Hart')
      await page.getByRole('button', { name: 'Employees', exact: true }).click()
      await expect(page.getByRole('article', { name: 'Tessa Ruiz' })).toContainText('/hr')
      await page.waitForLoadState('networkidle')
      await expect.poll(() => renewals).toBe(expected)
    }
    await page.clock.install({ time: Date.now() + hours * 3_600_000 })
    await page.goto('/app/')
    await fillSignIn(page, 'owner')
    await worksAfter(0)
    await page.clock.fastForward('55:00')
    await worksAfter(0)
    const first = await takeSession(page)
    // 55 and 4 minutes make 59, so the renewal has to fall in this last stretch, shortly before
    // the hour is full.
    await page.clock.fastForward('04:00')
    // A reload before the answer would ask once more.
    await expect.poll(() => takeSession(page)).not.toBe(first)
    await page.reload()
    await worksAfter(1)

    // This moves the system time without firing timers; the correction by itself has to cause the
    // second renewal, and the 55 minutes after it no third.
    await page.clock.setSystemTime(Date.now())
    await worksAfter(2)
    await page.clock.fastForward('55:00')
    await worksAfter(2)
  })
}

test('a payment made while the live connection was down shows once it stands again', async ({ page, local }) => {
  await signIn(page, 'owner')
  await page.getByRole('button', { name: / commented/ }).click()
  const payments = page.getByRole('dialog').getByRole('region', { name: 'Payments' })
  await expect(payments).toContainText('No payments recorded yet.')
  await page.waitForLoadState('networkidle')
  // The payment falls between the drop and the removal of the switches, so no live message can
  // bring it. The page has to fetch it once it is connected again, which is why the last check
  // waits longer.
  await local('switches', { realtime: 'drop!' })
  await local('pay', { token: TOKEN.invoiceOpened, step: 'pay', amount: 25 })
  await local('switches', undefined, 'DELETE')
  await expect(payments).toContainText('$25.00', { timeout: 20_000 })
})

test('two tabs with two businesses hear of their own each, whichever was opened last', async ({
  page,
  context,
  server,
  local,
}) => {
  const open = async (tab: Page, address: string) => {
    const hears = listening(tab, 'tovrena-records')
    await tab.goto(address)
    if (tab === page) await fillSignIn(page, 'both')
    await hears
  }
  await open(page, '/admin/?b=demo')
  const other = await context.newPage()
  // The server must have answered that harbor is now active before the demo booking is made;
  // otherwise the test would not show that the first tab still hears of its own business.
  const told = other.waitForResponse('**/rpc/set_active_business')
  await open(other, '/technician/?b=harbor')
  await told

  await local('booking', request('Heard All The Time'))
  await expect(page.getByText('New booking request from Heard All The Time!')).toBeVisible()
  await expect(page.getByRole('article', { name: 'Request from Heard All The Time' })).toBeVisible()
  const harbor = await clientOf(server.url, 'harbor.owner', 'harbor')
  // The en-CA locale writes year-month-day, and the zone decides the day: 06:30 UTC on 2 March
  // 2031 gives 2031-03-01.
  const service_date = new Date().toLocaleDateString('en-CA', { timeZone: 'America/Los_Angeles' })
  const assigned_to = EMPLOYEE.bothAtHarbor
  expect((await harbor.from('jobs').insert({ title: 'New', service_date, assigned_to })).error).toBeNull()
  await expect(other.getByText('New job assigned!')).toBeVisible()
  // Checked after the job notice has arrived, so the tab is known to be listening and the absence
  // means something.
  await expect(other.getByText('Heard All The Time')).toHaveCount(0)
})

const anHourAgo = () => new Date(Date.now() - 3_600_000).toISOString()
