/*
 * Builds a running system whose demo business has a chosen number of jobs, and keeps its folder
 * for the next call. businessOf empties the folder and starts the system, and fillBusiness writes
 * the rows through the owner's client. After that, with the system stopped, fillTeam and
 * multiplyJobs may work on the database folder directly. A mark file, written at the very end,
 * holds the day, the schema and the scripts that the data belongs to.
 */
import { randomUUID } from 'node:crypto'
import { existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import type { SupabaseClient } from '@supabase/supabase-js'
import { versionOf } from '../backend/copies.ts'
import { schemaVersion } from '../backend/database.ts'
import { EMPLOYEE, seedId } from '../backend/seed/ids.ts'
import { addDays } from '../src/shared/rules/time/days.ts'
import * as TovrenaTZ from '../src/shared/rules/time/tz.ts'
import { ownerClient } from '../tests/owner-client.ts'
import { RunningSystem } from '../tests/running-system.ts'
import { fillTeam } from './large-team.ts'
import { multiplyJobs } from './more-jobs.ts'

export interface Size {
  jobs: number
  customers: number
  /** So many of the jobs are filled in, the others are their copies. */
  distinctJobs?: number
  /** With last week of 40 further people. */
  team?: true
}

export const LARGE: Size = { jobs: 5000, customers: 2000 }
/** Years later. */
export const HUGE: Size = { jobs: 20_000, distinctJobs: 2500, customers: 8000 }
export const SMALL: Size = { jobs: 50, customers: 20 }
export const TEAM_OF_40: Size = { ...SMALL, team: true }

/** A job with 60 lines. */
export const LONG_JOB = seedId(10, 900)

const ROWS_PER_WRITE = 500
const SERVICES = 300
const FIRST = ['José', 'Ann', 'Marcus', 'Priya', 'Chloë', 'Dwayne', 'Lena', 'Tom']
const STATUS = ['Confirmed', 'Completed', 'Completed', 'Confirmed', 'Cancelled']
const TIMES = ['8:00 AM', '9:30 AM', '1:00 PM', '3:30 PM']
const TEAM = [EMPLOYEE.tech, EMPLOYEE.tech2, EMPLOYEE.contractor, EMPLOYEE.manager]

/**
 * Goes round the list: with four entries, n = 5 gives the second. The list must not be empty, as n
 * % 0 is NaN and finds nothing.
 */
const pick = <T>(list: readonly T[], n: number) => list[n % list.length]!
const many = <T>(length: number, make: (n: number) => T) => Array.from({ length }, (_, n) => make(n))

/**
 * Lets the demo business grow through the client library, as its people would: every job but one has two lines, and all
 * have two payments and an invoice.
 */
async function fillBusiness(owner: SupabaseClient, size: Size): Promise<void> {
  // Writes slices of 500 in order, so 5000 jobs take ten requests. A refused slice throws and
  // leaves the earlier ones in place.
  const insert = async (table: string, rows: object[]) => {
    for (let at = 0; at < rows.length; at += ROWS_PER_WRITE)
      await owner
        .from(table)
        .insert(rows.slice(at, at + ROWS_PER_WRITE))
        .throwOnError()
  }
  const customers = many(size.customers, (n) => ({
    id: randomUUID(),
    full_name: `${pick(FIRST, n)} Walker ${n}`,
    phone: `(404) 555-${String(n).padStart(4, '0')}`,
    email: `person${n}@example.com`,
    address: `${n} Elm Street, Decatur, GA 30030`,
  }))
  const vehicles = customers.map(({ id }) => ({
    id: randomUUID(),
    customer_id: id,
    year: '2021',
    make: 'Honda',
    model: 'Accord',
    vehicle_type: 'Cars/Sedans',
  }))
  const today = TovrenaTZ.businessDay(TovrenaTZ.DEFAULT)
  // The first job lies 30 days ahead and the dates run backwards from there. With 5000 jobs the
  // last has n = 4999, where 759.8 is cut to 759, so it was 729 days ago.
  const jobs = many(size.jobs, (n) => ({
    id: n ? randomUUID() : LONG_JOB,
    customer_id: pick(customers, n * 7).id,
    category: 'full',
    package: 'Premium Detail',
    status: pick(STATUS, n),
    // Two years back and a month ahead.
    service_date: addDays(today, 30 - Math.floor((n * 760) / size.jobs)),
    service_time: pick(TIMES, n),
    service_address: `${n} Elm Street, Decatur, GA 30030`,
    assigned_employee_ids: [pick(TEAM, n)],
    subtotal: 250,
    total: 250,
  }))

  await insert(
    'business_services',
    many(SERVICES, (n) => ({ category: 'full', package: `Package ${n}`, price: 100 + n, duration_minutes: 60 })),
  )
  await insert('customers', customers)
  await insert('vehicles', vehicles)
  await insert('jobs', jobs)
  for (const [n, job] of jobs.entries()) {
    // The same n * 7 as for the job's customer, and vehicles stand in the order of customers, so
    // the vehicle is that customer's own. With 2000 of them, job 300 gets 2100 % 2000 = 100.
    const vehicle_id = pick(vehicles, n * 7).id
    const lines = [
      { kind: 'service', name: 'Premium Detail', unit_price: 250, duration_minutes: 180, vehicle_id },
      { kind: 'addon', name: 'Pet Hair Removal', unit_price: 50, duration_minutes: 15, vehicle_id },
    ]
    // Job 0 is LONG_JOB: thirty times the two lines make its 60.
    await owner
      .rpc('job_save_items', { p_job: job.id, p_items: n ? lines : many(30, () => lines).flat() })
      .throwOnError()
  }
  // 75 and 225 add up to 300, as do the two lines of 250 and 50, and the invoice below says the
  // same.
  await insert(
    'payments',
    jobs.flatMap(({ id, service_date }) =>
      [75, 225].map((amount) => ({ job_id: id, amount, payment_method: 'Card', payment_date: service_date })),
    ),
  )
  await insert(
    'invoices',
    jobs.map(({ id, customer_id }) => ({ job_id: id, customer_id, status: 'Sent', original_amount: 300 })),
  )
}

const FILLERS = ['large-business.ts', 'large-team.ts', 'more-jobs.ts'].map((name) =>
  fileURLToPath(new URL(name, import.meta.url)),
)

/**
 * A running system whose demo business has this size. Filling a large one takes a minute, so that it is kept until the
 * day or the schema is another.
 */
export async function businessOf(size: Size): Promise<RunningSystem> {
  const folder = fileURLToPath(new URL(`../.data/bench-${size.jobs}${size.team ? '-team' : ''}`, import.meta.url))
  const mark = join(folder, 'filled')
  const today = TovrenaTZ.businessDay(TovrenaTZ.DEFAULT)
  const version = `${today} ${schemaVersion()} ${versionOf(FILLERS)}`
  const start = () => RunningSystem.start({ data: ['--data', folder, '--seed', 'test'] })
  if (existsSync(mark) && readFileSync(mark, 'utf8') === version) return start()

  console.log(`Filling a business with ${size.jobs} jobs …`)
  rmSync(folder, { recursive: true, force: true })
  let system = await start()
  const { jobs, distinctJobs = jobs, team } = size
  await fillBusiness(await ownerClient(system.url), { ...size, jobs: distinctJobs })
  // Both steps open the database folder themselves, so the system stops first. The team goes
  // before the copying, which takes every row of jobs and would so include the team's. HUGE gives
  // 20,000 / 2500 = 8: each job and seven copies.
  if (team || distinctJobs < jobs) {
    await system.stop()
    const database = join(folder, 'database')
    if (team) await fillTeam(database)
    if (distinctJobs < jobs) await multiplyJobs(database, jobs / distinctJobs)
    system = await start()
  }
  // Comes last, so that a fill that broke off has no mark and is started over.
  writeFileSync(mark, version)
  return system
}
