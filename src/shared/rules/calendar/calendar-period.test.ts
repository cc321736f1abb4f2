/*
 * Runs the calendar rules on fixed local dates, calling them directly without a clock or a screen.
 * Periods come first, since the layout and the weekly figures build on them; then come places in
 * the views, figures and filters. The tests share constants and small builders but no changing
 * state, so their order does not matter.
 */
import { describe, expect, it } from 'vitest'
import { dayOfDate } from '../time/days.ts'
import { CAL_STATUS_OPTS, filterTagText, readHideLists } from './calendar-filters.ts'
import { calendarKpis } from './calendar-kpis.ts'
import { agendaDays, daySlots, monthCell } from './calendar-layout.ts'
import { calendarPeriod, monthGrid, periodLabel, shiftPeriod } from './calendar-period.ts'

/**
 * Months count from 1 here, while Date counts them from 0.
 */
const date = (month: number, day: number, year = 2026) => new Date(year, month - 1, day)
const place = (selected: Date) => ({
  selectedDate: selected,
  calendarViewDate: new Date(selected.getFullYear(), selected.getMonth(), 1),
})

describe('period', () => {
  // March 8, 2026 is a Sunday: it closes a week that starts on Monday and opens one that starts on
  // Sunday.
  it.each([
    ['week', 'mon', date(3, 8), '2026-03-02', '2026-03-08'],
    ['agenda', 'sun', date(3, 8), '2026-03-08', '2026-03-14'],
    ['map', 'mon', date(11, 1), '2026-10-26', '2026-11-01'],
    ['month', 'mon', date(2, 14), '2026-02-01', '2026-02-28'],
    ['day', 'mon', date(2, 14), '2026-02-14', '2026-02-14'],
  ] as const)('%s (%s) of %o', (view, weekStart, selected, first, last) => {
    const period = calendarPeriod(view, place(selected), weekStart)
    expect([dayOfDate(period.start), dayOfDate(period.end)]).toEqual([first, last])
  })
  it('moves a month to its last day when it is shorter, and a week over a clock change', () => {
    const february = shiftPeriod('month', place(date(1, 31)), 1)
    expect(february).toEqual({ selectedDate: date(2, 28), calendarViewDate: date(2, 1) })
    // The 31st is not remembered: February cut it to 28, so the way back ends on January 28.
    expect(shiftPeriod('month', february, -1).selectedDate).toEqual(date(1, 28))
    // Where clocks go forward on March 8, adding 7 × 24 hours would end at 1:00 AM on March 11
    // instead of midnight.
    expect(shiftPeriod('week', place(date(3, 4)), 1).selectedDate).toEqual(date(3, 11))
  })
  it('reads as one long day or as two short ones', () => {
    expect(periodLabel({ start: date(10, 21), end: date(10, 21) })).toBe('Wednesday, October 21, 2026')
    expect(periodLabel({ start: date(10, 19), end: date(10, 25) })).toBe('Oct 19 – Oct 25')
  })
  it('draws months of every length, also those with a clock change', () => {
    const shape = (month: number, weekStart: 'sun' | 'mon', year?: number) => {
      const { blanks, days } = monthGrid(date(month, 15, year), weekStart)
      return [blanks, days.length]
    }
    // March 2026 begins on a Sunday, the last column of a Monday week, hence 6 blanks or 0. In
    // steps of 24 hours a clock change could drop or repeat a day.
    expect([shape(3, 'mon'), shape(3, 'sun'), shape(11, 'sun'), shape(2, 'mon', 2028)]).toEqual([
      [6, 31],
      [0, 31],
      [0, 30],
      [1, 29],
    ])
  })
})

describe('places in the views', () => {
  const slots = ['7:00 AM', '7:30 AM', '1:00 PM', '1:30 PM', '2:00 PM', '2:30 PM', '3:00 PM']
  const event = (time: string, endTime = '', more = {}) => ({ date: date(10, 21), time, endTime, ...more })
  it('puts a job into one slot and an event into every slot it runs through', () => {
    const jobs = [
      { date: date(10, 21), time: '1:45 PM' },
      { date: date(10, 21), time: 'later' },
    ]
    const filled = daySlots(jobs, [event('1:00 PM', '3:00 PM'), event('', '', { allDay: true })], slots)
    // Digits stand for jobs, starting and running events. 1:45 PM falls into the 1:30 slot and an
    // unreadable time into the first, so no job gets lost. The event's end is exclusive, which
    // leaves 3:00 PM empty, and the all-day event takes no slot.
    const counts = filled.map((slot) => [slot.jobs.length, slot.starting.length, slot.running.length].join(''))
    expect(counts).toEqual(['100', '000', '010', '101', '001', '001', '000'])
  })
  // An event that ends before the first slot, or before its own start, still takes one slot. With
  // an unreadable start it takes none, unlike a job.
  it.each([
    ['5:00 AM', '7:30 AM', ['7:00 AM']],
    ['5:00 AM', '6:00 AM', ['7:00 AM']],
    ['2:00 PM', '1:00 PM', ['2:00 PM']],
    ['noon', '1:00 PM', []],
  ])('an event from %s to %s stands in %o', (time, endTime, expected) => {
    const filled = daySlots([], [event(time, endTime)], slots)
    expect(filled.filter((slot) => slot.starting.length + slot.running.length).map(({ slot }) => slot)).toEqual(
      expected,
    )
  })
  it('lists only days with something, events over several days on each, jobs by time', () => {
    const jobs = ['odd', '10:00 AM', '9:00 AM'].map((time) => ({ date: date(11, 1), time }))
    const days = agendaDays(jobs, [{ date: date(10, 30), endDate: date(11, 1), allDay: true }], {
      start: date(10, 26),
      end: date(11, 1),
    })
    expect(days.map((day) => [dayOfDate(day.date), day.events.length, day.jobs.map(({ time }) => time)])).toEqual([
      ['2026-10-30', 1, []],
      ['2026-10-31', 1, []],
      ['2026-11-01', 1, ['9:00 AM', '10:00 AM', 'odd']],
    ])
  })
  it('begins a day with what takes all of it, and ends it with quotes that have no day yet', () => {
    const at = (time: string, more = {}) => ({ date: date(11, 2), time, ...more })
    // The 7:00 AM of the undated and the all-day job must not count: their sort keys are 10000 and
    // -1, around the real times.
    const jobs = [at('7:00 AM', { undated: true }), at('9:00 AM'), at('7:00 AM', { allDay: true }), at('8:00 AM')]
    const [day] = agendaDays(jobs, [], { start: date(11, 2), end: date(11, 2) })
    expect(day!.jobs).toEqual([jobs[2], jobs[3], jobs[1], jobs[0]])
  })

  it('fits two events and three jobs into a month cell', () => {
    const jobs = ['1:00 PM', '9:00 AM', '8:00 AM'].map((time) => ({ date: date(10, 21), time }))
    const cell = monthCell(jobs, ['a', 'b'])
    // Two events leave one of three pills, which goes to the earliest job; 5 entries less 3 pills
    // make 2 more.
    expect([cell.eventPills.length, cell.jobPills, cell.more]).toEqual([2, [jobs[2]], 2])
    expect([cell.eventDots.length, cell.jobDots.length]).toEqual([2, 2])
  })
})

it('counts today and this week without cancelled jobs, and quotes of any day', () => {
  const jobs = [
    { date: date(10, 21), status: 'Confirmed', total: 100 },
    { date: date(10, 21), status: 'Cancelled', total: 50 },
    { date: date(10, 25), status: 'Completed', total: 30 },
    { date: date(10, 26), status: 'Completed', total: 7 },
    { date: date(12, 1), status: 'Quote', total: 5 },
    { date: date(10, 21), status: 'Quote', total: 900, undated: true },
  ]
  // The week runs from October 19 to 25, so 100 + 30 count and the 7 of October 26 does not.
  // Quotes are counted before undated jobs are skipped, which is why the one of 900 adds to them
  // but not to the revenue.
  expect(calendarKpis(jobs, date(10, 21), 'mon')).toEqual({
    todayRevenue: 100,
    weekRevenue: 130,
    jobsToday: 1,
    quotes: 2,
  })
})

it('adds up to whole cents, so that equal sums are equal', () => {
  // Unrounded, 0.1 + 0.2 gives 0.30000000000000004.
  const jobs = [0.1, 0.2].map((total) => ({ date: date(10, 21), total }))
  expect(calendarKpis(jobs, date(10, 21), 'mon')).toMatchObject({ todayRevenue: 0.3, weekRevenue: 0.3 })
})

describe('filters', () => {
  const group = { key: 'status' as const, title: 'Status', options: CAL_STATUS_OPTS }
  // Three hidden values leave two shown, so the shown ones are named; a tie would read the same
  // way. A value without an option appears as it is stored.
  it.each([
    [['Quote', 'Confirmed', 'In Progress'], 'Only: Completed, Canceled'],
    [['Cancelled'], 'Hiding: Canceled'],
    [['Gone'], 'Hiding: Gone'],
    [CAL_STATUS_OPTS.map(({ value }) => value), 'No status selected'],
  ])('hiding %o reads %o', (hidden, text) => expect(filterTagText(group, hidden)).toBe(text))

  const none = { status: [], source: [], category: [] }
  // A stored object outranks the older switch even when its lists are empty, and a value that is
  // no list becomes an empty one. Broken JSON hides nothing; the switch counts only where nothing
  // is stored.
  it.each([
    ['{"status":["Quote"],"source":"x"}', '0', { ...none, status: ['Quote'] }],
    ['{"status":[]}', '0', none],
    [null, '0', { ...none, status: ['Quote'] }],
    [null, null, none],
    ['{broken', '0', none],
  ])('stored %o with the older switch %o', (stored, older, lists) =>
    expect(readHideLists(stored, older)).toEqual(lists),
  )
})
