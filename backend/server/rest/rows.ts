import type { IncomingMessage } from 'node:http'
import type { Transaction } from '@electric-sql/pglite'
import { type Answer, Failure, isObject, readJson } from '../http.ts'
import { type Catalog, column, quote, type Table } from './catalog.ts'
import {
  type Condition,
  type Order,
  parseColumns,
  parseCount,
  parseFilter,
  parseGroup,
  parseOrder,
  parseSelect,
  type Selected,
} from './query.ts'
import { asJson, orderSql, Parameters, returnedPart, selectSql, whereSql } from './sql.ts'

/** More rows than this are never answered at once. */
export const ROW_LIMIT = 1000
/** The embedded database answers nobody else meanwhile. A hosted one breaks off what takes too long. */
const MOST_WRITTEN = 5000

const NOT_FILTERS = new Set(['select', 'order', 'limit', 'offset', 'columns', 'on_conflict'])

/** A request for rows of one table, read but not yet run. */
export interface RowRequest {
  method: string
  table: Table
  select: Selected[]
  conditions: Condition[]
  order?: Order[]
  offset: number
  limit: number
  prefer: Set<string>
  /** Exactly one row is wanted, not a list. */
  single: boolean
  columns?: string[]
  onConflict: string[]
  body: unknown
}

export function wantsOneRow(req: IncomingMessage): boolean {
  return (req.headers.accept ?? '').includes('application/vnd.pgrst.object')
}

export async function readRowRequest(req: IncomingMessage, table: Table, query: URLSearchParams): Promise<RowRequest> {
  const method = req.method ?? 'GET'
  const conditions = [...query].flatMap(([name, value]) => {
    if (NOT_FILTERS.has(name)) return []
    return name === 'or' || name === 'and' ? parseGroup(name, value) : parseFilter(name, value)
  })
  const range = /^(?:items=)?(\d{1,9})-(\d{0,9})$/.exec(String(req.headers.range ?? ''))
  const offset = parseCount(query.get('offset')) ?? Number(range?.[1] ?? 0)
  const asked = parseCount(query.get('limit')) ?? (range?.[2] ? Number(range[2]) - offset + 1 : ROW_LIMIT)
  const order = query.get('order')
  const columns = query.get('columns')
  const writes = method === 'POST' || method === 'PATCH'
  return {
    method,
    table,
    select: parseSelect(query.get('select') ?? '*'),
    conditions,
    order: order ? parseOrder(order) : undefined,
    offset,
    limit: Math.max(0, Math.min(asked, ROW_LIMIT)),
    prefer: new Set(String(req.headers.prefer ?? '').split(/\s*,\s*/)),
    single: wantsOneRow(req),
    columns: columns === null ? undefined : parseColumns(columns),
    onConflict: (query.get('on_conflict') ?? '').split(',').filter(Boolean),
    body: writes ? await readJson(req) : undefined,
  }
}

interface Rows {
  body: string
  rows: number
}

async function readRows(tx: Transaction, statement: string, values: string[]): Promise<Rows> {
  const { rows } = await tx.query<Rows>(statement, values)
  return rows[0] ?? { body: '[]', rows: 0 }
}

/** The answer to rows that stand: as a list, or as the one object that was asked for. */
export function answerRows(status: number, { body, rows }: Rows, single: boolean, headers = {}): Answer {
  if (single && rows !== 1)
    throw new Failure(
      406,
      'Cannot coerce the result to a single JSON object',
      'PGRST116',
      `The result contains ${rows} rows`,
    )
  return {
    status,
    headers: { 'Content-Type': 'application/json; charset=utf-8', ...headers },
    body: single ? body.slice(1, -1) : body,
  }
}

export async function answerRead(tx: Transaction, catalog: Catalog, request: RowRequest): Promise<Answer> {
  const { table, conditions, offset, limit, prefer, select, single } = request
  let total: number | undefined
  if (prefer.has('count=exact')) {
    const parameters = new Parameters()
    const { rows } = await tx.query<{ total: number }>(
      `select count(*)::int as total from public.${quote(table.name)} as t${whereSql(table, 't', conditions, parameters)}`,
      parameters.values,
    )
    total = rows[0]?.total
  }
  if (request.method === 'HEAD') return { status: 200, headers: { 'Content-Range': `*/${total ?? '*'}` } }

  if (total !== undefined && offset > total)
    throw new Failure(416, 'Requested range not satisfiable', 'PGRST103', `There are only ${total} rows.`)

  const parameters = new Parameters()
  const statement =
    selectSql(catalog, table, 't', select) +
    whereSql(table, 't', conditions, parameters) +
    `${orderSql(table, 't', request.order)} limit ${limit} offset ${offset}`
  const found = await readRows(tx, asJson(statement), parameters.values)
  const range = found.rows ? `${offset}-${offset + found.rows - 1}` : '*'
  const partial = total !== undefined && found.rows < total
  return answerRows(partial ? 206 : 200, found, single, { 'Content-Range': `${range}/${total ?? '*'}` })
}

/**
 * A change of rows, run and, when the client wants the rows back, read from what the change returned. Hosted services
 * before PostgREST 14.4 apply groups of conditions once more to that, and refuse those on columns that were not selected.
 */
async function change(
  tx: Transaction,
  catalog: Catalog,
  request: RowRequest,
  statement: string,
  parameters: Parameters,
): Promise<Rows> {
  const { select, prefer } = request
  if (!prefer.has('return=representation')) {
    await tx.query(statement, parameters.values)
    return { body: '[]', rows: 0 }
  }
  const table = returnedPart(request.table, select)
  const returned = [...table.columns.keys()].map((name) => `t.${quote(name)}`).join(', ')
  const groups = request.conditions.filter(({ kind }) => kind !== 'compare')
  const rows = selectSql(catalog, table, 'r', select, 'changed') + whereSql(table, 'r', groups, parameters)
  return readRows(tx, asJson(rows, `with changed as (${statement} returning ${returned}) `), parameters.values)
}

function answerChange(request: RowRequest, done: Rows, emptyStatus: number): Answer {
  if (!request.prefer.has('return=representation')) return { status: emptyStatus }
  return answerRows(emptyStatus === 201 ? 201 : 200, done, request.single)
}

function knownColumns(table: Table, names: Iterable<string>): string[] {
  return [...new Set(names)].map((name) => {
    if (!table.columns.has(name))
      throw new Failure(400, `Could not find the '${name}' column of '${table.name}' in the schema cache`, 'PGRST204')
    return name
  })
}

/** The sent JSON as rows with the table's own types. */
function sentRows(table: Table, columns: string[], json: string): string {
  const typed = columns.map((name) => `${quote(name)} ${table.columns.get(name)}`)
  return `json_to_recordset(${json}::json) as sent(${typed.join(', ')})`
}

export async function answerInsert(tx: Transaction, catalog: Catalog, request: RowRequest): Promise<Answer> {
  const { table, body, prefer } = request
  const list = Array.isArray(body) ? body : [body]
  if (!list.every(isObject)) throw new Failure(400, 'The request body must be an object or a list of them.', 'PGRST102')
  if (list.length > MOST_WRITTEN)
    throw new Failure(413, `At most ${MOST_WRITTEN} rows can be written at once.`, 'PGRST102')

  // Rows that leave out different columns go in separately, so that each gets the defaults of what it left out.
  const groups: { columns: string[]; rows: unknown[] }[] = []
  for (const row of list) {
    const sent = Object.keys(row).filter((name) => !request.columns || request.columns.includes(name))
    const columns = knownColumns(table, prefer.has('missing=default') ? sent : (request.columns ?? sent)).sort()
    const group = groups.at(-1)
    if (group && group.columns.join() === columns.join()) group.rows.push(row)
    else groups.push({ columns, rows: [row] })
  }

  const done: Rows = { body: '[]', rows: 0 }
  const bodies: string[] = []
  for (const { columns, rows } of groups) {
    const names = columns.map(quote).join(', ')
    const parameters = new Parameters()
    const insert = columns.length
      ? `insert into public.${quote(table.name)} as t (${names}) select ${names} from ${sentRows(table, columns, parameters.add(JSON.stringify(rows)))}`
      : `insert into public.${quote(table.name)} as t default values`
    const answer = await change(tx, catalog, request, insert + conflictSql(request, columns), parameters)
    if (answer.rows) bodies.push(answer.body.slice(1, -1))
    done.rows += answer.rows
  }
  done.body = `[${bodies.join()}]`
  return answerChange(request, done, 201)
}

/** An upsert changes only what was sent; everything else keeps its value. */
function conflictSql({ table, prefer, onConflict }: RowRequest, columns: string[]): string {
  if (prefer.has('resolution=ignore-duplicates')) return ' on conflict do nothing'
  if (!prefer.has('resolution=merge-duplicates')) return ''
  const keys = onConflict.length ? onConflict : table.primaryKey
  const kept = columns.filter((name) => !keys.includes(name))
  // Setting the key to itself makes the row count as written, so that it is handed back.
  const set = (kept.length ? kept : keys).map((name) => `${column(table, name)} = excluded.${column(table, name)}`)
  return ` on conflict (${keys.map((name) => column(table, name)).join(', ')}) do update set ${set.join(', ')}`
}

function refuseWithoutFilter({ conditions, method }: RowRequest): void {
  if (!conditions.length) throw new Failure(400, `${method} requires a filter`, '21000')
}

export async function answerUpdate(tx: Transaction, catalog: Catalog, request: RowRequest): Promise<Answer> {
  const { table, body, conditions } = request
  if (!isObject(body)) throw new Failure(400, 'The request body must be a JSON object.', 'PGRST102')
  refuseWithoutFilter(request)
  const columns = knownColumns(table, Object.keys(body))
  if (!columns.length) return answerChange(request, { body: '[]', rows: 0 }, 204)
  const parameters = new Parameters()
  const sent = sentRows(table, columns, parameters.add(JSON.stringify([body])))
  const set = columns.map((name) => `${quote(name)} = sent.${quote(name)}`).join(', ')
  const update = `update public.${quote(table.name)} as t set ${set} from ${sent}`
  const where = whereSql(table, 't', conditions, parameters)
  return answerChange(request, await change(tx, catalog, request, update + where, parameters), 204)
}

export async function answerDelete(tx: Transaction, catalog: Catalog, request: RowRequest): Promise<Answer> {
  const { table, conditions } = request
  refuseWithoutFilter(request)
  const parameters = new Parameters()
  const statement = `delete from public.${quote(table.name)} as t${whereSql(table, 't', conditions, parameters)}`
  return answerChange(request, await change(tx, catalog, request, statement, parameters), 204)
}
