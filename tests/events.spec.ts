/*
 * Drives the calendar's event dialog in a browser and checks what becomes of single events and of
 * the repeating Team meeting from the seed. Helpers open a new event or one of next week and
 * return its dialog, in which the tests then work. What was stored is read either through `owner`,
 * which leaves the page alone, or by `storedEvents`, which loads the console anew and so closes
 * whatever was open. Saving or deleting a repeating event passes through a second dialog that asks
 * how far the change reaches.
 */
import type { Locator } from '@playwright/test'
import { EMPLOYEE, SHOP } from '../backend/seed/ids.ts'
import { addDays, type Day, weekdayOf } from '../src/shared/rules/time/days.ts'
import { nextClockChange, today } from './days.ts'
import { choose, expect, type Page, signIn, test } from './fixtures.ts'

/** The first such weekday from tomorrow on. */
const next = (weekday: number, from: Day = today()) => addDays(from, ((weekday - weekdayOf(from) + 6) % 7) + 1)

/**
 * Event is offered as a menu item or as a plain button, depending on the layout, and either is
 * accepted. That lets the desktop and phone tests share this helper.
 */
async function newEvent(page: Page) {
  await page.getByRole('button', { name: /^(Add|Create)/ }).click()
  await page
    .getByRole('menuitem', { name: 'Event' })
    .or(page.getByRole('button', { name: 'Event', exact: true }))
    .click()
  return page.getByRole('dialog', { name: 'New event' })
}

/** The stored rows, as the console reads them. */
async function storedEvents(page: Page, title: string) {
  // Leaving the console first ends its running requests, so the answer caught next comes from the
  // fresh load.
  await page.goto('about:blank')
  // The wait starts before the navigation, because the request goes out during loading and could
  // be missed afterwards.
  const answer = page.waitForResponse((response) => /\/rest\/v1\/events\?/.test(response.url()))
  await page.goto('/admin/?b=demo')
  const rows = (await (await answer).json()) as Record<'title' | 'event_date' | 'event_time' | 'end_time', string>[]
  return rows.filter((row) => row.title === title)
}

/** Opens an event of next week from the calendar. */
async function openOfNextWeek(page: Page, title: string) {
  // Counts from the period on display, so the calendar must still stand at the current one. The
  // comma in the pattern below ends the title, which keeps longer titles with the same beginning
  // out.
  await page.getByRole('button', { name: 'Next period' }).click()
  // One that lasts two days stands there twice.
  await page
    .getByRole('button', { name: new RegExp(`^${title}, `) })
    .first()
    .click()
  return page.getByRole('dialog', { name: 'Edit event' })
}

test('an event from the Add button stands in the calendar with its people', async ({ page }) => {
  await signIn(page, 'owner')
  const sheet = await newEvent(page)
  await sheet.getByRole('button', { name: 'Save event' }).click()
  await expect(sheet.getByText('Enter a title.')).toBeVisible()
  await expect(sheet.getByLabel('Title')).toBeFocused()

  await sheet.getByLabel('Title').fill('Polish demo')
  // Moving the start takes the end along: with 11:00 AM chosen, the end becomes 12:00 PM without
  // being touched.
  await choose(sheet.getByLabel('Start time'), '11:00 AM')
  await expect(sheet.getByLabel('End time')).toHaveText('12:00 PM')
  await sheet.getByRole('button', { name: 'Choose who is on this event' }).click()
  await sheet.locator('.ap-option', { hasText: 'Tessa Ruiz' }).click()
  // Escape may close only the list of people. The form underneath has to stay, with what was
  // entered.
  await page.keyboard.press('Escape')
  await expect(sheet).toBeVisible()
  await sheet.getByRole('button', { name: 'Save event' }).click()
  await expect(page.getByText('Event created.')).toBeVisible()
  await expect(sheet).toHaveCount(0)

  await page
    .getByRole('button', { name: /^Polish demo, Meeting/ })
    .first()
    .click()
  const stored = page.getByRole('dialog', { name: 'Edit event' })
  await expect(stored).toContainText('Tessa Ruiz')
  // With an unsaved change in the form, the same key now asks before anything is thrown away.
  await stored.getByLabel('Title').fill('Polish')
  await page.keyboard.press('Escape')
  await expect(page.getByRole('alertdialog', { name: 'Discard changes?' })).toBeVisible()
})

test('a change to all events reaches them all, though a colleague changes one of them meanwhile', async ({
  page,
  owner,
}) => {
  await signIn(page, 'manager')
  const sheet = await openOfNextWeek(page, 'Team meeting')
  const day = await sheet.getByLabel('Start date').inputValue()
  // This longer span and the added person stay unsaved in the form while the colleague's changes
  // arrive.
  await sheet.getByLabel('End date').fill(addDays(day, 1))
  await sheet.getByRole('button', { name: 'Add someone' }).click()
  await sheet.locator('.ap-option', { hasText: 'Cody Lane' }).click()

  // Returns the query unsent, so it can be narrowed to one day here and run again for the whole
  // series at the end.
  const meetings = () => owner.from('events').select('id,event_date,end_date,employee_ids').eq('title', 'Team meeting')
  const { data } = await meetings().eq('event_date', day).single().throwOnError()
  // Stands for the colleague: it calls the save directly, past the open form. The scope says how
  // far a change goes, to this one event or to the following ones too.
  const save = (changes: object, p_scope: string) =>
    owner.rpc('event_save', { p_event: { id: data!.id, changes }, p_scope }).throwOnError()
  await save({ employee_ids: { added: [EMPLOYEE.contractor], removed: [] } }, 'following')
  await save({ event_date: addDays(day, 2) }, 'one')
  // The form follows the colleague's move by two days and keeps its own length of one extra day:
  // start on day + 2, end on day + 3.
  await expect(sheet.getByLabel('Start date')).toHaveValue(addDays(day, 2))
  await expect(sheet.getByLabel('End date')).toHaveValue(addDays(day, 3))

  await sheet.getByRole('button', { name: 'Save event' }).click()
  const question = page.getByRole('dialog', { name: 'Save repeating event' })
  await question.getByRole('radio', { name: 'All events' }).click()
  await question.getByRole('button', { name: 'Save event' }).click()
  await expect(page.getByText('Event saved.')).toBeVisible()
  // Looks at the whole series, including meetings dated before the opened one, which the
  // colleague's change to the following ones did not reach. The lengths are compared with each
  // meeting's own date, since one of them was moved.
  for (const { event_date, end_date, employee_ids } of (await meetings()).data!) {
    expect([end_date, employee_ids]).toEqual([addDays(event_date, 1), expect.arrayContaining([EMPLOYEE.contractor])])
  }
})

test('a weekly series moves from one date on, and goes away as a whole', async ({ page }) => {
  await signIn(page, 'owner')
  const sheet = await openOfNextWeek(page, 'Team meeting')
  const before = await sheet.getByLabel('Start date').inputValue()
  await choose(sheet.getByLabel('Start time'), '8:30 AM')
  await sheet.getByRole('button', { name: 'Save event' }).click()
  const question = page.getByRole('dialog', { name: 'Save repeating event' })
  // The narrowest choice is preset, so a change reaches further only when the user says so.
  await expect(question.getByRole('radio', { name: 'Only this event' })).toBeChecked()
  await question.getByRole('radio', { name: 'This and following' }).click()
  await question.getByRole('button', { name: 'Save event' }).click()
  await expect(page.getByText('Event saved.')).toBeVisible()

  const meetings = await storedEvents(page, 'Team meeting')
  // Moving part of the series must neither lose nor add a meeting.
  expect(meetings).toHaveLength(13)
  for (const { event_date, event_time } of meetings) {
    // Dates written year first sort correctly as text, so `<` puts them in time order. The date is
    // part of both sides only so that a failure names the meeting concerned.
    expect([event_date, event_time]).toEqual([event_date, event_date < before ? '7:30 AM' : '8:30 AM'])
  }

  const again = await openOfNextWeek(page, 'Team meeting')
  await again.getByRole('button', { name: 'Delete event' }).click()
  const which = page.getByRole('dialog', { name: 'Delete repeating event' })
  // The series now has two different start times, and deleting all events must take both parts.
  await which.getByRole('radio', { name: 'All events' }).click()
  await which.getByRole('button', { name: 'Continue' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete events' }).click()
  await expect(page.getByText('Events deleted.')).toBeVisible()
  expect(await storedEvents(page, 'Team meeting')).toHaveLength(0)
})

test('a series ends after a question, and not at all for whoever may not delete events', async ({
  page,
  otherDevice,
  local,
  owner,
}) => {
  // The counts below expect 13 meetings exactly, so the test starts from freshly seeded data.
  await local('reset', { seed: 'demo' })
  const managers = await otherDevice()
  await Promise.all([signIn(page, 'owner'), signIn(managers, 'manager')])
  // The form has more than one choice called Never, hence the search inside the repeat section.
  const never = (sheet: Locator) => sheet.locator('#ev-repeat').getByRole('radio', { name: 'Never' })
  // Ending a series deletes its later meetings, so the choice is closed to a role that may not
  // delete.
  await expect(never(await openOfNextWeek(managers, 'Team meeting'))).toBeDisabled()

  const sheet = await openOfNextWeek(page, 'Team meeting')
  await never(sheet).click()
  await sheet.getByRole('button', { name: 'Save event' }).click()
  await page.getByRole('dialog', { name: 'Save repeating event' }).getByRole('button', { name: 'Save event' }).click()
  const question = page.getByRole('alertdialog', { name: 'Stop repeating this event?' })
  const count = async () => (await owner.from('events').select('id').eq('title', 'Team meeting')).data!.length
  // The question is on screen and nothing is gone yet: the deletion has to wait for the answer.
  expect(await count()).toBe(13)
  await question.getByRole('button', { name: 'Delete events' }).click()
  await expect(page.getByText('Event saved.')).toBeVisible()
  expect(await count()).toBeLessThan(13)
})

test('an event over a clock change keeps its days and hours', async ({ page }) => {
  await signIn(page, 'owner')
  const sheet = await newEvent(page)
  await sheet.getByLabel('Title').fill('Night shift')
  // The clocks change on the day after the start, and the event lasts two days beyond the start,
  // so the change falls inside it.
  const saturday = addDays(nextClockChange(), -1)
  await sheet.getByLabel('Start date').fill(saturday)
  await sheet.getByLabel('End date').fill(addDays(saturday, 2))
  await sheet.getByRole('radio', { name: 'Weekly' }).click()
  await sheet.getByRole('radio', { name: 'On date' }).click()
  await sheet.getByLabel('End repeat on').fill(addDays(saturday, 14))
  await sheet.getByRole('button', { name: 'Save event' }).click()
  await expect(page.getByText('Event created.')).toBeVisible()
  const rows = await storedEvents(page, 'Night shift')
  // The repeat ends 14 days after the first Saturday, and that last day counts, which gives the
  // offsets 0, 7 and 14. The first starts before the clock change and the others after it, yet all
  // keep the preset hours of 9 to 10.
  expect(rows.map(({ event_date, event_time, end_time }) => [event_date, event_time, end_time])).toEqual(
    [0, 7, 14].map((days) => [addDays(saturday, days), '9:00 AM', '10:00 AM']),
  )
})

test('what could not be stored is told, and the form stays as it was', async ({ page, local }) => {
  await signIn(page, 'owner')
  const sheet = await newEvent(page)
  await sheet.getByLabel('Title').fill('Stocktaking')
  // 2 is Tuesday here. From a Monday, (2 - 1 + 6) % 7 + 1 gives 1, the next day; from a Tuesday it
  // gives 7, so today itself is never chosen.
  await sheet.getByLabel('Start date').fill(next(2))
  // A Wednesday series that is over before its first Wednesday.
  await sheet.getByRole('radio', { name: 'Weekly' }).click()
  // The weekday of the start is already marked, so this click takes Tuesday out and the next one
  // puts Wednesday in.
  await sheet.getByRole('button', { name: 'Tuesday' }).click()
  await sheet.getByRole('button', { name: 'Wednesday' }).click()
  await sheet.getByRole('radio', { name: 'On date' }).click()
  await sheet.getByLabel('End repeat on').fill(next(2))
  const save = sheet.getByRole('button', { name: 'Save event' })
  await save.click()
  await expect(sheet.getByRole('alert').filter({ hasText: 'No date matches this repeat.' })).toBeVisible()

  // The first Never belongs to the repeat, a later one to its end. This turns the event into a
  // single one, which can be stored.
  await sheet.getByRole('radio', { name: 'Never' }).first().click()
  // The request is broken off, so the form gets no answer and can only say that the event may have
  // been saved.
  await page.route('**/rpc/event_save', (route) => route.abort())
  await save.click()
  await expect(sheet.getByText('No answer. It may have been saved.')).toBeVisible()
  await page.unroute('**/rpc/event_save')

  // This time the server does answer, though with an error, so the message must not speak of being
  // offline.
  await local('switches', { 'rpc:event_save': '500' })
  await save.click()
  await expect(sheet.locator('.es-form-err')).not.toContainText('Working offline')
  await expect(sheet.getByLabel('Title')).toHaveValue('Stocktaking')
  // The third attempt uses the same form with nothing typed again. Just one row may exist after
  // it, whatever became of the earlier two.
  await save.click()
  await expect(page.getByText('Event created.')).toBeVisible()
  expect(await storedEvents(page, 'Stocktaking')).toHaveLength(1)
})

test('on a phone a Manager plans a consultation, but cannot delete it', async ({ page }) => {
  // Set before signing in, so the console is laid out for a narrow screen from its first drawing.
  await page.setViewportSize({ width: 390, height: 844 })
  await signIn(page, 'manager')
  const sheet = await newEvent(page)
  await sheet.getByRole('radio', { name: 'Consultation' }).click()
  await sheet.getByLabel('Title').fill('Coating talk')
  await sheet.getByLabel('Customer').fill('nora')
  await sheet.getByRole('button', { name: 'Nora Whitfield' }).click()
  // Picking the customer moves the cursor on to the vehicle, the next thing to choose.
  await expect(sheet.getByLabel('Vehicle')).toBeFocused()
  await choose(sheet.getByLabel('Vehicle'), 1)
  await sheet.getByText('Block online bookings').click()
  await choose(sheet.getByLabel('Only at'), 'Field service')
  const body = sheet.locator('.es-body')
  // Content wider than its box would scroll sideways, so the form has to fit into a width of 390.
  expect(await body.evaluate((element) => element.scrollWidth <= element.clientWidth)).toBe(true)
  await sheet.getByRole('button', { name: 'Save event' }).click()

  await page
    .getByRole('button', { name: /^Coating talk, Consultation/ })
    .first()
    .click()
  const stored = page.getByRole('dialog', { name: 'Edit event' })
  await expect(stored.locator('#ev-cust-box')).toContainText('Nora Whitfield')
  // The pattern matches an empty field or the word None, so this asks for some vehicle to be
  // stored without naming it.
  await expect(stored.getByLabel('Vehicle')).not.toHaveText(/^(None)?$/)
  await expect(stored.getByLabel('Only at')).toHaveText('Field service')
  // Checked after the stored values have appeared, so the button is truly absent and not just
  // late.
  await expect(stored.getByRole('button', { name: 'Delete event' })).toHaveCount(0)
})

test('an event that blocks one shop still names it once the shop takes no more jobs', async ({ page, owner }) => {
  await signIn(page, 'owner')
  const sheet = await newEvent(page)
  await sheet.getByLabel('Title').fill('New floor')
  await sheet.getByText('Block online bookings').click()
  await choose(sheet.getByLabel('Only at'), 'Airport Bay')
  await sheet.getByRole('button', { name: 'Save event' }).click()
  await expect(page.getByText('Event created.')).toBeVisible()
  // Changed in the database behind the console's back. The page is loaded again below, so that it
  // works with the shop as inactive.
  await owner.from('shops').update({ is_active: false }).eq('id', SHOP.airport).throwOnError()

  await page.reload()
  await page
    .getByRole('button', { name: /^New floor, / })
    .first()
    .click()
  const place = page.getByRole('dialog', { name: 'Edit event' }).getByLabel('Only at')
  // An inactive shop that an event already names must remain among the choices, marked as such.
  // Otherwise the field would look empty although the event still blocks that shop.
  await expect(place).toHaveText('Airport Bay (inactive)')
})
