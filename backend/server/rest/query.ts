import { Failure } from '../http.ts'

/** One entry of `select=`. */
export type Selected =
  { kind: 'all' } | { kind: 'column'; name: string } | { kind: 'embed'; table: string; select: Selected[] | 'count' }

const OPERATORS = ['eq', 'neq', 'gt', 'gte', 'lt', 'lte', 'like', 'ilike', 'is', 'in', 'cs'] as const
type Operator = (typeof OPERATORS)[number]

export type Condition =
  | { kind: 'compare'; column: string; operator: Operator; value: string; not: boolean }
  | { kind: 'and' | 'or'; parts: Condition[]; not: boolean }

export interface Order {
  column: string
  descending: boolean
  nulls?: 'first' | 'last'
}

/**
 * Each level multiplies the work: rows that hang on rows that hang on rows of one large business keep everybody waiting.
 * Timesheets ask for three: the jobs of work sessions, their lines and the commissions of these.
 */
const EMBED_LEVELS = 3
const GROUP_LEVELS = 10

/** Reads a text from left to right; what it does not understand is refused. */
class Reader {
  private at = 0

  constructor(
    private readonly text: string,
    private readonly what: string,
  ) {}

  get done(): boolean {
    return this.at >= this.text.length
  }

  fail(): never {
    throw new Failure(400, `"failed to parse ${this.what} (${this.text})" (column ${this.at + 1})`, 'PGRST100')
  }

  /** Takes the mark when it comes next. */
  take(mark: string): boolean {
    if (!this.text.startsWith(mark, this.at)) return false
    this.at += mark.length
    return true
  }

  expect(mark: string): void {
    if (!this.take(mark)) this.fail()
  }

  match(pattern: RegExp): string {
    const sticky = new RegExp(pattern.source, 'y')
    sticky.lastIndex = this.at
    const found = sticky.exec(this.text)?.[0]
    if (found === undefined) this.fail()
    this.at += found.length
    return found
  }

  name(): string {
    return this.match(/[\w$]+/)
  }

  /** A value inside a list or a group: quoted, in braces, or plain up to the next comma or bracket. */
  value(): string {
    if (this.text[this.at] === '"')
      return this.match(/"(?:[^"\\]|\\.)*"/s)
        .slice(1, -1)
        .replace(/\\(.)/gs, '$1')
    if (this.text[this.at] === '{') return this.match(/\{(?:[^"}]|"(?:[^"\\]|\\.)*")*\}/)
    return this.match(/[^,)]*/)
  }

  list<T>(item: () => T): T[] {
    const items = [item()]
    while (this.take(',')) items.push(item())
    return items
  }
}

export function parseSelect(text: string): Selected[] {
  const reader = new Reader(text.replace(/\s+/g, '') || '*', 'select parameter')
  const entry = (levels: number): Selected => {
    if (reader.take('*')) return { kind: 'all' }
    const name = reader.name()
    if (!reader.take('(')) return { kind: 'column', name }
    if (!levels) throw new Failure(400, `Rows can be embedded ${EMBED_LEVELS} levels deep.`, 'PGRST100')
    if (reader.take('count)')) return { kind: 'embed', table: name, select: 'count' }
    const select = reader.list(() => entry(levels - 1))
    reader.expect(')')
    return { kind: 'embed', table: name, select }
  }
  const entries = reader.list(() => entry(EMBED_LEVELS))
  return reader.done ? entries : reader.fail()
}

function operator(reader: Reader): Operator {
  const name = reader.name()
  reader.expect('.')
  return OPERATORS.find((known) => known === name) ?? reader.fail()
}

/** `column=operator.value`, where everything after the operator belongs to the value. */
export function parseFilter(column: string, text: string): Condition {
  const reader = new Reader(text, 'filter')
  const not = reader.take('not.')
  return { kind: 'compare', column, operator: operator(reader), value: reader.match(/.*/s), not }
}

/** The bracketed text of `or=(…)` and `and=(…)`. */
export function parseGroup(kind: 'and' | 'or', text: string): Condition {
  const reader = new Reader(text, 'logic tree')
  const group = (kind: 'and' | 'or', not: boolean, levels: number): Condition => {
    if (!levels) reader.fail()
    reader.expect('(')
    const parts = reader.list(() => condition(levels - 1))
    reader.expect(')')
    return { kind, parts, not }
  }
  const condition = (levels: number): Condition => {
    const notGroup = reader.take('not.')
    const name = reader.name()
    if (name === 'and' || name === 'or') return group(name, notGroup, levels)
    if (notGroup) reader.fail()
    reader.expect('.')
    const not = reader.take('not.')
    const compared = operator(reader)
    // The list of `in` keeps its brackets and quotes, as it does outside a group.
    const value = compared === 'in' ? reader.match(/\((?:[^")]|"(?:[^"\\]|\\.)*")*\)/) : reader.value()
    return { kind: 'compare', column: name, operator: compared, value, not }
  }
  const tree = group(kind, false, GROUP_LEVELS)
  return reader.done ? tree : reader.fail()
}

/** `(a,"b,c")` → its values. */
export function parseList(text: string): string[] {
  const reader = new Reader(text, 'list of values')
  reader.expect('(')
  if (text === '()') return []
  const values = reader.list(() => reader.value())
  reader.expect(')')
  return reader.done ? values : reader.fail()
}

export function parseOrder(text: string): Order[] {
  const reader = new Reader(text, 'order')
  const orders = reader.list((): Order => {
    const column = reader.name()
    const descending = reader.take('.desc')
    if (!descending) reader.take('.asc')
    const nulls = reader.take('.nullsfirst') ? 'first' : reader.take('.nullslast') ? 'last' : undefined
    return { column, descending, nulls }
  })
  return reader.done ? orders : reader.fail()
}

/** `"a","b"` or `a,b`. */
export function parseColumns(text: string): string[] {
  const reader = new Reader(text, 'columns parameter')
  const names = reader.list(() => reader.value())
  return reader.done ? names : reader.fail()
}

/** A whole number from zero up, or nothing when it was not sent. */
export function parseCount(text: string | null): number | undefined {
  if (text === null || text === '') return undefined
  if (!/^\d{1,9}$/.test(text)) throw new Failure(400, `"${text}" is not a number of rows`, 'PGRST100')
  return Number(text)
}
