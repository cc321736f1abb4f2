import type { CatalogOps } from '../../shared/rules/catalog/catalog.ts'

export type CatalogTable = 'service_categories' | 'business_services' | 'business_addons'

/** Each settles once the back end has answered that it is so. */
export interface CatalogTables {
  /** Stores new rows, today's values also over rows that an earlier try has left. */
  put(table: CatalogTable, rows: readonly { id: string }[]): Promise<unknown>
  change(table: CatalogTable, id: string, columns: object): Promise<unknown>
  remove(table: CatalogTable, ids: readonly string[]): Promise<unknown>
  putCommissions(rows: readonly { service_id: string; commission_pct: number }[]): Promise<unknown>
  removeCommissions(services: readonly string[]): Promise<unknown>
}

interface Changes {
  inserts: readonly { id: string }[]
  updates: readonly { id: string; patch: object }[]
  deletes: readonly string[]
}

/** Services and add-ons refer to categories, and commission to services, so each kind waits for the one before. */
export async function sendChanges(ops: CatalogOps, tables: CatalogTables): Promise<void> {
  await send('service_categories', { inserts: ops.catInserts, updates: ops.catUpdates, deletes: ops.catDeletes })
  await send('business_services', { inserts: ops.svcInserts, updates: ops.svcUpdates, deletes: ops.svcDeletes })
  if (ops.commissionUpserts.length) await tables.putCommissions(ops.commissionUpserts)
  if (ops.commissionDeletes.length) await tables.removeCommissions(ops.commissionDeletes)
  await send('business_addons', { inserts: ops.addonInserts, updates: ops.addonUpdates, deletes: ops.addonDeletes })

  async function send(table: CatalogTable, { inserts, updates, deletes }: Changes) {
    if (inserts.length) await tables.put(table, inserts)
    const answers = await Promise.allSettled(updates.map(({ id, patch }) => tables.change(table, id, patch)))
    const failed = answers.find((answer) => answer.status === 'rejected')
    if (failed) throw failed.reason
    if (deletes.length) await tables.remove(table, deletes)
  }
}
