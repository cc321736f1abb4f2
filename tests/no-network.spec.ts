/*
 * Cuts the connection at different moments and checks that the page neither claims too much nor
 * loses what was typed. Requests fail because the context is offline, because a route drops the
 * answer, or because the page is left in the middle of its work. Where the stored state matters,
 * the owner client reads the row directly instead of relying on the screen. The last two tests
 * count the browser's own questions about leaving, apart from the dialogs that the page draws
 * itself.
 */
import { JOB } from '../backend/seed/ids.ts'
import { openJob } from './console.ts'
import { expect, signIn, test } from './fixtures.ts'

test('without a network jobs still open, and a change says that nobody knows', async ({ page, context }) => {
  await page.setViewportSize({ width: 390, height: 844 })
  await signIn(page, 'owner')
  await expect(page.getByRole('article').first()).toBeVisible()
  // What the first load leaves out is fetched by itself.
  await page.waitForLoadState('networkidle')
  await context.setOffline(true)

  await page.getByRole('article').filter({ hasText: 'Nora Whitfield' }).first().click()
  const status = page.getByRole('group', { name: 'Job status' })
  await status.getByRole('button', { name: 'In Progress' }).click()
  await expect(page.getByText('No answer. It may have been saved.')).toBeVisible()
  // The press must not stick: with no answer the page goes on showing the last status it knows.
  await expect(status.getByRole('button', { pressed: true })).toHaveText('Scheduled')
})

test('a change counts when only its answer got lost, and the page shows what is stored', async ({ page, owner }) => {
  await signIn(page, 'owner')
  await openJob(page, JOB.todayConfirmed)
  const status = page.getByRole('group', { name: 'Job status' })
  // The locator is looked up anew at each use, so it follows whichever button is pressed at that
  // moment.
  const shown = status.getByRole('button', { pressed: true })
  await expect(shown).toHaveText('Scheduled')
  let lost = 1
  await page.route('**/rest/v1/jobs?id=*', async (route) => {
    // Reads and other methods pass untouched, so the page can still ask for the stored status
    // while answers to its changes get lost.
    if (route.request().method() !== 'PATCH' || !lost) return route.continue()
    lost--
    // The change does reach the server here, and only then is the connection broken. The row is
    // changed although the page sees a failure.
    await route.fetch()
    await route.abort('connectionreset')
  })
  await status.getByRole('button', { name: 'In Progress' }).click()
  await expect(page.getByText('Status updated to In Progress')).toBeVisible()
  // With 2, the first change and one repeat both lose their answers. The page must still come to
  // the right status, and the row is read below to prove it.
  lost = 2
  await status.getByRole('button', { name: 'Completed' }).click()
  await expect(page.getByText('Status updated to Completed')).toBeVisible()
  await expect(shown).toHaveText('Completed')
  const { data } = await owner.from('jobs').select('status').eq('id', JOB.todayConfirmed)
  expect(data).toEqual([{ status: 'Completed' }])
})

test('what was typed last is stored when the page is left at once', async ({ page, owner }) => {
  await signIn(page, 'owner')
  await openJob(page, JOB.quote)
  await page.getByLabel('Internal notes').fill('Gate code 4411')
  // Leaving directly after typing gives the page no pause in which to save. The write may arrive
  // after the navigation, so the row is polled rather than read once.
  await page.goto('about:blank')
  const stored = async () => (await owner.from('jobs').select('notes').eq('id', JOB.quote)).data
  await expect.poll(stored).toEqual([{ notes: 'Gate code 4411' }])
})

test('a reload asks before it drops a filled form, and logging out asks once', async ({ page }) => {
  await signIn(page, 'owner')
  await page.getByRole('button', { name: 'Create new' }).click()
  await page.getByRole('menuitem', { name: 'Customer' }).click()
  const form = page.getByRole('dialog')
  await form.getByLabel('First Name').fill('Gwen')
  let asked = 0
  // Once a listener is set, it has to answer each browser dialog itself, or the page would hang.
  // Dismissing the question means staying on the page.
  page.on('dialog', (question) => {
    asked++
    void question.dismiss()
  })
  // The reload is started from inside the page because it is going to be refused: page.reload()
  // would wait for a load that never comes.
  await page.evaluate(() => location.reload())
  await expect.poll(() => asked).toBe(1)
  await expect(form.getByLabel('First Name')).toHaveValue('Gwen')
  await form.getByRole('button', { name: 'Cancel' }).click()

  await page.getByRole('button', { name: 'Campaigns' }).click()
  await page.getByLabel('Message', { exact: true }).fill('Spring is here')
  await page.getByRole('button', { name: 'Log out' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Discard' }).click()
  await expect(page).toHaveURL(/\/app\/$/)
  // Still 1 from the reload: logging out asked in the page's own dialog, and the browser did not
  // ask a second time.
  expect(asked).toBe(1)
})

test('a call asks nothing, though a message is half written', async ({ page }) => {
  await signIn(page, 'owner')
  await page.getByRole('button', { name: 'Message Center' }).click()
  const messages = page.getByRole('dialog', { name: 'Message Center' })
  await messages.locator('.mc-entry').getByRole('button').first().click()
  await messages.getByRole('textbox', { name: 'Message' }).fill('We are')
  let asked = 0
  page.on('dialog', (question) => {
    asked++
    void question.dismiss()
  })
  await messages.getByRole('button', { name: 'More actions' }).click()
  await page.getByRole('menuitem', { name: 'Call' }).click()
  // The text is still there, so the call neither left the page nor emptied the message, and the
  // counter shows that no question came up on the way.
  await expect(messages.getByRole('textbox', { name: 'Message' })).toHaveValue('We are')
  expect(asked).toBe(0)
})
