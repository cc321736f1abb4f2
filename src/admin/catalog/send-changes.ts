import {
  type AddonRow,
  type CatalogDraft,
  type CategoryRow,
  type CommissionRow,
  diff,
  limitAddons,
  type Sent,
  type ServiceRow,
  uniqueSlug,
} from '../../shared/rules/catalog/catalog.ts'
import { merged } from '../../shared/rules/values/merged.ts'

/** What is known to be stored. It moves on with each answered write, and with nothing else. */
export interface Baseline {
  categories: CategoryRow[]
  services: ServiceRow[]
  addons: AddonRow[]
  commissions: CommissionRow[] | null
  sent: Sent
}

export type CatalogTable = 'service_categories' | 'business_services' | 'business_addons'

/** Each settles once the back end has answered that it is so. */
export interface CatalogTables {
  /** Stores new rows, today's values also over rows that an earlier try has left. Answers them as they are stored. */
  put(table: CatalogTable, rows: readonly { id: string }[]): Promise<{ id: string; slug?: string }[]>
  change(table: CatalogTable, id: string, columns: object): Promise<void>
  remove(table: CatalogTable, ids: readonly string[]): Promise<void>
  putCommissions(rows: readonly { service_id: string; commission_pct: number }[]): Promise<void>
  removeCommissions(services: readonly string[]): Promise<void>
  /** The categories that an add-on is offered with by now. */
  categoriesOf(addon: string): Promise<readonly string[] | null>
}

const KINDS = {
  service_categories: 'categories',
  business_services: 'services',
  business_addons: 'addons',
} as const

/**
 * Writes what the draft has and the baseline lacks. Services and add-ons refer to categories, and commission to services,
 * so each kind waits for the one before; after a failure the next call sends only what is still missing.
 */
export async function sendChanges(
  baseline: Baseline,
  draft: CatalogDraft,
  tables: CatalogTables,
  { quiet = false } = {},
): Promise<void> {
  const ops = () => diff(baseline, draft, { skipTaxable: quiet })

  for (const { id, slug } of await insert('service_categories', baseline.categories, ops().catInserts)) {
    // An earlier try may have stored it under another name, and a stored slug stays.
    const category = draft.categories.find((each) => each.id === id)
    if (category && slug) category.slug = slug
  }
  await update('service_categories', baseline.categories, ops().catUpdates)
  const { catDeletes } = ops()
  baseline.categories = await remove('service_categories', baseline.categories, catDeletes)
  baseline.services = baseline.services.filter((row) => !catDeletes.includes(row.category_id ?? ''))

  await insert('business_services', baseline.services, ops().svcInserts)
  await update('business_services', baseline.services, ops().svcUpdates)
  baseline.services = await remove('business_services', baseline.services, ops().svcDeletes)

  if (!quiet) await sendCommissions()

  await insert('business_addons', baseline.addons, ops().addonInserts)
  for (const { id, patch } of ops().addonUpdates) if (patch.category_ids) await followCategories(id)
  await update('business_addons', baseline.addons, ops().addonUpdates)
  baseline.addons = await remove('business_addons', baseline.addons, ops().addonDeletes)

  async function insert<Row extends { id: string }>(table: CatalogTable, known: Row[], rows: Row[]) {
    if (!rows.length) return []
    const stored = await sending(KINDS[table], rows, () => tables.put(table, rows))
    known.push(...rows)
    return stored
  }

  /** What is sent counts as changed until its answer is there. */
  async function sending<Answer>(kind: keyof Sent, rows: readonly { id: string }[], send: () => Promise<Answer>) {
    const sent = baseline.sent[kind]
    for (const { id, ...columns } of rows) sent.set(id, new Set([...(sent.get(id) ?? []), ...Object.keys(columns)]))
    const answer = await send()
    for (const { id } of rows) sent.delete(id)
    return answer
  }

  /** Two people may each offer an add-on with another category. Without any it is offered with all. */
  async function followCategories(id: string) {
    const addon = draft.addons.find((each) => each.id === id)!
    const known = baseline.addons.find((each) => each.id === id)!
    if (baseline.sent.addons.has(id)) return
    const [mine, found, now] = [addon.category_ids, known.category_ids, await tables.categoriesOf(id)]
    if (!mine.length || !found?.length || !now?.length) return
    addon.category_ids = merged(mine, { found: [...found], now: [...now], made: [mine] })
    known.category_ids = now
  }

  async function update<Row extends { id: string }>(
    table: CatalogTable,
    known: Row[],
    changes: { id: string; patch: object }[],
  ) {
    const rows = new Map(known.map((row) => [row.id, row]))
    const answers = await Promise.allSettled(
      changes.map(async ({ id, patch }) => {
        await sending(KINDS[table], [{ id, ...patch }], () => tables.change(table, id, patch))
        Object.assign(rows.get(id)!, patch)
      }),
    )
    const failed = answers.find((answer) => answer.status === 'rejected')
    if (failed) throw failed.reason
  }

  async function remove<Row extends { id: string }>(table: CatalogTable, known: Row[], ids: string[]) {
    if (!ids.length) return known
    const rows = ids.map((id) => ({ id }))
    await sending(KINDS[table], rows, () => tables.remove(table, ids))
    return known.filter(({ id }) => !ids.includes(id))
  }

  async function sendCommissions() {
    const { commissionUpserts: changed, commissionDeletes: deleted } = ops()
    const others = (ids: readonly string[]) =>
      (baseline.commissions ?? []).filter(({ service_id }) => !ids.includes(service_id ?? ''))
    if (changed.length) {
      await sending(
        'commissions',
        changed.map(({ service_id }) => ({ id: service_id })),
        () => tables.putCommissions(changed),
      )
      baseline.commissions = [...others(changed.map(({ service_id }) => service_id)), ...changed]
    }
    if (deleted.length) {
      await sending(
        'commissions',
        deleted.map((id) => ({ id })),
        () => tables.removeCommissions(deleted),
      )
      baseline.commissions = others(deleted)
    }
  }
}

/**
 * A new category's part of its link is settled when it is saved, from the name that it then has. It makes no way for one
 * that another device has just added under the same name: the back end then refuses the second of the two.
 */
export function settleSlugs(draft: CatalogDraft, baseline: Baseline, stored: readonly CategoryRow[]): void {
  const known = new Set(baseline.categories.map(({ id }) => id))
  const own = new Set([...known, ...draft.categories.map(({ id }) => id)])
  const settled: CategoryRow[] = [...baseline.categories, ...stored.filter(({ id }) => own.has(id))]
  const added = stored.filter(({ id }) => !own.has(id))
  for (const category of draft.categories) {
    if (known.has(category.id)) continue
    const others = added.filter(({ name }) => name.toLowerCase() !== category.name.trim().toLowerCase())
    const taken = [...settled, ...others].filter(({ id }) => id !== category.id).map(({ slug }) => slug)
    category.slug = uniqueSlug(category._fresh ? category.name : category.slug, taken)
    settled.push(category)
  }
}

/**
 * Takes out of baseline and draft what somebody else has deleted, and answers what it was called. A category to which
 * packages were added here stays, to be made again.
 */
export function forgetDeleted(
  baseline: Baseline,
  draft: CatalogDraft,
  stored: Pick<Baseline, 'categories' | 'services' | 'addons'>,
): string[] {
  const gone = new Set<string>()
  for (const kind of ['categories', 'services', 'addons'] as const) {
    const ids = new Set(stored[kind].map(({ id }) => id))
    for (const { id } of baseline[kind]) if (!ids.has(id)) gone.add(id)
  }
  const isLeft = ({ id }: { id: string }) => !gone.has(id)
  baseline.categories = baseline.categories.filter(isLeft)
  baseline.services = baseline.services.filter(isLeft)
  baseline.addons = baseline.addons.filter(isLeft)

  const names: string[] = []
  draft.categories = draft.categories.filter((category) => {
    const lost: string[] = []
    category.packages = category.packages.filter((pack) => {
      const left = pack.rows.filter(isLeft)
      if (left.length < pack.rows.length) lost.push(pack.name)
      const isEmptied = !left.length && pack.rows.length > 0
      pack.rows = left
      return !isEmptied
    })
    const stays = isLeft(category) || category.packages.length > 0
    names.push(...(stays ? lost : [category.name]))
    return stays
  })
  names.push(...draft.addons.filter((addon) => !isLeft(addon)).map(({ name }) => name))
  draft.addons = draft.addons.filter(isLeft)
  limitAddons(draft)
  return names
}
