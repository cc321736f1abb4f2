/*
 * Searches the customers and jobs held in the store and turns each hit into a result that can open
 * its record. The prepared search is made through oncePerChange, so the lists are not mapped again
 * for every typed text.
 */
import { canDo } from '../../../shared/business/person.ts'
import { withTrueDates } from '../../../shared/business/records/job.ts'
import { screens } from '../../../shared/business/screens.ts'
import { CUSTOMERS, JOBS, oncePerChange } from '../../../shared/business/store.ts'
import { deviceToday } from '../../../shared/business/today.ts'
import { adminSearch, comingFirst } from '../../../shared/rules/lists/search.ts'
import type { SearchResult } from '../../../shared/shell/options.ts'

const find = oncePerChange(() => {
  const customers = CUSTOMERS.map((row) => ({
    key: row.id,
    name: row.full_name || row.business_name,
    email: row.email,
    phone: row.phone,
    record: row,
  }))
  const jobs = comingFirst(withTrueDates(JOBS), deviceToday())
  // A kind whose screen is missing is left out, since its results could not be opened. Customers
  // also need the permission to view them.
  return adminSearch(screens.openCustomer && canDo('customers', 'view') ? customers : [], screens.openJob ? jobs : [])
})

/** Finds what the console holds in memory and says how each result opens. */
export function search(text: string): SearchResult[] {
  const { openCustomer, openJob } = screens
  return find()(text).map(({ kind, key, title, subtitle }) => ({
    kind,
    title,
    subtitle,
    open: () => {
      if (kind === 'customer') return openCustomer?.(key)
      // A job hit is keyed by its number while openJob takes the id, so the record is looked up on
      // opening.
      const job = JOBS.find((job) => job.jobNumber === key)
      if (job) openJob?.(job.id)
    },
  }))
}
