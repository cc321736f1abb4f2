import { JOB } from '../backend/seed/ids.ts'
import { openJob } from './console.ts'
import { expect, signIn, test } from './fixtures.ts'

test('without a network jobs still open, and a change says why it failed', async ({ page, context }) => {
  await page.setViewportSize({ width: 390, height: 844 })
  await signIn(page, 'owner')
  await expect(page.getByRole('article').first()).toBeVisible()
  // What the first load leaves out is fetched by itself.
  await page.waitForLoadState('networkidle')
  await context.setOffline(true)

  await page.getByRole('article').filter({ hasText: 'Nora Whitfield' }).first().click()
  const status = page.getByRole('group', { name: 'Job status' })
  await status.getByRole('button', { name: 'In Progress' }).click()
  await expect(page.getByText(/was not changed\. No connection/)).toBeVisible()
  await expect(status.getByRole('button', { pressed: true })).toHaveText('Scheduled')
})

test('a change counts when only its answer got lost, and the page shows what is stored', async ({ page, owner }) => {
  await signIn(page, 'owner')
  await openJob(page, JOB.quote)
  const status = page.getByRole('dialog').getByRole('button', { name: /^Status of job/ })
  await expect(status).toHaveText('Quote')
  let lost = 1
  await page.route('**/rest/v1/jobs?id=*', async (route) => {
    if (route.request().method() !== 'PATCH' || !lost) return route.continue()
    lost--
    await route.fetch()
    await route.abort('connectionreset')
  })
  const choose = async (label: RegExp) => {
    await status.click()
    await page.getByRole('dialog', { name: 'Update Status' }).getByRole('button', { name: label }).click()
  }
  await choose(/^Scheduled/)
  await expect(page.getByText('Status updated to Scheduled')).toBeVisible()
  lost = 2
  await choose(/^Cancelled/)
  await expect(page.getByText(/was not changed/)).toBeVisible()
  await expect(status).toHaveText('Cancelled')
  const { data } = await owner.from('jobs').select('status').eq('id', JOB.quote)
  expect(data).toEqual([{ status: 'Cancelled' }])
})
