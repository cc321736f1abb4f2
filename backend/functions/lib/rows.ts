import type { PGlite, Transaction } from '@electric-sql/pglite'
import { Refusal } from '../call.ts'
import { id } from './fields.ts'

export type Database = PGlite | Transaction

/** A row as the apps read it: amounts are numbers, days and moments are texts. */
export async function find<Row>(db: Database, table: string, where: string, values: unknown[]): Promise<Row[]> {
  const sql = `select to_jsonb(r) as row from ${table} r where ${where}`
  const { rows } = await db.query<{ row: Row }>(sql, values)
  return rows.map(({ row }) => row)
}

/** The row with the id that a request names. */
export async function rowOf<Row>(db: Database, table: string, given: unknown): Promise<Row> {
  const [row] = await find<Row>(db, table, 'id = $1', [id(given)])
  if (!row) throw new Refusal(404, 'Not found.')
  return row
}
