/*
 * Answers a call of a database function by name, with its arguments in a JSON object. The catalog
 * supplies the fitting function and its types, from which one statement is built; the kind of
 * result then decides between rows, an empty 204 and a single JSON value.
 */
import type { Transaction } from '@electric-sql/pglite'
import { type Answer, Failure, isObject } from '../http.ts'
import { type Catalog, type Procedure, quote } from './catalog.ts'
import { answerRows, ROW_LIMIT } from './rows.ts'
import { asJson } from './sql.ts'

/** The procedure with this name that takes the arguments sent. */
function procedureFor(catalog: Catalog, name: string, sent: string[]): Procedure {
  // Of several functions with this name the first that fits is taken: it must know every argument
  // sent, and every argument it requires must be sent.
  const found = catalog.procedures.get(name)?.find(({ arguments: known }) => {
    const names = known.map((argument) => argument.name)
    return (
      sent.every((argument) => names.includes(argument)) &&
      known.every((argument) => !argument.required || sent.includes(argument.name))
    )
  })
  if (found) return found
  const list = sent.length ? `(${sent.join(', ')})` : ' without parameters'
  throw new Failure(404, `Could not find the function public.${name}${list} in the schema cache`, 'PGRST202')
}

export async function answerCall(
  tx: Transaction,
  catalog: Catalog,
  name: string,
  body: unknown,
  single: boolean,
): Promise<Answer> {
  if (!isObject(body)) throw new Failure(400, 'The request body must be a JSON object.', 'PGRST102')
  const sent = Object.keys(body)
  const procedure = procedureFor(catalog, name, sent)
  // Arguments that were not sent stay out of the call, so the database fills in their defaults.
  const taken = procedure.arguments.filter((argument) => sent.includes(argument.name))
  const given = taken.map((argument) => `${quote(argument.name)} => sent.${quote(argument.name)}`).join(', ')
  const types = taken.map((argument) => `${quote(argument.name)} ${argument.type}`).join(', ')
  const call = `public.${quote(name)}(${given})`
  // All values travel as one JSON parameter: for p_job of type uuid this reads sent("p_job" uuid),
  // and the database converts the value. Without arguments a one-row source makes the function run
  // once.
  const source = taken.length ? `json_to_record($1::text::json) as sent(${types})` : '(select 1) as sent'
  const values = taken.length ? [JSON.stringify(body)] : []

  if (procedure.returns === 'rows') {
    const rows = `select answer.* from ${source}, ${call} as answer limit ${ROW_LIMIT}`
    const answer = await tx.query<{ body: string; rows: number }>(asJson(rows), values)
    return answerRows(200, answer.rows[0] ?? { body: '[]', rows: 0 }, single)
  }
  if (procedure.returns === 'nothing') {
    await tx.query(`select ${call} from ${source}`, values)
    return { status: 204 }
  }
  const { rows } = await tx.query<{ body: string | null }>(
    `select to_json(${call})::text as body from ${source}`,
    values,
  )
  return { status: 200, headers: { 'Content-Type': 'application/json; charset=utf-8' }, body: rows[0]?.body ?? 'null' }
}
