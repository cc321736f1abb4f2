/*
 * Checks the calendar's rules by calling them directly: how a status reads, which jobs a period
 * shows, how long a job takes and what the period's money was for. Each group holds one set of
 * jobs or service rows, and its tables vary the options or the job passed in. The catalog at the
 * top serves both the durations and the period totals, because a job names its service by label
 * while the service rows use keys. Nothing is mocked, so the helpers for days, catalog and
 * rounding run too.
 */
import { describe, expect, it } from 'vitest'
import * as TovrenaCal from './calendar.ts'

/**
 * Months count from 0, so 9 is October.
 */
const day = (date: number, hour = 0) => new Date(2026, 9, date, hour)
const catalog: TovrenaCal.Catalog = new Map<string, TovrenaCal.CatalogEntry>([
  ['full', { label: 'Full Detail', packages: new Map([['essential', { label: 'Essential Detail' }]]) }],
  ['wash', { label: 'Wash' }],
])
const row = (category: string, pack: string, vehicle_type: string, duration_minutes: number | null) => ({
  category,
  package: pack,
  vehicle_type,
  duration_minutes,
})

// A missing status and 'Pending' both read as a quote. An unknown status such as 'On hold' keeps
// its own text but takes the style of a quote.
it.each([
  [null, 'Quote', 'Quote', 'quote'],
  ['Pending', 'Quote', 'Quote', 'quote'],
  ['Confirmed', 'Confirmed', 'Scheduled', 'confirmed'],
  ['In Progress', 'In Progress', 'In Progress', 'inprogress'],
  ['On hold', 'On hold', 'On hold', 'quote'],
])('status %o reads %o, is shown as %o and styled %o', (stored, normal, label, slug) => {
  expect([TovrenaCal.normalizeStatus(stored), TovrenaCal.statusLabel(stored), TovrenaCal.statusSlug(stored)]).toEqual([
    normal,
    label,
    slug,
  ])
})

describe('visible jobs', () => {
  const jobs = [
    { id: 1, date: day(1, 23), status: 'Confirmed', source: 'online_booking', assignedEmployeeIds: ['p3'] },
    { id: 2, date: day(7), status: 'Pending', assignedEmployeeIds: [] },
    { id: 3, date: day(8), status: 'Completed', assignedEmployeeIds: ['p3'] },
  ]
  const none = { status: [], source: [], category: [] }
  // Jobs 2 and 3 have no source and so count as the team's, which leaves job 1 when that source is
  // hidden. Job 2 is stored as 'Pending', yet hiding 'Quote' removes it, since the filter compares
  // normalized statuses.
  it.each([
    ['the whole last day', { end: day(7) }, [1, 2]],
    ['no day of a reversed range', { start: day(8), end: day(1) }, []],
    ['no quotes unless asked', { showQuotes: false }, [1, 3]],
    ['an employee given as text', { assigned: 'p3' }, [1, 3]],
    ['the unassigned', { assigned: 'unassigned' }, [2]],
    ['those whose people have all left', { assigned: 'unassigned', peopleOn: () => [] }, [1, 2, 3]],
    ['jobs from the team hidden, whatever their source', { hide: { ...none, source: ['team'] } }, [1]],
    ['an old pending job hidden as a quote', { hide: { ...none, status: ['Quote'] } }, [1, 3]],
    [
      'a category hidden',
      { hide: { ...none, category: ['b'] }, categoryOf: (j: { id: number }) => 'abc'[j.id - 1]! },
      [1, 3],
    ],
  ])('%s', (_, options, ids) => {
    // The case's options are spread last so that they override the defaults. Both bounds count as
    // whole days: a job at midnight on the 7th is inside a period ending on the 7th.
    const shown = TovrenaCal.visibleJobs(jobs, { start: day(1, 15), end: day(8), showQuotes: true, ...options })
    expect(shown.map(({ id }) => id)).toEqual(ids)
  })
  it('counts groups that hide something, not values', () => {
    expect(TovrenaCal.hiddenCount({ ...none, status: ['Quote', 'Completed'] })).toBe(1)
  })
})

describe('duration', () => {
  const services = [
    row('full', 'essential', 'SUV', 90),
    row('full', 'essential', 'Truck', 90),
    row('full', 'essential', 'Car', 60),
    row('full', 'essential', 'Van', 60),
    row('full', 'essential', 'Bike', null),
    row('wash', 'any', 'Car', 30),
  ]
  // 'Bike' has a row without minutes, so the other rows decide: 90 and 60 occur twice each, and
  // the shorter wins. 'truck ' must give 90, because a failed match would fall back to that same
  // 60.
  it.each([
    ['planned minutes stand alone', { plannedMinutes: 90, addons: [{ duration_minutes: 15 }] }, 90],
    ['vehicle type first, then add-ons', { vehicleType: 'SUV', addons: [{ duration_minutes: 15 }, {}] }, 105],
    ['vehicle type in other letters', { vehicleType: 'truck ' }, 90],
    ['the shorter of two equally common ones', { vehicleType: 'Bike' }, 60],
    ['a category without packages', { service: 'Wash' }, 30],
    ['an unknown service, whatever its add-ons', { service: 'Polish', addons: [{ duration_minutes: 15 }] }, null],
  ])('%s', (_, job, minutes) => {
    expect(TovrenaCal.jobDurationMinutes({ service: 'Essential Detail', ...job }, services, catalog)).toBe(minutes)
  })
  // Times wrap past midnight, so 11:30 PM plus 60 minutes is 12:30 AM. A label without AM or PM,
  // and negative or missing minutes, give null.
  it.each([
    ['9:30 AM', 150, '12:00 PM'],
    ['11:30 PM', 60, '12:30 AM'],
    ['9:00 am', 0, '9:00 AM'],
    ['9:00', 10, null],
    ['9:00 AM', -1, null],
    ['9:00 AM', null, null],
  ])('%o plus %o minutes is %o', (label, minutes, end) => {
    expect(TovrenaCal.addMinutesToTime(label, minutes)).toBe(end)
  })
  it.each([
    [59.6, '1h 0m'],
    [135, '2h 15m'],
    [45, '45m'],
    [-5, '0m'],
    ['soon', '0m'],
  ])('%o minutes read %o', (minutes, text) => expect(TovrenaCal.formatHours(minutes)).toBe(text))
})

describe('period money', () => {
  const jobs = [
    { service: 'Wash', subtotal: 100.1, addonsTotal: 20.2, total: 110.3, addons: [{ name: 'Wax', price: 20.2 }] },
    { service: 'Wash', subtotal: 50, addonsTotal: 0, total: 50, status: 'Completed' },
    { service: 'Wash', subtotal: 999, total: 999, plannedMinutes: 60, status: 'Cancelled' },
    { service: '', subtotal: 30, total: 30, plannedMinutes: 45 },
  ]
  it('adds up jobs that are not cancelled', () => {
    // The money is 110.3 + 50 + 30. The minutes are 30 for each 'Wash' and 45 planned ones; the
    // cancelled job adds neither.
    expect(TovrenaCal.periodTotals(jobs, [row('wash', '', 'Car', 30)], catalog)).toEqual({ total: 190.3, minutes: 105 })
  })
  it('merges lines by label and puts the rest into adjustments', () => {
    // Only the first job leaves a rest: 110.3 - 100.1 - 20.2 = -10. The empty service name becomes
    // 'Service'.
    expect(TovrenaCal.lineItemBreakdown(jobs)).toEqual({
      rows: [
        { label: 'Wash', qty: 2, amount: 150.1 },
        { label: 'Service', qty: 1, amount: 30 },
        { label: 'Wax', qty: 1, amount: 20.2 },
        { label: 'Adjustments & fees', qty: 1, amount: -10 },
      ],
      total: 190.3,
    })
  })
  it('leaves out adjustments below half a cent, and everything for cancelled jobs alone', () => {
    // The rest of 0.004 rounds to 0, so only the service's own row remains.
    expect(TovrenaCal.lineItemBreakdown([{ service: 'A', subtotal: 10, total: 10.004 }]).rows).toHaveLength(1)
    expect(TovrenaCal.lineItemBreakdown([jobs[2]!])).toEqual({ rows: [], total: 0 })
  })
  it('takes the lines of a job that has them, so that add-ons and further services are not lost', () => {
    const items = [
      { name: 'Wash', qty: 2, unit_price: 40 },
      { name: 'Wax', qty: 1, unit_price: 20 },
    ]
    const job = { service: 'Wash', items, subtotal: 80, addonsTotal: 20, total: 100 }
    expect(TovrenaCal.lineItemBreakdown([job])).toEqual({
      rows: [
        { label: 'Wash', qty: 2, amount: 80 },
        { label: 'Wax', qty: 1, amount: 20 },
      ],
      total: 100,
    })
  })
  it('keeps labels apart that are names of built-in properties', () => {
    // A plain object used as the lookup would find an inherited `constructor` and take it for an
    // existing row.
    expect(TovrenaCal.lineItemBreakdown([{ service: 'constructor', subtotal: 5, total: 5 }]).rows).toEqual([
      { label: 'constructor', qty: 1, amount: 5 },
    ])
  })
})
