/*
 * Describes what technicians do in the team app, on a job's page and on the clock, as entries that
 * lead up to a press and tell what the database should hold afterwards. onJob builds most of them:
 * it gives each entry a job of its own per way, sets the role's rights, opens the job's page and
 * then lets the entry's `from` find the button. A null from any of these steps means that there is
 * nothing left to press. Customer, role settings and the technician's clock are shared by all
 * entries, so `prepare` puts the first two back before each job.
 */
import type { Page } from '@playwright/test'
import type { SupabaseClient } from '@supabase/supabase-js'
import { CUSTOMER, EMPLOYEE, GIFT_CODE, SHOP, seedId } from '../../backend/seed/ids.ts'
import { today } from '../days.ts'
import { choose, drawn, expect } from '../fixtures.ts'
import { jobPage } from '../team.ts'
import type { Way, WrittenKind } from './kind.ts'

/** What technicians do whose role lets them change jobs and refund. */
const RIGHTS = {
  jobs: { view: true, update: true },
  customers: { view: true, update: true },
  payments: { view: true, create: true, update: true },
  messages: { view: true, send: true },
  misc: { pricing: true, assigned_only: true },
}

/**
 * Replaces both settings as a whole, for the entire business: rights that are not listed are gone,
 * and the last call holds for whatever runs next. That is why each job's `prepare` calls it anew.
 */
const allow = async (owner: SupabaseClient, Technician: object) => {
  const settings = { role_prefs: { Technician }, job_prefs: { require_inspections: false } }
  await owner.from('business_settings').update(settings).eq('business_id', 'demo').throwOnError()
}

/**
 * Goes up once per onJob call while the lists below are being built. An entry's number therefore
 * follows from its place in the module, and an entry put in between moves the ids of all that
 * follow.
 */
let count = 0

interface OnJob extends Omit<WrittenKind, 'open' | 'stored' | 'prepare'> {
  /**
   * Fields that replace the usual ones of the job, such as another status.
   */
  job?: object
  rights?: object
  /** Leads from the job's page to the button. */
  from: (page: Page) => ReturnType<WrittenKind['open']>
  /** Columns of the job, or its rows in another table. */
  columns: string
  /**
   * The other table to read; its rows are found by `job_id`. Without it the job's own row is read.
   */
  of?: string
}

/** Something that is done on the page of a job. Each has a job of its own for each way. */
function onJob({ job, rights = RIGHTS, from, columns, of, ...kind }: OnJob): WrittenKind {
  const number = ++count
  // Two ids per entry, with no overlap: the first entry has 702 for `again` and 703 for `anew`,
  // the second 704 and 705.
  const id = (way: Way) => seedId(10, 700 + 2 * number + Number(way === 'anew'))
  return {
    ...kind,
    // The job is inserted, not upserted, so a second run with the same way on the same database
    // fails on the id. `job` is spread last and wins over the defaults. The subtotal of 200 and
    // the time of 1:00 PM come back in the expected payments and log lines.
    prepare: async (owner, way) => {
      // The other way renamed the customer.
      await owner
        .from('customers')
        .update({ full_name: 'Owen Fairchild', last_name: 'Fairchild' })
        .eq('id', CUSTOMER.owen)
      await allow(owner, rights)
      const when = { status: 'Confirmed', service_date: today(), service_time: '1:00 PM' }
      const whose = { customer_id: CUSTOMER.owen, assigned_to: EMPLOYEE.tech, assigned_employee_ids: [EMPLOYEE.tech] }
      // As a new one of the team its creation would be told with its first lines.
      const what = { source: 'import', category: 'Full Detail', package: 'Essential Detail', subtotal: 200 }
      await owner
        .from('jobs')
        .insert({ id: id(way), ...when, ...whose, ...what, ...job })
        .throwOnError()
    },
    open: async (page, way) => {
      // The phone sends what waits as soon as it hears of the network.
      await page.evaluate(() => window.dispatchEvent(new Event('online')))
      // What was kept has to be sent before anything is judged. Otherwise the page could still
      // offer a step that is about to go through by itself.
      await expect(page.getByText('kept on this phone')).toBeHidden()
      const card = page.locator(`[data-job-id="${id(way)}"]`)
      // A job that is no longer listed counts as done. isVisible does not wait, so this relies on
      // the wait above.
      if (!(await card.isVisible())) return null
      // Its page reads it once more, and then knows what it can offer. What the app reads by itself names several jobs.
      const ofJob = `id=in.(${id(way)})`
      // Listening starts before the click, or a quick answer could be missed. The address is
      // decoded because the brackets may be escaped in it.
      const reading = page.waitForResponse((response) => decodeURIComponent(response.url()).includes(ofJob))
      const [read] = await Promise.all([reading, card.click()])
      await expect(jobPage(page)).toBeVisible()
      const [job]: { assigned_employee_ids: string[] }[] = await read.json()
      await drawn(page)
      // An empty answer leaves `job` undefined and goes on below like a job given to somebody
      // else. The page must then say so itself; only with that seen is null the answer.
      if (job?.assigned_employee_ids.includes(EMPLOYEE.tech)) return from(page)
      await expect(jobPage(page).getByText('You are no longer on this job.')).toBeVisible()
      return null
    },
    stored: async (owner, way) => {
      const rows = owner
        .from(of ?? 'jobs')
        .select(columns)
        .order('created_at')
      // The order by creation makes lists such as a payment and its tip comparable row by row. A
      // write done twice shows as one row too many.
      const { data } = await rows.eq(of ? 'job_id' : 'id', id(way)).throwOnError()
      return data
    },
  }
}

const edit = async (page: Page, what: string) => {
  const entry = jobPage(page).getByRole('button', { name: what })
  // The entries may be folded away under Edit Job. It is clicked only if the wanted one is hidden,
  // since another click could fold them up again.
  if (!(await entry.isVisible())) await jobPage(page).getByText('Edit Job').click()
  await entry.click()
  // Its code may still be on the way. Until it stands above the job's page, nothing can be said of what it offers.
  const sheet = page.getByRole('dialog').nth(1)
  await expect(sheet).toBeVisible()
  return sheet
}

/**
 * Null means that the job is past this step: one that has been started offers no Start Job. The
 * exact name keeps longer labels with the same words from matching.
 */
const press = (name: string) => async (page: Page) => {
  const button = jobPage(page).getByRole('button', { name, exact: true })
  return (await button.isVisible()) ? button : null
}

const RUNNING = { status: 'In Progress' }

/** Collect Payment, once something is due. */
async function collect(page: Page) {
  // With nothing due the button is missing, and the null is handed on through collectBy and
  // payByCard. So a payment in full that went through is not made a second time.
  const button = await press('Collect Payment')(page)
  if (!button) return null
  await button.click()
  const sheet = page.getByRole('dialog').last()
  await sheet.getByLabel('Customer not present').check()
  return sheet
}

const collectBy = (method: string, label: string) => async (page: Page) => {
  const sheet = await collect(page)
  await sheet?.getByRole('button', { name: method, exact: true }).click()
  // Without a sheet both optional calls are skipped, and the undefined is turned into the null
  // that `open` promises.
  return sheet?.getByRole('button', { name: label }) ?? null
}

/**
 * Goes as far as the filled card form and leaves the charge to the caller. For the refund the
 * charge is only a step on the way, and that entry presses it itself.
 */
async function payByCard(page: Page) {
  const sheet = await collect(page)
  if (!sheet) return null
  await sheet.getByRole('button', { name: 'Square', exact: true }).click()
  await sheet.getByRole('button', { name: 'Square Reader' }).click()
  await sheet.getByLabel('Card number').fill('4111 1111 1111 1111')
  return sheet.getByRole('button', { name: 'Charge with Square' })
}

/** What the job says of its money. */
const reads = (page: Page, status: string) => jobPage(page).locator('.badge', { hasText: status }).isVisible()

const PAYMENTS = { of: 'payments', columns: 'amount,payment_method' }

export const TEAM_APP: WrittenKind[] = [
  onJob({
    name: 'a job that is started',
    from: press('Start Job'),
    columns: 'status',
    expected: [{ status: 'In Progress' }],
    log: ['Status changed — Confirmed → In Progress'],
  }),
  onJob({
    name: 'a job that is completed',
    job: RUNNING,
    from: press('Complete Job'),
    columns: 'status',
    expected: [{ status: 'Completed' }],
    log: ['Status changed — In Progress → Completed'],
  }),
  onJob({
    name: 'a job that is cancelled',
    from: press('Cancel job'),
    confirm: 'Cancel job',
    columns: 'status',
    expected: [{ status: 'Cancelled' }],
    log: ['Status changed — Confirmed → Cancelled'],
  }),
  onJob({
    name: 'notes',
    from: async (page) => {
      await jobPage(page).getByRole('textbox', { name: 'Notes' }).fill('Ring twice')
      // A heading takes the place of the button: filling leaves the focus in the text box, and a
      // click on the heading takes it out again.
      return jobPage(page).getByRole('heading', { name: 'Notes' })
    },
    columns: 'notes',
    expected: [{ notes: 'Ring twice' }],
  }),
  onJob({
    ...PAYMENTS,
    name: 'cash',
    job: RUNNING,
    from: collectBy('Cash', 'Record Cash Payment'),
    expected: [{ amount: 200, payment_method: 'Cash' }],
    log: ['Payment recorded — $200.00 via Cash'],
  }),
  onJob({
    ...PAYMENTS,
    name: 'a tip',
    job: RUNNING,
    // The check is recorded for real here, as the tip is offered only after it; the tip is the
    // press in question. If no payment is due, `record` is null and so is the answer.
    from: async (page) => {
      const record = await collectBy('Check', 'Mark as Received')(page)
      await record?.click()
      const tip = page.getByRole('button', { name: '$10', exact: true })
      if (record) await expect(tip).toBeVisible()
      // Lets the requests of the payment come to rest, so that the press on the tip has only its
      // own.
      await page.waitForLoadState('networkidle')
      return record && tip
    },
    expected: [
      { amount: 200, payment_method: 'Check' },
      { amount: 10, payment_method: 'Check' },
    ],
    log: ['Payment recorded — $200.00 via Check', 'Payment recorded — $10.00 tip'],
  }),
  onJob({
    ...PAYMENTS,
    name: 'a gift card',
    job: RUNNING,
    from: async (page) => {
      // 30 of 200 leaves 170 due, so Collect Payment is still offered afterwards and cannot tell
      // that the card was used. The badge can; without this look another 30 would be taken.
      if (await reads(page, 'Deposit Paid')) return null
      const button = await collectBy('Gift card', 'Pay with Gift Card')(page)
      const sheet = page.getByRole('dialog').last()
      await sheet.getByLabel('Or type a code').fill(GIFT_CODE.unused)
      await sheet.getByLabel('Amount', { exact: true }).last().fill('30')
      return button
    },
    expected: [{ amount: 30, payment_method: 'Gift card' }],
    log: ['Payment recorded — $30.00 via Gift card'],
  }),
  onJob({
    ...PAYMENTS,
    name: 'a card',
    job: RUNNING,
    from: payByCard,
    expected: [{ amount: 200, payment_method: 'Square' }],
    log: ['Payment recorded — $200.00'],
  }),
  onJob({
    ...PAYMENTS,
    name: 'a refund',
    job: RUNNING,
    from: async (page) => {
      // Asked first, because the steps below would otherwise begin with a new payment.
      if (await reads(page, 'Refunded')) return null
      await (await payByCard(page))?.click()
      // The receipt has to be closed before the job's page under it can be used.
      await page.getByRole('dialog', { name: 'Payment Received' }).getByRole('button', { name: 'Close' }).click()
      await jobPage(page).getByRole('button', { name: 'Refund' }).click()
      const sheet = page.getByRole('dialog', { name: 'Refund Payment' })
      await sheet.getByLabel('Reason').fill('Wrong card')
      return sheet.getByRole('button', { name: 'Confirm Refund' })
    },
    expected: [
      { amount: 200, payment_method: 'Square' },
      { amount: -200, payment_method: 'Square' },
    ],
    log: ['Payment recorded — $200.00', 'Refund'],
  }),
  onJob({
    name: 'an invoice',
    job: RUNNING,
    from: async (page) => {
      await jobPage(page).getByRole('button', { name: 'Send Invoice' }).click()
      // The button on the page and the one in the dialog have the same name, so the search is kept
      // to the dialog.
      return page.getByRole('dialog', { name: 'Send Invoice' }).getByRole('button', { name: 'Send Invoice' })
    },
    of: 'invoices',
    columns: 'final_amount',
    expected: [{ final_amount: 200 }],
    log: ['Invoice sent — INV-'],
    messages: ['is ready: $200.00'],
  }),
  onJob({
    name: 'a job that is given to somebody else',
    // Once this is done the technician is off the job, and a new start ends in the null that onJob
    // gives for that.
    from: async (page) => (await edit(page, 'Reassign Technician')).getByRole('button', { name: /Marcus Bell/ }),
    columns: 'assigned_employee_ids',
    expected: [{ assigned_employee_ids: [EMPLOYEE.manager] }],
    log: ['Field changed — Assigned: Tessa Ruiz → Marcus Bell'],
  }),
  onJob({
    name: 'a job’s time',
    from: async (page) => {
      const sheet = await edit(page, 'Edit Date/Time')
      await choose(sheet.getByLabel('Time'), '4:00 PM')
      return sheet.getByRole('button', { name: 'Save' })
    },
    columns: 'service_time',
    expected: [{ service_time: '4:00 PM' }],
    log: ['Field changed — Time: 1:00 PM → 4:00 PM'],
  }),
  onJob({
    name: 'a job’s price',
    from: async (page) => {
      const sheet = await edit(page, 'Edit Price')
      // Typed as text and stored as a number, 175.5. The subtotal stays at 200, which the log
      // names as the old price.
      await sheet.getByLabel('Override Price').fill('175.50')
      return sheet.getByRole('button', { name: 'Save' })
    },
    columns: 'price_override',
    expected: [{ price_override: 175.5 }],
    log: ['Field changed — Price: $200.00 → $175.50 (override: '],
  }),
  onJob({
    name: 'a job’s service',
    from: async (page) => {
      const sheet = await edit(page, 'Edit Service')
      // A missing choice is taken as a service that was changed already. The look needs no wait of
      // its own, as `edit` returns only once the sheet is there.
      if (!(await sheet.getByRole('radio', { name: 'Interior Only' }).isVisible())) return null
      await sheet.getByRole('radio', { name: 'Interior Only' }).click()
      return sheet.getByRole('button', { name: 'Save' })
    },
    of: 'job_items',
    columns: 'name',
    expected: [{ name: 'Interior Only' }],
    log: [/Service: .* → Interior Only/, /Vehicle type: none → /, /Total: \$200.00 → /],
  }),
  onJob({
    name: 'a job’s place',
    from: async (page) => {
      const sheet = await edit(page, 'Edit Customer')
      await sheet.getByLabel('Service Address').fill('9 Pier Road, Eastwick, NJ 08798')
      return sheet.getByRole('button', { name: 'Save' })
    },
    columns: 'service_address',
    expected: [{ service_address: '9 Pier Road, Eastwick, NJ 08798' }],
    log: [/Address: .* → 9 Pier Road/],
  }),
  {
    ...onJob({
      name: 'a customer’s name',
      from: async (page) => {
        const sheet = await edit(page, 'Edit Customer')
        await sheet.getByLabel('Last Name').fill('Lindgren')
        return sheet.getByRole('button', { name: 'Save' })
      },
      columns: 'id',
      expected: 'Owen Lindgren',
      log: ['Field changed — Customer name: Owen Fairchild → Owen Lindgren'],
    }),
    // The name belongs to the customer, not to the job, so this takes the place of the `stored`
    // from onJob and answers a plain text. Both ways rename the same customer, which is why
    // `prepare` sets the old name first.
    stored: async (owner) =>
      (await owner.from('customers').select('full_name').eq('id', CUSTOMER.owen)).data?.[0]?.full_name,
  },
]

/** A button of the clock, unless that says already what it would bring about. */
async function ofClock(page: Page, name: string | RegExp) {
  await expect(page.locator('#clock-chip')).toBeVisible()
  // While the clock is busy its buttons say nothing reliable. Since isVisible answers at once,
  // both waits have to come before it.
  await expect(page.locator('.td-clock').locator('[aria-busy=true], [aria-disabled=true]')).toHaveCount(0)
  const button = page.getByRole('button', { name })
  return (await button.isVisible()) ? button : null
}

/**
 * Reads only shifts that are still running. A clock-in done twice would leave two of them, and
 * `expected` has one.
 */
const shift =
  (columns: string): WrittenKind['stored'] =>
  async (owner) => {
    const shifts = owner.from('time_entries').select(columns).eq('employee_id', EMPLOYEE.tech)
    return (await shifts.is('clock_out', null).throwOnError()).data
  }

const USUAL = { jobs: { view: true }, payments: { view: true, create: true }, misc: { assigned_only: true } }

/** What technicians do who may not change jobs. */
export const TEAM_APP_USUAL: WrittenKind[] = [
  {
    name: 'a shift that begins',
    // Removes a running shift so that the technician starts off the clock; finished ones stay.
    prepare: async (owner) =>
      owner.from('time_entries').delete().eq('employee_id', EMPLOYEE.tech).is('clock_out', null),
    open: (page) => ofClock(page, /^Off the clock/),
    stored: shift('clock_out'),
    expected: [{ clock_out: null }],
  },
  {
    name: 'a lunch that begins',
    // Has no `prepare` and needs the running shift that the entry before leaves behind.
    open: (page) => ofClock(page, 'Start lunch'),
    stored: shift('time_breaks(end_at)'),
    expected: [{ time_breaks: [{ end_at: null }] }],
  },
  onJob({
    name: 'a text from the way',
    rights: USUAL,
    // The job's row is expected only to exist; what proves the text is `messages`. Send has to be
    // enabled before it is handed over, or the press would come too early.
    from: async (page) => {
      await jobPage(page).getByRole('button', { name: 'On my way' }).click()
      const send = page.getByRole('dialog', { name: 'On my way' }).getByRole('button', { name: 'Send' })
      await expect(send).toBeEnabled()
      return send
    },
    columns: 'id',
    expected: [expect.anything()],
    messages: ['on our way'],
  }),
  onJob({
    name: 'a vehicle that comes',
    rights: USUAL,
    job: { location_type: 'shop', shop_id: SHOP.main },
    from: press('Dropped off'),
    columns: 'dropped_off_at',
    expected: [{ dropped_off_at: expect.any(String) }],
    log: ['ropped off'],
  }),
  onJob({
    name: 'a text that a vehicle is ready',
    rights: USUAL,
    job: { location_type: 'shop', shop_id: SHOP.main, status: 'Completed' },
    from: async (page) => {
      await jobPage(page).getByRole('button', { name: 'Text ready for pickup' }).click()
      const send = page
        .getByRole('dialog', { name: 'Text ready for pickup' })
        .getByRole('button', { name: 'Send text' })
      await expect(send).toBeEnabled()
      return send
    },
    columns: 'id',
    expected: [expect.anything()],
    log: ['Ready for pickup texted'],
    messages: ['ready'],
  }),
  onJob({
    name: 'a request to the manager',
    rights: USUAL,
    // Nothing is compared on the job itself beyond its being there. The typed words come back in
    // the log line, which ties the request to this press.
    from: async (page) => {
      await jobPage(page).getByRole('button', { name: 'Request Adjustment' }).click()
      await page.getByRole('textbox', { name: 'What should your manager change?' }).fill('It is a van')
      return page.getByRole('dialog').last().getByRole('button', { name: 'Send' })
    },
    columns: 'id',
    expected: [expect.anything()],
    log: ['Adjustment requested: It is a van'],
  }),
]
