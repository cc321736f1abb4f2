/*
 * Reads the drive legs of a span of days, both ends included, and builds the company's log from
 * them. The jobs joined to the legs are gathered by id first, because companyLog takes legs and
 * jobs apart.
 */
import { db } from '../../shared/business/backend.ts'
import { readAll } from '../../shared/platform/rows.ts'
import { companyLog, type LoggedJob, type MileageLogRow } from '../../shared/rules/pay/miles.ts'
import type { Day } from '../../shared/rules/time/days.ts'

const COLUMNS =
  'id,employee_id,job_id,kind,day,sent_at,from_lat,from_lng,to_text,miles,minutes,jobs(job_number,service_address,customers(full_name,address))'

export interface MileageLog {
  from: Day
  to: Day
  trips: MileageLogRow[]
  /** Some trips led to jobs that this person can't read. */
  lacksJobs: boolean
}

export async function readMileage(from: Day, to: Day): Promise<MileageLog> {
  // The id comes last in the order to settle ties: without it, legs with equal times could repeat
  // or go missing between two ranges.
  const legs = await readAll((first, last) =>
    db
      .from('drive_legs')
      .select(COLUMNS)
      .gte('day', from)
      .lte('day', to)
      .order('day')
      .order('sent_at')
      .order('id')
      .range(first, last),
  )
  const jobs: Record<string, LoggedJob> = {}
  for (const { job_id, jobs: job } of legs) {
    // A leg without a job, or with one that can't be read, adds nothing here.
    if (!job_id || !job) continue
    jobs[job_id] = {
      job_number: job.job_number,
      customer_name: job.customers?.full_name,
      address: job.service_address || job.customers?.address,
    }
  }
  const lacksJobs = legs.some(({ job_id, jobs: job }) => job_id && !job)
  return { from, to, trips: companyLog(legs, jobs, from, to), lacksJobs }
}
