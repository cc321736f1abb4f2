/*
 * Runs SQL against one seeded test database and checks how it records shifts, pay, work sessions,
 * commissions, alerts, drives and shop visits. With a person, a `Staff` call runs under that
 * person's rights; with null it goes straight to the database, which the tests use to prepare rows
 * and to read results. The database is opened once and not reset in between, so a pay rate or an
 * open shift that one test leaves behind is there for the next. Several tests therefore clear or
 * set what they depend on, and their order matters in places.
 */
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { EMPLOYEE, seedId } from '../seed/ids.ts'
import { Staff } from './staff.ts'

let staff: Staff
beforeAll(async () => {
  staff = await Staff.open()
})
afterAll(() => staff.db.close())

describe('the clock', () => {
  const clock = 'select clock_toggle()'
  // Read without a person, so that no row rules hide anything. An open shift has null for `empty`
  // and `hours`. The hours stay numeric and arrive as text such as '6.0000000000000000', while the
  // rate is cast to a plain number.
  const shifts = (employee: string) =>
    staff.rows(
      null,
      `select clock_out is null as open, clock_out - clock_in = '0' as empty, extract(epoch from clock_out - clock_in) / 3600 as hours,
        estimated, auto_closed, hourly_rate::float from time_entries where employee_id = $1 order by clock_in`,
      [employee],
    )

  it('opens a shift at the current rate and closes it with its lunch', async () => {
    const tech = staff.who('tech')
    // Lunch belongs to an open shift, so it is refused before the first clock-in.
    await expect(staff.value(tech, 'select lunch_toggle()')).rejects.toThrow('You are not clocked in.')
    expect(await staff.value(tech, clock)).toEqual({ on: true, stale_closed: false })
    // The raise comes after the clock-in. The shift is expected to keep 22, which shows that its
    // rate is fixed when it opens.
    await staff.value(null, 'update employee_pay set hourly_rate = 30 where employee_id = $1', [EMPLOYEE.tech])
    expect(await staff.value(tech, 'select lunch_toggle()')).toEqual({ on_lunch: true })
    expect(await staff.value(tech, 'select lunch_toggle()')).toEqual({ on_lunch: false })
    // The third press leaves a lunch running on purpose. Clocking out has to end it, which the
    // count of breaks without an end proves below.
    expect(await staff.value(tech, 'select lunch_toggle()')).toEqual({ on_lunch: true })
    expect(await staff.value(tech, clock)).toEqual({ on: false, stale_closed: false })
    expect(await shifts(EMPLOYEE.tech)).toMatchObject([{ open: false, hourly_rate: 22, estimated: false }])
    expect(await staff.value(null, 'select count(*)::int from time_breaks where end_at is null')).toBe(0)
    // Pressing the clock is no correction by hand, so it leaves nothing in the log of edits.
    expect(await staff.value(null, 'select count(*)::int from time_entry_edits')).toBe(0)
  })

  // With activity, the shift ends at the last of it and counts as estimated: 8:00 plus 6 hours is
  // 14:00. Without any, it ends where it began, has no length and is marked `auto_closed` instead.
  it.each([
    ['tech2', 'its last activity', 6, { hours: '6.0000000000000000', estimated: true, auto_closed: false }],
    ['contractor', 'its start without any', null, { empty: true, estimated: false, auto_closed: true }],
  ] as const)('closes the shift %s left behind at %s', async (name, _, driveAfter, closed) => {
    // SQL text and not a value, so it is pasted into the statements. It means 8:00 on the clock of
    // the business, two days back.
    const twoDaysAgoAtEight = `(app.today('demo') - 2 + time '8:00') at time zone app.tz('demo')`
    await staff.value(
      null,
      `insert into time_entries (business_id, employee_id, clock_in) values ('demo', $1, ${twoDaysAgoAtEight})`,
      [EMPLOYEE[name]],
    )
    if (driveAfter) {
      // Three drives, given as days back and hours after 8:00. Those after 1 and 6 hours belong to
      // the day of the shift, and the later one ends it. The one after 30 hours is at 14:00 on the
      // next day and must not stretch the shift to 30 hours.
      await staff.value(
        null,
        `insert into drive_legs (business_id, employee_id, kind, day, sent_at)
          select 'demo', $1, 'return', app.today('demo') - days, ${twoDaysAgoAtEight} + hours * interval '1 hour'
          from (values (2, 1), (2, $2::int), (1, 30)) drive (days, hours)`,
        [EMPLOYEE[name], driveAfter],
      )
    }
    // One press does both: it closes the old shift and opens a new one, hence two rows afterwards.
    expect(await staff.value(staff.who(name), clock)).toEqual({ on: true, stale_closed: true })
    expect(await shifts(EMPLOYEE[name])).toMatchObject([{ open: false, ...closed }, { open: true }])
  })

  it('a night’s shift left behind lasts as long as its work after midnight, not until the next day’s', async () => {
    await staff.value(null, 'delete from time_entries where employee_id = $1', [EMPLOYEE.both])
    // Hours are counted from the midnight that began the day three days ago, so 26 is 2:00 in the
    // following night and 32 is 8:00 that morning.
    const at = (hours: number) => `(app.today('demo') - 3 + interval '${hours} hours') at time zone app.tz('demo')`
    // The drive at 2:00 still carries the day on which the shift began, the one at 8:00 carries
    // the next. The shift therefore ends at 26 and lasts 26 - 22 = 4 hours, not 10.
    await staff.db.exec(`insert into time_entries (business_id, employee_id, clock_in)
        values ('demo', '${EMPLOYEE.both}', ${at(22)});
      insert into drive_legs (business_id, employee_id, kind, day, sent_at)
        values ('demo', '${EMPLOYEE.both}', 'return', app.today('demo') - 3, ${at(26)}),
          ('demo', '${EMPLOYEE.both}', 'return', app.today('demo') - 2, ${at(32)})`)
    expect(await staff.value(staff.who('both'), clock)).toEqual({ on: true, stale_closed: true })
    expect(await shifts(EMPLOYEE.both)).toMatchObject([
      { hours: '4.0000000000000000', estimated: true, auto_closed: false },
      { open: true },
    ])
  })

  it('a request that arrives twice counts once', async () => {
    const manager = staff.who('manager')
    // The first argument is the shift the caller believes to be open, null for none; the second is
    // an id made for this press. With them a repeated request can be told from a new press, where
    // a bare toggle would flip back.
    const press = (seen: string | null, id: string) => staff.value(manager, 'select clock_toggle($1, $2)', [seen, id])
    // Ids are fixed numbers under 99. Rows stay in the shared database, so a new test needs
    // numbers that are not taken yet.
    const [first, second] = [seedId(99, 11), seedId(99, 12)]
    for (const _ of [1, 2]) expect(await press(null, first)).toEqual({ on: true, stale_closed: false })
    // Passing `true` names the wanted state instead of flipping it, so the second call changes
    // nothing.
    for (const _ of [1, 2]) expect(await staff.value(manager, 'select lunch_toggle(true)')).toEqual({ on_lunch: true })
    for (const _ of [1, 2]) expect(await press(first, second)).toEqual({ on: false, stale_closed: false })
  })

  it('logs corrections by hand and approvals, and nothing else', async () => {
    const manager = staff.who('manager')
    const id = seedId(99, 1)
    // `->>` gives text, so a rate appears as '28.00', and null where that side has no rate or no
    // row at all.
    const log = () =>
      staff.rows(
        null,
        `select kind, action, before ->> 'hourly_rate' as before, after ->> 'hourly_rate' as after, by_email
          from time_entry_edits where time_entry_id = $1 order by created_at`,
        [id],
      )
    // A shift without length that is marked `auto_closed`, as the clock leaves it when it finds no
    // activity. No rate is given; the log shows that 28.00 was filled in.
    await staff.rows(
      manager,
      `insert into time_entries (id, business_id, employee_id, clock_in, clock_out, auto_closed)
        values ($1, 'demo', $2, '2026-01-05 13:00Z', '2026-01-05 13:00Z', true)`,
      [id, EMPLOYEE.manager],
    )
    // Giving the shift a real end by hand settles it, so the mark `auto_closed` goes away.
    await staff.rows(manager, `update time_entries set clock_out = '2026-01-05 20:00Z' where id = $1`, [id])
    expect(await staff.value(null, 'select auto_closed from time_entries where id = $1', [id])).toBe(false)
    await staff.rows(manager, 'update time_entries set hourly_rate = null where id = $1', [id])
    await staff.value(manager, 'select shift_approve($1)', [id])
    // The second approval changes nothing and must not add a line to the log.
    await staff.value(manager, 'select shift_approve($1)', [id])
    await staff.rows(manager, 'delete from time_entries where id = $1', [id])
    const by_email = 'manager@example.com'
    // Six statements make five lines, because the repeated approval is missing. The second line
    // has the same rate twice, as that update only moved the end. The rate that was emptied stays
    // empty up to the deletion.
    expect(await log()).toEqual([
      { kind: 'shift', action: 'insert', before: null, after: '28.00', by_email },
      { kind: 'shift', action: 'update', before: '28.00', after: '28.00', by_email },
      { kind: 'shift', action: 'update', before: '28.00', after: null, by_email },
      { kind: 'approval', action: 'update', before: null, after: null, by_email },
      { kind: 'shift', action: 'delete', before: null, after: null, by_email },
    ])
  })

  it('a day that is entered or approved after a raise has the rate of that day', async () => {
    const manager = staff.who('manager')
    // The history says 20 from 30 days ago and 31 from 10 days ago; the update then makes 33 the
    // pay from now on. It has to come last, after the old history is gone.
    await staff.db.exec(`
      delete from app.pay_history where employee_id = '${EMPLOYEE.tech2}';
      insert into app.pay_history (employee_id, since, hourly_rate)
        select '${EMPLOYEE.tech2}', now() - days * interval '1 day', rate from (values (30, 20), (10, 31)) past (days, rate);
      update employee_pay set hourly_rate = 33 where employee_id = '${EMPLOYEE.tech2}'`)
    // Fractions of a day work too: from `ago(9)` to `ago(8.8)` is 0.2 days, or 4.8 hours.
    const ago = (days: number) => new Date(Date.now() - days * 86_400_000).toISOString()
    const forgotten = [EMPLOYEE.tech2, ago(9), ago(8.8), seedId(99, 41)]
    await staff.value(manager, 'select shift_estimate_save($1, $2, $3, $4)', forgotten)
    // The last one is from before anybody's pay was known.
    for (const [id, days] of [12, 0, 40].entries()) {
      // `$3` is both start and end. The shift is closed and has no length, since its day is what
      // matters here.
      await staff.rows(
        manager,
        `insert into time_entries (id, business_id, employee_id, clock_in, clock_out) values ($1, 'demo', $2, $3, $3)`,
        [seedId(99, 42 + id), EMPLOYEE.tech2, ago(days)],
      )
    }
    const ids = [41, 42, 43, 44].map((id) => seedId(99, id))
    const rates = 'select hourly_rate::float as rate from time_entry_rates($1) order by id'
    // In the order of the ids: 9 days ago is after the raise to 31, 12 days ago is before it and
    // has 20, today has 33. For 40 days ago nothing is recorded, so the earliest known rate, 20,
    // is used.
    expect(await staff.rows(manager, rates, [ids])).toEqual([31, 20, 33, 20].map((rate) => ({ rate })))
    // The saved estimate has to go, because a later test expects exactly one estimate in the whole
    // table.
    await staff.rows(null, 'delete from time_entries where id = any ($1)', [ids])
  })

  it('a shift that is moved over a raise has the rate of its new day, unless it had its own', async () => {
    const manager = staff.who('manager')
    await staff.db.exec(`delete from app.pay_history where employee_id = '${EMPLOYEE.tech2}';
      insert into app.pay_history (employee_id, since, hourly_rate)
        values ('${EMPLOYEE.tech2}', '2026-01-01', 20), ('${EMPLOYEE.tech2}', '2026-02-10', 25)`)
    const moved = async (id: string, rate: number | null) => {
      // The shift is on 9 February, when the rate is 20. A null rate leaves it to the database to
      // find one, a number is the shift's own.
      await staff.rows(
        manager,
        `insert into time_entries (id, business_id, employee_id, clock_in, clock_out, hourly_rate)
          values ($1, 'demo', $2, '2026-02-09 13:00Z', '2026-02-09 14:00Z', $3)`,
        [id, EMPLOYEE.tech2, rate],
      )
      // Both ends move together, so the hour of work stays the same and the shift lands on 11
      // February, after the raise to 25.
      const later = `clock_in = clock_in + interval '2 days', clock_out = clock_out + interval '2 days'`
      await staff.rows(manager, `update time_entries set ${later} where id = $1`, [id])
      // Deleting the shift while reading its rate frees the time for the second call, which uses
      // the same hours for the same person.
      const [shift] = await staff.rows(null, 'delete from time_entries where id = $1 returning hourly_rate::float', [
        id,
      ])
      return shift?.hourly_rate
    }
    // The calls run one after the other. The rate that was looked up follows the move from 20 to
    // 25; the 31 that was given stays.
    expect([await moved(seedId(99, 45), null), await moved(seedId(99, 46), 31)]).toEqual([25, 31])
  })

  it('refuses a second open shift in words, also when a corrected one becomes open', async () => {
    const manager = staff.who('manager')
    // Adds a shift or, if the id exists, changes its end and nothing else. A null `out` makes it
    // open, so the same helper tests both the insert and the correction.
    const add = (id: string, out: string | null, day = '2026-01-07') =>
      staff.rows(
        manager,
        `insert into time_entries (id, business_id, employee_id, clock_in, clock_out)
          values ($1, 'demo', $2, $4, $3) on conflict (id) do update set clock_out = excluded.clock_out`,
        [id, EMPLOYEE.owner, out, `${day} 13:00Z`],
      )
    const [first, second] = [seedId(99, 21), seedId(99, 22)]
    await add(first, null)
    // Sending the same open shift again is no second one: it meets its own id and is accepted.
    await add(first, null)
    await expect(add(second, null)).rejects.toThrow('another shift without a clock-out')
    // A closed shift may stand beside the open one. Taking its end away on the next line would
    // make two open shifts, and is refused like an insert.
    await add(second, '2026-01-06 14:00Z', '2026-01-06')
    await expect(add(second, null, '2026-01-06')).rejects.toThrow('another shift without a clock-out')
  })

  it('saves a day estimate once and a pay sheet in versions', async () => {
    const manager = staff.who('manager')
    // The same id comes twice with other times, then the same times come without an id. None of
    // these may add a row: the one shift left runs from 12:30 to 21:00, which is 510 minutes, and
    // no longer the first 420.
    for (const [start, end, id] of [
      ['13:00Z', '20:00Z', seedId(99, 31)],
      ['12:30Z', '21:00Z', seedId(99, 31)],
      ['12:30Z', '21:00Z', null],
    ]) {
      const times = [`2026-01-06 ${start}`, `2026-01-06 ${end}`]
      await staff.value(manager, 'select shift_estimate_save($1, $2, $3, $4)', [EMPLOYEE.tech, ...times, id])
    }
    expect(
      await staff.rows(
        null,
        `select approved_at is not null as approved, extract(epoch from clock_out - clock_in)::int / 60 as minutes
          from time_entries where source = 'estimate'`,
      ),
    ).toEqual([{ approved: true, minutes: 510 }])
    const late = ['2026-01-06 12:30Z', '2026-01-06 22:00Z']
    // A new id with other times is a different shift, and it overlaps the saved one from 12:30 to
    // 21:00.
    await expect(
      staff.value(manager, 'select shift_estimate_save($1, $2, $3, $4)', [EMPLOYEE.tech, ...late, seedId(99, 32)]),
    ).rejects.toThrow('has a shift at that time')
    const shift = seedId(99, 31)
    const approve = 'select shift_approve($1, $2, $3)'
    // The times are the ones the approver has seen. They match the stored shift here; with 20:00
    // instead of 21:00 the approval is refused, so nobody approves hours they did not see.
    await staff.value(manager, approve, [shift, '2026-01-06 12:30Z', '2026-01-06 21:00Z'])
    await expect(staff.value(manager, approve, [shift, '2026-01-06 12:30Z', '2026-01-06 20:00Z'])).rejects.toThrow(
      'changed its times',
    )
    const report = `select pay_report_save($1, '2026-01-05', $2)`
    await staff.value(manager, report, [EMPLOYEE.tech, '{"week_start": 1, "a": 2}'])
    // The sheet with 2 was version 1, the one with 3 becomes version 2. Sending the same content
    // again does not count up.
    for (const _ of [1, 2]) await staff.value(manager, report, [EMPLOYEE.tech, '{"week_start": 1, "a": 3}'])
    expect(await staff.rows(null, 'select version, data::text from pay_reports')).toEqual([
      { version: 2, data: '{"week_start": 1, "a": 3}' },
    ])
    const basedOn = `select pay_report_save($1, '2026-01-05', $2, $3)`
    // The last argument is the version the sheet was based on. Version 1 has been replaced by 2,
    // so different content built on it is refused.
    await expect(staff.value(manager, basedOn, [EMPLOYEE.tech, '{"a": 4}', 1])).rejects.toThrow(
      'reported this pay meanwhile',
    )
    // The first call turns version 2 into 3. The second still names 2, but its content equals what
    // is stored, so it passes as a repeat and the version stays 3.
    for (const seen of [2, 2]) await staff.value(manager, basedOn, [EMPLOYEE.tech, '{"a": 5}', seen])
    expect(await staff.value(null, 'select version from pay_reports')).toBe(3)
    await expect(staff.value(manager, report, [EMPLOYEE.harborOwner, '{}'])).rejects.toThrow('Not found.')
    await expect(staff.value(staff.who('tech'), report, [EMPLOYEE.tech, '{}'])).rejects.toThrow('You may not do this.')
    // Who sees only some jobs would report too little.
    const rights = (prefs: object) =>
      staff.value(null, `update business_settings set role_prefs = $1 where business_id = 'demo'`, [prefs])
    await rights({ Manager: { misc: { assigned_only: true } } })
    await expect(staff.value(manager, report, [EMPLOYEE.tech, '{}'])).rejects.toThrow('You may not do this.')
    // The settings are shared with the tests below, where the manager needs full sight of the jobs
    // again.
    await rights({})
  })
})

describe('the first pay of somebody', () => {
  const person = EMPLOYEE.owner
  // Makes sure that a pay row exists, then updates it as the manager would. The columns are SQL
  // text, so one call can set several.
  const set = (columns: string) =>
    staff
      .rows(
        staff.who('manager'),
        `insert into employee_pay (employee_id, business_id) values ('${person}', 'demo') on conflict do nothing`,
      )
      .then(() =>
        staff.rows(staff.who('manager'), `update employee_pay set ${columns} where employee_id = '${person}'`),
      )
  // `moment` is an SQL expression and not a value, hence it is pasted in.
  const payOf = (moment: string) =>
    staff.rows(
      null,
      `select hourly_rate::float as rate, commission_pct::float as percent from app.pay_at($1, ${moment})`,
      [person],
    )
  const weekPay = (daysAgo: number) =>
    staff.rows(
      staff.who('manager'),
      `select hourly_rate::float as rate from week_pay((date_trunc('week', now()) - $1 * interval '1 day')::date)
        where employee_id = $2`,
      [daysAgo, person],
    )

  it('holds for earlier days as it was corrected, rate and percent', async () => {
    await set('hourly_rate = 2000')
    // The first rate was a slip and is corrected at once. Yesterday lies before both, and has to
    // show 20 and not 2000.
    await set('hourly_rate = 20')
    expect(await payOf(`now() - interval '1 day'`)).toEqual([{ rate: 20, percent: null }])
    await staff.rows(null, 'delete from app.pay_history where employee_id = $1', [person])
    await set('hourly_rate = null, commission_pct = 8')
    // Moves the first entry three days back, so that the next change is a later one and not a
    // correction of the same moment.
    await staff.rows(null, `update app.pay_history set since = since - interval '3 days' where employee_id = $1`, [
      person,
    ])
    await set('hourly_rate = 21')
    // Four days ago is before the history begins, so rate and percent each take their first known
    // value, 21 and 8. One day ago is inside it, where the percent was known and the rate was
    // still empty.
    expect(await payOf(`now() - interval '4 days'`)).toEqual([{ rate: 21, percent: 8 }])
    expect(await payOf(`now() - interval '1 day'`)).toEqual([{ rate: null, percent: 8 }])
  })

  it('reaches the jobs that were done before it', async () => {
    for (const table of ['employee_pay', 'app.pay_history']) {
      await staff.rows(null, `delete from ${table} where employee_id = $1`, [person])
    }
    const job = await staff.value(
      null,
      `insert into jobs (business_id, status, assigned_to) values ('demo', 'Completed', $1) returning id`,
      [person],
    )
    const percent = () =>
      staff.value(null, 'select commission_pct::float from job_commissions where job_id = $1', [job])
    // The job does have a commission row, with an empty percent; without a row `value` would give
    // undefined and this would fail.
    expect(await percent()).toBeNull()
    // The first was mistyped.
    for (const typed of [80, 20]) await set(`commission_pct = ${typed}`)
    expect(await percent()).toBe(20)
  })

  it('is none of a week that was reported before', async () => {
    await staff.rows(null, 'delete from app.pay_history where employee_id = $1', [person])
    // The report is dated a minute back, so that it is clearly older than the pay set next.
    await staff.rows(
      null,
      `insert into pay_reports (business_id, employee_id, week_start, data, reported_by, created_at)
        values ('demo', $1, (date_trunc('week', now()) - interval '14 days')::date, '{}', '', now() - interval '1 minute')`,
      [person],
    )
    await set('hourly_rate = 22')
    // The reported week shows no pay for this person, even though a first pay otherwise reaches
    // back. The week after it and the current one have no report and get 22.
    expect([await weekPay(14), await weekPay(7), await weekPay(0)]).toEqual([[], [{ rate: 22 }], [{ rate: 22 }]])
    await expect(staff.value(staff.who('tech'), `select week_pay('2026-01-05')`)).rejects.toThrow(
      'You may not do this.',
    )
  })
})

describe('work on a job', () => {
  it('is timed for each assigned person, at the pay of that moment', async () => {
    // Earlier tests raised this rate, so it is set back to the 22 that is expected below.
    await staff.db.exec(`update employee_pay set hourly_rate = 22 where employee_id = '${EMPLOYEE.tech}'`)
    const job = await staff.value<string>(
      null,
      `insert into jobs (business_id, status, assigned_to, assigned_employee_ids)
        values ('demo', 'Confirmed', $1, array[$1::uuid]) returning id`,
      [EMPLOYEE.tech],
    )
    const sessions = () =>
      staff.rows(
        null,
        `select employee_id as person, ended_at is null as running, hourly_rate::float as rate, commission_pct::float as percent
          from job_work_sessions where job_id = $1 order by started_at, employee_id`,
        [job],
      )
    // The technician has no right to change jobs, only to move them along.
    await staff.rows(staff.who('tech'), `update jobs set status = 'In Progress' where id = $1`, [job])
    await staff.value(null, `insert into job_alerts (business_id, job_id) values ('demo', $1)`, [job])
    // Everybody's pay changes while the technician's session is running. That session must keep 22
    // and 10 percent; one that starts later gets 50 and 50.
    await staff.db.exec('update employee_pay set hourly_rate = 50, commission_pct = 50')
    const first = { person: EMPLOYEE.tech, rate: 22, percent: 10 }
    const second = { person: EMPLOYEE.tech2, rate: 50, percent: 50 }

    const assign = 'update jobs set assigned_to = $2, assigned_employee_ids = $3 where id = $1'
    // Adding a colleague to a running job starts a session for the colleague and leaves the first
    // one alone.
    await staff.rows(staff.who('manager'), assign, [job, EMPLOYEE.tech, [EMPLOYEE.tech, EMPLOYEE.tech2]])
    expect(await sessions()).toEqual([
      { ...first, running: true },
      { ...second, running: true },
    ])
    // Taking somebody off the job ends that person's session while the other goes on. The job is
    // still In Progress, so its alert stays open.
    await staff.rows(staff.who('manager'), assign, [job, EMPLOYEE.tech2, [EMPLOYEE.tech2]])
    expect(await sessions()).toEqual([
      { ...first, running: false },
      { ...second, running: true },
    ])
    expect(await staff.value(null, 'select resolved_at from job_alerts')).toBeNull()

    await staff.rows(staff.who('tech2'), `update jobs set status = 'Completed' where id = $1`, [job])
    expect(await sessions()).toEqual([
      { ...first, running: false },
      { ...second, running: false },
    ])
    expect(await staff.value(null, 'select resolved_at from job_alerts')).not.toBeNull()

    await staff.rows(staff.who('manager'), 'update job_work_sessions set ended_at = now() where employee_id = $1', [
      EMPLOYEE.tech,
    ])
    // Sessions that ended through the job itself are not marked; the mark is for the row the
    // manager changed by hand.
    expect(await staff.rows(null, 'select employee_id as person from job_work_sessions where edited')).toEqual([
      { person: EMPLOYEE.tech },
    ])
    // A colleague has corrected the other end meanwhile.
    await expect(
      staff.rows(staff.who('manager'), 'update job_work_sessions set started_at = now() where employee_id = $1', [
        EMPLOYEE.tech,
      ]),
    ).rejects.toThrow('The end has to be after the start.')
  })
})

it('a job that was never started keeps the percents of its completion', async () => {
  const job = await staff.value<string>(
    null,
    `insert into jobs (business_id, status, assigned_employee_ids) values ('demo', 'Confirmed', array[$1::uuid]) returning id`,
    [EMPLOYEE.tech],
  )
  const percent = (value: number) => staff.rows(null, 'update employee_pay set commission_pct = $1', [value])
  const to = (columns: string) => staff.rows(staff.who('manager'), `update jobs set ${columns} where id = $1`, [job])
  const stored = () =>
    staff.rows(
      staff.who('manager'),
      `select employee_id as person, commission_pct::float as percent from job_commissions where job_id = $1 order by created_at`,
      [job],
    )
  await percent(11)
  await to(`status = 'Completed'`)
  await percent(12)
  const first = { person: EMPLOYEE.tech, percent: 11 }
  // The second person joins after the completion and gets the percent of that moment, 12, while
  // the first keeps 11.
  await to(`assigned_employee_ids = array['${EMPLOYEE.tech}', '${EMPLOYEE.tech2}']::uuid[]`)
  expect(await stored()).toEqual([first, { person: EMPLOYEE.tech2, percent: 12 }])
  // Opened once more to correct something.
  await to(`status = 'Confirmed'`)
  await percent(13)
  // Completing the job again at 13 percent must not replace what was stored before, for either
  // person.
  await to(`status = 'Completed'`)
  expect(await stored()).toEqual([first, { person: EMPLOYEE.tech2, percent: 12 }])
  // A select without columns still returns an empty object for each visible row, so an empty list
  // proves that the technician sees none.
  expect(await staff.rows(staff.who('tech'), 'select from job_commissions')).toEqual([])
})

it('work that a phone without a signal tells later counts from when it was, but not before the shift', async () => {
  const job = await staff.value(
    null,
    `insert into jobs (business_id, status, assigned_to, assigned_employee_ids)
      values ('demo', 'Confirmed', $1, array[$1, $2]::uuid[]) returning id`,
    [EMPLOYEE.tech, EMPLOYEE.manager],
  )
  // Minutes, so that the test holds soon after midnight as well.
  const ago = (minutes: number) => `now() - interval '${minutes} minutes'`
  // The manager's shift began 2 minutes ago and the technician has none. For work from 3 minutes
  // ago to 1 minute ago, the technician gets the full 2 minutes and the manager, cut at the
  // clock-in, 1.
  await staff.db.exec(`delete from time_entries;
    insert into time_entries (business_id, employee_id, clock_in) values ('demo', '${EMPLOYEE.manager}', ${ago(2)})`)
  const tech = staff.who('tech')
  await staff.rows(tech, `update jobs set status = 'In Progress', start_time = ${ago(3)} where id = $1`, [job])
  await staff.rows(tech, `update jobs set status = 'Completed', end_time = ${ago(1)} where id = $1`, [job])
  // Rounded, because `now()` moves on a little between the two updates.
  const worked = () =>
    staff.rows(
      null,
      `select employee_id as person, round(extract(epoch from ended_at - started_at) / 60)::int as minutes
        from job_work_sessions where job_id = $1 order by started_at`,
      [job],
    )
  expect(await worked()).toEqual([
    { person: EMPLOYEE.tech, minutes: 2 },
    { person: EMPLOYEE.manager, minutes: 1 },
  ])

  // Sent only the next morning.
  await staff.rows(null, 'delete from job_work_sessions where job_id = $1', [job])
  await staff.rows(null, `update jobs set status = 'Confirmed' where id = $1`, [job])
  // 1500 minutes ago to 1380 minutes ago is 120 minutes of work, a day late. Only the technician's
  // row is checked, as the manager's shift began long after that work.
  await staff.rows(tech, `update jobs set status = 'In Progress', start_time = ${ago(1500)} where id = $1`, [job])
  await staff.rows(tech, `update jobs set status = 'Completed', end_time = ${ago(1380)} where id = $1`, [job])
  expect(await worked()).toContainEqual({ person: EMPLOYEE.tech, minutes: 120 })
})

describe('a job left In Progress', () => {
  // The start of today on the clock of the business, as SQL text to which the tests add or
  // subtract intervals.
  const midnight = `app.today('demo')::timestamp at time zone app.tz('demo')`
  const start = (id: string, at: string) =>
    staff.rows(staff.who('tech'), `update jobs set status = 'In Progress', start_time = ${at} where id = $1`, [id])
  // Brings the alerts up to date first and then reads them, so each check sees what a person
  // asking at that moment would cause.
  const alertsFor = async (id: string, who = staff.who('manager')) => {
    await staff.value(who, 'select job_alerts_raise()')
    return staff.rows(
      null,
      'select resolved_at is null as open from job_alerts where job_id = $1 order by created_at',
      [id],
    )
  }
  const confirmedJob = () =>
    staff.value<string>(
      null,
      `insert into jobs (business_id, status, start_time, assigned_to)
        values ('demo', 'Confirmed', now() - interval '9 days', $1) returning id`,
      [EMPLOYEE.tech],
    )

  it('is told once the day of the business is over, until it moves on or somebody settled it', async () => {
    const id = await confirmedJob()
    const to = (status: string) =>
      staff.rows(staff.who('manager'), 'update jobs set status = $2 where id = $1', [id, status])
    // Planned for last week, but begun just now, as the console does it.
    await to('In Progress')
    expect(await alertsFor(id)).toEqual([])
    await to('Confirmed')
    // Exactly midnight still belongs to today, so there is no alert; one second earlier belongs to
    // yesterday and has one.
    await start(id, midnight)
    expect(await alertsFor(id)).toEqual([])
    await to('Confirmed')
    await start(id, `${midnight} - interval '1 second'`)
    // Somebody from another business raises no alert for this job.
    expect(await alertsFor(id, staff.who('harborOwner', 'harbor'))).toEqual([])
    await expect(alertsFor(id, staff.who('tech'))).rejects.toThrow('You may not do this.')
    for (const _ of [1, 2]) expect(await alertsFor(id)).toEqual([{ open: true }])

    await to('Confirmed')
    expect(await alertsFor(id)).toEqual([{ open: false }])
    // A new start is a new case: it gets its own alert beside the one already settled.
    await start(id, `${midnight} - interval '1 millisecond'`)
    expect(await alertsFor(id)).toEqual([{ open: false }, { open: true }])
    await staff.rows(null, 'update job_alerts set resolved_at = now() where job_id = $1', [id])
    // An alert that somebody settled is neither opened again nor raised a second time for the same
    // start.
    expect(await alertsFor(id)).toEqual([{ open: false }, { open: false }])
  })

  // The planned end decides. From 9:00 two days ago, 3 * 1440 minutes reach tomorrow and 1440
  // reach yesterday. An end at noon today counts as today, but one at 2:00 still as the evening
  // before. A plan for next week does not excuse work that has already begun.
  it.each([
    ['until tomorrow', `service_time = '9:00 AM', planned_minutes = 3 * 1440`, false],
    ['until noon today', `end_time = ${midnight} + interval '12 hours'`, false],
    ['until yesterday', `service_time = '9:00 AM', planned_minutes = 1440`, true],
    ['until the small hours', `end_time = ${midnight} + interval '2 hours'`, true],
    ['for next week', `service_date = app.today('demo') + 7, service_time = '9:00 AM', planned_minutes = 60`, true],
  ])('begun two days ago and planned %s', async (_, plan, isTold) => {
    const id = await confirmedJob()
    // Set apart from the plan, because the last case sets `service_date` itself and one update
    // can't set a column twice. The plan comes second, so that its date wins.
    await staff.db.exec(`update jobs set service_date = app.today('demo') - 2 where id = '${id}'`)
    await staff.db.exec(`update jobs set ${plan} where id = '${id}'`)
    // 38 hours before today's midnight is about 10:00 two days ago, an hour after the planned
    // start.
    await start(id, `${midnight} - interval '38 hours'`)
    expect(await alertsFor(id)).toEqual(isTold ? [{ open: true }] : [])
    // Somebody gives it more time.
    await staff.rows(
      staff.who('manager'),
      `update jobs set service_date = app.today('demo') - 2, service_time = '9:00 AM', planned_minutes = 5000 where id = $1`,
      [id],
    )
    // 5000 minutes from 9:00 two days ago reach 20:20 tomorrow. The open alert is then gone
    // altogether, not kept as resolved.
    expect(await alertsFor(id)).toEqual([])
  })
})

it('the latest drive back from a job of the day counts', async () => {
  const job = await staff.value(null, `insert into jobs (business_id, assigned_to) values ('demo', $1) returning id`, [
    EMPLOYEE.tech,
  ])
  const drive = (miles: number, minutes: number) =>
    staff.value(staff.who('tech'), 'select drive_return_add($1, $2, $3)', [job, miles, minutes])
  // Without a shop there is nowhere to drive back to, so the answer is null and nothing is kept.
  expect(await drive(5, 12)).toBeNull()
  await staff.db.exec(
    `insert into shops (business_id, name, address, is_main) values ('demo', 'Main', '1 Main St', true)`,
  )
  await drive(5, 12)
  // Replaces the drive of 12 minutes from just before. The miles are rounded to one place, 6.25 to
  // 6.3.
  expect(await drive(6.25, 15)).toMatchObject({ kind: 'return', miles: 6.3, minutes: 15, to_text: '1 Main St' })
  // The answer got lost, and the phone sends it again the next day.
  await staff.rows(
    null,
    `update drive_legs set day = day - 1, sent_at = sent_at - interval '1 day' where job_id = $1`,
    [job],
  )
  // `p_at` says when the drive was, so the repeat meets the row of yesterday and does not become a
  // drive of today.
  await staff.value(staff.who('tech'), `select drive_return_add($1, 6.25, 15, p_at => now() - interval '1 day')`, [job])
  // 601 minutes, negative miles and a job from 35 days ago are turned down with null and not with
  // an error. The one row of 15 minutes stays as it was.
  expect(await drive(6, 601)).toBeNull()
  expect(await drive(-5, 12)).toBeNull()
  await staff.rows(null, `update jobs set service_date = app.today('demo') - 35 where id = $1`, [job])
  expect(await drive(6, 12)).toBeNull()
  expect(await staff.rows(null, 'select minutes from drive_legs where job_id = $1', [job])).toEqual([{ minutes: 15 }])
})

it('a text from the person’s own phone is one drive, measured afterwards, for people who see the job', async () => {
  const job = await staff.value(null, `insert into jobs (business_id, assigned_to) values ('demo', $1) returning id`, [
    EMPLOYEE.tech,
  ])
  // Null minutes mean a drive not measured yet, and `minutes && 3.2` then leaves the miles null as
  // well.
  const tell = (id: string, minutesAgo: number, minutes: number | null, who: 'tech' | 'tech2' = 'tech') =>
    staff.value(staff.who(who), `select drive_out_add($1, $2, now() - $3 * interval '1 minute', $4, $5)`, [
      id,
      job,
      minutesAgo,
      minutes,
      minutes && 3.2,
    ])
  const [first, again, later, unmeasured] = [seedId(99, 51), seedId(99, 52), seedId(99, 53), seedId(99, 54)]
  // The text 5 minutes after the first takes its place, and with it the 12 minutes. Neither the
  // repeat without a measure nor the late 14 for the replaced text may change that.
  await tell(first, 60, null)
  await tell(again, 55, 12)
  // These answers got lost on the way, or were late.
  await tell(again, 55, null)
  await tell(first, 60, 14)
  await tell(later, 5, 9)
  // Sent 3 minutes after the one before, so it is the same drive: the row takes the new id but
  // keeps the 9 minutes and 3.2 miles already measured.
  await tell(unmeasured, 2, null)
  await expect(tell(first, 1, 1, 'tech2')).rejects.toThrow('You may not do this.')
  expect(
    await staff.rows(null, 'select id, minutes, miles, kind from drive_legs where job_id = $1 order by sent_at', [job]),
  ).toEqual([
    { id: again, minutes: 12, miles: '3.2', kind: 'omw' },
    { id: unmeasured, minutes: 9, miles: '3.2', kind: 'omw' },
  ])
})

it('records when a vehicle came to the shop, and lets managers correct it', async () => {
  const job = await staff.value(
    null,
    `insert into jobs (business_id, location_type, assigned_to) values ('demo', 'shop', $1) returning id`,
    [EMPLOYEE.tech],
  )
  // Without a time the mark is set to the present moment; `clear` removes it again.
  const mark = (name: 'tech' | 'manager', at: string | null = null, clear = false) =>
    staff.value(staff.who(name), `select job_shop_mark($1, 'dropped_off', $2, $3)`, [job, at, clear])
  const first = await mark('tech')
  expect(first).toMatchObject({ dropped_off_at: expect.any(String), picked_up_at: null })
  // Somebody whose screen still offers it, or whose answer got lost.
  expect(await mark('manager')).toEqual(first)
  await expect(mark('tech', null, true)).rejects.toThrow('You may not do this.')
  // Corrections and clearings are sent twice, and the repeat must not add a line to the activity
  // log.
  for (const _ of ['first', 'again']) await mark('manager', '2026-03-03T13:12:00Z')
  for (const _ of ['first', 'again'])
    expect(await mark('manager', null, true)).toEqual({ dropped_off_at: null, picked_up_at: null })
  const lines = await staff.rows<{ message: string }>(
    null,
    'select message from activity_log where entity_id = $1 order by created_at',
    [job],
  )
  // Keeps what follows the dash and drops the first line, whose time depends on when the test
  // runs. 13:12 UTC is 8:12 AM on the clock of the business.
  expect(lines.map(({ message }) => message.split('— ')[1]).slice(1)).toEqual([
    'Dropped off 8:12 AM',
    'Drop-off time cleared',
  ])
})

describe('a quote without a day', () => {
  it.each([
    ['In Progress', null, 0],
    ['Completed', null, 0],
    // The phone had no signal until today; late in the evening it is the next day elsewhere.
    ['In Progress', 'start_time', 2],
    ['Completed', 'end_time', 2],
  ])('that becomes %s has the day of the work (%s)', async (status, column, daysAgo) => {
    const job = await staff.value(
      null,
      `insert into jobs (business_id, assigned_to) values ('demo', $1) returning id`,
      [EMPLOYEE.tech],
    )
    // 23:30 on the clock of the business is already the next day in UTC. A day taken from UTC
    // would come out as 1 day ago instead of 2.
    const lateThen = `, ${column} = (app.today('demo') - ${daysAgo} + time '23:30') at time zone app.tz('demo')`
    await staff.rows(
      staff.who('tech'),
      `update jobs set status = '${status}' ${column ? lateThen : ''} where id = $1`,
      [job],
    )
    // Subtracting two dates gives whole days, so 0 means today.
    expect(await staff.value(null, `select app.today('demo') - service_date from jobs where id = $1`, [job])).toBe(
      daysAgo,
    )
  })
})
