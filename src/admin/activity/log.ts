/*
 * Turns the chosen filter and dates into a query on the activity log and keeps the rows read so
 * far in one shared list. A change of choice goes through choose, which stores it and then reads
 * from the first page; read takes its conditions from choice when it runs, so that order matters.
 */
import { db } from '../../shared/business/backend.ts'
import { OwnRows } from '../../shared/business/own-rows.ts'
import type { Row } from '../../shared/platform/database.ts'
import { rowsOf } from '../../shared/platform/rows.ts'
import { dateOfDay, datePlusDays } from '../../shared/rules/time/days.ts'
import { redraw } from '../core/views.ts'

/** The business's log, read page by page from the newest line on. */

export type ActivityEntry = Row<'activity_log'>

interface Filter {
  key: string
  label: string
  only?: [column: 'entity' | 'action', values: string[]]
}

export const FILTERS: readonly Filter[] = [
  { key: 'all', label: 'All' },
  { key: 'job', label: 'Jobs', only: ['entity', ['job']] },
  { key: 'payment', label: 'Payments', only: ['action', ['payment', 'refund', 'invoice']] },
  { key: 'customer', label: 'Customers', only: ['entity', ['customer']] },
  { key: 'proposal', label: 'Proposals', only: ['entity', ['proposal']] },
  { key: 'team', label: 'Team', only: ['entity', ['employee']] },
  { key: 'settings', label: 'Settings', only: ['entity', ['settings']] },
]

/** Days as the date fields give them; empty for no limit. */
export const choice = { filter: 'all', from: '', to: '' }

export const log = new OwnRows<ActivityEntry>({ read, pageRows: 50, redraw })

export function choose(changes: Partial<typeof choice>): void {
  // Keys left out keep their value, so picking another filter leaves the dates alone.
  Object.assign(choice, changes)
  void log.readFirst()
}

async function read(shown: readonly ActivityEntry[], pageRows: number): Promise<ActivityEntry[]> {
  let query = db.from('activity_log').select('*')
  const only = FILTERS.find(({ key }) => key === choice.filter)?.only
  if (only) query = query.in(...only)
  const from = dateOfDay(choice.from)
  if (from) query = query.gte('created_at', from.toISOString())
  const to = dateOfDay(choice.to)
  // The last day counts in full: a choice of 5 March takes in what is earlier than 6 March.
  if (to) query = query.lt('created_at', datePlusDays(to, 1).toISOString())
  // Lines written since the first page would push the ones already shown onto the next.
  if (shown[0]) query = query.lte('created_at', shown[0].created_at)
  // Lines of the same time are ordered by id, so that a page break among them falls in the same
  // place on each read. Both ends of the range are included: with 50 rows shown, it asks for 50 to
  // 99.
  return rowsOf(
    await query
      .order('created_at', { ascending: false })
      .order('id')
      .range(shown.length, shown.length + pageRows - 1),
  )
}
