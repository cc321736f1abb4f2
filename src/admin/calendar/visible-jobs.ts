import { peopleOn } from '../../shared/business/job-view.ts'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { CATALOG_CATEGORIES, CATALOG_SERVICES, catalog, JOBS } from '../../shared/business/store.ts'
import { visibleJobs } from '../../shared/rules/calendar/calendar.ts'
import { jobsByDay } from '../../shared/rules/calendar/calendar-layout.ts'
import { daysOf } from '../../shared/rules/calendar/calendar-period.ts'
import { categoryFinder } from '../../shared/rules/catalog/catalog-index.ts'
import { dayNumber } from '../../shared/rules/time/days.ts'
import { assignedChoice, state } from './state.ts'

let days = new Map<number, JobRecord[]>()
const finder = () => categoryFinder(catalog.index, CATALOG_SERVICES, CATALOG_CATEGORIES)
let categoryOf = finder()

/** Sorts the jobs by their days, once for each change of the working set and not for each look at it. */
export function indexJobs(): void {
  days = jobsByDay(JOBS)
  categoryOf = finder()
}

/** The jobs of these days that the filters and the chosen person let through. */
export function calVisibleJobs(start: Date, end: Date): JobRecord[] {
  const jobs = daysOf({ start, end }).flatMap((day) => days.get(dayNumber(day)) ?? [])
  const { calHide: hide } = state
  return visibleJobs(jobs, { start, end, showQuotes: true, hide, categoryOf, assigned: assignedChoice(), peopleOn })
}
