import { db } from '../business/backend.ts'
import { messageOf, readAll } from '../platform/rows.ts'

/** What is known of numbers and of conversations beside their messages. */
export interface Marks {
  /** Numbers that replied STOP. */
  stopped: Set<string>
  /** Numbers that the business blocked. */
  blocked: Set<string>
  /** Keys of conversations. */
  starred: Set<string>
}

/** A group that can't be read stays as it was. */
export async function readMarks(): Promise<Partial<Marks>> {
  const [stopped, blocked, starred] = await Promise.all([
    marked(
      (from, to) =>
        db.from('sms_opt_outs').select('phone').not('opted_out_at', 'is', null).order('phone').range(from, to),
      ({ phone }) => phone,
    ),
    marked(
      (from, to) => db.from('sms_blocks').select('phone').order('phone').range(from, to),
      ({ phone }) => phone,
    ),
    marked(
      (from, to) =>
        db.from('sms_thread_flags').select('thread_key').is('starred', true).order('thread_key').range(from, to),
      ({ thread_key }) => thread_key,
    ),
  ])
  return { ...(stopped && { stopped }), ...(blocked && { blocked }), ...(starred && { starred }) }
}

async function marked<T>(
  page: Parameters<typeof readAll<T>>[0],
  pick: (row: T) => string,
): Promise<Set<string> | null> {
  try {
    return new Set((await readAll(page)).map(pick))
  } catch (error) {
    console.warn('[msgcenter] marks not read:', messageOf(error))
    return null
  }
}
