/*
 * Lists what is done to jobs in the console, for the test that loses an answer and repeats the
 * action. Small builders such as `step`, `person`, `mark` and `fromMenu` make the entries that
 * share their steps, and `onJob` brings most of them to a page that shows what is stored. Many
 * entries work on the same job one after another, so the list is a sequence: a job is started, set
 * back to scheduled, edited, reminded of, cancelled and restored, and the shop's job is dropped
 * off before it is picked up. Moving an entry can break the status or log line that a later one
 * expects.
 */
import type { Locator, Page, Request } from '@playwright/test'
import type { SupabaseClient } from '@supabase/supabase-js'
import { CUSTOMER, EMPLOYEE, JOB, SHOP } from '../../backend/seed/ids.ts'
import { openJob } from '../console.ts'
import { choose, drawn, expect } from '../fixtures.ts'
import type { Way, WrittenKind } from './kind.ts'

/** Each way has jobs of its own. */
type Jobs = Record<Way, string>

/**
 * The default of both `onJob` and `storedIn`. An entry that opens a job from another set has to
 * name that set in both places, or it would check a job that it never touched.
 */
const FIELD: Jobs = { again: JOB.nextWeek, anew: JOB.daySix }
const AT_SHOP: Jobs = { again: JOB.todayShop, anew: JOB.todayUnassigned }
/**
 * These need a stretch of work by Theo Grant and an inspection whose report can be sent.
 */
const INSPECTED: Jobs = { again: JOB.paidByCard, anew: JOB.todayInProgress }

/** Opens the job and waits until what it shows is what is stored. */
async function onJob(page: Page, way: Way, jobs = FIELD): Promise<void> {
  // Collects the reads of this one job. `open` decides by what the page shows whether there is
  // anything left to press, so a page still showing older data would lead to a wrong second press.
  const reads: Request[] = []
  const keep = (request: Request) => {
    if (request.method() === 'GET' && request.url().includes('/jobs?') && request.url().includes(jobs[way])) {
      reads.push(request)
    }
  }
  // Has to be attached before the wait that follows, whose test looks into `reads` and so needs
  // this listener to have run first for the same request.
  page.on('request', keep)
  // An answer that was asked for before the job was opened may be older than what is stored.
  const asked = page.waitForRequest((request) => reads.includes(request) && request.url().includes('id=in.'))
  // The wait for the request was started before this and is only awaited afterwards. Started
  // later, it could miss a request sent while the job was opening.
  await openJob(page, jobs[way])
  await expect(page.locator('#jd-status')).toBeVisible()
  await asked
  // The card of the pay asks once more for its own rows when the job was read.
  for (let known = 0; known < reads.length; ) {
    // Ends when a whole round brings no new read. With two reads at first, `known` becomes 2; if a
    // third starts meanwhile, 2 < 3 leads to another round, and with `known` at 3 the loop stops.
    known = reads.length
    await Promise.all(reads.map(answered))
    await drawn(page)
  }
  await expect(page.getByText('Loading pay…')).toHaveCount(0)
  // The page is used for the whole list, so without this each opening would leave one more
  // listener behind.
  page.off('request', keep)
}

/**
 * A request that failed has no response, which gives undefined here and not an error. Otherwise
 * this waits until the body has arrived as well.
 */
const answered = async (request: Request) => (await request.response())?.finished()

/**
 * `single` gives the row itself and not a list, so `expected` is an object with just the columns
 * asked for.
 */
const storedIn =
  (columns: string, jobs = FIELD): WrittenKind['stored'] =>
  async (owner, way) =>
    (await owner.from('jobs').select(columns).eq('id', jobs[way]).single().throwOnError()).data

/**
 * Matched exactly, because a short name such as "Pay" could otherwise be found inside a longer
 * one.
 */
const card = (page: Page, name: string) => page.getByRole('region', { name, exact: true })

/**
 * The label on the button and the stored status can differ: the button "Scheduled" stores
 * 'Confirmed'. The log speaks of the label.
 */
const step = (name: string, status: string, log: string, more?: Partial<WrittenKind>): WrittenKind => ({
  name: `a job that becomes ${name}`,
  open: async (page, way) => {
    await onJob(page, way)
    const button = page.getByRole('group', { name: 'Job status' }).getByRole('button', { name })
    // A pressed button means that the job has this status already, so there is nothing to do anew.
    // Done again on the same page, the button is pressed regardless, and still only one change may
    // be logged.
    return (await button.getAttribute('aria-pressed')) === 'true' ? null : button
  },
  stored: storedIn('status'),
  expected: { status },
  log: [log],
  ...more,
})

/** In a form that stands in its place on the page. */
function editor(page: Page, opener: string): Promise<Locator> {
  // The Save button is only described here and looked up when it is pressed. The caller can
  // therefore fill in the form between opening it and saving.
  return page
    .getByRole('button', { name: opener })
    .click()
    .then(() => page.locator('.jp-editor').getByRole('button', { name: 'Save' }))
}

/** Somebody in a list that stores each choice at once. */
const person = (
  name: string,
  where: string,
  opener: string,
  stored: Pick<WrittenKind, 'stored' | 'expected'>,
): WrittenKind => ({
  name,
  open: async (page, way) => {
    await onJob(page, way)
    const place = card(page, where)
    const chosen = place.getByRole('button', { name: 'Remove Theo Grant' })
    const choose = place.getByRole('button', { name: opener })
    // Either button shows that the card is drawn. Only then does a missing "Remove" mean that
    // nobody was chosen.
    await expect(chosen.or(choose).first()).toBeVisible()
    if (await chosen.isVisible()) return null
    await choose.click()
    // Matches the entry only while it is not selected. When the choice was stored in spite of the
    // lost answer, a repeated press finds nothing and cannot land on somebody who is chosen
    // already.
    return place.getByRole('option', { name: /Theo Grant/, selected: false })
  },
  ...stored,
})

/**
 * `expected` is the same for both marks, as a vehicle that is picked up was dropped off too. The
 * log pattern tells them apart.
 */
const mark = (name: string, log: RegExp): WrittenKind => ({
  name: `a vehicle that is ${name.toLowerCase()}`,
  open: async (page, way) => {
    await onJob(page, way, AT_SHOP)
    const shop = card(page, 'Drop-off & pickup')
    // Once it is done, the label goes on with the time, such as "Dropped off 8:15", while the
    // button still to be pressed has the bare name.
    const isDone = await shop.getByRole('button', { name: new RegExp(`^${name} \\d`) }).isVisible()
    return isDone ? null : shop.getByRole('button', { name, exact: true })
  },
  stored: storedIn('dropped_off_at,picked_up_at', AT_SHOP),
  expected: expect.objectContaining({ dropped_off_at: expect.any(String) }),
  log: [log],
})

/**
 * The button returned here just opens the menu. The test then clicks `item` in it and after that
 * `confirm`, if there is one, so the write comes from a later click of the same press.
 */
const fromMenu = (item: string, kind: Omit<WrittenKind, 'open' | 'item'>): WrittenKind => ({
  ...kind,
  item,
  open: async (page, way) => {
    await onJob(page, way)
    return page.getByRole('button', { name: 'More actions' })
  },
})

/**
 * Finds the jobs by the title that the entry types. A job saved twice gives two rows, and a line
 * saved twice gives two names within one row.
 */
const jobsOf = async (owner: SupabaseClient, customer: string) =>
  (await owner.from('jobs').select('job_items(name)').eq('customer_id', customer).eq('title', 'Lost').throwOnError())
    .data

/**
 * Returns the sheet while the list of customers lies open over it. The caller goes on in that
 * list, either adding a customer or searching for one, before it turns to the sheet.
 */
async function newJob(page: Page): Promise<Locator> {
  await page.getByRole('button', { name: /^(Add|Create new)$/ }).click()
  await page.getByText('Quote / Job').and(page.locator(':visible')).click()
  const sheet = page.getByRole('dialog', { name: 'New job', exact: true })
  await sheet.getByRole('button', { name: 'Select a customer' }).click()
  return sheet
}

/** The way in which a new job is made tells whose it is. */
const NEW_FOR = { again: CUSTOMER.priya, anew: CUSTOMER.owen }

export const CONSOLE_JOBS: WrittenKind[] = [
  step('In Progress', 'In Progress', 'Status changed — Scheduled → In Progress'),
  step('Scheduled', 'Confirmed', 'Status changed — In Progress → Scheduled', {
    messages: ['Your appointment is confirmed.'],
    confirm: 'Mark as Scheduled',
  }),
  {
    name: 'the title of a job',
    open: async (page, way) => {
      await onJob(page, way)
      if (await page.getByRole('heading', { name: 'Lake house' }).isVisible()) return null
      await page.locator('.jp-edit-title').click()
      await page.getByLabel('Job title').fill('Lake house')
      return page.locator('.jp-title-editor').getByRole('button', { name: 'Save' })
    },
    stored: storedIn('title'),
    expected: { title: 'Lake house' },
    log: ['Title changed — Lake house'],
  },
  {
    name: 'the schedule of a job',
    open: async (page, way) => {
      await onJob(page, way)
      const save = await editor(page, 'Edit schedule')
      await choose(page.getByLabel('Start time'), '2:00 PM')
      return save
    },
    stored: storedIn('service_time'),
    expected: { service_time: '2:00 PM' },
    log: [/Schedule changed to .* 2:00 PM/],
  },
  {
    name: 'the place of a job',
    // Done anew, the same address is saved a second time. The log must still hold a single line,
    // as nothing changed by then.
    open: async (page, way) => {
      await onJob(page, way)
      const save = await editor(page, 'Edit customer for this job')
      await page.getByLabel('Service address').fill('9 Lake Road, Red Bank, NJ')
      return save
    },
    stored: storedIn('service_address'),
    expected: { service_address: '9 Lake Road, Red Bank, NJ' },
    log: ['Service address changed'],
  },
  person('who works on a job', 'Schedule', 'Assign another', {
    stored: async (owner, way) =>
      (await owner.from('jobs').select('assigned_employee_ids').eq('id', FIELD[way]).single()).data
        ?.assigned_employee_ids,
    // Whoever was on the job stays first and Theo Grant is added behind: [tech, tech2] for
    // `again`, [contractor, tech2] for `anew`. Added twice, he would make the list longer.
    expected: (way: Way) => [way === 'again' ? EMPLOYEE.tech : EMPLOYEE.contractor, EMPLOYEE.tech2],
  }),
  person('who sold a job', 'Pay', 'Choose who sold this job', {
    stored: storedIn('sold_by_ids'),
    expected: { sold_by_ids: [EMPLOYEE.tech2] },
  }),
  {
    name: 'how tips are split',
    open: async (page, way) => {
      await onJob(page, way)
      return card(page, 'Pay').getByRole('radio', { name: 'Custom' })
    },
    stored: storedIn('tip_mode'),
    expected: { tip_mode: 'custom' },
  },
  {
    name: 'what somebody earns on a job',
    open: async (page, way) => {
      await onJob(page, way)
      const pay = card(page, 'Pay')
      await pay.getByRole('region', { name: 'Theo Grant', exact: true }).getByLabel('Job hourly rate').fill('31')
      // Leaving the field stores it.
      return pay.getByRole('heading', { name: 'Pay' })
    },
    stored: async (owner, way) =>
      (await owner.from('job_pay').select('hourly_rate').eq('job_id', FIELD[way]).throwOnError()).data,
    expected: [{ hourly_rate: 31 }],
  },
  {
    name: 'when somebody worked on a job',
    open: async (page, way) => {
      await onJob(page, way, INSPECTED)
      const pay = card(page, 'Pay')
      const started = pay.getByRole('region', { name: 'Theo Grant', exact: true }).getByLabel('Started')
      // Splits the field's value at whatever is not a digit: 2031-05-08T09:30 gives 2031, 05, 08,
      // 09 and a rest that is dropped. Typed back with the month first, that is 050820310905, so
      // only the minutes change.
      const [year, month, day, hour] = (await started.inputValue()).split(/\D/)
      await started.focus()
      await page.keyboard.type(`${month}${day}${year}${hour}05`)
      return pay.getByRole('heading', { name: 'Pay' })
    },
    // Compares only the minutes, which are the same in all time zones that are whole hours apart.
    // Each session gives one entry, so a second one would show.
    stored: async (owner, way) => {
      const worked = { job_id: INSPECTED[way], employee_id: EMPLOYEE.tech2 }
      const { data } = await owner.from('job_work_sessions').select('started_at').match(worked).throwOnError()
      return data.map(({ started_at }) => new Date(started_at).getMinutes())
    },
    expected: [5],
  },
  {
    name: 'the notes of a job',
    open: async (page, way) => {
      await onJob(page, way)
      await page.getByLabel('Internal notes').fill('Gate 12')
      // Leaving the field stores them.
      return card(page, 'Notes').getByRole('heading', { name: 'Notes' })
    },
    stored: storedIn('notes'),
    expected: { notes: 'Gate 12' },
  },
  {
    name: 'the lines of a job',
    open: async (page, way) => {
      await onJob(page, way)
      await page.getByRole('button', { name: 'Edit line items' }).click()
      const sheet = page.getByRole('dialog', { name: 'Line items' })
      // Changes one line only. The check counts the lines at 77, so lines that were stored twice
      // would give two rows.
      await sheet
        .getByLabel(/^Price for/)
        .first()
        .fill('77')
      return sheet.getByRole('button', { name: 'Save line items' })
    },
    stored: async (owner, way) =>
      (await owner.from('job_items').select('unit_price').eq('job_id', FIELD[way]).eq('unit_price', 77)).data,
    expected: [{ unit_price: 77 }],
    log: ['Line items changed'],
  },
  fromMenu('Send Reminder', {
    name: 'a reminder',
    stored: storedIn('status'),
    expected: { status: 'Confirmed' },
    messages: [/Reminder/i],
    log: ['Reminder sent — to'],
  }),
  {
    name: 'on my way',
    // Sends from a newly opened dialog when done anew, whatever the page said before. There must
    // still be one drive, one text and one log line.
    open: async (page, way) => {
      await onJob(page, way)
      await page.getByRole('button', { name: 'On my way' }).click()
      const send = page.getByRole('dialog', { name: 'On my way' }).getByRole('button', { name: 'Send' })
      // The button may not be ready as soon as the dialog opens, and a press that comes too early
      // would send nothing.
      await expect(send).toBeEnabled()
      return send
    },
    stored: async (owner, way) => (await owner.from('drive_legs').select('kind').eq('job_id', FIELD[way])).data,
    expected: [{ kind: 'omw' }],
    messages: ['on our way'],
    log: ['On my way texted'],
  },
  fromMenu('Cancel job', {
    name: 'a job that is cancelled',
    confirm: 'Cancel job',
    stored: storedIn('status'),
    expected: { status: 'Cancelled' },
    log: ['Status changed — Scheduled → Cancelled'],
  }),
  {
    name: 'a job that is restored',
    open: async (page, way) => {
      await onJob(page, way)
      const restore = page.getByRole('button', { name: 'Restore' })
      // Only a cancelled job offers this. When the button is gone, the job was restored by the
      // first press.
      return (await restore.isVisible()) ? restore : null
    },
    stored: storedIn('status'),
    expected: { status: 'Quote' },
    log: ['Status changed — Cancelled → Quote'],
  },
  {
    ...mark('Dropped off', /Dropped off \d+:\d\d [AP]M/),
    // Makes the job a finished one at the shop whose drop-off is not marked, since the first
    // opening must find the button still to be pressed. The later entries about the shop build on
    // this state.
    prepare: async (owner, way) => {
      const shop = { location_type: 'shop', shop_id: SHOP.main, status: 'Completed' }
      await owner.from('jobs').update(shop).eq('id', AT_SHOP[way]).throwOnError()
      const cleared = { p_job: AT_SHOP[way], p_step: 'dropped_off', p_clear: true }
      await owner.rpc('job_shop_mark', cleared).throwOnError()
    },
  },
  {
    name: 'a drop-off that is set right',
    // Needs the drop-off that the entry before has marked, as only a marked one has a time to
    // edit. The new time is checked through the log, where 08:15 reads "8:15 AM".
    open: async (page, way) => {
      await onJob(page, way, AT_SHOP)
      await card(page, 'Drop-off & pickup')
        .getByRole('button', { name: /Edit drop-off time/ })
        .click()
      const sheet = page.getByRole('dialog', { name: 'Edit drop-off time' })
      await sheet.getByLabel('Time', { exact: true }).fill('08:15')
      return sheet.getByRole('button', { name: 'Save time' })
    },
    stored: storedIn('picked_up_at', AT_SHOP),
    expected: { picked_up_at: null },
    log: ['Dropped off 8:15 AM'],
  },
  {
    name: 'ready for pickup',
    // Telling the customer must not count as the pickup, so `picked_up_at` has to be null still.
    // This entry therefore stands before the one that marks the pickup.
    open: async (page, way) => {
      await onJob(page, way, AT_SHOP)
      await page.getByRole('button', { name: 'Text ready for pickup' }).click()
      const send = page
        .getByRole('dialog', { name: 'Text ready for pickup' })
        .getByRole('button', { name: 'Send text' })
      await expect(send).toBeEnabled()
      return send
    },
    stored: storedIn('picked_up_at', AT_SHOP),
    expected: { picked_up_at: null },
    messages: ['is ready for pickup'],
    log: ['Ready for pickup texted'],
  },
  mark('Picked up', /Picked up \d+:\d\d [AP]M/),
  {
    name: 'the report of an inspection',
    open: async (page, way) => {
      await onJob(page, way, INSPECTED)
      return page.getByRole('button', { name: 'Send report to customer' })
    },
    // There is no stored value to compare, so both sides are null. What counts is that exactly one
    // message went out and nothing was logged.
    stored: async () => null,
    expected: null,
    messages: ['Your vehicle inspection'],
  },
  {
    name: 'a new customer for a job',
    open: async (page, way) => {
      await newJob(page)
      await page.getByRole('button', { name: 'Add customer' }).click()
      await page.getByLabel('First name').fill(`Lou ${way}`)
      return page.getByRole('button', { name: 'Save customer' })
    },
    // The pattern is open at the end, so a second customer whose name merely had something added
    // to it would be found as well.
    stored: async (owner, way) =>
      (await owner.from('customers').select('full_name').like('full_name', `Lou ${way}%`)).data,
    expected: (way: Way) => [{ full_name: `Lou ${way}` }],
    log: [/^Customer Lou \w+ created/],
  },
  {
    name: 'a new job',
    open: async (page, way) => {
      const sheet = await newJob(page)
      await page.getByRole('searchbox', { name: 'Search customers' }).fill(way === 'again' ? 'Priya' : 'Owen')
      await page
        .getByRole('dialog', { name: 'Select a customer' })
        .getByRole('button', { name: /Priya|Owen/ })
        .click()
      // `jobsOf` looks for this very title, so the two have to be changed together.
      await sheet.getByLabel('Title').fill('Lost')
      await sheet.getByRole('button', { name: 'Add service' }).first().click()
      await page
        .getByRole('dialog', { name: 'Add service' })
        .getByRole('button', { name: /^Essential Detail/ })
        .click()
      return sheet.getByRole('button', { name: 'Save job' })
    },
    stored: (owner, way) => jobsOf(owner, NEW_FOR[way]),
    expected: [{ job_items: [{ name: expect.any(String) }] }],
    log: ['Job created'],
  },
]
