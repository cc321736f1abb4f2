/**
 * Writes the types of all rows and procedures from the schema. With --check it only tells, by its exit code, whether
 * the file on disk is current.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { openDatabase } from '../backend/database.ts'

const FILE = fileURLToPath(new URL('../src/shared/platform/database.ts', import.meta.url))

const HEAD = `// Generated from backend/schema by \`npm run rows\`. Do not edit.

interface Relationship {
  foreignKeyName: string
  columns: string[]
  isOneToOne: boolean
  referencedRelation: string
  referencedColumns: string[]
}

/** \`Needed\` are the columns that a new row has to bring; the database fills the others. */
type Table<Columns, Needed extends keyof Columns, Links extends Relationship[]> = {
  Row: Columns
  Insert: Partial<Columns> & Pick<Columns, Needed>
  Update: Partial<Columns>
  Relationships: Links
}

type Tables = Database['public']['Tables']
type Views = Database['public']['Views']

/** A row as the back end answers it: \`Row<'jobs'>\`. */
export type Row<Name extends keyof (Tables & Views)> = (Tables & Views)[Name]['Row']
export type NewRow<Name extends keyof Tables> = Tables[Name]['Insert']
export type RowChange<Name extends keyof Tables> = Tables[Name]['Update']
`

const SCALARS: Record<string, string> = {
  bool: 'boolean',
  int2: 'number',
  int4: 'number',
  int8: 'number',
  float4: 'number',
  float8: 'number',
  numeric: 'number',
  text: 'string',
  varchar: 'string',
  uuid: 'string',
  date: 'string',
  timestamptz: 'string',
  // Stored shapes can lack keys or carry wrong ones; whoever reads them has to look.
  json: 'unknown',
  jsonb: 'unknown',
  void: 'undefined',
}

interface Column {
  relation: string
  name: string
  type: string
  required: boolean
  /** Must be part of a new row. */
  needed: boolean
  /** The vocabulary that a check allows, as Postgres writes it. */
  allowed: string | null
}

const COLUMNS = `
  select c.relname as relation, a.attname as name, t.typname as type, own.attnotnull as required,
    own.attnotnull and not own.atthasdef and col_description(own.attrelid, own.attnum) is null as needed,
    (select pg_get_constraintdef(k.oid) from pg_constraint k
      where k.conrelid = own.attrelid and k.contype = 'c' and k.conkey = array[own.attnum]
        and pg_get_constraintdef(k.oid) ~ '= ANY \\(ARRAY\\[' limit 1) as allowed
  from pg_class c
  join pg_attribute a on a.attrelid = c.oid and a.attnum > 0 and not a.attisdropped
  join pg_type t on t.oid = a.atttypid
  -- A view says nothing about nulls; the table's column of the same name does.
  left join information_schema.view_column_usage u
    on c.relkind = 'v' and u.view_schema = 'public' and u.view_name = c.relname and u.column_name = a.attname
  join pg_attribute own on own.attname = a.attname
    and own.attrelid = coalesce(to_regclass(u.table_schema || '.' || u.table_name), c.oid)
  where c.relnamespace = 'public'::regnamespace and c.relkind = any ($1)
  order by c.relname, a.attnum`

interface Link {
  relation: string
  name: string
  column: string
  target: string
  key: string
  single: boolean
}

const LINKS = `
  select f.conrelid::regclass::text as relation, f.conname as name, a.attname as column,
    target.relname as target, k.attname as key,
    exists (select from pg_index i where i.indrelid = f.conrelid and i.indisunique and i.indnkeyatts = 1
      and i.indkey[0] = f.conkey[1] and i.indpred is null) as single
  from pg_constraint f
  join pg_attribute a on a.attrelid = f.conrelid and a.attnum = f.conkey[1]
  join pg_class target on target.oid = f.confrelid
  join pg_attribute k on k.attrelid = f.confrelid and k.attnum = f.confkey[1]
  where f.contype = 'f' and f.connamespace = 'public'::regnamespace and target.relname <> 'business_settings'
  order by f.conrelid::regclass::text, f.conname`

interface Procedure {
  name: string
  args: string[]
  arg_types: string[]
  /** How many of the last arguments may be left out. */
  optional: number
  returns: string
  many: boolean
  /** Columns of a procedure that answers a table. */
  columns: string[]
  column_types: string[]
  /** The table whose rows it answers. */
  rows_of: string | null
}

const PROCEDURES = `
  select p.proname as name, p.pronargdefaults as optional, r.typname as returns, p.proretset as many,
    coalesce(p.proargnames[1:p.pronargs], '{}') as args,
    array(select t.typname::text from unnest(p.proargtypes) with ordinality x (id, n)
      join pg_type t on t.oid = x.id order by n) as arg_types,
    array(select p.proargnames[n] from unnest(p.proargmodes) with ordinality m (mode, n)
      where mode in ('t', 'o') order by n) as columns,
    array(select t.typname::text from unnest(p.proargmodes) with ordinality m (mode, n)
      join pg_type t on t.oid = p.proallargtypes[n] where mode in ('t', 'o') order by n) as column_types,
    (select relname from pg_class where oid = r.typrelid and relnamespace = 'public'::regnamespace) as rows_of
  from pg_proc p
  join pg_type r on r.oid = p.prorettype
  where p.pronamespace = 'public'::regnamespace and r.typname <> 'trigger'
  order by p.proname`

function typeOf(type: string): string {
  if (type.startsWith('_')) return `${typeOf(type.slice(1))}[]`
  const known = SCALARS[type]
  if (!known) throw new Error(`No TypeScript type is known for the database type "${type}".`)
  return known
}

function orNull(type: string): string {
  return type === 'unknown' ? type : `${type} | null`
}

function columnType({ type, required, allowed }: Column): string {
  const words = allowed?.match(/'[^']*'(?=::text)/g)
  const plain = words ? words.join(' | ') : typeOf(type)
  return required ? plain : orNull(plain)
}

function rowType(columns: Column[]): string {
  return `{\n${columns.map((column) => `          ${column.name}: ${columnType(column)}`).join('\n')}\n        }`
}

function tableType(columns: Column[], links: Link[]): string {
  const needed = columns.filter((column) => column.needed).map((column) => `'${column.name}'`)
  const relationships = links.map(
    (link) =>
      `          { foreignKeyName: '${link.name}'; columns: ['${link.column}']; isOneToOne: ${link.single}; ` +
      `referencedRelation: '${link.target}'; referencedColumns: ['${link.key}'] },`,
  )
  return [
    'Table<',
    `        ${rowType(columns)},`,
    `        ${needed.join(' | ') || 'never'},`,
    relationships.length ? `        [\n${relationships.join('\n')}\n        ]` : '        []',
    '      >',
  ].join('\n')
}

function procedureType(procedure: Procedure): string {
  const firstOptional = procedure.args.length - procedure.optional
  const args = procedure.args.map(
    (name, i) => `${name}${i >= firstOptional ? '?' : ''}: ${orNull(typeOf(procedure.arg_types[i]!))}`,
  )
  const answer = procedure.columns.length
    ? `{ ${procedure.columns.map((name, i) => `${name}: ${orNull(typeOf(procedure.column_types[i]!))}`).join('; ')} }`
    : procedure.rows_of
      ? `Row<'${procedure.rows_of}'>`
      : typeOf(procedure.returns)
  return `{ Args: ${args.length ? `{ ${args.join('; ')} }` : 'never'}; Returns: ${answer}${procedure.many ? '[]' : ''} }`
}

async function generate(): Promise<string> {
  const db = await openDatabase()
  try {
    const links = (await db.query<Link>(LINKS)).rows
    const relations = async (kind: 'r' | 'v', typeOfOne: (name: string, columns: Column[]) => string) => {
      const { rows } = await db.query<Column>(COLUMNS, [[kind]])
      return [...new Set(rows.map((column) => column.relation))].map((name) => {
        const columns = rows.filter((column) => column.relation === name)
        return `      ${name}: ${typeOfOne(name, columns)}`
      })
    }
    const tableOfRow = new Map<string, string>()
    const tables = await relations('r', (name, columns) => {
      tableOfRow.set(rowType(columns), name)
      return tableType(
        columns,
        links.filter((link) => link.relation === name),
      )
    })
    const views = await relations('v', (_, columns) => {
      const row = rowType(columns)
      const table = tableOfRow.get(row)
      return `{ Row: ${table ? `Row<'${table}'>` : row}; Relationships: [] }`
    })
    const procedures = (await db.query<Procedure>(PROCEDURES)).rows.map(
      (procedure) => `      ${procedure.name}: ${procedureType(procedure)}`,
    )
    return [
      HEAD,
      'export type Database = {',
      '  public: {',
      `    Tables: {\n${tables.join('\n')}\n    }`,
      `    Views: {\n${views.join('\n')}\n    }`,
      `    Functions: {\n${procedures.join('\n')}\n    }`,
      '  }',
      '}',
      '',
    ].join('\n')
  } finally {
    await db.close()
  }
}

const current = await generate()
if (!process.argv.includes('--check')) {
  writeFileSync(FILE, current)
} else if (readFileSync(FILE, 'utf8') !== current) {
  console.error('src/shared/platform/database.ts is not current. Run `npm run rows` and commit the result.')
  process.exitCode = 1
}
