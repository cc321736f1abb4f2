/*
 * Describes writes to a business's team, its timesheets and the Owner's clock, each as an entry to
 * prepare, lead up to the deciding press, and check. `prepare` puts rows into the database, `open`
 * walks the page and hands back the button unpressed, or null, and `stored` reads rows back to be
 * held against `expected`. Names, mail addresses and ids are derived from a first name and the
 * way, so these steps find the same person without passing anything on. The clock entries differ:
 * they share the Owner's one clock and build on each other's result.
 */
import { randomUUID } from 'node:crypto'
import type { Locator, Page } from '@playwright/test'
import type { SupabaseClient } from '@supabase/supabase-js'
import { EMPLOYEE, JOB } from '../../backend/seed/ids.ts'
import { addDays, weekStartOf } from '../../src/shared/rules/time/days.ts'
import { instantOf, wallTime } from '../../src/shared/rules/time/zones.ts'
import { today, ZONE } from '../days.ts'
import { drawn, expect } from '../fixtures.ts'
import type { Way, WrittenKind } from './kind.ts'

/** Each kind and way has a person of its own, and a shift with the same id. */
const nameOf = (first: string, way: Way) => `${first} ${way === 'again' ? 'Adams' : 'Novak'}`
const mailOf = (first: string, way: Way) => `${first}.${way}@team.example`.toLowerCase()

/**
 * Random ids, made when a name is first asked for and kept as long as the module is loaded.
 * addPerson, addShift and shiftsOf ask separately and must get the same one. The key is the full
 * name, so the two ways of one first name have two ids.
 */
const ids = new Map<string, string>()
function idOf(first: string, way: Way): string {
  const name = nameOf(first, way)
  if (!ids.has(name)) ids.set(name, randomUUID())
  return ids.get(name)!
}

/**
 * Fields in `more` win over the usual ones, for example `is_active: false`. The id is remembered,
 * so preparing the same person again writes over the row instead of adding another.
 */
const addPerson =
  (first: string, more: object = {}) =>
  async (owner: SupabaseClient, way: Way) => {
    const [first_name, last_name] = nameOf(first, way).split(' ')
    const person = { id: idOf(first, way), first_name, last_name, email: mailOf(first, way), role: 'Technician' }
    await owner
      .from('employees')
      .upsert({ ...person, ...more })
      .throwOnError()
  }

/**
 * Looks by mail and not by id, since somebody added through the form has an id that `ids` does not
 * know. It answers the whole list of rows, so a person written twice would not match an `expected`
 * of one.
 */
const personOf =
  (first: string, columns: string): WrittenKind['stored'] =>
  async (owner, way) =>
    (await owner.from('employees').select(columns).eq('email', mailOf(first, way)).throwOnError()).data

async function openTeamView(page: Page, name: 'Team' | 'Timesheets'): Promise<void> {
  await page.getByRole('button', { name: 'Employees', exact: true }).click()
  await page.getByRole('tab', { name }).click()
}

/**
 * The card comes back without a check that it exists. Somebody may have moved to the other list
 * since, so callers who reckon with that test for it before they press anything.
 */
async function findCard(page: Page, first: string, way: Way, shown: 'Enabled' | 'Disabled'): Promise<Locator> {
  await openTeamView(page, 'Team')
  await page.getByRole('button', { name: shown }).click()
  await drawn(page)
  return page.getByRole('article', { name: nameOf(first, way) })
}

/** The page may have done by itself what an unanswered press had left. */
const ifOffered = async (button: Locator) => ((await button.isVisible()) ? button : null)

/**
 * Several people can have such a notice at once; the full name picks the one that belongs to this
 * way.
 */
const sendInvite = (page: Page, first: string, way: Way) =>
  page
    .locator('.notice')
    .filter({ hasText: `${nameOf(first, way)} was not invited yet.` })
    .getByRole('button', { name: 'Send invite' })

const saveOf = (form: Locator) => form.getByRole('button', { name: 'Save', exact: true })

/** A change in the form of somebody who is in the team already. */
const edited = (
  first: string,
  {
    fill,
    columns,
    ...more
  }: { fill: (form: Locator, way: Way) => Promise<void>; columns: string } & Pick<WrittenKind, 'name' | 'expected'> &
    Partial<WrittenKind>,
): WrittenKind => ({
  prepare: addPerson(first),
  // `fill` has to be finished before Save is handed back, as the press itself is left to the
  // caller. `more` is spread last, so an entry can put its own `prepare` or `stored` in place of
  // the usual ones.
  open: async (page, way) => {
    await (await findCard(page, first, way, 'Enabled')).getByRole('button', { name: 'Edit' }).click()
    const form = page.getByRole('dialog', { name: 'Edit Employee' })
    await fill(form, way)
    return saveOf(form)
  },
  stored: personOf(first, columns),
  ...more,
})

const PEOPLE: WrittenKind[] = [
  {
    name: 'somebody new, with their pay',
    open: async (page, way) => {
      await openTeamView(page, 'Team')
      await page.getByRole('button', { name: 'Add Employee' }).click()
      const form = page.getByRole('dialog', { name: 'Add Employee' })
      const [first = '', last = ''] = nameOf('Pia', way).split(' ')
      await form.getByLabel('First Name').fill(first)
      await form.getByLabel('Last Name').fill(last)
      await form.getByLabel('Email').fill(mailOf('Pia', way))
      await form.getByLabel('Hourly rate').fill('21')
      return saveOf(form)
    },
    stored: personOf('Pia', 'to_invite,employee_pay(hourly_rate)'),
    expected: [{ to_invite: null, employee_pay: { hourly_rate: 21 } }],
    log: ['added as Technician'],
    messages: ['invited you to Tovrena'],
  },
  {
    name: 'an invitation that is still open',
    prepare: addPerson('Quinn', { to_invite: randomUUID() }),
    open: async (page, way) => {
      await openTeamView(page, 'Team')
      return ifOffered(sendInvite(page, 'Quinn', way))
    },
    stored: personOf('Quinn', 'to_invite'),
    expected: [{ to_invite: null }],
    messages: ['invited you to Tovrena'],
  },
  {
    name: 'somebody who is activated',
    prepare: addPerson('Rosa', { is_active: false }),
    // Two things have to come about: the person is enabled, and the invitation is gone from
    // `to_invite`. If only the first was done, the card has no Activate under Disabled any more,
    // and the notice's button is what is left to press. With neither on the page the answer is
    // null.
    open: async (page, way) => {
      const card = await findCard(page, 'Rosa', way, 'Disabled')
      return ifOffered(card.getByRole('button', { name: 'Activate' }).or(sendInvite(page, 'Rosa', way)))
    },
    stored: personOf('Rosa', 'is_active,to_invite'),
    expected: [{ is_active: true, to_invite: null }],
    log: [/enabled$/],
    messages: ['invited you to Tovrena'],
  },
  {
    name: 'somebody who is deactivated',
    prepare: addPerson('Sven'),
    open: async (page, way) => {
      const card = await findCard(page, 'Sven', way, 'Enabled')
      // Once deactivated, Sven has no card among the enabled, and a click on Edit would wait for
      // it in vain.
      if (!(await card.isVisible())) return null
      await card.getByRole('button', { name: 'Edit' }).click()
      return page.getByRole('button', { name: 'Deactivate employee' })
    },
    confirm: 'Deactivate',
    stored: personOf('Sven', 'is_active'),
    expected: [{ is_active: false }],
    log: [/disabled$/],
  },
  edited('Tara', {
    name: 'pay and notes',
    fill: async (form) => {
      await form.getByLabel('Commission %').fill('15')
      await form.getByLabel('Notes (internal)').fill('Has the key of van 2')
    },
    columns: 'employee_pay(commission_pct,notes)',
    expected: [{ employee_pay: { commission_pct: 15, notes: 'Has the key of van 2' } }],
  }),
  edited('Uma', {
    name: 'a password',
    prepare: addPerson('Uma', { to_invite: randomUUID() }),
    fill: (form) => form.getByLabel('Login Password').fill('only-for-uma'),
    columns: 'to_invite',
    expected: [{ to_invite: null }],
  }),
  edited('Vera', {
    name: 'another address',
    // The card is found by name, which stays Vera, so the form can be opened again after the
    // address has changed. `stored` has to look under the new address, and the unchanged first
    // name shows that it is still the same person.
    fill: (form, way) => form.getByLabel('Email').fill(mailOf('Veronica', way)),
    columns: '',
    stored: personOf('Veronica', 'first_name'),
    expected: [{ first_name: 'Vera' }],
    messages: ['invited you to Tovrena'],
  }),
  edited('Walt', {
    name: 'a photo',
    fill: async (form) => {
      // A corner of the page itself, 40 by 40 pixels, serves as the picture, so no image file is
      // needed.
      const buffer = await form.page().screenshot({ clip: { x: 0, y: 0, width: 40, height: 40 } })
      await form.getByLabel(/(Choose|Change) photo/).setInputFiles({ name: 'a.png', mimeType: 'image/png', buffer })
      // Remove photo shows that the form has taken the file in. Without this wait, Save could be
      // pressed before there is a photo to save.
      await expect(form.getByRole('button', { name: 'Remove photo' })).toBeVisible()
    },
    columns: 'photo_url',
    expected: [{ photo_url: expect.stringContaining('/people/') }],
  }),
]

/**
 * Monday of the week before this one, worked out once when the module loads.
 */
const LAST_WEEK = addDays(weekStartOf(today(), 'mon'), -7)
/**
 * The Tuesday of that week: `at(10)` is 600 minutes after midnight in the business's zone, given
 * as a UTC instant. hourOf goes the other way, so 17:00 on the clock reads as 17 whatever the
 * zone's offset.
 */
const at = (hour: number) => instantOf(addDays(LAST_WEEK, 1), hour * 60, ZONE)!.toISOString()
const hourOf = (instant: string) => wallTime(Date.parse(instant), ZONE).minutes / 60

const addShift =
  (first: string, more: object = {}) =>
  async (owner: SupabaseClient, way: Way) => {
    await addPerson(first)(owner, way)
    // The shift borrows the person's id. That lets shiftsOf ask for the notes on a shift even
    // after its row has been deleted.
    const id = idOf(first, way)
    const shift = { id, employee_id: id, clock_in: at(10), clock_out: at(16) }
    await owner
      .from('time_entries')
      .upsert({ ...shift, ...more })
      .throwOnError()
  }

/** Last week of somebody, with their shifts. */
async function openWeek(page: Page, name: string): Promise<Locator> {
  await openTeamView(page, 'Timesheets')
  // The view keeps the week that was chosen before.
  const isOnIt = await page.getByRole('button', { name: 'This week' }).isVisible()
  // One step back is enough only from the current week. The button This week is taken as the sign
  // that the view already stands on last week; another step would go too far.
  if (!isOnIt) await page.getByRole('button', { name: 'Previous week' }).click()
  const head = page.getByRole('button', { name: `Shifts and jobs: ${name}` })
  await expect(head).toBeVisible()
  // A click on a head that is open already would close it and hide the shifts.
  if ((await head.getAttribute('aria-expanded')) === 'false') await head.click()
  await drawn(page)
  return page.locator('.ts-card').filter({ has: head })
}

/** The shifts of somebody, whether each is approved, and what was noted of changes. */
const shiftsOf =
  (employeeOf: (way: Way) => string): WrittenKind['stored'] =>
  async (owner, way) => {
    const id = employeeOf(way)
    const shifts = owner.from('time_entries').select('id,clock_out,approved_at').eq('employee_id', id)
    const { data } = await shifts.gte('clock_in', LAST_WEEK).throwOnError()
    const edits = owner.from('time_entry_edits').select('kind,action')
    // The person's id is also the id of a shift made by addShift, and finds the notes of one that
    // is deleted and so missing from `data`. For a shift added through the form, the ids in `data`
    // do it.
    const noted = await edits.in('time_entry_id', [id, ...data.map((shift) => shift.id)]).throwOnError()
    // Shifts come first, then the notes in alphabetical order, because the query promises none.
    // Ada's shift, moved from 16:00 to 17:00, reads `17 typed`, `insert shift`, `update shift`.
    return [
      ...data.map(({ clock_out, approved_at }) => `${hourOf(clock_out)} ${approved_at ? 'approved' : 'typed'}`),
      ...noted.data.map(({ kind, action }) => `${action} ${kind}`).sort(),
    ]
  }

/** A button in the form of a shift; null once the week shows no such shift. */
async function openShift(page: Page, name: string, shown: RegExp, button: string): Promise<Locator | null> {
  const shift = (await openWeek(page, name)).getByRole('button', { name: shown })
  if (!(await shift.isVisible())) return null
  await shift.click()
  return page.getByRole('dialog', { name: /shift$/ }).getByRole('button', { name: button })
}

const SHIFTS: WrittenKind[] = [
  {
    name: 'a new shift',
    prepare: addPerson('Abe'),
    open: async (page, way) => {
      await (await openWeek(page, nameOf('Abe', way))).getByRole('button', { name: 'Add shift' }).click()
      const form = page.getByRole('dialog', { name: 'Add shift' })
      // Only the end is typed; the day and the start stay as the form offers them.
      await form.getByLabel('Clock out').fill('12:00')
      return form.getByRole('button', { name: 'Save shift' })
    },
    stored: shiftsOf((way) => idOf('Abe', way)),
    expected: ['12 typed', 'insert shift'],
  },
  {
    name: 'a corrected shift',
    prepare: addShift('Ada'),
    open: async (page, way) => {
      const save = await openShift(page, nameOf('Ada', way), /^Edit shift/, 'Save shift')
      await page.getByLabel('Clock out').fill('17:00')
      return save
    },
    stored: shiftsOf((way) => idOf('Ada', way)),
    expected: ['17 typed', 'insert shift', 'update shift'],
  },
  {
    name: 'an approved shift',
    prepare: addShift('Ali', { estimated: true }),
    open: (page, way) => openShift(page, nameOf('Ali', way), /^Review estimated shift/, 'Approve shift'),
    stored: shiftsOf((way) => idOf('Ali', way)),
    expected: ['16 approved', 'insert shift', 'update approval'],
  },
  {
    name: 'a deleted shift',
    prepare: addShift('Amy'),
    open: (page, way) => openShift(page, nameOf('Amy', way), /^Edit shift/, 'Delete shift'),
    confirm: 'Delete shift',
    stored: shiftsOf((way) => idOf('Amy', way)),
    expected: ['delete shift', 'insert shift'],
  },
  {
    name: 'a shift worked out from the day’s activity',
    // `stored` counts all estimates of this contractor, who is the same for both ways. One left
    // from the other way would be a second row, so they are cleared first.
    prepare: async (owner) => {
      const former = owner.from('time_entries').delete().eq('source', 'estimate')
      await former.eq('employee_id', EMPLOYEE.contractor).throwOnError()
    },
    // On Mondays there is one of the afternoon before, too.
    open: (page) => openShift(page, 'Cody Lane', /^Review estimated shift: 9:/, 'Approve shift'),
    stored: async (owner) => {
      const shifts = owner.from('time_entries').select('approved_at').eq('source', 'estimate')
      return (await shifts.eq('employee_id', EMPLOYEE.contractor).throwOnError()).data
    },
    expected: [{ approved_at: expect.any(String) }],
  },
  {
    name: 'reported pay',
    prepare: addShift('Ann'),
    // A second report would show in `stored` as another row or another version, and neither
    // matches a single version 1.
    open: async (page, way) => (await openWeek(page, nameOf('Ann', way))).getByRole('button', { name: 'Report pay' }),
    stored: async (owner, way) =>
      (await owner.from('pay_reports').select('version').eq('employee_id', idOf('Ann', way)).throwOnError()).data,
    expected: [{ version: 1 }],
  },
]

/** A press on the Owner's own clock. */
const clocked = (name: string, button: string, expected: string, more: Partial<WrittenKind> = {}): WrittenKind => ({
  name,
  // Unlike most entries this one waits up to three seconds, and takes a button that is missing or
  // stays disabled as null instead of failing.
  open: async (page) => {
    const found = page.locator('#side-clock').getByRole('button', { name: button })
    // The page may still be busy with the press before.
    return expect(found)
      .toBeEnabled({ timeout: 3_000 })
      .then(
        () => found,
        () => null,
      )
  },
  // Only the latest shift by its start counts. With no end and one break still open it reads
  // `in,at lunch`; when both have ended, `out,had lunch`.
  stored: async (owner) => {
    const shifts = owner.from('time_entries').select('clock_out,time_breaks(end_at)').eq('employee_id', EMPLOYEE.owner)
    const { data } = await shifts.order('clock_in', { ascending: false }).limit(1).single().throwOnError()
    const lunches = data.time_breaks.map(({ end_at }) => (end_at ? 'had lunch' : 'at lunch'))
    return [data.clock_out ? 'out' : 'in', ...lunches].join()
  },
  expected,
  ...more,
})

const out = clocked('a clock-out', 'Clock-out', 'out,had lunch')

/**
 * The order matters: each entry needs the state that the one before left, and only the last has a
 * `prepare`. Lunch can begin only on a running shift, and the clock-out expects the lunch that was
 * had.
 */
export const CONSOLE_CLOCK: WrittenKind[] = [
  clocked('a clock-in', 'Clock-in', 'in'),
  clocked('a lunch that begins', 'Start lunch', 'in,at lunch'),
  clocked('a lunch that ends', 'End lunch', 'in,had lunch'),
  {
    ...out,
    name: 'a clock-out, with the drive back to the shop',
    // Today's job is given to the Owner, since the drive back is expected to be booked on it.
    prepare: async (owner) => {
      const mine = { assigned_to: EMPLOYEE.owner, assigned_employee_ids: [EMPLOYEE.owner] }
      await owner.from('jobs').update(mine).eq('id', JOB.todayAllDay).throwOnError()
    },
    // Answers a pair, the state of the clock and the return legs, so `expected` is a pair too. A
    // leg written twice would make the second part too long.
    stored: async (owner, way) => {
      const legs = owner.from('drive_legs').select('job_id').eq('kind', 'return').eq('employee_id', EMPLOYEE.owner)
      return [await out.stored(owner, way), (await legs.throwOnError()).data]
    },
    expected: [out.expected, [{ job_id: JOB.todayAllDay }]],
  },
]

export const CONSOLE_TEAM: WrittenKind[] = [...PEOPLE, ...SHIFTS]
