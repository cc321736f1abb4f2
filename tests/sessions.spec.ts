import type { Page } from '@playwright/test'
import { JOB, PASSWORD, TOKEN } from '../backend/seed/ids.ts'
import { openJob } from './console.ts'
import { expect, fillSignIn, listening, signIn, test } from './fixtures.ts'
import { ownerClient } from './owner-client.ts'

/** What becomes of an open page when its session ends, changes person, or its live connection was away. */

const sideMenu = (page: Page) => page.getByRole('complementary', { name: 'Menu' })
const comeBack = (page: Page) => page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))

/** The browser's stored session, which all its tabs share. */
const SESSION = () => Object.keys(localStorage).find((key) => key.endsWith('-auth-token'))!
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
  // A tab that slept hears of no change.
  const session = await takeSession(elsewhere)
  await page.evaluate(`localStorage.setItem((${SESSION})(), ${JSON.stringify(session)})`)
  await page.getByRole('button', { name: 'Clock-in' }).click()
  await expect(sideMenu(page)).toContainText('Olivia Hart')
  const { data } = await owner.from('time_entries').select('id').is('clock_out', null).gte('clock_in', anHourAgo())
  expect(data).toEqual([])
})

test('a session that cannot be renewed is asked for again, and the page goes on with what was typed', async ({
  page,
  server,
  owner,
}) => {
  await signIn(page, 'manager')
  await openJob(page, JOB.quote)
  const job = page.getByRole('dialog')
  await expect(job).toContainText('Priya Raman')
  await page.waitForLoadState('networkidle')

  const manager = await ownerClient(server.url)
  await manager.auth.signInWithPassword({ email: 'manager@example.com', password: PASSWORD })
  await manager.auth.signOut({ scope: 'global' })
  await page.evaluate(`{
    const key = (${SESSION})()
    localStorage.setItem(key, JSON.stringify({ ...JSON.parse(localStorage.getItem(key)), expires_at: 1 }))
  }`)
  await comeBack(page)

  const question = page.getByRole('dialog', { name: 'Sign in to go on' })
  await expect(question.getByLabel('Email')).toHaveValue('manager@example.com')
  await page.screenshot({ path: '/tmp/sess-again.png' })
  await question.getByLabel('Password').fill('wrong')
  await question.getByRole('button', { name: 'Sign in', exact: true }).click()
  await expect(question.getByRole('alert')).toHaveText('Invalid email or password')
  await question.getByLabel('Password').fill(PASSWORD)
  await question.getByRole('button', { name: 'Sign in', exact: true }).click()
  await expect(question).toBeHidden()
  await expect(job).toContainText('Priya Raman')
})

const anHourAgo = () => new Date(Date.now() - 3_600_000).toISOString()
