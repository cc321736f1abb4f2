import { Failure, parseJson } from '../http.ts'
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

/** The database reads every value of a name that stands twice, `parseJson` only the last. */
const comparable = (type: string | undefined, value: string) =>
  type?.startsWith('json') ? JSON.stringify(parseJson(value)) : value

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
    const list = parseList(value).map((item) => `"${comparable(type, item).replace(/["\\]/g, '\\$&')}"`)
    return `${negate}(${place} = any(${parameters.add(`{${list.join()}}`)}::${type}[]))`
  }
  const pattern = operator === 'like' || operator === 'ilike'
  const given = parameters.add(pattern ? value.replaceAll('*', '%') : comparable(type, value))
  return `${negate}(${place} ${COMPARE[operator]} ${given}${pattern ? '' : `::${type}`})`
}

export function whereSql(table: Table, alias: string, conditions: Condition[], parameters: Parameters): string {
  if (!conditions.length) return ''
  return ` where ${conditions.map((part) => conditionSql(table, alias, part, parameters)).join(' and ')}`
}

/**
 * Where no order is asked for, the hosted service gives rows as it finds them, which changes as they are written. Here they
 * come backwards, so that whatever relies on their order goes wrong at once.
 */
const NO_ORDER: Order[] = ['sort', 'created_at', 'id'].map((column) => ({ column, descending: true }))

export function orderSql(table: Table, alias: string, orders?: Order[]): string {
  const parts = (orders ?? NO_ORDER.filter((order) => table.columns.has(order.column))).map(
    (order) =>
      `${alias}.${column(table, order.column)}${order.descending ? ' desc' : ''}${order.nulls ? ` nulls ${order.nulls}` : ''}`,
  )
  return parts.length ? ` order by ${parts.join(', ')}` : ''
}

/**
 * The selected columns of a table, or of what a change returned, read as `alias`; embedded tables become nested JSON.
 * They are joined, as the hosted service does it, and so gathered for rows that a later limit cuts off, too.
 */
export function selectSql(
  catalog: Catalog,
  table: Table,
  alias: string,
  select: Selected[],
  source = `public.${quote(table.name)}`,
): string {
  const joins: string[] = []
  const columns = select.map((entry) => {
    if (entry.kind === 'all') return `${alias}.*`
    if (entry.kind === 'column') return `${alias}.${column(table, entry.name)}`
    const embedded = `${alias}_${joins.length}`
    const rows = embedSql(catalog, table, alias, embedded, entry)
    joins.push(` left join lateral (${rows}) as ${embedded} (answer) on true`)
    return `${embedded}.answer as ${quote(entry.table)}`
  })
  return `select ${columns.join(', ')} from ${source} as ${alias}${joins.join('')}`
}

function embedSql(
  catalog: Catalog,
  parent: Table,
  alias: string,
  inner: string,
  { table: name, select }: Selected & { kind: 'embed' },
): string {
  const link = linkTo(parent, name)
  const table = tableNamed(catalog, link.table)
  const joined = link.columns.map(([here, there]) => `${inner}.${quote(there)} = ${alias}.${quote(here)}`)
  const where = ` where ${joined.join(' and ')}`
  if (select === 'count')
    return `select json_build_array(json_build_object('count', count(*))) from public.${quote(table.name)} as ${inner}${where}`
  const rows = selectSql(catalog, table, inner, select) + where
  if (link.single) return `select row_to_json(${inner}r) from (${rows}) as ${inner}r`
  return `select coalesce(json_agg(${inner}r), '[]') from (${rows}${orderSql(table, inner)}) as ${inner}r`
}

/** The table as a change returns it: with the columns asked for, and those that embedded rows hang on. */
export function returnedPart(table: Table, select: Selected[]): Table {
  if (select.some((entry) => entry.kind === 'all')) return table
  const names = select.flatMap((entry) => {
    if (entry.kind === 'embed') return linkTo(table, entry.table).columns.map(([here]) => here)
    return entry.kind === 'column' ? [entry.name] : []
  })
  for (const name of names) column(table, name)
  return { ...table, columns: new Map([...table.columns].filter(([name]) => names.includes(name))) }
}

/** Wraps a statement that gives rows so that the database writes the JSON: numbers stay numbers, days stay days. */
export function asJson(rows: string, before = ''): string {
  const list = `'[' || coalesce(string_agg(row_to_json(answer)::text, ','), '') || ']'`
  return `${before}select ${list} as body, count(*)::int as rows from (${rows}) as answer`
}
