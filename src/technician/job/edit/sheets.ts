/*
 * Opens the edit sheet that is asked for by name, with the job as the store has it at that moment;
 * an id that finds no job opens nothing.
 */
import { findJob } from '../../../shared/business/store.ts'
import { openCustomerSheet } from './customer.ts'
import { openDateSheet } from './date.ts'
import { openPeopleSheet } from './people.ts'
import { openPriceSheet } from './price.ts'
import { openServiceSheet } from './service.ts'

const SHEETS = {
  service: openServiceSheet,
  price: openPriceSheet,
  customer: openCustomerSheet,
  people: openPeopleSheet,
  date: openDateSheet,
}

export function openSheet(jobId: string, what: keyof typeof SHEETS): void {
  const job = findJob(jobId)
  if (job) SHEETS[what](job)
}
