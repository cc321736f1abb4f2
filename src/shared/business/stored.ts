import { rowsOf } from '../platform/rows.ts'
import { isSame } from '../rules/values/merged.ts'
import { db } from './backend.ts'

type Table = 'jobs' | 'customers' | 'vehicles' | 'employees' | 'proposals'

/** Whether a row holds these values by now: what was sent may be stored, though its answer got lost. Else undefined. */
export async function isStored(table: Table, id: string, columns: object): Promise<true | undefined> {
  const names = Object.keys(columns)
  // The columns are known only here, which the client's types can't follow.
  const answer = await db
    .from(table as 'jobs')
    .select(names.join())
    .eq('id', id)
  const [row] = rowsOf(answer as unknown as { data: Record<string, unknown>[] | null; error: null })
  return (row && holds(row, columns)) || undefined
}

export const holds = (row: object, columns: object): boolean =>
  Object.entries(columns).every(([name, sent]) => isStoredAs((row as Record<string, unknown>)[name], sent))

/** Numbers and moments may be written in another way. */
function isStoredAs(stored: unknown, sent: unknown): boolean {
  if (isSame(stored, sent ?? null)) return true
  if (typeof stored === 'number') return stored === Number(sent)
  const isMoment = typeof stored === 'string' && stored.includes('T') && typeof sent === 'string'
  return isMoment && Date.parse(stored) === Date.parse(sent)
}
