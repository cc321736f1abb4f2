/*
 * Exercises the console's calendar in its agenda, day, week and month views: finding jobs,
 * filtering, totals, folding, layout on several screen sizes, and behaviour as time passes. Tests
 * enter through `openCalendar`, switch views with `openCalendarView`, and look things up with the
 * small locator helpers below. Dates are computed from today in `ZONE`, so expectations hold on
 * whatever weekday the tests run. Where the hour matters, the browser's clock is installed before
 * the page opens and set afterwards.
 */
import type { Locator } from '@playwright/test'
import { EMPLOYEE, JOB } from '../backend/seed/ids.ts'
import { addDays, type Day, weekStartOf } from '../src/shared/rules/time/days.ts'
import { instantOf } from '../src/shared/rules/time/zones.ts'
import { openCalendarView } from './console.ts'
import { nextClockChange, today, ZONE } from './days.ts'
import { expect, type Page, signIn, test } from './fixtures.ts'

/**
 * The keys end up in the test titles, and the first two tests below run once for each size.
 */
const SIZES = { phone: { width: 390, height: 844 }, desktop: { width: 1440, height: 900 } }

async function openCalendar(page: Page, person = 'owner'): Promise<void> {
  await signIn(page, person)
  // Waiting for the period label keeps later steps from acting before the calendar is drawn.
  await expect(page.locator('#cal-period-label')).toBeVisible()
}

const openFilters = (page: Page) => page.locator('#cal-filter-btn').click()
const label = (page: Page) => page.locator('#cal-period-label')
const revenue = (page: Page) => page.locator('#cal-period-revenue')
const cards = (page: Page) => page.locator('#view-calendar').getByRole('article')
/**
 * Matches text anywhere in the card. If a customer has several cards in view, an action on this
 * locator fails instead of picking one.
 */
const card = (page: Page, customer: string) => cards(page).filter({ hasText: customer })
const dialog = (page: Page, name: string | RegExp) => page.getByRole('dialog', { name })

for (const [name, viewport] of Object.entries(SIZES)) {
  test.describe(`on a ${name}`, () => {
    test.use({ viewport })

    test('a job is found in every view, and its card leads to it', async ({ page }) => {
      await openCalendar(page)
      // Hides the imported `today` function inside this test; here it is the agenda's section for
      // the present day.
      const today = page.locator('.cal-day', { hasText: 'Today · ' })
      await expect(today.getByRole('article').filter({ hasText: 'Nora Whitfield' })).toContainText('8:00 AM – ')

      await openCalendarView(page, 'Week')
      const todaysJob = /Nora Whitfield, Premium Detail/
      // Kept to prove that "Today" returns to exactly the week that was left.
      const week = await label(page).textContent()
      await expect(page.locator('#week-grid').getByRole('button', { name: todaysJob })).toBeVisible()
      await page.getByRole('button', { name: 'Next period' }).click()
      await expect(label(page)).not.toHaveText(week!)
      await expect(page.locator('#week-grid').getByRole('button', { name: todaysJob })).toHaveCount(0)
      await page.getByRole('button', { name: 'Today', exact: true }).click()
      await expect(label(page)).toHaveText(week!)

      await openCalendarView(page, 'Month')
      // Clicking the present day in the month must switch to the day view, where the card is
      // looked up next.
      await page.locator('#calview-month [aria-current=date]').click()
      await expect(page.locator('[data-calview=day]')).toHaveAttribute('aria-pressed', 'true')
      // A positive difference would mean that the page can be scrolled sideways.
      expect(await page.evaluate(() => document.documentElement.scrollWidth - window.innerWidth)).toBeLessThanOrEqual(0)

      // The status button sits on a card that is clickable itself; its click must open the status
      // dialog and not the job.
      await card(page, 'Nora Whitfield')
        .getByRole('button', { name: /^Status of job/ })
        .click()
      await expect(dialog(page, 'Update Status')).toBeVisible()
      await page.keyboard.press('Escape')
      await expect(page.getByRole('dialog')).toHaveCount(0)
      // Anywhere else on the card.
      await card(page, 'Nora Whitfield').getByText('Nora Whitfield').click({ force: true })
      await expect(page.getByRole('dialog')).toContainText('Nora Whitfield')
    })

    test('filters narrow jobs and totals, not events and figures, and outlive a reload', async ({ page }) => {
      await openCalendar(page)
      await openCalendarView(page, 'Month')
      const all = await revenue(page).textContent()
      await openFilters(page)
      const filters = dialog(page, 'Filters')
      // Three boxes are cleared, yet the button counts one active filter: the statuses together
      // are one filter.
      for (const status of ['Quotes', 'Scheduled', 'In progress']) await filters.getByLabel(status).uncheck()
      await filters.getByRole('button', { name: 'Done' }).click()
      // Closing the dialog has to hand the focus back to the button that opened it, for those who
      // use a keyboard.
      await expect(page.getByRole('button', { name: 'Filters, 1 active' })).toBeFocused()
      await expect(page.getByText('Only: Completed, Canceled')).toBeVisible()
      await expect(revenue(page)).not.toHaveText(all!)

      await openCalendarView(page, 'Agenda')
      await page.locator('#cal-assigned-btn').click()
      await page.getByRole('menuitemradio', { name: 'Unassigned' }).click()
      // Two filters are set by now, status and assignment, and both have to be there after the
      // reload.
      await page.reload()
      await expect(page.locator('#cal-assigned-btn')).toHaveText('Assigned: Unassigned')
      await expect(revenue(page)).toHaveText('$0.00')
      await expect(cards(page)).toHaveCount(0)
      // Among the earlier days of the week, which are folded away unless today is one of them.
      await expect(page.getByRole('button', { name: /^Team meeting/, includeHidden: true })).toHaveCount(1)
      await page.getByRole('button', { name: /remove this filter/ }).click()
      // The button just pressed disappears with its filter, so the focus needs a new place.
      await expect(page.getByRole('button', { name: 'Filters', exact: true })).toBeFocused()
      await expect(cards(page).first()).toBeVisible()
    })
  })
}

test('on a small laptop the day begins on the first screen, and what opens there fits it', async ({ page }) => {
  const size = { width: 1366, height: 768 }
  await page.setViewportSize(size)
  await openCalendar(page)
  const requests = page.getByRole('article', { name: /^Request from/ })
  await expect(requests).toHaveCount(2)
  await expect(page.getByRole('button', { name: / commented/ })).toBeVisible()
  // The box is measured from the top of the viewport, so its lower edge can be compared directly
  // with the height of the screen.
  const bottomOf = async (what: Locator) => {
    const box = (await what.boundingBox())!
    return box.y + box.height
  }
  const today = page.locator('.cal-day', { hasText: 'Today · ' })
  expect(await bottomOf(today.getByRole('article').first())).toBeLessThan(size.height)
  await openCalendarView(page, 'Week')
  expect(await bottomOf(page.locator('.cal-time').getByText('9:00 AM'))).toBeLessThan(size.height)

  // Folding by the heading of the comments puts the requests away too, and the choice is
  // remembered across the reload. The heading still tells how many requests wait.
  await page.getByRole('button', { name: /New Customer Comments/ }).click()
  await expect(requests).toHaveCount(0)
  await page.reload()
  await expect(page.getByRole('button', { name: /New Booking Requests 2/ })).toBeVisible()
  await expect(requests).toHaveCount(0)
  await page.getByRole('button', { name: /New Customer Comments/ }).click()

  await page.setViewportSize({ width: 1024, height: 768 })
  await openFilters(page)
  // Ratio 1 demands that the dialog is visible as a whole, not just by an edge.
  await expect(dialog(page, 'Filters')).toBeInViewport({ ratio: 1 })
  await page.keyboard.press('Escape')
  await page.setViewportSize({ width: 320, height: 640 })
  await expect(page.getByRole('button', { name: 'Next period' })).toBeInViewport({ ratio: 1 })
})

test('what begins after the hours of the calendar says when, and a private event what it is', async ({
  page,
  owner,
}) => {
  const late = { service_time: '8:15 PM' }
  // An update that matches no row reports no error, so the changed rows are asked for and counted.
  const { data } = await owner.from('jobs').update(late).eq('id', JOB.todayUnassigned).select('id')
  expect(data).toHaveLength(1)
  await openCalendar(page)
  await openCalendarView(page, 'Week')
  await expect(page.locator('#week-grid').getByRole('button', { name: /Imani Brooks.*8:15 PM/ })).toHaveText(
    /^\s*8:15 PM/,
  )
  // It is in two days.
  if (weekStartOf(addDays(today(), 2), 'mon') !== weekStartOf(today(), 'mon'))
    await page.getByRole('button', { name: 'Next period' }).click()
  const title = page
    .locator('#week-grid')
    .getByRole('button', { name: /^Dentist.*Private/ })
    .getByText('Dentist')
  // A visible title can still be squeezed to a letter or two; the width makes sure that there is
  // room to read it.
  expect((await title.boundingBox())!.width).toBeGreaterThan(40)
})

/**
 * Moves the browser to a time on the given day, in minutes after midnight in `ZONE`: 5 is 12:05
 * AM, 12 * 60 is noon. Setting the clock does not tell the page anything, so the event imitates a
 * return to the tab, upon which the page looks at the time again. Call `page.clock.install()`
 * before the page opens.
 */
async function clockAt(page: Page, day: Day, minutes: number): Promise<void> {
  await page.clock.setFixedTime(instantOf(day, minutes, ZONE)!)
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
}

test('a console that stays open over night goes on to the new day, with the quotes that wait for theirs', async ({
  page,
}) => {
  await page.clock.install()
  await openCalendar(page)
  await openCalendarView(page, 'Day')
  await expect(card(page, 'Priya Raman')).toContainText('Not scheduled yet')
  const before = await label(page).textContent()
  // Five minutes into tomorrow, without a reload.
  await clockAt(page, addDays(today(), 1), 5)
  await expect(label(page)).not.toHaveText(before!)
  // A quote without a date belongs to the present day, so it has to move along and not stay behind
  // on yesterday.
  await expect(card(page, 'Priya Raman')).toContainText('Not scheduled yet')
})

test('an earlier day opens from the week strip, also after it was folded away by hand', async ({ page }) => {
  await page.clock.install()
  await openCalendar(page)
  // Monday plus six is Sunday, the last day of the week, so the other days of the strip are
  // earlier ones and folded away.
  await clockAt(page, addDays(weekStartOf(today(), 'mon'), 6), 12 * 60)
  const busy = page.locator('#cal-week-strip button').filter({ has: page.locator('[data-busy]') })
  // The strip and the agenda name their days alike, which links a button to the section it opens.
  const day = page.locator(`[data-agenda-day="${await busy.first().getAttribute('data-day')}"]`)
  await expect(day).toBeHidden()
  await busy.first().click()
  await expect(day).toBeVisible()
  await page.getByText('Earlier this week').click()
  await expect(day).toBeHidden()
  // The second click matters: the section was closed by hand in between, and the strip must open
  // it regardless.
  await busy.first().click()
  await expect(day).toBeVisible()
})

test('late in the day the week opens at the present hour, and quotes without a day leave the hours free', async ({
  page,
}) => {
  await page.clock.install()
  await openCalendar(page)
  // 18 * 60 + 10 is 6:10 PM. It is set before the week view opens, since the view picks its scroll
  // position from the present hour.
  await page.clock.setFixedTime(instantOf(today(), 18 * 60 + 10, ZONE)!)
  await openCalendarView(page, 'Week')
  await expect(page.locator('.cal-now')).toBeInViewport()
  // Scrolling to the evening must not push the calendar's own buttons off the screen.
  await expect(page.getByRole('button', { name: 'Next period' })).toBeInViewport()
  const quote = { name: /Priya Raman.*Not scheduled yet/ }
  // One match in the whole grid and one in the all-day row mean that it is the same entry, and
  // that none stands among the hours.
  await expect(page.locator('#week-grid').getByRole('button', quote)).toHaveCount(1)
  await expect(page.locator('.cal-all-day').getByRole('button', quote)).toHaveCount(1)

  // What the period brings in agrees with the figures above it.
  await expect(revenue(page)).toHaveText((await page.locator('#kpi-week-revenue').textContent())!)

  await openCalendarView(page, 'Day')
  await expect(page.locator('.cal-timeline')).not.toContainText('Priya Raman')
  await expect(card(page, 'Priya Raman')).toContainText('Not scheduled yet')
})

test('far down in the agenda "Today" leads back to the jobs of today', async ({ page }) => {
  await page.setViewportSize(SIZES.phone)
  await openCalendar(page)
  const first = page.locator('.cal-day', { hasText: 'Today · ' }).getByRole('article').first()
  await expect(first).toBeInViewport()
  // Brings the list to its end, so that today's first job has to be scrolled back into view by the
  // button.
  await cards(page).last().scrollIntoViewIfNeeded()
  await page.getByRole('button', { name: 'Today', exact: true }).click()
  await expect(first).toBeInViewport()
})

test('another view begins with its week and totals, however far down the last one was left', async ({ page }) => {
  await page.setViewportSize({ width: 1366, height: 768 })
  await openCalendar(page)
  await openCalendarView(page, 'Week')
  // 5000 is simply far down; the browser stops at the end of the page if it is shorter.
  await page.evaluate(() => scrollTo(0, 5000))
  await openCalendarView(page, 'Month')
  const tools = (await page.getByRole('toolbar', { name: 'Calendar views and filters' }).boundingBox())!
  const overview = (await page.locator('.cal-overview').boundingBox())!
  // A smaller value would mean that the toolbar covers the top of the new view.
  expect(overview.y).toBeGreaterThanOrEqual(tools.y + tools.height)
})

test('the arrows of the mini month take the month view along, heading and days', async ({ page }) => {
  await openCalendar(page)
  await openCalendarView(page, 'Month')
  const before = await label(page).textContent()
  await page.locator('#cal-month-btn').click()
  await page.getByRole('button', { name: 'Next month' }).click()
  await expect(label(page)).not.toHaveText(before!)
  const month = await page.locator('#cal-month-btn').textContent()
  await page.keyboard.press('Escape')
  await expect(page.locator('#mini-calendar-panel')).toBeHidden()
  // The first space becomes " 1, ", so "March 2025" turns into "March 1, 2025", which the first
  // cell must carry in its name. This shows that the days moved along and not just the heading.
  await expect(page.locator('.cal-cell').first()).toHaveAccessibleName(new RegExp(month!.trim().replace(' ', ' 1, ')))
  // The other views are where the month view was left.
  await openCalendarView(page, 'Week')
  await expect(page.locator('#cal-month-btn')).toHaveText(month!.trim())
})

test('who left the team no longer filters', async ({ page }) => {
  // Init scripts run before the page's own, so the calendar finds the former colleague already
  // stored as its filter when it starts.
  await page.addInitScript((id) => localStorage.setItem('tovrena.cal.assigned', id), EMPLOYEE.former)
  await openCalendar(page)
  await expect(page.locator('#cal-assigned-btn')).toHaveText('Assigned: All')
  await expect(card(page, 'Nora Whitfield')).toBeVisible()
})

test('amounts hide at a tap, and without the right to see revenue they are not in the page', async ({
  page,
  otherDevice,
}) => {
  await openCalendar(page)
  await expect(revenue(page)).toHaveText(/^\$/)
  await page.getByRole('button', { name: 'Hide amounts' }).click()
  // Hidden amounts are still in the document and keep their space. For the manager below, the
  // dollar figures must be absent from the calendar altogether.
  await expect(revenue(page).locator('.money')).toHaveCSS('visibility', 'hidden')

  const managers = await otherDevice()
  await openCalendar(managers, 'manager')
  await openCalendarView(managers, 'Day')
  await expect(card(managers, 'Nora Whitfield')).toContainText('•••• due')
  await expect(managers.locator('#view-calendar')).not.toContainText('$')
  await expect(managers.locator('#kpi-jobs-today')).toHaveText(/\d/)
  // With no amounts to see, there is nothing for the button to hide.
  await expect(managers.getByRole('button', { name: /amounts/ })).toHaveCount(0)
})

test('an event over the night of a clock change keeps its hours on each of its days', async ({ page }) => {
  const sunday = nextClockChange()
  const day = (offset: number) => addDays(sunday, offset)
  // Adds an event to the real answer, since its dates depend on the next clock change. It runs
  // from the day before until the day after, 9:00 to 11:00 AM. The first real event lends the
  // remaining fields, so at least one has to exist.
  await page.route(/\/rest\/v1\/events\?select=/, async (route) => {
    const response = await route.fetch()
    const rows = (await response.json()) as object[]
    const times = { event_date: day(-1), end_date: day(1), event_time: '9:00 AM', end_time: '11:00 AM' }
    const fair = { ...rows[0], ...times, id: 'fair', title: 'Spring fair', all_day: false, series_id: null }
    await route.fulfill({ response, json: [...rows, fair] })
  })
  await openCalendar(page)
  await page.locator('#cal-month-btn').click()
  const wanted = page.locator(`#mini-calendar-panel [data-day="${day(0)}"]`)
  // Pages forward until the day is in the panel. Twelve steps bound the search, so a day that
  // never appears fails at the click below instead of looping on.
  for (let months = 0; months < 12 && !(await wanted.count()); months++) {
    await page.getByRole('button', { name: 'Next month' }).click()
  }
  await wanted.click()
  await openCalendarView(page, 'Week')
  const shown = page.locator('#week-grid').getByRole('button', { name: /^Spring fair/ })
  // Saturday and Sunday lie in this week and Monday in the next, which gives two blocks here and
  // one after paging.
  await expect(shown).toHaveCount(2)
  const boxes = await Promise.all([shown.nth(0).boundingBox(), shown.nth(1).boundingBox()])
  // Same top and same height: the day with an hour more or less must not shift or stretch the
  // block.
  expect([boxes[0]?.y, boxes[0]?.height]).toEqual([boxes[1]?.y, boxes[1]?.height])
  await expect(shown.first()).toHaveAccessibleName(/9:00 AM – 11:00 AM/)
  await page.getByRole('button', { name: 'Next period' }).click()
  await expect(shown).toHaveCount(1)
})

test('on small laptops the tools stand between the figures and the days, with wider letters too', async ({ page }) => {
  await page.setViewportSize({ width: 1280, height: 720 })
  await openCalendar(page)
  const tools = page.getByRole('toolbar', { name: 'Calendar views and filters' })
  // Compares lower edges with upper edges: figures, then tools, then days, with no overlap. It is
  // called again after the layout changes.
  const expectOrder = async () => {
    const [figures, bar, days] = await Promise.all(
      [page.locator('#cal-kpis'), tools, page.locator('#cal-week-strip')].map((part) => part.boundingBox()),
    )
    expect(bar!.y).toBeGreaterThanOrEqual(figures!.y + figures!.height)
    expect(days!.y).toBeGreaterThanOrEqual(bar!.y + bar!.height)
  }
  await expectOrder()
  await page.setViewportSize({ width: 1366, height: 768 })
  // Wider letters can wrap the tools onto more lines, which a layout with fixed heights would let
  // run into the days.
  await page.addStyleTag({ content: '* { letter-spacing: 0.12em !important; word-spacing: 0.16em !important }' })
  await expectOrder()
})
