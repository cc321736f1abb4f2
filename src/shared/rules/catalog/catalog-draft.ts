import { num } from '../values/cents.ts'
import { newId } from '../values/new-id.ts'
import { oneOf } from '../values/stored.ts'
import { legacyName, packageLabel, slugify, uniqueSlug, VIS, type Visibility } from './catalog-names.ts'
import { type DraftSale, draftSale, isEmpty, type SaleFields } from './catalog-sales.ts'

/** Turns the catalog's rows, one for each price, into categories that hold packages that hold prices. */

type Text = string | null | undefined
type Amount = number | string | null | undefined

export interface CategoryRow {
  id: string
  name: string
  slug: string
  visibility?: Text
  sort_order?: Amount
}

export interface ServiceRow extends SaleFields {
  id: string
  category?: Text
  category_id?: Text
  package?: Text
  vehicle_type?: Text
  pricing?: Text
  price?: Amount
  duration_minutes?: Amount
  description?: Text
  image_url?: Text
  is_active?: boolean | null
  at_shop?: boolean | null
  taxable?: boolean | null
  sort_order?: Amount
  included_items?: unknown
}

export interface AddonRow extends SaleFields {
  id: string
  name?: Text
  price?: Amount
  price_varies?: boolean | null
  description?: Text
  category?: Text
  category_ids?: readonly string[] | null
  sort_order?: Amount
  is_active?: boolean | null
  taxable?: boolean | null
}

export interface CommissionRow {
  service_id?: Text
  commission_pct?: Amount
}

export interface CatalogDraft {
  categories: DraftCategory[]
  addons: DraftAddon[]
}

/** Categories, prices and add-ons have their database id from the start, so that a repeated save makes none twice. */
export interface DraftCategory {
  id: string
  name: string
  slug: string
  visibility: Visibility
  packages: DraftPackage[]
  /** Added in the editor: the slug is settled when it is first saved. */
  _fresh?: boolean
}

export interface DraftPackage {
  /** The id of one of its first prices. Later drafts keep it, so that they find the card of this one. */
  key: string
  name: string
  /** The stored text that the package was built from. */
  origName: string | null
  pricing: 'vehicle' | 'single'
  duration: number | null
  description: string
  photo: string | null
  active: boolean
  atShop: boolean
  commissionPct: Amount
  /** Its prices carry different percentages, and nobody has typed one since. */
  commissionMixed: boolean
  taxable: boolean | null
  taxableMixed: boolean
  rows: DraftRow[]
}

export interface DraftRow extends DraftSale {
  id: string
  vehicle_type: string
  /** The empty text while the field is cleared. */
  price: number | ''
  /** Null means the package's default. */
  duration: number | null
  included_items: unknown
}

export interface DraftAddon extends DraftSale {
  id: string
  name: string
  price: number | ''
  price_varies: boolean
  description: string
  category: string
  is_active: boolean
  /** Empty means all. */
  category_ids: string[]
  taxable: boolean
}

export function commissionsByService(rows: readonly CommissionRow[] | null | undefined): Map<string, number> {
  const known = new Map<string, number>()
  for (const row of rows ?? []) {
    if (row.service_id && !isEmpty(row.commission_pct)) known.set(row.service_id, num(row.commission_pct))
  }
  return known
}

export function buildDraft(
  categoryRows: readonly CategoryRow[],
  serviceRows: readonly ServiceRow[],
  addonRows: readonly AddonRow[],
  commissionRows?: readonly CommissionRow[] | null,
  /** Earlier drafts. What is stored without an id of its own keeps the one that it had there. */
  known: readonly CatalogDraft[] = [],
): CatalogDraft {
  const categories = [...categoryRows]
    .sort((a, b) => num(a.sort_order) - num(b.sort_order) || a.name.localeCompare(b.name))
    .map(draftCategory)
  const categoryOf = categoryFinder(categories, known)
  const commissions = commissionsByService(commissionRows)

  const stored = new Map<DraftPackage, ServiceRow[]>()
  for (const row of [...serviceRows].sort((a, b) => num(a.sort_order) - num(b.sort_order))) {
    const category = categoryOf(row)
    const name = row.package || 'Package'
    let pack = category.packages.find((each) => each.origName === name)
    if (!pack) {
      pack = newPackage(name, row)
      category.packages.push(pack)
      stored.set(pack, [])
    }
    pack.rows.push(draftRow(row))
    stored.get(pack)?.push(row)
  }
  const former = packagesByPrice(known)
  const keys = new Set<string>()
  for (const [pack, rows] of stored) {
    const same = pack.rows.map(({ id }) => former.get(id)).find((each) => each && !keys.has(each.key))
    pack.key = same?.key ?? (keys.has(pack.key) ? newId() : pack.key)
    keys.add(pack.key)
    summarize(pack, rows, commissions, same)
  }
  const draft = { categories, addons: addonRows.map(draftAddon) }
  limitAddons(draft)
  return draft
}

/** A package is known by its prices: its name may change. */
function packagesByPrice(drafts: readonly CatalogDraft[]): Map<string, DraftPackage> {
  const packages = drafts.flatMap(({ categories }) => categories.flatMap((category) => category.packages))
  // Of two drafts the first counts.
  return new Map(packages.reverse().flatMap((pack) => pack.rows.map(({ id }) => [id, pack] as const)))
}

/** An add-on whose categories are all gone is switched off: without any it would be offered with every category. */
export function limitAddons({ categories, addons }: CatalogDraft): void {
  const known = new Set(categories.map(({ id }) => id))
  for (const addon of addons) {
    const left = addon.category_ids.filter((id) => known.has(id))
    if (addon.category_ids.length && !left.length) addon.is_active = false
    addon.category_ids = left
  }
}

function draftCategory(row: CategoryRow): DraftCategory {
  const visibility = oneOf(VIS, row.visibility) ?? 'public'
  return { id: row.id, name: row.name, slug: row.slug, visibility, packages: [] }
}

/** Services from before categories only name theirs; the first of each name makes a category that the others join. */
function categoryFinder(
  categories: DraftCategory[],
  drafts: readonly CatalogDraft[],
): (row: ServiceRow) => DraftCategory {
  const byId = new Map(categories.map((category) => [category.id, category]))
  const byText = new Map(categories.map((category) => [category.slug, category]))
  return (row) => {
    const text = row.category ?? ''
    const slug = slugify(text || 'other')
    const known = row.category_id ? byId.get(row.category_id) : (byText.get(text) ?? byText.get(slug))
    if (known) return known
    const free = uniqueSlug(slug, [...byText.keys()])
    const former = drafts.flatMap((draft) => draft.categories).find((each) => each.slug === free && !byId.has(each.id))
    const category: DraftCategory = {
      id: former?.id ?? newId(),
      name: legacyName(text),
      slug: free,
      visibility: 'public',
      packages: [],
    }
    categories.push(category)
    byText.set(category.slug, category)
    if (!byText.has(text)) byText.set(text, category)
    return category
  }
}

function newPackage(name: string, row: ServiceRow): DraftPackage {
  return {
    key: row.id,
    name: packageLabel(name),
    origName: name,
    pricing: row.pricing === 'single' ? 'single' : 'vehicle',
    duration: null,
    description: row.description ?? '',
    photo: null,
    active: false,
    atShop: false,
    commissionPct: null,
    commissionMixed: false,
    taxable: true,
    taxableMixed: false,
    rows: [],
  }
}

function draftRow(row: ServiceRow): DraftRow {
  return {
    id: row.id,
    vehicle_type: row.vehicle_type ?? '',
    price: num(row.price),
    duration: num(row.duration_minutes) || null,
    included_items: row.included_items ?? null,
    ...draftSale(row),
  }
}

/** What the package shows for all of its prices together. */
function summarize(
  pack: DraftPackage,
  rows: readonly ServiceRow[],
  commissions: ReadonlyMap<string, number>,
  former?: DraftPackage,
): void {
  pack.active = rows.some((row) => row.is_active !== false)
  pack.atShop = rows.some((row) => row.at_shop === true)
  pack.photo = rows.find((row) => row.image_url)?.image_url ?? null

  const percents = new Set(rows.map((row) => commissions.get(row.id) ?? null))
  pack.commissionMixed = percents.size > 1
  pack.commissionPct = pack.commissionMixed ? null : [...percents][0]

  const flags = new Set(rows.map((row) => row.taxable !== false))
  pack.taxableMixed = flags.size > 1
  pack.taxable = pack.taxableMixed ? null : [...flags][0]!

  // A default that still holds stays one, else the durations of single prices would seem to have changed.
  const isDefault = former && pack.rows.some(({ duration }) => duration === former.duration)
  pack.duration = isDefault ? former.duration : commonDuration(pack.rows)
  for (const row of pack.rows) if (row.duration === pack.duration) row.duration = null
}

/** The most frequent duration; of two equally frequent ones, the one that got there first. */
function commonDuration(rows: readonly DraftRow[]): number | null {
  const counts = new Map<number, number>()
  let leader: number | null = null
  for (const { duration } of rows) {
    if (duration === null) continue
    const count = (counts.get(duration) ?? 0) + 1
    counts.set(duration, count)
    if (leader === null || count > counts.get(leader)!) leader = duration
  }
  return leader
}

function draftAddon(row: AddonRow): DraftAddon {
  return {
    id: row.id,
    name: row.name ?? '',
    price: num(row.price),
    price_varies: Boolean(row.price_varies),
    description: row.description ?? '',
    category: row.category || 'interior',
    is_active: row.is_active !== false,
    category_ids: Array.isArray(row.category_ids) ? [...row.category_ids] : [],
    taxable: row.taxable !== false,
    ...draftSale(row),
  }
}
