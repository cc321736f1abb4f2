/*
 * Checks the list rules through the exports of `lists.ts`: matching jobs to customers, then
 * filtering, counting, sorting and export for customers, jobs, proposals and payments. Most cases
 * are tables of options with the expected ids or numbers, over a small list shared within each
 * group. The last case also runs the console search, since both must find a customer by the same
 * phones.
 */
import { describe, expect, it } from 'vitest'
import * as TovrenaLists from './lists.ts'
import { searchAdmin } from './search.ts'

/**
 * Months count from 0, so 2 is March. The dates are local, as are the day bounds in the rules.
 */
const march = (day: number, hour = 0, minute = 0) => new Date(2026, 2, day, hour, minute)

describe('a customer and their jobs', () => {
  const customer = { id: 'c1', email: 'Jo@x.test' }
  // `n` is what the expectations name. For customer c1, job 0 has no id and matches by e-mail, job
  // 1 belongs to another id, job 2 matches by id despite its e-mail, and job 3 fails on the small
  // "j" alone.
  const jobs = [
    { n: 0, customerId: null, customer: { email: 'Jo@x.test' } },
    { n: 1, customerId: 'c2', customer: { email: 'Jo@x.test' } },
    { n: 2, customerId: 'c1', customer: { email: 'other@x.test' } },
    { n: 3, customerId: null, customer: { email: 'jo@x.test' } },
    { n: 4, customerId: 'c1', customer: { email: 'Jo@x.test' } },
    { n: 5, customerId: null, customer: null },
  ]
  it.each([
    ['ids decide where both have one', customer, [0, 2, 4]],
    ['else the exact e-mail', { email: 'Jo@x.test' }, [0, 1, 4]],
    ['no identity, no jobs', { id: null, email: '' }, []],
  ])('%s', (_, who, expected) => {
    expect(TovrenaLists.customerJobs(who, jobs).map((job) => job.n)).toEqual(expected)
    // Sorted because the grouped jobs may come in another order than the list; which jobs are
    // found is what counts.
    expect(
      TovrenaLists.jobsByCustomer(jobs)(who)
        .map((job) => job.n)
        .sort(),
    ).toEqual(expected)
  })

  // A stored "contacted" outlasts a completed job, whereas "vip" is no known stage and gives way
  // to what the jobs say. A cancelled job counts like none: both read "lead".
  it.each([
    ['contacted', ['Completed'], 'contacted'],
    ['vip', ['Completed', 'Cancelled'], 'existing'],
    [null, ['Cancelled'], 'lead'],
    [null, [], 'lead'],
    [null, ['Pending'], 'new'],
  ])('stage %o with jobs %o reads %s', (stage, statuses, shown) => {
    const own = statuses.map((status) => ({ status, customerId: 'c1' }))
    expect(TovrenaLists.customerStage({ ...customer, stage }, own)).toBe(shown)
  })

  it('spent: cancelled jobs give the first date but no money', () => {
    const own = [
      { customerId: 'c1', date: march(10), payments: [{ amount: 100 }, { amount: 20 }] },
      { customerId: 'c1', date: march(3), status: 'Cancelled', payments: [{ amount: 50 }] },
    ]
    expect(TovrenaLists.spentSince(customer, own)).toEqual({ amount: 120, since: march(3) })
    // Without id and e-mail no job matches, so the sum is 0 and the date falls back to
    // `createdAt`.
    expect(TovrenaLists.spentSince({ createdAt: march(1) }, own)).toEqual({ amount: 0, since: march(1) })
    const booked = { ...customer, createdAt: march(1) }
    // On March 2 both jobs are still to come, so neither gives the date, yet the 120 already paid
    // counts.
    expect(TovrenaLists.spentSince(booked, own, march(2))).toEqual({ amount: 120, since: march(1) })
  })
})

describe('customers', () => {
  const customers = [
    { id: 'a', name: 'José Díaz', email: 'jd@x.test', phone: '(555) 010-0199' },
    { id: 'b', name: 'Ann', email: 'ann@x.test', phone: null },
  ]
  const jobs = [{ customerId: 'b', status: 'Completed' }]
  // "5-0-1" becomes 501, which stands inside 5550100199. "01" has fewer than the three digits a
  // phone search needs, and no name or e-mail holds it.
  it.each([
    [{ query: ' JOSE ' }, ['a']],
    [{ query: 'díaz' }, ['a']],
    [{ query: '5-0-1' }, ['a']],
    [{ query: '01' }, []],
    [{ query: 'ANN@' }, ['b']],
    [{ stage: 'existing', jobs }, ['b']],
    [{ stage: 'lead', query: '', jobs }, ['a']],
    [{ stage: 'all' }, ['a', 'b']],
  ])('%o', (options, ids) => {
    expect(TovrenaLists.filterCustomers(customers, options).map((customer) => customer.id)).toEqual(ids)
  })

  it('export safe cells without a last line break', () => {
    // The leading "=" gets an apostrophe so that a spreadsheet reads it as text; quotes are
    // doubled, and a cell with a comma is quoted.
    const rows = [{ name: '=SUM(1)', email: 'a"b', address: 'Main St, 1', spent: 0, jobs: 2 }, { name: 'Ann' }]
    expect(TovrenaLists.customersCsv(rows)).toBe(
      'Name,Phone,Email,Address,Stage,Spent,First job,Last job,Jobs\r\n' +
        '\'=SUM(1),,"a""b","Main St, 1",,0.00,,,2\r\nAnn,,,,,0.00,,,',
    )
  })
})

describe('jobs', () => {
  // The odd values matter: "Odd" is no known status and is counted under "all" alone, the empty
  // status reads as a quote, and "noon" can't be read as a time.
  const jobs = [
    { jobNumber: '001', status: 'Pending', date: march(2), time: '10:00 AM', customer: { name: 'José' } },
    { jobNumber: '002', status: 'Confirmed', date: march(2), time: '9:00 AM', address: 'Elm St' },
    { jobNumber: '003', status: 'Odd', date: march(2), time: 'noon', service: 'Wax' },
    { jobNumber: '004', status: '', date: march(1), time: '5:00 PM' },
  ]
  const numbers = (list: typeof jobs) => list.map((job) => Number(job.jobNumber))
  it('filter by the status as read and by text', () => {
    expect(numbers(TovrenaLists.filterJobs(jobs, { status: 'Quote' }))).toEqual([1, 4])
    expect(numbers(TovrenaLists.filterJobs(jobs, { query: 'jose' }))).toEqual([1])
    // The sign is dropped before a digit, so "#002" is searched as "002".
    expect(numbers(TovrenaLists.filterJobs(jobs, { query: '#002' }))).toEqual([2])
    expect(numbers(TovrenaLists.filterJobs(jobs, { status: 'all', query: '00' }))).toEqual([1, 2, 3, 4])
  })
  it('are found by the phone number of their customer, however it is typed', () => {
    const called = [{ jobNumber: '055', customer: { name: 'Ana', phone: '(732) 555-0151' } }, ...jobs]
    for (const query of ['7325550151', '732-555 0151', '0151']) {
      expect(TovrenaLists.filterJobs(called, { query })).toEqual([called[0]])
    }
    // Three digits are too few for a phone in the jobs list, which asks for four, and letters make
    // the text an address, so its 0151 isn't tried as a phone.
    for (const query of ['732', '0151 Ocean Drive']) expect(TovrenaLists.filterJobs(called, { query })).toEqual([])
  })
  it('count under the five statuses', () => {
    const counts = { all: 4, Quote: 2, Confirmed: 1, 'In Progress': 0, Completed: 0, Cancelled: 0 }
    expect(TovrenaLists.countByStatus(jobs)).toEqual(counts)
  })
  it('sort by day and time in both directions', () => {
    // March 1 leads. Within March 2, "noon" counts as midnight and so comes before 9:00 and 10:00.
    expect(numbers(TovrenaLists.sortJobs(jobs, 'asc'))).toEqual([4, 3, 2, 1])
    expect(numbers(TovrenaLists.sortJobs(jobs, 'desc'))).toEqual([1, 2, 3, 4])
  })
})

describe('proposals', () => {
  // In the afternoon, so that an offer valid until March 10, stored as that midnight, would fail
  // if compared with the hour instead of the day.
  const today = march(10, 15)
  it.each([
    ['Sent', march(9), null, true],
    ['Draft', march(9), null, true],
    ['Sent', march(10), null, false],
    ['Accepted', march(9), null, false],
    ['Sent', march(9), 'job', false],
    ['Sent', null, null, false],
  ])('%s until %o, converted %o: expired %o', (status, validUntil, convertedToJobId, expired) => {
    expect(TovrenaLists.proposalExpired({ status, validUntil, convertedToJobId }, today)).toBe(expired)
  })
  // Descending order turns the groups of equal dates around, not the records in them, so 2 stays
  // before 3 both ways.
  it('without a date sort as the oldest, ties in their order', () => {
    const list = [{ n: 1 }, { n: 2, createdDate: march(1) }, { n: 3, createdDate: march(1) }]
    const order = (direction: string) => TovrenaLists.sortProposals(list, direction).map((proposal) => proposal.n)
    expect([order('asc'), order('desc')]).toEqual([
      [1, 2, 3],
      [2, 3, 1],
    ])
  })
})

describe('payments', () => {
  // Row 1 was paid at 23:30 and still falls within `to: march(5)`, whose end is the last
  // millisecond of that day. Row 2 has a date but no payments, so any date bound leaves it out.
  const rows = [
    { jobNumber: '1', status: 'Paid in Full', hasPayments: true, last: march(5, 23, 30), methods: ['Cash'] },
    { jobNumber: '2', status: 'Unpaid', hasPayments: false, last: march(5), pastDue: true },
    { jobNumber: '3', status: 'Deposit Paid', hasPayments: true, last: march(6), methods: ['Square', 'Cash'] },
  ]
  it.each([
    [{ status: 'Past due' }, '2'],
    [{ status: 'Unpaid' }, '2'],
    [{ to: march(5) }, '1'],
    [{ from: march(5) }, '1 3'],
    [{ from: march(6), method: 'Cash' }, '3'],
    [{ method: 'Square', query: '' }, '3'],
  ])('%o', (options, found) => {
    expect(
      TovrenaLists.filterPayments(rows, options)
        .map((row) => row.jobNumber)
        .join(' '),
    ).toBe(found)
  })
  it('count a past-due row twice', () => {
    // The statuses add up to 4 for 3 rows, since row 2 is both unpaid and past due.
    const counts = { all: 3, Unpaid: 1, 'Deposit Paid': 1, 'Paid in Full': 1, Refunded: 0, 'Past due': 1 }
    expect(TovrenaLists.countPayments(rows)).toEqual(counts)
  })
})

// None of these is the first number: one is the second phone, two belong to contacts. Ann's "555"
// isn't found, because the phone must contain the query and not the reverse.
it.each(['(732) 555-0152', '7325550153', '555-0154'])('%s finds the customer who can be reached there', (query) => {
  const phones = [{ number: '732-555-0151' }, { number: '732-555-0152' }]
  const record = { phone: '732-555-0151', phones, contacts: [{ phone: '+1 732 555 0153' }, { phone: '555 0154' }] }
  const bayline = { name: 'Bayline', phone: record.phone, record }
  expect(TovrenaLists.filterCustomers([bayline, { name: 'Ann', phone: '555' }], { query })).toEqual([bayline])
  expect(searchAdmin(query, [bayline]).map(({ title }) => title)).toEqual(['Bayline'])
})
