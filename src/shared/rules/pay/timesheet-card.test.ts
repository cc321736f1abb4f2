/*
 * Checks the weekly cards of two people against amounts worked out by hand, from clock entries to
 * the reported sheet. One shared week holds the input, and the tests replace single parts of it by
 * spreading, so a change to that week moves the expected figures of many tests. Every case runs
 * through the same helper, which builds the cards for given settings and a given moment. Later
 * tests compare stored sheets with new cards, and cover clock changes, night work and jobs that
 * last for days.
 */
import { describe, expect, it } from 'vitest'
import { weekOf } from './hours.ts'
import { csv, estimatesOfSheet, hasCommissions, isAsReported, reportSnapshot } from './pay-sheet.ts'
import { timesheetRow, type WeekJob, type WeekRows, weekCards } from './timesheet-card.ts'

/** A week in New York at whose end the clocks go back: on Sunday 2:30 is an hour later than it looks. */
const at = (day: string, time: string, offset = '-04:00') => `2026-${day}T${time}:00${offset}`
/**
 * Monday morning after the week, so all seven of its days are past and can get an estimate.
 */
const now = at('11-02', '09:00', '-05:00')
const [MON, TUE] = ['10-26', '10-27']
const ON = { track_hours: true, calculate_commissions: true }

const shift = (id: string, employee_id: string, hourly_rate: number | null, clock_in: string, clock_out: string) => ({
  id,
  employee_id,
  hourly_rate,
  clock_in,
  clock_out,
})
const job = (id: string, day: string, total: number, people: string[], more: Partial<WeekJob> = {}): WeekJob => ({
  id,
  job_number: id,
  status: 'Completed',
  service_date: `2026-${day}`,
  total,
  assigned_employee_ids: people,
  sold_by_ids: [],
  ...more,
})
const session = (job_id: string, employee_id: string, day: string, from: string, to: string, pct?: number) => ({
  job_id,
  employee_id,
  started_at: at(day, from),
  ended_at: at(day, to),
  commission_pct: pct,
})
/**
 * Only the drive at 15:10 is a way back; a test that needs another one has to override the kind.
 */
const drive = (employee_id: string, job_id: string, day: string, time: string, minutes: number, miles?: number) => ({
  employee_id,
  job_id,
  kind: time === '15:10' ? 'return' : 'omw',
  day: `2026-${day}`,
  sent_at: at(day, time),
  minutes,
  miles,
})

/**
 * Ben drives and works on Tuesday without clocking in, which is where his estimated shift comes
 * from. His drive has no miles on purpose. Some amounts are text and some numbers, and both must
 * be read alike.
 */
const rows: WeekRows = {
  week: weekOf('2026-10-26'),
  emps: [
    { id: 'ana', first_name: 'Ana' },
    { id: 'ben', first_name: 'Ben' },
  ],
  empPay: [
    { employee_id: 'ana', hourly_rate: '20.00', commission_pct: 10 },
    { employee_id: 'ben', hourly_rate: 18 },
  ],
  entries: [
    shift('ana mon', 'ana', 20, at(MON, '08:00'), at(MON, '16:30')),
    shift('ben mon', 'ben', 18, at(MON, '08:00'), at(MON, '16:30')),
    shift('ana sat', 'ana', 20, at('10-31', '22:00'), at('11-01', '02:30', '-05:00')),
  ],
  breaks: ['ana mon', 'ben mon'].map((time_entry_id) => ({
    time_entry_id,
    start_at: at(MON, '12:00'),
    end_at: at(MON, '12:30'),
  })),
  jobs: [
    job('101', MON, 252, ['ana', 'ben'], { discount_total: 28, tip_mode: 'equal', sold_by_ids: ['ana'] }),
    job('102', MON, 100, ['ana']),
    job('103', TUE, 150, ['ben']),
  ],
  items: [
    { job_id: '101', unit_price: 240 },
    { job_id: '101', unit_price: 40 },
    { job_id: '102', unit_price: 100 },
    { job_id: '103', unit_price: 150, commission_pct: 12 },
  ],
  jobPay: [
    { job_id: '101', employee_id: 'ana', commission_pct: 6, sale_commission_pct: 5 },
    { job_id: '101', employee_id: 'ben', commission_pct: 4, hourly_rate: 25 },
  ],
  tips: [{ job_id: '101', amount: 25.01 }],
  sessions: [
    session('101', 'ana', MON, '09:00', '11:00', 10),
    session('101', 'ben', MON, '09:00', '11:00'),
    session('102', 'ana', MON, '14:00', '15:00', 10),
    session('103', 'ben', TUE, '08:20', '10:50'),
  ],
  legs: [
    drive('ana', '101', MON, '08:30', 25, 10.2),
    drive('ana', '102', MON, '13:40', 15, 5.3),
    drive('ana', '102', MON, '15:10', 20, 10.2),
    drive('ben', '103', TUE, '07:55', 20),
  ],
}

/**
 * Takes the cards by position, so Ana has to stay before Ben in the list of people.
 */
const pay = (rows: WeekRows, prefs = ON, moment = now) => {
  const { cards, notSet } = weekCards(rows, prefs, moment)
  const [ana, ben] = cards
  return { ana: ana!, ben: ben!, cards, notSet }
}
/**
 * Drops the header line, so index 0 is Ana and 1 is Ben.
 */
const csvOf = (rows: WeekRows) => csv(pay(rows).cards.map(timesheetRow)).split('\n').slice(1)

describe('a week of two people', () => {
  it('adds up to the cent', () => {
    // Ana is paid 13.5 hours at 20 = 270, commissions of 6% of 252 and 10% of 100 = 25.12, 5% of
    // 252 = 12.60 for the sale, and the odd cent of the tip. Ben gets 2 hours at 25 and 6 at 18 =
    // 158, and 4% of 252 plus 12% of 150 = 28.08. His empty column is a sale commission that
    // doesn't apply, which is not a 0.
    expect(csvOf(rows)).toEqual([
      'Ana,14.00,0.50,1.00,3.00,2,352.00,270.00,25.12,12.60,12.51,320.23,0',
      'Ben,8.50,0.50,0.75,4.50,2,402.00,158.00,28.08,,12.50,198.58,1',
    ])
    const { ana, ben } = pay(rows)
    expect(ana.miles).toMatchObject({ miles: 25.7, noLocation: 0, missingOmw: [] })
    // Ana's drive to their shared job adds 25 minutes to Ben's 20, but it isn't a leg of his.
    expect(ben.miles).toMatchObject({ legs: 1, noLocation: 1 })
    // The night shift counts whole on the day of its clock-in: 22:00 to 2:30 looks like 4.5 hours
    // and is 5.5.
    expect(ana.h.byDay).toMatchObject({ '2026-10-31': 5.5, '2026-11-01': 0 })
    // From the start of the drive to the end of the work session, in the text in which those times
    // were given.
    expect(ben.estimates).toMatchObject([{ day: '2026-10-27', start: at(TUE, '07:55'), end: at(TUE, '10:50') }])
  })

  it('has what was added on site in its revenue, and pays no commission on it', () => {
    // Of the two charges only the 40 raises the revenue; the tax stays out.
    const job_charges = [
      { kind: 'site', amount: '40.00' },
      { kind: 'tax', amount: 9 },
    ]
    const jobs = rows.jobs.map((job) => (job.id === '102' ? { ...job, job_charges } : job))
    const { revenue, commission } = pay(rows).ana
    expect(pay({ ...rows, jobs }).ana).toMatchObject({ revenue: revenue + 40, commission })
  })

  it('tells people in their pay sheet what is not set yet', () => {
    expect(reportSnapshot(pay(rows).ben, false)).toMatchObject({
      total: 198.58,
      hourly: {
        amount: 158,
        parts: [
          { rate: 25, minutes: 120 },
          { rate: 18, minutes: 360 },
        ],
      },
      sale_commission: null,
      not_set: ['Estimated shift · Tue, Oct 27'],
    })
  })

  it('pays an estimated shift once it is approved', () => {
    const estimate = shift('ben tue', 'ben', 18, at(TUE, '07:55'), at(TUE, '10:50'))
    const entries = (more: object) => ({ ...rows, entries: [...rows.entries, { ...estimate, ...more }] })
    // The 175 minutes bring the shift time from 8.50 to 11.42 hours and add 52.50 at a rate of 18.
    expect(csvOf(entries({ approved_at: now }))[1]).toBe(
      'Ben,11.42,0.50,0.75,4.50,2,402.00,210.50,28.08,,12.50,251.08,0',
    )
    // The waiting entry adds no pay. It also takes its day out of the proposals, so Tuesday is
    // named once and not twice.
    const waiting = pay(entries({ estimated: true })).ben
    expect(waiting.total).toEqual({ amount: 198.58, notSet: true, na: false })
    expect(waiting.notSetNames).toEqual(['Estimated shift · Tue, Oct 27'])
  })

  it('leaves out commissions, and estimates, that the business does not want', () => {
    const { ana, ben, notSet } = pay(rows, { track_hours: false, calculate_commissions: false })
    // What remains for Ana is 270 by the hour and 12.51 of tips.
    expect([ana.total.amount, ana.commission.na, ana.sale.na]).toEqual([282.51, true, true])
    // With the estimate gone nothing is open for Ben, so his total is no longer marked as
    // incomplete.
    expect(ben).toMatchObject({ estimates: [], total: { amount: 170.5, notSet: false } })
    expect(notSet).toEqual([])
  })
})

it('a week that was reported with commissions keeps them when the business calculates none any more', () => {
  const off = { ...ON, calculate_commissions: false }
  const reported = (rows: WeekRows) => pay(rows).cards.map((card) => reportSnapshot(card, true))
  const before = reported(rows)
  expect(before.map(hasCommissions)).toEqual([true, true])
  expect(hasCommissions(reportSnapshot(pay(rows, off).ana, true))).toBe(false)
  // Only Ana is listed as reported with commissions, so Ben's card follows the new setting.
  const { ana, ben } = pay({ ...rows, withCommissions: new Set(['ana']) }, off)
  expect(reportSnapshot(ana, true)).toEqual(before[0])
  expect(ben.commission.na).toBe(true)
})

it.each([
  ['tracked then', true],
  ['not tracked then', false],
])('a reported week stays as it was when the tracking of hours is switched: %s', (_, track_hours) => {
  // Without his Monday shift Ben has two days of activity and no clock-in, so tracking hours would
  // show two estimates.
  const unclocked = { ...rows, entries: rows.entries.filter(({ employee_id }) => employee_id !== 'ben') }
  const sheet = reportSnapshot(pay(unclocked, { ...ON, track_hours }).ben, true)
  const estimatesReported = new Map([['ben', estimatesOfSheet(sheet, true)!]])
  // If hours were tracked, the reported names keep those estimates visible after switching off. If
  // not, the empty list hides them after switching on. An absent list would mean that nothing was
  // reported, and the setting alone would decide.
  const switched = { ...ON, track_hours: !track_hours }
  expect(isAsReported(sheet, pay(unclocked, switched).ben)).toBe(false)
  expect(isAsReported(sheet, pay({ ...unclocked, estimatesReported }, switched).ben)).toBe(true)
  // Another day without a clock-in may have ended since.
  if (!track_hours) expect(estimatesOfSheet(sheet, false)).toBeNull()
})

describe('what nobody set', () => {
  const [first] = rows.jobs
  // Ana's usual percent stays in the rows, and still doesn't fill in for the missing pay of the
  // job.
  const blank = { ...rows, jobPay: [], jobs: [{ ...first!, tip_mode: null, sold_by_ids: ['ana', 'ben'] }] }
  it('is named, and never counted as 0', () => {
    const { ana } = pay(blank)
    // A missing value only sets the mark. The amount stays null, so it can't pass for a known 0.
    for (const part of [ana.commission, ana.sale, ana.tips])
      expect(part).toEqual({ amount: null, notSet: true, na: false })
    // The total still sums what is known, here the hourly pay, and takes over the mark.
    expect(ana.total).toEqual({ amount: 270, notSet: true, na: false })
    expect(ana.notSetNames).toEqual([
      'Job #101 · Commission not set',
      'Job #101 · Sale commission not set',
      'Job #101 · Tip split not set',
    ])
  })

  it('is closed on imported jobs', () => {
    // A missing value of an imported job is never added to its figure, so the figure stays not
    // applicable and leaves the total complete.
    const { ana, notSet } = pay({ ...blank, jobs: blank.jobs.map((job) => ({ ...job, source: 'urable' })) })
    expect([ana.commission.na, ana.sale.na, ana.tips.na, ana.total.notSet]).toEqual([true, true, true, false])
    // Ben's estimated shift comes from his activity, not from a job's missing pay, and may remain.
    expect(notSet.filter(({ type }) => type !== 'estimate')).toEqual([])
  })

  it('is nothing to somebody who is not paid by the hour', () => {
    const entries = rows.entries.map((entry) => ({ ...entry, hourly_rate: null }))
    // The normal rate, the rates of the shifts and those of the jobs all have to go: any one of
    // them would make hourly pay apply.
    const { ana } = pay({ ...rows, empPay: [], entries, jobs: [], jobPay: [] })
    expect(ana.hourly.na).toBe(true)
    // With nothing missing, an empty total is a real 0 and not null.
    expect(ana.total).toEqual({ amount: 0, notSet: false, na: false })
  })
})

it('counts the night on which the clocks go forward as one shift, an hour shorter than it looks', () => {
  // 22:00 to 4:30 is 5.5 hours here, because the offset changes from -05:00 to -04:00 in between.
  const night = shift('night', 'ana', 20, at('03-07', '22:00', '-05:00'), at('03-08', '04:30'))
  const { ana } = pay(
    {
      ...rows,
      week: weekOf('2026-03-08'),
      entries: [night, shift('sunday', 'ana', 20, at('03-08', '18:00'), at('03-09', '01:00'))],
      breaks: [{ time_entry_id: 'night', start_at: at('03-08', '01:30', '-05:00'), end_at: at('03-08', '03:15') }],
      jobs: [job('201', '03-07', 100, ['ana'], { end_time: at('03-08', '04:10') })],
      sessions: [
        { job_id: '201', employee_id: 'ana', started_at: at('03-08', '03:20'), ended_at: at('03-08', '04:10') },
      ],
      legs: [],
    },
    ON,
    at('03-10', '09:00'),
  )
  expect(ana.h.byDay).toMatchObject({ '2026-03-07': 5.5, '2026-03-08': 7 })
  // 5.5 and 7 hours make 750 minutes. The lunch from 1:30 to 3:15 lasts 45, which leaves 705 paid
  // minutes, or 235 at a rate of 20.
  expect(ana).toMatchObject({ shiftMin: 750, lunchMin: 45, jobMin: 50, hourly: { amount: 235 }, estimates: [] })
})

it('takes work after midnight for the shift of the evening before', () => {
  const night = shift('night', 'ana', 20, at(TUE, '20:00'), at('10-28', '02:00'))
  // Ends ten minutes after the clock-out. Five hours earlier it was still Tuesday, so it belongs
  // to the night shift.
  const late = session('101', 'ana', '10-28', '00:30', '02:10')
  // Noted by a clock-out that was tapped late.
  const wayBack = { ...drive('ana', '101', '10-29', '09:00', 20), kind: 'return' }
  const { ana } = pay({ ...rows, entries: [...rows.entries, night], sessions: [late], legs: [wayBack] })
  expect(ana.estimates).toEqual([])
  // Five hours before 5:10 it is already Wednesday, so this work is a day of its own, with a
  // proposal of 110 minutes.
  const morning = session('101', 'ana', '10-28', '05:10', '07:00')
  expect(pay({ ...rows, entries: [night], sessions: [morning], legs: [] }).ana.estimates).toMatchObject([
    { minutes: 110 },
  ])
})

it('names a shift that was closed at its clock-in, which changes no week that was reported without the name', () => {
  const closed = { ...shift('closed', 'ana', 20, at(TUE, '08:00'), at(TUE, '08:00')), auto_closed: true }
  const { ana } = pay({ ...rows, entries: [...rows.entries, closed] })
  expect(ana).toMatchObject({ notSetNames: ['Missing clock-out · Tue, Oct 27'], total: { notSet: true } })
  const sheet = reportSnapshot(ana, true)
  // A sheet stored without the name must match as well, or weeks reported earlier would show up as
  // changed.
  for (const not_set of [sheet.not_set, []]) expect(isAsReported({ ...sheet, not_set }, ana)).toBe(true)
  expect(isAsReported(sheet, pay(rows).ana)).toBe(false)
})

it('counts an open shift until now, and none that began before yesterday', () => {
  // The empty text only satisfies the helper's parameter; null is what marks the shift as open.
  const open = { ...shift('open', 'ana', 20, at(TUE, '22:00'), ''), clock_out: null }
  const on = (moment: string) => pay({ ...rows, entries: [open] }, ON, moment).ana
  // 22:00 to 1:00 is 180 minutes, or 60 at a rate of 20.
  expect(on(at('10-28', '01:00'))).toMatchObject({ shiftMin: 180, hourly: { amount: 60 }, h: { open: true } })
  // On Thursday, yesterday is Wednesday, so the shift begun on Tuesday counts as forgotten and
  // gives no minutes.
  const forgotten = on(at('10-29', '01:00'))
  expect(forgotten).toMatchObject({ shiftMin: 0, h: { open: false, missing: ['open'] }, hourly: { notSet: true } })
  // Checked with toContain because Monday's work, which has no shift here, is named as an estimate
  // too.
  expect(forgotten.notSetNames).toContain('Missing clock-out · Tue, Oct 27')
})

describe('work over several days', () => {
  // Lasts 53 hours, one more than it looks, because the clocks go back in between.
  const long = {
    job_id: '301',
    employee_id: 'ana',
    job_number: 31,
    started_at: at('10-31', '10:00'),
    ended_at: at('11-02', '14:00', '-05:00'),
  }
  const entries = [
    shift('sat', 'ana', 20, at('10-31', '09:00'), at('10-31', '17:00')),
    shift('mon', 'ana', 20, at('11-02', '08:00', '-05:00'), at('11-02', '15:00', '-05:00')),
  ]
  const jobPay = [{ job_id: '301', employee_id: 'ana', hourly_rate: 45 }]
  // False means that the end is known, true that it waits for somebody's look, and null that
  // nobody was ever asked.
  const week = (monday: string, estimated: boolean | null) => {
    const more = { week: weekOf(monday), entries, jobPay, jobs: [], legs: [], sessions: [{ ...long, estimated }] }
    return pay({ ...rows, ...more }, ON, at('11-03', '09:00', '-05:00')).ana
  }

  // Saturday overlaps the work from 10:00 to 17:00, 7 hours, and Monday from 8:00 to 14:00, 6
  // hours. The one other hour of each shift is paid at the normal 20.
  it.each([
    ['2026-10-26', 420, 7 * 45 + 20],
    ['2026-11-02', 360, 6 * 45 + 20],
  ])('counts at the rate of its job while the person is on the clock, in the week of %s', (monday, jobMin, amount) => {
    expect(week(monday, false)).toMatchObject({ jobMin, hourly: { amount, notSet: false }, notSetNames: [] })
  })

  it('adds nothing for somebody who has no clock', () => {
    // Without an end the work runs until now, but with no paid spans there is nothing for it to
    // overlap.
    const sessions = [{ ...long, ended_at: null, estimated: false }]
    expect(pay({ ...rows, entries: [], jobs: [], legs: [], sessions }).ana.jobMin).toBe(0)
  })

  it('is paid at the normal rate, and says so, as long as nobody knows when it ended', () => {
    // All 7 hours of Monday's shift are paid at 20. The job isn't among the week's jobs, so its
    // number comes from the session.
    expect(week('2026-11-02', true)).toMatchObject({
      jobMin: 0,
      hourly: { amount: 140, notSet: true },
      notSetNames: ['Job #031 · Work time not confirmed'],
    })
  })

  it('makes no shift of the day on which somebody completed a forgotten job', () => {
    const forgotten = job('301', '10-30', 100, ['ana'], { end_time: at('10-31', '11:00') })
    const days = (estimated: boolean) => {
      // While the end is in doubt, neither it nor the end of the job counts as activity, so only
      // the day of the start gets a proposal.
      const work = { ...long, started_at: at('10-30', '10:00'), ended_at: at('10-31', '11:00'), estimated }
      const { ana } = pay({ ...rows, entries: [], jobs: [forgotten], legs: [], sessions: [work] })
      return ana.estimates.map(({ day }) => day)
    }
    expect([days(true), days(false)]).toEqual([['2026-10-30'], ['2026-10-30', '2026-10-31']])
  })

  it('stays as it was paid where it ended before anybody asked', () => {
    // The full 53 hours fall in the week in which the work began, on the clock or not.
    expect(week('2026-10-26', null).jobMin).toBe(53 * 60)
  })
})

it('asks for drives that nobody announced only as long as the week lasts', () => {
  const missing = (moment: string) => pay({ ...rows, legs: [] }, ON, moment).ana.miles.missingOmw
  // Sunday evening is still within the week, Monday morning is not.
  expect([missing(at('11-01', '20:00', '-05:00')), missing(now)]).toEqual([['101', '102'], []])
})
