import type { PGlite } from '@electric-sql/pglite'
import { DEFAULT as HOME_ZONE } from '../../src/shared/rules/time/tz.ts'
import { seedActivity } from './activity.ts'
import { seedCatalog } from './catalog.ts'
import { seedCustomers } from './customers.ts'
import { seedEvents } from './events.ts'
import { seedGiftCards } from './gift-cards.ts'
import { seedHarbor } from './harbor.ts'
import { seedJobEvents, seedJobs } from './jobs.ts'
import { seedMessages } from './messages.ts'
import { seedMoney } from './money.ts'
import { seedPeople } from './people.ts'
import { demoJobs, TEST_JOBS } from './plan.ts'
import { seedRequests } from './requests.ts'
import { Calendar } from './rows.ts'
import { seedTime } from './time.ts'

/** `demo` is a business in full swing, `test` has a few jobs to start from, `empty` only businesses and people. */
export type SeedKind = 'demo' | 'test' | 'empty'

/** Fills a new database. All days are counted from `now`. */
export async function seed(db: PGlite, kind: SeedKind, now = new Date()): Promise<void> {
  const calendar = new Calendar(now, HOME_ZONE)
  await db.transaction(async (tx) => {
    await seedPeople(tx, calendar)
    if (kind === 'empty') return
    await seedCatalog(tx, calendar)
    if (kind === 'test') {
      await seedCustomers(tx, calendar, ['nora', 'siobhan', 'priya'])
      await seedJobs(tx, calendar, TEST_JOBS)
      return
    }
    const jobs = demoJobs(calendar)
    await seedCustomers(tx, calendar)
    await seedJobs(tx, calendar, jobs)
    await seedJobEvents(tx, calendar)
    await seedGiftCards(tx, calendar)
    await seedMoney(tx, calendar, jobs)
    await seedRequests(tx, calendar)
    await seedMessages(tx, calendar)
    await seedTime(tx, calendar, jobs)
    await seedEvents(tx, calendar)
    await tx.exec('delete from activity_log')
    await seedActivity(tx, calendar, jobs)
    await seedHarbor(tx, now)
  })
  // Every page that opens in the next seconds would read all of it a second time.
  await db.exec(`update changed_records set changed_at = changed_at - interval '1 day'`)
}
