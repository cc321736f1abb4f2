/*
 * Searches the customers and jobs in memory and pairs each hit with a function that opens it. A
 * kind whose screen is not there is left out of the search, so no result leads nowhere.
 */
import { withTrueDates } from '../../shared/business/records/job.ts'
import { screens } from '../../shared/business/screens.ts'
import { CUSTOMERS, JOBS } from '../../shared/business/store.ts'
import { today } from '../../shared/business/today.ts'
import { comingFirst, searchAdmin } from '../../shared/rules/search.ts'
import type { SearchResult } from '../../shared/shell/options.ts'

/** Finds what the console holds in memory and says how each result opens. */
export function search(text: string): SearchResult[] {
  const { openCustomer, openJob } = screens
  const customers = openCustomer
    ? Array.from(CUSTOMERS, (row) => ({
        key: row.id,
        name: row.full_name || row.business_name,
        email: row.email,
        phone: row.phone,
      }))
    : []
  return searchAdmin(text, customers, openJob ? comingFirst(withTrueDates(JOBS), today()) : []).map(
    ({ kind, key, title, subtitle }) => ({
      kind,
      title,
      subtitle,
      open: () => {
        if (kind === 'customer') return openCustomer?.(key)
        // The key of a job is its number, while `openJob` wants the local id. It is looked up on
        // opening, as the list may have changed since.
        const job = JOBS.find((job) => job.jobNumber === key)
        if (job) openJob?.(job.id)
      },
    }),
  )
}
