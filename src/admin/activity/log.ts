import { db } from '../../shared/business/backend.ts'
import type { Row } from '../../shared/platform/database.ts'
import { latest } from '../../shared/platform/latest.ts'
import { rowsOf } from '../../shared/platform/rows.ts'
import { dateOfDay, datePlusDays } from '../../shared/rules/days.ts'
import { redraw } from '../core/views.ts'

/** The business's log, read page by page from the newest line on. */

const PAGE_ROWS = 50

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

export const log = {
  filter: 'all',
  /** Days as the date fields give them; empty for no limit. */
  from: '',
  to: '',
  rows: [] as ActivityEntry[],
  /** No older line is left. */
  done: false,
  loading: null as 'first' | 'more' | null,
  failed: false,
}

const ask = latest()

/** Starts again from the newest line, whatever is still being read. */
export function readFirst(changes: Partial<Pick<typeof log, 'filter' | 'from' | 'to'>> = {}): Promise<void> {
  Object.assign(log, changes)
  return readPage('first')
}

export async function readMore(): Promise<void> {
  if (!log.loading) await readPage('more')
}

async function readPage(which: 'first' | 'more'): Promise<void> {
  const isCurrent = ask()
  Object.assign(log, { loading: which, failed: false })
  redraw()
  const shown = which === 'more' ? log.rows : []
  const found = await read(shown).catch((error) => {
    console.warn('[Activity] load failed:', error)
    return null
  })
  if (!isCurrent()) return
  const known = new Set(shown.map(({ id }) => id))
  log.rows = [...shown, ...(found ?? []).filter(({ id }) => !known.has(id))]
  Object.assign(log, { loading: null, failed: !found, done: found !== null && found.length < PAGE_ROWS })
  redraw()
}

async function read(shown: readonly ActivityEntry[]): Promise<ActivityEntry[]> {
  let query = db.from('activity_log').select('*')
  const only = FILTERS.find(({ key }) => key === log.filter)?.only
  if (only) query = query.in(...only)
  const from = dateOfDay(log.from)
  if (from) query = query.gte('created_at', from.toISOString())
  const to = dateOfDay(log.to)
  if (to) query = query.lt('created_at', datePlusDays(to, 1).toISOString())
  // Lines written since the first page would push the ones already shown onto the next.
  if (shown[0]) query = query.lte('created_at', shown[0].created_at)
  return rowsOf(
    await query
      .order('created_at', { ascending: false })
      .order('id')
      .range(shown.length, shown.length + PAGE_ROWS - 1),
  )
}
