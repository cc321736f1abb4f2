import { isOldLabel, legacyName, packageLabel } from './catalog-names.ts'

/**
 * Which rows of the catalog are one package. Two categories may each have a "Full Detail": a package is its name within its
 * category. Whoever has one of its rows knows it by that row.
 */

type Text = string | null | undefined

export interface PackageRow {
  id?: Text
  package?: Text
  /** The slug of its category, which is all that older rows have of it. */
  category?: Text
  category_id?: Text
  is_active?: boolean | null
}

export interface NamedCategory {
  id: string
  slug?: Text
  name?: Text
}

export interface KnownPackage {
  /** Any of its rows. */
  serviceId?: Text
  /** For what has no row. */
  package?: Text
  /** As it was stored with the name. */
  category?: Text
}

type Rows<Row> = readonly Row[] | null | undefined

export function activeRows<Row extends { is_active?: boolean | null }>(rows: Rows<Row>): Row[] {
  return (rows ?? []).filter((row) => row.is_active !== false)
}

const plain = (text: Text) => (text ?? '').trim().toLowerCase()

/** The same for all rows of one package, and for no other package of its category. */
export const packageKey = (name: Text) => plain(packageLabel(name || 'Package'))

const inSameCategory = (a: PackageRow, b: PackageRow) =>
  a.category_id && b.category_id ? a.category_id === b.category_id : plain(a.category) === plain(b.category)

/** All prices of a package, also those that are no longer offered. */
export function packageRows<Row extends PackageRow>(services: Rows<Row>, known: KnownPackage): Row[] {
  const rows = services ?? []
  const one = known.serviceId ? rows.find(({ id }) => id === known.serviceId) : rowNamed(rows, known)
  if (!one) return []
  const key = packageKey(one.package)
  return rows.filter((row) => packageKey(row.package) === key && inSameCategory(row, one))
}

/**
 * Old lines and jobs have nothing but a name. Where several categories have such a package, it is the one of the category that
 * was stored with the name; else one that is still offered, the first in the catalog.
 */
function rowNamed<Row extends PackageRow>(rows: readonly Row[], { package: name, category }: KnownPackage) {
  if (!name) return undefined
  const key = packageKey(name)
  const found = rows.filter((row) => packageKey(row.package) === key)
  const stored = plain(category)
  const isStored = (row: Row) => plain(row.category) === stored || plain(legacyName(row.category)) === stored
  return (stored && found.find(isStored)) || activeRows(found)[0] || found[0]
}

interface Category {
  key: string
  label: string
}

/** Tells the category of a row by its slug and its name. */
export function categoryReader(categories: Rows<NamedCategory>) {
  const byId = new Map((categories ?? []).map((category) => [category.id, category]))
  const bySlug = new Map((categories ?? []).map((category) => [category.slug, category]))
  return ({ category: text, category_id }: PackageRow): Category => {
    const category = byId.get(category_id ?? '') ?? bySlug.get(text ?? '')
    return { key: category?.slug || text || '', label: category?.name || legacyName(text) }
  }
}

export type PackageNamer = (known: KnownPackage) => string

export const nameAlone: PackageNamer = ({ package: name }) => name ?? ''

/** Names packages where those of all categories stand together: with their category, if another one has such a name. */
export function packageNamer(services: Rows<PackageRow>, categories: Rows<NamedCategory>): PackageNamer {
  const categoryOf = categoryReader(categories)
  const rows = new Map<string, PackageRow>()
  const named = new Map<string, Set<string>>()
  for (const row of services ?? []) {
    if (row.id) rows.set(row.id, row)
    const key = packageKey(row.package)
    named.set(key, (named.get(key) ?? new Set()).add(categoryOf(row).key))
  }
  const categoryCalled = categoryFromText([
    ...(categories ?? []).map(({ id }) => categoryOf({ category_id: id })),
    ...(services ?? []).map(categoryOf),
  ])
  return ({ serviceId, package: name, category: text }) => {
    const row = rows.get(serviceId ?? '')
    const own = row && packageLabel(row.package || '')
    const given = packageLabel(name || own || '')
    // A line may have been named so already, and stays the same service when the other one is gone.
    const title = own && given === `${own} (${categoryOf(row).label})` ? own : given
    const having = named.get(packageKey(title))
    if (!title || !having) return title
    const category = row ? categoryOf(row) : categoryCalled(text, title, having)
    const hasOthers = category && having.size > (having.has(category.key) ? 1 : 0)
    return hasOthers ? `${title} (${category.label})` : title
  }
}

/**
 * What was stored with a name is the slug of its category, also of one that is gone. In old jobs it is what the category was
 * called, or the package's own name once more, which tells none.
 */
function categoryFromText(known: readonly Category[]) {
  const called = new Map<string, Category>()
  for (const textOf of [
    ({ key }: Category) => key,
    ({ label }: Category) => label,
    ({ key }: Category) => legacyName(key),
  ]) {
    for (const category of known) {
      const text = plain(textOf(category))
      if (!called.has(text)) called.set(text, category)
    }
  }
  return (text: Text, title: string, having: ReadonlySet<string>): Category | undefined => {
    if (!text) return undefined
    const found = called.get(plain(text))
    const isOwnName = packageKey(text) === packageKey(title)
    if (found && (!isOwnName || having.has(found.key))) return found
    return isOwnName || isOldLabel(text) ? undefined : { key: text, label: legacyName(text) }
  }
}
