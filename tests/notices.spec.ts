/*
 * Plays the message a service worker sends when a notice is tapped, and checks what the page then
 * puts in front. The message is dispatched inside the page and carries a thread that names either
 * a job or a conversation. The same steps run in the console and in the Team app, and a further
 * test covers a form with unsaved input. A tap must wait until the page listens, because a
 * dispatched event is not kept for later listeners.
 */
import { JOB } from '../backend/seed/ids.ts'
import { openJob } from './console.ts'
import { expect, type Page, signIn, test } from './fixtures.ts'
import { jobCard, openTeamApp } from './team.ts'

/** A tap on a notice while something is open: the browser hands its thread to the page. */

const tap = (page: Page, thread: string) =>
  page.evaluate(
    (mc) => void navigator.serviceWorker.dispatchEvent(new MessageEvent('message', { data: { mc } })),
    thread,
  )

async function openInConsole(page: Page): Promise<void> {
  await signIn(page, 'owner')
  await openJob(page, JOB.todayInProgress)
}

async function openInTeamApp(page: Page): Promise<void> {
  await openTeamApp(page)
  await jobCard(page, 'Siobhán').click()
}

// Each entry pairs the name in the test title with the function that opens the first job, which
// gives one test per app.
for (const [app, openFirstJob] of Object.entries({ console: openInConsole, 'Team app': openInTeamApp })) {
  test(`in the ${app} its job opens in front, and no sheet of another job stays`, async ({ page }) => {
    // The answer to this call serves as the sign that the page listens. Waiting for it starts
    // before the page opens, or it could be missed.
    const listens = page.waitForResponse(/rpc\/push_enabled/)
    await openFirstJob(page)
    await listens
    await page.getByRole('button', { name: 'Collect Payment' }).click()
    await expect(page.getByRole('dialog', { name: 'Collect Payment' })).toBeVisible()
    await tap(page, `assign:job:${JOB.todayConfirmed}`)
    const dialog = page.getByRole('dialog')
    // The locator has no name and so counts every open dialog. One means that both the payment
    // sheet and the first job are gone.
    await expect(dialog).toHaveCount(1)
    await expect(dialog).toContainText('Nora Whitfield')
    // Focus has to be inside the dialog that is left, not on something that was closed with the
    // others.
    await expect(dialog.locator(':focus')).toBeVisible()

    await tap(page, 't:team')
    await expect(page.getByRole('dialog', { name: 'Message Center' })).toBeVisible()
    await tap(page, `assign:job:${JOB.todayInProgress}`)
    await expect(dialog).toHaveCount(1)
    await expect(dialog).toContainText("Siobhán O'Keefe")
  })
}

test('a form that was filled in stays until its person lets it go', async ({ page }) => {
  const listens = page.waitForResponse(/rpc\/push_enabled/)
  await signIn(page, 'owner')
  await listens
  await page.getByRole('button', { name: 'Create new' }).click()
  await page.getByRole('menuitem', { name: 'Event' }).click()
  const title = page.getByRole('dialog').getByLabel('Title')
  await title.fill('Inventory')
  const question = page.getByRole('alertdialog', { name: 'Discard changes?' })
  await tap(page, `assign:job:${JOB.todayConfirmed}`)
  // Keeping the form also drops the tapped job, so the same notice is tapped again below to try
  // the other answer.
  await question.getByRole('button', { name: 'Keep editing' }).click()
  await expect(title).toHaveValue('Inventory')
  await tap(page, `assign:job:${JOB.todayConfirmed}`)
  await question.getByRole('button', { name: 'Discard' }).click()
  await expect(page.getByRole('dialog')).toContainText('Nora Whitfield')
})
