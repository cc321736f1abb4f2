/*
 * Plays the Message Center from both ends: the browser reads and writes as a member of the
 * business, while the `local` fixture brings in customers' texts, makes the sending fail or lag,
 * and shows what reached the outbox. A typical test signs in, opens the center, picks a
 * conversation by its button and then compares the feed on the page with the texts that went out.
 * Tests that expect something to appear live sign in through `enter`, which waits until the page
 * is listening. Seeded conversations are the starting point, and switches that a test no longer
 * wants are cleared with DELETE.
 */
import { CUSTOMER, JOB } from '../backend/seed/ids.ts'
import { drawnPhoto } from '../backend/seed/photo.ts'
import { openJob } from './console.ts'
import { drawn, expect, listening, type Page, signIn, test } from './fixtures.ts'
import { clientOf } from './owner-client.ts'
import { openTeamApp, PHONE } from './team.ts'

const NORA = '+17325550121'
const WIDE = { width: 1440, height: 900 }

const center = (page: Page) => page.getByRole('dialog', { name: 'Message Center' })
const box = (page: Page) => page.getByRole('textbox', { name: 'Message' })
const send = (page: Page) => page.getByRole('button', { name: 'Send', exact: true }).click()
const feed = (page: Page) => page.getByRole('region', { name: /^Messages with/ })
/**
 * The name is matched against the whole button, which also holds the latest text and marks such as
 * "Unread", so one pattern can check who wrote, what and in which state. If several buttons match,
 * the first one counts.
 */
const conversation = (page: Page, name: string | RegExp) => center(page).getByRole('button', { name }).first()

const attachPhoto = (page: Page) =>
  page.locator('.cm-library').setInputFiles({ name: 'car.png', mimeType: 'image/png', buffer: drawnPhoto() })

async function openCenter(page: Page): Promise<void> {
  const entry = page.getByRole('button', { name: 'Message Center' })
  // On a narrow screen the entry sits behind the Menu button. `isVisible` answers at once without
  // waiting, and the later filter picks the entry that is shown if the page holds more than one.
  if (!(await entry.first().isVisible())) await page.getByRole('button', { name: 'Menu' }).click()
  await entry.filter({ visible: true }).click()
}

async function enter(page: Page, person = 'owner'): Promise<void> {
  // The wait is set up before the sign-in and awaited after it, so that the page cannot start
  // listening unnoticed in between. A text written earlier than that might not show up live.
  const hears = listening(page, 'tovrena-msg-dot')
  await signIn(page, person)
  await hears
}

type Texting = (path: string, body?: object, method?: string) => Promise<unknown>
const write = (local: Texting, from: string, body: string) => local('sms/inbound', { businessId: 'demo', from, body })
/** One of a long row of texts, a minute after the one before. */
const textNumber = (n: number) => ({
  id: `text-${n}`,
  created_at: new Date(n * 60_000).toISOString(),
  phone: '+17325550132',
  direction: n % 3 ? 'inbound' : 'outbound',
  body: `Text ${n}. ${'And so on. '.repeat(n % 7)}`,
  status: 'received',
  action: null,
  sent_by: null,
  media: null,
})

/**
 * Gives the bodies of all texts in the outbox for one number. The number has to be encoded,
 * because a bare plus sign in a query string is read as a space.
 */
const textsTo = async (local: Texting, phone: string) =>
  ((await local(`outbox?kind=sms&to=${encodeURIComponent(phone)}`, undefined, 'GET')) as { body: string }[]).map(
    ({ body }) => body,
  )

for (const [device, viewport] of Object.entries({ desktop: WIDE, phone: PHONE })) {
  test(`a customer's text lights up at once and is answered with a photo, on a ${device}`, async ({ page, local }) => {
    await page.setViewportSize(viewport)
    await enter(page)
    await openCenter(page)
    // The device's name is part of the text, so the second run cannot mistake the first run's text
    // for its own.
    await write(local, NORA, `Are you there, ${device}?`)
    const entry = conversation(page, new RegExp(`Are you there, ${device}.*Unread`))
    await expect(entry).toBeVisible()
    await entry.click()
    await expect(feed(page)).toContainText(`Are you there, ${device}?`)

    await attachPhoto(page)
    await expect(page.getByText('cost about 2–3× a text')).toBeVisible()
    await box(page).fill('Here it is: https://example.com/car')
    // A slow answer keeps the text on its way long enough to type into the box meanwhile. Clearing
    // the box when the answer comes, instead of when sending starts, would wipe what was typed.
    await local('switches', { 'fn:send-sms': 'slow' })
    await send(page)
    // What is typed while the text is on its way is the next one.
    await box(page).pressSequentially(' One more thing')
    // The last match is taken because the run before may have left the same answer in this
    // conversation.
    const answer = feed(page).getByRole('listitem').filter({ hasText: 'Here it is' }).last()
    await expect(answer.getByRole('link')).toHaveAttribute('href', 'https://example.com/car')
    await expect(box(page)).toHaveValue(' One more thing')
    await expect(page.getByAltText('Photo to send')).toHaveCount(0)
    // The outbox is not emptied between the two runs. The desktop run comes first and finds 1
    // text, the phone run adds its own and finds 2, so a text sent twice would show in either.
    expect((await textsTo(local, NORA)).filter((text) => text.startsWith('Here it is'))).toHaveLength(
      device === 'phone' ? 2 : 1,
    )

    await answer.getByRole('button', { name: 'Open photo' }).click()
    await expect(page.getByRole('dialog', { name: 'Photos' }).getByRole('img')).toBeVisible()
    // Escape closes one layer at a time: first the photo, which hands the focus back to the button
    // that opened it, then the center itself.
    await page.keyboard.press('Escape')
    await expect(answer.getByRole('button', { name: 'Open photo' })).toBeFocused()
    await page.keyboard.press('Escape')
    await expect(center(page)).toHaveCount(0)
    // The unsent draft has to outlive the closed center and return with its conversation.
    await openCenter(page)
    await conversation(page, /Nora/).click()
    await expect(box(page)).toHaveValue(' One more thing')
    await expect(feed(page).getByRole('button', { name: 'Open photo' }).last().locator('img')).toBeVisible()
  })
}

test('each refusal is told in words, and what was written stays and goes out once', async ({ page, local }) => {
  await enter(page)
  await openCenter(page)
  await conversation(page, /Victor/).click()
  await box(page).fill('See you at nine')
  for (const [outcome, words] of [
    [{ sms: 'skip:rate_limited' }, 'Too many texts to this number'],
    [{ sms: 'skip:opted_out' }, 'This number replied STOP.'],
    [{ sms: 'fail' }, 'The text could not be sent.'],
    [{ 'fn:send-sms': 'lost!' }, 'No answer. It may have been saved.'],
  ] as const) {
    // Each round puts another failure in place and sends the same words again, so the box must
    // keep its text after every one of them.
    await local('switches', outcome)
    await send(page)
    await expect(page.locator('.toast', { hasText: words })).toBeVisible()
    await expect(box(page)).toHaveValue('See you at nine')
  }
  await local('switches', undefined, 'DELETE')
  await send(page)
  await expect(box(page)).toHaveValue('')
  // The list is compared as a whole: four failed tries and one that works leave exactly one text,
  // even though one of the failures was only a missing answer.
  expect(await textsTo(local, '+17325550132')).toEqual(['See you at nine'])
})

test('STOP ends a conversation until START, and a blocked number is heard no more', async ({ page, local }) => {
  await enter(page)
  await openCenter(page)
  await conversation(page, /Imani/).click()
  await expect(feed(page)).toContainText('Not delivered')
  await write(local, '+17325550131', 'STOP')
  await expect(center(page)).toContainText('Unsubscribed (STOP)')
  await expect(center(page)).toContainText('This number replied STOP, so no more texts can be sent to it.')
  await write(local, '+17325550131', 'START')
  await expect(box(page)).toBeVisible()

  // Works on whichever conversation is open at that moment, so the order of clicks before it
  // matters.
  const act = async (name: string) => {
    await page.getByRole('button', { name: 'More actions' }).click()
    await page.getByRole('menuitem', { name }).click()
  }
  await act('Block number')
  await expect(center(page)).toContainText('This number is blocked.')
  // Blocking takes the conversation out of the list but leaves it open, which is why the next text
  // can still be read in the feed.
  await expect(conversation(page, /^Imani/)).toHaveCount(0)
  await write(local, '+17325550131', 'Hello?')
  await expect(feed(page)).toContainText('Hello?')
  await page.getByRole('button', { name: 'Blocked', exact: true }).click()
  await expect(conversation(page, /Terry/)).toBeVisible()
  // The blocked conversation in the list was only looked for, not opened, so this unblocks the one
  // that has stayed open since the start.
  await act('Unblock number')
  await expect(box(page)).toBeVisible()
})

test('conversations begin at a job, by name and by a number that nobody knew', async ({ page, local }) => {
  await enter(page)
  await openJob(page, JOB.todayConfirmed)
  await page.getByRole('button', { name: 'Text customer' }).click()
  await expect(feed(page)).toHaveAccessibleName('Messages with Nora Whitfield')
  await expect(box(page)).toBeFocused()

  await page.getByRole('button', { name: 'Select customer' }).click()
  const search = page.getByRole('searchbox', { name: 'Search customers' })
  await search.fill('34')
  await center(page)
    .getByRole('button', { name: /Owen Fairchild/ })
    .click()
  // A conversation without any text gets a provisional entry, which the first text sent then
  // replaces.
  await expect(conversation(page, /Owen Fairchild.*New conversation/)).toBeVisible()
  await box(page).fill('Your ceramic coating is due.')
  await send(page)
  await expect(conversation(page, /Owen Fairchild.*Your ceramic coating/)).toBeVisible()

  // This number belongs to no customer, so there is no answering until one is made of it. The form
  // gets only a first name, yet the text below reaches the number: the form must have taken it
  // over from the conversation.
  await conversation(page, /555-0199/).click()
  await expect(center(page)).toContainText('Add it to a customer to reply from here.')
  await center(page).getByRole('button', { name: 'New customer' }).click()
  const form = page.getByRole('dialog', { name: 'New customer' })
  await form.getByLabel('First name').fill('Wes')
  await form.getByRole('button', { name: 'Save customer' }).click()
  await expect(feed(page)).toHaveAccessibleName('Messages with Wes')
  await expect(box(page)).toBeFocused()
  await box(page).fill('Twelve meters is fine.')
  await send(page)
  await expect.poll(() => textsTo(local, '+17325550199')).toEqual(['Twelve meters is fine.'])
})

test('the answer to a contact goes to the contact', async ({ page, local }) => {
  await enter(page)
  await openCenter(page)
  await conversation(page, /Bayline/).click()
  await expect(feed(page)).toContainText('Carla Munoz · Bayline Rentals')
  await box(page).fill('Done.')
  await send(page)
  // The reply must go to the number of the person who wrote, although the conversation stands
  // under the company's name.
  await expect.poll(() => textsTo(local, '+17325550141')).toEqual(['Done.'])

  // Who else writes for the company is still heard once its own number is blocked.
  await page.getByRole('button', { name: 'More actions' }).click()
  await page.getByRole('menuitem', { name: 'Block number' }).click()
  await expect(conversation(page, /^Bayline/)).toHaveCount(0)
  // Another conversation is opened first, so that the company's is not the one on screen when the
  // text comes and can be listed as unread.
  await conversation(page, /Nora/).click()
  await write(local, '+17325550142', 'Where do I send the check?')
  await page.getByRole('button', { name: 'Unread', exact: true }).click()
  await expect(conversation(page, /^Bayline.*Where do I send/)).toBeVisible()
})

test('two people of the team chat live, and the Owner reads other chats without a word', async ({
  page,
  otherDevice,
}) => {
  await enter(page, 'manager')
  const owner = await otherDevice()
  // Both pages are listening before the first message is written, since neither is reloaded later
  // and each has to hear the other live.
  await enter(owner)
  await openCenter(owner)
  await owner.getByRole('tab', { name: 'Employees' }).click()
  await owner.getByRole('button', { name: 'Select employee' }).click()
  await center(owner)
    .getByRole('button', { name: /Marcus Bell.*Manager/ })
    .click()
  await box(owner).fill('Can you cover Friday?')
  await send(owner)

  await expect(page.getByRole('img', { name: 'Unread messages' })).toBeVisible()
  await openCenter(page)
  await page.getByRole('tab', { name: /Employees/ }).click()
  await conversation(page, /Olivia Hart.*Can you cover Friday/).click()
  await box(page).fill('Sure.')
  await send(page)
  await expect(feed(owner)).toContainText('Sure.')
  await page.keyboard.press('Escape')
  await expect(page.getByRole('button', { name: 'Message Center' })).toBeFocused()

  // The Owner is no part of this chat: it can be read, but there is no box to write in.
  await conversation(owner, /Tessa Ruiz & Theo Grant/).click()
  await expect(center(owner)).toContainText('Only Tessa Ruiz and Theo Grant can reply here.')
  await expect(box(owner)).toHaveCount(0)
})

test('in the Team app a customer is answered with a photo by those who may, and colleagues by everybody', async ({
  page,
  local,
  owner,
  server,
}) => {
  await openTeamApp(page)
  await openCenter(page)
  await write(local, NORA, 'The gate is open')
  await conversation(page, /The gate is open/).click()
  await expect(center(page)).toContainText('Sending messages needs permission from the Owner.')
  // Only the customers of their own jobs are theirs to read.
  await page.getByRole('button', { name: 'Back to conversations' }).click()
  await expect(conversation(page, /0199|Wes/)).toHaveCount(0)
  await page.getByRole('tab', { name: /Employees/ }).click()
  await conversation(page, /New towels.*Unread/).click()
  await box(page).fill('Thanks!')
  await send(page)
  await expect(feed(page)).toContainText('Thanks!')
  const manager = await clientOf(server.url, 'manager')
  // Asked through a client of the manager's own, the count shows that the thanks arrived unread on
  // the other side.
  expect((await manager.rpc('team_unread_count')).data).toBe(1)

  const role_prefs = { Technician: { messages: { send: true } } }
  await owner.from('business_settings').update({ role_prefs }).eq('business_id', 'demo')
  // The new permission is written straight to the database, and the reload makes the page read it.
  await page.reload()
  await openCenter(page)
  await conversation(page, /The gate is open/).click()
  await attachPhoto(page)
  // No words were typed, so a photo alone must be enough to send.
  await send(page)
  await expect(feed(page).getByRole('listitem').last().getByRole('button', { name: 'Open photo' })).toBeVisible()
})

test('a conversation of 2,000 messages opens at its end and goes back to its beginning', async ({ page, local }) => {
  // The route reads this variable at every request, so raising it later makes text 2001 part of
  // the answers as well.
  let count = 2000
  await page.route('**/rest/v1/sms_messages?*', async (route) => {
    const asked = new URL(route.request().url()).searchParams
    const before = asked.get('created_at')?.slice('lte.'.length)
    // A page's upper bound is turned back into a text's number: one created at minute 1800 gives
    // 1800, and without a bound the newest text is `count`. The bound is inclusive, so text 1800
    // comes a second time and the list must not show it twice.
    const newest = before ? Date.parse(before) / 60_000 : count
    // Rows run from newest to oldest and stop at text 1. With a limit of 50 and 30 as the newest,
    // 30 rows come back, numbered 30 down to 1.
    const rows = Array.from({ length: Math.min(Number(asked.get('limit')), newest) }, (_, i) => textNumber(newest - i))
    await route.fulfill({ json: rows })
  })
  await enter(page)
  await openCenter(page)
  await conversation(page, /Victor/).click()
  await expect(feed(page).getByText('Text 2000.')).toBeInViewport()
  const messages = feed(page).getByRole('listitem')
  // The wheel turns whatever lies under the mouse, so the pointer has to be over the feed first.
  await feed(page).hover()
  // Reaching the top loads older texts, which lengthens the feed again. Scrolling is therefore
  // repeated until the number of items is exactly `count`, and more than that would fail too.
  await expect(async () => {
    await page.mouse.wheel(0, -20_000)
    expect(await messages.count()).toBe(count)
  }).toPass({ intervals: [50] })
  await page.mouse.wheel(0, -500_000)
  await expect(messages.first()).toBeInViewport()

  // Somebody who reads the beginning is not torn away by a new text.
  count++
  await write(local, '+17325550132', 'One more')
  await expect(messages).toHaveCount(count)
  await expect(messages.first()).toBeInViewport()
})

test('a slow answer never fills another conversation', async ({ page, local }) => {
  await enter(page)
  await openCenter(page)
  await expect(conversation(page, /Dale/)).toBeVisible()
  await local('switches', { 'rest:sms_messages': 'slow' })
  // The wait begins before the click, or the answer could slip by. It looks for this customer's
  // own request, as the next conversation asks the same table.
  const late = page.waitForResponse((answer) => answer.url().includes(`customer_id=eq.${CUSTOMER.dale}`))
  await conversation(page, /Dale/).click()
  await conversation(page, /Victor/).click()
  await expect(feed(page)).toContainText('brand new')
  // Only when the late answer has come in whole and the page has been drawn again does the absence
  // of its text prove anything.
  await (await late).finished()
  await drawn(page)
  await expect(feed(page)).not.toContainText('Spring is here')
  await conversation(page, /Dale/).click()
  await expect(feed(page)).toContainText('Automatic · Campaign')
})
