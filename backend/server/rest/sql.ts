import { Failure } from '../http.ts'
import { type Catalog, column, linkTo, quote, type Table, tableNamed } from './catalog.ts'
import { type Condition, type Order, parseList, type Selected } from './query.ts'

/**
 * Statement texts are put together from the catalog's names and fixed words only. Whatever a request says beyond that
 * becomes a parameter.
 */
export class Parameters {
  readonly values: string[] = []

  add(value: string): string {
    this.values.push(value)
    return `$${this.values.length}::text`
  }
}

const COMPARE = { eq: '=', neq: '<>', gt: '>', gte: '>=', lt: '<', lte: '<=', like: 'like', ilike: 'ilike', cs: '@>' }
const IS = new Map(Object.entries({ null: 'null', not_null: 'not null', true: 'true', false: 'false' }))

function conditionSql(table: Table, alias: string, condition: Condition, parameters: Parameters): string {
  const negate = condition.not ? 'not ' : ''
  if (condition.kind !== 'compare') {
    const parts = condition.parts.map((part) => conditionSql(table, alias, part, parameters))
    return `${negate}(${parts.join(` ${condition.kind} `)})`
  }
  const { operator, value } = condition
  const place = `${alias}.${column(table, condition.column)}`
  const type = table.columns.get(condition.column)
  if (operator === 'is') {
    const state = IS.get(value.toLowerCase())
    if (!state) throw new Failure(400, `"${value}" can't stand after "is"`, 'PGRST100')
    return `${negate}(${place} is ${state})`
  }
  if (operator === 'in') {
    const items = parseList(value).map((item) => `"${item.replace(/["\\]/g, '\\$&')}"`)
    return `${negate}(${place} = any(${parameters.add(`{${items.join()}}`)}::${type}[]))`
  }
  const pattern = operator === 'like' || operator === 'ilike'
  const given = parameters.add(pattern ? value.replaceAll('*', '%') : value)
  return `${negate}(${place} ${COMPARE[operator]} ${given}${pattern ? '' : `::${type}`})`
}

export function whereSql(table: Table, alias: string, conditions: Condition[], parameters: Parameters): string {
  if (!conditions.length) return ''
  return ` where ${conditions.map((part) => conditionSql(table, alias, part, parameters)).join(' and ')}`
}

/** Rows come in the order in which people laid them out, else in the order in which they were made. */
const USUAL_ORDER: Order[] = [
  { column: 'is_main', descending: true },
  { column: 'sort', descending: false },
  { column: 'created_at', descending: false },
  { column: 'id', descending: false },
]

export function orderSql(table: Table, alias: string, orders?: Order[]): string {
  const parts = (orders ?? USUAL_ORDER.filter((order) => table.columns.has(order.column))).map(
    (order) =>
      `${alias}.${column(table, order.column)}${order.descending ? ' desc' : ''}${order.nulls ? ` nulls ${order.nulls}` : ''}`,
  )
  return parts.length ? ` order by ${parts.join(', ')}` : ''
}

/** The select list of a table read as `alias`; embedded tables become nested JSON. */
export function selectSql(catalog: Catalog, table: Table, alias: string, select: Selected[]): string {
  return select
    .map((entry) => {
      if (entry.kind === 'all') return `${alias}.*`
      if (entry.kind === 'column') return `${alias}.${column(table, entry.name)}`
      return `(${embedSql(catalog, table, alias, entry.table, entry.select)}) as ${quote(entry.table)}`
    })
    .join(', ')
}

function embedSql(catalog: Catalog, parent: Table, alias: string, name: string, select: Selected[] | 'count'): string {
  const link = linkTo(parent, name)
  const table = tableNamed(catalog, link.table)
  const inner = `${alias}_`
  const joined = link.columns.map(([here, there]) => `${inner}.${quote(there)} = ${alias}.${quote(here)}`)
  const source = `from public.${quote(table.name)} as ${inner} where ${joined.join(' and ')}`
  if (select === 'count') return `select json_build_array(json_build_object('count', count(*))) ${source}`
  const rows = `select ${selectSql(catalog, table, inner, select)} ${source}`
  if (link.single) return `select row_to_json(${inner}r) from (${rows}) as ${inner}r`
  return `select coalesce(json_agg(${inner}r), '[]') from (${rows}${orderSql(table, inner)}) as ${inner}r`
}

/** The columns of a table that `selectSql` is read from: those asked for, and those that embedded rows hang on. */
export function neededSql(table: Table, alias: string, select: Selected[]): string {
  if (select.some((entry) => entry.kind === 'all')) return `${alias}.*`
  const names = select.flatMap((entry) => {
    if (entry.kind === 'embed') return linkTo(table, entry.table).columns.map(([here]) => here)
    return entry.kind === 'column' ? [entry.name] : []
  })
  return [...new Set(names)].map((name) => `${alias}.${column(table, name)}`).join(', ')
}

/** Wraps a statement that gives rows so that the database writes the JSON: numbers stay numbers, days stay days. */
export function asJson(rows: string, before = ''): string {
  const list = `'[' || coalesce(string_agg(row_to_json(answer)::text, ','), '') || ']'`
  return `${before}select ${list} as body, count(*)::int as rows from (${rows}) as answer`
}
