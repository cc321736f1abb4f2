/*
 * Plays one job's page through in a browser while a database client changes and reads the same
 * rows, so that both the screen and what was stored get checked. The first three tests open the
 * app through openTeamApp; the last two share a beforeEach that signs in by form at a second
 * business. Failures are turned on with `local('switches', …)` and deleted again before the step
 * that is expected to succeed. The steps of a test build on one another, so they cannot be
 * reordered freely.
 */
import type { Route } from '@playwright/test'
import { EMPLOYEE, HARBOR_JOB, JOB } from '../backend/seed/ids.ts'
import { drawnPhoto } from '../backend/seed/photo.ts'
import { expect, fillSignIn, type Page, test } from './fixtures.ts'
import { clientOf } from './owner-client.ts'
import { goTo, jobCard, jobPage, openTeamApp, PHONE } from './team.ts'

/** One job on the phone, by people with the usual rights and with many. */

const photo = (name: string) => ({ name, mimeType: 'image/png', buffer: drawnPhoto(2400, 1600) })
/**
 * Role names match by substring unless `exact` is set, so a plain 'Back' could also hit a longer
 * label that contains the word.
 */
const back = (page: Page) => jobPage(page).getByRole('button', { name: 'Back', exact: true }).click()

test('photos of a job without an inspection survive a weak signal and a restart, and let it be completed', async ({
  page,
  owner,
  local,
}) => {
  // Done before the app opens, so that the page starts with a job that can be completed instead of
  // one that has yet to be started.
  await owner.from('jobs').update({ status: 'In Progress' }).eq('id', JOB.todayConfirmed)
  await openTeamApp(page)
  await jobCard(page, 'Nora Whitfield').click()
  const job = jobPage(page)
  // Locators look their element up anew at each use, which is why these two, like `job`, still
  // work after the reloads below.
  const [before, after] = ['Before Photos', 'After Photos'].map((name) => job.getByRole('list', { name }))
  await expect(job.getByRole('region', { name: 'Inspections' })).toHaveCount(0)

  // Goes on before a photo is picked: both pictures must still be unsent when the page reloads.
  await local('switches', { storage: 'fail!' })
  await job.getByRole('button', { name: 'Complete Job' }).click()
  const question = page.getByRole('alertdialog')
  await expect(question).toContainText('Please add at least 1 before photo before completing this job.')
  // The wait for the file chooser has to start before the click. Clicking first could open the
  // chooser while nobody listens, and the wait would then run into its timeout.
  const [camera] = await Promise.all([
    page.waitForEvent('filechooser'),
    question.getByRole('button', { name: 'Add Photo' }).click(),
  ])
  await camera.setFiles([photo('front.png'), photo('rear.png')])
  // Stricter than visible: the new photo must be within the part of the page that is on screen,
  // without scrolling there.
  await expect(before!.getByRole('button', { name: 'Photo 2, Uploading…' })).toBeInViewport()

  // The reload throws away what the page held in memory, and storage still fails, so the two
  // images seen next can only come from what the phone kept.
  await page.reload()
  await jobCard(page, 'Nora Whitfield').click()
  await expect(before!.locator('img')).toHaveCount(2)
  // One photo is left after this, so the single path caught below belongs to Photo 1. `question`
  // finds this dialog too, since it asks for an alertdialog whatever its text.
  await before!.getByRole('button', { name: 'Remove Photo 2' }).click()
  await question.getByRole('button', { name: 'Delete' }).click()
  await local('switches', undefined, 'DELETE')
  const goOnline = () => page.evaluate(() => window.dispatchEvent(new Event('online')))
  let path = ''
  // `route.fetch()` lets the upload reach the server, and `route.abort()` then hides the reply
  // from the page. The file is stored while the app has to believe that sending failed. The path
  // is noted to compare it with the image shown at the end.
  const loseAnswer = async (route: Route) => {
    path = /job-photos\/\d+\/before\/\d+\.jpg$/.exec(route.request().url())![0]
    await route.fetch()
    await route.abort()
  }
  // With `times: 1` the first upload alone loses its answer; the next attempt goes straight
  // through. The route must be in place before the event below sets the upload going.
  await page.route('**/object/job-photos/**', loseAnswer, { times: 1 })
  await goOnline()
  await expect.poll(() => path).toBeTruthy()
  // It tries again by itself, sooner or later.
  await expect(before!.getByRole('button', { name: /^Photo 1(, Failed.*)?$/ })).toBeVisible()
  // The exact label 'Photo 1' leaves out 'Photo 1, Uploading…' and 'Photo 1, Failed…', so seeing
  // it means that the upload is over.
  await goOnline()
  await expect(before!.getByRole('button', { name: 'Photo 1', exact: true })).toBeVisible()
  await page.reload()
  await jobCard(page, 'Nora Whitfield').click()
  const stored = before!.locator('img')
  // The path of the first attempt must be the one shown. A retry that stored the photo under a new
  // name would fail here.
  await expect(stored).toHaveAttribute('src', new RegExp(`${path}$`))
  // `decode()` rejects when the bytes are no readable image. The picture was drawn from 2400 and
  // 1600, and the stored one has to be 1600 wide.
  expect(await stored.evaluate((image: HTMLImageElement) => image.decode().then(() => image.naturalWidth))).toBe(1600)

  await after!.locator('input').setInputFiles(photo('after.png'))
  // Waiting for the bare label keeps 'Complete Job' from being pressed while this upload is still
  // running.
  await expect(after!.getByRole('button', { name: 'Photo 1', exact: true })).toBeVisible()
  await job.getByRole('button', { name: 'Complete Job' }).click()
  await expect(page.getByText('Job marked as completed')).toBeVisible()
})

test('who may not change a job keeps notes on the phone, and asks those who may', async ({ page, owner, local }) => {
  await openTeamApp(page)
  await jobCard(page, 'Siobhán').click()
  const job = jobPage(page)
  const notes = job.getByRole('textbox', { name: 'Notes' })
  // A phone shows no scroll bar: the last line must not lie below the edge.
  await notes.fill(`${'Ring the bell\n'.repeat(8)}Gate code 4471`)
  // Eight lines about the bell and one with the code make nine. The two heights are equal as long
  // as the box has grown to hold them all; one hidden line would make the difference positive.
  expect(await notes.evaluate((box) => box.scrollHeight - box.clientHeight)).toBe(0)
  await notes.fill('Spare key under the mat')
  await expect(job.getByText('Only on this phone')).toBeVisible()
  // The office writes while a draft is on the phone. The page is not reloaded before the next
  // check, so it has to pick the text up by itself and show it beside the draft, not in its place.
  await owner.from('jobs').update({ notes: 'Dog in the yard' }).eq('id', JOB.todayInProgress)
  await expect(job.getByText('Dog in the yard')).toBeVisible()
  await page.reload()
  await jobCard(page, 'Siobhán').click()
  await expect(notes).toHaveValue('Spare key under the mat')
  await expect(job.getByText('Dog in the yard')).toBeVisible()

  await job.getByRole('button', { name: 'Request Adjustment' }).click()
  const request = page.getByRole('dialog', { name: 'Request Adjustment' })
  await request.getByRole('textbox').fill('The van is a large one')
  // The first Send gets no answer and the dialog keeps the text, so the second press repeats the
  // same request.
  await local('switches', { 'rpc:job_request_change': 'lost!' })
  const send = request.getByRole('button', { name: 'Send' })
  await send.click()
  await expect(request.getByText(/^No (answer|connection)/)).toBeVisible()
  await local('switches', undefined, 'DELETE')
  await send.click()
  await expect(page.getByText('Adjustment request sent to manager.')).toBeVisible()
  const asked = await owner.from('activity_log').select('actor_name').like('message', '%The van is a large one')
  // The comparison is with the whole list: a second row, left by the repeated Send, would fail it.
  expect(asked.data).toEqual([{ actor_name: 'Tessa Ruiz' }])

  const messages = await owner.from('team_messages').select('recipient_id').like('body', '%The van is a large one')
  const people = messages.data?.map(({ recipient_id }) => recipient_id)
  // Both sides are sorted because the query asks for no order. A person who was written to twice
  // would make the list longer than three.
  expect(people?.sort()).toEqual([EMPLOYEE.owner, EMPLOYEE.manager, EMPLOYEE.both].sort())

  const become = (role: string) => owner.from('employees').update({ role }).eq('id', EMPLOYEE.tech).throwOnError()
  // The role changes while the job is open. The button for asking others has to go without a
  // reload, and the draft must stay in the box.
  await become('Manager')
  await expect(job.getByRole('button', { name: 'Request Adjustment' })).toBeHidden()
  await expect(notes).toHaveValue('Spare key under the mat')
  await notes.press('End')
  await notes.pressSequentially('!')
  const shared = async () => (await owner.from('jobs').select('notes').eq('id', JOB.todayInProgress)).data
  // The office's text comes first and the draft follows on its own line: 'Dog in the yard', then
  // 'Spare key under the mat!'. Typing the '!' is the first edit under the new role. Saving takes
  // a moment, hence the poll.
  await expect.poll(shared).toEqual([{ notes: 'Dog in the yard\nSpare key under the mat!' }])
  await expect(notes).toHaveValue('Dog in the yard\nSpare key under the mat!')
  await become('Technician')
})

test('the customer is told that somebody is on the way', async ({ page, local }) => {
  await openTeamApp(page)
  await jobCard(page, 'Nora Whitfield').click()
  // Emptied just before the message is sent, so that the count of one below covers this message
  // alone.
  await local('outbox', undefined, 'DELETE')
  await jobPage(page).getByRole('button', { name: 'On my way' }).click()
  await page.getByRole('dialog', { name: 'On my way' }).getByRole('button', { name: 'Send' }).click()
  await expect(page.getByText('On my way sent')).toBeVisible()
  expect(await local('outbox?kind=sms', undefined, 'GET')).toHaveLength(1)
})

test.describe('with many rights', () => {
  // The browser takes its local time from here and not from the machine that runs the tests.
  test.use({ timezoneId: 'America/Los_Angeles' })

  test.beforeEach(async ({ page }) => {
    await page.setViewportSize(PHONE)
    await page.goto('/technician/?b=harbor')
    await fillSignIn(page, 'both')
    await expect(page.locator('#today-jobs-list')).toBeVisible()
  })

  test('notes are written for everybody, also when they were typed without a signal', async ({
    page,
    context,
    server,
  }) => {
    const open = () => page.locator(`[data-job-id="${HARBOR_JOB.running}"]`).click()
    await open()
    // This business has no number of its own.
    const text = await jobPage(page).getByRole('link', { name: 'On my way' }).getAttribute('href')
    // The link hands the finished text to the phone's own message app. Its body is
    // percent-encoded, so it is decoded before the comparison.
    expect(decodeURIComponent(text!)).toBe(
      "sms:6195550182?&body=Hi Ben, this is Harbor Auto Spa. We're on our way to 203 Palm Terrace, Bellmar, CA 92199.",
    )

    const notes = jobPage(page).getByRole('textbox', { name: 'Notes' })
    await notes.pressSequentially('Tailgate sticks')
    // 'Saved' must show before the signal goes: this text is the common ground from which the
    // phone and the office then part.
    await expect(jobPage(page).getByText('Saved', { exact: true })).toBeVisible()
    await context.setOffline(true)
    await notes.press('End')
    await notes.pressSequentially(' - use the handle')
    await back(page)
    // This client runs outside the browser, so `setOffline` does not touch it and the office can
    // write while the phone is cut off.
    const office = await clientOf(server.url, 'harbor.owner', 'harbor')
    const said = { notes: 'Tailgate sticks. Gate code 12' }
    await office.from('jobs').update(said).eq('id', HARBOR_JOB.running).throwOnError()
    await expect(page.getByText('1 change is kept on this phone')).toBeVisible()
    await context.setOffline(false)
    await expect(page.getByText('kept on this phone')).toBeHidden()
    await open()
    // Both sides started from 'Tailgate sticks'. The office's version is kept whole, and what the
    // phone had added, ' - use the handle', follows on a new line without its leading space.
    await expect(notes).toHaveValue('Tailgate sticks. Gate code 12\n- use the handle')
  })

  test('a vehicle is picked up, its invoice shared, and a job cancelled after a question', async ({
    page,
    context,
  }) => {
    // Reading the clipboard from a script needs this permission; without it `readText()` below
    // would be refused.
    await context.grantPermissions(['clipboard-read', 'clipboard-write'])
    const open = (id: string) => page.locator(`[data-job-id="${id}"]`).click()
    await open(HARBOR_JOB.pickup)
    const job = jobPage(page)
    await job.getByRole('button', { name: 'Picked up' }).click()
    await expect(job.getByRole('region', { name: 'Drop-off & pickup' })).toContainText(/Picked up \d+:\d\d [AP]M/)
    await expect(job.getByRole('button', { name: 'Picked up' })).toHaveCount(0)
    await back(page)

    await open(HARBOR_JOB.done)
    await job.getByRole('button', { name: 'Copy Link' }).click()
    await expect(page.getByText('Payment link copied')).toBeVisible()
    expect(await page.evaluate(() => navigator.clipboard.readText())).toMatch(/\/pay\/\?token=/)
    await back(page)

    await goTo(page, 'Jobs')
    await open(HARBOR_JOB.tomorrow)
    await job.getByRole('button', { name: 'Cancel job' }).click()
    // The job number is matched by shape, so the test does not depend on the seeded number.
    const question = page.getByRole('alertdialog', { name: /^Cancel job #\d+\?$/ })
    // Declining comes first. That the page's own button can be pressed again afterwards shows that
    // the job was not cancelled. Button and dialog use the same words, so the click that confirms
    // is looked up inside `question`.
    await question.getByRole('button', { name: 'Keep job' }).click()
    await job.getByRole('button', { name: 'Cancel job' }).click()
    await question.getByRole('button', { name: 'Cancel job' }).click()
    await expect(page.getByText('Job cancelled')).toBeVisible()
    await expect(job.getByText('Cancelled', { exact: true })).toBeVisible()
    await expect(job.getByRole('button', { name: 'Cancel job' })).toHaveCount(0)
  })
})
