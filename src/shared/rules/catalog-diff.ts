/*
 * Compares the stored rows with an edited draft and lists the inserts, updates and deletes that
 * lead from one to the other. Draft entries without an id become full inserts, and those with an
 * id become patches if something differs. Stored services and add-ons are first put into the form
 * in which they would be written, so that a gap and its default can compare as equal. diff fills
 * one shared ops object, and the category deletes must be in it before the services are compared.
 */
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
import { num } from './cents.ts'

/** The writes that make the database hold what the draft holds, and no others. */

/** The rows that the draft was built from. */
export interface CatalogBaseline {
  categories: readonly CategoryRow[]
  services: readonly ServiceRow[]
  addons: readonly AddonRow[]
  /** Missing when they could not be read: commission is then left alone. */
  commissions?: readonly CommissionRow[] | null
}

export interface DiffOptions {
  /**
   * When set, the taxable column is left out of inserts and patches alike.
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
   * Missing means that the column is not written, which differs from false.
   */
  taxable?: boolean
}

interface AddonWrite extends StoredSale {
  name: string
  price: number
  price_varies: boolean
  description: string | null
  category: string
  is_active: boolean
  taxable?: boolean
}

/** An id, or the temporary key of a category that the same change set inserts; the saver puts the ids in. */
type CategoryRef = string

export interface CatalogOps {
  catInserts: { key: string; row: CategoryWrite & { slug: string } }[]
  catUpdates: { id: string; patch: CategoryWrite }[]
  catDeletes: string[]
  svcInserts: (ServiceWrite & { category_ref: CategoryRef; included_items: unknown })[]
  /**
   * A patch has category_id for a saved category or category_ref for one still without an id,
   * never both.
   */
  svcUpdates: { id: string; patch: Partial<ServiceWrite> & { category_id?: string; category_ref?: CategoryRef } }[]
  svcDeletes: string[]
  addonInserts: (AddonWrite & { category_refs: CategoryRef[] })[]
  addonUpdates: { id: string; patch: Partial<AddonWrite> & { category_refs?: CategoryRef[] } }[]
  addonDeletes: string[]
  commissionUpserts: { service_id: string; commission_pct: number }[]
  commissionDeletes: string[]
}

export function diff(baseline: CatalogBaseline, draft: CatalogDraft, options: DiffOptions = {}): CatalogOps {
  // An empty list counts as read, so percentages are then compared; only null or undefined skips
  // them.
  const commission = baseline.commissions ? commissionOps(baseline.commissions, draft) : { upserts: [], deletes: [] }
  const ops: CatalogOps = {
    catInserts: [],
    catUpdates: [],
    catDeletes: missing(baseline.categories, draft.categories).map((row) => row.id),
    svcInserts: [],
    svcUpdates: [],
    svcDeletes: [],
    addonInserts: [],
    addonUpdates: [],
    addonDeletes: missing(baseline.addons, draft.addons).map((row) => row.id),
    commissionUpserts: commission.upserts,
    commissionDeletes: commission.deletes,
  }
  diffCategories(ops, baseline.categories, draft.categories)
  diffServices(ops, baseline.services, draft.categories, options)
  diffAddons(ops, baseline.addons, draft, options)
  return ops
}

export function opCount(ops: CatalogOps): number {
  // Sums the lengths of all lists, so each property of CatalogOps has to stay an array. Two
  // inserts and one delete give 3.
  return Object.values(ops).reduce((count, list) => count + list.length, 0)
}

/** A package with mixed percentages is left alone until someone types one. */
export function commissionOps(rows: readonly CommissionRow[] | null | undefined, draft: CatalogDraft) {
  const known = commissionsByService(rows)
  const upserts: CatalogOps['commissionUpserts'] = []
  const deletes: string[] = []
  for (const pack of draft.categories.flatMap((category) => category.packages)) {
    if (pack.commissionMixed) continue
    // An empty field becomes null and asks for removal. Number makes typed text such as "10" fit
    // for the strict comparison below.
    const percent = isEmpty(pack.commissionPct) ? null : Number(pack.commissionPct)
    for (const { id } of pack.rows) {
      // A commission hangs on a service id, which a new price does not have yet.
      if (!id) continue
      if (percent === null) {
        if (known.has(id)) deletes.push(id)
      } else if (known.get(id) !== percent) upserts.push({ service_id: id, commission_pct: percent })
    }
  }
  return { upserts, deletes }
}

function diffCategories(ops: CatalogOps, rows: readonly CategoryRow[], categories: readonly DraftCategory[]): void {
  const stored = byId(rows)
  categories.forEach((category, position) => {
    const { id, key, slug, visibility } = category
    // Moving the last of three categories to the front shifts the positions 0, 1 and 2, so all
    // three are updated.
    const row = { name: category.name.trim(), visibility, sort_order: position }
    // An id that the baseline lacks gives undefined, and the test below then makes an update, not
    // an insert.
    const old = id ? stored.get(id) : undefined
    if (!id) ops.catInserts.push({ key, row: { ...row, slug } })
    else if (old?.name !== row.name || old.visibility !== visibility || num(old.sort_order) !== position) {
      // One difference sends all three columns, unlike the patches for services and add-ons.
      ops.catUpdates.push({ id, patch: row })
    }
  })
}

function diffServices(
  ops: CatalogOps,
  rows: readonly ServiceRow[],
  categories: readonly DraftCategory[],
  options: DiffOptions,
): void {
  const stored = byId(rows)
  // Collects the prices of all categories before any is called missing, so that a price moved to
  // another category is updated and not deleted.
  const kept: DraftRow[] = []
  for (const category of categories) {
    category.packages.forEach((pack, packAt) => {
      pack.rows.forEach((row, rowAt) => {
        kept.push(row)
        // The second price of the third package gets 2 * 100 + 1 = 201. The count starts again in
        // each category.
        const write = serviceWrite(category, pack, row, packAt * 100 + rowAt, options)
        if (!row.id) {
          const included_items = row.included_items ?? {}
          ops.svcInserts.push({ ...write, category_ref: category.id ?? category.key, included_items })
          return
        }
        const old = stored.get(row.id)
        const patch: CatalogOps['svcUpdates'][number]['patch'] = changed(write, old && storedService(old))
        // A category without an id cannot be in a stored row yet, so its key goes into the patch
        // without a comparison.
        if (!category.id) patch.category_ref = category.key
        else if (old?.category_id !== category.id) patch.category_id = category.id
        if (Object.keys(patch).length) ops.svcUpdates.push({ id: row.id, patch })
      })
    })
  }
  // Deleting a category takes its services along.
  const gone = new Set(ops.catDeletes)
  // Services without a category id are listed themselves, since no category delete can reach them.
  ops.svcDeletes = missing(rows, kept)
    .filter((row) => !row.category_id || !gone.has(row.category_id))
    .map((row) => row.id)
}

function serviceWrite(
  category: DraftCategory,
  pack: DraftPackage,
  row: DraftRow,
  sortOrder: number,
  options: DiffOptions,
): ServiceWrite {
  // The price's own duration wins: 45 over a package's 60 gives 45, while null gives 60.
  const duration = row.duration ?? pack.duration
  const write: ServiceWrite = {
    category: category.slug,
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
  // With mixed flags the column is left out, so that each stored flag survives. Otherwise
  // everything but false counts as taxable, null included.
  if (!options.skipTaxable && !pack.taxableMixed) write.taxable = pack.taxable !== false
  return write
}

/** A stored row in the form in which it would be written, so that only real differences count. */
function storedService(row: ServiceRow): Record<keyof ServiceWrite, unknown> {
  // Gaps must be treated as serviceWrite treats them: an empty description is null on both sides.
  // A missing is_active counts as true, a missing at_shop as false.
  return {
    category: row.category || null,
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

function diffAddons(ops: CatalogOps, rows: readonly AddonRow[], draft: CatalogDraft, options: DiffOptions): void {
  const stored = byId(rows)
  // Uses the key where there is no id; with ids alone, references to new categories would be
  // dropped below.
  const categoryKeys = new Set(draft.categories.map((category) => category.id ?? category.key))
  for (const addon of draft.addons) {
    const write = addonWrite(addon, options)
    // References to categories that left the draft go before the comparison, so deleting a
    // category also patches the add-ons that named it.
    const category_refs = addon.category_ids.filter((ref) => categoryKeys.has(ref))
    if (!addon.id) {
      ops.addonInserts.push({ ...write, category_refs })
      continue
    }
    const old = stored.get(addon.id)
    const patch: CatalogOps['addonUpdates'][number]['patch'] = changed(write, old && storedAddon(old))
    // The patch carries the whole list of references, not just those added or removed.
    if (sortedText(old?.category_ids) !== sortedText(category_refs)) patch.category_refs = category_refs
    if (Object.keys(patch).length) ops.addonUpdates.push({ id: addon.id, patch })
  }
}

function addonWrite(addon: DraftAddon, options: DiffOptions): AddonWrite {
  const write: AddonWrite = {
    name: addon.name.trim(),
    price: Number(addon.price),
    price_varies: addon.price_varies,
    description: addon.description || null,
    category: addon.category,
    is_active: addon.is_active,
    ...storedSale(addon),
  }
  if (!options.skipTaxable) write.taxable = addon.taxable !== false
  return write
}

function storedAddon(row: AddonRow): Record<keyof AddonWrite, unknown> {
  return {
    name: row.name ?? null,
    price: num(row.price),
    price_varies: Boolean(row.price_varies),
    description: row.description || null,
    category: row.category ?? null,
    is_active: row.is_active !== false,
    taxable: row.taxable !== false,
    ...storedSale(row),
  }
}

function changed<Write extends object>(write: Write, old: Record<keyof Write, unknown> | undefined): Partial<Write> {
  // Walks the columns of the write only, so an omitted taxable is not compared. Without a stored
  // row, every column that has a value counts as changed.
  const entries = Object.entries(write).filter(([key, value]) => value !== old?.[key as keyof Write])
  return Object.fromEntries(entries) as Partial<Write>
}

function byId<Row extends { id: string }>(rows: readonly Row[]): Map<string, Row> {
  return new Map(rows.map((row) => [row.id, row]))
}

function missing<Row extends { id: string }>(rows: readonly Row[], kept: readonly { id: string | null }[]): Row[] {
  // New entries put null into the set, which matches no stored id.
  const ids = new Set(kept.map((entry) => entry.id))
  return rows.filter((row) => !ids.has(row.id))
}

function sortedText(ids: readonly string[] | null | undefined): string {
  // The copy keeps sort from reordering the caller's list. ['b', 'a'] and ['a', 'b'] both give
  // "a,b", and null gives the same text as an empty list.
  return [...(ids ?? [])].sort().join()
}
