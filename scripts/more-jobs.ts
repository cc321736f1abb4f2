import { openDatabase } from '../backend/database.ts'

const OWN_NUMBERS = 100_000

/** Copies of rows of a table that differ from them in some columns. */
const copy = (table: string, job: string, columns: string) => `
  insert into ${table} select (jsonb_populate_record(${table}, jsonb_build_object('id', gen_random_uuid(), ${columns}))).*
    from ${table} join copies on ${job} = copies.of;`

/**
 * Multiplies every job with its lines and its money. Through the client library the database would work out each of them
 * anew, which takes many minutes.
 */
export async function multiplyJobs(folder: string, times: number): Promise<void> {
  const db = await openDatabase({ folder })
  await db
    .exec(`
      set session_replication_role = replica;
      create temp table copies as
        select id as of, gen_random_uuid() as id, n * ${OWN_NUMBERS} as further from jobs, generate_series(2, ${times}) n;
      ${copy('jobs', 'jobs.id', `'id', copies.id, 'job_number', job_number + further, 'inspection_token', gen_random_uuid()`)}
      ${copy('invoices', 'job_id', `'job_id', copies.id, 'invoice_number', invoice_number + further, 'public_token', gen_random_uuid()`)}
      ${['job_items', 'job_vehicles', 'job_addons', 'payments'].map((part) => copy(part, 'job_id', `'job_id', copies.id`)).join('')}`)
    .finally(() => db.close())
}
