import { listsToFollow, readEventsAgain } from '../shared/business/answers.ts'
import { readCustomers } from '../shared/business/customers.ts'
import { followRecords } from '../shared/business/followed-records.ts'
import { isMine, loadJobs } from '../shared/business/jobs.ts'
import { findCustomer } from '../shared/business/store.ts'
import { showToast } from '../shared/ui/layers/toast.ts'
import { isShownEvent, isShownJob, loadWeek } from './load.ts'

/** Follows the person's jobs and events of the coming days live, with the customers whom they are about. */
export function followDays(): void {
  followRecords({
    jobs: async (ids, made) => {
      const read = await loadJobs(ids, isShownJob)
      if (read.some((job) => made.has(job.id) && isMine(job))) showToast('New job assigned!', 'success')
    },
    events: (ids) => readEventsAgain(ids, isShownEvent),
    customers: (ids) => readCustomers(ids.filter(findCustomer)),
    ...listsToFollow(loadWeek),
  })
}
