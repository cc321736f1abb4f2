import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { EMPLOYEE, seedId } from '../seed/ids.ts'
import { Staff } from './staff.ts'

let staff: Staff
beforeAll(async () => {
  staff = await Staff.open()
})
afterAll(() => staff.db.close())

describe('the businesses of a person', () => {
  it.each([
    ['both', ['demo', 'harbor']],
    ['freshOwner', ['fresh']],
    ['pausedOwner', []],
    ['closedOwner', []],
    ['former', []],
    ['nobody', []],
  ] as const)('%s can open %j', async (name, businesses) => {
    const rows = await staff.rows<{ business_id: string }>(staff.who(name, null), 'select * from my_businesses()')
    expect(rows.map((row) => row.business_id)).toEqual(businesses)
  })

  it('remembers the open business only where the person works', async () => {
    const both = staff.who('both', null)
    expect(await staff.value(both, 'select app.business()')).toBeNull()
    await staff.value(both, `select set_active_business('Harbor')`)
    expect(await staff.value(both, 'select app.business()')).toBe('harbor')
    await expect(staff.value(staff.who('tech', null), `select set_active_business('harbor')`)).rejects.toThrow(
      'You may not do this.',
    )
  })

  it('keeps a device with the person who signed in on it last', async () => {
    const register = `select push_register('web', 'token', 'technician')`
    await staff.value(staff.who('tech'), register)
    await staff.value(staff.who('tech2'), register)
    await staff.value(staff.who('tech'), `select push_unregister('token')`)
    expect(await staff.value(null, 'select count(*)::int from app.push_devices')).toBe(1)
    await staff.value(staff.who('tech2'), `select push_unregister('token')`)
    expect(await staff.value(null, 'select count(*)::int from app.push_devices')).toBe(0)
  })
})

describe('past-due reminders', () => {
  const prefs = { enabled: true, first_after_days: 0, every_days: 90, max_sends: 10, channel: 'both' }
  const save = 'select set_past_due_prefs($1)'

  it.each([
    { enabled: 'yes' },
    { first_after_days: -1 },
    { first_after_days: 91 },
    { every_days: 0 },
    { every_days: 1.5 },
    { max_sends: 11 },
    { max_sends: '3' },
    { channel: 'post' },
    { channel: undefined },
  ])('refuses %j', async (wrong) => {
    await expect(staff.value(staff.who('owner'), save, [{ ...prefs, ...wrong }])).rejects.toThrow(/\.$/)
  })

  it('are saved by the Owner and read by Managers', async () => {
    await staff.value(staff.who('owner'), save, [{ ...prefs, extra: 1 }])
    const read = `select get_business_prefs() -> 'past_due_prefs'`
    expect(await staff.value(staff.who('manager'), read)).toEqual(prefs)
    expect(await staff.value(staff.who('tech'), read)).toBeNull()
    await expect(staff.value(staff.who('manager'), save, [prefs])).rejects.toThrow('You may not do this.')
  })

  it('count one open invoice for each job that still owes', async () => {
    const job = async (columns = '', values = '') =>
      staff.value<string>(
        null,
        `insert into jobs (business_id, subtotal, total, balance_due ${columns}) values ('demo', 100, 100, 100 ${values})
          returning id`,
      )
    const invoice = (jobId: string, daysAgo: number, status = 'Sent') =>
      staff.value<string>(
        null,
        `insert into invoices (business_id, job_id, status, due_by, final_amount)
          values ('demo', $1, $2, app.today('demo') - $3::int, 100) returning id`,
        [jobId, status, daysAgo],
      )
    const late = await job()
    await invoice(late, 40)
    await invoice(late, 5)
    await invoice(await job(), 0)
    await invoice(await job(), 9, 'Draft')
    await invoice(await job(', status', `, 'Cancelled'`), 9)
    const reminded = await invoice(await job(), 9)
    await staff.value(
      null,
      `insert into invoice_reminders (business_id, invoice_id, n, channel, status) values ('demo', $1, 1, 'email', 'sent')`,
      [reminded],
    )
    const count = 'select past_due_backlog_count($1)'
    expect(await staff.value(staff.who('owner'), count, [0])).toBe(1)
    expect(await staff.value(staff.who('owner'), count, [5])).toBe(1)
    expect(await staff.value(staff.who('owner'), count, [6])).toBe(0)
  })
})

describe('contacts of a company', () => {
  const save = 'select customer_contacts_save($1, $2)'
  const newCompany = (business: string) =>
    staff.value<string>(
      null,
      `insert into customers (business_id, full_name, customer_type) values ($1, 'Bayline', 'business') returning id`,
      [business],
    )
  const contacts = (company: string) =>
    staff.rows<{ id: string; name: string; role: string | null; is_main: boolean }>(
      null,
      'select id, name, role, is_main from customer_contacts where customer_id = $1 order by sort',
      [company],
    )

  it('become exactly the list, with one main contact', async () => {
    const company = await newCompany('demo')
    const manager = staff.who('manager')
    await staff.value(manager, save, [company, JSON.stringify([{ name: ' Ann ', role: ' ' }, { name: 'Bo' }])])
    const [ann, bo] = await contacts(company)
    expect([ann, bo]).toMatchObject([
      { name: 'Ann', role: null, is_main: true },
      { name: 'Bo', is_main: false },
    ])
    const next = [{ name: 'Cy' }, { id: bo?.id, name: 'Bob', is_main: true }, { name: 'Di', is_main: true }]
    await staff.value(manager, save, [company, JSON.stringify(next)])
    expect(await contacts(company)).toMatchObject([
      { name: 'Cy', is_main: false },
      { id: bo?.id, name: 'Bob', is_main: true },
      { name: 'Di', is_main: false },
    ])
  })

  it('are never taken from another customer, and nothing is half-saved', async () => {
    const manager = staff.who('manager')
    const [company, other, foreign] = [await newCompany('demo'), await newCompany('demo'), await newCompany('harbor')]
    await staff.value(manager, save, [company, JSON.stringify([{ name: 'Ann' }])])
    const [ann] = await contacts(company)
    const taken = JSON.stringify([{ name: 'New' }, { id: ann?.id, name: 'Stolen' }])
    await expect(staff.value(manager, save, [other, taken])).rejects.toThrow('Not found.')
    expect(await contacts(other)).toEqual([])
    await expect(staff.value(manager, save, [foreign, '[]'])).rejects.toThrow('Not found.')
    await expect(staff.value(manager, save, [company, '[{"name": " "}]'])).rejects.toThrow(
      'Every contact needs a name.',
    )
    await expect(staff.value(staff.who('tech'), save, [company, '[]'])).rejects.toThrow('You may not do this.')
    expect(await contacts(company)).toEqual([ann])
  })
})

describe('the clock', () => {
  const clock = 'select clock_toggle()'
  const shifts = (employee: string) =>
    staff.rows(
      null,
      `select clock_out is null as open, clock_out - clock_in = '0' as empty, extract(epoch from clock_out - clock_in) / 3600 as hours,
        estimated, auto_closed, hourly_rate::float from time_entries where employee_id = $1 order by clock_in`,
      [employee],
    )

  it('opens a shift at the current rate and closes it with its lunch', async () => {
    const tech = staff.who('tech')
    await expect(staff.value(tech, 'select lunch_toggle()')).rejects.toThrow('You are not clocked in.')
    expect(await staff.value(tech, clock)).toEqual({ on: true, stale_closed: false })
    await staff.value(null, 'update employee_pay set hourly_rate = 30 where employee_id = $1', [EMPLOYEE.tech])
    expect(await staff.value(tech, 'select lunch_toggle()')).toEqual({ on_lunch: true })
    expect(await staff.value(tech, 'select lunch_toggle()')).toEqual({ on_lunch: false })
    expect(await staff.value(tech, 'select lunch_toggle()')).toEqual({ on_lunch: true })
    expect(await staff.value(tech, clock)).toEqual({ on: false, stale_closed: false })
    expect(await shifts(EMPLOYEE.tech)).toMatchObject([{ open: false, hourly_rate: 22, estimated: false }])
    expect(await staff.value(null, 'select count(*)::int from time_breaks where end_at is null')).toBe(0)
    expect(await staff.value(null, 'select count(*)::int from time_entry_edits')).toBe(0)
  })

  it.each([
    ['tech2', 'its last activity', 6, { hours: '6.0000000000000000', estimated: true, auto_closed: false }],
    ['contractor', 'its start without any', null, { empty: true, estimated: false, auto_closed: true }],
  ] as const)('closes the shift %s left behind at %s', async (name, _, driveAfter, closed) => {
    const twoDaysAgoAtEight = `(app.today('demo') - 2 + time '8:00') at time zone app.tz('demo')`
    await staff.value(
      null,
      `insert into time_entries (business_id, employee_id, clock_in) values ('demo', $1, ${twoDaysAgoAtEight})`,
      [EMPLOYEE[name]],
    )
    if (driveAfter) {
      await staff.value(
        null,
        `insert into drive_legs (business_id, employee_id, kind, day, sent_at)
          select 'demo', $1, 'return', app.today('demo') - days, ${twoDaysAgoAtEight} + hours * interval '1 hour'
          from (values (2, 1), (2, $2::int), (1, 30)) drive (days, hours)`,
        [EMPLOYEE[name], driveAfter],
      )
    }
    expect(await staff.value(staff.who(name), clock)).toEqual({ on: true, stale_closed: true })
    expect(await shifts(EMPLOYEE[name])).toMatchObject([{ open: false, ...closed }, { open: true }])
  })

  it('logs corrections by hand and approvals, and nothing else', async () => {
    const manager = staff.who('manager')
    const id = seedId(99, 1)
    const log = () =>
      staff.rows(
        null,
        `select kind, action, before ->> 'hourly_rate' as before, after ->> 'hourly_rate' as after, by_email
          from time_entry_edits where time_entry_id = $1 order by created_at`,
        [id],
      )
    await staff.rows(
      manager,
      `insert into time_entries (id, business_id, employee_id, clock_in, clock_out, auto_closed)
        values ($1, 'demo', $2, '2026-01-05 13:00Z', '2026-01-05 13:00Z', true)`,
      [id, EMPLOYEE.manager],
    )
    await staff.rows(manager, `update time_entries set clock_out = '2026-01-05 20:00Z' where id = $1`, [id])
    expect(await staff.value(null, 'select auto_closed from time_entries where id = $1', [id])).toBe(false)
    await staff.rows(manager, 'update time_entries set hourly_rate = null where id = $1', [id])
    await staff.value(manager, 'select shift_approve($1)', [id])
    await staff.value(manager, 'select shift_approve($1)', [id])
    await staff.rows(manager, 'delete from time_entries where id = $1', [id])
    const by_email = 'manager@example.com'
    expect(await log()).toEqual([
      { kind: 'shift', action: 'insert', before: null, after: '28.00', by_email },
      { kind: 'shift', action: 'update', before: '28.00', after: '28.00', by_email },
      { kind: 'shift', action: 'update', before: '28.00', after: null, by_email },
      { kind: 'approval', action: 'update', before: null, after: null, by_email },
      { kind: 'shift', action: 'delete', before: null, after: null, by_email },
    ])
  })

  it('saves a day estimate once and a pay sheet in versions', async () => {
    const manager = staff.who('manager')
    const estimate = `select shift_estimate_save($1, '2026-01-06 13:00Z', '2026-01-06 20:00Z')`
    await staff.value(manager, estimate, [EMPLOYEE.tech])
    await staff.value(manager, estimate, [EMPLOYEE.tech])
    expect(
      await staff.rows(null, `select approved_at is not null as approved from time_entries where source = 'estimate'`),
    ).toEqual([{ approved: true }])
    const report = `select pay_report_save($1, '2026-01-05', $2)`
    await staff.value(manager, report, [EMPLOYEE.tech, '{"week_start": 1, "a": 2}'])
    await staff.value(manager, report, [EMPLOYEE.tech, '{"week_start": 1, "a": 3}'])
    expect(await staff.rows(null, 'select version, data::text from pay_reports')).toEqual([
      { version: 2, data: '{"week_start": 1, "a": 3}' },
    ])
    await expect(staff.value(manager, report, [EMPLOYEE.harborOwner, '{}'])).rejects.toThrow('Not found.')
    await expect(staff.value(staff.who('tech'), report, [EMPLOYEE.tech, '{}'])).rejects.toThrow('You may not do this.')
  })
})

describe('work on a job', () => {
  it('is timed for each assigned person, at the pay of that moment', async () => {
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
    await staff.db.exec('update employee_pay set hourly_rate = 50, commission_pct = 50')
    const first = { person: EMPLOYEE.tech, rate: 22, percent: 10 }
    const second = { person: EMPLOYEE.tech2, rate: 50, percent: 50 }

    const assign = 'update jobs set assigned_to = $2, assigned_employee_ids = $3 where id = $1'
    await staff.rows(staff.who('manager'), assign, [job, EMPLOYEE.tech, [EMPLOYEE.tech, EMPLOYEE.tech2]])
    expect(await sessions()).toEqual([
      { ...first, running: true },
      { ...second, running: true },
    ])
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
    expect(await staff.rows(null, 'select employee_id as person from job_work_sessions where edited')).toEqual([
      { person: EMPLOYEE.tech },
    ])
  })
})
