import { num } from '../values/cents.ts'
import { packageLabel } from './catalog-names.ts'
import type { CatalogEntry, CategoryIndex } from './job-duration.ts'
import { activeRows, categoryReader, type NamedCategory, type PackageRow, packageKey } from './packages.ts'

/** Service categories and packages by name, as the calendar reads them. */

export interface IndexedService extends PackageRow {
  sort_order?: number | null
}

export interface IndexedCategory extends NamedCategory {
  sort_order?: number | null
}

type PackageMap = Map<string, { label: string; serviceId?: string }>
const entry = (label: string, packages: [key: string, label: string][]): CatalogEntry => ({
  label,
  packages: new Map(packages.map(([key, name]) => [key, { label: name }])),
})

/** What stands until the business has services of its own. */
export const BUILT_IN_CATALOG: CategoryIndex = new Map([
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

const inOrder = <R extends { sort_order?: number | null }>(rows: readonly R[]) =>
  [...rows].sort((a, b) => num(a.sort_order) - num(b.sort_order))

/** The index of the active rows, or null without any: the index there is then stays. */
export function catalogOf(
  rows: readonly IndexedService[] | null | undefined,
  categories: readonly IndexedCategory[] = [],
): CategoryIndex | null {
  const services = inOrder(activeRows(rows))
  if (!services.length) return null
  const known = inOrder(categories)
  const categoryOf = categoryReader(known)

  const found = new Map<string, { label: string; packages: PackageMap; keys: Set<string> }>()
  for (const row of services) {
    const { key, label } = categoryOf(row)
    const place = found.get(key) ?? { label, packages: new Map(), keys: new Set() }
    found.set(key, place)
    const ofPackage = packageKey(row.package)
    if (place.keys.has(ofPackage)) continue
    place.keys.add(ofPackage)
    const name = row.package || 'Package'
    place.packages.set(name, { label: packageLabel(name), serviceId: row.id ?? undefined })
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
export function inferCategoryAndPackage(label: string | null | undefined, catalog: CategoryIndex): CatalogKeys | null {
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
  serviceId?: string | null
}

/**
 * Tells the category key of jobs, empty when the catalog is. A job is in that of its service. Without one it carries a key,
 * an older label or only a service text; each different pair is looked up once.
 */
export function categoryFinder(
  catalog: CategoryIndex,
  services: readonly PackageRow[] = [],
  categories: readonly NamedCategory[] = [],
): (job: CategorizedJob) => string {
  const categoryOf = categoryReader(categories)
  const ofServices = new Map(services.map((row) => [row.id, categoryOf(row).key]))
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
    const own = job.serviceId ? ofServices.get(job.serviceId) : undefined
    if (own !== undefined && catalog.has(own)) return own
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
