/*
 * Takes the technician app through vehicle inspections and then disturbs them with lost answers,
 * outages, an expired session, restarts and colleagues who work on the same record. Most tests
 * reach the sheet through `startNorasJob`, fill it in by hand or with `fillIn`, and compare the
 * page with the `job_inspections` row, read directly through the owner's client. The demo data is
 * reset before each test, so the same job can be started again every time. Disturbances come from
 * intercepted requests, from switching the browser offline or from `local` switches, and must be
 * in place before the action whose request they are meant to hit.
 */
import type { Locator } from '@playwright/test'
import type { SupabaseClient } from '@supabase/supabase-js'
import { EMPLOYEE, JOB } from '../backend/seed/ids.ts'
import { drawnPhoto } from '../backend/seed/photo.ts'
import { openJob } from './console.ts'
import { choose, expect, gate, type Page, signIn, test } from './fixtures.ts'
import { jobCard, jobPage, openTeamApp } from './team.ts'

/** How a technician records the vehicle before and after the work, and what the office sees of it. */

const photo = () => ({ name: 'photo.png', mimeType: 'image/png', buffer: drawnPhoto() })
/**
 * Fits both phases, so it serves whether the sheet was opened by starting or by completing a job.
 */
const sheetOf = (page: Page) => page.getByRole('dialog', { name: /^(Before|After) inspection$/ })
const COMPLETE = { name: 'Complete inspection' }

/**
 * "Start Job" leads to the inspection first; the job is in progress only once that is completed.
 * The heading is awaited so that callers find a sheet that is ready. The returned locator is
 * looked up anew on each use, so it can also show that the sheet has closed.
 */
async function startNorasJob(page: Page): Promise<Locator> {
  await jobCard(page, 'Nora Whitfield').click()
  await jobPage(page).getByRole('button', { name: 'Start Job' }).click()
  await expect(sheetOf(page).getByRole('heading', { name: 'Damage' })).toBeVisible()
  return sheetOf(page)
}

async function answerAll(sheet: Locator): Promise<void> {
  // `all()` takes what is there at that moment without waiting, so the sheet must already be
  // shown. It overwrites earlier answers with "OK", which is why a test that wants an "Issue" sets
  // it afterwards.
  for (const answer of await sheet.getByRole('radio', { name: 'OK' }).all()) await answer.click()
}

async function sign(page: Page): Promise<void> {
  const pad = page.locator('#insp-signature')
  await pad.scrollIntoViewIfNeeded()
  // The box and the mouse both count from the corner of the visible page, so the pad has to be
  // scrolled into view before it is measured.
  const { x, y } = (await pad.boundingBox())!
  await page.mouse.move(x + 20, y + 30)
  await page.mouse.down()
  // The intermediate steps give the pad several move events, as a finger would, instead of a
  // single jump.
  await page.mouse.move(x + 200, y + 100, { steps: 5 })
  await page.mouse.up()
}

// Each inspects the same job anew.
test.beforeEach(({ local }) => local('reset', { seed: 'demo' }))

/** All that a record needs but its photo. */
async function fillIn(sheet: Locator): Promise<void> {
  await answerAll(sheet)
  await sheet.getByRole('switch', { name: 'Customer not present' }).click()
}

test('the vehicle is recorded before the job starts, and the office sees it', async ({ page, owner, otherDevice }) => {
  await openTeamApp(page)
  const sheet = await startNorasJob(page)
  await sheet.getByRole('button', COMPLETE).click()
  // One press on the empty sheet names everything that is missing, not just the first gap.
  await expect(sheet.getByRole('status')).toHaveText(
    'Answer every checklist item. Add at least one photo of the vehicle. ' +
      'The customer needs to sign, or mark "Customer not present".',
  )
  await expect(sheet.getByRole('radiogroup', { name: 'Paint' }).getByRole('radio', { name: 'OK' })).toBeFocused()

  const drawing = sheet.getByRole('img', { name: /^Vehicle diagram/ })
  const { width, height } = (await drawing.boundingBox())!
  // The click lands at half the width and 0.4 of the height. The stored row further down holds
  // these as the fractions 0.5 and 0.4, which do not depend on the size of the drawing on this
  // screen.
  await drawing.click({ position: { x: width / 2, y: height * 0.4 } })
  await sheet.getByRole('radio', { name: 'Dent' }).click()
  await sheet.locator('#insp-mark-photo').setInputFiles(photo())
  // The blanks around the note are there on purpose: the stored note is expected without them.
  await sheet.getByLabel('Note').fill('  Roof, 5 cm ')
  await sheet.getByRole('button', COMPLETE).click()
  // An unsaved mark is reported before the other gaps, although the checklist and the signature
  // are still open too.
  await expect(sheet.getByRole('status')).toHaveText('Save or cancel the damage mark first.')
  await sheet.getByRole('button', { name: 'Save mark' }).click()
  await expect(sheet.getByRole('group', { name: 'Damage 1' })).toContainText('Roof, 5 cm')

  // Without pointing at the drawing.
  await sheet.getByRole('button', { name: 'Add damage' }).press('Enter')
  await expect(sheet.getByLabel('Place')).toBeFocused()
  // Choosing a place gives the mark its position, stored below as x 0.425 and y 0.202. No type is
  // picked for this one, and the row is expected to say "scratch".
  await choose(sheet.getByLabel('Place'), 'Left front door')
  await sheet.locator('#insp-mark-photo').setInputFiles(photo())
  await sheet.getByRole('button', { name: 'Save mark' }).press('Enter')
  await expect(sheet.getByRole('button', { name: 'Add damage' })).toBeFocused()

  await answerAll(sheet)
  // This has to follow `answerAll`, which would otherwise set Odor back to "OK".
  await sheet.getByRole('radiogroup', { name: 'Odor' }).getByRole('radio', { name: 'Issue' }).click()
  // Typed key by key, so that a field which lost its focus or text between two letters would be
  // noticed.
  await sheet.getByLabel('Note: Odor').pressSequentially('Smoke')
  await sheet.locator('#insp-photos').setInputFiles([photo(), photo()])
  await sheet.getByLabel('Customer name').fill('Nora W.')
  await sign(page)
  await expect(sheet.getByRole('status')).toBeHidden()
  await sheet.getByRole('button', COMPLETE).click()
  await expect(sheet).toBeHidden()
  await expect(jobPage(page).getByText('In Progress', { exact: true })).toBeVisible()
  // The button that led to the inspection is gone.
  await expect(jobPage(page).locator(':focus')).toBeVisible()

  // The query is only sent when it is awaited, a few lines below.
  const stored = owner.from('job_inspections').select('*').eq('job_id', JOB.todayConfirmed).single()
  // The path consists of business, job, phase and a file name of digits, a hyphen and five
  // characters. It ends in .jpg although a PNG was chosen.
  const path = expect.stringMatching(new RegExp(`^demo/${JOB.todayConfirmed}/before/\\d+-[a-z0-9]{5}\\.jpg$`))
  expect((await stored).data).toMatchObject({
    marks: [
      { x: 0.5, y: expect.closeTo(0.4, 2), type: 'dent', note: 'Roof, 5 cm', photo: path },
      { x: 0.425, y: expect.closeTo(0.202, 3), type: 'scratch', photo: path },
    ],
    checklist: { paint: { ok: true }, odor: { ok: false, note: 'Smoke' } },
    photos: [path, path],
    signature_png: expect.stringMatching(/^data:image\/png/),
    signed_name: 'Nora W.',
    completed_by: 'Tessa Ruiz',
  })

  // A second device knows nothing of what the technician's page holds, so all it shows must have
  // been stored.
  const office = await otherDevice()
  await signIn(office, 'owner')
  await openJob(office, JOB.todayConfirmed)
  const card = office.getByRole('region', { name: 'Inspections' })
  const before = card.getByRole('region', { name: 'Before inspection' })
  // `\s` before AM or PM also accepts the narrow no-break space that some browsers put there.
  await expect(before).toContainText(/Done · \w+ \d+, \d+:\d\d\s[AP]M · Tessa Ruiz/)
  await expect(before).toContainText('Roof, 5 cm')
  await expect(before).toContainText(/Issue\s+Odor\s+Smoke/)
  await expect(before.getByRole('img', { name: 'Customer signature' })).toBeVisible()
  const image = before.getByRole('button', { name: 'Photo 2' }).locator('img')
  // An image element can be visible while its file failed to load. A natural width above zero
  // shows that the picture really arrived and could be read.
  await expect.poll(() => image.evaluate((shown: HTMLImageElement) => shown.naturalWidth)).toBeGreaterThan(0)
  await expect(card.getByRole('region', { name: 'After inspection' })).toContainText('Not started')
  await expect(card.getByLabel('Customer report link')).toHaveValue(/\/inspection\/\?t=[\w-]+$/)
  await card.getByRole('button', { name: 'Send report to customer' }).click()
  await expect(office.getByText(/^Inspection report sent to .+@example\.com\.$/)).toBeVisible()
})

test('the vehicle is recorded again before the job ends, and the customer gets the report', async ({ page }) => {
  await openTeamApp(page)
  await jobCard(page, 'Siobhán').click()
  await jobPage(page).getByRole('button', { name: 'Complete Job' }).click()
  const sheet = sheetOf(page)
  // The two marks of the earlier inspection are drawn in the new one as well, set apart by their
  // class.
  await expect(sheet.locator('.vd-mark.prev')).toHaveCount(2)
  await fillIn(sheet)
  await sheet.locator('#insp-photos').setInputFiles(photo())
  // The plain name stands for a finished upload. Without `exact` it would also fit "Photo 1,
  // Uploading…" or "Photo 1, Failed", and the test would go on too early.
  await expect(sheet.getByRole('button', { name: 'Photo 1', exact: true })).toBeVisible()
  await sheet.getByRole('button', COMPLETE).click()
  // A phone shows one note at a time: that of the job may lie over this one.
  await expect(page.getByText(/^Inspection report sent to /)).toBeAttached()
  await jobPage(page).getByRole('group', { name: 'After inspection' }).getByRole('button', { name: 'View' }).click()
  await expect(sheet).toContainText(/Completed .+ by Tessa Ruiz\. View only\./)
  await expect(sheet).toContainText('Customer not present')
})

/**
 * Gives undefined while there is no row, where `single()` would report an error, so it can be
 * polled from before the first saving. It does not filter by phase, which is enough for a job that
 * has only a before inspection here.
 */
const storedRow = async (owner: SupabaseClient) => {
  const rows = owner.from('job_inspections').select('photos,checklist,completed_at').eq('job_id', JOB.todayConfirmed)
  return (await rows).data?.[0]
}

test('what was done without a signal is saved once there is one, also when the sheet was left', async ({
  page,
  context,
  owner,
}) => {
  await openTeamApp(page)
  const sheet = await startNorasJob(page)
  await context.setOffline(true)
  await fillIn(sheet)
  await sheet.locator('#insp-photos').setInputFiles(photo())
  await expect(sheet.getByRole('button', { name: /^Photo 1, Failed — tap to retry/ })).toBeVisible()
  const back = sheet.getByRole('button', { name: 'Save and close' })
  // The first tap tries to save and tells that no answer came. Only the second one offers to
  // leave, so nobody is locked in and nobody leaves unknowingly.
  await back.click()
  await expect(sheet.getByRole('status')).toHaveText(
    'No answer. It may have been saved. Check the connection and tap back again.',
  )
  await back.click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Leave' }).click()
  await expect(sheet).toBeHidden()
  await expect(jobPage(page).getByText('Draft · waits on this phone')).toBeVisible()
  // Nothing is tapped from here on: the return of the connection alone must send the draft of the
  // closed sheet. It arrives as a draft, with `completed_at` still null.
  await context.setOffline(false)
  await expect
    .poll(() => storedRow(owner))
    .toEqual({
      photos: [expect.stringMatching(/\.jpg$/)],
      checklist: expect.objectContaining({ odor: { ok: true } }),
      completed_at: null,
    })
})

test('what a short outage held up is saved by itself', async ({ page, owner }) => {
  // Installed before the app loads, so that its timers run on the clock that is moved forward
  // below.
  await page.clock.install()
  await openTeamApp(page)
  const sheet = await startNorasJob(page)
  const outage = { status: 503, json: { code: 'PGRST001', message: 'Database connection error. Retrying.' } }
  // Only the table is out of reach. Photo uploads do not fit this pattern, so the photo still goes
  // through.
  await page.route(/v1\/job_inspections/, (route) => route.fulfill(outage))
  await fillIn(sheet)
  await sheet.locator('#insp-photos').setInputFiles(photo())
  await expect(sheet.getByRole('button', { name: 'Photo 1', exact: true })).toBeVisible()
  const back = sheet.getByRole('button', { name: 'Save and close' })
  await back.click()
  await expect(sheet.getByRole('status')).toContainText('Check the connection and tap back again.')
  await back.click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Leave' }).click()
  await expect(jobPage(page).getByText('Draft · waits on this phone')).toBeVisible()
  await page.unroute(/v1\/job_inspections/)
  // The browser was never offline, so no event announces the end of the outage and a timer has to
  // try again. Moving the clock by 31 seconds makes it due without a real wait.
  await page.clock.fastForward(31_000)
  await expect.poll(() => storedRow(owner)).toMatchObject({ photos: [expect.stringMatching(/\.jpg$/)] })
})

test('a photo is sent again when the session had run out', async ({ page }) => {
  await openTeamApp(page)
  const sheet = await startNorasJob(page)
  const over = { statusCode: '403', error: 'Unauthorized', message: '"exp" claim timestamp check failed' }
  // Waiting starts before the upload, or the renewal could be over before anyone listens for it.
  const renewed = page.waitForResponse(/auth\/v1\/token\?grant_type=refresh_token/)
  // The status is a plain 400 and only the body tells that the session has expired. Just the first
  // upload is answered this way; the next one reaches the real storage.
  await page.route(/object\/inspection-photos/, (route) => route.fulfill({ status: 400, json: over }), { times: 1 })
  await sheet.locator('#insp-photos').setInputFiles(photo())
  await renewed
  // Nobody tapped the photo, so the app itself must have sent it again after the renewal.
  await expect(sheet.getByRole('button', { name: 'Photo 1', exact: true })).toBeVisible()
})

test('an inspection goes on where it was when the phone ended the app', async ({ page, owner }) => {
  await openTeamApp(page)
  const first = await startNorasJob(page)
  const unreachable = /v1\/job_inspections|inspection-photos/
  // Covers the rows and the photos alike, and stays in force when the page is loaded again.
  await page.route(unreachable, (route) => route.abort())
  await fillIn(first)
  await first.locator('#insp-photos').setInputFiles(photo())
  await expect(first.getByRole('button', { name: /^Photo 1, Failed/ })).toBeVisible()
  // Leaving the address ends the running app without closing the sheet, while the browser keeps
  // its stored data.
  await page.goto('about:blank')
  await page.goto('/technician/?b=demo')
  const sheet = await startNorasJob(page)
  // The server is still out of reach and was never told, so the six answers can only come from the
  // phone.
  await expect(sheet.getByRole('radio', { name: 'OK', checked: true })).toHaveCount(6)
  await page.unroute(unreachable)
  // Lifting the route fires no event, since the browser itself was online all along. The test
  // sends one instead of waiting for a timer.
  await page.evaluate(() => dispatchEvent(new Event('online')))
  await expect(sheet.getByRole('button', { name: 'Photo 1', exact: true })).toBeVisible()
  await sheet.getByRole('button', COMPLETE).click()
  await expect(jobPage(page).getByText('In Progress', { exact: true })).toBeVisible()
  expect(await storedRow(owner)).toMatchObject({ photos: [expect.stringMatching(/\.jpg$/)] })
})

test('what waits on a phone is joined with what was stored meanwhile, here or elsewhere', async ({ page, owner }) => {
  await openTeamApp(page)
  const first = await startNorasJob(page)
  // The row is made, but the phone never hears of it.
  await page.route(/job_inspections/, async (route) => {
    // A POST is carried out on the server, but its answer is thrown away with the abort. Other
    // requests do not reach the server at all.
    if (route.request().method() === 'POST') await route.fetch()
    await route.abort()
  })
  await first.locator('#insp-photos').setInputFiles(photo())
  // The row has to exist before the answers are given, so that these are known to the phone alone.
  await expect.poll(() => storedRow(owner)).toMatchObject({ completed_at: null })
  await fillIn(first)
  await page.goto('about:blank')
  const marks = [{ id: 'm1', x: 0.5, y: 0.4, type: 'dent', note: 'Roof', photo: null }]
  // A phone on an older version names no saving.
  expect((await owner.from('job_inspections').update({ marks }).eq('job_id', JOB.todayConfirmed)).error).toBeNull()
  // Lifted before the app starts again, so that it can read the stored row and join it with its
  // own draft.
  await page.unroute(/job_inspections/)
  await page.goto('/technician/?b=demo')
  const sheet = await startNorasJob(page)
  await expect(sheet.getByRole('radio', { name: 'OK', checked: true })).toHaveCount(6)
  // One photo was taken, so joining the row with the phone's copy must not show it twice.
  await expect(sheet.getByRole('button', { name: /^Photo \d$/ })).toHaveCount(1)
  await expect(sheet.getByText('Roof')).toBeVisible()
})

test('two technicians fill in one inspection, and nothing of either is lost', async ({ page, otherDevice, owner }) => {
  const colleague = await otherDevice()
  await Promise.all([openTeamApp(page), openTeamApp(colleague, 'tech2')])
  for (const each of [page, colleague]) {
    await jobCard(each, 'Siobhán').click()
    await jobPage(each).getByRole('button', { name: 'Complete Job' }).click()
    // Both sheets are open before either of them saves, so each starts from a state that the other
    // will change.
    await expect(sheetOf(each).getByRole('heading', { name: 'Damage' })).toBeVisible()
  }
  // The phase is part of the filter because this job has a before inspection as well, and the
  // first row could otherwise be that one.
  const stored = async () => {
    const rows = owner
      .from('job_inspections')
      .select('photos,checklist')
      .match({ job_id: JOB.todayInProgress, phase: 'after' })
    return (await rows).data?.[0]
  }
  await sheetOf(page).locator('#insp-photos').setInputFiles(photo())
  const uploaded = [expect.stringMatching(/\.jpg$/)]
  await expect.poll(stored).toEqual({ photos: uploaded, checklist: {} })
  // The colleague's sheet was opened before the photo was added. Saving its answers must not put
  // an empty photo list over the stored one.
  await answerAll(sheetOf(colleague))
  await sheetOf(colleague).getByRole('button', { name: 'Save and close' }).click()
  await expect(sheetOf(colleague)).toBeHidden()
  const odor = sheetOf(page).getByRole('radiogroup', { name: 'Odor' })
  // Both have now answered Odor, and the later answer counts for this item alone. Paint keeps the
  // colleague's "OK", which the first device never gave.
  await odor.getByRole('radio', { name: 'Issue' }).click()
  await sheetOf(page).getByRole('button', { name: 'Save and close' }).click()
  await expect(sheetOf(page)).toBeHidden()
  const checklist = expect.objectContaining({ paint: { ok: true }, odor: { ok: false, note: '' } })
  expect(await stored()).toEqual({ photos: uploaded, checklist })
})

test('photos that another device never sent have to be taken again', async ({ page, owner }) => {
  // The prefixes `failed:` and `pending:` stand where a path would be once a photo is uploaded.
  // The picture itself is not on this phone, so one in a mark and one in the list make the two
  // photos of the message.
  const mark = { id: 'm1', x: 0.5, y: 0.4, type: 'dent', note: '', photo: 'failed:a' }
  const draft = { job_id: JOB.todayConfirmed, phase: 'before', marks: [mark], photos: ['pending:b'] }
  expect((await owner.from('job_inspections').insert(draft)).error).toBeNull()
  await openTeamApp(page)
  const sheet = await startNorasJob(page)
  await expect(sheet.getByRole('status')).toHaveText("2 photos didn't finish uploading last time — please retake them.")
  await expect(sheet.getByRole('button', { name: /^(Photo|Damage) 1/ })).toHaveCount(0)
})

test('a photo that arrives late goes into its own record, also when the sheet was closed', async ({ page, owner }) => {
  await openTeamApp(page)
  const sheet = await startNorasJob(page)
  const upload = gate()
  // Each upload waits until the gate is opened, which keeps both photos on their way for as long
  // as the test needs.
  await page.route('**/storage/v1/object/inspection-photos/**', async (route) => {
    await upload.opened
    await route.continue()
  })
  await sheet.locator('#insp-photos').setInputFiles([photo(), photo()])
  await expect(sheet.getByRole('button', { name: 'Photo 2, Uploading…' })).toBeVisible()
  await sheet.getByRole('button', { name: 'Remove Photo 2' }).click()
  await sheet.getByRole('button', { name: 'Save and close' }).click()
  await expect(sheet).toBeHidden()
  const photos = async () => (await storedRow(owner))?.photos
  // The row already names the photo that is still on its way, by a placeholder. The removed one is
  // no longer in it.
  expect(await photos()).toEqual([expect.stringMatching(/^pending:/)])
  upload.open()
  // With the sheet closed, the placeholder must still be replaced by the path, and the removed
  // photo must not come back.
  await expect.poll(photos).toEqual([expect.stringMatching(/\.jpg$/)])
})

test('photos go out one by one, past one that hangs, and after a restart from where they were', async ({
  page,
  owner,
}) => {
  await page.clock.install()
  await openTeamApp(page)
  const first = await startNorasJob(page)
  const asked: string[] = []
  const answers = [gate(), gate(), gate()]
  await page.route('**/storage/v1/object/inspection-photos/**', async (route) => {
    // `push` returns the new length, so the first request gets turn 0 and waits for the first
    // gate. From the fourth request on there is no gate, and it passes straight through.
    const turn = asked.push(route.request().url()) - 1
    await answers[turn]?.opened
    await route.continue()
  })
  await first.locator('#insp-photos').setInputFiles([photo(), photo(), photo()])
  // Three photos were chosen but only one request is out, as the next waits for its turn.
  await expect.poll(() => asked).toHaveLength(1)
  // The first gate stays shut. After 70 seconds the hanging upload counts as failed, and the next
  // 31 let another one go out.
  await page.clock.fastForward(70_000)
  await expect(first.getByRole('button', { name: 'Photo 1, Failed — tap to retry' })).toBeVisible()
  await page.clock.fastForward(31_000)
  await expect.poll(() => asked).toHaveLength(2)
  answers[1]!.open()
  await expect(first.getByText('1 of 3 photos sent')).toBeVisible()
  // The third request hangs as well when the page is left, so the restart finds one photo sent and
  // two open.
  await expect.poll(() => asked).toHaveLength(3)
  await page.goto('about:blank')

  await page.goto('/technician/?b=demo')
  const paths = async () => (await storedRow(owner))?.photos
  const stored = expect.stringMatching(/\.jpg$/)
  await expect.poll(paths).toEqual([stored, stored, stored])
  // Three different paths show that no photo took the place of another.
  expect(new Set(await paths()).size).toBe(3)
  // The second request was the one that got through, and its address was asked for only once: the
  // restart does not send a finished photo again.
  expect(asked.filter((url) => url === asked[1])).toHaveLength(1)
})

/**
 * The key completes the title of the test and also decides, further down, which photos the row
 * should hold.
 */
const NEXT_STEPS = {
  leaves: (sheet: Locator) => sheet.getByRole('button', { name: 'Save and close' }).click(),
  'adds a photo': (sheet: Locator) => sheet.locator('#insp-photos').setInputFiles(photo()),
}
for (const [step, take] of Object.entries(NEXT_STEPS)) {
  test(`whoever ${step} after a colleague completed the record hears what is not in it`, async ({ page, owner }) => {
    await openTeamApp(page)
    const sheet = await startNorasJob(page)
    // Paint is the first item of the checklist, so this one answer is what the message below has
    // to name.
    await sheet.getByRole('radio', { name: 'OK' }).first().click()
    const elsewhere = { job_id: JOB.todayConfirmed, phase: 'before', completed_at: new Date().toISOString() }
    expect((await owner.from('job_inspections').insert(elsewhere)).error).toBeNull()
    await take(sheet)
    await expect(
      page.getByText('This inspection was already completed. Not taken over from this phone: Paint.'),
    ).toBeVisible()
    await expect(sheet).toBeHidden()
    // A photo added too late still goes into the completed record, while the answer is only
    // reported as not taken over.
    const photos = step === 'leaves' ? [] : [expect.stringMatching(/\.jpg$/)]
    await expect.poll(() => storedRow(owner)).toMatchObject({ photos })
    // The colleague's record counts for this phone too, so the job now starts without another
    // inspection.
    await jobPage(page).getByRole('button', { name: 'Start Job' }).click()
    await expect(jobPage(page).getByText('In Progress', { exact: true })).toBeVisible()
  })
}

test('nobody is promised that the inspection of a job that was given away gets saved', async ({ page, owner }) => {
  await openTeamApp(page)
  const sheet = await startNorasJob(page)
  const given = { p_job: JOB.todayConfirmed, p_add: [EMPLOYEE.tech2], p_remove: [EMPLOYEE.tech] }
  expect((await owner.rpc('job_assign', given)).error).toBeNull()
  // Answered only after the job has gone to the other technician, so this answer cannot have been
  // saved before.
  await sheet.getByRole('radio', { name: 'OK' }).first().click()
  const back = sheet.getByRole('button', { name: 'Save and close' })
  await back.click()
  // Trying again would not help here, so the message must differ from the one for a lost
  // connection. The dialog after the second tap has to say the same.
  await expect(sheet.getByRole('status')).toContainText("this inspection can't be saved")
  await back.click()
  await expect(page.getByRole('alertdialog')).toHaveAccessibleDescription(/can't be saved/)
  await page.getByRole('alertdialog').getByRole('button', { name: 'Leave' }).click()
  await expect(sheet).toBeHidden()
})

test('nobody has to look at what another device completed before they start the job', async ({ page, owner }) => {
  await openTeamApp(page)
  await jobCard(page, 'Nora Whitfield').click()
  await expect(jobPage(page).getByText('Not started')).toHaveCount(2)
  // The page must have finished loading before the row is added. Otherwise it could already read
  // the completed record, and its outdated "Not started" would not be put to the test.
  await page.waitForLoadState('networkidle')
  const elsewhere = { job_id: JOB.todayConfirmed, phase: 'before', completed_at: new Date().toISOString() }
  expect((await owner.from('job_inspections').insert(elsewhere)).error).toBeNull()
  const start = jobPage(page).getByRole('button', { name: 'Start Job' })
  // The first press finds the record completed and says so without opening the sheet. The second
  // one starts the job.
  await start.click()
  await expect(page.getByText('This inspection was already completed.')).toBeVisible()
  await start.click()
  await expect(jobPage(page).getByText('In Progress', { exact: true })).toBeVisible()
})

test('a completion whose answer got lost counts once', async ({ page, local, owner }) => {
  await openTeamApp(page)
  const sheet = await startNorasJob(page)
  await fillIn(sheet)
  await sheet.locator('#insp-photos').setInputFiles(photo())
  await expect(sheet.getByRole('button', { name: 'Photo 1', exact: true })).toBeVisible()
  // The draft is stored before the switch is set, so that the lost answer belongs to the
  // completion and not to an earlier saving.
  await expect.poll(() => storedRow(owner)).toMatchObject({ completed_at: null })
  await local('switches', { 'rest:job_inspections': 'lost!' })
  await sheet.getByRole('button', COMPLETE).click()
  await expect(sheet.getByRole('status')).toHaveText('No answer. It may have been saved.')
  await local('switches', undefined, 'DELETE')
  // Pressed again because the first try may or may not have counted. It has to lead on to the
  // started job even if the record was completed by then.
  await sheet.getByRole('button', COMPLETE).click()
  await expect(jobPage(page).getByText('In Progress', { exact: true })).toBeVisible()
  const lines = owner.from('activity_log').select('message').eq('entity_id', JOB.todayConfirmed)
  // Completed twice from the technician's view, but the log may hold only one line that ends this
  // way.
  await expect.poll(async () => (await lines.like('message', '%inspection completed')).data).toHaveLength(1)
})
