/*
 * Reads from PostgreSQL's system tables which tables, foreign keys and functions the public schema
 * has, and answers lookups by name from the result. catalogOf reads once per database object and
 * shares that result with later callers. The lookup functions throw a Failure with a status and
 * code for names that do not fit, so callers can build statements from what they return.
 */
import type { PGlite } from '@electric-sql/pglite'
import { Failure } from '../http.ts'

/** What a request may name: tables, columns and procedures of the public schema, as the database itself lists them. */
export interface Catalog {
  tables: Map<string, Table>
  /**
   * A list for each name, because PostgreSQL lets functions share a name and differ in their
   * arguments.
   */
  procedures: Map<string, Procedure[]>
}

export interface Table {
  name: string
  /** Column name → type. */
  columns: Map<string, string>
  /**
   * In the order of the key, not of the table; empty for views and tables without one.
   */
  primaryKey: string[]
  /**
   * Each foreign key appears on both of its tables, with the columns turned round on the parent's
   * side.
   */
  links: Link[]
}

/** A foreign key, seen from one of its two tables. */
export interface Link {
  /** The table on the other side. */
  table: string
  /** Column here → column there. */
  columns: [here: string, there: string][]
  /** At most one row stands on the other side. */
  single: boolean
}

export interface Procedure {
  name: string
  arguments: { name: string; type: string; required: boolean }[]
  returns: 'nothing' | 'value' | 'rows'
}

/**
 * Views are listed along with tables. System columns have numbers below 1 and dropped ones keep
 * their entry, so both are filtered out. Types come without their length: varchar(20) is listed as
 * character varying.
 */
const TABLES = `
  select c.relname as name,
    json_agg(json_build_array(a.attname, format_type(a.atttypid, null)) order by a.attnum) as columns,
    coalesce((select json_agg(k.attname order by array_position(i.indkey::int2[], k.attnum))
      from pg_index i join pg_attribute k on k.attrelid = i.indrelid and k.attnum = any(i.indkey)
      where i.indrelid = c.oid and i.indisprimary), '[]') as primary_key
  from pg_class c join pg_attribute a on a.attrelid = c.oid and a.attnum > 0 and not a.attisdropped
  where c.relnamespace = 'public'::regnamespace and c.relkind in ('r', 'p', 'v')
  group by c.oid, c.relname`

/**
 * one_to_one holds when a unique index uses only columns of the foreign key, since two children
 * can then not share a parent. For a key on (a, b), a unique index on (a) is enough. Partial
 * indexes and those on expressions do not count, as they do not cover every row by plain columns.
 */
const LINKS = `
  select child.relname as child, parent.relname as parent,
    (select json_agg(json_build_array(ca.attname, pa.attname) order by n)
      from unnest(f.conkey, f.confkey) with ordinality as pair(here, there, n)
      join pg_attribute ca on ca.attrelid = f.conrelid and ca.attnum = here
      join pg_attribute pa on pa.attrelid = f.confrelid and pa.attnum = there) as columns,
    exists (select 1 from pg_index i where i.indrelid = f.conrelid and i.indisunique and i.indpred is null
      and i.indexprs is null and i.indkey::int2[] <@ f.conkey) as one_to_one
  from pg_constraint f
  join pg_class child on child.oid = f.conrelid
  join pg_class parent on parent.oid = f.confrelid
  where f.contype = 'f' and child.relnamespace = 'public'::regnamespace
    and parent.relnamespace = 'public'::regnamespace`

/**
 * Defaults stand at the end of an argument list, so with three arguments and one default the first
 * two are required. Trigger functions are left out, and so are aggregates and procedures in the
 * SQL sense, by prokind.
 */
const PROCEDURES = `
  select p.proname as name, p.proretset as rows, p.prorettype = 'void'::regtype as nothing,
    coalesce((select json_agg(json_build_object('name', coalesce(p.proargnames[n], ''), 'type', format_type(t, null),
        'required', n <= p.pronargs - p.pronargdefaults) order by n)
      from unnest(p.proargtypes::oid[]) with ordinality as a(t, n)), '[]') as arguments
  from pg_proc p
  where p.pronamespace = 'public'::regnamespace and p.prokind = 'f'
    and p.prorettype not in ('trigger'::regtype, 'event_trigger'::regtype)`

async function readCatalog(db: PGlite): Promise<Catalog> {
  const catalog: Catalog = { tables: new Map(), procedures: new Map() }

  type TableRow = { name: string; columns: [string, string][]; primary_key: string[] }
  // Tables come first, because the links below are added to entries that must already exist.
  for (const { name, columns, primary_key } of (await db.query<TableRow>(TABLES)).rows)
    catalog.tables.set(name, { name, columns: new Map(columns), primaryKey: primary_key, links: [] })

  type LinkRow = { child: string; parent: string; columns: [string, string][]; one_to_one: boolean }
  for (const { child, parent, columns, one_to_one } of (await db.query<LinkRow>(LINKS)).rows) {
    // With jobs.customer_id pointing to customers.id, jobs gets customer_id → id with at most one
    // row, and customers gets id → customer_id, where many jobs may stand unless the key is
    // unique.
    catalog.tables.get(child)?.links.push({ table: parent, columns, single: true })
    const back = columns.map(([here, there]): [string, string] => [there, here])
    catalog.tables.get(parent)?.links.push({ table: child, columns: back, single: one_to_one })
  }

  type ProcedureRow = { name: string; rows: boolean; nothing: boolean; arguments: Procedure['arguments'] }
  for (const { name, rows, nothing, arguments: args } of (await db.query<ProcedureRow>(PROCEDURES)).rows) {
    const returns = nothing ? 'nothing' : rows ? 'rows' : 'value'
    // Appends to the functions already found under this name; a plain set would keep only the last
    // one.
    catalog.procedures.set(name, [...(catalog.procedures.get(name) ?? []), { name, arguments: args, returns }])
  }
  return catalog
}

/**
 * Holds the promise, not the result, so requests that come during the first read wait for it
 * instead of starting another. The weak key lets a discarded database go together with its
 * catalog. Changes to the schema after the read are not seen.
 */
const read = new WeakMap<PGlite, Promise<Catalog>>()

export function catalogOf(db: PGlite): Promise<Catalog> {
  const known = read.get(db) ?? readCatalog(db)
  read.set(db, known)
  return known
}

export function tableNamed(catalog: Catalog, name: string): Table {
  const table = catalog.tables.get(name)
  if (!table) throw new Failure(404, `Could not find the table 'public.${name}' in the schema cache`, 'PGRST205')
  return table
}

/** The quoted name of a column that exists; any other name never reaches a statement. */
export function column(table: Table, name: string): string {
  if (!table.columns.has(name)) throw new Failure(400, `column ${table.name}.${name} does not exist`, '42703')
  return quote(name)
}

/** The link between two tables, which must be the only one. */
export function linkTo(table: Table, other: string): Link {
  const links = table.links.filter((link) => link.table === other)
  // Two foreign keys between the same tables give two links, and nothing here tells which one is
  // meant, so neither is picked.
  if (links.length > 1)
    throw new Failure(300, `More than one relationship was found for '${table.name}' and '${other}'`, 'PGRST201')
  if (!links[0])
    throw new Failure(
      400,
      `Could not find a relationship between '${table.name}' and '${other}' in the schema cache`,
      'PGRST200',
    )
  return links[0]
}

/**
 * A quote inside a name is doubled, so a"b becomes "a""b" and cannot end the identifier early.
 */
export function quote(name: string): string {
  return `"${name.replaceAll('"', '""')}"`
}
