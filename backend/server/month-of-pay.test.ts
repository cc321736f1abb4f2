/*
 * Runs a timed story against a real test server and checks the pay it leads to. Helpers queue
 * actions with their moments while the setup tells the story; play then sorts them, moves the
 * faked date to each moment and awaits them one by one. Some of those actions read the week cards
 * and store figures or a report snapshot in a shared record. The tests only compare that record
 * with tables of expected amounts, so all the work happens before the first test.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { scheduleColumns } from '../../src/shared/rules/jobs/schedule.ts'
import { dayOf, weekOf } from '../../src/shared/rules/pay/hours.ts'
import { reportSnapshot, sameReport } from '../../src/shared/rules/pay/pay-sheet.ts'
import { memberName, type TimesheetCard, weekCards } from '../../src/shared/rules/pay/timesheet-card.ts'
import { PASSWORD } from '../seed/ids.ts'
import { type Client, type TestServer, testServer } from './test-server.ts'

/**
 * Three weeks of four people with what people forget, each tap at its moment, and what the Timesheets say of them. The
 * figures were reckoned by hand, by somebody who doesn't know the code.
 */

vi.mock('../../src/shared/platform/config.ts', () => {
  // The object is built inside the factory because Vitest hoists the mock above the file's own
  // constants.
  const settings = { business_id: 'demo' }
  return { APP_CONFIG: { businessId: 'demo', settings }, ownSettings: () => settings }
})

/**
 * Imported on call rather than at the top, so that the setup can stub VITE_BACKEND_URL before
 * these modules are evaluated.
 */
const load = async () => ({
  ...(await import('../../src/shared/business/backend.ts')),
  ...(await import('../../src/admin/team/timesheets/week-rows.ts')),
})

let server: TestServer
let app: Awaited<ReturnType<typeof load>>

const ID = { Ana: randomUUID(), Ben: randomUUID(), Cleo: randomUUID(), Dev: randomUUID() }
type Name = keyof typeof ID
/**
 * Filled by hire and read by the queued taps and job steps, so everybody must be hired before play
 * runs.
 */
const phones = new Map<Name, Client>()

const story: { at: number; happens: () => PromiseLike<unknown> }[] = []
const june = (day: number) => `2026-06-${String(day).padStart(2, '0')}`
/**
 * The offset is fixed, so a moment doesn't depend on the time zone of the machine: 22:00 on June
 * 10 is 02:00 UTC on June 11.
 */
const moment = (day: number, time: string) => Date.parse(`${june(day)}T${time}-04:00`)
/** Told in any order. */
const on = (day: number, time: string, happens: () => PromiseLike<unknown>) =>
  story.push({ at: moment(day, time), happens })

async function play(): Promise<void> {
  // The sort is stable, so actions of the same moment run in the order they were told. Jobs rely
  // on this: all are inserted on June 1 at 07:30, and the numbers in the expected names follow the
  // telling, #003 for the shared job and #009 for the last.
  for (const { at, happens } of story.sort((a, b) => a.at - b.at)) {
    vi.setSystemTime(at)
    await happens()
  }
}

/**
 * A null percentage means that none is set, while 0 is a set commission that pays nothing. Being
 * an upsert, it serves both for hiring and for a later raise.
 */
const setPay = (name: Name, hourly_rate: number | null, commission_pct: number | null) =>
  app.db
    .from('employee_pay')
    .upsert({ employee_id: ID[name], business_id: 'demo', hourly_rate, commission_pct })
    .throwOnError()

async function hire(name: Name, role: string, hourly: number | null, percent: number | null): Promise<void> {
  const email = `${name.toLowerCase()}@example.com`
  await app.db.from('employees').insert({ id: ID[name], first_name: name, email, role }).throwOnError()
  await setPay(name, hourly, percent)
  const account = { action: 'set_password', businessId: 'demo', email, password: PASSWORD }
  const { error } = await app.db.functions.invoke('manage-employee-auth', { body: account })
  if (error) throw error
  phones.set(name, await server.signIn(name.toLowerCase(), 'demo'))
}

/**
 * The same call opens and closes, so what a tap means depends on the taps before it. The phone is
 * looked up when the tap is played, not when it is told.
 */
const taps = (what: 'clock' | 'lunch') => (name: Name, day: number, time: string) =>
  on(day, time, () => phones.get(name)!.rpc(`${what}_toggle`).throwOnError())
const clock = taps('clock')
const lunch = taps('lunch')

/**
 * Taps may be queued out of order here, since play sorts them. With the usual day's times, 8.5
 * hours less a 30-minute lunch make 8 paid hours.
 */
function works(name: Name, days: number[], from: string, to: string, ...lunches: string[]): void {
  for (const day of days) {
    clock(name, day, from)
    for (const time of lunches) lunch(name, day, time)
    clock(name, day, to)
  }
}
const DAY = ['08:00', '16:30', '12:00', '12:30'] as const

interface Work {
  price?: number
  service?: string
  /** Planned from 9 AM. */
  hours?: number
  /** By the hour, for this work alone. */
  rate?: number
}

/**
 * The id is made at once, so later steps, tips and pay can refer to the job before its row exists.
 * Without a price no line is saved, and a rate goes to the first of the team alone.
 */
function job(day: number, team: Name[], { price, service, hours = 2, rate }: Work = {}) {
  const id = randomUUID()
  on(1, '07:30', async () => {
    const duration = hours * 60
    const plan = scheduleColumns({ date: june(day), time: '9:00 AM', allDay: false, duration, durationEdited: true })
    const people = { assigned_employee_ids: team.map((name) => ID[name]), tip_mode: 'equal' }
    await app.db
      .from('jobs')
      .insert({ id, status: 'Confirmed', ...plan, ...people })
      .throwOnError()
    const line = { kind: 'service', service_id: service, name: 'Full Detail', unit_price: price }
    if (price) await app.db.rpc('job_save_items', { p_job: id, p_items: [line] }).throwOnError()
    if (rate) await setJobPay(id, team[0]!, { hourly_rate: rate })
  })
  // The first of the team reports each step from their own phone. The date is read inside the
  // callback, so it is the story's moment, and the step may fall on another day than the plan.
  const step = (status: string, column: string) => (dayOfStep: number, time: string) =>
    on(dayOfStep, time, () => {
      const change = { status, [column]: new Date().toISOString() }
      return phones.get(team[0]!)!.from('jobs').update(change).eq('id', id).select().single().throwOnError()
    })
  return { id, starts: step('In Progress', 'start_time'), isDone: step('Completed', 'end_time') }
}

/**
 * The conflict key is job and person, so a second call for the same pair changes the row instead
 * of adding one.
 */
const setJobPay = (job_id: string, name: Name, pay: { hourly_rate?: number; commission_pct?: number }) =>
  app.db
    .from('job_pay')
    .upsert({ job_id, employee_id: ID[name], business_id: 'demo', ...pay }, { onConflict: 'job_id,employee_id' })
    .throwOnError()

/**
 * Calling again with the same id overwrites the payment, which is how a mistaken tip is brought
 * back to 0.
 */
const tip = (job_id: string, amount: number, id = randomUUID()) =>
  app.db.from('payments').upsert({ id, job_id, amount, payment_method: 'Cash', payment_type: 'Tip' }).throwOnError()

async function cards(day: number): Promise<TimesheetCard[]> {
  const rows = await app.readWeek(weekOf(june(day)))
  const prefs = { track_hours: true, calculate_commissions: true }
  const ours = new Set<string>(Object.values(ID))
  // Only the four people hired here are kept, so a card for anybody else can't disturb the
  // comparison.
  return weekCards(rows, prefs, new Date().toISOString()).cards.filter(({ e }) => ours.has(e.id))
}
const cardOf = async (name: Name, day: number) => (await cards(day)).find(({ e }) => e.id === ID[name])!

type Amount = number | null
type Figures = [
  hours: number,
  hourly: Amount,
  commission: Amount,
  tips: Amount,
  total: Amount,
  /** For somebody's look. */
  ...waits: string[],
]

/** "Ana 1" is Ana's first week. */
async function figures(): Promise<Record<string, Figures>> {
  const found: Record<string, Figures> = {}
  for (const week of [1, 2, 3]) {
    // June 1, 2026 is a Monday, so weeks 1, 2 and 3 start on the 1st, 8th and 15th.
    const monday = week * 7 - 6
    // Weeks that haven't begun at the story's moment are left out: on June 7 only week 1 is read.
    if (june(monday) > dayOf(new Date().toISOString())) break
    for (const { e, shiftMin, lunchMin, hourly, commission, tips, total, notSetNames } of await cards(monday)) {
      const hours = (shiftMin - lunchMin) / 60
      const money = [hourly.amount, commission.amount, tips.amount, total.amount] as const
      found[`${memberName(e)} ${week}`] = [hours, ...money, ...notSetNames]
    }
  }
  return found
}

const seen: Record<string, unknown> = {}

beforeAll(async () => {
  server = await testServer('empty')
  vi.stubEnv('VITE_BACKEND_URL', server.origin)
  app = await load()
  // Only Date is faked. Real timers keep running, so requests to the server can still finish.
  vi.useFakeTimers({ toFake: ['Date'], now: moment(1, '07:00') })
  const { error } = await app.db.auth.signInWithPassword({ email: 'owner@example.com', password: PASSWORD })
  if (error) throw error
  await hire('Ana', 'Technician', 20, 10)
  await hire('Ben', 'Technician', 18.5, null)
  await hire('Cleo', 'Contractor', null, 40)
  await hire('Dev', 'Technician', 25, 0)
  const [cars, boats] = [randomUUID(), randomUUID()]
  const packages = [
    { id: cars, category: 'Cars', package: 'Full Detail', price: 200 },
    { id: boats, category: 'Boats', package: 'Full Detail', price: 480 },
  ]
  await app.db.from('business_services').insert(packages).throwOnError()

  works('Ana', [1, 2, 3, 4, 5], ...DAY)
  works('Ben', [1, 2, 3, 4], ...DAY)
  const car = job(2, ['Ana'], { price: 200, service: cars })
  car.starts(2, '09:00')
  car.isDone(2, '12:00')
  on(2, '12:05', () => tip(car.id, 20))
  // Never started.
  job(3, ['Cleo'], { price: 480, service: boats }).isDone(3, '17:00')
  const shared = job(4, ['Ben', 'Cleo'], { price: 150 })
  shared.starts(4, '13:00')
  shared.isDone(4, '16:00')
  // The adjustment doesn't raise the commission: Cleo's later 40 percent brings 60, which is taken
  // from 150 and not from 190.
  on(4, '16:05', () => {
    const adjustments = [{ id: randomUUID(), description: 'Pet hair', amount: 40 }]
    return app.db.from('invoices').insert({ job_id: shared.id, status: 'Sent', adjustments }).throwOnError()
  })

  // He forgets to clock out: his next tap is Monday's.
  clock('Ben', 5, '08:00')
  lunch('Ben', 5, '12:00')
  lunch('Ben', 5, '12:30')
  job(5, ['Ben']).isDone(5, '16:30')

  // A car for the weekend.
  works('Ana', [6], '10:00', '14:00')
  works('Ana', [8], '08:00', '12:00')
  // The 56 planned hours run from Saturday 9 AM to Monday 5 PM. Only clocked time earns the rate:
  // 4 hours on each of the two days at 30 make 120 a week.
  const weekend = job(6, ['Ana'], { hours: 56, rate: 30 })
  weekend.starts(6, '10:00')
  weekend.isDone(8, '12:00')

  works('Ben', [8, 9, 10, 11], ...DAY)
  // Two hours of work, of which she tells the end three days later.
  works('Ana', [9], '09:00', '13:00')
  // Until the end is corrected, her 4 hours that day count at the usual 20. With 12:00 as the end,
  // 2 hours at 60 and 2 at 20 make 160 instead of 80.
  const forgotten = job(9, ['Ana'], { rate: 60 })
  forgotten.starts(9, '10:00')
  forgotten.isDone(12, '10:00')

  // The shift crosses midnight and stays one piece: 4.25 hours at 25 make 106.25.
  clock('Dev', 10, '22:00')
  const night = job(10, ['Dev'])
  night.starts(10, '22:00')
  night.isDone(11, '02:00')
  clock('Dev', 11, '02:15')

  // She never clocks in.
  const unclocked = job(11, ['Ana'], { price: 100 })
  unclocked.starts(11, '09:00')
  unclocked.isDone(11, '11:00')
  on(16, '10:00', async () => {
    // The proposed times are saved unchanged, which adds 2 hours. They are paid at 20, the rate of
    // June 11, although the raise to 22 came the day before this save.
    const [day] = (await cardOf('Ana', 11)).estimates
    const times = { p_start: day!.start, p_end: day!.end }
    await app.db.rpc('shift_estimate_save', { p_employee: ID.Ana, ...times, p_id: randomUUID() }).throwOnError()
  })

  // A lunch without an end.
  works('Ben', [12], '08:00', '16:30', '12:00')

  on(15, '07:00', () => setPay('Ana', 22, 12))
  on(15, '07:00', () => setPay('Cleo', null, 45))

  works('Ana', [16, 17], '08:00', '16:00')
  // Both have a percentage of their own, yet with two people on the job the commission waits until
  // it is set for this job.
  const last = job(16, ['Ana', 'Cleo'], { price: 250 })
  last.starts(16, '09:00')
  last.isDone(16, '12:00')
  const mistake = randomUUID()
  on(16, '12:05', () => tip(last.id, 50, mistake))
  on(16, '12:10', () => tip(last.id, 0, mistake))

  // He never clocks out. Approval later counts 7 hours, from 08:00 to his deactivation at 15:00.
  clock('Dev', 17, '08:00')
  on(17, '15:00', () => app.db.from('employees').update({ is_active: false }).eq('id', ID.Dev).throwOnError())

  const look = (name: string) => async () => {
    seen[name] = await figures()
  }
  const sheet = async () => reportSnapshot(await cardOf('Ana', 1), true)
  on(7, '21:00', look('first Sunday'))
  on(9, '09:30', async () => {
    seen.reported = await sheet()
  })
  on(14, '21:00', look('before the raise'))
  on(21, '21:00', look('after the raise'))
  on(21, '21:00', async () => {
    seen.reportedLater = await sheet()
  })

  // The office looks at everything that waits.
  on(22, '09:00', async () => {
    // Cleo's estimated shifts are left alone on purpose of the check, so they must still be
    // waiting in the last figures.
    for (const card of [await cardOf('Ben', 1), await cardOf('Dev', 15)]) {
      for (const p_entry of card.h.estimated) await app.db.rpc('shift_approve', { p_entry }).throwOnError()
    }
    const ended_at = new Date(moment(9, '12:00')).toISOString()
    await app.db.from('job_work_sessions').update({ ended_at }).eq('job_id', forgotten.id).throwOnError()
    await setJobPay(shared.id, 'Ben', { commission_pct: 0 })
    await setJobPay(shared.id, 'Cleo', { commission_pct: 40 })
    await setJobPay(last.id, 'Ana', { commission_pct: 12 })
    await setJobPay(last.id, 'Cleo', { commission_pct: 45 })
    // Called at once rather than queued, so the figures are read after all the changes above.
    await look('after the office’s look')()
  })
  // Must come last, since actions queued after the sort would not be played.
  await play()
})
afterAll(async () => {
  vi.useRealTimers()
  await server.close()
})

const CLEO_UNCLOCKED = ['Estimated shift · Wed, Jun 3', 'Estimated shift · Thu, Jun 4']
/**
 * Ana's 920 is 40 hours at 20 plus Saturday's 4 at the weekend job's 30. Cleo's 192 is 40 percent
 * of 480.
 */
const FIRST_WEEK: Record<string, Figures> = {
  'Ana 1': [44, 920, 20, 20, 960],
  'Ben 1': [32, 592, null, 0, 592, 'Job #003 · Commission not set', 'Estimated shift · Fri, Jun 5'],
  'Cleo 1': [0, null, 192, 0, 192, 'Job #003 · Commission not set', ...CLEO_UNCLOCKED],
}
/**
 * Ben's 36 hours are four full days plus 4 hours on Friday, when the open lunch takes everything
 * from 12:00 to the clock-out.
 */
const BEFORE: Record<string, Figures> = {
  ...FIRST_WEEK,
  'Ana 2': [8, 200, 10, 0, 210, 'Estimated shift · Thu, Jun 11', 'Job #006 · Work time not confirmed'],
  'Ben 2': [36, 666, null, null, 666],
  'Cleo 2': [0, null, null, null, 0],
  'Dev 2': [4.25, 106.25, 0, 0, 106.25],
}
/**
 * Dev's empty first week is absent here: once he is deactivated, a week without work no longer
 * gives him a card.
 */
const AFTER: Record<string, Figures> = {
  ...BEFORE,
  'Ana 2': [10, 240, 10, 0, 250, 'Job #006 · Work time not confirmed'],
  'Ana 3': [16, 352, null, 0, 352, 'Job #009 · Commission not set'],
  'Ben 3': [0, 0, null, null, 0],
  'Cleo 3': [0, null, null, 0, 0, 'Job #009 · Commission not set', 'Estimated shift · Tue, Jun 16'],
  'Dev 3': [0, 0, null, null, 0, 'Estimated shift · Wed, Jun 17'],
}
/**
 * Hourly pay is 0 because he has a rate, while commission and tips are null in a week without
 * jobs.
 */
const IDLE: Figures = [0, 0, null, null, 0]

it.each<[string, Record<string, Figures>]>([
  [
    'first Sunday',
    {
      ...FIRST_WEEK,
      'Ben 1': [32, 592, null, 0, 592, 'Job #003 · Commission not set', 'Missing clock-out · Fri, Jun 5'],
      'Dev 1': IDLE,
    },
  ],
  ['before the raise', { ...BEFORE, 'Dev 1': IDLE }],
  ['after the raise', AFTER],
  [
    'after the office’s look',
    {
      ...AFTER,
      'Ben 1': [40, 740, 0, 0, 740],
      'Cleo 1': [0, null, 252, 0, 252, ...CLEO_UNCLOCKED],
      'Ana 2': [10, 320, 10, 0, 330],
      'Ana 3': [16, 352, 30, 0, 382],
      'Cleo 3': [0, null, 112.5, 0, 112.5, 'Estimated shift · Tue, Jun 16'],
      'Dev 3': [7, 175, null, null, 175],
    },
  ],
])('people have earned, %s', (when, expected) => expect(seen[when]).toEqual(expected))

it('what was reported before the raise is the same after it', () => {
  // Both snapshots are of Ana's first week, taken on June 9 and June 21, with her raise of June 15
  // between them.
  expect(sameReport(seen.reported, seen.reportedLater)).toBe(true)
})
