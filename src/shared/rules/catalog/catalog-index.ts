import { num } from '../values/cents.ts'
import { legacyName, packageLabel } from './catalog-names.ts'
import type { Catalog, CatalogEntry } from './job-duration.ts'

/** Service categories and packages by name, as the calendar reads them. */

export interface IndexedService {
  category?: string | null
  category_id?: string | null
  package?: string | null
  sort_order?: number | null
  is_active?: boolean | null
}

export interface IndexedCategory {
  id: string
  slug?: string | null
  name?: string | null
  sort_order?: number | null
}

type PackageMap = Map<string, { label: string }>
const entry = (label: string, packages: [key: string, label: string][]): CatalogEntry => ({
  label,
  packages: new Map(packages.map(([key, name]) => [key, { label: name }])),
})

/** What stands until the business has services of its own. */
export const BUILT_IN_CATALOG: Catalog = new Map([
  [
    'full',
    entry('Full Detail', [
      ['essential', 'Essential Detail'],
      ['premium', 'Premium Detail'],
    ]),
  ],
  ['interior', entry('Interior Only', [['Interior Only', 'Interior Only']])],
  ['exterior', entry('Exterior Only', [['Exterior Only', 'Exterior Only']])],
])

export function activeRows<R extends { is_active?: boolean | null }>(rows: readonly R[] | null | undefined): R[] {
  return (rows ?? []).filter((row) => row.is_active !== false)
}

const inOrder = <R extends { sort_order?: number | null }>(rows: readonly R[]) =>
  [...rows].sort((a, b) => num(a.sort_order) - num(b.sort_order))

/** The index of the active rows, or null without any: the index there is then stays. */
export function catalogOf(
  rows: readonly IndexedService[] | null | undefined,
  categories: readonly IndexedCategory[] = [],
): Catalog | null {
  const services = inOrder(activeRows(rows))
  if (!services.length) return null
  const known = inOrder(categories)
  const byId = new Map(known.map((category) => [category.id, category]))
  const bySlug = new Map(known.map((category) => [category.slug, category]))

  const found = new Map<string, { label: string; packages: PackageMap }>()
  for (const row of services) {
    const category = byId.get(row.category_id ?? '') ?? bySlug.get(row.category ?? '')
    const key = category?.slug || row.category || ''
    let place = found.get(key)
    if (!place) {
      place = { label: category?.name || legacyName(row.category ?? ''), packages: new Map() }
      found.set(key, place)
    }
    const name = row.package || 'Package'
    if (!place.packages.has(name)) place.packages.set(name, { label: packageLabel(name) })
  }

  const keys = new Set([...known.map(({ slug }) => slug ?? ''), ...found.keys()])
  return new Map([...keys].flatMap((key) => (found.has(key) ? [[key, found.get(key)!] as const] : [])))
}

export interface CatalogKeys {
  category: string
  package: string
}

const firstPackage = (category: CatalogEntry) => category.packages?.keys().next().value ?? ''

/** The category and package that a service text names; a text that names none falls to the first category. */
export function inferCategoryAndPackage(label: string | null | undefined, catalog: Catalog): CatalogKeys | null {
  for (const [key, category] of catalog) {
    for (const [name, pack] of category.packages ?? []) {
      if (pack.label === label) return { category: key, package: name }
    }
    if (category.label === label) return { category: key, package: firstPackage(category) }
  }
  const [first] = catalog
  return first ? { category: first[0], package: firstPackage(first[1]) } : null
}

interface CategorizedJob {
  category?: string | null
  service?: string | null
}

/**
 * Tells the category key of jobs, empty when the catalog is. Jobs carry a key, an older label or only a service text;
 * each different pair is looked up once.
 */
export function categoryFinder(catalog: Catalog): (job: CategorizedJob) => string {
  const entries = [...catalog].map(([key, { label }]) => ({
    key,
    keyText: key.toLowerCase(),
    labelText: label.toLowerCase(),
  }))
  const lookUp = (stored: string, service: string): string => {
    const match = entries.find(
      ({ keyText, labelText }) =>
        keyText === stored || labelText === stored || (stored !== '' && labelText.startsWith(`${stored} `)),
    )
    return match?.key ?? inferCategoryAndPackage(service, catalog)?.category ?? ''
  }
  const known = new Map<string, string>()
  return (job) => {
    const stored = job.category ?? ''
    const service = job.service ?? ''
    const pair = `${stored}\n${service}`
    let key = known.get(pair)
    if (key === undefined) {
      key = lookUp(stored.toLowerCase(), service)
      known.set(pair, key)
    }
    return key
  }
}
