import { db } from '../business/backend.ts'
import { insertOnce } from '../business/new-rows.ts'
import type { JobRecord } from '../business/records/job.ts'
import type { NewRow } from '../platform/database.ts'
import { isUndone } from '../platform/refusals.ts'
import { messageOf, NoAnswer } from '../platform/rows.ts'
import { linesOf } from './lines.ts'
import { type BuilderState, fleetDiscountOf, jobRow, travelFeeOf } from './state.ts'

/**
 * Writes a new job: its row, its lines, then what is charged and taken off besides. Refused lines take the row away
 * again. Where an answer got lost the next try goes over the same rows, by their ids.
 */
export async function saveNewJob(state: BuilderState): Promise<void> {
  const { jobId, feeId, discountId } = state
  await step("Couldn't save the job", storeRow(jobRow(state)))
  const lines = db.rpc('job_save_items', { p_job: jobId, p_items: linesOf(state) }).throwOnError()
  await step("Couldn't save the services", lines, () => discardNewJob(jobId))
  // The job stands without these two; whoever reads it next sees which one is missing.
  const fee = travelFeeOf(state)
  if (fee) {
    await db.rpc('job_charge_add', { p_job: jobId, p_name: 'Travel fee', p_mode: 'fixed', p_value: fee, p_id: feeId })
  }
  if (fleetDiscountOf(state)) await db.rpc('job_fleet_discount_add', { p_job: jobId, p_id: discountId })
}

export function isComplete(state: BuilderState, { charges, discounts }: JobRecord): boolean {
  return (
    (!travelFeeOf(state) || charges.some(({ id }) => id === state.feeId)) &&
    (!fleetDiscountOf(state) || discounts.some(({ id }) => id === state.discountId))
  )
}

/** Takes back a job that was never finished. Answers whether nothing of it is left. */
export async function discardNewJob(id: string): Promise<boolean> {
  const { error } = await db.rpc('job_discard_new', { p_job: id })
  if (error) return false
  const { data } = await db.from('jobs').select('id').eq('id', id)
  return data?.length === 0
}

async function storeRow(row: NewRow<'jobs'> & { id: string }): Promise<void> {
  const isNew = await insertOnce(db.from('jobs').insert(row))
  // Something may have been changed in the form since the answer got lost.
  if (!isNew) await db.from('jobs').update(row).eq('id', row.id).throwOnError()
}

async function step(problem: string, write: PromiseLike<unknown>, undo?: () => Promise<unknown>): Promise<void> {
  try {
    await write
  } catch (error) {
    if (!isUndone(error)) throw new NoAnswer()
    await undo?.()
    throw new Error(`${problem}: ${messageOf(error)}`)
  }
}
