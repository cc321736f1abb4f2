import type { NewRow, Row, RowChange } from '../platform/database.ts'
import { readIn, rowsOf } from '../platform/rows.ts'
import { newId } from '../rules/values/new-id.ts'
import { db } from './backend.ts'
import { tick } from './collections.ts'
import { insertOnce } from './new-rows.ts'
import { canDo } from './person.ts'
import { type ProposalRecord, proposalFromRow } from './records/estimate.ts'
import { changed, records } from './store.ts'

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

/** A new estimate, whose id was made where the form was opened. The database gives it its number. */
export async function addEstimate(row: NewRow<'proposals'> & { id: string }): Promise<ProposalRecord> {
  const isNew = await insertOnce(db.from('proposals').insert(row))
  // Something may have been corrected in the form since the answer got lost.
  return isNew ? readEstimate(row.id) : changeEstimate(row.id, row)
}

export async function changeEstimate(id: string, columns: EstimateColumns): Promise<ProposalRecord> {
  const estimate = await changeOpenEstimate(id, columns).catch((error) => {
    // Without an answer nobody knows what is stored.
    readEstimate(id).catch(() => undefined)
    throw error
  })
  if (estimate) return estimate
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
export async function publishEstimate(id: string): Promise<SentEstimate> {
  const columns = { public_token: newId(), sent_at: new Date().toISOString(), status: 'Sent' }
  const first = await changeOpenEstimate(id, columns, (change) =>
    change.is('public_token', null).in('status', ['Draft', 'Sent']),
  )
  const { row } = first ?? (await readEstimate(id))
  if (row.accepted_at) throw new Error(APPROVED)
  if (row.status === 'Declined') throw new Error(DECLINED)
  if (!row.public_token) throw new Error('You may not send this estimate.')
  return { ...row, public_token: row.public_token }
}

const change = (id: string, columns: EstimateColumns) =>
  db.from('proposals').update(columns).eq('id', id).is('accepted_at', null)

type Change = ReturnType<typeof change>

/** Writes where the estimate is not approved and the condition holds; answers with nothing where it does not. */
export async function changeOpenEstimate(
  id: string,
  columns: EstimateColumns,
  only: (change: Change) => Change = (all) => all,
): Promise<ProposalRecord | undefined> {
  const answer = () => only(change(id, columns)).select('*')
  return show(await records.proposals.write(id, async () => rowsOf(await answer())))
}

function show(rows: Row<'proposals'>[]): ProposalRecord | undefined {
  const [estimate] = records.proposals.take(rows.map(proposalFromRow))
  changed()
  return estimate
}
