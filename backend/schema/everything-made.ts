/*
 * Builds a query for each kind of home that lists the tables, columns, constraints, triggers,
 * policies, functions and applied migrations of a database as rows of a kind and a text. The rows
 * come sorted, so that the lists of two databases can be compared directly.
 */
import type { Home } from './apply.ts'

/**
 * Has to stay without an `order by`, because the hosted query appends further `union all` branches
 * and sorts only after the last. The `coalesce` calls matter: text joined with a null access list
 * would be null and lose the name too.
 */
const SCHEMA = `
  with ours as (select * from pg_class
    where relkind in ('r', 'v', 'i') and relnamespace in ('public'::regnamespace, 'app'::regnamespace))
  select 'column' as kind, attrelid::regclass || ' ' || attname || ' ' || format_type(atttypid, atttypmod) as thing
    from pg_attribute where attrelid in (select oid from ours) and attnum > 0
  union all select 'table', oid::regclass || ' ' || coalesce(relacl::text, '') from ours
  union all select 'constraint', conrelid::regclass || ' ' || conname || pg_get_constraintdef(oid) from pg_constraint
  union all select 'trigger', pg_get_triggerdef(oid) from pg_trigger where not tgisinternal
  union all select 'rule', to_jsonb(p)::text from pg_policies p
  union all select 'procedure', pg_get_functiondef(oid) || coalesce(proacl::text, '') from pg_proc
    where prokind in ('f', 'p') and pronamespace in ('public'::regnamespace, 'app'::regnamespace)
  union all select 'change', version || name from supabase_migrations.schema_migrations`

/** For tests: all that a version makes in a database, as texts that don't change with the hidden numbers of things. */
export const EVERYTHING_MADE: Record<Home, string> = {
  local: `${SCHEMA} order by 1, 2`,
  hosted: `${SCHEMA}
    union all select 'live', tablename from pg_publication_tables
    union all select 'bucket', to_jsonb(b)::text from storage.buckets b
    order by 1, 2`,
}
