import type { NewRow, Row, RowChange } from '../platform/database.ts'
import { readIn, rowsOf } from '../platform/rows.ts'
import { newId } from '../rules/values/new-id.ts'
import { type LogLine, telling } from './activity-log.ts'
import { db } from './backend.ts'
import { tick } from './collections.ts'
import { insertOnce } from './new-rows.ts'
import { canDo } from './person.ts'
import { type ProposalRecord, proposalFromRow } from './records/estimate.ts'
import { changed, records } from './store.ts'
import { holds } from './stored.ts'
import { Writes } from './writes.ts'

/** Reading and writing estimates. What its customer approved online stays as it is, and whoever tries to change it is told. */

export const findEstimate = (id: string) => records.proposals.get(id)

export type EstimateColumns = RowChange<'proposals'>

/** Those that are gone, or that the person may not see, leave the page. */
export async function readEstimates(ids: readonly string[]): Promise<void> {
  const asked = tick()
  const rows = await readIn(ids, (group) => db.from('proposals').select('*').in('id', group))
  records.proposals.takeOf(ids, canDo('proposals', 'view') ? rows.map(proposalFromRow) : [], asked)
  changed()
}

export async function readEstimate(id: string): Promise<ProposalRecord> {
  await readEstimates([id])
  const estimate = findEstimate(id)
  if (!estimate) throw new Error('This estimate does not exist any more, or you may not see it.')
  return estimate
}

const writes = new Writes(records.proposals, readEstimate)

/** Every write of an estimate goes through here. `find` tells from it whether a write without an answer was stored. */
export const writeEstimate = <Answer>(
  id: string,
  send: () => PromiseLike<Answer>,
  find: (estimate: ProposalRecord | undefined) => Answer | undefined,
) => writes.run(id, send, find)

/** A new estimate, whose id was made where the form was opened. The database gives it its number. */
export async function addEstimate(row: NewRow<'proposals'> & { id: string }): Promise<ProposalRecord> {
  const { id } = row
  const isNew = await writeEstimate(
    id,
    () => insertOnce(db.from('proposals').insert(row)),
    (estimate) => estimate && holds(estimate.row, row),
  )
  // Something may have been corrected in the form since the answer got lost.
  if (!isNew) await changeEstimate(id, row)
  return findEstimate(id) ?? readEstimate(id)
}

export async function changeEstimate(id: string, columns: EstimateColumns, line?: LogLine): Promise<void> {
  const { version, ...stored } = columns
  if (await changeOpenEstimate(id, columns, { line, isStored: (row) => holds(row, stored) })) return
  const { row } = await readEstimate(id)
  throw new Error(row.accepted_at ? APPROVED : 'You may not change this estimate.')
}

export const DECLINED = 'The customer declined this estimate meanwhile.'
const APPROVED = 'The customer approved this estimate online meanwhile, so it stays as it is.'

export type SentEstimate = Row<'proposals'> & { public_token: string }

/**
 * Gives an estimate its public link and marks it as sent, once: whoever sends it later finds the link that the customer
 * has already.
 */
export async function publishEstimate(id: string, line?: LogLine): Promise<SentEstimate> {
  let { row } = await readEstimate(id)
  if (!row.public_token) {
    const columns = { public_token: newId(), sent_at: new Date().toISOString(), status: 'Sent' }
    const first = await changeOpenEstimate(id, columns, {
      line,
      only: (change) => change.is('public_token', null).in('status', ['Draft', 'Sent']),
      isStored: ({ public_token }) => public_token !== null,
    })
    row = first ?? (await readEstimate(id)).row
  }
  if (row.accepted_at) throw new Error(APPROVED)
  if (row.status === 'Declined') throw new Error(DECLINED)
  if (!row.public_token) throw new Error('You may not send this estimate.')
  return { ...row, public_token: row.public_token }
}

const change = (id: string, columns: EstimateColumns, line?: LogLine) =>
  telling(db.from('proposals').update(columns), line).eq('id', id).is('accepted_at', null)

type Change = ReturnType<typeof change>

interface ChangeOptions {
  line?: LogLine | undefined
  only?: (change: Change) => Change
  /** Whether the estimate shows that the change is stored, for when its answer got lost. */
  isStored: (row: Row<'proposals'>) => boolean
}

/** Writes where the estimate is not approved and the condition holds; answers with nothing where it does not. */
async function changeOpenEstimate(
  id: string,
  columns: EstimateColumns,
  { line, only = (all) => all, isStored }: ChangeOptions,
): Promise<Row<'proposals'> | undefined> {
  const [row] = await writeEstimate(
    id,
    async () => rowsOf(await only(change(id, columns, line)).select('*')),
    (estimate) => (estimate && isStored(estimate.row) ? [estimate.row] : undefined),
  )
  return row
}
