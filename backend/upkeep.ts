import type { PGlite } from '@electric-sql/pglite'

/** Tables of which a tenth has changed, as a hosted database picks them; and those that were never looked at. */
const CHANGED = `
  select format('%I.%I', schemaname, s.relname) as name
  from pg_stat_user_tables s join pg_class c on c.oid = relid
  where n_mod_since_analyze > 100 + n_live_tup / 10 or reltuples < 0`

/**
 * Clears dead rows away and counts what is there, which a hosted database does by itself. Without the counts the
 * database guesses how to read, and reads a large business ten times slower.
 */
export async function upkeep(db: PGlite): Promise<void> {
  // The newest changes are otherwise told up to a second late.
  await db.query('select pg_stat_force_next_flush()')
  const { rows } = await db.query<{ name: string }>(CHANGED)
  if (rows.length) await db.exec(`vacuum (analyze) ${rows.map(({ name }) => name).join(', ')}`)
}
