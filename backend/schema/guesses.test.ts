/*
 * Tests how the database ends shifts, lunches and work on jobs, when it marks such an end as a
 * guess, and which shifts it refuses. The clock is fixed, and times are written as hours from
 * today's midnight, so expected lengths are plain sums. Rows are mostly put in place directly,
 * then a person's action runs through `Staff`, and the stored result is read back. Shifts, breaks
 * and drives are emptied before each test, but jobs, employees and settings stay, so a test that
 * changes those has to put them back.
 */
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { EMPLOYEE, seedId } from '../seed/ids.ts'
import { Staff } from './staff.ts'

let staff: Staff
beforeAll(async () => {
  vi.setSystemTime('2026-06-10T10:00-04:00')
  staff = await Staff.open()
})
afterAll(() => staff.db.close())
// Clears only what hangs on shifts. Jobs and their work sessions pile up over the tests, which is
// why later queries filter by job.
beforeEach(() => staff.db.exec('delete from drive_legs; delete from time_breaks; delete from time_entries'))

/** A moment of the business's clock, so many hours after the last midnight. It is always 10 AM here. */
const at = (hours: number) => `((app.today('demo') + interval '${hours} hours') at time zone app.tz('demo'))`
/**
 * Leaves `clock_out` empty, so the shift is still running. Negative hours reach into earlier days:
 * -5 is 7 PM yesterday.
 */
const clockIn = (hours: number, who: keyof typeof EMPLOYEE = 'tech') =>
  staff.db.exec(
    `insert into time_entries (business_id, employee_id, clock_in) values ('demo', '${EMPLOYEE[who]}', ${at(hours)})`,
  )
/**
 * Sorted by start, which lets tests pick a shift by its place. Hours are rounded to whole ones and
 * are null while a shift runs.
 */
const shifts = () =>
  staff.rows(
    null,
    `select id, estimated, approved_at, ended_with, round(extract(epoch from clock_out - clock_in) / 3600)::int as hours from time_entries order by clock_in`,
  )

// Each row gives the start, the time of a drive if there was one, and whether the end counts as a
// guess. A drive at 4.9, just before 5 AM, still proves work in the night, while one at 9 belongs
// to the new day and proves nothing about yesterday's shift.
it.each([
  ['a night on which nothing was done', -5, null, true],
  ['one with work until the morning', -5, 4.9, false],
  ['one after which the next day’s work had begun', -5, 9, true],
  ['a short one', 6, null, false],
  ['a long day', 1, null, false],
])('a tap ends %s; whether it was guessed: %o, %o, %o', async (_, begun, drive, estimated) => {
  await clockIn(begun)
  if (drive !== null) {
    await staff.db.exec(`insert into drive_legs (business_id, employee_id, kind, day, sent_at)
      values ('demo', '${EMPLOYEE.tech}', 'omw', app.today('demo'), ${at(drive)})`)
  }
  // Somebody had approved it, and opened it once more.
  await staff.db.exec('update time_entries set approved_at = now()')
  expect(await staff.value(staff.who('tech'), 'select clock_toggle()')).toEqual({ on: false, stale_closed: false })
  const [shift] = await shifts()
  // The end is the moment of the tap even where it is a guess: begun at -5, the shift counts 10 +
  // 5 = 15 hours. Ending it also takes back the approval.
  expect(shift).toMatchObject({ estimated, approved_at: null, hours: 10 - begun })
})

it('a shift ends with the person’s access, and with the tracking of hours; somebody looks at both', async () => {
  await clockIn(7)
  // 40 hours before midnight is 8 AM two days ago, so this shift was left behind, unlike the one
  // of this morning.
  await clockIn(-40, 'tech2')
  await staff.rows(
    null,
    `insert into jobs (business_id, status, assigned_to, assigned_employee_ids)
      values ('demo', 'In Progress', $1, array[$1::uuid])`,
    [EMPLOYEE.tech],
  )
  const setActive = 'update employees set is_active = $2 where id = $1'
  for (const who of [EMPLOYEE.tech, EMPLOYEE.tech2]) await staff.rows(staff.who('owner'), setActive, [who, false])
  // No session was inserted here; it came with the job in progress. The query has no filter, so
  // this test has to run before those below that leave sessions of their own.
  expect(await staff.rows(null, 'select ended_at is not null as ended, estimated from job_work_sessions')).toEqual([
    { ended: true, estimated: true },
  ])
  // The older shift comes first. It gets its own start as its end and so counts 0 hours, while
  // this morning's runs from 7 to 10 and counts 3.
  const [leftBehind, now] = await shifts()
  expect([leftBehind, now]).toMatchObject([
    { hours: 0, ended_with: null },
    { hours: 3, estimated: true, ended_with: 'access' },
  ])
  // Employees aren't reset between tests, and later ones act as these two.
  for (const who of [EMPLOYEE.tech, EMPLOYEE.tech2]) await staff.rows(null, setActive, [who, true])

  await clockIn(8, 'manager')
  const track = (on: boolean) =>
    staff.rows(staff.who('owner'), `update business_settings set team_prefs = $1 where business_id = 'demo'`, [
      { track_hours: on },
    ])
  await track(false)
  // The manager began at 8, later than the other two, so this shift is the last one.
  expect((await shifts()).at(-1)).toMatchObject({ hours: 2, estimated: true, ended_with: 'tracking' })
  // Their phone was opened before.
  await expect(staff.value(staff.who('manager'), 'select clock_toggle()')).rejects.toThrow('no longer tracked')
  await track(true)
})

it('a lunch that nobody ended lasts as long as its shift, also after that was corrected', async () => {
  await clockIn(6)
  const tech = staff.who('tech')
  await staff.value(tech, 'select lunch_toggle()')
  // The lunch began at the fixed now, 10 AM, and would last no time at all. Moved to 9, it gets 60
  // minutes when the shift ends at 10.
  await staff.db.exec(`update time_breaks set start_at = ${at(9)}`)
  await staff.value(tech, 'select clock_toggle()')
  const lunch = () =>
    staff.value(null, 'select round(extract(epoch from end_at - start_at) / 60)::int as minutes from time_breaks')
  expect(await lunch()).toBe(60)
  // As a shift that was left behind.
  await staff.db.exec('update time_entries set clock_out = clock_in')
  // The shift now ends at 6, before the lunch began at 9. The lunch shrinks to nothing rather than
  // to a negative length.
  expect(await lunch()).toBe(0)
  await staff.rows(staff.who('manager'), `update time_entries set clock_out = ${at(9.5)}`)
  expect(await lunch()).toBe(30)
})

it('refuses a second shift at the same time and names the first, but lets people mend what overlapped before', async () => {
  const manager = staff.who('manager')
  const add = (id: string, from: string, to: string) =>
    staff.rows(
      manager,
      `insert into time_entries (id, business_id, employee_id, clock_in, clock_out) values ($1, 'demo', $2, $3, $4)`,
      [id, EMPLOYEE.tech, `2026-01-05 ${from} EST`, `2026-01-05 ${to} EST`],
    )
  const [first, second] = [seedId(99, 41), seedId(99, 42)]
  await add(first, '8:00', '16:30')
  await expect(add(second, '16:00', '18:00')).rejects.toThrow(
    'This person has a shift at that time: Mon, Jan 5, 8:00 AM – 4:30 PM.',
  )
  // Touching is no overlap: a shift may begin at the very minute at which the one before ends.
  await add(second, '16:30', '18:00')
  const start = (time: string) =>
    staff.rows(manager, 'update time_entries set clock_in = $2 where id = $1', [second, `2026-01-05 ${time} EST`])
  await expect(start('16:00')).rejects.toThrow('has a shift at that time')
  // Puts an overlap of 90 minutes in place without acting as a person. The start at 16:00 that was
  // refused a moment ago is then accepted, because it shrinks the overlap to 30 minutes.
  await staff.rows(null, `update time_entries set clock_in = '2026-01-05 15:00 EST' where id = $1`, [second])
  await start('16:00')
  // Noon also lies within the first shift, yet the answer is about permission and tells nothing of
  // that shift.
  await expect(
    staff.rows(staff.who('tech2'), 'insert into time_entries (employee_id, clock_in) values ($1, $2)', [
      EMPLOYEE.tech,
      '2026-01-05 12:00 EST',
    ]),
  ).rejects.toThrow('You may not do this.')
})

it('a shift that still goes on is added without a clock-out, and nobody gets another one until then', async () => {
  const add = (from: number, to: number | null, who: 'tech' | 'tech2' = 'tech') =>
    staff.rows(
      staff.who('manager'),
      `insert into time_entries (business_id, employee_id, clock_in, clock_out)
        values ('demo', $1, ${at(from)}, ${to === null ? 'null' : at(to)})`,
      [EMPLOYEE[who]],
    )
  await expect(add(8, 17)).rejects.toThrow("A shift can't lie ahead.")
  await add(8, null)
  // A running shift has no end that a later one could come after, so 11 AM collides although it is
  // only 10. This answer wins over the one about lying ahead, which `tech2`, who has no shift,
  // gets for the same hour.
  await expect(add(11, 17)).rejects.toThrow(/has a shift at that time: .* 8:00 AM – now/)
  await expect(add(11, null, 'tech2')).rejects.toThrow("A shift can't lie ahead.")
})

it('approves no shift without an end after its start', async () => {
  const manager = staff.who('manager')
  const eleven = '2026-01-05 11:00 EST'
  // Start and end are the same moment, as in a shift that was left behind. Such a row may be
  // stored but not approved.
  const id = await staff.value(
    null,
    `insert into time_entries (business_id, employee_id, clock_in, clock_out, estimated)
      values ('demo', $1, $2, $2, true) returning id`,
    [EMPLOYEE.tech, eleven],
  )
  await expect(staff.value(manager, 'select shift_approve($1)', [id])).rejects.toThrow('has to be after the clock-in')
  await expect(
    staff.value(manager, 'select shift_estimate_save($1, $2, $2)', [EMPLOYEE.tech2, eleven]),
  ).rejects.toThrow('has to be after the clock-in')
})

// Every job is planned for 9 AM two days ago, which is -48 + 9. An end at 4 AM still belongs to
// the day before, one at 8 AM does not. 1440 + 240 minutes reach from 9 AM to 1 PM on the second
// day, so only an end on the third is a guess. 15 * 60 minutes end exactly at midnight, which
// doesn't make the next day a planned one.
it.each([
  ['for two hours, two hours later', 120, -48 + 9, -48 + 11, false],
  ['for two hours, in the same night', 120, -48 + 9, -24 + 4, false],
  ['for two hours, the next morning', 120, -48 + 9, -24 + 8, true],
  ['for two hours, but begun a day late', 120, -24 + 9, -24 + 11, false],
  ['for two days, on the second', 1440 + 240, -48 + 9, -24 + 15, false],
  ['for two days, on the third', 1440 + 240, -48 + 9, 9, true],
  ['until midnight, the next morning', 15 * 60, -48 + 9, -24 + 8, true],
  ['until midnight, but begun after it, the next evening', 15 * 60, -24 + 0.5, -24 + 22, true],
])('work on a job planned %s: its end is a guess: %o, %o, %o, %o', async (_, minutes, begun, ended, estimated) => {
  const job = await staff.value(
    null,
    `insert into jobs (business_id, status, assigned_to, assigned_employee_ids, service_date, service_time, planned_minutes)
      values ('demo', 'Confirmed', $1, array[$1::uuid], app.today('demo') - 2, '9:00 AM', $2) returning id`,
    [EMPLOYEE.tech, minutes],
  )
  const tech = staff.who('tech')
  // The work session comes from these two changes of status, with their times as its start and
  // end.
  await staff.rows(tech, `update jobs set status = 'In Progress', start_time = ${at(begun)} where id = $1`, [job])
  await staff.rows(tech, `update jobs set status = 'Completed', end_time = ${at(ended)} where id = $1`, [job])
  const isGuess = () => staff.value(null, 'select estimated from job_work_sessions where job_id = $1', [job])
  expect(await isGuess()).toBe(estimated)
  // An end that a manager wrote is no guess any more, whatever it was before.
  await staff.rows(staff.who('manager'), `update job_work_sessions set ended_at = ${at(begun + 2)} where job_id = $1`, [
    job,
  ])
  expect(await isGuess()).toBe(false)
})
