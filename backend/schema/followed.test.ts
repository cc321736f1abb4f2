/*
 * Reads the triggers of every public table from the catalog and compares the tables that announce
 * no change with a list of reasoned exceptions. A new table therefore fails the test until it gets
 * a trigger or a reason.
 */
import { expect, test } from 'vitest'
import { KINDS } from '../../src/shared/business/followed-kinds.ts'
import { openDatabase } from '../database.ts'

/** Tables whose changes open pages are not told of, and why nobody misses them. */
const NOT_FOLLOWED = {
  job_item_commissions: 'written with the lines of its job',
  job_commissions: 'written with a step of its job',
  time_entry_edits: 'written with its shift',
  invoice_payments: 'written with a payment of the job',
  invoice_refunds: 'written with a payment of the job',
  sms_opt_outs: 'follows a text that came in',
  sms_blocks: 'read whenever conversations are opened',
  sms_thread_flags: 'read whenever conversations are opened',
  changed_records: 'tells of the others',
}

test('open pages hear of every table, or it is said why not', async () => {
  const db = await openDatabase()
  // Postgres ends each trigger argument with a zero byte, so the part before the first `\000` is
  // the kind. The left join keeps tables without triggers, for which both answers are null.
  const { rows } = await db.query<{ name: string; kind: string | null; told: boolean }>(`
    select relname as name, bool_or(tgname = 'a_tell_change') as told,
      max(split_part(encode(tgargs, 'escape'), '\\000', 1)) filter (where tgname = 'e_note_change') as kind
    from pg_class left join pg_trigger on tgrelid = pg_class.oid
    where relnamespace = 'public'::regnamespace and relkind = 'r' group by relname`)
  const unheard = rows.filter(({ name, kind, told }) => name === 'changed_records' || !(kind || told))
  expect(unheard.map(({ name }) => name).sort()).toEqual(Object.keys(NOT_FOLLOWED).sort())
  // Holds in both directions: a kind that no trigger passes fails as well as one missing from
  // `KINDS`.
  expect([...new Set(rows.flatMap(({ kind }) => kind ?? []))].sort()).toEqual([...KINDS].sort())
  await db.close()
})
