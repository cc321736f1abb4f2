/*
 * Works out the writes that lead from the stored catalog to the draft, with one comparison shared
 * by categories, prices and add-ons. The draft is flattened into rows as they would be written,
 * and compare matches them by id with the stored ones. diff then adds what only inserts need and
 * drops the service deletes that a category delete covers. Ids exist before the first save, so a
 * new price can name its new category directly. changesByTable regroups the lists by table for
 * saving.
 */
import { num } from '../values/cents.ts'
import {
  type AddonRow,
  type CatalogDraft,
  type CategoryRow,
  type CommissionRow,
  commissionsByService,
  type DraftAddon,
  type DraftCategory,
  type DraftPackage,
  type DraftRow,
  type ServiceRow,
} from './catalog-draft.ts'
import { isEmpty, type StoredSale, storedSale } from './catalog-sales.ts'

/** The writes that make the database hold what the draft holds, and no others. */

/** What is stored as far as this editor knows. */
export interface CatalogBaseline {
  categories: readonly CategoryRow[]
  services: readonly ServiceRow[]
  addons: readonly AddonRow[]
  /** Missing when they could not be read: commission is then left alone. */
  commissions?: readonly CommissionRow[] | null
}

export interface DiffOptions {
  /**
   * Keeps taxable out of patches and add-on inserts; diff still gives new services true.
   */
  skipTaxable?: boolean
}

interface CategoryWrite {
  name: string
  visibility: string
  sort_order: number
}

interface ServiceWrite extends StoredSale {
  category: string
  category_id: string
  package: string
  vehicle_type: string
  pricing: 'vehicle' | 'single'
  price: number
  duration_minutes: number | null
  description: string | null
  image_url: string | null
  is_active: boolean
  at_shop: boolean
  sort_order: number
  /**
   * Missing when the stored flag is to stay as it is, as in a package with mixed flags.
   */
  taxable?: boolean
}

interface AddonWrite extends StoredSale {
  name: string
  price: number
  price_varies: boolean
  description: string | null
  category: string
  /** Null offers the add-on with every category. */
  category_ids: string[] | null
  is_active: boolean
  sort_order: number
  taxable?: boolean
}

/** Only the columns that changed: two people may edit the same row. */
interface Change<Write> {
  id: string
  patch: Partial<Write>
}

export interface CatalogOps {
  catInserts: (CategoryWrite & { id: string; slug: string })[]
  catUpdates: Change<CategoryWrite>[]
  catDeletes: string[]
  svcInserts: (ServiceWrite & { id: string; included_items: unknown })[]
  svcUpdates: Change<ServiceWrite>[]
  svcDeletes: string[]
  addonInserts: (AddonWrite & { id: string })[]
  addonUpdates: Change<AddonWrite>[]
  addonDeletes: string[]
  commissionUpserts: { service_id: string; commission_pct: number }[]
  commissionDeletes: string[]
}

export function diff(baseline: CatalogBaseline, draft: CatalogDraft, options: DiffOptions = {}): CatalogOps {
  const { categories, services, addons, commissions } = baseline
  const category = compare(categories, draft.categories.map(categoryWrite), storedCategory)
  const service = compare(services, serviceWrites(draft, options), storedService)
  const addon = compare(
    addons,
    draft.addons.map((each, at) => addonWrite(each, at, options)),
    storedAddon,
  )
  // Unread commissions must not pass for an empty table, or commissionOps would write each
  // percentage in the draft anew. An empty list counts as read.
  const commission = commissions ? commissionOps(commissions, draft) : { upserts: [], deletes: [] }
  // The slug stays out of the comparison and goes along with inserts only, so renaming a stored
  // category does not change its slug.
  const slugs = new Map(draft.categories.map(({ id, slug }) => [id, slug]))
  // draftRow holds null for missing items; an insert gets an empty object in its place.
  const included = new Map(priceRows(draft).map(({ id, included_items }) => [id, included_items ?? {}]))
  // Deleting a category takes its services along.
  const gone = new Set(category.deletes)
  // A deleted service is no longer in the draft, so only the baseline can tell its category.
  const categoryOf = new Map(services.map(({ id, category_id }) => [id, category_id ?? '']))
  return {
    catInserts: category.inserts.map((row) => ({ ...row, slug: slugs.get(row.id)! })),
    catUpdates: category.updates,
    catDeletes: [...gone],
    svcInserts: service.inserts.map((row) => ({ taxable: true, ...row, included_items: included.get(row.id) })),
    svcUpdates: service.updates,
    svcDeletes: service.deletes.filter((id) => !gone.has(categoryOf.get(id) ?? '')),
    addonInserts: addon.inserts,
    addonUpdates: addon.updates,
    addonDeletes: addon.deletes,
    commissionUpserts: commission.upserts,
    commissionDeletes: commission.deletes,
  }
}

/** As `catalog_save` takes them. */
export const changesByTable = (ops: Partial<CatalogOps>) => ({
  service_categories: { put: ops.catInserts, change: ops.catUpdates, remove: ops.catDeletes },
  business_services: { put: ops.svcInserts, change: ops.svcUpdates, remove: ops.svcDeletes },
  service_commissions: { put: ops.commissionUpserts, remove: ops.commissionDeletes },
  business_addons: { put: ops.addonInserts, change: ops.addonUpdates, remove: ops.addonDeletes },
})

export function opCount(ops: CatalogOps): number {
  return Object.values(ops).reduce((count, list) => count + list.length, 0)
}

/** A package with mixed percentages is left alone until someone types one. */
export function commissionOps(rows: readonly CommissionRow[] | null | undefined, draft: CatalogDraft) {
  const known = commissionsByService(rows)
  const upserts: CatalogOps['commissionUpserts'] = []
  const deletes: string[] = []
  for (const pack of draft.categories.flatMap((category) => category.packages)) {
    // Typed text such as "10" becomes 10 and equals the number from commissionsByService, so it
    // causes no write. An empty field becomes null, which deletes a stored percentage.
    const percent = isEmpty(pack.commissionPct) ? null : Number(pack.commissionPct)
    // Somebody else may have mixed them since one was typed here.
    if (pack.commissionMixed && percent === null) continue
    // New prices take part too, since they have ids. With 10 and 12 stored and 12 typed, only the
    // price at 10 is written.
    for (const { id } of pack.rows) {
      if (percent === null) {
        if (known.has(id)) deletes.push(id)
      } else if (known.get(id) !== percent) upserts.push({ service_id: id, commission_pct: percent })
    }
  }
  return { upserts, deletes }
}

const priceRows = (draft: CatalogDraft): DraftRow[] =>
  draft.categories.flatMap(({ packages }) => packages.flatMap(({ rows }) => rows))

/** What is new is what the baseline lacks. */
function compare<Stored extends { id: string }, Write extends { id: string }>(
  rows: readonly Stored[],
  writes: readonly Write[],
  asWritten: (row: Stored) => Record<keyof Omit<Write, 'id'>, unknown>,
) {
  const stored = new Map(rows.map((row) => [row.id, row]))
  // Built from the writes of all categories, so a price that moved to another one is patched and
  // not deleted.
  const kept = new Set(writes.map(({ id }) => id))
  const inserts: Write[] = []
  const updates: { id: string; patch: Partial<Omit<Write, 'id'>> }[] = []
  for (const write of writes) {
    const row = stored.get(write.id)
    // A row that the baseline has lost but the draft still holds also lands here and is inserted
    // again.
    if (!row) {
      inserts.push(write)
      continue
    }
    // Both sides need the same form: null here against an empty text there would give an update on
    // every save.
    const old = asWritten(row) as Record<string, unknown>
    // Only columns in the write are compared, so an omitted taxable never enters a patch. The id
    // is skipped because asWritten need not return it.
    const changed = Object.entries(write).filter(([key, value]) => key !== 'id' && !holdsSame(value, old[key]))
    if (changed.length) updates.push({ id: write.id, patch: Object.fromEntries(changed) as Partial<Write> })
  }
  return { inserts, updates, deletes: [...stored.keys()].filter((id) => !kept.has(id)) }
}

/** Lists are categories, whose order says nothing. */
function holdsSame(a: unknown, b: unknown): boolean {
  // A list and null count as different, so addonWrite and storedAddon both turn an empty list into
  // null beforehand.
  if (!Array.isArray(a) || !Array.isArray(b)) return a === b
  // Sorts copies, since sort works in place and would reorder the lists of the draft and the
  // baseline.
  return [...a].sort().join() === [...b].sort().join()
}

/**
 * The second parameter has to stay the position, because diff passes this function straight to
 * map.
 */
const categoryWrite = ({ id, name, visibility }: DraftCategory, sort_order: number) => ({
  id,
  name: name.trim(),
  visibility: visibility as string,
  sort_order,
})

/**
 * A missing visibility is not filled in, while draftCategory shows 'public', so the difference
 * counts as a change and gets stored.
 */
const storedCategory = ({ name, visibility, sort_order }: CategoryRow) => ({
  name,
  visibility,
  sort_order: num(sort_order),
})

/**
 * Flattening keeps the draft's order, and the rank starts again in each category: the second price
 * of the third package gets 2 * 100 + 1 = 201.
 */
const serviceWrites = (draft: CatalogDraft, options: DiffOptions) =>
  draft.categories.flatMap((category) =>
    category.packages.flatMap((pack, packAt) =>
      pack.rows.map((row, rowAt) => serviceWrite(category, pack, row, packAt * 100 + rowAt, options)),
    ),
  )

function serviceWrite(
  category: DraftCategory,
  pack: DraftPackage,
  row: DraftRow,
  sortOrder: number,
  options: DiffOptions,
): ServiceWrite & { id: string } {
  // Null means that the price follows its package. When the package goes from 60 to 90, such a
  // price is written with 90, while one with its own 45 keeps it.
  const duration = row.duration ?? pack.duration
  // The category comes from where the price lies in the draft, so a move changes both category and
  // category_id.
  const write: ServiceWrite & { id: string } = {
    id: row.id,
    category: category.slug,
    category_id: category.id,
    package: pack.name.trim(),
    vehicle_type: pack.pricing === 'single' ? '' : row.vehicle_type.trim(),
    pricing: pack.pricing,
    price: Number(row.price),
    duration_minutes: isEmpty(duration) ? null : Number(duration),
    description: pack.description || null,
    image_url: pack.photo || null,
    is_active: pack.active,
    at_shop: pack.atShop,
    sort_order: sortOrder,
    ...storedSale(row),
  }
  // summarize sets taxable to null for mixed flags, and they are left alone until one is chosen.
  // The choice then goes to all prices of the package.
  if (!options.skipTaxable && !(pack.taxableMixed && pack.taxable === null)) write.taxable = pack.taxable !== false
  return write
}

/** A stored row in the form in which it would be written, so that only real differences count. */
function storedService(row: ServiceRow): Record<keyof ServiceWrite, unknown> {
  // category_id stays null for a service that only names its category, so the next save links it
  // to the one that the draft found or made.
  return {
    category: row.category || null,
    category_id: row.category_id ?? null,
    package: row.package || null,
    vehicle_type: row.vehicle_type ?? '',
    pricing: row.pricing === 'single' ? 'single' : 'vehicle',
    // The draft shows a missing price as 0; saving something else must not turn it into a price of nothing.
    price: num(row.price),
    duration_minutes: isEmpty(row.duration_minutes) ? null : Number(row.duration_minutes),
    description: row.description || null,
    image_url: row.image_url || null,
    is_active: row.is_active !== false,
    at_shop: row.at_shop === true,
    sort_order: num(row.sort_order),
    taxable: row.taxable !== false,
    ...storedSale(row),
  }
}

function addonWrite(addon: DraftAddon, sort_order: number, options: DiffOptions): AddonWrite & { id: string } {
  // An empty category list is written as null, which means every category. limitAddons switches
  // off an add-on that lost its last one, so that this null does not offer it everywhere.
  const write: AddonWrite & { id: string } = {
    id: addon.id,
    name: addon.name.trim(),
    price: Number(addon.price),
    price_varies: addon.price_varies,
    description: addon.description || null,
    category: addon.category,
    category_ids: addon.category_ids.length ? [...addon.category_ids] : null,
    is_active: addon.is_active,
    sort_order,
    ...storedSale(addon),
  }
  if (!options.skipTaxable) write.taxable = addon.taxable !== false
  return write
}

function storedAddon(row: AddonRow): Record<keyof AddonWrite, unknown> {
  // A missing category stays null, while draftAddon shows 'interior', so it counts as a change.
  // Position and category list are compared as well.
  return {
    name: row.name ?? null,
    price: num(row.price),
    price_varies: Boolean(row.price_varies),
    description: row.description || null,
    category: row.category ?? null,
    category_ids: row.category_ids?.length ? row.category_ids : null,
    sort_order: num(row.sort_order),
    is_active: row.is_active !== false,
    taxable: row.taxable !== false,
    ...storedSale(row),
  }
}
