/*
 * Checks how event_save, event_delete and events_extend lay out, change, cut and prolong repeating
 * events, and at the end how shop_set_main moves the main shop. Before each test the events and
 * their series are emptied and managers get the right to delete back. A test then saves as the
 * manager, finds a date's id by its day with idOn, changes it for one date, the following ones or
 * all, and compares the dates left. Many changes are sent twice, because a client that lost the
 * answer repeats its request and must not cause a second effect.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest'
import { addDays } from '../../src/shared/rules/time/days.ts'
import { EMPLOYEE, seedId } from '../seed/ids.ts'
import { Staff } from './staff.ts'

let staff: Staff
beforeAll(async () => {
  staff = await Staff.open()
})
/**
 * The whole role_prefs value is replaced, not merged, so any other role setting of this business
 * is gone after a call.
 */
const letManagersDelete = (may: boolean) =>
  staff.rows(null, `update business_settings set role_prefs = $1 where business_id = 'demo'`, [
    { Manager: { events: { delete: may } } },
  ])
afterAll(() => staff.db.close())
beforeEach(async () => {
  // Both tables are emptied, since a series has a row of its own in app.event_series beside its
  // events, and some tests count those rows.
  await staff.db.exec('delete from events; delete from app.event_series')
  await letManagersDelete(true)
})

const event = { title: 'Meeting', event_type: 'Meeting', event_date: '2026-03-02', end_date: '2026-03-02' }
// March 2, 2026 is a Monday.
const mondays = { freq: 'weekly', interval: 1, weekdays: [1], until: '2026-03-30' }

/**
 * The fields are spread over the base event, so a save that leaves out the date sends March 2,
 * even for an event with another id. That is why changes to later dates spread on(...) in.
 */
const save = (fields: object, scope = 'one') =>
  staff.value(staff.who('manager'), 'select event_save($1, $2)', [{ ...event, ...fields }, scope])

const on = (day: string) => ({ event_date: day, end_date: day })

/**
 * Deletes as the owner, so it works also in tests that have taken the right from managers.
 */
const remove = async (day: string, scope = 'one') =>
  staff.value(staff.who('owner'), 'select event_delete($1, $2)', [await idOn(day), scope])

interface Stored {
  id: string
  day: string
  title: string
  until: string | null
  weekdays: number[] | null
  series: string | null
}
/**
 * Days are read as month and day without the year, but sorted by the full date. Two events on the
 * same day of different years look alike here, and idOn takes the earlier one.
 */
const stored = () =>
  staff.rows<Stored>(
    null,
    `select id, to_char(event_date, 'MM-DD') as day, title, repeat_rule ->> 'until' as until,
      repeat_rule -> 'weekdays' as weekdays, series_id as series from events order by event_date`,
  )
const days = async () => (await stored()).map((row) => row.day)
const idOn = async (day: string) => (await stored()).find((row) => row.day === day)?.id

describe('laying out a series', () => {
  // March 3, 2026 is a Tuesday, so the weekly series starts on Friday the 6th and not on the day
  // given. The monthly one falls back to February 28 and returns to the 31st in March: the day
  // wanted is kept, not the last one used.
  it.each([
    ['daily', { freq: 'daily', until: '2026-03-04' }, '2026-03-02', ['03-02', '03-03', '03-04']],
    [
      'weekly from a day that is not among them',
      { ...mondays, weekdays: [5, 1], until: '2026-03-13' },
      '2026-03-03',
      ['03-06', '03-09', '03-13'],
    ],
    [
      'monthly on the 31st, or the last day of shorter months',
      { freq: 'monthly', until: '2026-06-30' },
      '2026-01-31',
      ['01-31', '02-28', '03-31', '04-30', '05-31', '06-30'],
    ],
  ])('%s', async (_, repeat_rule, event_date, expected) => {
    await save({ repeat_rule, event_date, end_date: event_date })
    expect(await days()).toEqual(expected)
    expect(new Set((await stored()).map((row) => row.series)).size).toBe(1)
  })

  it('refuses a rule without any date, and leaves the event as it was', async () => {
    await save({})
    // Weekday 0 is Sunday, and none lies between Monday the 2nd and Wednesday the 4th.
    const only = { ...mondays, weekdays: [0], until: '2026-03-04' }
    await expect(save({ id: await idOn('03-02'), repeat_rule: only })).rejects.toThrow('No date matches this repeat.')
    expect(await days()).toEqual(['03-02'])
  })

  it('makes one event of a request that arrives twice, and deletes it as calmly', async () => {
    const id = 'e0000000-0000-4000-8000-000000000001'
    // The client picks new_id before it sends, so the second request can be known as the same one.
    // The second delete below finds nothing and must still succeed.
    for (const _ of [1, 2]) await save({ title: 'Once', new_id: id, repeat_rule: null })
    expect(await staff.rows(null, `select id from events where title = 'Once'`)).toEqual([{ id }])
    for (const _ of [1, 2]) await staff.value(staff.who('owner'), 'select event_delete($1, $2)', [id, 'one'])
  })

  it('lays an endless series out two years ahead', async () => {
    await save({ repeat_rule: { freq: 'monthly', until: null } })
    // Two years of months make at least 24 dates. The exact number is left open.
    expect((await days()).length).toBeGreaterThanOrEqual(24)
  })
})

describe('changing a series', () => {
  // Runs after the outer beforeEach has emptied the tables, so each test here starts from the same
  // five Mondays.
  beforeEach(() => save({ repeat_rule: mondays }))

  it('moves a date and those after it away from the series, with their weekday and end', async () => {
    const id = await idOn('03-16')
    const change = { id, title: 'Later', event_date: '2026-03-17', end_date: '2026-03-18' }
    // Moving March 16 to the 17th shifts the rest by a day: Monday becomes Tuesday and the end
    // goes from the 30th to the 31st. The dates before it stay as a series that now ends on the
    // 15th, the day before the cut.
    await save(change, 'following')
    // The answer may have been lost: the same change again does nothing more.
    await save(change, 'following')
    expect((await stored()).map((row) => [row.day, row.title, row.until, row.weekdays])).toEqual([
      ['03-02', 'Meeting', '2026-03-15', [1]],
      ['03-09', 'Meeting', '2026-03-15', [1]],
      ['03-17', 'Later', '2026-03-31', [2]],
      ['03-24', 'Later', '2026-03-31', [2]],
      ['03-31', 'Later', '2026-03-31', [2]],
    ])
    // The event now lasts until the day after its start. The three moved dates have that length
    // and the two earlier ones do not.
    expect(await staff.value(null, 'select count(*)::int from events where end_date = event_date + 1')).toBe(3)
  })

  it('moves the weekdays too when the end changes with the date', async () => {
    // The rule still says Monday while the date moves two days back to a Saturday. The weekday
    // follows to 6, but the end is taken as sent, so April 4 is the last date and April 11 falls
    // outside.
    const repeat_rule = { ...mondays, until: '2026-04-08' }
    const change = { id: await idOn('03-16'), ...on('2026-03-14'), repeat_rule }
    await save(change, 'all')
    // The event already stands on March 14 now, so the repeat must not move the series by two more
    // days, nor turn it back to the Mondays that the rule names.
    await save(change, 'all')
    expect(await days()).toEqual(['02-28', '03-07', '03-14', '03-21', '03-28', '04-04'])
    expect((await stored())[0]).toMatchObject({ weekdays: [6], until: '2026-04-08' })
  })

  it('keeps what is special about single dates', async () => {
    // One date gets a title and a day of its own and another is deleted. Both facts must outlast
    // the two changes to the whole series below.
    await save({ id: await idOn('03-09'), title: 'Special', ...on('2026-03-10') })
    await remove('03-23')
    const titles = async () => (await stored()).map((row) => `${row.day} ${row.title}`)

    // A longer series, with another text.
    const repeat_rule = { ...mondays, until: '2026-04-13' }
    await save({ id: await idOn('03-16'), ...on('2026-03-16'), notes: 'Bring keys', repeat_rule }, 'all')
    const longer = [
      '03-02 Meeting',
      '03-10 Special',
      '03-16 Meeting',
      '03-30 Meeting',
      '04-06 Meeting',
      '04-13 Meeting',
    ]
    expect(await titles()).toEqual(longer)
    // Six events, so the special one gets the notes as well. It keeps only what was changed on it,
    // the title and the day.
    expect(await staff.value(null, `select count(*)::int from events where notes = 'Bring keys'`)).toBe(6)

    // One more weekday, and an earlier end.
    const twice = { ...mondays, weekdays: [1, 4], until: '2026-03-26' }
    await save({ id: await idOn('03-16'), ...on('2026-03-16'), notes: 'Bring keys', repeat_rule: twice }, 'all')
    const more = ['03-02 Meeting', '03-05 Meeting', '03-10 Special', '03-12 Meeting', '03-16 Meeting', '03-19 Meeting']
    expect(await titles()).toEqual([...more, '03-26 Meeting'])
  })

  it('can be made as long again after its last dates were deleted', async () => {
    const longer = { id: await idOn('03-02'), repeat_rule: { ...mondays, until: '2026-04-06' } }
    await save(longer, 'all')
    // Deleting with following ends the series earlier and does not mark single dates as deleted. A
    // longer end therefore brings March 23 back, unlike in the test above.
    await remove('03-23', 'following')
    await save(longer, 'all')
    expect(await days()).toEqual(['03-02', '03-09', '03-16', '03-23', '03-30', '04-06'])
  })

  it('keeps the edited event when its own day is no longer among the weekdays', async () => {
    const id = await idOn('03-16')
    // March 16 is a Monday and the rule now wants Wednesdays. The edited event moves on to March
    // 18, the next match, and keeps its id, so links to it still hold.
    await save({ id, ...on('2026-03-16'), repeat_rule: { ...mondays, weekdays: [3] } }, 'following')
    expect(await days()).toEqual(['03-02', '03-09', '03-18', '03-25'])
    expect(await idOn('03-18')).toBe(id)
  })

  it('begins a new series from this date on with a new rule', async () => {
    const id = await idOn('03-16')
    const change = {
      id,
      event_date: '2026-03-16',
      end_date: '2026-03-16',
      repeat_rule: { ...mondays, weekdays: [1, 3], until: '2026-03-23' },
    }
    await save(change, 'following')
    // The answer may have been lost: the same change again does nothing more.
    await save(change, 'following')
    const rows = await stored()
    expect(rows.map((row) => [row.day, row.until])).toEqual([
      ['03-02', '2026-03-15'],
      ['03-09', '2026-03-15'],
      ['03-16', '2026-03-23'],
      ['03-18', '2026-03-23'],
      ['03-23', '2026-03-23'],
    ])
    // The edited event keeps its id and leads the new series, while the dates before it stay in
    // the old one under another series id.
    expect(rows[2]?.id).toBe(id)
    expect(rows[1]?.series).not.toBe(rows[2]?.series)
  })

  it('lays the whole series out again from its first date', async () => {
    const id = await idOn('03-16')
    const until = '2026-03-16'
    // The edit is made on March 16, but the daily rule counts from the first date of the series:
    // March 2 to 16 makes 15 days.
    await save({ id, event_date: '2026-03-16', end_date: '2026-03-16', repeat_rule: { freq: 'daily', until } }, 'all')
    expect(await days()).toHaveLength(15)
    expect(await idOn('03-16')).toBe(id)
  })

  it.each([
    ['following', ['03-02', '03-09', '03-16']],
    ['all', ['03-16']],
  ])('stops repeating for %s', async (scope, left) => {
    // A null rule stops the repeating. The edited event stays as a single one without a series;
    // with following the earlier dates stay too, with all they go.
    await save({ id: await idOn('03-16'), event_date: '2026-03-16', end_date: null, repeat_rule: null }, scope)
    const rows = await stored()
    expect(rows.map((row) => row.day)).toEqual(left)
    expect(rows.at(-1)).toMatchObject({ series: null, until: null })
  })

  it.each([
    ['one', ['03-02', '03-09', '03-23', '03-30'], '2026-03-30'],
    ['following', ['03-02', '03-09'], '2026-03-15'],
    ['all', [], undefined],
  ])('deletes %s', async (scope, left, until) => {
    // The manager is refused first, for each of the three scopes. Then the owner's delete of the
    // same date shows what the scope removes.
    await letManagersDelete(false)
    const id = await idOn('03-16')
    await expect(staff.value(staff.who('manager'), 'select event_delete($1, $2)', [id, scope])).rejects.toThrow(
      'You may not do this.',
    )
    await remove('03-16', scope)
    expect(await days()).toEqual(left)
    expect((await stored())[0]?.until).toBe(until)
    const series = await staff.value(null, 'select count(*)::int from app.event_series')
    // The series row goes with its last event, so 0 is expected only when all dates were deleted.
    expect(series).toBe(left.length ? 1 : 0)
  })
})

describe('an edit writes only what was changed', () => {
  // Here the request holds only the fields that were changed, under changes, where save sends the
  // whole event. The server can then leave alone what somebody else wrote in the meantime.
  const edit = async (day: string, changes: object, scope = 'one') =>
    staff.value(staff.who('manager'), 'select event_save($1, $2)', [{ id: await idOn(day), changes }, scope])
  const all = () =>
    staff.rows<Record<string, unknown>>(
      null,
      `select to_char(event_date, 'MM-DD') || ' to ' || to_char(end_date, 'MM-DD') as days, title, notes, tags,
        employee_ids as people, event_time as time from events order by event_date`,
    )
  // What an untouched date looks like. Expected rows spread it and name only what differs.
  const whole = { title: 'Meeting', notes: null, tags: ['a'], people: [EMPLOYEE.tech], time: '9:00 AM' }

  beforeEach(() =>
    save({
      tags: ['a'],
      employee_ids: [EMPLOYEE.tech],
      event_time: '9:00 AM',
      end_time: '9:30 AM',
      repeat_rule: mondays,
    }),
  )

  it('of one date and of all of them, whatever others changed since', async () => {
    // Here days is the length beyond the first day: 1 makes the event run from March 9 to 10.
    // Lists travel as added and removed entries, not as a new list.
    await edit('03-09', { title: 'Special', days: 1, tags: { added: ['b'], removed: [] } })
    await edit('03-23', { employee_ids: { added: [EMPLOYEE.manager], removed: [EMPLOYEE.tech] } })
    const toAll = {
      notes: 'Keys',
      tags: { added: ['c', 'b'], removed: ['a'] },
      employee_ids: { added: [], removed: [] },
    }
    // On March 9 the tags are a and b: a goes, c is added and b is there already, which leaves b,
    // c. The other dates get c, b. The second round must add nothing twice. The two empty lists
    // for people leave the change of March 23 alone.
    for (const _ of [1, 2]) await edit('03-02', toAll, 'all')
    expect(await all()).toEqual([
      { ...whole, days: '03-02 to 03-02', notes: 'Keys', tags: ['c', 'b'] },
      { ...whole, days: '03-09 to 03-10', notes: 'Keys', tags: ['b', 'c'], title: 'Special' },
      { ...whole, days: '03-16 to 03-16', notes: 'Keys', tags: ['c', 'b'] },
      { ...whole, days: '03-23 to 03-23', notes: 'Keys', tags: ['c', 'b'], people: [EMPLOYEE.manager] },
      { ...whole, days: '03-30 to 03-30', notes: 'Keys', tags: ['c', 'b'] },
    ])
  })

  it('and dates that are laid out later have it, too', async () => {
    await edit('03-16', { days: 1, tags: { added: ['b'], removed: [] } }, 'all')
    await edit('03-16', { repeat_until: '2026-04-06' }, 'all')
    // April 6 did not exist when the length and the tag were set for all dates. It must take both
    // from the series.
    expect((await all()).at(-1)).toEqual({ ...whole, days: '04-06 to 04-07', tags: ['a', 'b'] })
  })

  it.each(['following', 'all'])('and %s can be put back after a lost answer', async (scope) => {
    const before = await all()
    await edit('03-16', { event_date: '2026-03-18', title: 'Wrong', days: 2, repeat_until: '2026-05-01' }, scope)
    // The second edit states the right values outright and is sent for the event on its wrong day,
    // March 18. Moving it back by two days has to bring the weekday and the other dates back as
    // well.
    const right = { event_date: '2026-03-16', title: 'Meeting', days: 0, repeat_until: '2026-03-30' }
    await edit('03-18', right, scope)
    // The rows compared hold dates, texts, tags, people and time, but no series id, so a series
    // split by following does not show here.
    expect(await all()).toEqual(before)
  })

  it('and one part of the rule leaves the other as it is', async () => {
    await edit('03-02', { repeats: { freq: 'weekly', weekdays: [1, 4] } }, 'all')
    // Only the end is sent, and the Thursdays set one step before remain: March 2, 5, 9 and 12.
    // With both parts null the repeating stops and only the edited date is left.
    await edit('03-02', { repeat_until: '2026-03-12' }, 'all')
    expect(await days()).toEqual(['03-02', '03-05', '03-09', '03-12'])
    await edit('03-05', { repeats: null, repeat_until: null }, 'all')
    expect(await days()).toEqual(['03-05'])
  })
})

it('takes a new event as it was put right after a lost answer', async () => {
  const new_id = 'e0000000-0000-4000-8000-000000000002'
  await save({ new_id, title: 'Wrong', repeat_rule: mondays })
  // The same new_id arrives with another title and day and without a rule. It replaces the whole
  // series that the first request made and leaves one event outside any series.
  await save({ new_id, title: 'Right', ...on('2026-03-03') })
  expect((await stored()).map((row) => [row.id, row.day, row.title, row.series])).toEqual([
    [new_id, '03-03', 'Right', null],
  ])
})

it('gives a repeated request to repeat an event no second effect', async () => {
  await save({})
  // The id is read once, before the loop. The first save moves the event to Wednesday March 4, so
  // looking it up by March 2 again would find nothing.
  const change = { id: await idOn('03-02'), repeat_rule: { ...mondays, weekdays: [3] } }
  for (const _ of [1, 2]) await save(change)
  expect(await days()).toEqual(['03-04', '03-11', '03-18', '03-25'])
})

// The columns are the first date, the new day for the March event, the dates expected and the new
// end. The end moves along with the dates: in the last case March 30 becomes April 1, so each date
// slips into the next month and July 30 becomes August 1.
it.each([
  [
    'to a later day',
    '2026-01-30',
    '2026-03-31',
    ['01-31', '02-28', '03-31', '04-30', '05-31', '06-30', '07-31'],
    '2026-07-31',
  ],
  [
    'to a day that every month has',
    '2026-01-31',
    '2026-03-15',
    ['01-15', '02-15', '03-15', '04-15', '05-15', '06-15', '07-15'],
    '2026-07-15',
  ],
  [
    'into the next month',
    '2026-01-30',
    '2026-04-01',
    ['02-01', '03-01', '04-01', '05-01', '06-01', '07-01', '08-01'],
    '2026-08-01',
  ],
])('moves a monthly series %s', async (_, first, to, expected, until) => {
  // The end is the same day in July, seven dates in all. The line below it turns 2026-01-30 into
  // 03-30, the key of the March event.
  await save({ ...on(first), repeat_rule: { freq: 'monthly', until: first.replace('-01-', '-07-') } })
  const id = await idOn(first.replace('2026-01', '03'))
  await save({ id, ...on(to) }, 'all')
  expect(await days()).toEqual(expected)
  expect((await stored())[0]?.until).toBe(until)
  expect(await idOn(to.slice(5))).toBe(id)
})

it('goes on with every month after a monthly series was moved from a short one', async () => {
  await save({ ...on('2026-01-31'), repeat_rule: { freq: 'monthly', until: null } })
  // Puts the series in the state of one laid out only to March 30. The date of March 31 is not
  // there yet, and the table must say so too.
  await staff.db.exec(
    `update app.event_series set laid_to = '2026-03-30'; delete from events where event_date > '2026-03-30'`,
  )
  // The event of February 28 stands for the 31st in a short month. After the move March 15 is due,
  // which lies before the old mark of March 30, and it must not be skipped.
  await save({ id: await idOn('02-28'), ...on('2026-02-15') }, 'all')
  await staff.value(staff.who('owner'), 'select events_extend()')
  expect((await days()).slice(0, 4)).toEqual(['01-15', '02-15', '03-15', '04-15'])
})

it('moves a monthly series without bringing deleted dates back', async () => {
  await save({ ...on('2026-01-10'), repeat_rule: { freq: 'monthly', until: '2026-06-10' } })
  await remove('03-10')
  await save({ id: await idOn('05-10'), ...on('2026-05-12') })
  // Ten days later for this date and those after it: April 10 becomes the 20th, and May 12, moved
  // by hand, becomes the 22nd. March stays out, as its date was deleted.
  await save({ id: await idOn('02-10'), ...on('2026-02-20') }, 'following')
  expect(await days()).toEqual(['01-10', '02-20', '04-20', '05-22', '06-20'])
})

describe('a series without an end', () => {
  const extend = (who: Parameters<Staff['who']>[0] = 'tech', business = 'demo') =>
    staff.value<number>(staff.who(who, business), 'select events_extend()')
  // Days are counted from the business's own today in the database, so the results do not depend
  // on when or where the test runs.
  const ahead = () =>
    staff.rows<{ day: number; title: string }>(
      null,
      `select event_date - app.today('demo') as day, title from events order by event_date`,
    )

  it('goes on before its dates run out, and brings no deleted one back', async () => {
    const today = await staff.value<string>(null, `select app.today('demo')::text`)
    const customer_id = await staff.value(null, `insert into customers (business_id) values ('demo') returning id`)
    // The event names a customer who is deleted two lines on. Later dates are laid out from what
    // the series holds, and that must work with the customer gone.
    await save({ ...on(today), event_type: 'Consultation', customer_id, repeat_rule: { freq: 'daily' } })
    expect(await extend()).toBe(0)
    await staff.value(null, 'delete from customers where id = $1', [customer_id])

    // As it stands long after it was made.
    await staff.db.exec(`delete from events where event_date > app.today('demo') + 5;
      update app.event_series set laid_to = app.today('demo') + 5`)
    const ids = await staff.rows<{ id: string }>(null, 'select id from events order by event_date')
    await save({ id: ids[4]?.id, title: 'Special', ...on(addDays(today, 4)) })
    // Day 5 is the last one laid out. If the next run went on from the last event still there, it
    // would bring this day back.
    for (const at of [2, 5]) await staff.value(staff.who('owner'), 'select event_delete($1, $2)', [ids[at]?.id, 'one'])

    expect(await extend('harborOwner', 'harbor')).toBe(0)
    // A daily series laid out two years ahead adds more than 700 days. Another business's call
    // adds none of them, and a second call of the same one finds nothing left to do.
    expect(await extend()).toBeGreaterThan(700)
    expect(await extend()).toBe(0)
    const rows = await ahead()
    expect(rows.slice(0, 6).map(({ day, title }) => `${day} ${title}`)).toEqual([
      '0 Meeting',
      '1 Meeting',
      '3 Meeting',
      '4 Special',
      '6 Meeting',
      '7 Meeting',
    ])
    // As many different days as rows, so no day was laid out twice where old and new dates meet.
    expect(new Set(rows.map(({ day }) => day)).size).toBe(rows.length)
  })

  it('stays ended where somebody ended it', async () => {
    const today = await staff.value<string>(null, `select app.today('demo')::text`)
    await save({ ...on(today), repeat_rule: { freq: 'daily' } })
    const [, , third] = await staff.rows<{ id: string }>(null, 'select id from events order by event_date')
    await staff.value(staff.who('owner'), 'select event_delete($1, $2)', [third?.id, 'following'])
    // The mark is set back to tomorrow, so the series looks due for more dates. That it ended
    // there has to be what stops the run, and only today and tomorrow remain.
    await staff.db.exec(`update app.event_series set laid_to = app.today('demo') + 1`)
    expect(await extend()).toBe(0)
    expect(await ahead()).toHaveLength(2)
  })
})

it('adds dates to a series whose rows were put there without it', async () => {
  // The rows carry a rule and a series id but have no row in app.event_series. February 3 does not
  // fit the monthly rule.
  await staff.db.exec(`insert into events (business_id, title, event_type, event_date, end_date, repeat_rule, series_id)
    select 'demo', 'Old', 'Meeting', day, day, '{"freq": "monthly", "interval": 1, "until": "2026-03-31"}', '${seedId(99, 2)}'
    from unnest('{2026-01-31, 2026-02-03, 2026-03-31}'::date[]) day`)
  const repeat_rule = { freq: 'monthly', until: '2026-06-30' }
  await save({ id: await idOn('01-31'), title: 'Old', ...on('2026-01-31'), repeat_rule }, 'all')
  // Dates are added only after the last one there, March 31. February 28 is not filled in, and the
  // odd February 3 stays as it is.
  expect((await stored()).map((row) => `${row.day} ${row.title}`)).toEqual([
    '01-31 Old',
    '02-03 Old',
    '03-31 Old',
    '04-30 Old',
    '05-31 Old',
    '06-30 Old',
  ])
})

it('takes nobody and nothing from another business, and no writer without the right', async () => {
  await expect(save({ employee_ids: [EMPLOYEE.harborOwner] })).rejects.toThrow('Not found.')
  await expect(save({ id: seedId(99, 1) })).rejects.toThrow('This event does not exist any more.')
  // The business sent in the fields has no effect: the event belongs to the business of the person
  // who saves. So the delete from the other business changes nothing, and raises no error either.
  await save({ employee_ids: [EMPLOYEE.tech], business_id: 'harbor' })
  const id = await idOn('03-02')
  await staff.value(staff.who('harborOwner', 'harbor'), 'select event_delete($1, $2)', [id, 'one'])
  expect(await idOn('03-02')).toBe(id)
  await expect(staff.value(staff.who('tech'), 'select event_save($1, $2)', [event, 'one'])).rejects.toThrow(
    'You may not do this.',
  )
})

it('replaces an event that is sent again for its maker, and nobody else’s', async () => {
  const new_id = seedId(99, 2)
  const again = (name: 'owner' | 'manager') =>
    staff.value(staff.who(name), 'select event_save($1, $2)', [{ ...event, new_id, title: name }, 'one'])
  await save({ new_id, repeat_rule: mondays })
  // Sending the id again without a rule replaces the series of five by one event. The owner's
  // request with that id takes effect too. Once managers may not delete, the manager's is refused
  // and the owner's version stays.
  await again('manager')
  expect(await stored()).toMatchObject([{ title: 'manager' }])
  await again('owner')
  await letManagersDelete(false)
  await expect(again('manager')).rejects.toThrow('You may not do this.')
  expect(await stored()).toMatchObject([{ title: 'owner' }])
})

it('ends no series earlier for whoever may not delete events', async () => {
  await letManagersDelete(false)
  await save({ repeat_rule: mondays })
  const edited = { id: await idOn('03-16'), ...on('2026-03-16') }
  // Both rules would remove dates: null ends the series at March 16, and an end on March 17 drops
  // the 23rd and the 30th. Each needs the right to delete. The longer end below removes nothing,
  // so it passes.
  for (const repeat_rule of [null, { ...mondays, until: '2026-03-17' }]) {
    await expect(save({ ...edited, repeat_rule }, 'following')).rejects.toThrow('You may not do this.')
  }
  await save({ ...edited, repeat_rule: { ...mondays, until: '2026-04-06' } }, 'all')
  expect(await days()).toEqual(['03-02', '03-09', '03-16', '03-23', '03-30', '04-06'])
})

it('lays out no centuries, by whatever way a series would come to them', async () => {
  const daily = { freq: 'daily', interval: 1, until: null }
  const rome = on('0226-03-02')
  // Returns the promise of the check, so a caller has to await it, or a failure would go
  // unnoticed.
  const refused = (fields: object, scope?: string) =>
    expect(save(fields, scope)).rejects.toThrow('The dates of a repeating event can lie at most 20 years apart.')
  await refused({ ...rome, repeat_rule: daily })
  // A single event may lie as far back as it likes. Only a rule on it is refused, as that would
  // fill all the days since.
  await save(rome)
  await refused({ id: await idOn('03-02'), ...rome, repeat_rule: daily })

  await staff.db.exec('delete from events')
  await save({ repeat_rule: mondays })
  const id = await idOn('03-09')
  await save({ id, ...on('3000-03-09') })
  // The event stands alone in the year 3000, and moving it back for all would shift the other
  // dates by the same centuries. The next attempt takes the other way, with a single date in the
  // year 226 as the start of a new layout.
  await refused({ id, ...on('2026-03-09') }, 'all')
  await save({ id, ...rome })
  await refused({ id, ...rome, repeat_rule: { ...mondays, weekdays: [2] } }, 'all')
  // All five dates are still there, so the refused changes left nothing half done.
  expect(await stored()).toHaveLength(5)
})

it('moves the main shop in one step', async () => {
  const [first, second] = await staff.rows<{ id: string }>(
    null,
    `insert into shops (business_id, name, address, is_main) values ('demo', 'A', '', true), ('demo', 'B', '', false) returning id`,
  )
  await staff.value(staff.who('manager'), 'select shop_set_main($1)', [second?.id])
  // Only the second shop may come back, so the first lost the mark in the same call. The owner of
  // another business cannot move it.
  expect(await staff.rows(null, 'select id from shops where is_main')).toEqual([second])
  await expect(
    staff.value(staff.who('harborOwner', 'harbor'), 'select shop_set_main($1)', [first?.id]),
  ).rejects.toThrow('Not found.')
})
