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
